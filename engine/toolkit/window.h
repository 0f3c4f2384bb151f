#pragma once

#include "engine/toolkit/component.h"

namespace engine::ui {

// A component that is shown and hidden as a whole. Constructing makes no content. The first show makes it and runs
// OnInit, every show DoShowAnimation, every hide DoHideAnimation, all inside the call; an override may defer the end of
// a hide. A window whose content can't be made doesn't show, and runs no hook. It may hide or dispose itself from
// inside any of its hooks.
class Window : public Component {
  public:
    Window();
    ~Window() override;

    void Show();
    void Hide();
    void HideImmediately();
    // Makes the content without showing; false when it can't be made.
    bool Init();
    bool isShowing() const;
    bool inited() const { return m_inited; }

    Component* contentPane() const { return m_content; }
    void setContentPane(Component* content);
    // The content's layout size, also after the content was sized to the root.
    float width() const override { return m_layoutWidth; }
    float height() const override { return m_layoutHeight; }
    // Puts the content into the middle of the root.
    void Center();
    void center() override { Center(); }
    void BringToFront();

    bool isAutoPop = false;
    // For one that nobody keeps any more: it disposes itself once its hide is done.
    bool disposeWhenHidden = false;

  protected:
    friend class Root;
    virtual bool makeContent() { return true; }
    virtual void OnInit() {}
    virtual void OnShown() {}
    virtual void OnHide() {}
    virtual void DoShowAnimation() { OnShown(); }
    virtual void DoHideAnimation() { HideImmediately(); }
    void onDestroy() override;
    void childBoundsChanged(Widget* child) override;

  private:
    Component* m_content = nullptr;
    float m_layoutWidth = 0, m_layoutHeight = 0;
    bool m_inited = false;
};

}  // namespace engine::ui
