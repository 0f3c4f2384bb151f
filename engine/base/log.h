#pragma once

#include <string>
#include <string_view>

#include "engine/base/action.h"

namespace engine {

// The numbers are those that error reports carry.
enum class LogType { Error = 0, Assert = 1, Warning = 2, Log = 3, Exception = 4 };

struct LogLine {
    LogType type = LogType::Log;
    std::string text;
    std::string stackTrace;  // filled for errors and exceptions
};

// The log of the whole program: the engine's own lines and the game's. Lines go to standard error and to every
// subscriber; what another thread writes reaches subscribers at the next frame. A line written while another one is
// being reported goes to standard error alone, so a subscriber that fails can't call itself for ever.
class Log {
  public:
    static void info(std::string_view text);
    static void warning(std::string_view text);
    static void error(std::string_view text);
    // `place` names the step that ended early.
    static void exception(std::string_view text, std::string_view place = {});
    // A warning that is written once for the same text, for what is asked for every frame.
    static void warningOnce(std::string_view text);

    static Event<const LogLine&>& lines();
    static void nextFrame();  // only the frame loop calls it
    // Lines below this type's weight stay off standard error; subscribers get all.
    static void setQuiet(bool quiet);
};

// Runs one step; what it throws ends that step alone and becomes an exception line. Returns whether it went through.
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
