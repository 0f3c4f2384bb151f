/*
 * Shows a window by adding it to the root and hides it by taking it out again, so that isShowing()
 * needs no flag. Show() adds the window before Init() makes the content, and removes it if that
 * fails. Hide() goes through DoHideAnimation(), which by default ends in HideImmediately().
 */
#include "engine/toolkit/window.h"

#include "engine/base/log.h"
#include "engine/toolkit/root.h"

namespace engine::ui {

Window::Window() = default;
Window::~Window() = default;

bool Window::Init() {
    if (m_isInitialized) return true;
    if (!makeContent()) return false;
    // Set before OnInit() runs, so that a Show() or Init() from there doesn't make the content
    // again.
    m_isInitialized = true;
    tryOrLog(name, [this] { OnInit(); });
    return true;
}

void Window::Show() {
    if (isDestroyed() || isShowing()) return;
    const Ref<Window> still = this;
    Root::inst().addChild(this);
    if (!Init()) return removeFromParent();
    // OnInit() may have hidden or disposed the window.
    if (still && isShowing()) DoShowAnimation();
}

void Window::Hide() {
    if (isShowing()) DoHideAnimation();
}

void Window::HideImmediately() {
    if (isShowing()) {
        removeFromParent();
        tryOrLog("OnHide", [this] { OnHide(); });
    }
    if (disposeWhenHidden) dispose();
}

void Window::BringToFront() {
    if (isShowing()) Root::inst().addChild(this);
}

bool Window::isShowing() const {
    return !isDestroyed() && parent() && parent() == &Root::inst();
}

void Window::setContentPane(Component* content) {
    if (content == m_content) return;
    if (m_content) m_content->destroy();
    m_content = content;
    if (!content) return;
    m_layoutWidth = content->width();
    m_layoutHeight = content->height();
    addChild(content);
    childBoundsChanged(content);
}

void Window::childBoundsChanged(Widget* child) {
    if (child == m_content) setSize(child->width(), child->height());
}

void Window::Center() {
    const Widget& root = Root::inst();
    const Vec2 at = m_content ? m_content->position() : Vec2{};
    // width() would give the layout's size, so the real m_width is used. With a root of 1000, a
    // window of 600 and content at 50, x is 200 - 50 = 150, which puts the content at 200.
    setPosition((root.width() - m_width) / 2 - at.x, (root.height() - m_height) / 2 - at.y);
}

void Window::onDestroy() {
    // If the window is still shown, hide it first, while its content exists.
    if (parent() && !parent()->isDestroyed()) {
        removeFromParent();
        tryOrLog("OnHide", [this] { OnHide(); });
    }
    Component::onDestroy();
}

}  // namespace engine::ui
