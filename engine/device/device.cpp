/*
 * Connects the SDL window, its OpenGL ES context and the input to the frame loop. One DeviceState
 * holds them, and its constructor registers the three steps of a frame. The input step turns SDL
 * events into queued events and raises them for the listeners. The layout step begins the canvas,
 * and the present step ends it, shows it and limits the frame rate. Input sent by code goes
 * through the same queue as real input. Off screen, the window stays hidden, the requested size is
 * kept and nothing is swapped to a display.
 */
#include "engine/device/device.h"

#include <SDL.h>

#include <algorithm>
#include <array>
#include <cctype>
#include <chrono>
#include <cstdlib>
#include <thread>
#include <utility>
#include <variant>
#include <vector>

#include "engine/base/clock.h"
#include "engine/base/log.h"
#include "engine/base/loop.h"
#include "engine/render/canvas.h"
#include "engine/render/gpu.h"

#ifdef __GLIBC__
#include <malloc.h>
#endif
#ifndef _WIN32
#include <ifaddrs.h>
#include <net/if.h>
#endif

namespace engine {

namespace {

using InputEvent = std::variant<PointerEvent, KeyEvent, TextEvent>;

struct DeviceState {
    DeviceState();

    SDL_Window* window = nullptr;
    SDL_GLContext context = nullptr;
    // The drawing surface in pixels, which may differ from the window size in SDL's units. Both
    // are 0 while no window is open.
    int width = 0, height = 0;
    bool offScreen = true;

    bool mustRedraw = true;  // the window may have lost its contents, so draw it even if nothing has changed

    bool verticalSync = true;
    // 0 or less means no limit.
    int frameRate = 60;
    // The time until which present() may sleep.
    std::chrono::steady_clock::time_point nextFrame;

    std::vector<InputEvent> queuedInput;  // input since the last frame, oldest first
    // Indexed by Key, so Key::Other must have the highest value. Holds the presses of the current
    // frame only.
    std::array<bool, static_cast<size_t>(Key::Other) + 1> pressedKeys{};
    // pointerReleased lasts for one frame, while pointerDown stays set until the pointer goes up.
    bool pointerReleased = false, pointerDown = false;
    bool typing = false;

