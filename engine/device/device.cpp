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

using Happening = std::variant<PointerEvent, KeyEvent, TextEvent>;

struct Machine {
    Machine();

    SDL_Window* window = nullptr;
    SDL_GLContext context = nullptr;
    int width = 0, height = 0;
    bool offScreen = true;

    bool uncovered = true;  // the window may have lost its picture

    bool verticalSync = true;
    int frameRate = 60;
    std::chrono::steady_clock::time_point nextFrame;

    std::vector<Happening> waiting;  // in the order in which it happened
    std::array<bool, static_cast<size_t>(Key::Other) + 1> down{};
    bool released = false, held = false;
    bool typing = false;

    std::string clipboard, language, lastAddress;
    Event<const PointerEvent&> onPointer;
    Event<const KeyEvent&> onKey;
    Event<const TextEvent&> onText;
    Event<> onClosing;
};

Machine& machine() {
    // Listeners of other modules may be taken out after main(), so it is never freed.
    static Machine* one = new Machine;
    return *one;
}

Key toKey(SDL_Keycode code) {
    switch (code) {
        case SDLK_ESCAPE:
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
        case SDLK_a:
            return Key::A;
        default:
            return Key::Other;
    }
}

void measureScreen() {
    Machine& my = machine();
    if (my.offScreen || !my.window) return;
    SDL_GL_GetDrawableSize(my.window, &my.width, &my.height);
}

Vec2 inPixels(int x, int y) {
    int width = 0, height = 0;
    SDL_GetWindowSize(machine().window, &width, &height);
    return {static_cast<float>(x) * static_cast<float>(machine().width) / static_cast<float>(std::max(width, 1)),
            static_cast<float>(y) * static_cast<float>(machine().height) / static_cast<float>(std::max(height, 1))};
}

void pollWindow() {
    Machine& my = machine();
    SDL_Event event;
    while (SDL_PollEvent(&event)) {
        switch (event.type) {
            case SDL_QUIT:
                if (my.onClosing.empty())
                    Loop::quit();
                else
                    guarded("closing the window", [&] { my.onClosing.raise(); });
                break;
            case SDL_WINDOWEVENT:
                if (event.window.event == SDL_WINDOWEVENT_SIZE_CHANGED) measureScreen();
                my.uncovered = true;
                break;
            case SDL_MOUSEBUTTONDOWN:
            case SDL_MOUSEBUTTONUP:
                // Fingers arrive as the left button too.
                if (event.button.button == SDL_BUTTON_LEFT)
                    my.waiting.push_back(
                        PointerEvent{event.type == SDL_MOUSEBUTTONDOWN ? PointerEvent::Down : PointerEvent::Up,
                                     inPixels(event.button.x, event.button.y)});
                break;
            case SDL_MOUSEMOTION:
                my.waiting.push_back(PointerEvent{PointerEvent::Move, inPixels(event.motion.x, event.motion.y)});
                break;
            case SDL_KEYDOWN:
                my.waiting.push_back(KeyEvent{toKey(event.key.keysym.sym), event.key.repeat != 0,
                                              (event.key.keysym.mod & (KMOD_CTRL | KMOD_GUI)) != 0,
                                              (event.key.keysym.mod & KMOD_SHIFT) != 0});
                break;
            case SDL_TEXTINPUT:
                my.waiting.push_back(TextEvent{event.text.text, false});
                break;
            case SDL_TEXTEDITING:
                my.waiting.push_back(TextEvent{event.edit.text, true});
                break;
            default:
                break;
        }
    }
}

void happen(const Happening& happening) {
    Machine& my = machine();
    if (const auto* pointer = std::get_if<PointerEvent>(&happening)) {
        if (pointer->type == PointerEvent::Down) my.held = true;
        if (pointer->type == PointerEvent::Up) {
            my.released = true;
            my.held = false;
        }
        my.onPointer.raise(*pointer);
    } else if (const auto* key = std::get_if<KeyEvent>(&happening)) {
        if (my.typing && !key->control && (key->key == Key::A || key->key == Key::Other)) return;
        if (!key->repeated) my.down[static_cast<size_t>(key->key)] = true;
        my.onKey.raise(*key);
    } else if (const auto* text = std::get_if<TextEvent>(&happening)) {
        my.onText.raise(*text);
    }
}

void input() {
    Machine& my = machine();
    my.down.fill(false);
    my.released = false;
    if (my.window) pollWindow();
    std::vector<Happening> now;
    now.swap(my.waiting);
    for (const Happening& one : now) guarded("input", [&] { happen(one); });
}

void beginPicture() {
    Machine& my = machine();
    if (my.context) Canvas::inst().begin(my.width, my.height, {0, 0, 0, 1});
}

