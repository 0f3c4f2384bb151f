// The operations of widgets and windows that scripts can call. Some take fewer parameters than in C++.
#include "engine/toolkit/ui.h"

#include <algorithm>

#include "engine/script/operation.h"
#include "engine/script/state.h"

namespace engine {

using namespace ui;

// The widgets that scripts have created. Scripts can dispose only of these and of windows, because a window's code
// expects the widgets of its layout to exist.
static std::vector<Ref<Widget>>& scriptWidgets() {
    // Allocated once and never destroyed, so the references aren't released during the destruction
    // of static objects at exit, when other parts of the toolkit may already be gone.
    static auto& all = *new std::vector<Ref<Widget>>;
    return all;
}
// Throws for a widget that is neither in scriptWidgets() nor a window, and leaves it untouched.
// The error names the widget and reaches the script as a Lua error.
static void disposeForScript(Widget& widget) {
    const bool isMadeByScript =
        std::ranges::any_of(scriptWidgets(), [&](const Ref<Widget>& one) { return one.get() == &widget; });
    if (!isMadeByScript && !dynamic_cast<const Window*>(&widget))
        throw ScriptError(widget.name + " belongs to a window, which needs it: hide it instead");
    widget.dispose();
}

OFFER(Widget::x);
OFFER(Widget::y);
OFFER(Widget::width);
OFFER(Widget::height);
// The lambda fixes the parameters that a script sees. They matter because overloads are chosen by
// the number of arguments, and one that is left out arrives as nil, which isn't accepted as a
// number.
OFFER_METHOD("Widget::setPosition", [](Widget& widget, float x, float y) { widget.setPosition(x, y); });
OFFER(Widget::setSize);
OFFER_METHOD("Widget::setScale", [](Widget& widget, float x, float y) { widget.setScale(x, y); });
OFFER(Widget::setRotation);
OFFER(Widget::setAlpha);
OFFER(Widget::visible);
OFFER(Widget::setVisible);
OFFER(Widget::onScreen);
OFFER(Widget::setTouchable);
OFFER(Widget::setGreyed);
OFFER(Widget::enabled);
OFFER(Widget::setEnabled);
OFFER(Widget::setSortingOrder);
OFFER(Widget::parent);
OFFER(Widget::removeFromParent);
OFFER_METHOD("Widget::dispose", &disposeForScript);
OFFER(Widget::text);
OFFER(Widget::setText);
OFFER(Widget::icon);
OFFER(Widget::setIcon);
OFFER(Widget::click);
// Scripts give the color as one whole number, which is converted to unsigned before it is split
// up.
OFFER_METHOD("Widget::setColor",
             [](Widget& widget, int rgb) { widget.setColor(Color::rgb(static_cast<uint32_t>(rgb))); });
OFFER_METHOD("Widget::setClick", [](Widget& widget, std::function<void()> onTap) { widget.onClick.set(onTap); });
OFFER_METHOD("Widget::addClick", [](Widget& widget, std::function<void()> onTap) { widget.onClick.add(onTap); });

OFFER(Component::numChildren);
OFFER(Component::childAt);
OFFER(Component::childByPath);
OFFER(Component::addChild);
// Disposal goes through disposeForScript(), so the same restriction holds as for Widget::dispose.
// A null child is never disposed of.
OFFER_METHOD("Component::removeChild", [](Component& parent, Widget* child, bool dispose) {
    parent.removeChild(child);
    if (dispose && child) disposeForScript(*child);
});
OFFER(Component::controller);
OFFER(Component::transition);
// Needed for children whose name is also that of an operation: `parent.text` finds Widget::text
// first, while parent.child("text") finds the child.
OFFER_METHOD("Component::child", [](const Component& parent, std::string_view name) { return parent.child(name); });

OFFER(Controller::selectedIndex);
OFFER(Controller::setSelectedIndex);
OFFER(Controller::selectedPage);
OFFER(Controller::setSelectedPage);
OFFER_METHOD("Controller::onChanged",
             [](Controller& controller, Action<> changed) { controller.onChanged.add(changed); });

OFFER_METHOD("Transition::play", [](Transition& transition, Action<> done) { transition.play(done); });
OFFER(Transition::stop);
OFFER(Transition::playing);

// Applies the variables at once, so that a script needs no second call.
OFFER_METHOD("TextField::setVar", [](TextField& field, std::string_view name, std::string_view value) {
    field.setVar(name, value)->applyVars();
});
OFFER(Button::selected);
OFFER(Button::setSelected);
OFFER(Loader::setUrl);
OFFER(ProgressBar::value);
OFFER(ProgressBar::setValue);
OFFER(ProgressBar::setMax);

OFFER(List::numItems);
OFFER(List::setNumItems);
// The function is kept in the list and called later, with an index and the widget to fill. What it
// raises then comes after setRenderer() has returned.
OFFER_METHOD("List::setRenderer",
             [](List& list, std::function<void(int, Widget*)> render) { list.itemRenderer = render; });

OFFER(Window::Show);
OFFER(Window::Hide);
OFFER(Window::HideImmediately);
OFFER(Window::isShowing);
OFFER(Window::contentPane);
OFFER(Window::Center);
OFFER(Window::BringToFront);
OFFER_FIELD(Window::isAutoPop);

OFFER_AS("UIPackage::CreateObject", [](std::string_view package, std::string_view name) -> Widget* {
    Widget* made = Package::createObject(package, name);
    // Drops the references whose widgets are gone. Doing this at each creation keeps the list from
    // growing with widgets that were disposed of long ago.
    std::erase_if(scriptWidgets(), [](const Ref<Widget>& one) { return !one; });
    // A null result isn't recorded.
    if (made) scriptWidgets().emplace_back(made);
    return made;
});

void offerToolkit() {}

}  // namespace engine
