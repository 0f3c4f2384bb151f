#pragma once

#include <source_location>
#include <string>
#include <string_view>

#include "engine/base/format.h"
#include "engine/base/log.h"

enum class E_LOG_TAG {
    NONE = 0,
    ACTOR = 1,
    AIREACT = 2,
    GAME_STATE = 4,
    BATTLE = 8,
    LEVEL = 16,
    HUD = 32,
    CONFIG = 64,
    UI = 128,
    NETWORK = 256,
    AUDIO = 512,
    BUFF = 1024,
    ALL = 1024
};

// The game's log. Information is only logged while ENABLED is set, warnings and errors always.
struct Logger {
    static inline bool ENABLED = false;
    static inline bool IS_MOBILE = false;            // logs errors as warnings
    static inline std::string LOG_PATH = "log.txt";  // file for filed(), in the data folder
    static inline E_LOG_TAG m_ignoreTag = E_LOG_TAG::BUFF;

    static void info(std::string_view text) {
        if (ENABLED) engine::Log::info(text);
    }
    static void info(std::string_view text, E_LOG_TAG tag);
    template <class... Args>
    static void LogFormat(std::string_view pattern, const Args&... args) {
        if (ENABLED) engine::Log::info(engine::format(pattern, args...));
    }
    static void warning(std::string_view text) { engine::Log::warning(text); }
    static void error(std::string_view text) { IS_MOBILE ? engine::Log::warning(text) : engine::Log::error(text); }
    template <class... Args>
    static void LogErrorFormat(std::string_view pattern, const Args&... args) {
        engine::Log::error(engine::format(pattern, args...));
    }
    static void logException(std::string_view text) { engine::Log::exception(text); }
    // Collects texts, and appends them to LOG_PATH whenever they exceed 4096 bytes.
    static void filed(std::string_view text);
    static void LogCallInfo(const std::source_location& caller = std::source_location::current());

  private:
    static inline std::string m_logCache;
};
