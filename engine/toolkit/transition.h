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

// An animation that is defined in a layout. Its steps animate properties, set them at a certain time, play sounds, or
// call hooks, which are callbacks set by code. It continues while its component is hidden.
class Transition : public Object {
  public:
    Transition(Component* owner, const LayoutElement& element);
    ~Transition() override;

    const std::string& name() const;
    // Plays the transition from its beginning. `done` runs at the end, but not if play() or stop() is called before.
    // `times` -1 repeats it forever. `from` and `to` select a part, in seconds; `to` -1 is the end.
    void play(Action<> done = {}, int times = 1, double delay = 0, double from = 0, double to = -1);
    // Leaves all widgets as they are, and runs no callbacks.
    void stop();
    bool playing() const;
    // Sets the speed, also of a transition that is playing. All callbacks run at any speed.
    void setTimeScale(double scale);
    double duration() const;
    double labelTime(std::string_view label) const;

    // Sets the callback for the step with this label, replacing the previous one. It runs whenever the step begins, or
    // if the step is a tween, whenever it ends.
    void setHook(std::string_view label, Action<> hook);
    std::vector<std::string> hookLabels() const;
    // Returns the widgets and properties that the steps change, each pair once.
    std::vector<std::pair<Widget*, Property>> changedProperties() const;
    // Sets the last value of all steps with this label. Call this before play().
    void setValue(std::string_view label, std::vector<float> to);

    // Runs when the component appears on the screen. Plays the transition if the layout marks it as `auto`.
    void playIfAuto();

  protected:
    void onDestroy() override;

  private:
    friend class TransitionRunner;
    struct Data;
    Data* m_data;
};

}  // namespace engine::ui
