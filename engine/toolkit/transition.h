#pragma once

#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "engine/base/action.h"
#include "engine/base/math.h"

namespace engine {
class LayoutElement;
}  // namespace engine

namespace engine::ui {

class Component;
class Widget;
enum class Property;

// An animation written in the layout: values that change over time, steps at a moment, hooks that code hangs on. It
// runs on while its component is hidden and ends with it.
class Transition : public Object {
  public:
    Transition(Component* owner, const LayoutElement& element);
    ~Transition() override;

    const std::string& name() const;
    // `times` -1 is for ever. Playing again starts over; the old completion never comes. `from` and `to` cut out a part
    // (seconds; `to` -1 is the end).
    void play(Action<> done = {}, int times = 1, double delay = 0, double from = 0, double to = -1);
    // Where things stand, without callbacks.
    void stop();
    bool playing() const;
    // May change while it plays; at 600 all hooks still come, in order.
    void setTimeScale(double scale);
    double duration() const;
    double labelTime(std::string_view label) const;

    // Called each time play passes the label, a tween's when its value is reached; replaced when set again, kept after
    // the end.
    void setHook(std::string_view label, Action<> hook);
    // The labels of its hook steps.
    std::vector<std::string> hooks() const;
    // What its steps change, each once.
    std::vector<std::pair<Widget*, Property>> changes() const;
    // New values of the step with this label, before it plays: a position, a scale, a number, a text...
    void setValue(std::string_view label, std::vector<float> to);
    void setText(std::string_view label, std::string_view text);
    void setDuration(std::string_view label, double duration);

    // Its component came to the screen: an `auto` one starts.
    void shown();

  protected:
    void onDestroy() override;

  private:
    friend class TransitionRunner;
    struct Data;
    Data* m_data;
};

}  // namespace engine::ui