    // If `language` isn't empty, it takes precedence over the language of the system.
    std::string language, lastOpenedAddress;
    Event<const PointerEvent&> onPointer;
    Event<const KeyEvent&> onKey;
    Event<const TextEvent&> onText;
    Event<> onClosing;
};

DeviceState& deviceState() {
    // Never freed, because listeners of other modules may be removed after main().
    static DeviceState* one = new DeviceState;
    return *one;
}

Key toKey(SDL_Keycode code) {
    switch (code) {
        case SDLK_ESCAPE:
        // The back button of Android devices acts as Escape.
        case SDLK_AC_BACK:
            return Key::Escape;
        case SDLK_RETURN:
        case SDLK_KP_ENTER:
            return Key::Enter;
        case SDLK_BACKSPACE:
            return Key::Backspace;
        case SDLK_DELETE:
            return Key::Delete;
        case SDLK_LEFT:
            return Key::Left;
        case SDLK_RIGHT:
            return Key::Right;
        case SDLK_HOME:
            return Key::Home;
        case SDLK_END:
            return Key::End;
        case SDLK_TAB:
            return Key::Tab;
        // The only letter with a key of its own. Others arrive as Key::Other, and their characters
        // as text events.
        case SDLK_a:
            return Key::A;
        default:
            return Key::Other;
    }
}

// Off screen, the size stays as open() or setResolution() set it, so it isn't read from the
// window.
void measureScreen() {
    DeviceState& my = deviceState();
    if (my.offScreen || !my.window) return;
    SDL_GL_GetDrawableSize(my.window, &my.width, &my.height);
}

// SDL reports the pointer in window units. If a window of 800 units has 1600 pixels, x = 100
// becomes 200. The lower bound of 1 avoids a division by zero.
Vec2 toPixels(int x, int y) {
    int width = 0, height = 0;
    SDL_GetWindowSize(deviceState().window, &width, &height);
    return {static_cast<float>(x) * static_cast<float>(deviceState().width) / static_cast<float>(std::max(width, 1)),
            static_cast<float>(y) * static_cast<float>(deviceState().height) / static_cast<float>(std::max(height, 1))};
}

void pollWindow() {
    DeviceState& my = deviceState();
    SDL_Event event;
    while (SDL_PollEvent(&event)) {
        switch (event.type) {
            case SDL_QUIT:
                // Without a listener, closing the window ends the loop. With one, the listeners
                // decide what happens.
                if (my.onClosing.empty())
                    Loop::quit();
                else
                    tryOrLog("closing the window", [&] { my.onClosing.raise(); });
                break;
            case SDL_WINDOWEVENT:
                // The other window events change no size, but may still require a redraw, for
                // example when the window is uncovered.
                if (event.window.event == SDL_WINDOWEVENT_SIZE_CHANGED) measureScreen();
                my.mustRedraw = true;
                break;
            case SDL_MOUSEBUTTONDOWN:
            case SDL_MOUSEBUTTONUP:
                // SDL reports touches as the left mouse button, too.
                if (event.button.button == SDL_BUTTON_LEFT)
                    my.queuedInput.push_back(
                        PointerEvent{event.type == SDL_MOUSEBUTTONDOWN ? PointerEvent::Down : PointerEvent::Up,
                                     toPixels(event.button.x, event.button.y)});
                break;
            case SDL_MOUSEMOTION:
                my.queuedInput.push_back(PointerEvent{PointerEvent::Move, toPixels(event.motion.x, event.motion.y)});
                break;
            case SDL_KEYDOWN:
                // `control` is also set for the Command or Windows key.
                my.queuedInput.push_back(KeyEvent{toKey(event.key.keysym.sym), event.key.repeat != 0,
                                                  (event.key.keysym.mod & (KMOD_CTRL | KMOD_GUI)) != 0,
                                                  (event.key.keysym.mod & KMOD_SHIFT) != 0});
                break;
            case SDL_TEXTINPUT:
                my.queuedInput.push_back(TextEvent{event.text.text, false});
                break;
            case SDL_TEXTEDITING:
                // This text is still being composed in an input method, so it may change before it
                // arrives as SDL_TEXTINPUT.
                my.queuedInput.push_back(TextEvent{event.edit.text, true});
                break;
            default:
                break;
        }
    }
}

// Updates the polled state before raising the event, so a listener that asks isPointerDown() or
// wasKeyPressed() already sees the change.
void dispatch(const InputEvent& event) {
    DeviceState& my = deviceState();
    if (const auto* pointer = std::get_if<PointerEvent>(&event)) {
        if (pointer->type == PointerEvent::Down) my.pointerDown = true;
        if (pointer->type == PointerEvent::Up) {
            my.pointerReleased = true;
            my.pointerDown = false;
        }
        my.onPointer.raise(*pointer);
    } else if (const auto* key = std::get_if<KeyEvent>(&event)) {
        // While the user types, characters arrive as text events, so their keys are dropped. Keys
        // such as Enter and Left still get through, and so does A together with Control.
        if (my.typing && !key->control && (key->key == Key::A || key->key == Key::Other)) return;
        // Repeats from a held key reach the listeners, but don't count as a new press.
        if (!key->repeated) my.pressedKeys[static_cast<size_t>(key->key)] = true;
        my.onKey.raise(*key);
    } else if (const auto* text = std::get_if<TextEvent>(&event)) {
        my.onText.raise(*text);
    }
}

void dispatchInput() {
    DeviceState& my = deviceState();
    // These describe one frame, so they are cleared before the new events are handled.
    my.pressedKeys.fill(false);
    my.pointerReleased = false;
    if (my.window) pollWindow();
    std::vector<InputEvent> now;
    // Listeners may send input themselves. It goes into the emptied queue and waits for the next
    // frame, and the list in the loop below stays unchanged.
    now.swap(my.queuedInput);
    for (const InputEvent& one : now) tryOrLog("input", [&] { dispatch(one); });
}

void beginFrame() {
    DeviceState& my = deviceState();
    if (my.context) Canvas::inst().begin(my.width, my.height, {0, 0, 0, 1});
}

// Sleeps until the planned time of this frame. At 60 frames per second, frames are about 16.7 ms
// apart, or 15 ms with vertical sync.
void limitFrameRate(bool hasVerticalSync) {
    DeviceState& my = deviceState();
    if (my.frameRate <= 0) return;
    const auto now = std::chrono::steady_clock::now();
    // With vertical sync, the screen sets the frame rate. This higher limit is for drivers that ignore the setting.
    const auto frameTime = std::chrono::nanoseconds((hasVerticalSync ? 900000000 : 1000000000) / my.frameRate);
    if (my.nextFrame > now && my.nextFrame < now + 2 * frameTime) std::this_thread::sleep_until(my.nextFrame);
    // Counting from the planned time keeps small sleep errors from adding up. If a frame was late,
    // max() drops the delay, so the next frames don't rush to catch up.
    my.nextFrame = std::max(my.nextFrame + frameTime, now);
}

void present() {
    DeviceState& my = deviceState();
    if (!my.context) return;
    Canvas::inst().end();
    bool shown = false;
    if (!my.offScreen) {
        // Passes on the request to redraw and clears it in the same step, so that it holds for one
        // frame.
        shown = Canvas::inst().show(std::exchange(my.mustRedraw, false));
        if (shown) SDL_GL_SwapWindow(my.window);
    }
    // Without a swap, the screen doesn't slow the loop down, so the normal limit applies even if
    // vertical sync is on. A clock stepped by hand never waits.
    if (!Clock::isSteppedByHand()) limitFrameRate(shown && my.verticalSync);
}

// Runs once, at the first call of deviceState(). It must not call deviceState() itself, because
// the object is still being created.
DeviceState::DeviceState() {
    Loop::at(Phase::Input).add(dispatchInput);
    // Layout comes before Draw, so the frame begins before anything is drawn.
    Loop::at(Phase::Layout).add(beginFrame);
    Loop::at(Phase::Present).add(present);
}

struct Locale {
    std::string language, country;
};

// Uses the first entry, which the user prefers most. The strings are copied because SDL_free()
// releases them along with the list.
Locale preferredLocale() {
    Locale result{"en", ""};
    if (SDL_Locale* locales = SDL_GetPreferredLocales()) {
        if (locales[0].language) result.language = locales[0].language;
        if (locales[0].country) result.country = locales[0].country;
        SDL_free(locales);
    }
    return result;
}

}  // namespace

bool Device::hasDisplay() {
#ifdef __linux__
    // These drivers show nothing, so they count as no display even if DISPLAY is set.
    const char* driver = std::getenv("SDL_VIDEODRIVER");
    if (driver && (std::string_view(driver) == "offscreen" || std::string_view(driver) == "dummy")) return false;
    const char* x11 = std::getenv("DISPLAY");
    const char* wayland = std::getenv("WAYLAND_DISPLAY");
    // A variable that is set but empty counts as missing.
    return (x11 && *x11) || (wayland && *wayland);
#else
    return true;
#endif
}

// Makes malloc() take blocks of 512 KB and more directly from the system, and return them when they are freed. Pictures
// and sounds would otherwise fragment the heap, and the game's memory would double.
static void returnLargeBlocksToSystem() {
#ifdef __GLIBC__
    mallopt(M_MMAP_THRESHOLD, 512 * 1024);
#endif
}

// Replaces a window that is already open. The hints must be set before SDL starts its video part,
// and the context attributes before the window is created.
bool Device::open(const ScreenOptions& options) {
    DeviceState& my = deviceState();
    close();
    returnLargeBlocksToSystem();
    if (!options.offScreen && !hasDisplay()) {
        Log::error("The game can't open a window: there is no display");
        return false;
    }
    const IgnoreDriverLeaks ignoreLeaks;
    // Otherwise SDL would turn Ctrl+C and a termination signal into SDL_QUIT.
    SDL_SetHint(SDL_HINT_NO_SIGNAL_HANDLERS, "1");
    // After an earlier off-screen window, null lets SDL choose the driver again.
    SDL_SetHint(SDL_HINT_VIDEODRIVER, options.offScreen ? "offscreen" : nullptr);
    // Programs that draw off screen play no sound, either.
    if (options.offScreen) SDL_setenv("SDL_AUDIODRIVER", "dummy", 0);
    if (SDL_InitSubSystem(SDL_INIT_VIDEO) != 0) {
        Log::error(std::string("The game can't open a window: ") + SDL_GetError());
        return false;
    }
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_PROFILE_MASK, SDL_GL_CONTEXT_PROFILE_ES);
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_MAJOR_VERSION, 3);
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_MINOR_VERSION, 0);
    SDL_GL_SetAttribute(SDL_GL_STENCIL_SIZE, 8);  // for masks
    // Off screen, this size is final. Otherwise measureScreen() replaces it below.
    my.offScreen = options.offScreen;
    my.width = options.width;
    my.height = options.height;

    int width = options.width, height = options.height;
    SDL_Rect usable;
    if (!options.offScreen && SDL_GetDisplayUsableBounds(0, &usable) == 0 && usable.h > 0) {
        const float fitsWidth = static_cast<float>(usable.w) / static_cast<float>(width);
        const float fitsHeight = static_cast<float>(usable.h) / static_cast<float>(height);
        // A size of 400 x 800 on a usable area of 2000 x 1600 fits 5 times in width and 2 times in
        // height. With growth, the scale is 0.75 * 2 = 1.5, which gives 600 x 1200. Without growth
        // it stays 1. The next line shrinks windows that would exceed the width or 95% of the
        // height.
        const float preferred = options.growsOnLargeScreens ? std::max(1.f, 0.75f * fitsHeight) : 1.f;
        const float scale = std::min({preferred, fitsWidth, 0.95f * fitsHeight});
        width = static_cast<int>(static_cast<float>(width) * scale);
        height = static_cast<int>(static_cast<float>(height) * scale);
    }
    const Uint32 flags =
        SDL_WINDOW_OPENGL | SDL_WINDOW_ALLOW_HIGHDPI | (options.offScreen ? SDL_WINDOW_HIDDEN : SDL_WINDOW_RESIZABLE);
    my.window =
        SDL_CreateWindow(options.title.c_str(), SDL_WINDOWPOS_CENTERED, SDL_WINDOWPOS_CENTERED, width, height, flags);
    if (my.window) my.context = SDL_GL_CreateContext(my.window);
    if (!my.context) {
        Log::error(std::string("The game can't create an OpenGL ES context: ") + SDL_GetError());
        close();
        return false;
    }
    // Applies a setting that may have been made before there was a context.
    setVerticalSync(my.verticalSync);
    measureScreen();
    // SDL may start text input together with its video part, but text is wanted only after
    // beginTyping().
    SDL_StopTextInput();
    Gpu::onContextOpened();
    return true;
}

