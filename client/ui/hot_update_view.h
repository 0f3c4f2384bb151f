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

  private:
    engine::Ref<ui::Component> view;
    engine::Ref<ui::Widget> m_n3;
    engine::Ref<ui::ProgressBar> m_bar;
    Listening m_listening;
};
