/*
 * Plays the timed steps that a layout defines for a component: tweens, shakes, property changes,
 * sounds, callbacks and other transitions. The steps are read once per layout and shared, while
 * each Transition keeps its own StepState for every step, with the same index. play() prepares the
 * playback and hands the transition to TransitionRunner, which advances it in each frame and runs
 * the steps in the order of their label times. Callbacks can call play() or stop() in the middle
 * of this, so code that runs them compares callCount afterwards and returns if it has changed.
 */
#include "engine/toolkit/transition.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <limits>
#include <map>

#include "engine/base/clock.h"
#include "engine/base/log.h"
#include "engine/base/loop.h"
#include "engine/scene/tween.h"
#include "engine/toolkit/component.h"
#include "engine/toolkit/layout.h"
#include "engine/toolkit/property.h"
#include "engine/toolkit/root.h"

namespace engine::ui {

namespace {

// End time of a tween that repeats without limit. As infinity it works in comparisons and
// std::min() without special cases.
constexpr double forever = std::numeric_limits<double>::infinity();

// Hook is also the kind of a step whose tag isn't known, and of the last step that a <set>
// produces.
enum class StepKind { Tween, Set, Play, Shake, Sound, Hook };

// A value that a tween passes, and its time in seconds after the tween's beginning.
struct Keyframe {
    float time = 0, n[4] = {};
};

// A step as the layout defines it. All components that are built from this layout share it.
struct Step {
    StepKind kind = StepKind::Hook;
    std::string label, child;  // `child` is empty for the component itself
    // Count means that the step has no property. setValue() skips such steps.
    Property property = Property::Count;
    PropertyValue from, to;
    std::shared_ptr<const std::vector<Keyframe>> keys;  // replaces `from` and `to`
    bool hasFrom = false;
    bool isPercent = false;  // `from` and `to` are positions in % of the component's size
    bool unchanged[4] = {};  // coordinates that the step doesn't change
    double time = 0, duration = 0;
    Ease curve = Ease::QuadOut;
    // `repeat` is the number of additional passes of a tween, and a negative one means forever.
    // `times` is how often a Play step plays the other transition.
    int repeat = 0, times = 1;
    bool yoyo = false;
    float amount = 0;
    std::string text;  // name of the transition or sound

    // A step at 1 with a duration of 0.5 and two repeats ends at 1 + 0.5 * 3 = 2.5. The label time
    // below covers only the first pass, so for this tween it is 1.5.
    double endTime() const { return repeat < 0 ? forever : time + duration * (repeat + 1); }
    bool isContinuous() const { return kind == StepKind::Tween || kind == StepKind::Shake; }
    // Returns when the transition reaches this step's label: for a tween, that is its end.
    double labelTime() const { return kind == StepKind::Tween ? time + duration : time; }

