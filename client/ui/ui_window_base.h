#pragma once

#include <initializer_list>
#include <string>

#include "client/core/listening.h"
#include "engine/toolkit/controller.h"
#include "engine/toolkit/transition.h"
#include "engine/toolkit/window.h"

// The base of all feature windows. The first show creates the content from its package and runs OnInit(). Every show
// runs AddListeners(), the open transition if there is one, and OnShown(), and raises EVENT_SHOWWINDOW. Every hide
// removes the listeners, and runs the close transition and OnHide(). The content exists in all these hooks.
class FeatureWindow : public ui::Window {
  public:
    virtual std::string URL() const = 0;
    // Names of the package and the component that URL() stands for; empty if they don't exist.
    virtual std::string packagename() const;
    std::string componentname() const;

    // Scripts read and set these members.
    bool isBase = false;  // a page of the main frame
    engine::Ref<ui::Transition> m_WindowOpen, m_WindowClose;
    engine::Ref<ui::Component> CoverBg;
    // The scripts' global table with the window's name, if there is one. It receives the content as `mContentPane`. Its
    // OnInit, AddListeners, OnShown, RemoveListeners and OnHide run before those of the window.
    engine::ScriptValue luaWindow;

  protected:
    bool makeContent() override;
    void DoShowAnimation() override;
    void DoHideAnimation() override;
    void onScreenChanged(bool onScreen) override;
    virtual void AddListeners() {}
    virtual void RemoveListeners() { m_listening.stop(); }
    virtual void OpenAnimComplete() {}

    Listening m_listening;  // ends at every hide

    // Lets the back key close the window, as long as MayCloseOnEscape() returns true. Call this in OnInit() or
    // AddListeners().
    void CloseOnEscape() { m_closesOnEscape = true; }
    // Lets the back key and taps on these widgets close the window.
    void CloseBy(std::initializer_list<ui::Widget*> widgets);
    virtual bool MayCloseOnEscape() const { return true; }

  private:
    void callScriptHook(const char* hook);
    void hideByKey() {
        if (MayCloseOnEscape()) Hide();
    }
    bool m_closesOnEscape = false;
};

// A window whose content is the generated component T.
template <class T>
class UIWindowBase : public FeatureWindow {
  public:
    std::string URL() const override { return T::URL; }
    // Also works before the package is loaded.
    std::string packagename() const override { return T::PACKAGE; }
    // Null only before the first show.
    T* mContentPane() const { return static_cast<T*>(contentPane()); }
};
