#pragma once

#include <functional>
#include <unordered_map>

#include "engine/toolkit/component.h"

namespace engine::ui {

// Rows of one kind or several, in a column, a row or a grid. Setting the count renders at once and the rows exist when
// the call returns. Rows are reused: their pages, texts and effects stay as left, their visibility, scale and opacity are
// the layout's again. In virtual mode only rows in view exist.
class List : public Component {
  public:
    using Renderer = std::function<void(int index, Widget* row)>;

    List();

    Renderer itemRenderer;
    // Address of each row's component, where kinds mix.
    std::function<std::string(int index)> itemProvider;
    std::string defaultItem;

    int numItems() const;
    void setNumItems(int count);
    void setVirtual();
    bool isVirtual() const { return m_virtual; }
    // Renders the rows in view again.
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

    Event<Widget*> onClickItem;
    int selectedIndex() const { return m_selected; }
    void setSelectedIndex(int index);
    void clearSelection() { setSelectedIndex(-1); }

    void scrollToView(int index, bool animated = false, bool first = false);
    // As high (or wide) as `count` rows, at least `minimum`.
    void resizeToFit(int count = 1 << 30, float minimum = 0);
    float lineGap() const { return m_lineGap; }
    float columnGap() const { return m_columnGap; }
    void setLineGap(float gap);
    void setColumnGap(float gap);

    void setup(const LayoutElement& element) override;
    void ensureBounds() override;
    void controllerChanged(Controller* controller) override;

  protected:
    void onDestroy() override;
    void sizeChanged() override;
    void childrenChanged() override;
    void childBoundsChanged(Widget* child) override;

  private:
    // One row: its place in the content and, while it exists, its widget.
    struct Cell {
        Rect place;
        Widget* row = nullptr;
        bool measured = false;
    };
    std::string addressOf(int index) const;
    Widget* makeRow(int index);
    void giveBack(Widget* row);
    void arrange();
    void placeCells();
    void renderVisible();
    void showSelection();
    void rowTapped(TouchEvent& event);
    int itemOf(const Widget* row) const;

    std::unordered_map<std::string, std::vector<Widget*>> m_pool;
    std::vector<Cell> m_cells;  // virtual mode only
    std::string m_layout = "column", m_align, m_valign, m_select;
    int m_columns = 0, m_lines = 0, m_selected = -1;
    float m_lineGap = 0, m_columnGap = 0;
    bool m_virtual = false, m_fitItems = false, m_busy = false;
};

}  // namespace engine::ui
