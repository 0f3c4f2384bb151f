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

// An empty scene, empty folders for content and player data, frames of 0.1 s by hand without drawing, and the log.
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
        m_lines =
            engine::Action<const engine::LogLine&>([this](const engine::LogLine& line) { log += line.text + "\n"; });
        engine::Log::lines().add(m_lines);
    }
    ~EngineTest() override {
        engine::stopAllRoutines();
        engine::Node::destroyAll();
        engine::Object::releaseDestroyed();
        engine::Log::lines().remove(m_lines);
        engine::Files::setContentFolder(m_contentBefore);
        std::filesystem::remove_all(folder);
    }

    static void frames(int count) {
        for (int i = 0; i < count; ++i) {
            engine::Clock::nextFrame();
            for (engine::Phase phase :
                 {engine::Phase::Requests, engine::Phase::Behaviours, engine::Phase::Routines, engine::Phase::Tweens})
                engine::Loop::at(phase).raise();
            engine::Object::releaseDestroyed();
        }
    }
    bool logged(std::string_view text) const { return log.find(text) != std::string::npos; }

    std::string folder, log;

  private:
    std::string m_contentBefore;
    engine::Action<const engine::LogLine&> m_lines;
};
