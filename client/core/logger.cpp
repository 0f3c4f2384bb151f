/*
 * Writes tagged messages, collects texts for a log file, and offers the Logger to scripts. A
 * tagged message passes the ignore mask first and then the untagged info(), which checks ENABLED.
 * Script versions that take a single message turn the value into text before they call the C++
 * methods.
 */
#include "client/core/logger.h"

#include <filesystem>

#include "client/core/for_scripts.h"
#include "client/core/platform.h"
#include "engine/files/files.h"

// A combination of tags matches no case, so it is written as NONE.
static const char* tagName(E_LOG_TAG tag) {
    switch (tag) {
        case E_LOG_TAG::ACTOR:
            return "ACTOR";
        case E_LOG_TAG::AIREACT:
            return "AIREACT";
        case E_LOG_TAG::GAME_STATE:
            return "GAME_STATE";
        case E_LOG_TAG::BATTLE:
            return "BATTLE";
        case E_LOG_TAG::LEVEL:
            return "LEVEL";
        case E_LOG_TAG::HUD:
            return "HUD";
        case E_LOG_TAG::CONFIG:
            return "CONFIG";
        case E_LOG_TAG::UI:
            return "UI";
        case E_LOG_TAG::NETWORK:
            return "NETWORK";
        case E_LOG_TAG::AUDIO:
            return "AUDIO";
        case E_LOG_TAG::BUFF:
            return "BUFF";
        case E_LOG_TAG::NONE:
            break;
    }
    return "NONE";
}

void Logger::info(std::string_view text, E_LOG_TAG tag) {
    // Tags are bits, so m_ignoreTag can hold several. With BUFF ignored, 1024 & 1024 drops a BUFF
    // message, while UI gives 128 & 1024 = 0 and passes. NONE is 0 and can't be ignored.
    if (static_cast<int>(m_ignoreTag) & static_cast<int>(tag)) return;
    info("[" + std::string(tagName(tag)) + "]:" + std::string(text));
}

void Logger::filed(std::string_view text) {
    constexpr size_t CACHE_LENGTH = 4096;
    m_logCache += text;
    // Exactly 4096 bytes still wait. If 4090 are cached and 10 arrive, all 4100 are written at
    // once.
    if (m_logCache.size() <= CACHE_LENGTH) return;
    const std::string file = std::filesystem::path(engine::Files::persistentFolder()) / LOG_PATH;
    if (!engine::Files::append(file, m_logCache)) error(file + " can't be written");
    // The cache is also emptied after a failed write, so that it can't grow without limit.
    m_logCache.clear();
}

void Logger::LogCallInfo(const std::source_location& caller) {
    engine::Log::info("[" + std::string(caller.function_name()) + "] called");
}

using Value = engine::FormatValue;

// Without a tag, the text gets no prefix and skips the ignore mask.
OFFER_AS("Logger::info", [](Value message, std::optional<E_LOG_TAG> tag) {
    tag ? Logger::info(message.toText({}), *tag) : Logger::info(message.toText({}));
});
OFFER_AS("Logger::Print", [](Value message) { Logger::info(message.toText({})); });
OFFER_AS("Logger::LogFormat", &Logger::LogFormat<Value, Value, Value, Value>);
OFFER_AS("Logger::LogErrorFormat", &Logger::LogErrorFormat<Value, Value, Value, Value>);
OFFER_AS("Logger::warning", [](Value message) { Logger::warning(message.toText({})); });
OFFER_AS("Logger::warning", [](std::string_view pattern, Value first, Value second, Value third, Value fourth) {
    Logger::warning(engine::format(pattern, first, second, third, fourth));
});
OFFER_AS("Logger::error", [](Value message) { Logger::error(message.toText({})); });
OFFER(Logger::logException);
OFFER(Logger::filed);
OFFER_AS("Logger::LogCallInfo",
         [](const engine::ScriptLocation& caller) { engine::Log::info("[" + caller.text + "] called"); });
OFFER_AS("Logger::init", [] { Logger::IS_MOBILE = SDKUtil::GetCurrOSType() != EOsType::None; });
OFFER_VARIABLE(Logger::ENABLED);
OFFER_VARIABLE(Logger::IS_MOBILE);
OFFER_VARIABLE(Logger::m_ignoreTag);
OFFER_VALUE(Logger::LOG_PATH);
OFFER_ONE("Logger::LOG_PATH=", valueField<+[](const DataPath& path) { Logger::LOG_PATH = path; }>, __COUNTER__);