// May be called with nothing open, and open() uses it to clean up after a failure. Listeners,
// frame rate and vertical sync are kept for the next window.
void Device::close() {
    DeviceState& my = deviceState();
    if (my.context) {
        // Comes first, while the context still exists.
        Gpu::onContextClosing();
        SDL_GL_DeleteContext(my.context);
        my.context = nullptr;
    }
    if (my.window) {
        SDL_DestroyWindow(my.window);
        my.window = nullptr;
        SDL_QuitSubSystem(SDL_INIT_VIDEO);
    }
    my.width = my.height = 0;
    my.typing = false;
}

int Device::screenWidth() {
    return deviceState().width;
}
int Device::screenHeight() {
    return deviceState().height;
}

void Device::setResolution(int width, int height) {
    DeviceState& my = deviceState();
    if (!my.window || width <= 0 || height <= 0) return;
    if (my.offScreen) {
        my.width = width;
        my.height = height;
    } else {
        // On screens with a high density, SDL measures windows in units of several pixels.
        int unitsWide = 0, unitsHigh = 0;
        SDL_GetWindowSize(my.window, &unitsWide, &unitsHigh);
        // Converts pixels to window units by the current ratio. With 800 units for 1600 pixels, a
        // width of 1200 pixels needs 600 units.
        SDL_SetWindowSize(my.window, width * unitsWide / std::max(my.width, 1),
                          height * unitsHigh / std::max(my.height, 1));
        // The system may grant another size than requested, so the real one is read back.
        measureScreen();
    }
}