void waitForFrame(bool synchronized) {
    Machine& my = machine();
    if (my.frameRate <= 0) return;
    const auto now = std::chrono::steady_clock::now();
    // With vertical sync the screen sets the pace; the limit stands a little above it and only catches a sync that the
    // driver ignores.
    const auto length = std::chrono::nanoseconds((synchronized ? 900000000 : 1000000000) / my.frameRate);
    if (my.nextFrame > now && my.nextFrame < now + 2 * length) std::this_thread::sleep_until(my.nextFrame);
    my.nextFrame = std::max(my.nextFrame + length, now);
}

void present() {
    Machine& my = machine();
    if (!my.context) return;
    Canvas::inst().end();
    bool shown = false;
    if (!my.offScreen) {
        shown = Canvas::inst().show(my.width, my.height, std::exchange(my.uncovered, false));
        if (shown) SDL_GL_SwapWindow(my.window);
    }
    if (!Clock::isByHand()) waitForFrame(shown && my.verticalSync);
}

Machine::Machine() {
    Loop::at(Phase::Input).add(input);
    // In the phase before, so that it comes before all drawing whatever the order of the hooks.
    Loop::at(Phase::Layout).add(beginPicture);
    Loop::at(Phase::Present).add(present);
}

struct Locale {
    std::string language, country;
};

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
    const char* driver = std::getenv("SDL_VIDEODRIVER");
    if (driver && (std::string_view(driver) == "offscreen" || std::string_view(driver) == "dummy")) return false;
    const char* x11 = std::getenv("DISPLAY");
    const char* wayland = std::getenv("WAYLAND_DISPLAY");
    return (x11 && *x11) || (wayland && *wayland);
#else
    return true;
#endif
}

// Pictures and sounds come and go, and read in threads. Unless large blocks are the system's own, each round leaves
// holes among the small ones, and the game's memory doubles.
static void giveLargeBlocksBack() {
#ifdef __GLIBC__
    mallopt(M_MMAP_THRESHOLD, 512 * 1024);
#endif
}

bool Device::open(const ScreenOptions& options) {
    Machine& my = machine();
    close();
    giveLargeBlocksBack();
    if (!options.offScreen && !hasDisplay()) {
        Log::error("There is no display for a window");
        return false;
    }
    const DriverWork work;
    SDL_SetHint(SDL_HINT_NO_SIGNAL_HANDLERS, "1");
    SDL_SetHint(SDL_HINT_VIDEODRIVER, options.offScreen ? "offscreen" : nullptr);
    // Nobody listens either.
    if (options.offScreen) SDL_setenv("SDL_AUDIODRIVER", "dummy", 0);
    if (SDL_InitSubSystem(SDL_INIT_VIDEO) != 0) {
        Log::error(std::string("The screen can't be used: ") + SDL_GetError());
        return false;
    }
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_PROFILE_MASK, SDL_GL_CONTEXT_PROFILE_ES);
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_MAJOR_VERSION, 3);
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_MINOR_VERSION, 0);
    SDL_GL_SetAttribute(SDL_GL_STENCIL_SIZE, 8);  // for masks
    my.offScreen = options.offScreen;
    my.width = options.width;
    my.height = options.height;

    int width = options.width, height = options.height;
    SDL_Rect usable;
    if (!options.offScreen && SDL_GetDisplayUsableBounds(0, &usable) == 0 && usable.h > 0) {
        const float across = static_cast<float>(usable.w) / static_cast<float>(width);
        const float down = static_cast<float>(usable.h) / static_cast<float>(height);
        const float wanted = options.grows ? std::max(1.f, 0.75f * down) : 1.f;
        const float fit = std::min({wanted, across, 0.95f * down});
        width = static_cast<int>(static_cast<float>(width) * fit);
        height = static_cast<int>(static_cast<float>(height) * fit);
    }
    const Uint32 flags =
        SDL_WINDOW_OPENGL | SDL_WINDOW_ALLOW_HIGHDPI | (options.offScreen ? SDL_WINDOW_HIDDEN : SDL_WINDOW_RESIZABLE);
    my.window =
        SDL_CreateWindow(options.title.c_str(), SDL_WINDOWPOS_CENTERED, SDL_WINDOWPOS_CENTERED, width, height, flags);
    if (my.window) my.context = SDL_GL_CreateContext(my.window);
    if (!my.context) {
        Log::error(std::string("No drawing context: ") + SDL_GetError());
        close();
        return false;
    }
    setVerticalSync(my.verticalSync);
    measureScreen();
    SDL_StopTextInput();
    Gpu::contextOpened();
    return true;
}