    // Before the first key and after the last one, the nearest key's numbers apply. With 10 at the
    // time 0 and 20 at 0.2, the time 0.05 gives 12.5. The keys must not be empty and must be
    // sorted by time; the division is then never by 0, because `after` is later than `passed` and
    // `before` isn't.
    void interpolateKeys(float passed, PropertyValue& value) const {
        const auto next = std::ranges::upper_bound(*keys, passed, {}, &Keyframe::time);
        if (next == keys->end() || next == keys->begin()) {
            std::ranges::copy(next == keys->end() ? keys->back().n : next->n, value.n);
            return;
        }
        const Keyframe &before = next[-1], &after = *next;
        const float fraction = (passed - before.time) / (after.time - before.time);
        for (int i = 0; i < 4; ++i) value.n[i] = before.n[i] + (after.n[i] - before.n[i]) * fraction;
    }
};

// The state of a step in one component.
struct StepState {
    Ref<Widget> target;
    // `began` means that the start values are stored, `ended` that the final value is applied and
    // the step leaves its target alone. `set` marks a Set step that has been applied already.
    bool began = false, ended = false, set = false;
    float start[4] = {};
    // The part of the target's position that comes from the shake. It is remembered so that it can
    // be taken off again.
    Vec2 shakeOffset;
};

// Reads the keys of a tween, such as "0: 10,20; 0.15: 12,30".
std::vector<Keyframe> parseKeyframes(const std::string& text) {
    std::vector<Keyframe> keys;
    keys.reserve(static_cast<size_t>(std::ranges::count(text, ';')) + 1);
    const char *at = text.data(), *const end = at + text.size();
    const auto number = [&] {
        float value = 0;
        while (at < end && *at == ' ') ++at;
        // A number that can't be read leaves the value at 0 and the position where it was.
        at = std::from_chars(at, end, value).ptr;
        return value;
    };
    while (at < end) {
        Keyframe key{number(), {}};
        for (int i = 0; i < 4 && at < end && (*at == ':' || *at == ','); ++i) {
            ++at;
            key.n[i] = number();
        }
        keys.push_back(key);
        // Go to the next key even if something unreadable is left, so that the loop always moves
        // on. Numbers after the fourth are dropped here.
        at = std::find(at, end, ';');
        if (at < end) ++at;
    }
    return keys;
}

// An empty or unknown name gives QuadOut, which is also the default of a step.
Ease easeByName(const std::string& name) {
    static const std::pair<const char*, Ease> eases[] = {
        {"Linear", Ease::Linear},        {"QuadOut", Ease::QuadOut},     {"QuadIn", Ease::QuadIn},
        {"QuadInOut", Ease::QuadInOut},  {"OutBack", Ease::OutBack},     {"BackOut", Ease::OutBack},
        {"BackIn", Ease::BackIn},        {"SineInOut", Ease::SineInOut}, {"BounceOut", Ease::BounceOut},
        {"ElasticOut", Ease::ElasticOut}};
    for (const auto& [known, ease] : eases)
        if (name == known) return ease;
    return Ease::QuadOut;
}

}  // namespace

struct Transition::Data {
    Ref<Component> owner;
    std::string name;
    bool isAuto = false;
    int autoTimes = 1;
    double autoDelay = 0;
    // applyTweensAt() stops at the first step that lies in the future, so it depends on this
    // order.
    std::shared_ptr<const std::vector<Step>> steps;  // sorted by time
    // This transition's own copy of the steps, made when code first changes one. `steps` then refers to this copy.
    std::shared_ptr<std::vector<Step>> ownSteps;
    std::vector<StepState> states;  // one entry for each step
    std::map<std::string, Action<>, std::less<>> hooks;

    bool playing = false, started = false;
    int callCount = 0;  // counts calls of play() and stop(), so that advance() notices if a callback has made one
    int times = 1;
    // A negative `to` means up to the end of the last step. `position` is the time that playback
    // has reached, measured like the times of the steps.
    double delay = 0, from = 0, to = -1, position = 0, timeScale = 1;
    std::vector<size_t> order;  // indices of the steps, in the order of their labels' times
    size_t next = 0;            // index in `order` of the first step whose label hasn't been reached
    Action<> done;
    std::vector<Ref<Transition>> startedTransitions;

    // Copies the steps at the first change, so that other components with the same layout keep
    // theirs. Callers may change values but not add, remove or reorder steps, since `states` and
    // `order` refer to them by index.
    std::vector<Step>& writableSteps() {
        if (!ownSteps) steps = ownSteps = std::make_shared<std::vector<Step>>(*steps);
        return *ownSteps;
    }

    // Returns the number `i` of a step's first or last value. Converts a position in percent to units.
    float numberOf(const Step& step, const PropertyValue& value, int i) const {
        // A percentage refers to the width for x and to the height for y: 50 % with a width of 800
        // gives 400. Since this is calculated at each use, the target of a running tween follows a
        // change of the component's size.
        if (!step.isPercent || i > 1) return value.n[i];
        return value.n[i] * (i == 0 ? owner->width() : owner->height()) / 100;
    }

    double endTime() const {
        if (to >= 0) return std::max(from, to);
        double last = from;
        for (const Step& step : *steps) last = std::max(last, step.endTime());
        return last;
    }

    static void applyValue(const Step& step, Widget* target, PropertyValue value) {
        // Take the coordinates that the step leaves alone from the target's current value. Two
        // tweens can thus animate x and y of the same position at the same time.
        if (step.unchanged[0] || step.unchanged[1] || step.unchanged[2] || step.unchanged[3]) {
            const PropertyValue now = readProperty(target, step.property);
            for (int i = 0; i < 4; ++i)
                if (step.unchanged[i]) value.n[i] = now.n[i];
        }
        writeProperty(target, step.property, value);
    }

