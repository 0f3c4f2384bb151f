#pragma once

#include "engine/toolkit/widget.h"

namespace engine::ui {

// A group of widgets within a component, which are moved, hidden and lined up together. Its bounds enclose all members.
// Scaling, rotating or fading the group affects all of them.
class Group : public Widget {
  public:
    Group();
    const std::vector<Widget*>& members() const { return m_members; }
    // Updates the bounds of the inner groups, then those of this one.
    void ensureBounds() override;

    // Returns the group that is currently moving both widgets, or null. Their distance then stays the same, so neither
    // has to follow the other.
    static const Group* groupMovingBoth(const Widget* one, const Widget* other);
    Vec2 movement() const { return m_movement; }

    void setup(const LayoutElement& element) override;
    Widget* hitTest(Vec2 localPoint) override { return nullptr; }

  protected:
    void onDestroy() override;
    void positionChanged(float dx, float dy) override;
    void shownChanged() override;
    // The members determine the group's size, so it can't be set.
    Vec2 clampSize(Vec2 size) const override { return {m_width, m_height}; }

  private:
    friend class Widget;
    friend class Component;
    void memberChanged();
    void updateBounds();
    std::vector<Widget*> m_members;
    std::string m_layout = "none";
    float m_gap = 0;
    Vec2 m_movement;
    bool m_skipHidden = true, m_awaitsMembers = false, m_isUpdating = false, m_moving = false;
};

}  // namespace engine::ui
