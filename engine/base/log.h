#pragma once

#include <string>
#include <string_view>

#include "engine/base/action.h"

namespace engine {

// Don't change these numbers: arrays of names are indexed by them.
enum class LogType { Error = 0, Assert = 1, Warning = 2, Log = 3, Exception = 4 };

struct LogLine {
    LogType type = LogType::Log;
    std::string text;
    std::string stackTrace;  // only for errors and exceptions
};

// The log of the engine and the game. Each line goes to standard error and to the listeners of lines(). Listeners
// always run on the main thread. Lines from other threads reach them in the next frame. If a listener logs a line
// itself, that goes only to standard error, to prevent endless recursion.
class Log {
  public:
    static void info(std::string_view text);
    static void warning(std::string_view text);
    static void error(std::string_view text);
    // `activity` says what the program was doing, such as "update". It is added to the stack trace.
    static void exception(std::string_view text, std::string_view activity = {});
    // Logs a text only the first time. Use it for problems that recur every frame.
    static void warningOnce(std::string_view text);

    static Event<const LogLine&>& lines();
    static void nextFrame();  // passes on the lines of other threads; only the frame loop calls it
    // Keeps info lines off standard error. Listeners still get every line.
    static void setQuiet(bool quiet);
};

// Calls `action`. If it throws, logs the exception and returns false. `activity` says in the log what was running.
template <class F>
bool tryOrLog(std::string_view activity, F&& action);

bool logCurrentException(std::string_view activity);

template <class F>
bool tryOrLog(std::string_view activity, F&& action) {
    try {
        action();
        return true;
    } catch (...) {
        return logCurrentException(activity);
    }
}

}  // namespace engine
