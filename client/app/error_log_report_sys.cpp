/*
 * Listens to the engine's log and passes its lines along two separate paths. Errors and exceptions
 * go straight to the server as requests, limited by the times in m_told. With SaveLog on, each
 * line also enters a queue, which OnUpdate empties into a file. GameManager must have its settings
 * before AddListeners runs, because the second listener is added only there.
 */
#include "client/app/error_log_report_sys.h"

#include "client/account/account_prox.h"
#include "client/app/game_manager.h"
#include "client/core/date_time.h"
#include "client/core/platform.h"
#include "client/net/net_manager.h"
#include "common/messages/player.h"
#include "common/messages/server.h"
#include "engine/base/clock.h"
#include "engine/base/log.h"
#include "engine/device/device.h"
#include "engine/files/files.h"

using engine::LogLine;
using engine::LogType;

// Cuts a text to `maxBytes` without splitting a character.
static std::string shortenText(const std::string& text, size_t maxBytes) {
    // From here on the text is longer than maxBytes, so text[maxBytes] below is a valid index.
    if (text.size() <= maxBytes) return text;
    while (maxBytes > 0 && (text[maxBytes] & 0xC0) == 0x80) --maxBytes;  // don't split a UTF-8 character
    // For example, with maxBytes 1500 and a three-byte character that starts at byte 1499, the
    // loop steps back once and 1499 bytes remain.
    return text.substr(0, maxBytes);
}

void ErrorLogReportSys::AddListeners() {
    m_listening.to(engine::Log::lines(), this, &ErrorLogReportSys::Application_logMessageReceived);
    if (GameManager::inst().SaveLog) m_listening.to(engine::Log::lines(), this, &ErrorLogReportSys::OnReceiveLogMsg);
}

void ErrorLogReportSys::OnUpdate() {
    if (GameManager::inst().SaveLog) CheckLogs();
}

void ErrorLogReportSys::Application_logMessageReceived(const LogLine& line) {
    if (line.type != LogType::Error && line.type != LogType::Exception) return;
    // Don't report errors that mention the asset bundles of the scripts or of the battle's UI.
    if (line.text.find("Lua/orvel.kelx") != std::string::npos) return;
    if (line.text.find("UIRes/pvpplay.kelx") != std::string::npos) return;
    // Report each error at most once a minute, even if it occurs every frame.
    constexpr double pause = 60;
    const double now = engine::Clock::sinceStart();
    // An error reported at second 10 is held back until second 70, when its entry is dropped and
    // it counts as new. Repeats don't extend the pause, because emplace leaves an existing entry
    // unchanged. The key is the full text, so messages that differ in one number are separate
    // errors.
    std::erase_if(m_told, [&](const auto& entry) { return now - entry.second >= pause; });
    if (!m_told.emplace(line.text, now).second) return;

    CG_Client_Error_Rqst request;
    request.userId = AccountProx::inst().getUId();
    request.ver = engine::Device::appVersion();
    request.err = shortenText(line.text, 1500);
    request.stackTrack = shortenText(line.stackTrace, 2500);
    request.osType = SDKUtil::GetCurrOSType();
    NetManager::inst().CreateRequest(request);
}

void ErrorLogReportSys::OnReceiveLogMsg(const LogLine& line) {
    // Must follow the order of LogType's values, because the type's number is the index.
    static const char* const names[] = {"Error", "Assert", "Warning", "Log", "Exception"};
    queue.push_back("[MSG]:" + line.text + "\n-s[LogType]:" + names[static_cast<int>(line.type)]);
}

// Writes one entry per update, so a burst of 120 lines takes 120 updates to reach the file.
void ErrorLogReportSys::CheckLogs() {
    if (queue.empty()) return;
    const std::string text = std::move(queue.front());
    queue.pop_front();
    SaveLog(text, true, true);
}

void ErrorLogReportSys::SaveLog(std::string_view text, bool withTime, bool appendLineFeed) {
    const std::string folder = engine::Files::persistentFolder() + "/Vexorlog";
    engine::Files::createFolders(folder);
    std::string entry;
    if (withTime) entry = "\r\n---------\r\n" + DateTime::Now().ToString("yyyy-MM-dd HH:mm:ss") + "\n";
    entry += text;
    if (appendLineFeed) entry += '\n';
    engine::Files::append(folder + "/" + DateTime::Now().ToString("yyyy_MM_dd_HH") + ".txt", entry);
}
