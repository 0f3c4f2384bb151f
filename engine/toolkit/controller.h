#pragma once

#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

#include "engine/base/action.h"

namespace engine::ui {

class Component;

// The state of a component. The possible states are called pages and have names, such as "locked" and "open". The
// component's children define how they look on each page. The page stays selected while the component is hidden.
class Controller : public Object {
  public:
    Controller(Component* owner, std::string name, std::vector<std::string> pages);

    const std::string& name() const { return m_name; }
    Component* owner() const { return m_owner; }
    int pageCount() const { return static_cast<int>(m_pages.size()); }

    // The functions that select a page update the component and raise onChanged before they return. They log and ignore
    // unknown pages.
    int selectedIndex() const { return m_selected; }
    void setSelectedIndex(int index);
    const std::string& selectedPage() const;
    void setSelectedPage(std::string_view page);
    bool hasPage(std::string_view page) const;

    DistinctEvent<> onChanged;

  private:
    std::string m_name;
    Component* m_owner;
    std::vector<std::string> m_pages;
    int m_selected = 0;
};

// A controller in a generated class. It is switched by the names of its pages, for example
//
//     view.m_loginType.show(UI_LoginView::LoginType::account);
//
// If there are exactly two pages, a bool works as well. The first page is "off": view.m_showChest.show(chests > 0).
template <class Page = bool>
class Switch {
  public:
    // Whether there are exactly two pages. `Page` is then bool, or an enum based on bool.
    static constexpr bool isOnOff = [] {
        if constexpr (std::is_enum_v<Page>) return std::is_same_v<std::underlying_type_t<Page>, bool>;
        return std::is_same_v<Page, bool>;
    }();

    Switch(Controller* controller = nullptr) : m_controller(controller) {}
    // A switch with two named pages converts to Switch<>, which uses a bool.
    template <class Other>
    requires(std::is_same_v<Page, bool>&& Switch<Other>::isOnOff) Switch(Switch<Other> other) : m_controller(other) {}
    operator Controller*() const { return m_controller; }
    Controller* operator->() const { return m_controller; }

    void show(Page page) const { m_controller->setSelectedIndex(static_cast<int>(page)); }
    void show(bool on) const requires(isOnOff && !std::is_same_v<Page, bool>) {
        m_controller->setSelectedIndex(on ? 1 : 0);
    }
    bool isOn() const requires isOnOff { return m_controller->selectedIndex() == 1; }
    bool shows(Page page) const { return this->page() == page; }
    Page page() const { return static_cast<Page>(m_controller->selectedIndex()); }

  private:
    Controller* m_controller;
};

}  // namespace engine::ui
