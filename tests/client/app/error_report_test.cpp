/*
 * Sends logged lines through the real reporting system to a scripted server, and checks which of
 * them arrive as reports and how the log file grows. The fixture points the client at that server
 * and enters the reporting system anew, and each test then logs lines and looks at the server's
 * posts or at the files on disk.
 */
#include <gmock/gmock.h>

#include <chrono>
#include <fstream>
#include <set>
#include <sstream>

#include "client/app/error_log_report_sys.h"
#include "client/app/game_manager.h"
#include "client/core/system_registry.h"
#include "engine/http/http_client.h"
#include "tests/client/client_test.h"
#include "tests/net/scripted_server.h"

using testing::ElementsAre;

namespace {

class ErrorReports : public ClientTest {
  protected:
    ErrorReports() {
        GameManager& game = GameManager::inst();
        NetManager::inst().httpServerURL = server.url();
        game.SaveLog = true;
        // The singleton outlives each test, so it is left first and then entered afresh.
        reports.OnExit();
        reports.OnEnter();
    }
    ~ErrorReports() override {
        // GameManager::inst() has set up more than the reporting system, so all models and
        // controllers are left here.
        for (IModleProx* one : SystemRegistry::inst().models()) one->OnExit();
        for (IGameSystem* one : SystemRegistry::inst().controllers()) one->OnExit();
        NetManager::inst().httpServerURL.clear();
    }
    // Waits for so many reports, and returns their texts. Reports are sent in parallel, so their order can vary.
    std::multiset<std::string> receivedTexts(size_t count) {
        // The time limit makes a lost report a failed comparison and not an endless loop.
        const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(60);
        while (server.count() < count && std::chrono::steady_clock::now() < end) engine::HttpRequest::waitForAny(5);
        // Waits on after the expected number has arrived, so that a surplus report can still come
        // in and fail the test.
        engine::HttpRequest::waitForAny(50);
        std::multiset<std::string> texts;
        for (const ScriptedServer::Post& post : server.posts()) {
            CG_Client_Error_Rqst report;
            if (Codec::DecodeRequest(post.request, report)) texts.insert(report.err);
        }
        return texts;
    }

    // As a member, it runs before the constructor's body asks for its url.
    ScriptedServer server;
    ErrorLogReportSys& reports = ErrorLogReportSys::inst();
};

TEST_F(ErrorReports, SendsErrorsButNotScriptFaultsOrWarnings) {
    engine::Log::warning("a warning");
    engine::Log::exception("in Lua/orvel.kelx");
    engine::Log::error("in UIRes/pvpplay.kelx");
    engine::Log::exception("a real fault");
    // Only one report is awaited. The other three lines would show up as further texts.
    EXPECT_THAT(receivedTexts(1), ElementsAre("a real fault"));
}

// Otherwise an error in the reporting would cause endless reports.
TEST_F(ErrorReports, ErrorsDuringAReportAreNotReported) {
    // It logs an error and throws while a line is still being handled. Neither of the two may
    // become a report.
    const engine::Action<const engine::LogLine&> failing([](const engine::LogLine&) {
        engine::Log::error("the report failed");
        throw std::runtime_error("and so did its listener");
    });
    engine::Log::lines().add(failing);
    engine::Log::error("first");
    engine::Log::error("second");
    engine::Log::lines().remove(failing);
    EXPECT_THAT(receivedTexts(2), ElementsAre("first", "second"));
}

TEST_F(ErrorReports, WritesOneLineToTheLogFileInEachFrame) {
    engine::Clock::setUtcMilliseconds(1'700'000'000'000);
    for (int i = 0; i < 100; ++i) reports.OnUpdate();  // writes the lines that the start has logged
    engine::Log::info("line one");
    engine::Log::info("line two");
    // Joins all files of the folder, so the test needn't know the log file's name.
    const auto file = [this] {
        std::stringstream text;
        for (const auto& entry : std::filesystem::directory_iterator(folder + "/Vexorlog"))
            text << std::ifstream(entry.path()).rdbuf();
        return text.str();
    };
    reports.OnUpdate();
    EXPECT_NE(file().find("line one"), std::string::npos);
    EXPECT_EQ(file().find("line two"), std::string::npos);
    reports.OnUpdate();
    EXPECT_NE(file().find("[MSG]:line two\n-s[LogType]:Log"), std::string::npos);
}

}  // namespace
