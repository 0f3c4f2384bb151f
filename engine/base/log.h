#pragma once

#include <string>
#include <string_view>

#include "engine/base/action.h"

namespace engine {

// The engine and the game index arrays of names by these numbers.
enum class LogType { Error = 0, Assert = 1, Warning = 2, Log = 3, Exception = 4 };

struct LogLine {
    LogType type = LogType::Log;
    std::string text;
    std::string stackTrace;  // filled for errors and exceptions
};

// The log of the whole program, engine and game. Each line goes to standard error and to the listeners of lines(), which
// always run on the main thread: lines of other threads reach them in the next frame. A line that a listener logs goes
// to standard error alone, which prevents endless recursion.
class Log {
  public:
    static void info(std::string_view text);
    static void warning(std::string_view text);
    static void error(std::string_view text);
    // `place` names the step that the exception ended.
    static void exception(std::string_view text, std::string_view place = {});
    // Logs each distinct text only once, for problems that come back every frame.
    static void warningOnce(std::string_view text);

    static Event<const LogLine&>& lines();
    static void nextFrame();  // called by the frame loop alone
    // Keeps info lines off standard error. Listeners still get every line.
    static void setQuiet(bool quiet);
};

// Runs one step. An exception ends only that step and is logged. Returns whether the step completed.
template <class F>
bool guarded(std::string_view place, F&& step);

bool reportCurrentException(std::string_view place);

template <class F>
bool guarded(std::string_view place, F&& step) {
    try {
        step();
        return true;
    } catch (...) {
        return reportCurrentException(place);
    }
}

}  // namespace engine
