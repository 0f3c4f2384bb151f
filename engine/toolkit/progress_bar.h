#pragma once

#include "engine/toolkit/component.h"

namespace engine::ui {

// Shows a value as a bar. Its child "bar" grows to the right, and "bar_v" grows upwards. They are resized at once, so
// their size can be read right after a change. A value above the maximum is stored, but drawn as a full bar.
class ProgressBar : public Component {
  public:
    double min() const { return m_min; }
    double max() const { return m_max; }
    void setMin(double min);
    void setMax(double max);
    // Returns the value that was set last, even if the bar is still being animated.
    double value() const { return m_value; }
    void setValue(double value);
    // Animates the bar from the shown value to a new one. Each step passes the shown value to `step`.
    Tween* tweenValue(double value, double duration, Action<double> step = {}, Action<> done = {});
    double shownValue() const { return m_shown; }
    // Returns how much narrower the full bar is than the component.
    float fullBarInset() const { return m_widthDelta; }

    std::string text() const override;
    void setText(std::string_view text) override;
    void setup(const LayoutElement& element) override;

  protected:
    void readOwnAttributes(const LayoutElement& root) override;
    void sizeChanged() override;
    virtual void showValue(double value);

  private:
    double m_min = 0, m_max = 100, m_value = 50, m_shown = 50;
    Widget* m_bar = nullptr;
    Widget* m_barV = nullptr;
    Widget* m_title = nullptr;
    Ref<Tween> m_tween;
    float m_widthDelta = 0, m_heightDelta = 0, m_barStartX = 0, m_barStartY = 0;
    std::string m_titleFormat;
    bool m_reverse = false;
};

// A bar whose child "grip" is at the end of the bar. The player can't move it.
class Slider : public ProgressBar {
  protected:
    void showValue(double value) override;
};

}  // namespace engine::ui
