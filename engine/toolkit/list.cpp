#include "engine/toolkit/list.h"

#include <algorithm>
#include <cmath>

#include "engine/base/log.h"
#include "engine/toolkit/button.h"
#include "engine/toolkit/layout.h"
#include "engine/toolkit/package.h"
#include "engine/toolkit/scroll_pane.h"

namespace engine::ui {

List::List() {
    name = "list";
}

void List::onDestroy() {
    for (const auto& [address, rows] : m_pool)
        for (Widget* row : rows) row->destroy();
    m_pool.clear();
    Component::onDestroy();
}

void List::setup(const LayoutElement& element) {
    if (const std::string item = element.text("item"); !item.empty()) defaultItem = "ui://" + item;
    m_layout = element.text("layout", "column");
    m_columns = static_cast<int>(element.number("columns"));
    m_lines = static_cast<int>(element.number("lines"));
    const std::vector<float> gaps = element.numbers("gap");
    if (!gaps.empty()) m_lineGap = m_columnGap = gaps[0];
    if (gaps.size() > 1) m_columnGap = gaps[1];
    m_align = element.text("align");
    m_valign = element.text("valign");
    m_select = element.text("select", "none");
    m_fitItems = element.yes("fit-items");
    if (const std::vector<float> margin = element.numbers("margin"); margin.size() == 4)
        m_margin = {margin[0], margin[1], margin[2], margin[3]};
    const bool across = m_layout == "row" || m_layout == "pages";
    const std::string scroll = element.text("scroll", across ? "horizontal" : "vertical");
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
    arrange();
}

// ---- Rows and their pool

static const std::string& addressOfRow(const Widget* row) {
    static const std::string none;
    const auto* component = dynamic_cast<const Component*>(row);
    if (!component || !component->item()) return none;
    thread_local std::string address;
    address = component->item()->url();
    return address;
}

// One kind, however its address is written.
static std::string kindOf(std::string_view url) {
    const PackageItem* item = Package::itemByUrl(url);
    return item ? item->url() : std::string(url);
}

Widget* List::getFromPool(std::string_view url) {
    if (url.empty()) url = defaultItem;
    if (url.empty()) return nullptr;
    std::vector<Widget*>& rows = m_pool[kindOf(url)];
    if (rows.empty()) return Package::createObjectFromUrl(url);
    Widget* row = rows.back();
    rows.pop_back();
    row->setVisible(true);
    row->setScale(1, 1);
    row->setAlpha(1);
    return row;
}

void List::returnToPool(Widget* row) {
    if (!row || row->isDestroyed()) return;
    row->removeFromParent();
    row->onClick.remove({this, &List::rowTapped});
    m_pool[addressOfRow(row)].push_back(row);
}

Widget* List::addItemFromPool(std::string_view url) {
    Widget* row = getFromPool(url);
    return row ? addChild(row) : nullptr;
}

void List::removeChildToPool(Widget* row) {
    if (row && row->parent() == this) returnToPool(row);
}

void List::removeChildToPoolAt(int index) {
    removeChildToPool(childAt(index));
}

void List::removeChildrenToPool() {
    while (numChildren() > 0) removeChildToPoolAt(numChildren() - 1);
}

std::string List::addressOf(int index) const {
    const std::string url = itemProvider ? itemProvider(index) : std::string();
    return url.empty() ? defaultItem : url;
}

// ---- Counts

int List::numItems() const {
    return m_virtual ? static_cast<int>(m_cells.size()) : numChildren();
}

void List::setVirtual() {
    if (m_virtual) return;
    m_virtual = true;
    removeChildrenToPool();
}

void List::setNumItems(int count) {
    count = std::max(count, 0);
    if (m_selected >= count) m_selected = -1;
    if (m_virtual) {
        for (size_t i = static_cast<size_t>(count); i < m_cells.size(); ++i) returnToPool(m_cells[i].row);
        m_cells.resize(static_cast<size_t>(count));
        for (Cell& cell : m_cells) cell.measured = false;
        refreshVirtualList();
        return;
    }
    while (numChildren() > count) removeChildToPoolAt(numChildren() - 1);
    for (int i = 0; i < count; ++i) {
        Widget* row = childAt(i);
        const std::string url = addressOf(i);
        if (row && itemProvider && addressOfRow(row) != kindOf(url)) {
            returnToPool(row);
            row = nullptr;
        }
        if (!row) {
            row = getFromPool(url);
            if (!row) return;
            addChildAt(row, i);
        }
        if (itemRenderer) guarded("list row", [&] { itemRenderer(i, row); });
    }
    arrange();
    showSelection();
}

void List::refreshVirtualList() {
    if (!m_virtual) return;
    for (Cell& cell : m_cells) {
        returnToPool(cell.row);
        cell.row = nullptr;
    }
    placeCells();
    renderVisible();
}

int List::childIndexToItemIndex(int child) const {
    return m_virtual ? itemOf(childAt(child)) : child;
}

int List::itemIndexToChildIndex(int item) const {
    if (!m_virtual) return item;
    return item >= 0 && item < numItems() ? childIndex(m_cells[static_cast<size_t>(item)].row) : -1;
}

int List::itemOf(const Widget* row) const {
    if (!m_virtual) return childIndex(row);
    for (size_t i = 0; row && i < m_cells.size(); ++i)
        if (m_cells[i].row == row) return static_cast<int>(i);
    return -1;
}

// ---- Places

// Sets places one after another: a column, a row, a grid filled line by line, or pages of lines and columns.
namespace {
class Places {
  public:
    Places(const std::string& layout, int columns, int lines, Vec2 gap, Vec2 view)
        : m_layout(layout), m_columns(columns), m_lines(lines), m_gap(gap), m_view(view) {}