void Device::setVerticalSync(bool on) {
    DeviceState& my = deviceState();
    my.verticalSync = on;
    // Off screen there is no display to wait for, so the interval is 0.
    if (my.context) SDL_GL_SetSwapInterval(on && !my.offScreen ? 1 : 0);
}

void Device::setTargetFrameRate(int framesPerSecond) {
    deviceState().frameRate = framesPerSecond;
}

void Device::keepScreenOn(bool keepOn) {
    if (keepOn)
        SDL_DisableScreenSaver();
    else
        SDL_EnableScreenSaver();
}

Event<const PointerEvent&>& Device::pointerEvents() {
    return deviceState().onPointer;
}
Event<const KeyEvent&>& Device::keyEvents() {
    return deviceState().onKey;
}
Event<const TextEvent&>& Device::textEvents() {
    return deviceState().onText;
}
Event<>& Device::closeEvents() {
    return deviceState().onClosing;
}

// True only in the frame in which the press was dispatched. Keys dropped during typing don't
// count.
bool Device::wasKeyPressed(Key key) {
    return deviceState().pressedKeys[static_cast<size_t>(key)];
}
bool Device::wasPointerReleased() {
    return deviceState().pointerReleased;
}
bool Device::isPointerDown() {
    return deviceState().pointerDown;
}
// The event is delivered in the next input step, ahead of the events polled there. Its position
// must already be in pixels. This works without a window, too.
void Device::sendPointer(const PointerEvent& event) {
    deviceState().queuedInput.push_back(event);
}
void Device::sendKey(const KeyEvent& event) {
    deviceState().queuedInput.push_back(event);
}
void Device::sendText(const TextEvent& event) {
    deviceState().queuedInput.push_back(event);
}

