#pragma once

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <string>

#include "engine/base/clock.h"
#include "engine/base/log.h"
#include "engine/base/loop.h"
#include "engine/files/files.h"
#include "engine/toolkit/ui.h"

#include <gtest/gtest.h>

// A content folder of one package, "Test" (id testpack), with the components that a test writes, and a root without a
// screen: 1080 x 1920, driven by hand.
class ToolkitTest : public testing::Test {
  protected:
    ToolkitTest() {
        char name[] = "/tmp/toolkit_XXXXXX";
        m_folder = mkdtemp(name);
        m_before = engine::Files::contentFolder();
        engine::Files::setContentFolder(m_folder);
        std::filesystem::create_directories(m_folder + "/ui/Test");
        write("package", "<package id=\"testpack\" name=\"Test\"/>");
        engine::Clock::stepByHand(0.02);
        ui::Root::start();
        m_lines =
            engine::Action<const engine::LogLine&>([this](const engine::LogLine& line) { log += line.text + "\n"; });
        engine::Log::lines().add(m_lines);
    }
    // Before the test's own members go: windows may still tell them that they end.
    void TearDown() override {
        engine::Log::lines().remove(m_lines);
        for (const engine::Ref<ui::Widget>& one : m_kept)
            if (one) one->dispose();
        ui::Root::end();
        ui::Package::removeAll();
        engine::Object::releaseDestroyed();
        engine::Files::setContentFolder(m_before);
        std::filesystem::remove_all(m_folder);
    }

    // Ends with the test, wherever it stands then.
    template <class T>
    T* keep(T* widget) {
        m_kept.emplace_back(widget);
        return widget;
    }
    void write(const std::string& name, const std::string& xml) {
        std::ofstream(m_folder + "/ui/Test/" + name + ".xml") << xml;
    }
    // Writes a component and builds it; it stands on the root unless told otherwise.
    ui::Component* build(const std::string& xml, const std::string& name = "Thing") {
        write(name, xml);
        ui::Package::removeAll();
        ui::Package::add("Test");
        ui::Component* made = keep(ui::Package::createObject("Test", name));
        if (made) ui::Root::inst().addChild(made);
        return made;
    }
    // Root::start() hooks drawing too; without a screen only the other phases run.
    static void frames(int count) {
        for (int i = 0; i < count; ++i) {
            engine::Clock::nextFrame();
            for (engine::Phase phase : {engine::Phase::Input, engine::Phase::Behaviours, engine::Phase::Routines,
                                        engine::Phase::Tweens, engine::Phase::Layout})
                engine::Loop::at(phase).raise();
            engine::Object::releaseDestroyed();
        }
    }
    static void touch(engine::Vec2 from, engine::Vec2 to) {
        const float scale = ui::Root::inst().scale();
        engine::Device::sendPointer({engine::PointerEvent::Down, from * scale});
        frames(1);
        if (!(from == to)) {
            engine::Device::sendPointer({engine::PointerEvent::Move, to * scale});
            frames(1);
        }
        engine::Device::sendPointer({engine::PointerEvent::Up, to * scale});
        frames(1);
    }
    static void tapAt(float x, float y) { touch({x, y}, {x, y}); }

    std::string log;

  private:
    std::string m_folder, m_before;
    std::vector<engine::Ref<ui::Widget>> m_kept;
    engine::Action<const engine::LogLine&> m_lines;
};
