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
[[gnu::constructor]] static void openStandardStreams() {
    int descriptor = 0;
    while (descriptor >= 0 && descriptor <= STDERR_FILENO) descriptor = ::open("/dev/null", O_RDWR);
    if (descriptor >= 0) ::close(descriptor);
    std::signal(SIGPIPE, SIG_IGN);  // otherwise, writing to a closed pipe would end the program
}

namespace {

bool quiet = false;
bool isNotifying = false;

// Lines that other threads have logged since the last frame.
struct PendingLines {
    std::mutex mutex;
    std::vector<LogLine> lines;
};
PendingLines& pendingLines() {
    static auto* lines = new PendingLines;
    return *lines;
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

void notifyListeners(const LogLine& line) {
    if (std::exchange(isNotifying, true)) return;
    try {
        Log::lines().raise(line);
    } catch (const std::exception& error) {
        std::fprintf(stderr, "[exception] a log subscriber failed: %s\n", error.what());
    } catch (...) {
        std::fprintf(stderr, "[exception] a log subscriber failed\n");
    }
    isNotifying = false;
}

void writeLine(LogType type, std::string_view text, std::string_view activity) {
    static const char* const labels[] = {"error", "assert", "warning", "info", "exception"};
    if (!quiet || type != LogType::Log)
        std::fprintf(stderr, "[%s] %.*s\n", labels[static_cast<int>(type)], static_cast<int>(text.size()), text.data());
    const bool isMainThread = ::gettid() == ::getpid();
    if (isMainThread && (isNotifying || Log::lines().empty())) return;

    LogLine line{type, std::string(text), {}};
    if (!activity.empty()) line.stackTrace = "in " + std::string(activity) + "\n";
    if (type == LogType::Error || type == LogType::Exception) line.stackTrace += stackTrace();
    if (isMainThread) return notifyListeners(line);
    constexpr size_t maxLines = 100;  // without a frame loop, nobody fetches the lines, so limit their number
    const std::lock_guard lock(pendingLines().mutex);
    if (pendingLines().lines.size() < maxLines) pendingLines().lines.push_back(std::move(line));
}

}  // namespace

void Log::info(std::string_view text) {
    writeLine(LogType::Log, text, {});
}
void Log::warning(std::string_view text) {
    writeLine(LogType::Warning, text, {});
}
void Log::error(std::string_view text) {
    writeLine(LogType::Error, text, {});
}
void Log::exception(std::string_view text, std::string_view activity) {
    writeLine(LogType::Exception, text, activity);
}

void Log::warningOnce(std::string_view text) {
    static std::mutex mutex;
    static std::unordered_set<std::string> written;
    std::unique_lock lock(mutex);
    if (!written.insert(std::string(text)).second) return;
    lock.unlock();  // a listener of the log may call this function, too
    warning(text);
}

Event<const LogLine&>& Log::lines() {
    static Event<const LogLine&> event;
    return event;
}

void Log::nextFrame() {
    std::vector<LogLine> lines;
    {
        const std::lock_guard lock(pendingLines().mutex);
        lines.swap(pendingLines().lines);
    }
    for (const LogLine& line : lines) notifyListeners(line);
}

void Log::setQuiet(bool value) {
    quiet = value;
}

bool logCurrentException(std::string_view activity) {
    try {
        throw;
    } catch (const std::exception& error) {
        Log::exception(std::string(activity) + ": " + error.what(), activity);
    } catch (...) {
        Log::exception(std::string(activity) + ": an unknown error", activity);
    }
    return false;
}

}  // namespace engine
