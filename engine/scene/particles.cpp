/*
 * Simulates 2D particles, draws them and builds node trees for effects from parsed effect files.
 * Each frame, update() records the node's movement if the settings need it, then splits the frame
 * into steps. step() moves the particles, removes expired ones and decides how many emit() has to
 * add. Particles are kept in the emitter's local coordinates, so draw() relies on the canvas
 * transform that its caller has set. Emitters share their cached settings as read-only data.
 */
#include "engine/scene/particles.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <utility>

#include "engine/base/clock.h"
#include "engine/files/assets.h"
#include "engine/files/files.h"
#include "engine/render/canvas.h"
#include "engine/scene/effect_file.h"
#include "engine/scene/node.h"

namespace engine {

// Returns a random number from 0 to 1. Particles have a generator of their own, so that they don't change the random
// numbers of the game. Its seed is fixed, so that tests get the same picture each time.
static float randomFraction() {
    // The state must not be zero, because the shifts would keep it at zero. The top 24 bits
    // divided by 2 to the power of 24 give a fraction that is always less than 1, so it can pick
    // an array index.
    static uint32_t state = 0x9e3779b9;
    state ^= state << 13;
    state ^= state >> 17;
    state ^= state << 5;
    return static_cast<float>(state >> 8) / 16777216.f;
}

static float randomInRange(const Range& range) {
    return range.from + (range.to - range.from) * randomFraction();
}

ParticleSystem::ParticleSystem(std::shared_ptr<const EmitterSettings> settings) : m_settings(std::move(settings)) {}

void ParticleSystem::play() {
    for (Node* one : node()->withDescendants())
        if (auto* system = one->getBehaviour<ParticleSystem>(); system && one->isActiveInScene()) system->restart();
}

void ParticleSystem::restart() {
    m_particles.clear();
    // A delay of 0.5 starts the clock at -0.5, and step() emits nothing until it is above 0. A
    // negative delay starts it at 0; the loop below then needs m_playing to be true and
    // m_frameSeconds to be 0, so that movement is ignored.
    m_time = -std::max(m_settings->delay, 0.0);
    m_pendingBirths = 0;
    m_emittedCount = 0;
    m_hasTransform = false;
    m_frameSeconds = 0;
    m_playing = true;
    // With a negative delay, the effect starts as if it had already been running for that time.
    for (double left = -m_settings->delay; left > 0; left -= 1 / 30.0) step(1 / 30.0);
}

void ParticleSystem::stop() {
    for (Node* one : node()->withDescendants())
        if (auto* system = one->getBehaviour<ParticleSystem>()) system->m_playing = false;
}

void ParticleSystem::onEnable() {
    play();
}

void ParticleSystem::onDisable() {
    m_playing = false;
    m_particles.clear();
}

void ParticleSystem::update() {
    m_frameSeconds = Clock::deltaTime();
    if (m_settings->staysBehind || m_settings->trail > 0) trackMovement();
    // Divide long frames into short steps, so that particles move in the same way at any frame rate.
    for (m_remaining = m_frameSeconds; m_remaining > 1e-6;) {
        // A frame of 0.05 seconds becomes steps of 0.033 and 0.017. m_remaining is reduced before
        // the step because emit() reads it as the time between the end of the step and the end of
        // the frame.
        const double now = std::min(m_remaining, 1 / 30.0);
        m_remaining -= now;
        step(now);
    }
}

// Stores how the node has moved since the last frame. If the effect has `staysBehind`, converts the particles to the
// node's new coordinates, so that they stay where they are in the world.
void ParticleSystem::trackMovement() {
    const Affine worldTransform = flatWorldTransform(node());
    // Maps the node's previous local coordinates to its current ones, or is the identity in the
    // first frame. If the node moves 2 units to the right without turning or scaling,
    // m_lastPosition is (-2, 0), and a particle at (0, 0) goes there too.
    const Affine toCurrent = worldTransform.inverse() * (m_hasTransform ? m_transform : worldTransform);
    m_lastPosition = toCurrent * Vec2{};
    m_transform = worldTransform;
    if (!std::exchange(m_hasTransform, true) || !m_settings->staysBehind) return;
    for (Particle& one : m_particles) {
        // The translation must not change a speed. Converting the point one second ahead and
        // subtracting the converted position leaves just rotation and scale.
        const Vec2 ahead = toCurrent * (one.position + one.speed);
        one.position = toCurrent * one.position;
        one.speed = ahead - one.position;
    }
}

void ParticleSystem::step(double seconds) {
    const EmitterSettings& settings = *m_settings;
    const auto dt = static_cast<float>(seconds);
    const float slower = std::exp(-settings.drag * dt);
    for (Particle& one : m_particles) {
        one.age += dt;
        one.speed = (one.speed + settings.gravity * dt) * slower;
        one.position = one.position + one.speed * dt;
        one.angle += one.spin * dt;
        one.flip += dt;
    }
    // This comes before the check of m_playing, so that particles of a stopped emitter still age
    // and disappear.
    std::erase_if(m_particles, [](const Particle& one) { return one.age >= one.life; });
    if (!m_playing) return;

    const double previousTime = m_time;
    m_time += seconds;
    if (m_time <= 0) return;
    // The interval includes its start but not its end, so that consecutive steps don't repeat a
    // burst. A burst at 0.5 in a step from 0.48 to 0.51 gives particles that are 0.01 seconds old.
    const auto emitBurstsSince = [&](double start) {
        for (const EmitterSettings::Burst& burst : settings.bursts)
            if (burst.at >= start && burst.at < m_time)
                for (int i = 0; i < burst.count; ++i) emit(static_cast<float>(m_time) - burst.at);
    };
    if (previousTime < settings.duration) {
        emitBurstsSince(previousTime);
        double births = settings.rate * (std::min(m_time, settings.duration) - std::max(previousTime, 0.0));
        if (settings.trail > 0 && m_frameSeconds > 0) {
            // The distance is in world units, whatever the node's scale, and is shared among the
            // steps by their length. With a trail of 6 and 2 units moved in 0.05 seconds, a step
            // of 0.033 adds 8 births.
            const Vec2 movement = m_transform * m_lastPosition - m_transform * Vec2{};
            births += settings.trail * movement.length() * seconds / m_frameSeconds;
        }
        // The fraction that is left over counts towards the next step. With 0.5 pending and 2
        // births, the loop emits at ages of 0.75 and 0.25 of the step and leaves 0.5.
        m_pendingBirths += births;
        // Particles are born at different times within the step, so each of them starts with a different age.
        for (; m_pendingBirths >= 1; m_pendingBirths -= 1)
            emit(dt * static_cast<float>((m_pendingBirths - 1) / births));
    }
    if (m_time >= settings.duration) {
        if (settings.looping) {
            // Keeps the time beyond the end: with a duration of 1, 1.02 becomes 0.02, and a burst
            // at 0 is emitted at once with that age.
            m_time = std::fmod(m_time, settings.duration);
            emitBurstsSince(0);
        } else if (m_particles.empty()) {
            m_playing = false;
        }
    }
}

void ParticleSystem::emit(float age) {
    const EmitterSettings& settings = *m_settings;
    if (m_particles.size() >= settings.maxParticles) return;
    Particle one;
    one.life = randomInRange(settings.life);
    one.age = std::min(age, one.life * 0.5f);
    // With `spreadsEvenly`, use multiples of the golden ratio: any number of them is spread evenly round the circle.
    const float turn =
        settings.spreadsEvenly ? std::fmod(static_cast<float>(++m_emittedCount) * 0.618034f, 1.f) : randomFraction();
    const float around = turn * 6.2831853f;
    Vec2 away;
    // The square root spreads particles evenly over the area. Without it, half of them would lie
    // in the inner quarter of the circle.
    if (settings.shape == EmitterSettings::Circle)
        away = Vec2{std::cos(around), std::sin(around)} * std::sqrt(randomFraction());
    else if (settings.shape == EmitterSettings::Ring)
        away = {std::cos(around), std::sin(around)};
    else if (settings.shape == EmitterSettings::Box)
        away = {randomFraction() - 0.5f, randomFraction() - 0.5f};
    else if (settings.shape == EmitterSettings::Frame) {
        // Longer edges get more particles. With an extent of 4 by 2, a value of 3 lies on a
        // horizontal edge at x = 0.25 of the width, and 5.4 on a vertical one at y = 0.2 of the
        // height.
        const float alongEdge = randomFraction() * (settings.extent.x + settings.extent.y);
        const float side = randomFraction() < 0.5f ? -0.5f : 0.5f;
        away = alongEdge < settings.extent.x ? Vec2{alongEdge / settings.extent.x - 0.5f, side}
                                             : Vec2{side, (alongEdge - settings.extent.x) / settings.extent.y - 0.5f};
    }
    away = {away.x * settings.extent.x, away.y * settings.extent.y};
    // Below, m_lastPosition is scaled by the share of the frame that follows the birth: with 0.025
    // of 0.05 seconds left, the particle starts halfway back.
    one.position = settings.position + away;
    // The node has moved during this frame. Particles that don't follow it start where it was at their birth.
    if (settings.staysBehind && m_frameSeconds > 0)
        one.position =
            one.position + m_lastPosition * static_cast<float>(std::min((age + m_remaining) / m_frameSeconds, 1.0));
    float direction =
        (settings.direction.from + (settings.direction.to - settings.direction.from) * turn) * 0.017453292f;
    // The exact centre has no outward direction, and atan2 would send all such particles to the
    // right.
    if (settings.outward) direction = away.x == 0 && away.y == 0 ? around : std::atan2(away.y, away.x);
    one.speed = Vec2{std::cos(direction), std::sin(direction)} * randomInRange(settings.speed);
    one.position = one.position + one.speed * one.age;
    one.size = randomInRange(settings.size);
    one.angle = settings.angle.from +
                (settings.angle.to - settings.angle.from) * (settings.spreadsEvenly ? turn : randomFraction());
    one.spin = randomInRange(settings.spin);
    one.flip = randomFraction() * 10;
    one.color = settings.colors[static_cast<size_t>(randomFraction() * static_cast<float>(settings.colors.size()))];
    m_particles.push_back(one);
}

void ParticleSystem::draw(Canvas& canvas, const Affine& toPixels) {
    const EmitterSettings& settings = *m_settings;
    if (!settings.picture) return;
    for (const Particle& one : m_particles) {
        const float at = one.age / one.life;
        Color color = one.color;
        color.a *= settings.alphaByAge(at);
        const float size = one.size * settings.sizeByAge(at);
        if (color.a <= 0 || size <= 0) continue;
        float angle = one.angle, width = size * settings.aspect;
        // Subtracting 90 makes the picture's upper side lead: flying straight up adds no rotation.
        if (settings.alignsToFlight) angle += std::atan2(one.speed.y, one.speed.x) * 57.29578f - 90;
        if (settings.flip.to > 0) width *= std::cos(one.flip * 6.2831853f * settings.flip.to);
        canvas.sprite(*settings.picture,
                      Affine::translation(one.position.x, one.position.y) * Affine::rotation(angle) *
                          Affine::scaling(width, -size),
                      color, settings.glow);
    }
}

// ---- Effects

static std::map<std::string, std::shared_ptr<const EffectSettings>, std::less<>>& effectCache() {
    static std::map<std::string, std::shared_ptr<const EffectSettings>, std::less<>> all;
    return all;
}

static std::shared_ptr<const EffectSettings> loadEffect(std::string_view name) {
    const auto known = effectCache().find(name);
    // A null result is stored as well, so has() and create() treat the effect as missing until
    // clearCache(), even if its file appears later.
    return known != effectCache().end() ? known->second : effectCache().emplace(name, readEffect(name)).first->second;
}

Routine Effects::preloadAll() {
    constexpr int filesAFrame = 8;
    int count = 0;
    for (const std::string& file : Assets::list("effects", "*.txt")) {
        loadEffect(std::string_view(file).substr(0, file.size() - 4));
        if (++count % filesAFrame == 0) co_await NextFrame();
    }
}

Node* Effects::create(std::string_view name, Node* parent) {
    const std::shared_ptr<const EffectSettings> effect = loadEffect(name);
    Node* root = Node::create(std::string(name), parent);
    if (!effect) return root;
    if (effect->heading) root->addBehaviour<HeadingBillboard>();
    // Make the other emitters children of the first one. Activating or playing the first one then affects all.
    Node* firstEmitter = nullptr;
    for (const std::shared_ptr<const EmitterSettings>& settings : effect->emitters) {
        Node* made = Node::create(settings->name, firstEmitter ? firstEmitter : root);
        if (!firstEmitter) {
            // Only the first emitter is scaled, because the others are its children and inherit
            // the scale. A unit of 100 gives 0.01.
            const float scale = 1 / effect->unit;
            made->setLocalScale({scale, scale, 1});
            firstEmitter = made;
        }
        made->addBehaviour<ParticleSystem>(settings);
    }
    return root;
}

bool Effects::has(std::string_view name) {
    const auto known = effectCache().find(name);
    if (known != effectCache().end()) return known->second != nullptr;
    return Files::isSafeName(name) && Assets::exists("effects/" + std::string(name) + ".txt");
}

void Effects::clearCache() {
    effectCache().clear();
}

}  // namespace engine
