#include "engine/toolkit/panel.h"

#include <algorithm>
#include <vector>

#include "engine/scene/camera.h"
#include "engine/scene/renderer.h"
#include "engine/toolkit/package.h"
#include "engine/toolkit/root.h"

namespace engine::ui {

// Windows have orders from 0 up.
static constexpr int belowWindows = -1000;

namespace {

// The part of the scene that lies above panels.
class Front : public Widget {
  public:
    Front() {
        setTouchable(false);
        showing.push_back(this);
    }
    ~Front() override { std::erase(showing, this); }
    static inline std::vector<const Front*> showing;

  protected:
    void drawContent(Canvas& canvas, const Affine&, const Look&) override {
        if (const Camera* camera = Camera::main()) camera->draw(canvas, Renderer::abovePanels);
    }
};

}  // namespace

bool Panel::isShowing() {
    return std::ranges::any_of(Front::showing, [](const Front* one) {
        return one->parent() && one->parent()->parent() && one->parent()->visible();
    });
}

Panel::Panel(std::string package, std::string component)
    : m_package(std::move(package)), m_component(std::move(component)) {}

Component* Panel::ui() {
    if (m_ui || isDestroyed()) return m_ui;
    Package::add(m_package);
    m_ui = Package::createObject(m_package, m_component);
    if (!m_ui) return nullptr;
    m_ui->addChild(new Front);
    m_ui->makeFullScreen();
    m_ui->setSortingOrder(belowWindows);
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