void Device::beginTyping(const Rect& field) {
    DeviceState& my = deviceState();
    // Set even without a visible window, so that dispatch() filters keys in the same way there.
    my.typing = true;
    if (!my.window || my.offScreen) return;
    int width = 0, height = 0;
    SDL_GetWindowSize(my.window, &width, &height);
    // `field` is in pixels, but SDL expects window units. With 800 units for 1600 pixels, x = 300
    // becomes 150.
    const float scale = static_cast<float>(width) / static_cast<float>(std::max(my.width, 1));
    const SDL_Rect area{static_cast<int>(field.x * scale), static_cast<int>(field.y * scale),
                        static_cast<int>(field.width * scale), static_cast<int>(field.height * scale)};
    SDL_SetTextInputRect(&area);
    SDL_StartTextInput();
}

void Device::endTyping() {
    DeviceState& my = deviceState();
    my.typing = false;
    if (my.window && !my.offScreen) SDL_StopTextInput();
}

bool Device::isTyping() {
    return deviceState().typing;
}

void Device::setClipboard(const std::string& text) {
    DeviceState& my = deviceState();
    // Programs that draw off screen leave the user's clipboard alone.
    if (my.window && !my.offScreen) SDL_SetClipboardText(text.c_str());
}

std::string Device::systemLanguage() {
    if (!deviceState().language.empty()) return deviceState().language;
    static const std::pair<const char*, const char*> names[] = {
        {"de", "German"},  {"es", "Spanish"},  {"fr", "French"},  {"id", "Indonesian"},
        {"it", "Italian"}, {"ja", "Japanese"}, {"ko", "Korean"},  {"pt", "Portuguese"},
        {"ru", "Russian"}, {"th", "Thai"},     {"tr", "Turkish"}, {"vi", "Vietnamese"}};
    const Locale locale = preferredLocale();
    if (locale.language == "zh") {
        // The script is chosen by country, so "zh" with another country, or with none, gives
        // simplified Chinese.
        const bool traditional = locale.country == "TW" || locale.country == "HK" || locale.country == "MO";
        return traditional ? "ChineseTraditional" : "ChineseSimplified";
    }
    for (const auto& [code, name] : names)
        if (locale.language == code) return name;
    return "English";
}

void Device::setSystemLanguage(std::string name) {
    deviceState().language = std::move(name);
}

std::string Device::systemRegion() {
    const std::string country = preferredLocale().country;
    return country.empty() ? "US" : country;
}

std::string Device::appVersion() {
    return "1.0.0";
}

bool Device::hasNetwork() {
#ifndef _WIN32
    ifaddrs* all = nullptr;
    // If the interfaces can't be listed, assume a connection rather than report the game as
    // offline.
    if (getifaddrs(&all) != 0) return true;
    bool found = false;
    constexpr unsigned connected = IFF_UP | IFF_RUNNING;
    // The mask includes the loopback flag but the expected value doesn't, so an interface must be
    // up and running and not be loopback. This doesn't prove that a server can be reached.
    for (const ifaddrs* one = all; one; one = one->ifa_next)
        found = found || (one->ifa_addr && (one->ifa_flags & (connected | IFF_LOOPBACK)) == connected);
    freeifaddrs(all);
    return found;
#else
    return true;
#endif
}

bool Device::openInBrowser(const std::string& address) {
    std::string start = address.substr(0, 8);
    std::transform(start.begin(), start.end(), start.begin(), [](unsigned char c) { return std::tolower(c); });
    const size_t scheme = start.starts_with("http://") ? 7 : start.starts_with("https://") ? 8 : 0;
    // Refuses spaces and control characters. Bytes from 128 up, as in UTF-8 text, are allowed.
    const bool plain = std::all_of(address.begin(), address.end(), [](unsigned char c) { return c > 32 && c != 127; });
    if (scheme == 0 || address.size() == scheme || !plain) {
        Log::warning("The browser only opens web addresses, not " + address.substr(0, 200));
        return false;
    }
    DeviceState& my = deviceState();
    // Recorded before the check for a window, so off screen the address can still be read although
    // no browser starts.
    my.lastOpenedAddress = address;
    if (!my.window || my.offScreen) return true;
    if (SDL_OpenURL(address.c_str()) == 0) return true;
    Log::warning(std::string("The browser can't open a web address: ") + SDL_GetError());
    return false;
}

const std::string& Device::lastOpenedAddress() {
    return deviceState().lastOpenedAddress;
}

}  // namespace engine
