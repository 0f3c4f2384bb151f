#pragma once

#include <cstddef>
#include <functional>
#include <iterator>
#include <memory>
#include <type_traits>
#include <unordered_map>
#include <utility>

#include "engine/toolkit/component.h"

namespace engine::ui {

// Rows of one kind or several, in a column, a row or a grid. Setting the count renders at once and the rows exist when
// the call returns. Rows are reused: their pages, texts and effects stay as left, their visibility, scale and opacity
// are the layout's again. In virtual mode only rows in view exist.
class List : public Component {
  public:
    enum class Lines { Column, Row, Grid, Pages };
    using Renderer = std::function<void(int index, Widget* row)>;

    List();

    // Shows the items, each in a row of its own, and says which one is tapped. Either may ask for the index as well:
    //
    //     list->show<UI_mailItem>(
    //         mails, [](UI_mailItem& row, const OneMail& mail) { row.m_titleTxt->setText(mail.title); },
    //         [](const OneMail& mail) { MailSys::inst().ShowMail(mail.id); });
    //
    // The list keeps the items. Shown again, what the player looks at stays in its place. Of a long list only the rows
    // in view exist. A number in place of the items shows as many rows, and gives each its index.
    template <class Row, class Items, class Render, class Tap = std::nullptr_t>
    void show(Items items, Render render, Tap tapped = nullptr);
    // Rows that a method of the window fills: list->show(mails.size(), this, &MailView::RenderMail).
    template <class Window, class Row>
    void show(size_t count, Window* window, void (Window::*render)(int index, Row& row),
              std::function<void(int index)> tapped = nullptr) {
        const auto renderRow = [=](int index, Widget* row) { (window->*render)(index, dynamic_cast<Row&>(*row)); };
        showRows(static_cast<int>(count), renderRow, std::move(tapped));
    }
    // The row that shows an item, or null where none does.
    template <class Row>
    Row* row(int item) const {
        return dynamic_cast<Row*>(childAt(itemIndexToChildIndex(item)));
    }

    // Below `show`: rows without a type, and a count that the caller keeps.
    Renderer itemRenderer;
    // Address of each row's component, where kinds mix.
    std::function<std::string(int index)> itemProvider;
    std::string defaultItem;

    int numItems() const;
    void setNumItems(int count);
    void setVirtual();
    bool isVirtual() const { return m_virtual; }
    // Renders the rows again that there are.
    void refreshVirtualList();
    int childIndexToItemIndex(int child) const;
    int itemIndexToChildIndex(int item) const;

    // By hand.
    Widget* addItemFromPool(std::string_view url = {});
    Widget* getFromPool(std::string_view url = {});
    void returnToPool(Widget* row);
    void removeChildToPool(Widget* row);
    void removeChildToPoolAt(int index);
    void removeChildrenToPool();

    DistinctEvent<Widget*> onClickItem;
    int selectedIndex() const { return m_selected; }
    void setSelectedIndex(int index);

    void scrollToView(int index, bool animated = false, bool first = false);
    // As high (or wide) as `count` rows, at least `minimum`.
    void resizeToFit(int count = 1 << 30, float minimum = 0);
    float lineGap() const { return m_lineGap; }
    void setLineGap(float gap);

    void setup(const LayoutElement& element) override;
    void ensureBounds() override;
    void controllerChanged(Controller* controller) override;

  protected:
    void onDestroy() override;
    void sizeChanged() override;
    void childrenChanged() override;
    void childBoundsChanged(Widget* child) override;

  private:
    // Where a row stands in the content, whether it exists or not.
    struct Cell {
        Rect place;
        float lineStart = 0;    // of its line or page, along the way that the list scrolls
        bool measured = false;  // virtual mode: the size is a rendered row's, not the layout's
    };
    // Tells of an item, and of its index where that is asked for.
    template <class Items, class Call, class... Row>
    static void tell(const Items& items, int index, Call& call, Row&... row);
    void showRows(int count, Renderer render, std::function<void(int index)> tapped);
    void showHint();
    std::string addressOf(int index) const;
    void sizeCells();
    void placeCells();
    void arrange();
    std::pair<int, int> cellsInView() const;
    void renderVisible();
    void showSelection();
    void hearTaps();
    void rowTapped(TouchEvent& event);
    int itemOf(const Widget* row) const;

    std::function<void(int index)> m_tapped;
    std::string m_hint;
    std::unordered_map<std::string, std::vector<Ref<Widget>>> m_pool;
    std::vector<Cell> m_cells;
    // Virtual mode: the rows that exist, from this item on; null where one was taken away by hand.
    std::vector<Widget*> m_rows;
    int m_firstRow = 0;
    // What renderVisible() has to do again: places of all cells, texts of all rows, the choice of rows in view.
    bool m_placesOld = false, m_rowsOld = false, m_viewOld = false;
    std::unordered_map<std::string, Vec2> m_sizes;  // of rows that don't exist yet, by kind
    Lines m_layout = Lines::Column;
    std::string m_align, m_valign;
    bool m_selects = false;
    int m_columns = 0, m_lines = 0, m_selected = -1;
    float m_lineGap = 0, m_columnGap = 0;
    bool m_virtual = false, m_fitItems = false, m_busy = false;
};

template <class Items, class Call, class... Row>
void List::tell(const Items& items, int index, Call& call, Row&... row) {
    if constexpr (std::is_integral_v<Items>)
        call(row..., index);
    else if constexpr (std::is_invocable_v<Call&, Row&..., decltype(items[0]), int>)
        call(row..., items[static_cast<size_t>(index)], index);
    else
        call(row..., items[static_cast<size_t>(index)]);
}

template <class Row, class Items, class Render, class Tap>
void List::show(Items items, Render render, Tap tapped) {
    int count = 0;
    if constexpr (std::is_integral_v<Items>)
        count = items;
    else
        count = static_cast<int>(std::size(items));
    struct Shown {
        Items items;
        Render render;
        Tap tapped;
    };
    const std::shared_ptr<Shown> all(new Shown{std::move(items), std::move(render), std::move(tapped)});
    std::function<void(int)> hears;
    if constexpr (!std::is_null_pointer_v<Tap>) hears = [all](int index) { tell(all->items, index, all->tapped); };
    showRows(
        count, [all](int index, Widget* row) { tell(all->items, index, all->render, dynamic_cast<Row&>(*row)); },
        std::move(hears));
}

}  // namespace engine::ui
