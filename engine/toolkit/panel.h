#pragma once

#include <string>

#include "engine/scene/behaviour.h"
#include "engine/toolkit/component.h"

namespace engine::ui {

// Lets a scene object carry a component on the screen, below all windows, such as the battle screen. Each copy of the
// object makes a fresh one; it hides while the object is inactive and ends with it. What the scene has in front
// (Renderer::abovePanels) is shown above it.
class Panel : public Behaviour {
  public:
    Panel(std::string package, std::string component);
    // Made when first asked for, at the latest when the object starts. Null, with a line in the log, when there is no
    // such component.
    Component* ui();
    // Whether any panel is on the screen.
    static bool isShowing();

  protected:
    void start() override { ui(); }
    void onEnable() override;
    void onDisable() override;
    void onDestroy() override;
    Behaviour* copy() const override { return new Panel(m_package, m_component); }

  private:
    std::string m_package, m_component;
    Ref<Component> m_ui;
};

}  // namespace engine::ui
