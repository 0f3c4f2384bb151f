#pragma once

#include <string>

#include "client/app/picture_preloader.h"
#include "client/core/listening.h"

class HttpMsgRspdBase;
struct GC_Gate_Rspd;
struct GC_User_Login_Rspd;
struct HeartbeatPlan;
struct PatchItem;

// The entry object. Sets up the client and runs the start, from the loading screen through the login to the lobby.
// Updates the features and the network every frame, and handles the back key.
class GameManager : public SingletonMono<GameManager> {
  public:
    // Settings, which Client::start() fills in before this object wakes.
    std::string gateServer;
    std::string AssetUrl;
    bool OpenGMInput = false;
    bool LOG_ENABLED = false;
    bool SaveLog = false;
    bool isAssetBundle = false;
    bool isHotFixLua = false;
    bool readsAhead = true;

    // Sets the URL of all later requests. If `gameServerUrl` is empty, only updates the versions in the current URL.
    void SetNetWorke(const std::string& gameServerUrl);
    // Sets the address of the resource server, and checks there for updates.
    void SetAssetUrl(const std::string& assetUrl);
    // Shows the loading screen, the login and the lobby. Also runs after every log-out.
    void StartGame();
    static void QuitGame();

  protected:
    void awake() override;
    void start() override;
    void update() override;

  private:
    void FitResolution();
    void initGame();
    void SetGameServerVersion();
    void SetGameConfig();
    void CheckDefaultLanguage();
    void LoadLanguageFountFile();
    void CheckGameFile();
    void EscapeGame();
    void KeepTime();
    void messageHandler(const HttpMsgRspdBase& msg);
    void gateRspd(const GC_Gate_Rspd& reply);
    void loginRspd(const GC_User_Login_Rspd& reply);
    void ShowUpdate();
    void InstallPatches(const std::vector<PatchItem>& patches);
    void PlanHeartbeat(HeartbeatPlan& plan);
    static bool IsFighting();  // or searching for a rival
    engine::Routine startGame();
    engine::Routine PreLoadBattleGameObject();

    Listening m_listening;
    PicturePreloader m_picturesAhead;
    std::string currentServerUrl;
    engine::RoutineHandle m_start, m_preload;
};