void Device::close() {
    Machine& my = machine();
    if (my.context) {
        Gpu::contextClosing();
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
    return machine().width;
}
int Device::screenHeight() {
    return machine().height;
}

void Device::setResolution(int width, int height) {
    Machine& my = machine();
    if (!my.window || width <= 0 || height <= 0) return;
    if (my.offScreen) {
        my.width = width;
        my.height = height;
    } else {
        SDL_SetWindowSize(my.window, width, height);
        measureScreen();
    }
}

void Device::setVerticalSync(bool on) {
    Machine& my = machine();
    my.verticalSync = on;
    if (my.context) SDL_GL_SetSwapInterval(on && !my.offScreen ? 1 : 0);
}

void Device::setTargetFrameRate(int framesPerSecond) {
    machine().frameRate = framesPerSecond;
}

void Device::setNeverSleep(bool never) {
    if (never)
        SDL_DisableScreenSaver();
    else
        SDL_EnableScreenSaver();
}

Event<const PointerEvent&>& Device::pointer() {
    return machine().onPointer;
}
Event<const KeyEvent&>& Device::keys() {
    return machine().onKey;
}
Event<const TextEvent&>& Device::typing() {
    return machine().onText;
}
Event<>& Device::closing() {
    return machine().onClosing;
}

bool Device::wentDown(Key key) {
    return machine().down[static_cast<size_t>(key)];
}
bool Device::pointerReleased() {
    return machine().released;
}
bool Device::pointerHeld() {
    return machine().held;
}
void Device::sendPointer(const PointerEvent& event) {
    machine().waiting.push_back(event);
}
void Device::sendKey(const KeyEvent& event) {
    machine().waiting.push_back(event);
}
void Device::sendText(const TextEvent& event) {
    machine().waiting.push_back(event);
}

void Device::beginTyping(const Rect& field) {
    Machine& my = machine();
    my.typing = true;
    if (!my.window || my.offScreen) return;
    int width = 0, height = 0;
    SDL_GetWindowSize(my.window, &width, &height);
    const float scale = static_cast<float>(width) / static_cast<float>(std::max(my.width, 1));
    const SDL_Rect area{static_cast<int>(field.x * scale), static_cast<int>(field.y * scale),
                        static_cast<int>(field.width * scale), static_cast<int>(field.height * scale)};
    SDL_SetTextInputRect(&area);
    SDL_StartTextInput();
}

void Device::endTyping() {
    Machine& my = machine();
    my.typing = false;
    if (my.window && !my.offScreen) SDL_StopTextInput();
}

bool Device::isTyping() {
    return machine().typing;
}

std::string Device::clipboard() {
    Machine& my = machine();
    if (!my.window || my.offScreen) return my.clipboard;
    char* text = SDL_GetClipboardText();
    std::string result = text ? text : "";
    SDL_free(text);
    return result;
}

void Device::setClipboard(const std::string& text) {
    Machine& my = machine();
    my.clipboard = text;
    if (my.window && !my.offScreen) SDL_SetClipboardText(text.c_str());
}

std::string Device::systemLanguage() {
    if (!machine().language.empty()) return machine().language;
    static const std::pair<const char*, const char*> names[] = {
        {"de", "German"},  {"es", "Spanish"},  {"fr", "French"},  {"id", "Indonesian"},
        {"it", "Italian"}, {"ja", "Japanese"}, {"ko", "Korean"},  {"pt", "Portuguese"},
        {"ru", "Russian"}, {"th", "Thai"},     {"tr", "Turkish"}, {"vi", "Vietnamese"}};
    const Locale locale = preferredLocale();
    if (locale.language == "zh") {
        const bool traditional = locale.country == "TW" || locale.country == "HK" || locale.country == "MO";
        return traditional ? "ChineseTraditional" : "ChineseSimplified";
    }
    for (const auto& [code, name] : names)
        if (locale.language == code) return name;
    return "English";
}

void Device::setSystemLanguage(std::string name) {
    machine().language = std::move(name);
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
    if (getifaddrs(&all) != 0) return true;
    bool found = false;
    constexpr unsigned connected = IFF_UP | IFF_RUNNING;
    for (const ifaddrs* one = all; one; one = one->ifa_next)
        found = found || (one->ifa_addr && (one->ifa_flags & (connected | IFF_LOOPBACK)) == connected);
    freeifaddrs(all);
    return found;
#else
    return true;
#endif
}

bool Device::openAddress(const std::string& address) {
    std::string start = address.substr(0, 8);
    std::transform(start.begin(), start.end(), start.begin(), [](unsigned char c) { return std::tolower(c); });
    const size_t scheme = start.starts_with("http://") ? 7 : start.starts_with("https://") ? 8 : 0;
    const bool plain = std::all_of(address.begin(), address.end(), [](unsigned char c) { return c > 32 && c != 127; });
    if (scheme == 0 || address.size() == scheme || !plain) {
        Log::warning("Not an address for the browser: " + address.substr(0, 200));
        return false;
    }
    Machine& my = machine();
    my.lastAddress = address;
    if (!my.window || my.offScreen) return true;
    if (SDL_OpenURL(address.c_str()) == 0) return true;
    Log::warning(std::string("The browser can't be opened: ") + SDL_GetError());
    return false;
}

const std::string& Device::lastAddress() {
    return machine().lastAddress;
}

}  // namespace engine
