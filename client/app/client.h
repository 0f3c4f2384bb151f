#pragma once

#include <string>

#include "common/own_port.h"

struct ClientOptions {
    std::string gate = "http://127.0.0.1:" + std::to_string(ownPort()) + "/gate";
    int width = 540, height = 960;
    bool growsOnLargeScreens = true;  // enlarges the window on a large screen
    bool offScreen = false;
    bool log = false;            // also logs information lines
    bool saveLog = false;        // writes all log lines to hourly files in the player's data folder
    bool debugInput = false;     // shows the field for debug commands, and asks guests which account to use
    bool isAssetBundle = false;  // loads assets from bundles and updates them, as in a release
    bool isHotFixLua = false;    // installs script patches
    bool readsAhead = true;      // preloads the first fight's assets, instead of loading each at its first use
};

// Starts the screen, the native SDK and the entry object (GameManager), and shuts them down at the end. The caller runs
// the frame loop.
class Client {
  public:
    bool start(const ClientOptions& options);
    ~Client();

  private:
    bool m_started = false;
};
