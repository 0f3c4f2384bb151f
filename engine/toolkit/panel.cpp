/*
 * Puts a component from a package on the root as a full-screen panel and ties its life to a scene
 * object. ui() creates it once and adds a SceneAbovePanel child, through which the main camera
 * draws over it. Enabling and disabling then just switch its visibility. The static list of these
 * children lets isAnyShowing() find the panels.
 */
#include "engine/toolkit/panel.h"

#include <algorithm>
#include <vector>

#include "engine/scene/camera.h"
#include "engine/scene/renderer.h"
#include "engine/toolkit/package.h"
#include "engine/toolkit/root.h"

namespace engine::ui {

// The sorting order of panels. The orders of windows are never negative, so windows are always above.
static constexpr int orderBelowWindows = -1000;

namespace {

// Draws the renderers of the scene that lie above panels.
class SceneAbovePanel : public Widget {
  public:
    SceneAbovePanel() {
        setTouchable(false);
        instances.push_back(this);
    }
    // The list holds raw pointers, so an entry must not outlive its object.
    ~SceneAbovePanel() override { std::erase(instances, this); }
    static inline std::vector<const SceneAbovePanel*> instances;

  protected:
    void drawContent(Canvas& canvas, const Affine&, const DrawStyle&) override {
        if (const Camera* camera = Camera::main()) camera->draw(canvas, Renderer::abovePanels);
    }
};

}  // namespace

bool Panel::isAnyShowing() {
    return std::ranges::any_of(SceneAbovePanel::instances, [](const SceneAbovePanel* one) {
        // The first parent is the panel's component, the second is what holds that component. A
        // detached or hidden component doesn't count.
        return one->parent() && one->parent()->parent() && one->parent()->visible();
    });
}

Panel::Panel(std::string package, std::string component)
    : m_package(std::move(package)), m_component(std::move(component)) {}

Component* Panel::ui() {
    if (m_ui || isDestroyed()) return m_ui;
    Package::add(m_package);
    m_ui = Package::createObject(m_package, m_component);
    // m_ui stays null after a failure, so the next call tries again.
    if (!m_ui) return nullptr;
    m_ui->addChild(new SceneAbovePanel);
    m_ui->makeFullScreen();
    m_ui->setSortingOrder(orderBelowWindows);
    Root::inst().addChild(m_ui);
    return m_ui;
}

void Panel::onEnable() {
    if (m_ui) m_ui->setVisible(true);
}

void Panel::onDisable() {
    if (m_ui) m_ui->setVisible(false);
}

void Panel::onDestroy() {
    Behaviour::onDestroy();
    if (m_ui) m_ui->dispose();
}

}  // namespace engine::ui
