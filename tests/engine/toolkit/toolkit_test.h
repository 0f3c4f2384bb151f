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

// For tests of the UI toolkit. Each test has a content folder with one UI package, "Test" (id "testpack"), and writes
// components into it. The UI's root measures 1080 x 1920, and nothing is drawn.
class ToolkitTest : public testing::Test {
  protected:
    ToolkitTest() {
        char name[] = "/tmp/toolkit_XXXXXX";
        m_folder = mkdtemp(name);
        m_contentBefore = engine::Files::contentFolder();
        engine::Files::setContentFolder(m_folder);
        std::filesystem::create_directories(m_folder + "/ui/Test");
        write("package", "<package id=\"testpack\" name=\"Test\"/>");
        engine::Clock::stepByHand(0.02);
        ui::Root::start();
        m_listener =
            engine::Action<const engine::LogLine&>([this](const engine::LogLine& line) { log += line.text + "\n"; });
        engine::Log::lines().add(m_listener);
    }
    // Disposes the widgets before the test's own members are destroyed, as the handlers of closing windows use these.
    void TearDown() override {
        engine::Log::lines().remove(m_listener);
        for (const engine::Ref<ui::Widget>& one : m_kept)
            if (one) one->dispose();
        ui::Root::end();
        ui::Package::removeAll();
        engine::Object::freeDestroyed();
        engine::Files::setContentFolder(m_contentBefore);
        std::filesystem::remove_all(m_folder);
    }

    // Disposes the widget at the end of the test, if it still exists.
    template <class T>
    T* keep(T* widget) {
        m_kept.emplace_back(widget);
        return widget;
    }
    void write(const std::string& name, const std::string& xml) {
        std::ofstream(m_folder + "/ui/Test/" + name + ".xml") << xml;
    }
    // Writes the layout of a component, creates the component and adds it to the root.
    ui::Component* build(const std::string& xml, const std::string& name = "Thing") {
        write(name, xml);
        ui::Package::removeAll();
        ui::Package::add("Test");
        ui::Component* component = keep(ui::Package::createObject("Test", name));
        if (component) ui::Root::inst().addChild(component);
        return component;
    }
    // Runs the phases of so many frames, except for drawing.
    static void runFrames(int count) {
        for (int i = 0; i < count; ++i) {
            engine::Clock::nextFrame();
            for (engine::Phase phase : {engine::Phase::Input, engine::Phase::Behaviours, engine::Phase::Routines,
                                        engine::Phase::Tweens, engine::Phase::Layout})
                engine::Loop::at(phase).raise();
            engine::Object::freeDestroyed();
        }
    }
    static void touch(engine::Vec2 from, engine::Vec2 to) {
        const float scale = ui::Root::inst().scale();
        engine::Device::sendPointer({engine::PointerEvent::Down, from * scale});
        runFrames(1);
        if (!(from == to)) {
            engine::Device::sendPointer({engine::PointerEvent::Move, to * scale});
            runFrames(1);
        }
        engine::Device::sendPointer({engine::PointerEvent::Up, to * scale});
        runFrames(1);
    }
    static void tapAt(float x, float y) { touch({x, y}, {x, y}); }

    std::string log;

  private:
    std::string m_folder, m_contentBefore;
    std::vector<engine::Ref<ui::Widget>> m_kept;
    engine::Action<const engine::LogLine&> m_listener;
};
