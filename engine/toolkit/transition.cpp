#include "engine/toolkit/transition.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <limits>
#include <map>

#include "engine/base/clock.h"
#include "engine/base/log.h"
#include "engine/base/loop.h"
#include "engine/scene/particles.h"
#include "engine/scene/tween.h"
#include "engine/toolkit/component.h"
#include "engine/toolkit/controller.h"
#include "engine/toolkit/graph.h"
#include "engine/toolkit/layout.h"
#include "engine/toolkit/property.h"
#include "engine/toolkit/root.h"

namespace engine::ui {

namespace {

constexpr double forever = std::numeric_limits<double>::infinity();

enum class Kind { Tween, Set, Page, Play, Shake, Sound, Effect, Hook };

// A value on a tween's way, so many seconds after its beginning.
struct Key {
    float time = 0, n[4] = {};
};

// What the layout says. All that are built from it share it.
struct Step {
    Kind kind = Kind::Hook;
    std::string label, child;  // of the component; none for itself
    Property property = Property::Count;
    PropertyValue from, to;
    std::shared_ptr<const std::vector<Key>> keys;  // in place of both
    bool hasFrom = false;
    Vec2 fromShare, toShare;  // places in % of the component's size, for slides on any screen
    bool shares = false;
    bool skip[4] = {};    // axes that are left alone
    bool byCode = false;  // its value is a place of now, not one of the layout
    double time = 0, duration = 0;
    Ease curve = Ease::QuadOut;
    int repeat = 0, times = 1;
    bool yoyo = false;
    float amount = 0;
    std::string text;  // the page, transition, sound or effect

    double end() const { return repeat < 0 ? forever : time + duration * (repeat + 1); }
    bool lasts() const { return kind == Kind::Tween || kind == Kind::Shake; }
    // When play passes its label: a tween's value is reached at its end.
    double passing() const { return kind == Kind::Tween ? time + duration : time; }

    void onTheWay(float passed, PropertyValue& value) const {
        const auto next = std::ranges::upper_bound(*keys, passed, {}, &Key::time);
        if (next == keys->end() || next == keys->begin()) {
            std::ranges::copy(next == keys->end() ? keys->back().n : next->n, value.n);
            return;
        }
        const Key &before = next[-1], &after = *next;
        const float share = (passed - before.time) / (after.time - before.time);
        for (int i = 0; i < 4; ++i) value.n[i] = before.n[i] + (after.n[i] - before.n[i]) * share;
    }
};

// One component's own share of a step.
struct Progress {
    Ref<Widget> target;
    bool began = false, ended = false, set = false;
    float start[4] = {};
    Vec2 shaken;
};

// "0: 10,20; 0.15: 12,30"
std::vector<Key> readKeys(const std::string& text) {
    std::vector<Key> keys;
    keys.reserve(static_cast<size_t>(std::ranges::count(text, ';')) + 1);
    const char *at = text.data(), *const end = at + text.size();
    const auto number = [&] {
        float value = 0;
        while (at < end && *at == ' ') ++at;
        at = std::from_chars(at, end, value).ptr;
        return value;
    };
    while (at < end) {
        Key key{number(), {}};
        for (int i = 0; i < 4 && at < end && (*at == ':' || *at == ','); ++i) {
            ++at;
            key.n[i] = number();
        }
        keys.push_back(key);
        at = std::find(at, end, ';');
        if (at < end) ++at;
    }
    return keys;
}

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
    bool starts = false;
    int autoTimes = 1;
    double autoDelay = 0;
    std::shared_ptr<const std::vector<Step>> steps;  // by time; equal ones as written
    std::shared_ptr<std::vector<Step>> ownSteps;     // the same, once code changed something
    std::vector<Progress> progress;                  // of each step
    std::map<std::string, Action<>, std::less<>> hooks;

    bool playing = false, begun = false;
    int run = 0;  // counts plays and stops, so that a step notices that it ended its own play
    int times = 1;
    double delay = 0, from = 0, to = -1, position = 0, timeScale = 1;
    std::vector<size_t> order;  // the steps as play passes them
    size_t next = 0;            // the first one in it that play hasn't passed
    Action<> done;
    std::vector<Ref<Transition>> inner;

