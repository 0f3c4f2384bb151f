#pragma once

#include <string>

#include "engine/scene/behaviour.h"
#include "engine/toolkit/component.h"

namespace engine::ui {

// Shows a component on the screen, below all windows, while its scene object is active. For example, the battle screen
// is a panel. The component is destroyed with the scene object. Renderers of the order Renderer::abovePanels or higher
// are drawn above the component.
class Panel : public Behaviour {
  public:
    Panel(std::string package, std::string component);
    // Returns the component, which is created at the first call or when the object starts. Returns null, with a message
    // in the log, if the package has no such component.
    Component* ui();
    static bool isAnyShowing();

  protected:
    void start() override { ui(); }
    void onEnable() override;
    void onDisable() override;
    void onDestroy() override;

  private:
    std::string m_package, m_component;
    Ref<Component> m_ui;
};

}  // namespace engine::ui
