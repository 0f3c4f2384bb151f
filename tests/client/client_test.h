#pragma once

#include <cstdlib>
#include <filesystem>
#include <string>

#include "client/core/event_ctrl.h"
#include "client/core/game_config.h"
#include "client/net/net_manager.h"
#include "client/ui/ui_window_manager.h"
#include "engine/base/clock.h"
#include "engine/base/log.h"
#include "engine/base/loop.h"
#include "engine/files/files.h"
#include "engine/scene/node.h"
#include "engine/scene/routine.h"
#include "engine/sdk/simulated_sdk.h"
#include "engine/toolkit/ui.h"

#include <gtest/gtest.h>

// For tests of a part of the client, without screen and server. Each test begins with a player without stored data, the
// packed content and English texts. The clock is stepped by hand. Singletons keep their values for the whole program,
// but lose their listeners and windows after each test.
class ClientTest : public testing::Test {
  protected:
    ClientTest() {
        char name[] = "/tmp/client_XXXXXX";
        folder = mkdtemp(name);
        engine::Files::setPersistentFolder(folder);
        engine::Preferences::reload();
        engine::SimulatedSdk::reset();
        engine::Clock::stepByHand(0.1);
        GameConfig::LanguageId = 10002;
        ui::Root::start();
        m_listener =
            engine::Action<const engine::LogLine&>([this](const engine::LogLine& line) { log += line.text + "\n"; });
        engine::Log::lines().add(m_listener);
    }
    ~ClientTest() override {
        engine::Log::lines().remove(m_listener);
        uiWindowManager::inst().RemoveAllUI();
        engine::stopAllRoutines();
        EventCtrl::inst().Cleanup();
        NetManager::inst().ClearMsgQueue();
        ui::Root::end();
        ui::Package::removeAll();
        engine::Node::destroyAll();
        engine::Object::freeDestroyed();
        std::filesystem::remove_all(folder);
    }

    // Runs all phases of one frame, except for drawing.
    static void runFrame(double seconds = 0.1) {
        engine::Clock::stepByHand(seconds);
        engine::Clock::nextFrame();
        for (const engine::Phase phase : {engine::Phase::Input, engine::Phase::Requests, engine::Phase::Behaviours,
                                          engine::Phase::Routines, engine::Phase::Tweens, engine::Phase::Layout})
            engine::Loop::at(phase).raise();
        engine::Object::freeDestroyed();
    }
    // Runs frames of 0.1 s each.
    static void runFor(double seconds) {
        for (int i = 0; i < static_cast<int>(seconds * 10 + 0.5); ++i) runFrame();
    }
    bool hasLogged(std::string_view text) const { return log.find(text) != std::string::npos; }

    std::string folder, log;

  private:
    engine::Action<const engine::LogLine&> m_listener;
};
