/*
 * Switches a component between its named pages. A page chosen by name is first turned into its
 * index, and setSelectedIndex() makes the change: it stores the index, lets the owner update, then
 * raises onChanged.
 */
#include "engine/toolkit/controller.h"

#include <algorithm>

#include "engine/base/log.h"
#include "engine/toolkit/component.h"

namespace engine::ui {

Controller::Controller(Component* owner, std::string name, std::vector<std::string> pages)
    : m_name(std::move(name)), m_owner(owner), m_pages(std::move(pages)) {}

void Controller::setSelectedIndex(int index) {
    if (index == m_selected || isDestroyed()) return;
    if (index < 0 || index >= pageCount()) {
        Log::warning("controller " + m_name + " of " + m_owner->name + " has no page " + std::to_string(index));
        return;
    }
    // Stored before the owner is told, so that a nested call for the same page returns at once. If
    // a nested call leaves another page selected, the check below skips this event, as the nested
    // call has raised its own.
    m_selected = index;
    m_owner->controllerChanged(this);
    // Notify listeners last, so that they see the children as the new page shows them.
    if (m_selected == index) onChanged.raise();
}

const std::string& Controller::selectedPage() const {
    static const std::string none;
    return m_pages.empty() ? none : m_pages[static_cast<size_t>(m_selected)];
}

bool Controller::hasPage(std::string_view page) const {
    return std::ranges::find(m_pages, page) != m_pages.end();
}

void Controller::setSelectedPage(std::string_view page) {
    const auto found = std::ranges::find(m_pages, page);
    if (found == m_pages.end())
        Log::warning("controller " + m_name + " of " + m_owner->name + " has no page \"" + std::string(page) + "\"");
    else
        setSelectedIndex(static_cast<int>(found - m_pages.begin()));
}

}  // namespace engine::ui
