#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "engine/base/action.h"

namespace engine::ui {

class Component;

// A switch with named pages; the page decides how the children of its component look. Pages stay over hide and show.
class Controller : public Object {
  public:
    Controller(Component* owner, std::string name, std::vector<std::string> pages);

    const std::string& name() const { return m_name; }
    Component* owner() const { return m_owner; }
    int pageCount() const { return static_cast<int>(m_pages.size()); }

    // Applied at once. An index or name out of range is logged and ignored. The change event comes only when the page
    // really changes, inside the call.
    int selectedIndex() const { return m_selected; }
    void setSelectedIndex(int index);
    const std::string& selectedPage() const;
    void setSelectedPage(std::string_view page);
    int previousIndex() const { return m_previous; }
    bool hasPage(std::string_view page) const;

    DistinctEvent<> onChanged;

  private:
    std::string m_name;
    Component* m_owner;
    std::vector<std::string> m_pages;
    int m_selected = 0, m_previous = -1;
};

// A controller whose pages code knows by name, as generated classes hold it:
// view.m_loginType.show(UI_LoginView::LoginType::account).
template <class Page>
class Switch {
  public:
    Switch(Controller* controller = nullptr) : m_controller(controller) {}
    operator Controller*() const { return m_controller; }
    Controller* operator->() const { return m_controller; }

    void show(Page page) const { m_controller->setSelectedIndex(static_cast<int>(page)); }
    bool shows(Page page) const { return this->page() == page; }
    Page page() const { return static_cast<Page>(m_controller->selectedIndex()); }

  private:
    Controller* m_controller;
};

}  // namespace engine::ui
