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

// Shows items as rows: below each other, side by side, or in a grid. Rows can be of different components. setNumItems()
// creates and renders all rows; in virtual mode, only those in view. Reused rows keep their controllers' pages, texts
// and effects, while visibility, scale and opacity are reset.
class List : public Component {
  public:
    enum class Arrangement { Column, Row, Grid };
    using Renderer = std::function<void(int index, Widget* row)>;

    List();

    // Shows each item in a row. `tapped` runs when the player taps a row. Both functions may take the index, too:
    //
    //     list->show<UI_mailItem>(
    //         mails, [](UI_mailItem& row, const OneMail& mail) { row.m_titleTxt->setText(mail.title); },
    //         [](const OneMail& mail) { MailSys::inst().ShowMail(mail.id); });
    //
    // The list keeps a copy of the items. If they are shown again, the scroll position doesn't change. A long list
    // turns on virtual mode. Instead of items, a number of rows can be passed; both functions then only take the index.
    template <class Row, class Items, class Render, class Tap = std::nullptr_t>
    void show(Items items, Render render, Tap tapped = nullptr);
    // Shows rows that a method of the window renders: list->show(mails.size(), this, &MailView::RenderMail).
    template <class Window, class Row>
    void show(size_t count, Window* window, void (Window::*render)(int index, Row& row),
              std::function<void(int index)> tapped = nullptr) {
        const auto renderRow = [=](int index, Widget* row) { (window->*render)(index, dynamic_cast<Row&>(*row)); };
        showRows(static_cast<int>(count), renderRow, std::move(tapped));
    }
    // Returns the row that shows an item, or null if there is none.
    template <class Row>
    Row* row(int item) const {
        return dynamic_cast<Row*>(childAt(itemIndexToChildIndex(item)));
    }

    // An alternative to show(), in which rows have no type: set itemRenderer, then call setNumItems().
    Renderer itemRenderer;
    // Returns the "ui://" URL of a row's component. Set this if the list has rows of different components.
    std::function<std::string(int index)> itemProvider;
    std::string defaultItem;

    int numItems() const;
    void setNumItems(int count);
    void setVirtual();
    bool isVirtual() const { return m_virtual; }
    // Calls itemRenderer again for all existing rows.
    void refreshVirtualList();
    int childIndexToItemIndex(int child) const;
    int itemIndexToChildIndex(int item) const;

    // These functions let the caller add and remove rows one by one. Removed rows stay in a pool, to be reused.
    Widget* addItemFromPool(std::string_view url = {});
    Widget* getFromPool(std::string_view url = {});
    void returnToPool(Widget* row);
    void removeChildToPoolAt(int index);
    void removeChildrenToPool();

    int selectedIndex() const { return m_selected; }
    void setSelectedIndex(int index);

    void scrollToView(int index, bool animated = false, bool first = false);
    // Makes the list as high as its first `count` rows, but at least `minimum`. Sets the width if the rows are side by
    // side.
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
    // Position and size of a row in the list's content. In virtual mode, the row itself may not exist.
    struct Cell {
        Rect area;
        bool measured = false;  // virtual mode: the size is that of a rendered row, not an estimate
    };
    // Calls a function with an item, and with its index if the function takes it.
    template <class Items, class Call, class... Row>
    static void callWithItem(const Items& items, int index, Call& call, Row&... row);
    void showRows(int count, Renderer render, std::function<void(int index)> tapped);
    void updateEmptyHint();
    std::string addressOfItem(int index) const;
    void fitRow(Widget* row) const;
    void estimateSizes();
    void positionCells();
    void arrangeRows();
    std::pair<int, int> cellsInView() const;
    void renderVisible();
    void restoreSelection();
    void listenForTaps();
    void handleRowTap(TouchEvent& event);
    int itemIndexOf(const Widget* row) const;

    std::function<void(int index)> m_tapped;
    std::string m_emptyHint;
    std::unordered_map<std::string, std::vector<Ref<Widget>>> m_pool;
    std::vector<Cell> m_cells;
    // The existing rows in virtual mode. The first one shows item m_firstRow. Null for a row that the caller removed.
    std::vector<Widget*> m_rows;
    int m_firstRow = 0;
    // What renderVisible() must update: the positions of all cells, the contents of all rows, and which rows exist.
    bool m_positionsOutdated = false, m_rowsOutdated = false, m_viewOutdated = false;
    std::unordered_map<std::string, Vec2> m_estimatedSizes;  // by component
    Arrangement m_layout = Arrangement::Column;
    Vec2 m_alignment;
    bool m_isSelectable = false;
    int m_columns = 0, m_selected = -1;
    float m_lineGap = 0, m_columnGap = 0;
    bool m_virtual = false, m_fitItems = false, m_isUpdating = false;
};

template <class Items, class Call, class... Row>
void List::callWithItem(const Items& items, int index, Call& call, Row&... row) {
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
    std::function<void(int)> onTap;
    if constexpr (!std::is_null_pointer_v<Tap>)
        onTap = [all](int index) { callWithItem(all->items, index, all->tapped); };
    showRows(
        count,
        [all](int index, Widget* row) { callWithItem(all->items, index, all->render, dynamic_cast<Row&>(*row)); },
        std::move(onTap));
}

}  // namespace engine::ui