    // Sets the properties to the values that tweens and shakes have at the time `now`.
    void applyTweensAt(double now) {
        // Keeps the steps alive during the loop, even if writableSteps() replaces `steps` in the
        // meantime.
        const std::shared_ptr<const std::vector<Step>> keptSteps = steps;
        for (size_t i = 0; i < keptSteps->size(); ++i) {
            const Step& step = (*keptSteps)[i];
            StepState& state = states[i];
            if (step.time > now) break;
            if (!step.isContinuous() || state.ended || !state.target) continue;
            const bool first = !state.began;
            state.began = true;
            // After a long frame a step can begin and end in the same call. It still gets its
            // final value, because it is applied below once more before `ended` excludes it.
            state.ended = now >= step.endTime();
            if (step.kind == StepKind::Shake)
                applyShake(step, state, now - step.time);
            else
                applyTween(step, state, now - step.time, first);
        }
    }

    // The strength falls evenly to 40 % and then drops to 0: an amount of 10 is down to 7 after
    // half of the duration. Only the difference from the previous offset is added, so the target
    // can be moved by a tween at the same time. With a duration of 0 the step has already ended,
    // which avoids the division.
    static void applyShake(const Step& step, StepState& state, double passed) {
        const float weight = state.ended ? 0 : step.amount * static_cast<float>(1 - passed / step.duration * 0.6);
        const Vec2 shakeOffset{weight * std::sin(static_cast<float>(passed) * 91),
                               weight * std::sin(static_cast<float>(passed) * 73 + 1)};
        const Vec2 by = shakeOffset - state.shakeOffset;
        state.shakeOffset = shakeOffset;
        state.target->setPosition(state.target->x() + by.x, state.target->y() + by.y);
    }

    void applyTween(const Step& step, StepState& state, double passed, bool first) const {
        // Store the start only once. Later the property contains the tween's own results and would
        // no longer be the start.
        if (first) {
            const PropertyValue now = readProperty(state.target, step.property);
            for (int i = 0; i < 4; ++i) state.start[i] = step.hasFrom ? numberOf(step, step.from, i) : now.n[i];
        }
        double fraction = 1;
        // These are the values for an ended tween: the end of its last pass. With yoyo and an odd
        // number of repeats, that is the start value again.
        int cycle = std::max(0, step.repeat);
        if (!state.ended && step.duration > 0) {
            // With a duration of 0.5, the time 0.6 is in cycle 1 at the fraction 0.2. With yoyo
            // this pass runs backwards, so the fraction becomes 0.8.
            cycle = static_cast<int>(passed / step.duration);
            fraction = passed / step.duration - cycle;
        }
        if (step.yoyo && cycle % 2 == 1) fraction = 1 - fraction;
        const float t = ease(step.curve, static_cast<float>(fraction));
        PropertyValue value;
        for (int i = 0; i < 4; ++i) value.n[i] = state.start[i] + (numberOf(step, step.to, i) - state.start[i]) * t;
        // Keys have a linear curve, so `t` times the duration is the time within the current pass.
        // The value calculated above is replaced.
        if (step.keys) step.interpolateKeys(t * static_cast<float>(step.duration), value);
        applyValue(step, state.target, value);
    }

    void startPlayback() {
        started = true;
        order.clear();
        for (size_t i = 0; i < steps->size(); ++i) order.push_back(i);
        // Steps are sorted by their beginning, but labels are due at other times: a tween from 0
        // to 2 reaches its label after a hook at 1. The sort is stable, so steps with equal times
        // keep their order.
        std::ranges::stable_sort(order, {}, [this](size_t i) { return (*steps)[i].labelTime(); });
        rewind();
        // If only a part is played, apply the values of all steps before it, but skip their hooks and sounds.
        const std::shared_ptr<const std::vector<Step>> keptSteps = steps;
        for (size_t i = 0; i < keptSteps->size(); ++i) {
            const Step& step = (*keptSteps)[i];
            StepState& state = states[i];
            state.began = state.ended = false;
            // Set steps up to `from` are applied right here and marked, so that runStep() doesn't
            // apply them a second time.
            state.set = step.kind == StepKind::Set && step.time <= from && state.target;
            if (state.set) applyValue(step, state.target, step.to);
        }
        // Shows the first values at once, instead of only after the next frame.
        applyTweensAt(from);
    }

