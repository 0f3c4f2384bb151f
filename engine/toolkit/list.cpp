#include "engine/toolkit/list.h"

#include <algorithm>
#include <stdexcept>
#include <utility>

#include "engine/base/format.h"
#include "engine/base/log.h"
#include "engine/toolkit/button.h"
#include "engine/toolkit/layout.h"
#include "engine/toolkit/package.h"
#include "engine/toolkit/scroll_pane.h"

namespace engine::ui {

// Sets a flag while a list updates its rows, so that the changes of their sizes don't start another update.
class UpdateScope {
  public:
    explicit UpdateScope(bool& flag) : m_flag(flag), m_before(std::exchange(flag, true)) {}
    ~UpdateScope() { m_flag = m_before; }

  private:
    bool& m_flag;
    bool m_before;
};

List::List() {
    name = "list";
}

void List::onDestroy() {
    for (const auto& [address, rows] : m_pool)
        for (const Ref<Widget>& row : rows)
            if (row) row->destroy();
    m_pool.clear();
    Component::onDestroy();
}

void List::setup(const LayoutElement& element) {
    if (const std::string item = element.text("item"); !item.empty()) defaultItem = "ui://" + item;
    const std::string layout = element.text("layout", "column");
    m_layout = layout == "row" ? Arrangement::Row : layout == "grid" ? Arrangement::Grid : Arrangement::Column;
    m_columns = static_cast<int>(element.number("columns"));
    const std::vector<float> gaps = element.numbers("gap");
    if (!gaps.empty()) m_lineGap = m_columnGap = gaps[0];
    if (gaps.size() > 1) m_columnGap = gaps[1];
    m_alignment = element.alignment();
    m_isSelectable = element.text("select") == "single";
    m_emptyHint = element.text("empty");
    m_fitItems = element.flag("fit-items");
    const std::string scroll = element.text("scroll", m_layout == Arrangement::Row ? "horizontal" : "vertical");
    m_clips = scroll != "none" && element.text("overflow") != "visible";
    if (scroll != "none") {
        m_scrollPane = new ScrollPane(this, scroll != "vertical", scroll != "horizontal");
        m_scrollPane->onScroll.add([this] {
            if (m_virtual) renderVisible();
        });
    }
    Component::setup(element);
    for (const LayoutElement& row : element.children) {
        if (row.tag != "row") continue;
        Widget* made = addItemFromPool(row.has("item") ? "ui://" + row.text("item") : std::string());
        if (made) made->setup(row);
    }
    arrangeRows();
}

// ---- Rows and their pool

static std::string addressOfRow(const Widget* row) {
    const auto* component = dynamic_cast<const Component*>(row);
    return component && component->packageComponent() ? component->packageComponent()->url() : std::string();
}

// Converts both forms of a component's address to the one with ids, so that addresses can be compared.
static std::string fullAddress(std::string_view url) {
    const PackageComponent* item = Package::componentByUrl(url);
    return item ? item->url() : std::string(url);
}

Widget* List::getFromPool(std::string_view url) {
    if (url.empty()) url = defaultItem;
    if (url.empty()) return nullptr;
    std::vector<Ref<Widget>>& rows = m_pool[fullAddress(url)];
    while (!rows.empty()) {
        Widget* row = rows.back();
        rows.pop_back();
        if (!row) continue;
        row->setVisible(true);
        row->setScale(1, 1);
        row->setAlpha(1);
        return row;
    }
    return Package::createObjectFromUrl(url);
}

void List::returnToPool(Widget* row) {
    if (!row || row->isDestroyed()) return;
    std::vector<Ref<Widget>>& rows = m_pool[addressOfRow(row)];
    // A row without a parent may be in the pool already, because the caller may return it twice.
    const auto same = [row](const Ref<Widget>& one) { return one.get() == row; };
    if (!row->parent() && std::ranges::any_of(rows, same)) return;
    row->removeFromParent();
    row->onClick.remove({this, &List::handleRowTap});
    rows.emplace_back(row);
}

Widget* List::addItemFromPool(std::string_view url) {
    Widget* row = getFromPool(url);
    return row ? addChild(row) : nullptr;
}

void List::removeChildToPoolAt(int index) {
    returnToPool(childAt(index));
}

void List::removeChildrenToPool() {
    while (numChildren() > 0) removeChildToPoolAt(numChildren() - 1);
}

std::string List::addressOfItem(int index) const {
    const std::string url = itemProvider ? itemProvider(index) : std::string();
    return url.empty() ? defaultItem : url;
}

// ---- Number of rows

void List::showRows(int count, Renderer render, std::function<void(int index)> tapped) {
    itemRenderer = std::move(render);
    m_tapped = std::move(tapped);
    constexpr int maxWithoutVirtualMode = 50;
    if (count > maxWithoutVirtualMode && m_scrollPane) setVirtual();
    setNumItems(count);
}

void List::updateEmptyHint() {
    if (Widget* hint = m_emptyHint.empty() || !parent() ? nullptr : parent()->child(m_emptyHint))
        hint->setVisible(numItems() == 0);
}

int List::numItems() const {
    return m_virtual ? static_cast<int>(m_cells.size()) : numChildren();
}

// Rows that the layout file defines stay until setNumItems() is called.
void List::setVirtual() {
    if (m_virtual) return;
    m_virtual = true;
    m_cells.clear();
}

void List::setNumItems(int count) {
    // Longer lists would block the game for too long while they are made.
    const int maxCount = m_virtual ? 1000000 : 10000;
    if (count > maxCount)
        throw std::length_error("a list of " + std::to_string(count) + " rows is too long; the limit is " +
                                std::to_string(maxCount));
    count = std::max(count, 0);
    if (m_selected >= count) m_selected = -1;
    if (m_virtual) {
        if (m_rows.empty()) removeChildrenToPool();
        m_cells.resize(static_cast<size_t>(count));
        refreshVirtualList();
        return updateEmptyHint();
    }
    // Making more rows than this takes 0.2 seconds or longer.
    constexpr int maxAtOnce = 300;
    if (count > maxAtOnce && numChildren() <= maxAtOnce)
        Log::warning(
            format("the list {0} creates {1} rows at once, which is slow: call setVirtual() first", name, count));
    {
        const UpdateScope scope(m_isUpdating);
        const Renderer render = itemRenderer;  // a copy, as the renderer may replace it
        while (numChildren() > count) removeChildToPoolAt(numChildren() - 1);
        for (int i = 0; i < count && !isDestroyed(); ++i) {
            Widget* row = childAt(i);
            const std::string url = addressOfItem(i);
            if (row && itemProvider && addressOfRow(row) != fullAddress(url)) {
                returnToPool(row);
                row = nullptr;
            }
            if (!row) {
                row = getFromPool(url);
                if (!row) break;
                addChildAt(row, i);
            }
            if (render) tryOrLog("list row", [&] { render(i, row); });
        }
    }
    arrangeRows();
    restoreSelection();
    updateEmptyHint();
}

void List::refreshVirtualList() {
    if (!m_virtual) return setNumItems(numItems());
    m_positionsOutdated = m_rowsOutdated = true;
    renderVisible();
}

int List::childIndexToItemIndex(int child) const {
    return itemIndexOf(childAt(child));
}

int List::itemIndexToChildIndex(int item) const {
    if (!m_virtual) return item;
    const int row = item - m_firstRow;
    return row >= 0 && row < static_cast<int>(m_rows.size()) ? childIndex(m_rows[static_cast<size_t>(row)]) : -1;
}

int List::itemIndexOf(const Widget* row) const {
    if (!m_virtual) return childIndex(row);
    const auto found = std::ranges::find(m_rows, row);
    return !row || found == m_rows.end() ? -1 : m_firstRow + static_cast<int>(found - m_rows.begin());
}

// ---- Positions

// Places the cells one after another: in a column, in a row, or in a grid line by line.
void List::positionCells() {
    Vec2 next;
    float lineHeight = 0, fullWidth = 0, fullHeight = 0;
    int countInLine = 0;
    for (Cell& cell : m_cells) {
        Rect& area = cell.area;
        const bool isFull = m_columns > 0 ? countInLine >= m_columns : next.x + area.width > width() + 0.5f;
        if (countInLine > 0 && (m_layout == Arrangement::Column || (m_layout == Arrangement::Grid && isFull))) {
            next = {0, next.y + lineHeight + m_lineGap};
            lineHeight = 0;
            countInLine = 0;
        }
        area.x = next.x;
        area.y = next.y;
        next.x += area.width + m_columnGap;
        lineHeight = std::max(lineHeight, area.height);
        ++countInLine;
        fullWidth = std::max(fullWidth, area.x + area.width);
        fullHeight = std::max(fullHeight, area.y + area.height);
    }
    // Align each line of a grid by itself, because the last one may be shorter.
    for (size_t i = 0, end = 0; m_layout == Arrangement::Grid && i < m_cells.size();) {
        while (end < m_cells.size() && m_cells[end].area.y == m_cells[i].area.y) ++end;
        const Rect last = m_cells[end - 1].area;
        for (; i < end; ++i) m_cells[i].area.x += (fullWidth - last.x - last.width) * m_alignment.x;
    }
    for (Cell& cell : m_cells) {
        cell.area.x += std::max(0.f, width() - fullWidth) * m_alignment.x;
        cell.area.y += std::max(0.f, height() - fullHeight) * m_alignment.y;
    }
    if (m_scrollPane) m_scrollPane->setContentSize(fullWidth, fullHeight);
}

// Applies `fit-items`: a row gets the list's width, or its height if the rows are side by side.
void List::fitRow(Widget* row) const {
    if (m_fitItems && m_layout == Arrangement::Column) row->setWidth(width());
    if (m_fitItems && m_layout == Arrangement::Row) row->setHeight(height());
}

void List::arrangeRows() {
    if (m_virtual || m_isUpdating || isDestroyed()) return;
    const UpdateScope scope(m_isUpdating);
    m_cells.resize(m_children.size());
    for (size_t i = 0; i < m_cells.size(); ++i) {
        Widget* row = m_children[i];
        fitRow(row);
        m_cells[i].area.width = row->width();
        m_cells[i].area.height = row->height();
    }
    positionCells();
    for (size_t i = 0; i < m_cells.size() && i < m_children.size(); ++i) {
        Widget* row = m_children[i];
        const Rect& place = m_cells[i].area;
        const Vec2 pivot =
            row->anchored() ? Vec2{row->pivot().x * row->width(), row->pivot().y * row->height()} : Vec2{};
        row->setPosition(place.x + pivot.x, place.y + pivot.y);
    }
    listenForTaps();
    // A listener of onScroll may have added or removed rows.
    if (m_cells.size() != m_children.size()) requestLayout();
}

// Estimates the sizes of rows that don't exist yet. Takes the size of the first rendered row with the same component,
// or else the size in the component's layout.
void List::estimateSizes() {
    const auto sizeOf = [this](const std::string& url) {
        const auto known = m_estimatedSizes.find(url);
        if (known != m_estimatedSizes.end()) return known->second;
        const PackageComponent* item = Package::componentByUrl(url);
        return item ? item->layout()->pair("size") : Vec2{100, 100};
    };
    Vec2 size = sizeOf(defaultItem);
    for (size_t i = 0; i < m_cells.size(); ++i) {
        Cell& cell = m_cells[i];
        if (!cell.measured) {
            if (itemProvider) size = sizeOf(addressOfItem(static_cast<int>(i)));
            cell.area.width = size.x;
            cell.area.height = size.y;
        }
        if (m_fitItems && m_layout == Arrangement::Column) cell.area.width = width();
        if (m_fitItems && m_layout == Arrangement::Row) cell.area.height = height();
    }
}

// Returns the index of the first cell in view and the index after the last one. A binary search keeps this fast in long
// lists.
std::pair<int, int> List::cellsInView() const {
    const Vec2 position = m_scrollPane ? m_scrollPane->position() : Vec2{};
    const bool isRow = m_layout == Arrangement::Row;
    const auto start = [isRow](const Cell& cell) { return isRow ? cell.area.x : cell.area.y; };
    const auto size = [isRow](const Cell& cell) { return isRow ? cell.area.width : cell.area.height; };
    const float from = isRow ? position.x : position.y, to = from + (isRow ? width() : height());
    auto first = std::ranges::upper_bound(m_cells, from, {}, start);
    // All cells in a line of a grid begin at the same height. Continue with the first of them.
    if (first != m_cells.begin())
        first = std::ranges::lower_bound(m_cells.begin(), first, start(*std::prev(first)), {}, start);
    const auto last = std::ranges::lower_bound(first, m_cells.end(), to, {}, start);
    while (first != last && start(*first) + size(*first) <= from) ++first;
    return {static_cast<int>(first - m_cells.begin()), static_cast<int>(last - m_cells.begin())};
}

void List::renderVisible() {
    // If itemRenderer calls this function during an update, this flag makes that update repeat its loop.
    m_viewOutdated = true;
    if (m_isUpdating || isDestroyed()) return;
    const UpdateScope scope(m_isUpdating);
    const Renderer render = itemRenderer;  // a copy, as the renderer may replace it
    // Find the first row in view. It stays in its place on the screen when the sizes of rows above it change.
    const auto positionOf = [this](int item) {
        const Rect& cell = m_cells[static_cast<size_t>(item)].area;
        return Vec2{cell.x, cell.y};
    };
    const Vec2 position = m_scrollPane ? m_scrollPane->position() : Vec2{};
    const Rect shown{position.x, position.y, width(), height()};
    const int endOfRows = std::min(m_firstRow + static_cast<int>(m_rows.size()), numItems());
    int anchor = m_firstRow;
    while (anchor < endOfRows && !shown.contains(positionOf(anchor))) ++anchor;
    // Repeat this if a row turns out to have another size than estimated, because that moves the rows behind it.
    for (int round = 0; round < 4 && m_viewOutdated; ++round) {
        if (std::exchange(m_positionsOutdated, false)) {
            const bool hasAnchor = m_scrollPane && anchor < std::min(endOfRows, numItems());
            const Vec2 was = hasAnchor ? positionOf(anchor) : Vec2{},
                       at = hasAnchor ? m_scrollPane->position() : Vec2{};
            estimateSizes();
            positionCells();
            if (hasAnchor && !(positionOf(anchor) == was)) m_scrollPane->correctPosition(at + positionOf(anchor) - was);
        }
        m_viewOutdated = false;
        const bool renderAll = std::exchange(m_rowsOutdated, false);
        const auto [first, last] = cellsInView();

        // Keep each row with its item if possible, so that its animations and effects continue.
        const std::vector<Widget*> before = std::move(m_rows);
        m_rows.assign(static_cast<size_t>(last - first), nullptr);
        for (size_t i = 0; i < before.size(); ++i) {
            const int item = m_firstRow + static_cast<int>(i);
            Widget* row = before[i];
            if (!row) continue;
            if (item >= first && item < last &&
                !(renderAll && itemProvider && addressOfRow(row) != fullAddress(addressOfItem(item))))
                m_rows[static_cast<size_t>(item - first)] = row;
            else
                returnToPool(row);
        }
        m_firstRow = first;

        int depth = 0;
        for (int item = first; item < last; ++item) {
            const size_t i = static_cast<size_t>(item - first);
            Widget* row = m_rows[i];
            const bool isNew = !row;
            if (isNew) {
                const std::string url = addressOfItem(item);
                row = getFromPool(url);
                if (!row) continue;
                addChildAt(row, depth);
                m_rows[i] = row;
            }
            fitRow(row);
            if ((isNew || renderAll) && render) tryOrLog("list row", [&] { render(item, row); });
            if (isDestroyed()) return;
            fitRow(row);
            // The renderer may have changed the number of rows or removed this one.
            if (item >= numItems()) break;
            if (m_rows[i] != row) continue;
            ++depth;
            Cell& cell = m_cells[static_cast<size_t>(item)];
            cell.measured = true;
            const Vec2 size{row->width(), row->height()};
            if (size == Vec2{cell.area.width, cell.area.height}) continue;
            cell.area.width = size.x;
            cell.area.height = size.y;
            m_estimatedSizes.try_emplace(itemProvider ? addressOfItem(item) : defaultItem, size);
            m_positionsOutdated = m_viewOutdated = true;
        }
        for (size_t i = 0; i < m_rows.size() && m_firstRow + static_cast<int>(i) < numItems(); ++i) {
            const Rect& cell = m_cells[static_cast<size_t>(m_firstRow) + i].area;
            if (m_rows[i]) m_rows[i]->setPosition(cell.x, cell.y);
        }
    }
    listenForTaps();
    restoreSelection();
}

void List::ensureBounds() {
    if (m_virtual)
        renderVisible();
    else
        arrangeRows();
}

// Passes the change to the rows, because their buttons may be linked to the controller.
void List::controllerChanged(Controller* controller) {
    Component::controllerChanged(controller);
    const std::vector<Widget*> rows = m_children;
    for (Widget* row : rows) row->controllerChanged(controller);
}

void List::sizeChanged() {
    m_positionsOutdated = true;
    requestLayout();
}

void List::childrenChanged() {
    // Forget the rows that the caller has removed.
    for (Widget*& row : m_rows)
        if (row && childIndex(row) < 0) row = nullptr;
    if (m_isUpdating) return;
    listenForTaps();
    requestLayout();
}

void List::childBoundsChanged(Widget* child) {
    if (!m_isUpdating) requestLayout();
}

void List::setLineGap(float gap) {
    m_lineGap = gap;
    m_positionsOutdated = true;
    requestLayout();
}

void List::scrollToView(int index, bool animated, bool first) {
    ensureBounds();
    if (!m_scrollPane || index < 0 || index >= static_cast<int>(m_cells.size())) return;
    if (animated)
        return m_scrollPane->scrollSmoothly([this, index, first] {
            return index < static_cast<int>(m_cells.size())
                       ? m_scrollPane->positionToShow(m_cells[static_cast<size_t>(index)].area, first)
                       : m_scrollPane->position();
        });
    // Repeat this if rows that come into view have another size than estimated.
    for (int round = 0; round < 4; ++round) {
        const Rect place = m_cells[static_cast<size_t>(index)].area;
        m_scrollPane->scrollToView(place, false, first);
        if (index >= static_cast<int>(m_cells.size())) return;
        const Rect now = m_cells[static_cast<size_t>(index)].area;
        if (now.x == place.x && now.y == place.y && now.height == place.height) return;
    }
}

void List::resizeToFit(int count, float minimum) {
    // Do this twice, because rows that come into view may have another size than estimated.
    for (int round = 0; round < 2; ++round) {
        ensureBounds();
        Vec2 least, most;
        for (int i = 0; i < std::min(count, static_cast<int>(m_cells.size())); ++i) {
            const Rect& place = m_cells[static_cast<size_t>(i)].area;
            least = i == 0 ? Vec2{place.x, place.y} : Vec2{std::min(least.x, place.x), std::min(least.y, place.y)};
            most = {std::max(most.x, place.x + place.width), std::max(most.y, place.y + place.height)};
        }
        if (m_layout == Arrangement::Row)
            setWidth(std::max(minimum, most.x - least.x));
        else
            setHeight(std::max(minimum, most.y - least.y));
    }
    ensureBounds();
}

// ---- Taps and selection

// Adds the list's listener again to rows whose renderer has replaced all listeners by onClick.set().
void List::listenForTaps() {
    for (Widget* row : m_children) row->onClick.addOnce({this, &List::handleRowTap});
}

void List::handleRowTap(TouchEvent& event) {
    Widget* row = event.sender;
    const int index = itemIndexOf(row);
    if (index < 0) return;
    if (m_isSelectable) setSelectedIndex(index);
    // A tap on a part of the row that has a listener, such as a button, doesn't count as a tap on the row.
    for (Widget* one = event.target; one && one != row; one = one->parent()) {
        // A nested list always adds one click listener to its rows. Don't count it if that list does nothing on a tap.
        const auto* inner = dynamic_cast<const List*>(one->parent());
        const bool usesTaps = !inner || inner->m_tapped || inner->m_isSelectable;
        if (one->onClick.size() > (usesTaps ? 0U : 1U)) return;
    }
    const std::function<void(int)> tapped = m_tapped;  // a copy, as the call may replace it
    if (tapped) tapped(index);
}

void List::setSelectedIndex(int index) {
    m_selected = index >= 0 && index < numItems() ? index : -1;
    for (Widget* row : m_children)
        if (auto* button = dynamic_cast<Button*>(row)) button->setSelected(itemIndexOf(row) == m_selected);
}

// Selects the row again, because reused rows may still look selected.
void List::restoreSelection() {
    if (m_isSelectable) setSelectedIndex(m_selected);
}

}  // namespace engine::ui
