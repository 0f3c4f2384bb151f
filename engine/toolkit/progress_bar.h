#pragma once

#include "engine/toolkit/component.h"

namespace engine::ui {

// Shows how much of something there is. Its child "bar" (or "bar_v", which grows upward) gets its share of the room at
// once, so its size is readable right after a change. A value above the maximum is kept and drawn full.
class ProgressBar : public Component {
  public:
    double min() const { return m_min; }
    double max() const { return m_max; }
    void setMin(double min);
    void setMax(double max);
    // The last one set, also while the bar still moves there.
    double value() const { return m_value; }
    void setValue(double value);
    // From what is shown to the value; setting or tweening again starts from there. Steps get the shown value.
    Tween* tweenValue(double value, double duration, Action<double> step = {}, Action<> done = {});
    double shownValue() const { return m_shown; }
    // What the full bar is narrower than the component.
    float barMaxWidthDelta() const { return m_widthDelta; }

    std::string text() const override;
    void setText(std::string_view text) override;
    void setup(const LayoutElement& element) override;

  protected:
    void constructed(const LayoutElement& root) override;
    void sizeChanged() override;

  private:
    void show(double value);
    double m_min = 0, m_max = 100, m_value = 50, m_shown = 50;
    Widget* m_bar = nullptr;
    Widget* m_barV = nullptr;
    Widget* m_title = nullptr;
    Ref<Tween> m_tween;
    float m_widthDelta = 0, m_heightDelta = 0, m_barStartX = 0, m_barStartY = 0;
    std::string m_titleShows;
    bool m_reverse = false;
};

// A bar with a grip. It only follows code.
class Slider : public Component {
  public:
    double min() const { return m_min; }
    double max() const { return m_max; }
    double value() const { return m_value; }
    void setMin(double min);
    void setMax(double max);
    void setValue(double value);
    std::string text() const override;
    void setText(std::string_view text) override;
    void setup(const LayoutElement& element) override;

  protected:
    void constructed(const LayoutElement& root) override;
    void sizeChanged() override;

  private:
    void show();
    double m_min = 0, m_max = 100, m_value = 50;
    Widget* m_bar = nullptr;
    Widget* m_grip = nullptr;
    float m_widthDelta = 0;
};

}  // namespace engine::ui
