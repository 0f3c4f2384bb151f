#pragma once

#include <string>

#include "client/core/listening.h"
#include "engine/toolkit/controller.h"
#include "engine/toolkit/transition.h"
#include "engine/toolkit/window.h"

// What all feature windows share. On the first show the content is made from its package and OnInit runs; every show
// runs AddListeners, the open transition if there is one, OnShown, and raises EVENT_SHOWWINDOW; every hide ends what
// the window listens to and runs the close transition and OnHide. In all hooks the content is there.
class FeatureWindow : public ui::Window {
  public:
    virtual std::string URL() const = 0;
    // Names of the package and component that the address stands for; empty when there are none.
    virtual std::string packagename() const;
    std::string componentname() const;

    // Scripts look at them and set them.
    bool isBase = false;  // a page of the main frame
    engine::Ref<ui::Transition> m_WindowOpen, m_WindowClose;
    engine::Ref<ui::Component> CoverBg;
    // A global table of theirs that bears the window's name. It gets the content, and runs its own OnInit,
    // AddListeners, OnShown, RemoveListeners and OnHide before the window's.
    engine::ScriptValue luaWindow;

  protected:
    bool makeContent() override;
    void DoShowAnimation() override;
    void DoHideAnimation() override;
    void screenChanged(bool onScreen) override;
    virtual void AddListeners() {}
    virtual void OpenAnimComplete() {}

    Listening m_listening;  // ends at every hide

    // While the window shows, the back key closes it, unless it may not be closed at the moment.
    void CloseOnEscape();
    virtual bool MayCloseOnEscape() const { return true; }

  private:
    void tellScript(const char* hook);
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
    // Also before the package is there.
    std::string packagename() const override { return T::PACKAGE; }
    // Null only before the first show.
    T* mContentPane() const { return static_cast<T*>(contentPane()); }
};
