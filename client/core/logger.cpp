#include "client/core/logger.h"

#include "engine/files/files.h"
#include "engine/script/operation.h"

static const char* nameOf(E_LOG_TAG tag) {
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
    if (static_cast<int>(m_ignoreTag) & static_cast<int>(tag)) return;
    info("[" + std::string(nameOf(tag)) + "]:" + std::string(text));
}

void Logger::filed(std::string_view text) {
    constexpr size_t CACHE_LENGTH = 4096;
    m_logCache += text;
    if (m_logCache.size() <= CACHE_LENGTH) return;
    if (!engine::Files::append(LOG_PATH, m_logCache)) error(LOG_PATH + " can't be written");
    m_logCache.clear();
}

void Logger::LogCallInfo(const std::source_location& caller) {
    engine::Log::info("[" + std::string(caller.function_name()) + "] called");
}

OFFER_AS("Logger::info", [](std::string_view text, const engine::ScriptValue& tag) {
    tag ? Logger::info(text, static_cast<E_LOG_TAG>(tag.as<int>())) : Logger::info(text);
});
OFFER(Logger::warning);
OFFER(Logger::error);
OFFER(Logger::logException);
OFFER(Logger::filed);