    // Steps whose label lies exactly at `from` aren't skipped, so their hooks run.
    void rewind() {
        position = from;
        next = 0;
        while (next < order.size() && (*steps)[order[next]].labelTime() < from) ++next;
    }

    // Resets only the steps that reach into the repeated part. Steps that were over before `from`
    // keep their result and aren't applied again.
    void startNextRepetition() {
        rewind();
        for (size_t i = 0; i < steps->size(); ++i)
            if ((*steps)[i].time >= from || (*steps)[i].endTime() > from)
                states[i].began = states[i].ended = states[i].set = false;
    }

    // Takes the remaining offset off the targets. Without this, a shake that is interrupted would
    // leave its target displaced.
    void endShakes() {
        for (StepState& state : states) {
            if (state.target && (state.shakeOffset.x != 0 || state.shakeOffset.y != 0))
                state.target->setPosition(state.target->x() - state.shakeOffset.x,
                                          state.target->y() - state.shakeOffset.y);
            state.shakeOffset = {};
        }
    }
};

// Advances all playing transitions in each frame, in the order in which they were started.
class TransitionRunner {
  public:
    static TransitionRunner& inst() {
        static TransitionRunner* one = new TransitionRunner;
        return *one;
    }
    TransitionRunner() { Loop::at(Phase::Tweens).add({this, &TransitionRunner::advanceAll}); }

    // A transition that is played again while it is in the list keeps its place. A second entry
    // would advance it twice per frame.
    void add(Transition* transition) {
        if (std::ranges::find(m_playing, transition, &Ref<Transition>::get) == m_playing.end())
            m_playing.emplace_back(transition);
    }

    void advanceAll() {
        const double seconds = Clock::deltaTime();
        // Callbacks can start transitions, which are then added to the list. Fixing the number
        // here leaves those for the next frame, and using an index and a copied reference keeps
        // the loop valid when the list moves in memory.
        const size_t count = m_playing.size();
        for (size_t i = 0; i < count; ++i) {
            const Ref<Transition> one = m_playing[i];
            // An exception in one transition is logged and doesn't stop the others.
            if (one && one->playing()) tryOrLog("transition", [&] { advance(*one, seconds * one->m_data->timeScale); });
        }
        std::erase_if(m_playing, [](const Ref<Transition>& one) { return !one || !one->playing(); });
    }

  private:
    // Runs one step after another, so that no hook is skipped however long the frame was.
    static void advance(Transition& self, double seconds) {
        Transition::Data& data = *self.m_data;
        // If the number differs after a callback, play(), stop() or the end of the component has
        // changed the state, and this call must not continue with it.
        const int callCount = data.callCount;
        if (data.delay > 0) {
            data.delay -= seconds;
            if (data.delay > 0) return;
            // Use the rest of the frame for the playback: with a delay of 0.1 and a frame of 0.25
            // seconds, 0.15 seconds remain.
            seconds = -data.delay;
            data.delay = 0;
        }
        if (!data.started) data.startPlayback();
        while (true) {
            const double end = data.endTime(), goal = std::min(data.position + seconds, end);
            while (data.next < data.order.size() && (*data.steps)[data.order[data.next]].labelTime() <= goal) {
                // Move on before the step runs, so that it can't run twice.
                const size_t index = data.order[data.next++];
                // Bring the tweens to the exact time of the label first, so that a callback sees
                // the values of that moment and not those of the end of the frame.
                data.applyTweensAt((*data.steps)[index].labelTime());
                runStep(self, index);
                if (self.isDestroyed() || data.callCount != callCount) return;
            }
            data.applyTweensAt(goal);
            seconds -= goal - data.position;
            data.position = goal;
            if (goal < end) return;
            if (data.times == 1) break;
            // A negative number isn't counted down, so it repeats without end. With 3 the
            // transition runs three times, since the last pass leaves the loop above at 1.
            if (data.times > 0) --data.times;
            // A playback without length uses up no time, so it would repeat forever within this
            // frame. Let it repeat once per frame instead.
            const bool still = end <= data.from;
            data.startNextRepetition();
            if (still || seconds <= 0) return;
        }
        // Wait for the transitions that this one has started, unless they repeat forever.
        for (const Ref<Transition>& one : data.startedTransitions)
            if (one && one->playing() && one->m_data->times > 0 && one->m_data->endTime() != forever) return;
        // Clear the state and take `done` out before calling it, because it may call play() on
        // this transition again. While the check above still waits, `playing` stays true and the
        // check is repeated in the next frame.
        data.playing = false;
        ++data.callCount;
        const Action<> done = std::exchange(data.done, {});
        done();
    }

