#pragma once

#include <functional>
#include <map>
#include <string>
#include <typeinfo>

#include "client/core/singleton.h"
#include "engine/toolkit/window.h"

// Makes a window class known by its name. One line in the window's source file: REGISTER_WINDOW(ShopView);
#define REGISTER_WINDOW(Type) \
    static const bool registered##Type = uiWindowManager::Register(#Type, []() -> ui::Window* { return new Type; })

// Turns window classes into live windows: at most one of each, made when first asked for, shown in the middle of the
// screen, kept until it is hidden with disposal. Callers set the layer (sorting order) right after a show:
// 10 pages, 80 login, 90 registration, 100 main frame, 110 lobby dialogs, 150 player level, 190 consent, 195 agreement,
// 200 loading and binding, 500 message boxes, 1000 tips, 99999 wait cover.
class uiWindowManager : public Singleton<uiWindowManager> {
  public:
    using UIShowCallback = std::function<void()>;
    static bool Register(const char* name, std::function<ui::Window*()> make);

    // Only while HideAllWindow runs; hide hooks skip what makes sense for a single close.
    bool isHideAllWindow = false;

    // Null, for a name that no window class has: its feature isn't built.
    ui::Window* GetWindow(const std::string& name);
    ui::Window* ShowWindow(const std::string& name, const UIShowCallback& OnUIShow = {});
    ui::Window* ShowWindow(const std::string& name, bool autoPop, const UIShowCallback& OnUIShow = {});
    ui::Window* PopupWindow(const std::string& name, const UIShowCallback& OnUIShow = {});
    // `dispose` forgets a showing window; the next show builds a new one.
    void HideWindow(const std::string& name, bool dispose = false);
    bool IsAlreadyShowed(const std::string& name);
    void HideAllWindow(bool dispose);
    void RemoveAllUI();

    template <class T>
    T* GetWindow() {
        return static_cast<T*>(GetWindow(className(typeid(T))));
    }
    template <class T>
    T* ShowWindow(const UIShowCallback& OnUIShow = {}) {
        return static_cast<T*>(ShowWindow(className(typeid(T)), OnUIShow));
    }
    // With its layer.
    template <class T>
    T* ShowWindow(int sortingOrder) {
        T* window = ShowWindow<T>();
        if (window) window->setSortingOrder(sortingOrder);
        return window;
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
    void DestroyWindow(const std::string& name);
    std::map<std::string, engine::Ref<ui::Window>> windowList;
};
