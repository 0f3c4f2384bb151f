#pragma once

#include <string>

#include "client/core/listening.h"
#include "engine/base/ref.h"
#include "engine/toolkit/ui.h"

// For scripts that load their own updates: shows the progress in a component with a text "n3" and a progress bar "bar",
// such as "HotUpdateUI" of the package HotUpdata. The game itself uses the loading screen.
class HotUpdateView {
  public:
    explicit HotUpdateView(ui::Component* component) : view(component) {}

    // Call this before the other methods.
    void init();
    void AddListeners();
    void RemoveListeners() { m_listening.stop(); }
    void SetTipsText(const std::string& text);
    void SetProgressBarValue(double value);  // percent

    engine::Ref<ui::Component> view;
    // Children of `view`; null if it doesn't have them.
    engine::Ref<ui::Widget> m_bg, m_n1, m_n3, m_loading;
    engine::Ref<ui::ProgressBar> m_bar;

  private:
    Listening m_listening;
};
