#include "engine/toolkit/figure.h"

#include <algorithm>

#include "engine/base/clock.h"
#include "engine/scene/node.h"
#include "engine/toolkit/controller.h"
#include "engine/toolkit/package.h"
#include "engine/toolkit/root.h"
#include "engine/toolkit/transition.h"

namespace engine {

static constexpr double glide = 0.08;  // seconds from one clip's pose into the next one's

Figure::Figure(std::string package, std::string component)
    : m_package(std::move(package)), m_component(std::move(component)) {
    ui::Package::add(m_package);
    m_body = ui::Package::createObject(m_package, m_component);
    if (!m_body) return;
    for (int i = 0; const ui::Transition* clip = m_body->transitionAt(i); ++i) {
        for (const auto& [widget, property] : clip->changes()) {
            const auto same = [&](const Part& part) {
                return part.widget.get() == widget && part.property == property;
            };
            if (std::ranges::none_of(m_parts, same))
                m_parts.push_back({widget, property, ui::readProperty(widget, property), {}});
        }
    }
}

void Figure::onEnable() {
    ++m_shows;
    setFloat("_DissolveAmount", 0);
}

void Figure::onDestroy() {
    Renderer::onDestroy();
    if (m_body) m_body->dispose();
}

Behaviour* Figure::copy() const {
    auto* made = new Figure(m_package, m_component);
    made->sortingOrder = sortingOrder;
    return made;
}

void Figure::setFloat(std::string_view name, float value) {
    m_numbers.insert_or_assign(std::string(name), value);
    if (m_body && name == "_DissolveAmount") m_body->setDissolve(value);
    if (m_body && name == "_Brightness") m_body->setBrightness(value);
}

float Figure::number(std::string_view name) const {
    const auto found = m_numbers.find(name);
    return found == m_numbers.end() ? 0 : found->second;
}

bool Figure::setShader(std::string_view name) {
    const bool grey = name == "DG/toon_gray", ice = name == "Card/c_ice";
    if (!m_body || (!grey && !ice && name != "DG/toon")) return false;
    m_body->setGreyed(grey);
    m_body->setFlash(Color::rgb(0xa8e4ff, ice ? 0.55f : 0));
    return true;
}

ui::PropertyValue Figure::shown(const Part& part) const {
    ui::PropertyValue value = ui::readProperty(part.widget, part.property);
    const auto done = static_cast<float>((Clock::time() - m_restedAt) / glide);
    if (done >= 1) return value;
    for (int i = 0; i < ui::propertyWidth(part.property); ++i)
        value.n[i] = part.from.n[i] + (value.n[i] - part.from.n[i]) * std::max(done, 0.f);
    return value;
}

void Figure::rest() {
    for (Part& part : m_parts) {
        if (!part.widget) continue;
        part.from = shown(part);
        ui::writeProperty(part.widget, part.property, part.rest);
    }
    m_restedAt = Clock::time();
}

void Figure::draw(Canvas& canvas, const Affine& toPixels) {
    if (!m_body) return;
    // Seen from the other side, right is left.
    const bool front = toPixels.a * toPixels.d - toPixels.b * toPixels.c > 0;
    if (ui::Controller* side = m_body->controller("side")) side->setSelectedPage(front ? "front" : "back");
    const Vec2 pivot = m_body->pivot();
    const Affine place = toPixels * Affine::scaling(front ? -0.01f : 0.01f, -0.01f) *
                         Affine::translation(-pivot.x * m_body->width(), -pivot.y * m_body->height());

    // The clips write where the parts are going; what is seen glides there.
    const bool gliding = Clock::time() - m_restedAt < glide;
    std::vector<ui::PropertyValue> goals;
    for (const Part& part : m_parts) {
        if (!gliding || !part.widget || ui::propertyWidth(part.property) == 0) continue;
        goals.push_back(ui::readProperty(part.widget, part.property));
        ui::writeProperty(part.widget, part.property, shown(part));
    }
    ui::Root::drawAlone(m_body, canvas, place);
    size_t next = 0;
    for (const Part& part : m_parts)
        if (gliding && part.widget && ui::propertyWidth(part.property) > 0)
            ui::writeProperty(part.widget, part.property, goals[next++]);
}

// ---- Animator

static bool goesRound(std::string_view clip) {
    return clip == "idle" || clip == "run";
}
static bool stays(std::string_view clip) {
    return clip == "death" || clip == "open";
}

Figure* Animator::figure() const {
    return node() ? node()->getInChildren<Figure>(true) : nullptr;
}

ui::Transition* Animator::transition(std::string_view clip) const {
    const Figure* shown = figure();
    return shown && shown->body() ? shown->body()->transition(clip) : nullptr;
}

void Animator::listen() {
    const Figure* shown = figure();
    if (m_listens || !shown || !shown->body()) return;
    m_listens = true;
    for (int i = 0; ui::Transition* clip = shown->body()->transitionAt(i); ++i)
        for (const std::string& label : clip->hooks())
            clip->setHook(label, {this, [this, label] { node()->sendMessage(label); }});
}

void Animator::begin(std::string_view clip) {
    ui::Transition* next = transition(clip);
    if (!next) return;
    listen();
    if (ui::Transition* last = transition(m_clip)) last->stop();
    m_clip = clip;
    figure()->rest();
    next->setTimeScale(enabled() ? m_speed : 0);
    if (goesRound(clip))
        next->play({}, -1);
    else
        next->play({this, [this] {
                        if (!stays(m_clip)) begin("idle");
                    }});
    if (const auto found = m_entered.find(clip); found != m_entered.end()) {
        const Action<> entered = found->second;
        entered();
    }
}

void Animator::play(std::string_view clip) {
    begin(clip);
}

void Animator::setTrigger(std::string_view trigger) {
    static const std::pair<std::string_view, std::string_view> clips[] = {
        {"IsAtk", "attack"}, {"IsHit", "gethit"}, {"IsStand", "standby"}, {"IsRun", "run"}, {"IsDie", "death"}};
    const auto* known = std::ranges::find(clips, trigger, &std::pair<std::string_view, std::string_view>::first);
    begin(known == std::end(clips) ? trigger : known->second);
}

void Animator::setBool(std::string_view name, bool value) {
    const std::string_view clip = name == "Death" ? "death" : name == "openbox" ? "open" : "";
    if (clip.empty() || value == isPlaying(clip)) return;
    begin(value ? clip : "idle");
}

void Animator::setSpeed(double speed) {
    m_speed = speed;
    if (ui::Transition* clip = enabled() ? transition(m_clip) : nullptr) clip->setTimeScale(speed);
}

std::vector<std::string> Animator::clips() const {
    std::vector<std::string> names;
    const Figure* shown = figure();
    for (int i = 0; shown && shown->body() && shown->body()->transitionAt(i); ++i)
        names.push_back(shown->body()->transitionAt(i)->name());
    return names;
}

double Animator::length(std::string_view clip) const {
    const ui::Transition* found = transition(clip);
    return found ? found->duration() : 0;
}

void Animator::pose(int clip, double second) {
    const std::vector<std::string> names = clips();
    if (clip < 0 || clip >= static_cast<int>(names.size())) return;
    if (ui::Transition* last = transition(m_clip)) last->stop();
    m_clip = names[static_cast<size_t>(clip)];
    figure()->rest();
    transition(m_clip)->play({}, 1, 0, second, second);
}

void Animator::onEnter(std::string_view clip, Action<> action) {
    m_entered.insert_or_assign(std::string(clip), std::move(action));
}

void Animator::onEnable() {
    const Figure* shown = figure();
    if (!shown) return;
    if (m_shows != shown->m_shows) {
        m_shows = shown->m_shows;
        begin("idle");
    } else if (ui::Transition* clip = transition(m_clip)) {
        clip->setTimeScale(m_speed);
    }
}

void Animator::onDisable() {
    if (ui::Transition* clip = transition(m_clip)) clip->setTimeScale(0);
}

Behaviour* Animator::copy() const {
    auto* made = new Animator;
    made->m_speed = m_speed;
    return made;
}

}  // namespace engine