    Rect next(float width, float height) {
        if (m_layout == "pages") return nextOnPage(width, height);
        const bool row = m_layout == "row";
        const bool grid = m_layout == "grid" || (!row && m_columns > 1);
        const bool full = m_columns > 0 ? m_inLine >= m_columns : m_at.x + width > m_view.x + 0.5f;
        if (m_inLine > 0 && ((grid && full) || (!row && !grid))) {
            m_at = {0, m_at.y + m_lineHeight + m_gap.y};
            m_inLine = 0;
            m_lineHeight = 0;
        }
        const Rect place{m_at.x, m_at.y, width, height};
        m_at.x += width + m_gap.x;
        m_lineHeight = std::max(m_lineHeight, height);
        ++m_inLine;
        return place;
    }

  private:
    Rect nextOnPage(float width, float height) {
        const int columns =
            std::max(1, m_columns > 0 ? m_columns : static_cast<int>((m_view.x + m_gap.x) / (width + m_gap.x)));
        const int lines =
            std::max(1, m_lines > 0 ? m_lines : static_cast<int>((m_view.y + m_gap.y) / (height + m_gap.y)));
        const int onPage = m_count % (columns * lines), page = m_count / (columns * lines);
        ++m_count;
        return {static_cast<float>(page) * m_view.x + static_cast<float>(onPage % columns) * (width + m_gap.x),
                static_cast<float>(onPage / columns) * (height + m_gap.y), width, height};
    }

