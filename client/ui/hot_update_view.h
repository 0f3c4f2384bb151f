#pragma once

#include <string>

#include "client/core/listening.h"
#include "engine/base/ref.h"
#include "engine/toolkit/ui.h"

// Shows how far an update is, on a component that it is given: HotUpdata's "HotUpdateUI", or another one with a text
// "n3" and a progress bar "bar". Players see the loading screen instead; this is for scripts that update something
// themselves.
class HotUpdateView {
  public:
    explicit HotUpdateView(ui::Component* component) : view(component) {}

    // Before the first use.
    void init();
    void AddListeners();
    void RemoveListeners() { m_listening.stop(); }
    void SetTipsText(const std::string& text);
    void SetProgressBarValue(double value);  // percent

    engine::Ref<ui::Component> view;
    // Its children, where it has them.
    engine::Ref<ui::Widget> m_bg, m_n1, m_n3, m_loading;
    engine::Ref<ui::ProgressBar> m_bar;

  private:
    Listening m_listening;
};