    std::vector<Ref<Transition>> m_playing;

    // Performs the step's action and then runs the callback of its label. Without a target the
    // action is dropped, but the callback still runs.
    static void runStep(Transition& self, size_t index) {
        Transition::Data& data = *self.m_data;
        // The steps, the label and the kind are kept in local variables, because the action below
        // may change or destroy what they come from.
        const std::shared_ptr<const std::vector<Step>> keptSteps = data.steps;
        const Step& step = (*keptSteps)[index];
        StepState& state = data.states[index];
        const int callCount = data.callCount;
        const std::string label = step.label;
        const StepKind kind = step.kind;
        if (state.target) switch (step.kind) {
                case StepKind::Set:
                    if (!state.set) data.applyValue(step, state.target, step.to);
                    state.set = true;
                    break;
                case StepKind::Play: {
                    const auto* component = dynamic_cast<Component*>(state.target.get());
                    Transition* other = component ? component->transition(step.text) : nullptr;
                    // A transition that would start itself is ignored.
                    if (!other || other == &self) break;
                    // Remove an older entry for the same transition, and entries that are gone, so
                    // that the list doesn't grow with each repetition.
                    std::erase_if(data.startedTransitions,
                                  [=](const Ref<Transition>& one) { return !one || one.get() == other; });
                    data.startedTransitions.emplace_back(other);
                    other->setTimeScale(data.timeScale);
                    other->play({}, step.times);
                    break;
                }
                case StepKind::Sound:
                    if (Root::soundPlayer()) Root::soundPlayer()(step.text);
                    break;
                default:
                    break;
            }
        if (self.isDestroyed() || data.callCount != callCount || label.empty()) return;
        // A <set> becomes several steps with the same label. Only the last one, of the kind Hook, runs the callback.
        if (kind == StepKind::Set) return;
        if (const auto hook = data.hooks.find(label); hook != data.hooks.end()) {
            // Run a copy, because the callback may replace itself with setHook().
            const Action<> action = hook->second;
            // Catch exceptions of the callback, so that the transition continues.
            tryOrLog("transition hook", [&] { action(); });
        }
    }
};

// Returns false after logging the problem, and the caller then drops the step.
static bool readTweenElement(Step& step, const LayoutElement& one) {
    const std::optional<Property> property = propertyByName(one.text("what"));
    if (!property || countAnimatedNumbers(*property) == 0) {
        one.logError("\"" + one.text("what") + "\" is not a property that <tween> can animate");
        return false;
    }
    step.kind = StepKind::Tween;
    step.property = *property;
    // Without a start value the tween begins at the value that the property has when the tween
    // starts.
    step.hasFrom = one.has("from");
    step.from = parseProperty(*property, one.text("from"));
    const std::string to = one.text("to");
    step.to = parseProperty(*property, to);
    // One "%" in either attribute makes x and y of both count as percentages.
    step.isPercent = *property == Property::At && (one.text("from") + to).find('%') != std::string::npos;
    // Counts the commas to find the coordinate that a character belongs to. In "-,100" the first
    // coordinate stays unchanged, while "-20,5" is an ordinary negative number.
    int axis = 0;
    for (size_t i = 0; i < to.size() && axis < 4; ++i) {
        if (to[i] == ',') ++axis;
        // A '-' without a digit leaves this coordinate unchanged.
        if (to[i] == '-' && (i + 1 == to.size() || to[i + 1] == ',' || to[i + 1] == ' ')) step.unchanged[axis] = true;
    }
    step.curve = easeByName(one.text("ease"));
    if (std::vector<Keyframe> keys = parseKeyframes(one.text("keys")); !keys.empty()) {
        // The keys determine the timing themselves, so they override the duration and the curve:
        // if the last key is at 0.15, the tween takes 0.15 seconds. Any other curve would shift
        // the keys in time.
        step.duration = static_cast<double>(keys.back().time);
        step.curve = Ease::Linear;
        step.keys = std::make_shared<const std::vector<Keyframe>>(std::move(keys));
    }
    step.repeat = static_cast<int>(one.number("repeat"));
    step.yoyo = one.flag("yoyo");
    return true;
}

// Adds a step for each property that the element sets.
static void addStepsOfSetElement(std::vector<Step>& steps, const Step& step, const LayoutElement& one) {
    for (const auto& [key, value] : one.attributes) {
        // These attributes describe the step itself and have been read by readSteps() already.
        if (key == "target" || key == "time" || key == "label") continue;
        const std::optional<Property> property = propertyByName(key);
        if (!property) {
            one.logError("\"" + key + "\" is not a property that <set> can change");
            continue;
        }
        // The copy brings the label, the time and the child with it. An unknown property is
        // skipped above, and the remaining ones still take effect.
        Step& state = steps.emplace_back(step);
        state.kind = StepKind::Set;
        state.duration = 0;
        state.property = *property;
        state.to = parseProperty(*property, value);
    }
}

static std::vector<Step> readSteps(const Component* owner, const LayoutElement& element) {
    std::vector<Step> steps;
    steps.reserve(element.children.size());
    for (const LayoutElement& one : element.children) {
        Step step;
        step.label = one.text("label");
        step.time = one.number("time");
        step.duration = one.number("duration");
        step.times = static_cast<int>(one.number("times", 1));
        step.child = one.text("target");
        // Drop a step for a child that doesn't exist, but read the rest of the transition.
        if (!step.child.empty() && !owner->child(step.child)) {
            one.logError("there is no child \"" + step.child + "\"");
            continue;
        }
        if (one.tag == "tween") {
            if (!readTweenElement(step, one)) continue;
        } else if (one.tag == "shake") {
            step.kind = StepKind::Shake;
            step.amount = one.number("amount", 10);
        } else if (one.tag == "set") {
            // A <set> with two properties becomes three steps. The original one keeps the kind
            // Hook and is added after the others, so its callback runs once and finds all values
            // in place.
            addStepsOfSetElement(steps, step, one);
            step.duration = 0;
        } else if (one.tag == "play") {
            step.kind = StepKind::Play;
            step.text = one.text("transition");
        } else if (one.tag == "sound") {
            step.kind = StepKind::Sound;
            step.text = one.text("name");
        }
        steps.push_back(std::move(step));
    }
    // The sort must be stable, or the Hook step of a <set> could end up before its Set steps.
    std::ranges::stable_sort(steps, {}, &Step::time);
    return steps;
}

Transition::Transition(Component* owner, const LayoutElement& element) : m_data(new Data) {
    m_data->owner = owner;
    m_data->name = element.text("name");
    m_data->isAuto = element.flag("auto");
    m_data->autoTimes = static_cast<int>(element.number("times", 1));
    m_data->autoDelay = element.number("delay");
    // The animations of a hero have thousands of numbers. Read them only once for all heroes with this layout.
    if (!element.cachedResult)
        element.cachedResult = std::make_shared<const std::vector<Step>>(readSteps(owner, element));
    m_data->steps = std::static_pointer_cast<const std::vector<Step>>(element.cachedResult);
    // The states must have the same size and order as the steps, since both are accessed with one
    // index.
    m_data->states.resize(m_data->steps->size());
    for (size_t i = 0; i < m_data->states.size(); ++i) {
        const std::string& child = (*m_data->steps)[i].child;
        // The children are looked up for each component, because the shared steps contain only
        // their names. A step whose child isn't found gets no target, and its action is skipped.
        m_data->states[i].target = child.empty() ? owner : owner->child(child);
    }
}

Transition::~Transition() {
    delete m_data;
}

// Makes a running advance() return and lets the runner remove the transition. `done` isn't called.
void Transition::onDestroy() {
    m_data->playing = false;
    ++m_data->callCount;
}

const std::string& Transition::name() const {
    return m_data->name;
}
bool Transition::playing() const {
    return m_data->playing;
}

// Restarts a transition that is already playing, and its previous `done` is dropped without a
// call. A negative `times` repeats forever, and 0 counts as 1.
void Transition::play(Action<> done, int times, double delay, double from, double to) {
    if (isDestroyed()) return;
    Data& data = *m_data;
    // Must happen before the new playback reads its start values, or the old shake's offset would
    // become part of them.
    data.endShakes();
    ++data.callCount;
    data.done = std::move(done);
    data.times = times == 0 ? 1 : times;
    data.delay = delay;
    data.from = std::max(0.0, from);
    data.to = to;
    data.playing = true;
    data.started = false;
    data.startedTransitions.clear();
    // Without a delay the first values are applied during this call. Otherwise the properties stay
    // as they are until the delay is over.
    if (delay <= 0) data.startPlayback();
    TransitionRunner::inst().add(this);
}

// Leaves the properties at the values they have reached, apart from the offset of a shake, and
// doesn't call `done`. `playing` is cleared before the started transitions are stopped, so two
// that have started each other don't call stop() endlessly.
void Transition::stop() {
    if (!m_data->playing) return;
    m_data->playing = false;
    ++m_data->callCount;
    m_data->done = {};
    m_data->endShakes();
    for (const Ref<Transition>& one : m_data->startedTransitions)
        if (one) one->stop();
}

void Transition::setTimeScale(double scale) {
    constexpr double fastest = 100;  // limits how often a short transition can repeat within one frame
    // A scale of 0 or less holds the transition where it is, including its delay, while it still
    // counts as playing.
    m_data->timeScale = scale > 0 ? std::min(scale, fastest) : 0;
    for (const Ref<Transition>& one : m_data->startedTransitions)
        if (one) one->setTimeScale(scale);
}

// An endless tween counts with a single pass, so the result stays finite. The delay, the time
// scale and the part chosen in play() aren't considered.
double Transition::duration() const {
    double last = 0;
    for (const Step& step : *m_data->steps)
        last = std::max(last, step.repeat < 0 ? step.time + step.duration : step.endTime());
    return last;
}

// If several steps have the label, the one that begins first counts. An unknown label logs a
// warning and gives 0.
double Transition::labelTime(std::string_view label) const {
    for (const Step& step : *m_data->steps)
        if (step.label == label) return step.labelTime();
    Log::warningOnce("transition " + m_data->name + " has no label " + std::string(label));
    return 0;
}

// Replaces an earlier callback for the label. The label can also belong to a tween, and the
// callback then runs at the end of its first pass.
void Transition::setHook(std::string_view label, Action<> hook) {
    m_data->hooks.insert_or_assign(std::string(label), std::move(hook));
}

// Lists only steps of the kind Hook, in the order of their times. This includes each <set>, whose
// label may be empty, but not labels of tweens or sounds.
std::vector<std::string> Transition::hookLabels() const {
    std::vector<std::string> labels;
    for (const Step& step : *m_data->steps)
        if (step.kind == StepKind::Hook) labels.push_back(step.label);
    return labels;
}

std::vector<std::pair<Widget*, Property>> Transition::changedProperties() const {
    std::vector<std::pair<Widget*, Property>> all;
    for (size_t i = 0; i < m_data->states.size(); ++i) {
        const Step& step = (*m_data->steps)[i];
        if (!m_data->states[i].target || (step.kind != StepKind::Tween && step.kind != StepKind::Set)) continue;
        const std::pair<Widget*, Property> one{m_data->states[i].target, step.property};
        // Several steps can change the same property of a widget, but the pair is listed once.
        if (std::ranges::find(all, one) == all.end()) all.push_back(one);
    }
    return all;
}

// Changes all steps with this label that have a property, for this transition only. Numbers that
// `to` doesn't contain stay as they are. A tween that is running moves towards the new value from
// the next frame on.
void Transition::setValue(std::string_view label, std::vector<float> to) {
    for (Step& step : m_data->writableSteps()) {
        if (step.label != label || step.property == Property::Count) continue;
        for (size_t i = 0; i < to.size() && i < 4; ++i) {
            step.to.n[i] = to[i];
            // The coordinate now has a number of its own, so it must no longer be taken from the
            // target.
            step.unchanged[i] = false;
        }
    }
}

void Transition::playIfAuto() {
    // A transition that is already playing isn't restarted.
    if (m_data->isAuto && !m_data->playing) play({}, m_data->autoTimes, m_data->autoDelay);
}

}  // namespace engine::ui
