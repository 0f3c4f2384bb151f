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

// While a list builds rows, what they do to its children and sizes starts no other round.
class Busy {
  public:
    explicit Busy(bool& flag) : m_flag(flag), m_before(std::exchange(flag, true)) {}
    ~Busy() { m_flag = m_before; }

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
    m_layout = layout == "row"     ? Lines::Row
               : layout == "grid"  ? Lines::Grid
               : layout == "pages" ? Lines::Pages
                                   : Lines::Column;
    m_columns = static_cast<int>(element.number("columns"));
    m_lines = static_cast<int>(element.number("lines"));
    const std::vector<float> gaps = element.numbers("gap");
    if (!gaps.empty()) m_lineGap = m_columnGap = gaps[0];
    if (gaps.size() > 1) m_columnGap = gaps[1];
    m_align = element.text("align");
    m_valign = element.text("valign");
    m_selects = element.text("select") == "single";
    m_hint = element.text("empty");
    m_fitItems = element.yes("fit-items");
    if (const std::vector<float> margin = element.numbers("margin"); margin.size() == 4)
        m_margin = {margin[0], margin[1], margin[2], margin[3]};
    const bool across = m_layout == Lines::Row || m_layout == Lines::Pages;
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

static std::string addressOfRow(const Widget* row) {
    const auto* component = dynamic_cast<const Component*>(row);
    return component && component->item() ? component->item()->url() : std::string();
}

// One kind, however its address is written.
static std::string kindOf(std::string_view url) {
    const PackageItem* item = Package::itemByUrl(url);
    return item ? item->url() : std::string(url);
}

Widget* List::getFromPool(std::string_view url) {
    if (url.empty()) url = defaultItem;
    if (url.empty()) return nullptr;
    std::vector<Ref<Widget>>& rows = m_pool[kindOf(url)];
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
    // One that was returned before doesn't come out twice.
    const auto same = [row](const Ref<Widget>& one) { return one.get() == row; };
    if (!row->parent() && std::ranges::any_of(rows, same)) return;
    row->removeFromParent();
    row->onClick.remove({this, &List::rowTapped});
    rows.emplace_back(row);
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

void List::showRows(int count, Renderer render, std::function<void(int index)> tapped) {
    itemRenderer = std::move(render);
    m_tapped = std::move(tapped);
    constexpr int mostThatAllExist = 50;
    if (count > mostThatAllExist && m_scrollPane) setVirtual();
    setNumItems(count);
}

void List::showHint() {
    if (Widget* hint = m_hint.empty() || !parent() ? nullptr : parent()->child(m_hint))
        hint->setVisible(numItems() == 0);
}

int List::numItems() const {
    return m_virtual ? static_cast<int>(m_cells.size()) : numChildren();
}

// Rows of the layout stay until there is a count.
void List::setVirtual() {
    if (m_virtual) return;
    m_virtual = true;
    m_cells.clear();
}

void List::setNumItems(int count) {
    // No reader would see the end of a longer one, and the game would stand still while it is made.
    const int most = m_virtual ? 1000000 : 10000;
    if (count > most) throw std::length_error("a list of " + std::to_string(count) + " rows is too long");
    count = std::max(count, 0);
    if (m_selected >= count) m_selected = -1;
    if (m_virtual) {
        if (m_rows.empty()) removeChildrenToPool();
        m_cells.resize(static_cast<size_t>(count));
        refreshVirtualList();
        return showHint();
    }
    // They take a fifth of a second and more.
    constexpr int mostAtOnce = 300;
    if (count > mostAtOnce && numChildren() <= mostAtOnce)
        Log::warning(format("the list {0} makes {1} rows at once: call setVirtual()", name, count));
    {
        const Busy busy(m_busy);
        const Renderer render = itemRenderer;  // which may show something else
        while (numChildren() > count) removeChildToPoolAt(numChildren() - 1);
        for (int i = 0; i < count && !isDestroyed(); ++i) {
            Widget* row = childAt(i);
            const std::string url = addressOf(i);
            if (row && itemProvider && addressOfRow(row) != kindOf(url)) {
                returnToPool(row);
                row = nullptr;
            }
            if (!row) {
                row = getFromPool(url);
                if (!row) break;
                addChildAt(row, i);
            }
            if (render) guarded("list row", [&] { render(i, row); });
        }
    }
    arrange();
    showSelection();
    showHint();
}

void List::refreshVirtualList() {
    if (!m_virtual) return setNumItems(numItems());
    m_placesOld = m_rowsOld = true;
    renderVisible();
}

int List::childIndexToItemIndex(int child) const {
    return itemOf(childAt(child));
}

int List::itemIndexToChildIndex(int item) const {
    if (!m_virtual) return item;
    const int row = item - m_firstRow;
    return row >= 0 && row < static_cast<int>(m_rows.size()) ? childIndex(m_rows[static_cast<size_t>(row)]) : -1;
}

int List::itemOf(const Widget* row) const {
    if (!m_virtual) return childIndex(row);
    const auto found = std::ranges::find(m_rows, row);
    return !row || found == m_rows.end() ? -1 : m_firstRow + static_cast<int>(found - m_rows.begin());
}

// ---- Places

// Sets places one after another: a column, a row, a grid filled line by line, or pages of lines and columns.
namespace {
using Lines = List::Lines;

class Places {
  public:
    Places(Lines layout, int columns, int lines, Vec2 gap, Vec2 view)
        : m_layout(layout), m_columns(columns), m_lines(lines), m_gap(gap), m_view(view) {}

    Rect next(float width, float height) {
        if (m_layout == Lines::Pages) return nextOnPage(width, height);
        const bool row = m_layout == Lines::Row;
        const bool grid = m_layout == Lines::Grid || (!row && m_columns > 1);
        const bool full = m_columns > 0 ? m_inLine >= m_columns : m_at.x + width > m_view.x + 0.5f;
        if (m_inLine > 0 && ((grid && full) || (!row && !grid))) {
            m_at = {0, m_at.y + m_lineHeight + m_gap.y};
            m_inLine = 0;
            m_lineHeight = 0;
        }
        const Rect place{m_at.x, m_at.y, width, height};
        m_lineStart = row ? m_at.x : m_at.y;
        m_at.x += width + m_gap.x;
        m_lineHeight = std::max(m_lineHeight, height);
        ++m_inLine;
        return place;
    }

    // Where the line or page of the last place begins, along the way that the list scrolls.
    float lineStart() const { return m_lineStart; }

  private:
    Rect nextOnPage(float width, float height) {
        const int columns =
            std::max(1, m_columns > 0 ? m_columns : static_cast<int>((m_view.x + m_gap.x) / (width + m_gap.x)));
        const int lines =
            std::max(1, m_lines > 0 ? m_lines : static_cast<int>((m_view.y + m_gap.y) / (height + m_gap.y)));
        const int onPage = m_count % (columns * lines), page = m_count / (columns * lines);
        ++m_count;
        m_lineStart = static_cast<float>(page) * m_view.x;
        return {m_lineStart + static_cast<float>(onPage % columns) * (width + m_gap.x),
                static_cast<float>(onPage / columns) * (height + m_gap.y), width, height};
    }

    Lines m_layout;
    int m_columns, m_lines, m_inLine = 0, m_count = 0;
    Vec2 m_gap, m_view, m_at;
    float m_lineHeight = 0, m_lineStart = 0;
};

float spare(const std::string& align, float room) {
    if (room <= 0 || align.empty()) return 0;
    return align == "center" || align == "middle" ? room / 2 : align == "right" || align == "bottom" ? room : 0;
}
}  // namespace

// Gives every cell its place, by the sizes that they have.
void List::placeCells() {
    const Rect view = viewArea();
    Places places(m_layout, m_columns, m_lines, {m_columnGap, m_lineGap}, {view.width, view.height});
    float width = 0, height = 0;
    for (Cell& cell : m_cells) {
        cell.place = places.next(cell.place.width, cell.place.height);
        cell.lineStart = places.lineStart();
        width = std::max(width, cell.place.x + cell.place.width);
        height = std::max(height, cell.place.y + cell.place.height);
    }
    // The last line of a grid may be shorter.
    for (size_t i = 0, end = 0; m_layout == Lines::Grid && i < m_cells.size();) {
        while (end < m_cells.size() && m_cells[end].place.y == m_cells[i].place.y) ++end;
        const Rect last = m_cells[end - 1].place;
        for (; i < end; ++i) m_cells[i].place.x += spare(m_align, width - last.x - last.width);
    }
    const Vec2 shift{spare(m_align, view.width - width), spare(m_valign, view.height - height)};
    if (shift.x > 0 || shift.y > 0) {
        for (Cell& cell : m_cells) {
            cell.place.x += shift.x;
            cell.place.y += shift.y;
            cell.lineStart += m_layout == Lines::Row || m_layout == Lines::Pages ? shift.x : shift.y;
        }
    }
    if (m_scrollPane) m_scrollPane->setContentSize(width, height);
}

void List::arrange() {
    if (m_virtual || m_busy || isDestroyed()) return;
    const Busy busy(m_busy);
    const Rect view = viewArea();
    m_cells.resize(m_children.size());
    for (size_t i = 0; i < m_cells.size(); ++i) {
        Widget* row = m_children[i];
        if (m_fitItems && m_layout == Lines::Column && m_columns < 2) row->setWidth(view.width);
        if (m_fitItems && m_layout == Lines::Row) row->setHeight(view.height);
        m_cells[i].place.width = row->width();
        m_cells[i].place.height = row->height();
    }
    placeCells();
    for (size_t i = 0; i < m_cells.size() && i < m_children.size(); ++i) {
        Widget* row = m_children[i];
        const Rect& place = m_cells[i].place;
        const Vec2 pivot =
            row->anchored() ? Vec2{row->pivot().x * row->width(), row->pivot().y * row->height()} : Vec2{};
        row->setPosition(place.x + pivot.x, place.y + pivot.y);
    }
    hearTaps();
    // A listener to scrolling may have changed the rows.
    if (m_cells.size() != m_children.size()) layoutLater();
}

// Rows that never existed count with the size of the first of their kind, before that with their layout's.
void List::sizeCells() {
    const Rect view = viewArea();
    const auto sizeOf = [this](const std::string& url) {
        const auto known = m_sizes.find(url);
        if (known != m_sizes.end()) return known->second;
        const PackageItem* item = Package::itemByUrl(url);
        return item ? item->layout()->pair("size") : Vec2{100, 100};
    };
    Vec2 size = sizeOf(defaultItem);
    for (size_t i = 0; i < m_cells.size(); ++i) {
        Cell& cell = m_cells[i];
        if (!cell.measured) {
            if (itemProvider) size = sizeOf(addressOf(static_cast<int>(i)));
            cell.place.width = size.x;
            cell.place.height = size.y;
        }
        if (m_fitItems && m_layout == Lines::Column) cell.place.width = view.width;
        if (m_fitItems && m_layout == Lines::Row) cell.place.height = view.height;
    }
}

// The first cell in view and the one after the last. Lines stand in order, so the search doesn't grow with the list.
std::pair<int, int> List::cellsInView() const {
    const Rect view = viewArea();
    const Vec2 offset = m_scrollPane ? m_scrollPane->offset() : Vec2{};
    const bool across = m_layout == Lines::Row || m_layout == Lines::Pages;
    const float from = across ? -offset.x : -offset.y, to = from + (across ? view.width : view.height);
    auto first = std::ranges::upper_bound(m_cells, from, {}, &Cell::lineStart);
    if (first != m_cells.begin())
        first = std::ranges::lower_bound(m_cells.begin(), first, std::prev(first)->lineStart, {}, &Cell::lineStart);
    const auto last = std::ranges::lower_bound(first, m_cells.end(), to, {}, &Cell::lineStart);
    const auto end = [across](const Rect& place) { return across ? place.x + place.width : place.y + place.height; };
    while (first != last && end(first->place) <= from) ++first;
    return {static_cast<int>(first - m_cells.begin()), static_cast<int>(last - m_cells.begin())};
}

void List::renderVisible() {
    // What a renderer asks of its own list is done after it.
    m_viewOld = true;
    if (m_busy || isDestroyed()) return;
    const Busy busy(m_busy);
    const Renderer render = itemRenderer;  // which may show something else
    // What the player looks at stays where it is, whatever turns out larger or smaller above it.
    const auto place = [this](int item) {
        const Rect& cell = m_cells[static_cast<size_t>(item)].place;
        return Vec2{cell.x, cell.y};
    };
    const Vec2 position = m_scrollPane ? m_scrollPane->position() : Vec2{};
    const Rect shown{position.x, position.y, viewArea().width, viewArea().height};
    const int known = std::min(m_firstRow + static_cast<int>(m_rows.size()), numItems());
    int kept = m_firstRow;
    while (kept < known && !shown.contains(place(kept))) ++kept;
    // A row that has another size than expected moves the ones behind it.
    for (int round = 0; round < 4 && m_viewOld; ++round) {
        if (std::exchange(m_placesOld, false)) {
            const bool keeps = m_scrollPane && kept < std::min(known, numItems());
            const Vec2 was = keeps ? place(kept) : Vec2{}, at = keeps ? m_scrollPane->position() : Vec2{};
            sizeCells();
            placeCells();
            if (keeps && !(place(kept) == was)) m_scrollPane->standAt(at + place(kept) - was);
        }
        m_viewOld = false;
        const bool renderAll = std::exchange(m_rowsOld, false);
        const auto [first, last] = cellsInView();

        // Rows stay with their item while they can, so that what moves or glows on them goes on there.
        const std::vector<Widget*> before = std::move(m_rows);
        m_rows.assign(static_cast<size_t>(last - first), nullptr);
        for (size_t i = 0; i < before.size(); ++i) {
            const int item = m_firstRow + static_cast<int>(i);
            Widget* row = before[i];
            if (!row) continue;
            if (item >= first && item < last &&
                !(renderAll && itemProvider && addressOfRow(row) != kindOf(addressOf(item))))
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
                const std::string url = addressOf(item);
                row = getFromPool(url);
                if (!row) continue;
                addChildAt(row, depth);
                m_rows[i] = row;
            }
            const Rect expected = m_cells[static_cast<size_t>(item)].place;
            if (m_fitItems && m_layout == Lines::Column) row->setWidth(expected.width);
            if (m_fitItems && m_layout == Lines::Row) row->setHeight(expected.height);
            if ((isNew || renderAll) && render) guarded("list row", [&] { render(item, row); });
            if (isDestroyed()) return;
            // The renderer may have changed the count or taken the row away.
            if (item >= numItems()) break;
            if (m_rows[i] != row) continue;
            ++depth;
            Cell& cell = m_cells[static_cast<size_t>(item)];
            cell.measured = true;
            const Vec2 size{m_fitItems && m_layout == Lines::Column ? expected.width : row->width(),
                            m_fitItems && m_layout == Lines::Row ? expected.height : row->height()};
            if (size == Vec2{expected.width, expected.height}) continue;
            cell.place.width = size.x;
            cell.place.height = size.y;
            m_sizes.try_emplace(itemProvider ? addressOf(item) : defaultItem, size);
            m_placesOld = m_viewOld = true;
        }
        for (size_t i = 0; i < m_rows.size() && m_firstRow + static_cast<int>(i) < numItems(); ++i) {
            const Rect& cell = m_cells[static_cast<size_t>(m_firstRow) + i].place;
            if (m_rows[i]) m_rows[i]->setPosition(cell.x, cell.y);
        }
    }
    hearTaps();
    showSelection();
}

void List::ensureBounds() {
    if (m_virtual)
        renderVisible();
    else
        arrange();
}

// Rows that stand in the layout may be linked with its controllers.
void List::controllerChanged(Controller* controller) {
    Component::controllerChanged(controller);
    const std::vector<Widget*> rows = m_children;
    for (Widget* row : rows) row->controllerChanged(controller);
}

void List::sizeChanged() {
    m_placesOld = true;
    layoutLater();
}

void List::childrenChanged() {
    // Rows that were taken away by hand are no longer this list's to place.
    for (Widget*& row : m_rows)
        if (row && childIndex(row) < 0) row = nullptr;
    if (m_busy) return;
    hearTaps();
    layoutLater();
}

void List::childBoundsChanged(Widget* child) {
    if (!m_busy) layoutLater();
}

void List::setLineGap(float gap) {
    m_lineGap = gap;
    m_placesOld = true;
    layoutLater();
}

void List::scrollToView(int index, bool animated, bool first) {
    ensureBounds();
    if (!m_scrollPane || index < 0 || index >= static_cast<int>(m_cells.size())) return;
    if (animated)
        return m_scrollPane->glideTo([this, index, first] {
            return index < static_cast<int>(m_cells.size())
                       ? m_scrollPane->positionFor(m_cells[static_cast<size_t>(index)].place, first)
                       : m_scrollPane->position();
        });
    // Rows that come into view on the way may be larger than expected.
    for (int round = 0; round < 4; ++round) {
        const Rect place = m_cells[static_cast<size_t>(index)].place;
        m_scrollPane->scrollToView(place, false, first);
        if (index >= static_cast<int>(m_cells.size())) return;
        const Rect now = m_cells[static_cast<size_t>(index)].place;
        if (now.x == place.x && now.y == place.y && now.height == place.height) return;
    }
}

void List::resizeToFit(int count, float minimum) {
    // Rows that come to exist by it may be larger than expected.
    for (int round = 0; round < 2; ++round) {
        ensureBounds();
        Vec2 least, most;
        for (int i = 0; i < std::min(count, static_cast<int>(m_cells.size())); ++i) {
            const Rect& place = m_cells[static_cast<size_t>(i)].place;
            least = i == 0 ? Vec2{place.x, place.y} : Vec2{std::min(least.x, place.x), std::min(least.y, place.y)};
            most = {std::max(most.x, place.x + place.width), std::max(most.y, place.y + place.height)};
        }
        if (m_layout == Lines::Row)
            setWidth(std::max(minimum, most.x - least.x + m_margin.x + m_margin.width));
        else
            setHeight(std::max(minimum, most.y - least.y + m_margin.y + m_margin.height));
    }
    ensureBounds();
}

// ---- Choice

// A renderer that sets a row's click handler has removed the list's.
void List::hearTaps() {
    for (Widget* row : m_children) row->onClick.addOnce({this, &List::rowTapped});
}

void List::rowTapped(TouchEvent& event) {
    Widget* row = event.sender;
    const int index = itemOf(row);
    if (index < 0) return;
    if (m_selects) setSelectedIndex(index);
    onClickItem.raise(row);
    // What stands in the row and hears taps itself, such as a button, is something else than the row.
    for (Widget* one = event.target; one && one != row; one = one->parent()) {
        // A list within the row hears its own rows, also when nobody asks it.
        const auto* inner = dynamic_cast<const List*>(one->parent());
        const bool isAsked = !inner || inner->m_tapped || inner->m_selects || !inner->onClickItem.empty();
        if (one->onClick.size() > (isAsked ? 0U : 1U)) return;
    }
    const std::function<void(int)> tapped = m_tapped;  // which may show something else
    if (tapped) tapped(index);
}

void List::setSelectedIndex(int index) {
    m_selected = index >= 0 && index < numItems() ? index : -1;
    for (Widget* row : m_children)
        if (auto* button = dynamic_cast<Button*>(row)) button->setSelected(itemOf(row) == m_selected);
}

// Reused rows bring their old state along.
void List::showSelection() {
    if (m_selects) setSelectedIndex(m_selected);
}

}  // namespace engine::ui
