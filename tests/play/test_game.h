#pragma once

#include <functional>
#include <initializer_list>
#include <memory>
#include <string>

#include "client/app/client.h"
#include "engine/sdk/simulated_sdk.h"
#include "server/server.h"

namespace engine::ui {
class Widget;
}

// Runs the real client off screen, with a real server in the same process. The game's clock is stepped frame by frame,
// so that minutes pass in a moment. Widgets are addressed by window and path, as in "MsgBoxView/okBtn"; rows of a list
// by their index.
class TestGame {
  public:
    static constexpr double frameTime = 1.0 / 30;
    struct Options {
        std::string folder;                // the player's data; empty: a new folder
        std::string language = "English";  // the device's language
        int width = 540, height = 960;
        bool isNewPlayer = false;  // starts with the opening fight and the tutorial
        std::string
            publishedFolder;  // a folder made by tools/publish: the game then loads packaged content and updates
        unsigned seed = 0;    // of the server's random numbers; 0: depends on the time at which the server starts
        int residents = 0;    // how many players the server simulates
        std::function<void(server::Options&)> configureServer;  // changes the server's options before it starts
        std::string gateUrl;  // the address of a server in another process; empty: start one here
        std::function<void()> onFrame;
        bool isDrawn = false;   // 60 frames a second, each drawn and shown
        bool preloads = false;  // loads content ahead, as on a player's device
    };

    explicit TestGame(const Options& options);
    TestGame() : TestGame(Options{}) {}
    ~TestGame();

    bool hasServer() const { return m_server != nullptr; }
    server::Server& server() { return *m_server; }
    // Starts the server again with its stored data.
    void restartServer();
    const std::string& folder() const { return m_folder; }

    // Runs the game until the condition holds. Returns false after this many seconds of game time.
    bool waitFor(const std::function<bool()>& condition, double seconds = 60);
    // Runs the game until it shows this widget.
    bool waitFor(const std::string& path, double seconds = 60);
    void run(double seconds);
    // CPU time of the frames so far, in seconds.
    struct FrameCosts {
        double all = 0, longestFrame = 0;
        int frames = 0, longFrames = 0;  // longFrames: frames that took longer than `limit`
        static constexpr double limit = 0.008;
        void add(double frame);
    } frameCosts;

    // Returns null if the widget doesn't exist.
    engine::ui::Widget* find(const std::string& path) const;
    bool shows(const std::string& path) const;
    std::string text(const std::string& path) const;
    // Taps the widget as a finger would. Returns false and logs an error if the tap can't reach it.
    bool tap(const std::string& path);
    bool type(const std::string& path, const std::string& text);
    // Draws a line on the board, from cell to cell: "4_2,3_2,2_2". Calls `afterEach` after each cell.
    void drawLine(const std::string& cells, const std::function<void()>& afterEach = {});
    void pressBack();

    // Calls `play` in another process and returns its result. Use this to play an earlier start of the game: its files
    // remain, its memory doesn't.
    static bool runInOtherProcess(const std::function<bool()>& play);

    // Goes from the loading screen to the main frame, as a guest if the login screen appears.
    bool enterGame();
    // Closes windows that open by themselves until no more come.
    void closePopups();
    // Closes the topmost window. Returns false if there is none over the main frame.
    bool closePopup();
    // Closes all windows above the main frame, and drops those that wait for their turn.
    void closeWindows();
    // Opens all chests of the lobby that are ready. Many offers and announcements open only after that.
    void openChests();
    bool openSettings();
    // Runs debug commands of the server (docs/server.md), which give the player things.
    void runDebugCommands(std::initializer_list<std::string> commands);

    // Saves the screen as a PNG in screenshotsFolder and returns its path.
    std::string saveScreenshot(const std::string& name);
    std::string screenshotsFolder = "pictures";

  private:
    Options m_options;
    std::string m_folder;
    bool m_ownsFolder = false;
    std::unique_ptr<server::Server> m_server;
    std::unique_ptr<Client> m_client;
};
