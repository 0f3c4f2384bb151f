/*
 * Supplies the board's effects and the behaviours that keep them going or end them. spawn() asks
 * the pool first and falls back to a template, and show() brings either result into the same
 * state; the caller can then aim, restart or sort the effect. After that the behaviours work by
 * themselves in each update: one redraws a beam between its nodes, one destroys its node when its
 * time is up, and one merely deactivates its node, which therefore continues to exist.
 */
#include "client/battle/board/effects.h"

#include "client/battle/board/effect_behaviours.h"
#include "client/battle/board/game_play_controller.h"
#include "client/fight_ui/playui.h"
#include "engine/base/clock.h"
#include "engine/device/device.h"
#include "engine/scene/beam.h"
#include "engine/scene/camera.h"
#include "engine/scene/node.h"
#include "engine/scene/particles.h"
#include "engine/scene/renderer.h"
#include "engine/scene/templates.h"

using engine::Node;
using engine::Vec3;

namespace effects {

// A pooled node may come with another parent or inactive, so both are set here for pooled and new
// nodes alike.
static Node* show(Node* pooled, const std::string& templateName, Node* parent) {
    Node* effect = pooled ? pooled : engine::Templates::make(templateName, parent);
    effect->setParent(parent, false);
    effect->setActive(true);
    return effect;
}

Node* spawn(int id, FightRecType kind, const std::string& templateName, Node* parent) {
    return show(piecesSpawn::inst().GetHeroObject(id, kind), templateName, parent);
}
Node* spawn(const std::string& templateName, Node* parent) {
    return show(piecesSpawn::inst().GetHeroObject(templateName), templateName, parent);
}

void replay(Node* effect) {
    // Switching off first gives an effect that is already active a real change of state, and with
    // it a new start.
    effect->setActive(false);
    effect->setActive(true);
}

bool aimBeam(Node* effect, Vec3 from, Vec3 to) {
    auto* line = effect->findInTree<LineRenderMgr>(true);
    if (!line || line->Trans.size() < 2 || !line->Trans[0] || !line->Trans[1]) return false;
    // Moving the nodes is necessary even though the points are set below: the next
    // LineRenderMgr::update() rebuilds the points from the nodes and would bring the old line
    // back.
    line->Trans[0]->setPosition(from);
    line->Trans[1]->setPosition(to);
    // Set the points now, because a pooled beam would show its old points for a frame.
    if (line->_lineRenderer) line->_lineRenderer->points = {from, to};
    return true;
}

void drawOnTop(Node* effect) {
    constexpr int above = 50;
    engine::setSortingOrder(effect, above);
}

void drawAboveHeroes(Node* effect) {
    constexpr int aboveHeroes = 6;
    engine::setSortingOrder(effect, aboveHeroes);
}

Vec3 basePosition(CampType camp, float distance) {
    const playui* screen = GamePlayController::inst().ui;
    const engine::Camera* camera = engine::Camera::main();
    // Without a screen or a main camera the result is the zero point, which callers can't tell
    // from a real position.
    if (!screen || !camera) return {};
    const ui::Widget* face =
        camp == CampType::Camp_A ? static_cast<ui::Widget*>(screen->mView->m_self_icon) : screen->mView->m_enemy_icon;
    const engine::Vec2 at = face->localToScreen({face->width() / 2, face->height() / 2});
    // Flips y, because the UI measures it from the top and the camera from the bottom. On a screen
    // 2000 high, a face at y = 150 is passed on as 1850.
    return camera->screenToWorld({at.x, static_cast<float>(engine::Device::screenHeight()) - at.y, distance});
}

}  // namespace effects

void LineRenderMgr::update() {
    if (!_lineRenderer) return;
    // The points are collected in a local list, so that an early return leaves the beam's previous
    // points complete.
    std::vector<Vec3> points;
    for (const auto& one : Trans) {
        if (!one) return;
        points.push_back(one->position());
    }
    _lineRenderer->points = std::move(points);
}

void Fxlife::update() {
    currLife += static_cast<float>(engine::Clock::deltaTime());
    if (currLife >= endlife) stopCallback();
}
void Fxlife::stopCallback() {
    node()->destroy();
}

void ParticleSystemListener::update() {
    // Missing systems count as stopped. With an empty list the node is deactivated at the first
    // update.
    for (const auto& one : particleSystems)
        if (one && !one->isStopped()) return;
    node()->setActive(false);
}