    std::vector<Step>& changeSteps() {
        if (!ownSteps) steps = ownSteps = std::make_shared<std::vector<Step>>(*steps);
        return *ownSteps;
    }

    void placeShares() {
        const Vec2 unit = Vec2{owner->width(), owner->height()} * 0.01f;
        for (Step& step : changeSteps()) {
            if (!step.shares) continue;
            step.from = {{step.fromShare.x * unit.x, step.fromShare.y * unit.y}, {}};
            step.to = {{step.toShare.x * unit.x, step.toShare.y * unit.y}, {}};
        }
    }

    double end() const {
        if (to >= 0) return std::max(from, to);
        double last = from;
        for (const Step& step : *steps) last = std::max(last, step.end());
        return last;
    }

    static PropertyValue read(const Step& step, const Widget* target) {
        if (step.byCode && step.property == Property::At) return {{target->x(), target->y()}, {}};
        return readProperty(target, step.property);
    }

    static void write(const Step& step, Widget* target, PropertyValue value) {
        if (step.skip[0] || step.skip[1] || step.skip[2] || step.skip[3]) {
            const PropertyValue now = read(step, target);
            for (int i = 0; i < 4; ++i)
                if (step.skip[i]) value.n[i] = now.n[i];
        }
        if (step.byCode && step.property == Property::At)
            target->setPosition(value.n[0], value.n[1]);
        else
            writeProperty(target, step.property, value);
    }

    // What lasts, as it stands at this moment.
    void show(double now) {
        const std::shared_ptr<const std::vector<Step>> held = steps;
        for (size_t i = 0; i < held->size(); ++i) {
            const Step& step = (*held)[i];
            Progress& part = progress[i];
            if (step.time > now) break;
            if (!step.lasts() || part.ended || !part.target) continue;
            const bool first = !part.began;
            part.began = true;
            part.ended = now >= step.end();
            if (step.kind == Kind::Shake)
                shake(step, part, now - step.time);
            else
                move(step, part, now - step.time, first);
        }
    }

    static void shake(const Step& step, Progress& part, double passed) {
        const float weight = part.ended ? 0 : step.amount * static_cast<float>(1 - passed / step.duration * 0.6);
        const Vec2 shaken{weight * std::sin(static_cast<float>(passed) * 91),
                          weight * std::sin(static_cast<float>(passed) * 73 + 1)};
        const Vec2 by = shaken - part.shaken;
        part.shaken = shaken;
        part.target->setPosition(part.target->x() + by.x, part.target->y() + by.y);
    }

    static void move(const Step& step, Progress& part, double passed, bool first) {
        if (first) std::ranges::copy((step.hasFrom ? step.from : read(step, part.target)).n, part.start);
        double share = 1;
        int cycle = std::max(0, step.repeat);
        if (!part.ended && step.duration > 0) {
            cycle = static_cast<int>(passed / step.duration);
            share = passed / step.duration - cycle;
        }
        if (step.yoyo && cycle % 2 == 1) share = 1 - share;
        const float t = ease(step.curve, static_cast<float>(share));
        PropertyValue value;
        for (int i = 0; i < 4; ++i) value.n[i] = part.start[i] + (step.to.n[i] - part.start[i]) * t;
        if (step.keys) step.onTheWay(t * static_cast<float>(step.duration), value);
        write(step, part.target, value);
    }

    void begin() {
        begun = true;
        order.clear();
        for (size_t i = 0; i < steps->size(); ++i) order.push_back(i);
        std::ranges::stable_sort(order, {}, [this](size_t i) { return (*steps)[i].passing(); });
        rewind();
        // What stands before the part that plays counts as done, without its hooks and sounds.
        const std::shared_ptr<const std::vector<Step>> held = steps;
        for (size_t i = 0; i < held->size(); ++i) {
            const Step& step = (*held)[i];
            Progress& part = progress[i];
            part.began = part.ended = false;
            part.set = step.kind == Kind::Set && step.time <= from && part.target;
            if (part.set) write(step, part.target, step.to);
        }
        show(from);
    }

    void rewind() {
        position = from;
        next = 0;
        while (next < order.size() && (*steps)[order[next]].passing() < from) ++next;
    }

