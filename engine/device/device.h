#pragma once

#include <string>

#include "engine/base/action.h"
#include "engine/base/math.h"

namespace engine {

enum class Key { Escape, Enter, Backspace, Delete, Left, Right, Home, End, Tab, A, Other };

// A touch or the left mouse button. The position is in screen pixels, with y pointing down.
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
    std::string text;  // typed text in UTF-8
    bool composing = false;
};

struct ScreenOptions {
    std::string title;
    int width = 540, height = 960;
    bool offScreen = false;
    bool growsOnLargeScreens =
        false;  // enlarges the window to three quarters of the screen's height, if that is more than `height`
};

// The screen, its input, and properties of the device. Off screen, input comes only from the send functions.
class Device {
  public:
    // Opens the window or the off-screen surface. Returns false and logs an error if that isn't possible.
    static bool open(const ScreenOptions& options);
    static void close();
    static bool hasDisplay();  // whether a window could be opened

    static int screenWidth();
    static int screenHeight();
    static void setResolution(int width, int height);
    static void setVerticalSync(bool on);
    static void setTargetFrameRate(int framesPerSecond);
    static void keepScreenOn(bool keepOn);

    // These events are raised in the input phase, in the order in which the input arrived.
    static Event<const PointerEvent&>& pointerEvents();
    static Event<const KeyEvent&>& keyEvents();
    static Event<const TextEvent&>& textEvents();
    // Raised when the player closes the window. Without listeners, closing it ends the program.
    static Event<>& closeEvents();
    // Whether a key was pressed, or the pointer released, since the last frame.
    static bool wasKeyPressed(Key key);
    static bool wasPointerReleased();
    static bool isPointerDown();  // whether the pointer is down now
    // Simulates input of the player. It is handled in the next input phase.
    static void sendPointer(const PointerEvent& event);
    static void sendKey(const KeyEvent& event);
    static void sendText(const TextEvent& event);
    // Opens the on-screen keyboard for a text field. Until endTyping(), letter keys raise only text events.
    static void beginTyping(const Rect& fieldInPixels);
    static void endTyping();
    static bool isTyping();
    static void setClipboard(const std::string& text);

    // Returns names such as "English", "ChineseSimplified" and "ChineseTraditional".
    static std::string systemLanguage();
    static void setSystemLanguage(std::string name);  // for tests
    static std::string systemRegion();
    static std::string appVersion();
    static bool hasNetwork();

    // Opens a web page in the browser. Refuses all addresses but http and https, and logs a warning.
    static bool openInBrowser(const std::string& address);
    // The last address for the browser. Off screen, no browser opens.
    static const std::string& lastOpenedAddress();
};

}  // namespace engine
