/*
 * Draws a UI component in the scene and plays its transitions as clips. The figure records each
 * property that the clips change. To change clips, the animator stops the old one, calls
 * returnToRestPose() to store the blend's start values and restore the layout, and then plays the
 * new one. For the next 0.08 seconds, draw() shows a mix of the start values and those of the
 * clip. The figure also counts how often it was enabled, which tells the animator whether to
 * resume or to start over.
 */
#include "engine/toolkit/figure.h"

#include <algorithm>

#include "engine/base/clock.h"
#include "engine/scene/node.h"
#include "engine/toolkit/controller.h"
#include "engine/toolkit/package.h"
#include "engine/toolkit/root.h"
#include "engine/toolkit/transition.h"

namespace engine {

static constexpr double blendTime = 0.08;  // seconds that the transition between two clips takes

Figure::Figure(std::string_view package, std::string_view component) {
    ui::Package::add(package);
    m_body = ui::Package::createObject(package, component);
    if (!m_body) return;
    for (int i = 0; const ui::Transition* clip = m_body->transitionAt(i); ++i) {
        for (const auto& [widget, property] : clip->changedProperties()) {
            const auto same = [&](const AnimatedProperty& part) {
                return part.widget.get() == widget && part.property == property;
            };
            // Several clips can change the same property. It is stored once, so that it is blended
            // and restored once per frame. The value read here is the one that returnToRestPose()
            // goes back to.
            if (std::ranges::none_of(m_animated, same))
                m_animated.push_back({widget, property, ui::readProperty(widget, property), {}});
        }
    }
}

void Figure::onEnable() {
    // Animator::onEnable() compares this with its own copy.
    ++m_enableCount;
    setFloat("_DissolveAmount", 0);
}

void Figure::onDestroy() {
    Renderer::onDestroy();
    if (m_body) m_body->dispose();
}

void Figure::setFloat(std::string_view name, float value) {
    if (m_body && name == "_DissolveAmount") m_body->setDissolve(value);
    if (m_body && name == "_Brightness") m_body->setBrightness(value);
}

bool Figure::setShader(std::string_view name) {
    const bool grey = name == "DG/toon_gray", ice = name == "Card/c_ice";
    if (!m_body || (!grey && !ice && name != "DG/toon")) return false;
    // Both effects are set for each shader, so that none remains from the previous one. Going from
    // "Card/c_ice" to "DG/toon_gray" turns grey on and the flash back to 0.
    m_body->setGreyed(grey);
    m_body->setFlash(Color::rgb(0xa8e4ff, ice ? 0.55f : 0));
    return true;
}

// Mixes the stored start value with the value that the widget has now. If a clip sets 30, the
// start was 10 and 0.02 of the 0.08 seconds have passed, the result is 10 + 20 * 0.25 = 15.
// Properties without animated numbers take the clip's value at once.
ui::PropertyValue Figure::blendedValue(const AnimatedProperty& part) const {
    ui::PropertyValue value = ui::readProperty(part.widget, part.property);
    const auto done = static_cast<float>((Clock::time() - m_blendStart) / blendTime);
    if (done >= 1) return value;
    for (int i = 0; i < ui::countAnimatedNumbers(part.property); ++i)
        value.n[i] = part.startValue.n[i] + (value.n[i] - part.startValue.n[i]) * std::max(done, 0.f);
    return value;
}

void Figure::returnToRestPose() {
    for (AnimatedProperty& part : m_animated) {
        if (!part.widget) continue;
        // The blended value is what was last visible, so a clip that is interrupted during its own
        // blend doesn't make the figure jump. This still needs the old m_blendStart, which is why
        // that is set after the loop.
        part.startValue = blendedValue(part);
        // Without this, a property that the next clip doesn't animate would keep the value of the
        // last clip.
        ui::writeProperty(part.widget, part.property, part.layoutValue);
    }
    m_blendStart = Clock::time();
}

void Figure::draw(Canvas& canvas, const Affine& toPixels) {
    if (!m_body) return;
    // The transform is mirrored if the node faces the camera.
    const bool front = toPixels.a * toPixels.d - toPixels.b * toPixels.c > 0;
    if (ui::Controller* side = m_body->controller("side")) side->setSelectedPage(front ? "front" : "back");
    const Vec2 pivot = m_body->pivot();
    // Both cases end with a positive determinant, so nothing is mirrored: the front flips x and y,
    // while the back, whose determinant is negative, flips only y. The translation puts the pivot
    // at the origin; a pivot of 0.5 and a width of 200 shift x by -100.
    const Affine place = toPixels * Affine::scaling(front ? -0.01f : 0.01f, -0.01f) *
                         Affine::translation(-pivot.x * m_body->width(), -pivot.y * m_body->height());

    // During the transition to a new clip, draw intermediate values, then restore those of the clip.
    const bool isBlending = Clock::time() - m_blendStart < blendTime;
    // Has entries only for the parts that are blended, so the loop that restores them must use the
    // same conditions in the same order. Restoring is necessary because blendedValue() takes the
    // widget's value for that of the clip.
    std::vector<ui::PropertyValue> clipValues;
    for (const AnimatedProperty& part : m_animated) {
        if (!isBlending || !part.widget || ui::countAnimatedNumbers(part.property) == 0) continue;
        clipValues.push_back(ui::readProperty(part.widget, part.property));
        ui::writeProperty(part.widget, part.property, blendedValue(part));
    }
    ui::Root::drawWidget(m_body, canvas, place);
    size_t next = 0;
    for (const AnimatedProperty& part : m_animated)
        if (isBlending && part.widget && ui::countAnimatedNumbers(part.property) > 0)
            ui::writeProperty(part.widget, part.property, clipValues[next++]);
}

// ---- Animator

static bool isRepeated(std::string_view clip) {
    return clip == "idle" || clip == "run";
}
static bool keepsLastFrame(std::string_view clip) {
    return clip == "death" || clip == "open";
}

Figure* Animator::figure() const {
    return node() ? node()->findInTree<Figure>(true) : nullptr;
}

ui::Transition* Animator::transition(std::string_view clip) const {
    const Figure* target = figure();
    return target && target->body() ? target->body()->transition(clip) : nullptr;
}

// Has an effect once per animator, after the figure's component is found. Each callback holds its
// own copy of the label, since it runs long after the loop.
void Animator::connectHooks() {
    const Figure* target = figure();
    if (m_hooksConnected || !target || !target->body()) return;
    m_hooksConnected = true;
    for (int i = 0; ui::Transition* clip = target->body()->transitionAt(i); ++i)
        for (const std::string& label : clip->hookLabels())
            clip->setHook(label, {this, [this, label] { node()->sendMessage(label); }});
}

void Animator::play(std::string_view clip) {
    ui::Transition* next = transition(clip);
    // An unknown clip changes nothing, so the current one goes on.
    if (!next) return;
    connectHooks();
    // m_clip must still name the old clip here. Playing the current clip again restarts it.
    if (ui::Transition* last = transition(m_clip)) last->stop();
    m_clip = clip;
    figure()->returnToRestPose();
    next->setTimeScale(enabled() ? m_speed : 0);
    if (isRepeated(clip))
        next->play({}, -1);
    else
        next->play({this, [this] {
                        // Reads m_clip because the parameter is only a view, which may be invalid
                        // when the clip ends. After "attack" this starts "idle"; after "death"
                        // nothing follows.
                        if (!keepsLastFrame(m_clip)) play("idle");
                    }});
}

void Animator::setTrigger(std::string_view trigger) {
    static const std::pair<std::string_view, std::string_view> clips[] = {
        {"IsAtk", "attack"}, {"IsHit", "gethit"}, {"IsStand", "standby"}, {"IsRun", "run"}, {"IsDie", "death"}};
    const auto* known = std::ranges::find(clips, trigger, &std::pair<std::string_view, std::string_view>::first);
    play(known == std::end(clips) ? trigger : known->second);
}

void Animator::setBool(std::string_view name, bool value) {
    const std::string_view clip = name == "Death" ? "death" : name == "openbox" ? "open" : "";
    // Makes repeated calls harmless. True doesn't restart a clip that is already set, and false
    // doesn't interrupt another clip: "Death" set to false during "attack" has no effect.
    if (clip.empty() || value == isPlaying(clip)) return;
    play(value ? clip : "idle");
}

void Animator::setSpeed(double speed) {
    m_speed = speed;
    // While the animator is disabled, the speed is only stored, so that the figure stays frozen.
    if (ui::Transition* clip = enabled() ? transition(m_clip) : nullptr) clip->setTimeScale(speed);
}

std::vector<std::string> Animator::clips() const {
    std::vector<std::string> names;
    const Figure* target = figure();
    for (int i = 0; target && target->body() && target->body()->transitionAt(i); ++i)
        names.push_back(target->body()->transitionAt(i)->name());
    return names;
}

double Animator::length(std::string_view clip) const {
    const ui::Transition* found = transition(clip);
    return found ? found->duration() : 0;
}

void Animator::freezeAt(int clip, double second) {
    // The number is an index into clips(), which has the order of the component's transitions.
    // Unlike play(), this passes no callback, so "idle" doesn't follow. The pose still blends in
    // from the previous one.
    const std::vector<std::string> names = clips();
    if (clip < 0 || clip >= static_cast<int>(names.size())) return;
    if (ui::Transition* last = transition(m_clip)) last->stop();
    m_clip = names[static_cast<size_t>(clip)];
    figure()->returnToRestPose();
    transition(m_clip)->play({}, 1, 0, second, second);
}

void Animator::onEnable() {
    const Figure* target = figure();
    if (!target) return;
    // Different counts mean that the figure was enabled since this animator last looked, so it
    // starts over. Equal counts mean that only the animator was off, and the clip continues from
    // where onDisable() stopped it.
    if (m_enableCount != target->m_enableCount) {
        m_enableCount = target->m_enableCount;
        play("idle");
    } else if (ui::Transition* clip = transition(m_clip)) {
        clip->setTimeScale(m_speed);
    }
}

void Animator::onDisable() {
    if (ui::Transition* clip = transition(m_clip)) clip->setTimeScale(0);
}

}  // namespace engine