    // The next round of a repeated part.
    void again() {
        rewind();
        for (size_t i = 0; i < steps->size(); ++i)
            if ((*steps)[i].time >= from || (*steps)[i].end() > from)
                progress[i].began = progress[i].ended = progress[i].set = false;
    }

    void calm() {
        for (Progress& part : progress) {
            if (part.target && (part.shaken.x != 0 || part.shaken.y != 0))
                part.target->setPosition(part.target->x() - part.shaken.x, part.target->y() - part.shaken.y);
            part.shaken = {};
        }
    }
};

// Moves all that play, each frame, in the order in which they began.
class TransitionRunner {
  public:
    static TransitionRunner& inst() {
        static TransitionRunner* one = new TransitionRunner;
        return *one;
    }
    TransitionRunner() { Loop::at(Phase::Tweens).add({this, &TransitionRunner::step}); }

    void add(Transition* transition) {
        if (std::ranges::find(m_playing, transition, &Ref<Transition>::get) == m_playing.end())
            m_playing.emplace_back(transition);
    }

    void step() {
        const double seconds = Clock::deltaTime();
        const size_t count = m_playing.size();
        for (size_t i = 0; i < count; ++i) {
            const Ref<Transition> one = m_playing[i];
            if (one && one->playing()) guarded("transition", [&] { advance(*one, seconds * one->m_data->timeScale); });
        }
        std::erase_if(m_playing, [](const Ref<Transition>& one) { return !one || !one->playing(); });
    }

  private:
    // Goes through the steps one after the other, so that no hook is lost however long the way is.
    static void advance(Transition& self, double seconds) {
        Transition::Data& data = *self.m_data;
        const int run = data.run;
        if (data.delay > 0) {
            data.delay -= seconds;
            if (data.delay > 0) return;
            seconds = -data.delay;
            data.delay = 0;
        }
        if (!data.begun) data.begin();
        while (true) {
            const double end = data.end(), goal = std::min(data.position + seconds, end);
            while (data.next < data.order.size() && (*data.steps)[data.order[data.next]].passing() <= goal) {
                const size_t index = data.order[data.next++];
                data.show((*data.steps)[index].passing());
                fire(self, index);
                if (self.isDestroyed() || data.run != run) return;
            }
            data.show(goal);
            seconds -= goal - data.position;
            data.position = goal;
            if (goal < end) return;
            if (data.times > 0 && data.times == 1) break;
            if (data.times > 0) --data.times;
            const bool still = end <= data.from;
            data.again();
            if (still || seconds <= 0) return;
        }
        // Waits for the transitions that it started.
        for (const Ref<Transition>& one : data.inner)
            if (one && one->playing() && one->m_data->times > 0 && one->m_data->end() != forever) return;
        data.playing = false;
        ++data.run;
        const Action<> done = std::exchange(data.done, {});
        done();
    }

    std::vector<Ref<Transition>> m_playing;

