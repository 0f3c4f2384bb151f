#pragma once

#include <functional>
#include <map>
#include <string>
#include <typeinfo>
#include <vector>

#include "client/core/constructed.h"
#include "engine/toolkit/window.h"

// How high a window lies; higher ones cover lower ones.
enum class Layer : int {
    Page = 10,
    Login = 80,
    Register = 90,
    Frame = 100,
    Dialog = 110,
    Notice = 120,  // opened from dialogs: warnings, hints
    Detail = 130,  // one thing out of a dialog
    Result = 140,  // of a fight
    Rename = 141,
    Level = 150,
    Draft = 160,
    Progress = 180,  // of a challenge
    Consent = 190,
    Agreement = 195,
    Top = 200,  // loading, binding, guide, opened chests
    RightAge = 210,
    Matching = 300,
    Waiting = 400,  // leaves the words of a question readable
    Box = 500,
    Tips = 1000,
    Cover = 99999,
};

// Makes a window class known by its name, with the layer on which it opens. One line in the window's source file:
// REGISTER_WINDOW(SettingView, Layer::Dialog);
#define REGISTER_WINDOW(Type, layer)     \
    static const bool registered##Type = \
        uiWindowManager::Register(#Type, layer, []() -> ui::Window* { return constructed(new Type); })

// Turns window classes into live windows: at most one of each, made when first asked for, shown in the middle of the
// screen on its layer, kept until it is hidden with disposal.
class uiWindowManager : public Singleton<uiWindowManager> {
  public:
    using UIShowCallback = std::function<void()>;
    static bool Register(const char* name, Layer layer, std::function<ui::Window*()> make);

    // Only while HideAllWindow runs; hide hooks skip what makes sense for a single close.
    bool isHideAllWindow = false;

    // Null for a name that no window class has.
    ui::Window* GetWindow(const std::string& name);
    ui::Window* ShowWindow(const std::string& name, const UIShowCallback& OnUIShow = {});
    // Exceptionally on another layer than its own.
    ui::Window* ShowWindow(const std::string& name, Layer layer);
    // As one that opens by itself, not at a tap.
    ui::Window* AutoPopWindow(const std::string& name);
    ui::Window* PopupWindow(const std::string& name, const UIShowCallback& OnUIShow = {});
    // `dispose` forgets a showing window; the next show builds a new one.
    void HideWindow(const std::string& name, bool dispose = false);
    // Forgets a window; whoever holds it goes on with it.
    void DestroyWindow(const std::string& name);
    bool IsAlreadyShowed(const std::string& name);
    // It shows, and nothing above it waits for a tap.
    bool IsOnTop(const std::string& name);
    void HideAllWindow(bool dispose);
    // Windows that were built before their patches came take them now.
    void InstallPatches();
    // A window that scripts have made: it is hidden and disposed with all others.
    void Adopt(ui::Window* window);
    // Asks the scripts to open a window of theirs: EnterMediator of their global GameCtrlManager.
    void ShowLuaWindowView(const std::string& viewType, int param);
    void RemoveAllUI();

    template <class T>
    T* GetWindow() {
        return static_cast<T*>(GetWindow(className(typeid(T))));
    }
    template <class T>
    T* ShowWindow(const UIShowCallback& OnUIShow = {}) {
        return static_cast<T*>(ShowWindow(className(typeid(T)), OnUIShow));
    }
    template <class T>
    T* ShowWindow(Layer layer) {
        return static_cast<T*>(ShowWindow(className(typeid(T)), layer));
    }
    template <class T>
    T* PopupWindow(const UIShowCallback& OnUIShow = {}) {
        return static_cast<T*>(PopupWindow(className(typeid(T)), OnUIShow));
    }
    template <class T>
    void HideWindow(bool dispose = false) {
        HideWindow(className(typeid(T)), dispose);
    }
    template <class T>
    bool IsAlreadyShowed() {
        return IsAlreadyShowed(className(typeid(T)));
    }
    // The window if it shows, else null.
    template <class T>
    T* Showing() {
        return IsAlreadyShowed<T>() ? GetWindow<T>() : nullptr;
    }

  private:
    ui::Window* prepare(const std::string& name);
    std::map<std::string, engine::Ref<ui::Window>> windowList;
};
