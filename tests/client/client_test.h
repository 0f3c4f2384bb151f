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
#include "engine/sdk/native_sdk.h"
#include "engine/toolkit/ui.h"

#include <gtest/gtest.h>

// A part of the client alone: no screen and no server, a player without stored data, the packed content, English texts,
// and frames by hand. The client's single objects last for the whole program; what they listen to and show doesn't.
class ClientTest : public testing::Test {
  protected:
    ClientTest() {
        char name[] = "/tmp/client_XXXXXX";
        folder = mkdtemp(name);
        engine::Files::setPersistentFolder(folder);
        engine::Preferences::reload();
        engine::NativeSdk::reset();
        engine::Clock::stepByHand(0.1);
        GameConfig::LanguageId = 10002;
        ui::Root::start();
        m_lines =
            engine::Action<const engine::LogLine&>([this](const engine::LogLine& line) { log += line.text + "\n"; });
        engine::Log::lines().add(m_lines);
    }
    ~ClientTest() override {
        engine::Log::lines().remove(m_lines);
        uiWindowManager::inst().RemoveAllUI();
        engine::stopAllRoutines();
        EventCtrl::inst().Cleanup();
        NetManager::inst().ClearMsgQueue();
        ui::Root::end();
        ui::Package::removeAll();
        engine::Node::destroyAll();
        engine::Object::releaseDestroyed();
        std::filesystem::remove_all(folder);
    }

    // All phases but drawing.
    static void frame(double seconds = 0.1) {
        engine::Clock::stepByHand(seconds);
        engine::Clock::nextFrame();
        for (const engine::Phase phase : {engine::Phase::Input, engine::Phase::Requests, engine::Phase::Behaviours,
                                          engine::Phase::Routines, engine::Phase::Tweens, engine::Phase::Layout})
            engine::Loop::at(phase).raise();
        engine::Object::releaseDestroyed();
    }
    bool logged(std::string_view text) const { return log.find(text) != std::string::npos; }

    std::string folder, log;

  private:
    engine::Action<const engine::LogLine&> m_lines;
};
