#pragma once

#include <functional>
#include <map>
#include <string>
#include <typeinfo>
#include <vector>

#include "client/ui/patchable_window.h"
#include "engine/toolkit/window.h"

// The sorting order of windows. Higher ones cover lower ones.
enum class Layer : int {
    Page = 10,
    Login = 80,
    Register = 90,
    Frame = 100,
    Dialog = 110,
    Notice = 120,  // opened from dialogs: warnings, hints
    Detail = 130,  // details of something in a dialog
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
    Waiting = 400,  // below message boxes, which stay readable
    Box = 500,
    Tips = 1000,
    Cover = 99999,
};

// Registers a window class by its name, with the layer on which it opens. Write one line in the window's source file:
//     REGISTER_WINDOW(SettingView, Layer::Dialog);
#define REGISTER_WINDOW(Type, layer)     \
    static const bool registered##Type = \
        uiWindowManager::Register(#Type, layer, []() -> ui::Window* { return new PatchableWindow<Type>; })

// Creates and shows windows by the names of their classes. There is at most one window of each class. Each opening
// creates a new one, so it doesn't show what the player left in it the last time. Only some of that is remembered: in
// `rememberedPages` and `rememberedTexts` (ui_window_manager.cpp), or in a model or controller.
class uiWindowManager : public Singleton<uiWindowManager> {
  public:
    using UIShowCallback = std::function<void()>;
    static bool Register(const char* name, Layer layer, std::function<ui::Window*()> create);

    // True only while HideAllWindow() runs. OnHide() of a window then skips what should only follow a single close.
    bool isHideAllWindow = false;

    // Returns null if there is no window class with this name.
    ui::Window* GetWindow(const std::string& name);
    ui::Window* ShowWindow(const std::string& name, const UIShowCallback& OnUIShow = {});
    // Shows the window on another layer than its own.
    ui::Window* ShowWindow(const std::string& name, Layer layer);
    // Shows a window that opens by itself, not at a tap.
    ui::Window* AutoPopWindow(const std::string& name);
    ui::Window* PopupWindow(const std::string& name, const UIShowCallback& OnUIShow = {});
    // Closes a window. But if a reply is being handled, and the player has opened the window since the request, leaves
    // it open: the reply doesn't belong to what they see there. `dispose` also removes the window's patches.
    void HideWindow(const std::string& name, bool dispose = false);
    // Closes a window even if the player has opened it since the request that is being answered. For windows whose
    // content is no longer valid.
    void ForceClose(const std::string& name, bool dispose = false);
    // Deletes a closed window immediately, and an open one after it has closed. The next show creates a new one.
    void DestroyWindow(const std::string& name);
    bool IsAlreadyShowed(const std::string& name);
    // Returns whether this window was last opened after the request whose reply is being handled.
    bool IsNewerThanRequest(const std::string& name) const;
    // Returns whether the player has opened or closed a window since this time, or since they have sent the request
    // whose reply is being handled. Such a reply must not open another window.
    bool HasPlayerMovedOn(double since) const { return m_changedAt > since; }
    bool HasPlayerMovedOn() const;
    // Removes a window from the screen. Its OnHide() can close the windows that belong to it by HideWindow(), whenever
    // they were opened.
    void CloseNow(ui::Window& window);
    // Remembers when the player has opened or closed a window. Windows call this when they open or begin to close.
    void NoteChange(const ui::Window& window);
    // Windows call this when they have closed, before OnHide(). OnHide() may then open a new window of the same class.
    void NoteClosed(const ui::Window& window);
    // Windows call this when their content has been created.
    static void RestoreInput(const ui::Window& window);
    // Returns whether the window is open, with no window above it that can be tapped.
    bool IsOnTop(const std::string& name);
    // Closes all windows. `dispose` also deletes those that were created ahead and haven't opened yet.
    void HideAllWindow(bool dispose);
    // Installs new patches in the windows that already exist.
    void InstallPatches();
    // Adds a window that a script has created, so that it is hidden and deleted with all others.
    void Adopt(ui::Window* window);
    // Lets the scripts open one of their windows: calls EnterMediator of their global table GameCtrlManager.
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
    template <class... Windows>
    void ForceClose() {
        (ForceClose(className(typeid(Windows))), ...);
    }
    template <class T>
    bool IsAlreadyShowed() {
        return IsAlreadyShowed(className(typeid(T)));
    }
    template <class T>
    T* Showing() {
        return IsAlreadyShowed<T>() ? GetWindow<T>() : nullptr;
    }

  private:
    ui::Window* prepare(const std::string& name);
    std::map<std::string, engine::Ref<ui::Window>> windowList;
    std::map<std::string, double> m_openedAt;  // when ShowWindow() was last called for a window
    bool m_isClosingWindow = false;            // CloseNow() is running
    double m_changedAt = 0;                    // when the player last opened or closed a window
};
