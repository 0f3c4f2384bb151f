#include "engine/scene/particles.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <utility>

#include "engine/base/clock.h"
#include "engine/base/log.h"
#include "engine/files/assets.h"
#include "engine/files/files.h"
#include "engine/render/canvas.h"
#include "engine/scene/effect_file.h"
#include "engine/scene/node.h"

namespace engine {

// Returns a random number from 0 to 1. Particles have a generator of their own, so that they don't change the random
// numbers of the game. Its seed is fixed, so that tests get the same picture each time.
static float chance() {
    static uint32_t state = 0x9e3779b9;
    state ^= state << 13;
    state ^= state >> 17;
    state ^= state << 5;
    return static_cast<float>(state >> 8) / 16777216.f;
}

static float pick(const Range& range) {
    return range.from + (range.to - range.from) * chance();
}

ParticleSystem::ParticleSystem(std::shared_ptr<const EmitterPlan> plan)
    : m_plan(std::move(plan)), m_duration(m_plan->duration), m_looping(m_plan->looping) {}

void ParticleSystem::play() {
    for (Node* one : node()->withDescendants())
        if (auto* system = one->get<ParticleSystem>(); system && one->activeInScene()) system->begin();
}

void ParticleSystem::begin() {
    m_particles.clear();
    m_time = -std::max(m_plan->delay, 0.0);
    m_due = 0;
    m_born = 0;
    m_placed = false;
    m_frame = 0;
    m_playing = true;
    // With a negative delay, the effect starts as if it had already been running for that time.
    for (double left = -m_plan->delay; left > 0; left -= 1 / 30.0) step(1 / 30.0);
}

void ParticleSystem::stop() {
    for (Node* one : node()->withDescendants())
        if (auto* system = one->get<ParticleSystem>()) system->m_playing = false;
}

bool ParticleSystem::mayChange(const char* what) const {
    if (m_playing) Log::warningOnce(std::string("An effect must be stopped before its ") + what + " changes");
    return !m_playing;
}

void ParticleSystem::setDuration(double seconds) {
    if (mayChange("duration")) m_duration = std::max(seconds, 0.01);
}
void ParticleSystem::setLooping(bool looping) {
    if (mayChange("looping")) m_looping = looping;
}
void ParticleSystem::setStartColor(Color color) {
    if (!mayChange("colour")) return;
    m_startColor = color;
    m_ownColor = true;
}

void ParticleSystem::onEnable() {
    play();
}

void ParticleSystem::onDisable() {
    m_playing = false;
    m_particles.clear();
}

Behaviour* ParticleSystem::copy() const {
    auto* made = new ParticleSystem(m_plan);
    made->sortingOrder = sortingOrder;
    made->m_duration = m_duration;
    made->m_looping = m_looping;
    made->m_ownColor = m_ownColor;
    made->m_startColor = m_startColor;
    return made;
}

void ParticleSystem::update() {
    m_frame = Clock::deltaTime();
    if (m_plan->staying || m_plan->trail > 0) follow();
    // Divide long frames into short steps, so that particles move in the same way at any frame rate.
    for (m_left = m_frame; m_left > 1e-6;) {
        const double now = std::min(m_left, 1 / 30.0);
        m_left -= now;
        step(now);
    }
}

// Stores how the node has moved since the last frame. If the effect has `staying`, converts the particles to the node's
// new coordinates, so that they stay where they are in the world.
void ParticleSystem::follow() {
    const Affine place = shownPlace(node());
    const Affine before = place.inverse() * (m_placed ? m_place : place);
    m_before = before * Vec2{};
    m_place = place;
    if (!std::exchange(m_placed, true) || !m_plan->staying) return;
    for (Particle& one : m_particles) {
        const Vec2 ahead = before * (one.position + one.speed);
        one.position = before * one.position;
        one.speed = ahead - one.position;
    }
}

void ParticleSystem::step(double seconds) {
    const EmitterPlan& plan = *m_plan;
    const auto dt = static_cast<float>(seconds);
    const float slower = std::exp(-plan.drag * dt);
    for (Particle& one : m_particles) {
        one.age += dt;
        one.speed = (one.speed + plan.gravity * dt) * slower;
        one.position = one.position + one.speed * dt;
        one.angle += one.spin * dt;
        one.flip += dt;
    }
    std::erase_if(m_particles, [](const Particle& one) { return one.age >= one.life; });
    if (!m_playing) return;

    const double before = m_time;
    m_time += seconds;
    if (m_time <= 0) return;
    if (before < m_duration) {
        for (const EmitterPlan::Burst& burst : plan.bursts)
            if (burst.at >= before && burst.at < m_time)
                for (int i = 0; i < burst.count; ++i) emit(static_cast<float>(m_time) - burst.at);
        double births = plan.rate * (std::min(m_time, m_duration) - std::max(before, 0.0));
        if (plan.trail > 0 && m_frame > 0) {
            const Vec2 way = m_place * m_before - m_place * Vec2{};
            births += plan.trail * way.length() * seconds / m_frame;
        }
        m_due += births;
        // These particles were born at different times within the step, so each starts with a different age.
        for (; m_due >= 1; m_due -= 1) emit(dt * static_cast<float>((m_due - 1) / births));
    }
    if (m_time >= m_duration) {
        if (m_looping) {
            m_time = std::fmod(m_time, m_duration);
            for (const EmitterPlan::Burst& burst : plan.bursts)
                if (burst.at < m_time)
                    for (int i = 0; i < burst.count; ++i) emit(static_cast<float>(m_time) - burst.at);
        } else if (m_particles.empty()) {
            m_playing = false;
        }
    }
}

void ParticleSystem::emit(float age) {
    const EmitterPlan& plan = *m_plan;
    if (m_particles.size() >= plan.most) return;
    Particle one;
    one.life = pick(plan.life);
    one.age = std::min(age, one.life * 0.5f);
    // With `even`, use multiples of the golden ratio: any number of them is spread evenly round the circle.
    const float turn = plan.even ? std::fmod(static_cast<float>(++m_born) * 0.618034f, 1.f) : chance();
    const float around = turn * 6.2831853f;
    Vec2 away;
    if (plan.shape == EmitterPlan::Circle)
        away = Vec2{std::cos(around), std::sin(around)} * std::sqrt(chance());
    else if (plan.shape == EmitterPlan::Ring)
        away = {std::cos(around), std::sin(around)};
    else if (plan.shape == EmitterPlan::Box)
        away = {chance() - 0.5f, chance() - 0.5f};
    else if (plan.shape == EmitterPlan::Frame) {
        // Pick a random point on the four sides.
        const float way = chance() * (plan.extent.x + plan.extent.y);
        const float side = chance() < 0.5f ? -0.5f : 0.5f;
        away = way < plan.extent.x ? Vec2{way / plan.extent.x - 0.5f, side}
                                   : Vec2{side, (way - plan.extent.x) / plan.extent.y - 0.5f};
    }
    away = {away.x * plan.extent.x, away.y * plan.extent.y};
    one.position = plan.at + away;
    // Particles that stay behind start where the node was when they were born.
    if (plan.staying && m_frame > 0)
        one.position = one.position + m_before * static_cast<float>(std::min((age + m_left) / m_frame, 1.0));
    float direction = (plan.direction.from + (plan.direction.to - plan.direction.from) * turn) * 0.017453292f;
    if (plan.outward) direction = away.x == 0 && away.y == 0 ? around : std::atan2(away.y, away.x);
    one.speed = Vec2{std::cos(direction), std::sin(direction)} * pick(plan.speed);
    one.position = one.position + one.speed * one.age;
    one.size = pick(plan.size);
    one.angle = plan.angle.from + (plan.angle.to - plan.angle.from) * (plan.even ? turn : chance());
    one.spin = pick(plan.spin);
    one.flip = chance() * 10;
    one.color =
        m_ownColor ? m_startColor : plan.colors[static_cast<size_t>(chance() * static_cast<float>(plan.colors.size()))];
    m_particles.push_back(one);
}

void ParticleSystem::draw(Canvas& canvas, const Affine& toPixels) {
    const EmitterPlan& plan = *m_plan;
    if (!plan.picture) return;
    for (const Particle& one : m_particles) {
        const float at = one.age / one.life;
        Color color = one.color;
        color.a *= plan.alpha(at);
        const float size = one.size * plan.sizes(at);
        if (color.a <= 0 || size <= 0) continue;
        float angle = one.angle, width = size * plan.aspect;
        if (plan.aligned) angle += std::atan2(one.speed.y, one.speed.x) * 57.29578f - 90;
        if (plan.flip.to > 0) width *= std::cos(one.flip * 6.2831853f * plan.flip.to);
        canvas.sprite(*plan.picture,
                      Affine::translation(one.position.x, one.position.y) * Affine::rotation(angle) *
                          Affine::scaling(width, -size),
                      color, plan.glow);
    }
}

// ---- Effects

static std::map<std::string, std::shared_ptr<const EffectPlan>, std::less<>>& knownEffects() {
    static std::map<std::string, std::shared_ptr<const EffectPlan>, std::less<>> all;
    return all;
}

static std::shared_ptr<const EffectPlan> planOf(std::string_view name) {
    const auto known = knownEffects().find(name);
    return known != knownEffects().end() ? known->second : knownEffects().emplace(name, readEffect(name)).first->second;
}

Routine Effects::prepareAll() {
    constexpr int filesAFrame = 8;
    int count = 0;
    for (const std::string& file : Assets::list("effects", "*.txt")) {
        planOf(std::string_view(file).substr(0, file.size() - 4));
        if (++count % filesAFrame == 0) co_await NextFrame();
    }
}

Node* Effects::create(std::string_view name, Node* parent) {
    const std::shared_ptr<const EffectPlan> effect = planOf(name);
    Node* root = Node::create(std::string(name), parent);
    if (!effect) return root;
    if (effect->heading) root->add<Heading>();
    // Make the other emitters children of the first one. Activating or playing the first one then affects all.
    Node* leader = nullptr;
    for (const std::shared_ptr<const EmitterPlan>& plan : effect->emitters) {
        Node* made = Node::create(plan->name, leader ? leader : root);
        if (!leader) {
            const float scale = 1 / effect->unit;
            made->setLocalScale({scale, scale, 1});
            leader = made;
        }
        made->add<ParticleSystem>(plan);
    }
    return root;
}

bool Effects::has(std::string_view name) {
    const auto known = knownEffects().find(name);
    if (known != knownEffects().end()) return known->second != nullptr;
    return Files::isSafeName(name) && Assets::exists("effects/" + std::string(name) + ".txt");
}

void Effects::reload() {
    knownEffects().clear();
}

}  // namespace engine
