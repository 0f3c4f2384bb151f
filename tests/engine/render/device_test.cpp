/*
 * Sends made-up input to Device and checks when it arrives and in which order. Events wait until
 * the Input phase is raised, and then go to the listeners in the order they were sent. What
 * wentDown() and pointerReleased() tell holds until the phase is raised again. The second test
 * checks which addresses openAddress() accepts.
 */
#include "engine/device/device.h"

#include "engine/base/loop.h"

#include <gtest/gtest.h>

using engine::Device;
using engine::Key;
using engine::Phase;

namespace {

TEST(Device, InputArrivesInOrderInItsPhase) {
    std::string seen;
    const auto pointer = engine::Action<const engine::PointerEvent&>(
        [&](const engine::PointerEvent& event) { seen += event.type == engine::PointerEvent::Down ? "down " : "up "; });
    const auto keys = engine::Action<const engine::KeyEvent&>(
        [&](const engine::KeyEvent& event) { seen += event.key == Key::A ? "a " : "key "; });
    const auto typing =
        engine::Action<const engine::TextEvent&>([&](const engine::TextEvent& event) { seen += event.text + " "; });
    Device::pointer().add(pointer);
    Device::keys().add(keys);
    Device::typing().add(typing);

    Device::sendPointer({engine::PointerEvent::Down, {1, 2}});
    Device::sendKey({Key::A});
    Device::sendPointer({engine::PointerEvent::Up, {3, 4}});
    EXPECT_EQ(seen, "");
    engine::Loop::at(Phase::Input).raise();
    EXPECT_EQ(seen, "down a up ");
    EXPECT_TRUE(Device::wentDown(Key::A));
    EXPECT_TRUE(Device::pointerReleased());
    EXPECT_FALSE(Device::pointerHeld());
    // Raising the phase without new events has to clear what the last one reported.
    engine::Loop::at(Phase::Input).raise();
    EXPECT_FALSE(Device::wentDown(Key::A));
    EXPECT_FALSE(Device::pointerReleased());

    // While a field is edited letters are text, but the way back stays.
    seen.clear();
    Device::beginTyping({});
    Device::sendKey({Key::A});
    Device::sendText({"a"});
    Device::sendKey({Key::Escape});
    engine::Loop::at(Phase::Input).raise();
    Device::endTyping();
    // The listeners for keys and for text both write "a ", so one of the two must have been
    // silent. That wentDown() is false for A shows that it was the key.
    EXPECT_EQ(seen, "a key ");
    EXPECT_FALSE(Device::wentDown(Key::A));
    EXPECT_TRUE(Device::wentDown(Key::Escape));

    // The listeners write to the local `seen`, and Device would keep them beyond this test.
    Device::pointer().remove(pointer);
    Device::keys().remove(keys);
    Device::typing().remove(typing);
}

TEST(Device, OnlyWebAddressesReachTheBrowser) {
    EXPECT_TRUE(Device::openAddress("https://example.com/a?b=c"));
    for (const char* address :
         {"file:///etc/passwd", "javascript:alert(1)", "https://", "", "-h", "http://a b", "http://a\n"})
        EXPECT_FALSE(Device::openAddress(address)) << address;
    // A refused address must not replace the last one that was accepted.
    EXPECT_EQ(Device::lastAddress(), "https://example.com/a?b=c");
}

}  // namespace
