#pragma once

#include "engine/toolkit/component.h"

namespace engine::ui {

// A component that is shown and hidden as a whole. Its content is created when it is first shown; then OnInit() runs.
// Each Show() runs DoShowAnimation(), and each Hide() runs DoHideAnimation(), which an override can use to hide the
// window later. If the content can't be created, the window isn't shown and none of these functions run. Each of them
// may hide or dispose the window.
class Window : public Component {
  public:
    Window();
    ~Window() override;

    void Show();
    void Hide();
    void HideImmediately();
    // Creates the content without showing the window. Returns false if that fails.
    bool Init();
    bool isShowing() const;
    bool isInitialized() const { return m_isInitialized; }

    Component* contentPane() const { return m_content; }
    void setContentPane(Component* content);
    // Return the size of the content in its layout, even if the content was resized to fill the screen.
    float width() const override { return m_layoutWidth; }
    float height() const override { return m_layoutHeight; }
    void Center();
    void center() override { Center(); }
    void BringToFront();

    bool isAutoPop = false;
    // Disposes the window when it is hidden. Set this for windows that are created anew each time.
    bool disposeWhenHidden = false;

  protected:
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
    bool m_isInitialized = false;
};

}  // namespace engine::ui
