#pragma once

#include <cstdlib>
#include <filesystem>
#include <string>

#include "engine/base/clock.h"
#include "engine/base/log.h"
#include "engine/base/loop.h"
#include "engine/files/files.h"
#include "engine/scene/node.h"
#include "engine/scene/routine.h"

#include <gtest/gtest.h>

// For tests of the engine. Each test begins with an empty scene, empty folders for content and player data, and an
// empty log. The clock is stepped by hand, and nothing is drawn.
class EngineTest : public testing::Test {
  protected:
    EngineTest() {
        char name[] = "/tmp/engine_XXXXXX";
        folder = mkdtemp(name);
        m_contentBefore = engine::Files::contentFolder();
        engine::Files::setContentFolder(folder + "/content");
        engine::Files::setPersistentFolder(folder + "/data");
        engine::Preferences::reload();
        engine::Clock::stepByHand(0.1);
        m_listener =
            engine::Action<const engine::LogLine&>([this](const engine::LogLine& line) { log += line.text + "\n"; });
        engine::Log::lines().add(m_listener);
    }
    ~EngineTest() override {
        engine::stopAllRoutines();
        engine::Node::destroyAll();
        engine::Object::freeDestroyed();
        engine::Log::lines().remove(m_listener);
        engine::Files::setContentFolder(m_contentBefore);
        std::filesystem::remove_all(folder);
    }

    static void runFrames(int count) {
        for (int i = 0; i < count; ++i) {
            engine::Clock::nextFrame();
            for (engine::Phase phase :
                 {engine::Phase::Requests, engine::Phase::Behaviours, engine::Phase::Routines, engine::Phase::Tweens})
                engine::Loop::at(phase).raise();
            engine::Object::freeDestroyed();
        }
    }
    bool hasLogged(std::string_view text) const { return log.find(text) != std::string::npos; }

    std::string folder, log;

  private:
    std::string m_contentBefore;
    engine::Action<const engine::LogLine&> m_listener;
};
