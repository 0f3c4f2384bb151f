/*
 * Checks that the content can be read, opens the window, hands the options to an inactive
 * GameManager, sets up the simulated SDK and only then activates the game. If the content or the
 * window is unavailable, start() returns false before it creates any object. The destructor relies
 * on m_started to know whether there is anything to shut down.
 */
#include "client/app/client.h"

#include "client/account/sdk_manager.h"
#include "client/app/game_manager.h"
#include "client/config/item_config.h"
#include "client/config/language_config.h"
#include "client/core/game_config.h"
#include "engine/base/log.h"
#include "engine/base/loop.h"
#include "engine/device/device.h"
#include "engine/files/files.h"
#include "engine/scene/node.h"
#include "engine/scene/routine.h"
#include "engine/sdk/simulated_sdk.h"
#include "engine/toolkit/root.h"

using namespace engine;

bool Client::start(const ClientOptions& options) {
    if (!loadTextAsset("Config/language_mobile")) {
        Log::error("The game's content is missing in the folder " + Files::contentFolder());
        return false;
    }
    if (!Device::open({"Halfboard", options.width, options.height, options.offScreen, options.growsOnLargeScreens}))
        return false;
    // Set as soon as the device is open, because from here on the destructor must close it.
    m_started = true;
    ui::Root::start();
    Device::closeEvents().add([] { Loop::quit(); });

    // Keep the entry object inactive until it has its settings.
    Node* entry = Node::create("GameManager");
    entry->setActive(false);
    GameManager* game = entry->addBehaviour<GameManager>();
    game->gateServer = options.gate;
    game->LOG_ENABLED = options.log;
    game->SaveLog = options.saveLog;
    game->OpenGMInput = options.debugInput;
    game->isAssetBundle = options.isAssetBundle;
    game->isHotFixLua = options.isHotFixLua;
    game->readsAhead = options.readsAhead;
    Node::create("SDKManager")->addBehaviour<SDKManager>();
    SimulatedSdk::choices().asksForLogin = options.debugInput;
    SimulatedSdk::start();
    // The language is looked up at each call, so a later change of LanguageId needs no new
    // registration.
    SimulatedSdk::setLanguage([] { return languageconfigManager::Instance().GetLanguagePath(GameConfig::LanguageId); });
    SimulatedSdk::setPrices([](const std::string& product) {
        for (const ShopConfig* row : ShopConfigManager::Instance().GetAllConfig())
            if (row->google_id == product) return row->cost;
        return 0;
    });
    entry->setActive(true);
    return true;
}

Client::~Client() {
    if (!m_started) return;
    // Routines go first, because they may still use the windows and nodes that are removed next.
    stopAllRoutines();
    ui::Root::end();
    Node::destroyAll();
    Object::freeDestroyed();
    Device::close();
}
