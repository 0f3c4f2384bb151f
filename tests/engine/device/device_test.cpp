#include "engine/device/device.h"

#include "engine/base/loop.h"

#include <gtest/gtest.h>

using engine::Device;
using engine::Key;
using engine::Phase;

namespace {

TEST(Device, InputEventsArriveInOrderInTheInputPhase) {
    std::string events;
    const auto pointer = engine::Action<const engine::PointerEvent&>([&](const engine::PointerEvent& event) {
        events += event.type == engine::PointerEvent::Down ? "down " : "up ";
    });
    const auto keys = engine::Action<const engine::KeyEvent&>(
        [&](const engine::KeyEvent& event) { events += event.key == Key::A ? "a " : "key "; });
    const auto typing =
        engine::Action<const engine::TextEvent&>([&](const engine::TextEvent& event) { events += event.text + " "; });
    Device::pointerEvents().add(pointer);
    Device::keyEvents().add(keys);
    Device::textEvents().add(typing);

    Device::sendPointer({engine::PointerEvent::Down, {1, 2}});
    Device::sendKey({Key::A});
    Device::sendPointer({engine::PointerEvent::Up, {3, 4}});
    EXPECT_EQ(events, "");
    engine::Loop::at(Phase::Input).raise();
    EXPECT_EQ(events, "down a up ");
    EXPECT_TRUE(Device::wasKeyPressed(Key::A));
    EXPECT_TRUE(Device::wasPointerReleased());
    EXPECT_FALSE(Device::isPointerDown());
    engine::Loop::at(Phase::Input).raise();
    EXPECT_FALSE(Device::wasKeyPressed(Key::A));
    EXPECT_FALSE(Device::wasPointerReleased());

    // While a text field has the focus, letter keys only enter text. Escape remains a key.
    events.clear();
    Device::beginTyping({});
    Device::sendKey({Key::A});
    Device::sendText({"a"});
    Device::sendKey({Key::Escape});
    engine::Loop::at(Phase::Input).raise();
    Device::endTyping();
    EXPECT_EQ(events, "a key ");
    EXPECT_FALSE(Device::wasKeyPressed(Key::A));
    EXPECT_TRUE(Device::wasKeyPressed(Key::Escape));

    Device::pointerEvents().remove(pointer);
    Device::keyEvents().remove(keys);
    Device::textEvents().remove(typing);
}

TEST(Device, OnlyWebAddressesAreOpenedInTheBrowser) {
    EXPECT_TRUE(Device::openInBrowser("https://example.com/a?b=c"));
    for (const char* address :
         {"file:///etc/passwd", "javascript:alert(1)", "https://", "", "-h", "http://a b", "http://a\n"})
        EXPECT_FALSE(Device::openInBrowser(address)) << address;
    EXPECT_EQ(Device::lastOpenedAddress(), "https://example.com/a?b=c");
}

}  // namespace
