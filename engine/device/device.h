#pragma once

#include <string>

#include "engine/base/action.h"
#include "engine/base/math.h"

namespace engine {

enum class Key { Escape, Enter, Backspace, Delete, Left, Right, Home, End, Tab, A, Other };

// The one pointer: a finger or the mouse, in screen pixels, y down.
struct PointerEvent {
    enum Type { Down, Move, Up } type = Move;
    Vec2 position;
};
struct KeyEvent {
    Key key = Key::Other;
    bool repeated = false;
    bool control = false, shift = false;
};
struct TextEvent {
    std::string text;  // typed or composed, UTF-8
    bool composing = false;
};

struct ScreenOptions {
    std::string title;
    int width = 540, height = 960;
    bool offScreen = false;
    bool grows = false;  // on a screen so large that this would be hard to read
};

// The screen, its input and what else the machine knows about itself. The same code runs in a window and off screen,
// where pointer and keys come from the caller.
class Device {
  public:
    // Opens the window or the off-screen surface with its drawing context and hooks input and presenting into the frame
    // loop. False, with a line in the log, where neither is possible.
    static bool open(const ScreenOptions& options);
    static void close();
    static bool hasDisplay();  // whether a window could be shown here

    static int screenWidth();
    static int screenHeight();
    static void setResolution(int width, int height);
    static void setVerticalSync(bool on);
    static void setTargetFrameRate(int framesPerSecond);
    static void setNeverSleep(bool never);

    // Raised in the input phase, in the order in which things happened.
    static Event<const PointerEvent&>& pointer();
    static Event<const KeyEvent&>& keys();
    static Event<const TextEvent&>& typing();
    static Event<>& closing();  // the window's close button
    // What happened since the last frame.
    static bool wentDown(Key key);
    static bool pointerReleased();
    static bool pointerHeld();
    // As if the player had done it.
    static void sendPointer(const PointerEvent& event);
    static void sendKey(const KeyEvent& event);
    static void sendText(const TextEvent& event);
    // While a field is edited: opens the on-screen keyboard, and letters count as text, not as keys.
    static void beginTyping(const Rect& fieldInPixels);
    static void endTyping();
    static bool isTyping();
    static std::string clipboard();
    static void setClipboard(const std::string& text);

    // Names such as "English", "ChineseSimplified", "ChineseTraditional"; a region such as "US".
    static std::string systemLanguage();
    static void setSystemLanguage(std::string name);  // for tests and practice runs
    static std::string systemRegion();
    static std::string appVersion();
    static bool hasNetwork();

    // Opens http and https addresses only; anything else is refused, with a line in the log. No shell is involved.
    static bool openAddress(const std::string& address);
    // The address that was last given to the browser, for tests; off screen none is opened.
    static const std::string& lastAddress();
};

}  // namespace engine
