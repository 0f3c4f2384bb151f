#pragma once

#include "engine/toolkit/widget.h"

namespace engine::ui {

// Widgets of one component that move, show and line up together. Its bounds are theirs. What scales, turns or fades the
// group does so to all of them, around the group's middle.
class Group : public Widget {
  public:
    Group();
    const std::vector<Widget*>& members() const { return m_members; }
    // Brings place and size up to date now, inner groups first.
    void ensureBounds() override;

    // The group that is moving and takes both along at this moment, so that neither follows the other; or null.
    static const Group* carrying(const Widget* one, const Widget* other);
    Vec2 carried() const { return m_carried; }

    void setup(const LayoutElement& element) override;
    Widget* hitTest(Vec2 localPoint) override { return nullptr; }

  protected:
    void onDestroy() override;
    void placeChanged(float dx, float dy) override;
    void shownChanged() override;
    // Members decide.
    Vec2 limited(Vec2 size) const override { return {m_width, m_height}; }

  private:
    friend class Widget;
    friend class Component;
    void memberChanged();
    void update();
    std::vector<Widget*> m_members;
    std::string m_layout = "none";
    float m_gap = 0;
    Vec2 m_carried;
    bool m_skipHidden = true, m_waiting = false, m_busy = false, m_moving = false;
};

}  // namespace engine::ui
