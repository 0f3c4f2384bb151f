#include "engine/base/log.h"

#include <execinfo.h>
#include <fcntl.h>
#include <unistd.h>

#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <exception>
#include <mutex>
#include <unordered_set>
#include <utility>
#include <vector>

namespace engine {

// Opens /dev/null for each standard stream that was closed when the program started. Otherwise, the next opened file
// would take the stream's place, and log lines would be written into that file, perhaps into a player's data.
[[gnu::constructor]] static void keepOutput() {
    int place = 0;
    while (place >= 0 && place <= STDERR_FILENO) place = ::open("/dev/null", O_RDWR);
    if (place >= 0) ::close(place);
    std::signal(SIGPIPE, SIG_IGN);  // otherwise, writing to a closed pipe would end the program
}

namespace {

bool quiet = false;
bool reporting = false;

// Lines that other threads have logged since the last frame.
struct Elsewhere {
    std::mutex mutex;
    std::vector<LogLine> lines;
};
Elsewhere& elsewhere() {
    static auto* one = new Elsewhere;
    return *one;
}

std::string stackTrace() {
    void* frames[32];
    int count = backtrace(frames, 32);
    char** names = backtrace_symbols(frames, count);
    std::string text;
    for (int i = 3; names && i < count; ++i) {
        text += names[i];
        text += '\n';
    }
    std::free(names);
    return text;
}

void tell(const LogLine& line) {
    if (std::exchange(reporting, true)) return;
    try {
        Log::lines().raise(line);
    } catch (const std::exception& error) {
        std::fprintf(stderr, "[exception] a log subscriber failed: %s\n", error.what());
    } catch (...) {
        std::fprintf(stderr, "[exception] a log subscriber failed\n");
    }
    reporting = false;
}

void write(LogType type, std::string_view text, std::string_view place) {
    static const char* const marks[] = {"error", "assert", "warning", "info", "exception"};
    if (!quiet || type != LogType::Log)
        std::fprintf(stderr, "[%s] %.*s\n", marks[static_cast<int>(type)], static_cast<int>(text.size()), text.data());
    const bool isMainThread = ::gettid() == ::getpid();
    if (isMainThread && (reporting || Log::lines().empty())) return;

    LogLine line{type, std::string(text), {}};
    if (!place.empty()) line.stackTrace = "in " + std::string(place) + "\n";
    if (type == LogType::Error || type == LogType::Exception) line.stackTrace += stackTrace();
    if (isMainThread) return tell(line);
    constexpr size_t most = 100;  // without a frame loop, nobody fetches the lines, so limit their number
    const std::lock_guard lock(elsewhere().mutex);
    if (elsewhere().lines.size() < most) elsewhere().lines.push_back(std::move(line));
}

}  // namespace

void Log::info(std::string_view text) {
    write(LogType::Log, text, {});
}
void Log::warning(std::string_view text) {
    write(LogType::Warning, text, {});
}
void Log::error(std::string_view text) {
    write(LogType::Error, text, {});
}
void Log::exception(std::string_view text, std::string_view place) {
    write(LogType::Exception, text, place);
}

void Log::warningOnce(std::string_view text) {
    static std::unordered_set<std::string> written;
    if (written.insert(std::string(text)).second) warning(text);
}

Event<const LogLine&>& Log::lines() {
    static Event<const LogLine&> event;
    return event;
}

void Log::nextFrame() {
    std::vector<LogLine> lines;
    {
        const std::lock_guard lock(elsewhere().mutex);
        lines.swap(elsewhere().lines);
    }
    for (const LogLine& line : lines) tell(line);
}

void Log::setQuiet(bool value) {
    quiet = value;
}

bool reportCurrentException(std::string_view place) {
    try {
        throw;
    } catch (const std::exception& error) {
        Log::exception(std::string(place) + ": " + error.what(), place);
    } catch (...) {
        Log::exception(std::string(place) + ": an unknown error", place);
    }
    return false;
}

}  // namespace engine
