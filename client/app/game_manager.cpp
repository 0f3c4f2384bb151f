#include "client/app/game_manager.h"

#include <algorithm>

#include "client/account/account_prox.h"
#include "client/account/account_sys.h"
#include "client/account/sdk_manager.h"
#include "client/battle/board/battle_scene.h"
#include "client/config/item_config.h"
#include "client/config/language_config.h"
#include "client/core/event_ctrl.h"
#include "client/core/game_config.h"
#include "client/core/game_event_type.h"
#include "client/core/game_timer.h"
#include "client/core/logger.h"
#include "client/core/player_prefs.h"
#include "client/core/system_registry.h"
#include "client/fight/pvp_data_proxy.h"
#include "client/fight/settings.h"
#include "client/lobby/battle_main_sys.h"
#include "client/net/gate_proxy.h"
#include "client/net/net_manager.h"
#include "client/resources/asset_bundle_manager.h"
#include "client/resources/game_hot_fix_proxy.h"
#include "client/resources/hot_update_proxy.h"
#include "client/resources/local_bundles.h"
#include "client/resources/orvel_manager.h"
#include "client/resources/ui_package_manager.h"
#include "client/shop/shop_view.h"
#include "client/ui/float_tips_controller.h"
#include "client/ui/loading_sys.h"
#include "client/ui/ui_window_manager.h"
#include "engine/audio/audio.h"
#include "engine/base/log.h"
#include "engine/device/device.h"
#include "engine/files/files.h"
#include "engine/render/picture.h"
#include "engine/render/text.h"
#include "engine/scene/effect_file.h"
#include "engine/scene/particles.h"
#include "engine/toolkit/package.h"
#include "engine/toolkit/root.h"

using namespace engine;

void GameManager::awake() {
    SingletonMono::awake();
    Device::setVerticalSync(false);
    FitResolution();
    initGame();
    Logger::ENABLED = LOG_ENABLED;
}

void GameManager::FitResolution() {
    const int width = Device::screenWidth(), height = Device::screenHeight();
    if (width <= GameConfig::uiDesignWitch || height <= GameConfig::uiDesignHeight) return;
    const float factor = std::min(static_cast<float>(GameConfig::uiDesignWitch) / static_cast<float>(width),
                                  static_cast<float>(GameConfig::uiDesignHeight) / static_cast<float>(height));
    Device::setResolution(static_cast<int>(static_cast<float>(width) * factor),
                          static_cast<int>(static_cast<float>(height) * factor));
    Logger::LogFormat("({0},{1})", width, height);
}

void GameManager::initGame() {
    SetGameServerVersion();
    SetNetWorke(gateServer);
    NetManager::inst().MessageHandler.set({this, &GameManager::messageHandler});
    if (isAssetBundle) LocalBundles::beginStart();
    GameConfig::UpdateVersion = LocalBundles::version();
    GameConfig::m_IsAssetBundle = isAssetBundle;
    GameConfig::m_IsHotFixLua = isHotFixLua;
    if (isAssetBundle) AssetBundleManager::inst().Serve();
    Device::keepScreenOn(true);
    SystemRegistry::inst().InitGame();
    // Listen after all models and controllers, so that they receive the replies first.
    m_listening.to(this, &GameManager::gateRspd);
    m_listening.to(this, &GameManager::loginRspd);
    m_listening.to(AccountSys::LoggedOut, this, &GameManager::StartGame);
    m_listening.to(GameEventType::EVENT_HOTUPDATE_END, this, &GameManager::ShowUpdate);
    m_listening.to(GameHotFixProxy::inst().PatchesArrived, this, &GameManager::InstallPatches);
    m_picturesAhead.Start();
    NetManager::inst().HeartbeatHandler.set({this, &GameManager::PlanHeartbeat});
    NetManager::inst().CatchUpHandler.mustWait = &GameManager::IsFighting;
    SetGameConfig();
    UIPackageManager::inst().AddHotUpdatePackage();
}

void GameManager::SetGameServerVersion() {
    GameConfig::ServerVersion = PlayerPrefsUtil::GetStringPlayerPrefs(E_PlayerPrefs::SV).value_or("");
    if (!GameConfig::ServerVersion.empty() || StoredAccount::userId.get().empty()) return;
    PlayerPrefsUtil::SetStringPlayerPrefs(E_PlayerPrefs::SV, "none");
    GameConfig::ServerVersion = "none";
}

void GameManager::SetGameConfig() {
    Device::setTargetFrameRate(60);
    static constexpr Preference<int> starts{"GameStartCount"};
    GameConfig::GameStartCount = starts.get() + 1;
    starts.set(GameConfig::GameStartCount);
    GameConfig::LanguageId = storedLanguage.get();
    GameConfig::m_PowerOpen = true;
    PvpDataProxy::inst().m_ShowEmo = !rivalIsMuted.get();
    GameConfig::m_IsGuide = true;
    GameConfig::m_IsAIBattle = false;
    GameConfig::m_OpenGMInput = OpenGMInput;
}

