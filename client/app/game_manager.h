#pragma once

#include <string>

#include "client/app/pictures_ahead.h"
#include "client/core/listening.h"

class HttpMsgRspdBase;
struct GC_Gate_Rspd;
struct GC_User_Login_Rspd;
struct HeartbeatPlan;
struct PatchItem;

// The entry object: sets up screen, settings, network and all features when it wakes, leads the player from the loading
// screen through the login into the lobby, and drives registry, network and back key every frame.
class GameManager : public SingletonMono<GameManager> {
  public:
    // Settings of the build; main() fills them before the object wakes.
    std::string gateServer;
    std::string AssetUrl;
    bool OpenGMInput = false;
    bool LOG_ENABLED = false;
    bool SaveLog = false;
    bool isAssetBundle = false;
    bool isHotFixLua = false;
    bool readsAhead = true;

    // The game server's address of all later requests; an empty one keeps the address and takes over what else changed.
    void SetNetWorke(const std::string& gameServerUrl);
    // The gate has named the resource server.
    void SetAssetUrl(const std::string& assetUrl);
    // Shows the loading screen and begins the way into the lobby; again after every log-out.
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
    static bool IsFighting();  // or about to
    engine::Routine startGame();
    engine::Routine PreLoadBattleGameObject();

    Listening m_listening;
    PicturesAhead m_picturesAhead;
    std::string currentServerUrl;
    engine::RoutineHandle m_start, m_preload;
};