    static void fire(Transition& self, size_t index) {
        Transition::Data& data = *self.m_data;
        const std::shared_ptr<const std::vector<Step>> held = data.steps;
        const Step& step = (*held)[index];
        Progress& part = data.progress[index];
        const int run = data.run;
        const std::string label = step.label;
        const Kind kind = step.kind;
        if (part.target) switch (step.kind) {
                case Kind::Set:
                    if (!part.set) data.write(step, part.target, step.to);
                    part.set = true;
                    break;
                case Kind::Page: {
                    const size_t colon = step.text.find(':');
                    const auto* component = dynamic_cast<Component*>(part.target.get());
                    Controller* controller = component ? component->controller(step.text.substr(0, colon)) : nullptr;
                    if (controller && colon != std::string::npos)
                        controller->setSelectedIndex(std::atoi(step.text.c_str() + colon + 1));
                    break;
                }
                case Kind::Play: {
                    const auto* component = dynamic_cast<Component*>(part.target.get());
                    Transition* inner = component ? component->transition(step.text) : nullptr;
                    if (!inner || inner == &self) break;
                    std::erase_if(data.inner, [=](const Ref<Transition>& one) { return !one || one.get() == inner; });
                    data.inner.emplace_back(inner);
                    inner->setTimeScale(data.timeScale);
                    inner->play({}, step.times);
                    break;
                }
                case Kind::Sound:
                    if (Root::soundPlayer()) Root::soundPlayer()(step.text);
                    break;
                case Kind::Effect:
                    if (auto* graph = dynamic_cast<Graph*>(part.target.get()))
                        graph->setHeld(Effects::create(step.text));
                    break;
                default:
                    break;
            }
        if (self.isDestroyed() || data.run != run || label.empty()) return;
        // A step that sets several things carries its label once, behind them.
        if (kind == Kind::Set || kind == Kind::Page) return;
        if (const auto hook = data.hooks.find(label); hook != data.hooks.end()) {
            const Action<> action = hook->second;
            // One that fails ends itself alone; the play goes on.
            guarded("transition hook", [&] { action(); });
        }
    }
};

static bool readTween(Step& step, const LayoutElement& one) {
    const std::optional<Property> property = propertyByName(one.text("what"));
    if (!property || propertyWidth(*property) == 0) {
        one.fault("\"" + one.text("what") + "\" can't change over time");
        return false;
    }
    step.kind = Kind::Tween;
    step.property = *property;
    step.hasFrom = one.has("from");
    step.from = parseProperty(*property, one.text("from"));
    const std::string to = one.text("to");
    step.to = parseProperty(*property, to);
    step.shares = *property == Property::At && (one.text("from") + to).find('%') != std::string::npos;
    step.fromShare = {step.from.n[0], step.from.n[1]};
    step.toShare = {step.to.n[0], step.to.n[1]};
    int axis = 0;
    for (size_t i = 0; i < to.size() && axis < 4; ++i) {
        if (to[i] == ',') ++axis;
        // A '-' with no digit behind it.
        if (to[i] == '-' && (i + 1 == to.size() || to[i + 1] == ',' || to[i + 1] == ' ')) step.skip[axis] = true;
    }
    step.curve = easeByName(one.text("ease"));
    if (std::vector<Key> keys = readKeys(one.text("keys")); !keys.empty()) {
        step.duration = static_cast<double>(keys.back().time);
        step.curve = Ease::Linear;
        step.keys = std::make_shared<const std::vector<Key>>(std::move(keys));
    }
    step.repeat = static_cast<int>(one.number("repeat"));
    step.yoyo = one.yes("yoyo");
    return true;
}

// A step for each thing that is set.
static void readSet(std::vector<Step>& steps, const Step& step, const LayoutElement& one) {
    for (const auto& [key, value] : one.attributes) {
        if (key == "target" || key == "time" || key == "label") continue;
        const std::optional<Property> property = propertyByName(key);
        if (key != "page" && !property) {
            one.fault("\"" + key + "\" can't be set");
            continue;
        }
        Step& part = steps.emplace_back(step);
        part.kind = property ? Kind::Set : Kind::Page;
        part.duration = 0;
        part.text = value;
        if (!property) continue;
        part.property = *property;
        part.to = parseProperty(*property, value);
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
        if (!step.child.empty() && !owner->child(step.child)) {
            one.fault("there is no child \"" + step.child + "\"");
            continue;
        }
        if (one.tag == "tween") {
            if (!readTween(step, one)) continue;
        } else if (one.tag == "shake") {
            step.kind = Kind::Shake;
            step.amount = one.number("amount", 10);
        } else if (one.tag == "set") {
            readSet(steps, step, one);
            step.duration = 0;
        } else if (one.tag == "play") {
            step.kind = Kind::Play;
            step.text = one.text("transition");
        } else if (one.tag == "sound") {
            step.kind = Kind::Sound;
            step.text = one.text("name");
        } else if (one.tag == "effect") {
            step.kind = Kind::Effect;
            step.text = one.text("name");
        }
        steps.push_back(std::move(step));
    }
    std::ranges::stable_sort(steps, {}, &Step::time);
    return steps;
}

Transition::Transition(Component* owner, const LayoutElement& element) : m_data(new Data) {
    m_data->owner = owner;
    m_data->name = element.text("name");
    m_data->starts = element.yes("auto");
    m_data->autoTimes = static_cast<int>(element.number("times", 1));
    m_data->autoDelay = element.number("delay");
    // A hero's clips are thousands of numbers: they are read for the first one of his kind.
    if (!element.read) element.read = std::make_shared<const std::vector<Step>>(readSteps(owner, element));
    m_data->steps = std::static_pointer_cast<const std::vector<Step>>(element.read);
    m_data->progress.resize(m_data->steps->size());
    for (size_t i = 0; i < m_data->progress.size(); ++i) {
        const std::string& child = (*m_data->steps)[i].child;
        m_data->progress[i].target = child.empty() ? owner : owner->child(child);
    }
}

Transition::~Transition() {
    delete m_data;
}

void Transition::onDestroy() {
    m_data->playing = false;
    ++m_data->run;
}

const std::string& Transition::name() const {
    return m_data->name;
}
bool Transition::playing() const {
    return m_data->playing;
}

void Transition::play(Action<> done, int times, double delay, double from, double to) {
    if (isDestroyed()) return;
    Data& data = *m_data;
    data.calm();
    if (std::ranges::any_of(*data.steps, &Step::shares)) data.placeShares();
    ++data.run;
    data.done = std::move(done);
    data.times = times == 0 ? 1 : times;
    data.delay = delay;
    data.from = std::max(0.0, from);
    data.to = to;
    data.playing = true;
    data.begun = false;
    data.inner.clear();
    if (delay <= 0) data.begin();
    TransitionRunner::inst().add(this);
}

void Transition::stop() {
    if (!m_data->playing) return;
    m_data->playing = false;
    ++m_data->run;
    m_data->done = {};
    m_data->calm();
    for (const Ref<Transition>& one : m_data->inner)
        if (one) one->stop();
}

void Transition::setTimeScale(double scale) {
    constexpr double fastest = 100;  // a repeated one plays round after round within a frame
    m_data->timeScale = scale > 0 ? std::min(scale, fastest) : 0;
    for (const Ref<Transition>& one : m_data->inner)
        if (one) one->setTimeScale(scale);
}

double Transition::duration() const {
    double last = 0;
    for (const Step& step : *m_data->steps)
        last = std::max(last, step.repeat < 0 ? step.time + step.duration : step.end());
    return last;
}

double Transition::labelTime(std::string_view label) const {
    for (const Step& step : *m_data->steps)
        if (step.label == label) return step.passing();
    Log::warningOnce("transition " + m_data->name + " has no label " + std::string(label));
    return 0;
}

void Transition::setHook(std::string_view label, Action<> hook) {
    m_data->hooks.insert_or_assign(std::string(label), std::move(hook));
}

std::vector<std::string> Transition::hooks() const {
    std::vector<std::string> labels;
    for (const Step& step : *m_data->steps)
        if (step.kind == Kind::Hook) labels.push_back(step.label);
    return labels;
}

std::vector<std::pair<Widget*, Property>> Transition::changes() const {
    std::vector<std::pair<Widget*, Property>> all;
    for (size_t i = 0; i < m_data->progress.size(); ++i) {
        const Step& step = (*m_data->steps)[i];
        if (!m_data->progress[i].target || (step.kind != Kind::Tween && step.kind != Kind::Set)) continue;
        const std::pair<Widget*, Property> one{m_data->progress[i].target, step.property};
        if (std::ranges::find(all, one) == all.end()) all.push_back(one);
    }
    return all;
}

void Transition::setValue(std::string_view label, std::vector<float> to) {
    for (Step& step : m_data->changeSteps()) {
        if (step.label != label || step.property == Property::Count) continue;
        for (size_t i = 0; i < to.size() && i < 4; ++i) {
            step.to.n[i] = to[i];
            step.skip[i] = false;
        }
        step.byCode = true;
    }
}

void Transition::setText(std::string_view label, std::string_view text) {
    for (Step& step : m_data->changeSteps()) {
        if (step.label != label) continue;
        step.to.text = text;
        step.text = text;
    }
}

void Transition::setDuration(std::string_view label, double duration) {
    for (Step& step : m_data->changeSteps())
        if (step.label == label) step.duration = duration;
}

void Transition::shown() {
    if (m_data->starts && !m_data->playing) play({}, m_data->autoTimes, m_data->autoDelay);
}

}  // namespace engine::ui