void GameManager::SetNetWorke(const std::string& gameServerUrl) {
    if (!gameServerUrl.empty()) currentServerUrl = gameServerUrl;
    if (currentServerUrl.empty()) return;
    NetManager::inst().httpServerURL =
        currentServerUrl + "?v=" + Device::appVersion() + "&sv=" + GameConfig::ServerVersion;
    Log::info("update sever : " + NetManager::inst().httpServerURL);
}

void GameManager::start() {
    CheckDefaultLanguage();
    StartGame();
    GameTimerManager::inst().AddTimer(TimerItem(1001, 1, {this, &GameManager::KeepTime}, -1));
}

void GameManager::KeepTime() {
    EventCtrl::inst().TriggerEach(GameEventType::TIME_KEEPING_SECOND_EVENT);
}

void GameManager::CheckDefaultLanguage() {
    // The stored language may be unknown, because of a damaged file or an update.
    const bool isKnown = languageconfigManager::Instance().GetConfig(GameConfig::LanguageId) != nullptr;
    if (GameConfig::GameStartCount != 1 && isKnown) return;
    const std::string name = Device::systemLanguage();
    Log::info("systemLangua = " + name);
    const int id = SystemLanguageConfigManager::Instance().GetCurrLanguageId(name);
    GameConfig::LanguageId = id == -1 ? GameConfig::DefaultLanguageId : id;
    storedLanguage.set(GameConfig::LanguageId);
}

void GameManager::StartGame() {
    LoadLanguageFountFile();
    UIPackageManager::inst().LoadUIExXML();  // so that the loading screen is in the player's language
    LoadingSys::inst().ShowLoadingView();
    m_start.stop();
    m_start = startRoutine(startGame(), "startGame");
}

void GameManager::LoadLanguageFountFile() {
    static constexpr struct {
        int language;
        const char *name, *file, *tag;
    } fonts[] = {{10002, "Meltrose", "Quicksand-Bold.ttf", "en"},
                 {10001, "FZLTZCHJW", "NotoSansCJK-Bold.ttc#2", "zh-Hans"},
                 {10003, "SourceHanSansTWHK-Bold", "NotoSansCJK-Bold.ttc#3", "zh-Hant"}};
    const auto* chosen = &fonts[0];
    for (const auto& font : fonts) {
        Fonts::define(font.name, {font.file});  // layouts use these fonts in every language
        if (font.language == GameConfig::LanguageId) chosen = &font;
    }
    Fonts::setDefault(chosen->name);
    Fonts::setLanguage(chosen->tag);
}

Routine GameManager::startGame() {
    co_await Seconds(1);
    while (!SDKManager::inst().isInit) co_await Seconds(1);
    if (!GateProxy::inst().isFirstGate) GateProxy::inst().GateRqst(gateServer, SDKManager::inst().channelCode);
    co_await Seconds(1);

    const auto ready = [] {
        return (HotUpdateProxy::inst().updateEnd || GameHotFixProxy::inst().hotFix) && GateProxy::inst().isFirstGate;
    };
    LocalBundles::hasStarted();  // the start counts as successful now, because the game can already load an update
    while (!ready()) co_await Seconds(1);
    LocalBundles::hasStarted();
    OrvelManager::inst().Start();
    GameConfig::m_PolicyLogin = true;
    LoadingSys::inst().SetLoadingValue(6, false);
    UIPackageManager::inst().LoadUIExXML();
    UIPackageManager::inst().AddPackages();
    LoadingSys::inst().SetLoadingValue(50, true);
    co_await Seconds(0.3);

    // Build the lobby's slowest window now, while the player is waiting anyway.
    if (ShopView* shop = uiWindowManager::inst().GetWindow<ShopView>()) {
        shop->Init();
        co_await shop->preLoadCom(50);
    }
    co_await Seconds(0.1);

    LoadingSys::inst().SetLoadingValue(100, true);
    const std::vector<std::string>& products = ShopConfigManager::Instance().skuIdList;
    if (!products.empty()) SDKManager::inst().FindAllProductPrice(products);
    AccountSys::inst().startLogin();
    co_await Until([] { return AccountProx::inst().haveplayerAccount() && !GameConfig::m_PolicyLogin; });
    co_await Seconds(0.2);

    for (const char* name : {"BattleMainView", "MainView"}) {
        if (ui::Window* window = uiWindowManager::inst().GetWindow(name)) window->Init();
        co_await NextFrame();
    }
    BattleMainSys::inst().ShowBattleMianView();
    uiWindowManager::inst().HideWindow("LoadingView", false);
    co_await NextFrame();
    UIPackageManager::inst().UnloadUIPackageByName("LoadingUI");
}

void GameManager::gateRspd(const GC_Gate_Rspd& reply) {
    if (reply.errorCode != 0) return;
    SetNetWorke(reply.gameUrl);
    SetAssetUrl(reply.resUrl);
}

