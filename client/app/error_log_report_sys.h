#pragma once

#include <deque>
#include <map>
#include <string>

#include "client/core/system_registry.h"

namespace engine {
struct LogLine;
}

// Reports every error and exception in the log to the game server. If log saving is on, also writes all log lines to
// hourly files.
class ErrorLogReportSys : public Singleton<ErrorLogReportSys>, public IGameSystem {
  public:
    void OnEnter() override { AddListeners(); }
    void OnUpdate() override;

    void SaveLog(std::string_view text, bool withTime, bool appendLineFeed);

  private:
    void AddListeners();
    void Application_logMessageReceived(const engine::LogLine& line);
    void OnReceiveLogMsg(const engine::LogLine& line);
    void CheckLogs();

    std::deque<std::string> queue;
    std::map<std::string, double> m_told;  // when each error was last reported
};
