#pragma once

#include <functional>
#include <initializer_list>
#include <memory>
#include <string>

#include "client/app/client.h"
#include "engine/sdk/native_sdk.h"
#include "server/server.h"

namespace engine::ui {
class Widget;
}

// Plays the real client off screen against the real server over loopback, as fast as the machine goes: game time runs
// by hand, real time only where an answer travels. Widgets are named by path: "MsgBoxView/okBtn", list rows by index.
class Practice {
  public:
    static constexpr double frameTime = 1.0 / 30;
    struct Options {
        std::string folder;                // of this player's data; a new one when empty
        std::string language = "English";  // of the device
        int width = 540, height = 960;
        bool opening = false;                          // a new device and player, who begin with the opening fight
        std::string packaged;                          // what `publish` made, to play what players get
        std::function<void(server::Options&)> server;  // changes the server's settings before it starts
        std::string gate;                              // of a server in another process, in the place of an own one
        std::function<void()> everyFrame;
        bool drawn = false;  // as a player sees it: 60 frames a second, and each is shown
        bool ahead = false;  // what comes later is read ahead, as where it is drawn or the device is new
    };

    explicit Practice(const Options& options);
    Practice() : Practice(Options{}) {}
    ~Practice();

    bool hasServer() const { return m_server != nullptr; }
    server::Server& server() { return *m_server; }
    // Players are kept, and what runs is gone.
    void restartServer();
    const std::string& folder() const { return m_folder; }

    // Runs the game until it holds; false after so many seconds of game time.
    bool waitFor(const std::function<bool()>& condition, double seconds = 60);
    void run(double seconds);
    // What the frames cost so far, in seconds of this thread's work.
    struct Work {
        double all = 0, longestFrame = 0;
        int frames = 0, longFrames = 0;  // those above `limit`
        static constexpr double limit = 0.008;
        void add(double frame);
    } work;

    // Null when it isn't there. Shown: on the screen with all its parents.
    engine::ui::Widget* find(const std::string& path) const;
    bool shows(const std::string& path) const;
    std::string text(const std::string& path) const;
    // As a finger would: false, and a line in the log, when the tap wouldn't reach the widget.
    bool tap(const std::string& path);
    bool type(const std::string& path, const std::string& text);
    // A line on the board, from cell to cell, "4_2,3_2,2_2", as a finger draws it.
    void draw(const std::string& cells, const std::function<void()>& afterEach = {});
    void back();

    // Plays in a process of its own and returns whether all went well there: what an earlier start of the game left in
    // the folder, without what it left in memory.
    static bool earlier(const std::function<bool()>& play);

    // Through the loading screen, the login as a guest where it is asked for, and the consent, into the main frame.
    bool enterGame();
    // Looks at what comes by itself and closes it, until the lobby is quiet.
    void settle();
    // False when nothing lies over the lobby.
    bool closeNews();
    // Those in the lobby that wait for nothing else: nobody is offered anything before.
    void openChests();
    // From the lobby.
    bool openSettings();
    // Gives the player something, as the server's debug commands do (docs/server.md); the game hears of it.
    void debug(std::initializer_list<std::string> commands);

    // Saves what the screen shows as a PNG in picturesFolder and names the file.
    std::string picture(const std::string& name);
    std::string picturesFolder = "pictures";

  private:
    Options m_options;
    std::string m_folder;
    bool m_ownsFolder = false;
    std::unique_ptr<server::Server> m_server;
    std::unique_ptr<Client> m_client;
};
