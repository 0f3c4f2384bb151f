#include "client/battle/board/effects.h"

#include "client/battle/board/effect_behaviours.h"
#include "engine/base/clock.h"
#include "engine/scene/beam.h"
#include "engine/scene/node.h"
#include "engine/scene/particles.h"
#include "engine/scene/renderer.h"
#include "engine/scene/templates.h"

using engine::Node;
using engine::Vec3;

namespace effects {

Node* spawn(int id, FightRecType kind, const std::string& templateName, Node* parent) {
    Node* effect = piecesSpawn::inst().GetHeroObject(id, kind);
    if (!effect) effect = engine::Templates::make(templateName, parent);
    effect->setParent(parent, false);
    effect->setActive(true);
    return effect;
}

void replay(Node* effect) {
    effect->setActive(false);
    effect->setActive(true);
}

bool aimBeam(Node* effect, Vec3 from, Vec3 to) {
    auto* line = effect->findInTree<LineRenderMgr>(true);
    if (!line || line->Trans.size() < 2 || !line->Trans[0] || !line->Trans[1]) return false;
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

}  // namespace effects

void LineRenderMgr::update() {
    if (!_lineRenderer) return;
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
    for (const auto& one : particleSystems)
        if (one && !one->isStopped()) return;
    node()->setActive(false);
}