    const std::string& m_layout;
    int m_columns, m_lines, m_inLine = 0, m_count = 0;
    Vec2 m_gap, m_view, m_at;
    float m_lineHeight = 0;
};

float spare(const std::string& align, float room) {
    if (room <= 0 || align.empty()) return 0;
    return align == "center" || align == "middle" ? room / 2 : align == "right" || align == "bottom" ? room : 0;
}
}  // namespace

void List::arrange() {
    if (m_virtual || m_busy) return;
    m_busy = true;
    const Rect view = viewArea();
    Places places(m_layout, m_columns, m_lines, {m_columnGap, m_lineGap}, {view.width, view.height});
    std::vector<Rect> cells;
    float width = 0, height = 0;
    for (Widget* row : m_children) {
        if (m_fitItems && m_layout == "column" && m_columns < 2) row->setWidth(view.width);
        if (m_fitItems && m_layout == "row") row->setHeight(view.height);
        const Rect cell = places.next(row->width(), row->height());
        width = std::max(width, cell.x + cell.width);
        height = std::max(height, cell.y + cell.height);
        cells.push_back(cell);
    }
    const float x = spare(m_align, view.width - width), y = spare(m_valign, view.height - height);
    for (size_t i = 0; i < cells.size() && i < m_children.size(); ++i) {
        Widget* row = m_children[i];
        const Vec2 pivot = row->anchored() ? Vec2{row->pivot().x * row->width(), row->pivot().y * row->height()} : Vec2{};
        row->setPosition(cells[i].x + x + pivot.x, cells[i].y + y + pivot.y);
    }
    if (m_scrollPane) m_scrollPane->setContentSize(width, height);
    m_busy = false;
}

// Rows that don't exist yet count with the size of their kind's layout.
void List::placeCells() {
    const Rect view = viewArea();
    Places places(m_layout, m_columns, m_lines, {m_columnGap, m_lineGap}, {view.width, view.height});
    float width = 0, height = 0;
    std::unordered_map<std::string, Vec2> sizes;
    for (size_t i = 0; i < m_cells.size(); ++i) {
        Cell& cell = m_cells[i];
        if (!cell.measured) {
            const std::string url = addressOf(static_cast<int>(i));
            auto known = sizes.find(url);
            if (known == sizes.end()) {
                const PackageItem* item = Package::itemByUrl(url);
                known = sizes.emplace(url, item ? item->layout()->pair("size") : Vec2{100, 100}).first;
            }
            cell.place.width = m_fitItems && m_layout == "column" ? view.width : known->second.x;
            cell.place.height = m_fitItems && m_layout == "row" ? view.height : known->second.y;
        }
        cell.place = places.next(cell.place.width, cell.place.height);
        width = std::max(width, cell.place.x + cell.place.width);
        height = std::max(height, cell.place.y + cell.place.height);
    }
    if (m_scrollPane) m_scrollPane->setContentSize(width, height);
}

void List::renderVisible() {
    if (m_busy) return;
    m_busy = true;
    const Rect view = viewArea();
    // A row that turns out larger or smaller than its layout moves the ones behind it.
    for (int round = 0; round < 4; ++round) {
        const Vec2 offset = m_scrollPane ? m_scrollPane->offset() : Vec2{};
        bool moved = false;
        for (size_t i = 0; i < m_cells.size(); ++i) {
            const Rect place = m_cells[i].place;
            const bool inView = place.x + offset.x < view.width && place.x + place.width + offset.x > 0 &&
                                place.y + offset.y < view.height && place.y + place.height + offset.y > 0;
            Widget* row = m_cells[i].row;
            if (!inView) {
                returnToPool(row);
                m_cells[i].row = nullptr;
                continue;
            }
            if (!row) {
                row = getFromPool(addressOf(static_cast<int>(i)));
                if (!row) continue;
                int index = 0;
                for (size_t before = 0; before < i; ++before) index += m_cells[before].row != nullptr;
                m_cells[i].row = row;
                addChildAt(row, index);
                if (m_fitItems && m_layout == "column") row->setWidth(place.width);
                if (m_fitItems && m_layout == "row") row->setHeight(place.height);
                if (itemRenderer) guarded("list row", [&] { itemRenderer(static_cast<int>(i), row); });
                // The renderer may have changed the count.
                if (i >= m_cells.size() || m_cells[i].row != row) break;
            }
            if (row->width() != place.width || row->height() != place.height) moved = true;
            m_cells[i].place.width = row->width();
            m_cells[i].place.height = row->height();
            m_cells[i].measured = true;
            row->setPosition(place.x, place.y);
        }
        if (!moved) break;
        placeCells();
    }
    m_busy = false;
    showSelection();
}

void List::ensureBounds() {
    if (m_virtual) {
        placeCells();
        renderVisible();
    } else {
        arrange();
    }
}

// Rows that stand in the layout may be linked with its controllers.
void List::controllerChanged(Controller* controller) {
    Component::controllerChanged(controller);
    const std::vector<Widget*> rows = m_children;
    for (Widget* row : rows) row->controllerChanged(controller);
}

void List::sizeChanged() {
    layoutLater();
}

void List::childrenChanged() {
    for (Widget* row : m_children) row->onClick.addOnce({this, &List::rowTapped});
    if (!m_busy) layoutLater();
}

void List::childBoundsChanged(Widget* child) {
    if (!m_busy) layoutLater();
}

void List::setLineGap(float gap) {
    m_lineGap = gap;
    layoutLater();
}

void List::setColumnGap(float gap) {
    m_columnGap = gap;
    layoutLater();
}

void List::scrollToView(int index, bool animated, bool first) {
    if (!m_scrollPane || index < 0 || index >= numItems()) return;
    ensureBounds();
    if (m_virtual)
        m_scrollPane->scrollToView(m_cells[static_cast<size_t>(index)].place, animated, first);
    else
        m_scrollPane->scrollToView(childAt(index), animated, first);
}

void List::resizeToFit(int count, float minimum) {
    ensureBounds();
    float width = 0, height = 0;
    for (int i = 0; i < std::min(count, numItems()); ++i) {
        const Widget* row = m_virtual ? nullptr : childAt(i);
        const Rect place = row ? Rect{row->x(), row->y(), row->width(), row->height()}
                               : m_cells[static_cast<size_t>(i)].place;
        width = std::max(width, place.x + place.width);
        height = std::max(height, place.y + place.height);
    }
    if (m_layout == "row")
        setWidth(std::max(minimum, width + m_margin.x + m_margin.width));
    else
        setHeight(std::max(minimum, height + m_margin.y + m_margin.height));
    ensureBounds();
}

// ---- Choice

void List::rowTapped(TouchEvent& event) {
    Widget* row = event.sender;
    const int index = itemOf(row);
    if (index < 0) return;
    if (m_select == "single") setSelectedIndex(index);
    onClickItem.raise(row);
}

void List::setSelectedIndex(int index) {
    m_selected = index >= 0 && index < numItems() ? index : -1;
    for (Widget* row : m_children)
        if (auto* button = dynamic_cast<Button*>(row)) button->setSelected(itemOf(row) == m_selected);
}

// Reused rows bring their old state along.
void List::showSelection() {
    if (m_select == "single") setSelectedIndex(m_selected);
}

}  // namespace engine::ui
