#pragma once

#include "engine/toolkit/widget.h"

namespace engine::ui {

// Widgets of one component that move, show and line up together. Its bounds are theirs.
class Group : public Widget {
  public:
    const std::vector<Widget*>& members() const { return m_members; }
    float width() const override;
    float height() const override;
    // Brings place and size up to date now, inner groups first.
    void ensureBounds();

    void setup(const LayoutElement& element) override;

  private:
    friend class Widget;
    friend class Component;
    void moved(float dx, float dy);
    std::vector<Widget*> m_members;
    std::string m_layout;
    float m_gap = 0;
    bool m_skipHidden = true, m_dirty = false, m_busy = false;
};

}  // namespace engine::ui