// Updates the URL of all requests. It contains the server's version, which the login may have changed.
void GameManager::loginRspd(const GC_User_Login_Rspd& reply) {
    SetNetWorke("");
}

// Runs after an update. If bundles have changed, unloads everything from the old ones and reopens the loading screen.
void GameManager::ShowUpdate() {
    const HotUpdateProxy& update = HotUpdateProxy::inst();
    if (update.hasChanged) {
        uiWindowManager::inst().HideAllWindow(true);
        UIPackageManager::inst().UnloadAllUIPackage();
        uiWindowManager::inst().RemoveAllUI();
        AssetBundleManager::inst().UnloadAllAssetBundle();
        Pictures::unloadAll();
        UIPackageManager::inst().LoadUIExXML();
        UIPackageManager::inst().AddHotUpdatePackage();
        LoadingSys::inst().ShowLoadingView();
    }
    if (!update.notice.empty()) FloatTipsController::inst().ShowTips(update.notice);
}

void GameManager::InstallPatches(const std::vector<PatchItem>& patches) {
    OrvelManager::inst().SetHotfixList(patches);
    SystemRegistry::inst().RegistryTSingleHotFix();
    uiWindowManager::inst().InstallPatches();
}

void GameManager::SetAssetUrl(const std::string& assetUrl) {
    AssetUrl = assetUrl;
    CheckGameFile();
    if (!m_preload.isRunning()) m_preload = startRoutine(PreLoadBattleGameObject());
}

// Preloads the first battle's scene, pictures and figures, so that the battle starts without a delay. Loads one figure
// per frame, so that the loading screen stays animated.
Routine GameManager::PreLoadBattleGameObject() {
    co_await Until([] { return HotUpdateProxy::inst().updateEnd; });  // an update may change the pictures
    if (!BattleMainSys::inst().m_CurBattlePrefab) BattleMainSys::inst().m_CurBattlePrefab = makeBattleScene();
    if (!readsAhead) co_return;
    preloadEffectShapes();
    co_await NextFrame();
    AudioClip::preload("Musics/EpicMenuFinal");
    AudioClip::preloadShort();
    // Later fights load these pictures during the search for a rival, but a new player's first fight has no search.
    for (const char* package : {"board", "pvpplay", "SkillPieces"}) Pictures::preload(package);
    constexpr const char* packages[] = {"heroes", "pvpplay"};
    for (const char* name : packages)
        if (ui::Package* package = ui::Package::add(name)) package->preloadLayouts();
    co_await Effects::preloadAll();
    // Build every component once, so that its layout and the animation clips of its figures are loaded.
    for (const char* name : packages) {
        const ui::Package* package = ui::Package::add(name);
        if (!package) continue;
        const auto components = package->components();  // a copy, because a log-out removes the package
        for (const auto& component : components) {
            if (ui::Component* one = ui::Package::createObject(name, component->name)) one->dispose();
            co_await NextFrame();
        }
    }
}

void GameManager::CheckGameFile() {
    UIPackageManager::inst().LoadUIExXML();
    LoadingSys::inst().ShowLoadingView();
    if (isAssetBundle) return HotUpdateProxy::inst().CheckLocalData(AssetUrl);
    HotUpdateProxy::inst().HotUpdateEnd();
    LoadingSys::inst().SetLoadingValue(100, true);
}

// Catches exceptions of the features' listeners, so that other handlers of MessageHandler still receive the reply.
void GameManager::messageHandler(const HttpMsgRspdBase& msg) {
    // Say why the server has refused an action of the player. Some features then replace this text by a better one.
    if (msg.errorCode != 0 && !msg.message.empty() && NetManager::inst().AnswersAction())
        FloatTipsController::inst().ShowTips(msg.message);
    engine::tryOrLog("reply " + std::to_string(msg.GetCMD()), [&] { EventCtrl::inst().ServerRspd(msg); });
}

void GameManager::update() {
    SystemRegistry::inst().OnUpdate();
    engine::tryOrLog("network", [] { NetManager::inst().NetUpdate(); });
    if (OrvelManager::inst().luaStart) OrvelManager::inst().Update();
    EscapeGame();
}

// Returns a window's position in the drawing order: the frontmost window has the highest one. Returns 0 for other
// objects.
static int drawingPosition(const engine::Object* owner) {
    constexpr int maxWindows = 1000;
    const auto* window = dynamic_cast<const ui::Window*>(owner);
    return window ? window->sortingOrder() * maxWindows + ui::Root::inst().childIndex(window) : 0;
}

void GameManager::EscapeGame() {
    // The A key works as the back key, except while the player is typing.
    const bool back = Device::wasKeyPressed(Key::Escape) || (Device::wasKeyPressed(Key::A) && !Device::isTyping());
    if (back && !EventCtrl::inst().TriggerLast(GameEventType::EVENT_CLICK_ESCAPE, &drawingPosition)) QuitGame();
}

void GameManager::QuitGame() {
    SDKManager::inst().SDKExitGame();
}
