#pragma once

#include <vector>

#include "engine/scene/behaviour.h"

namespace engine {
class Beam;
class ParticleSystem;
}  // namespace engine

// Draws a beam along its nodes. Doesn't move the beam while one of them is missing.
class LineRenderMgr : public engine::Behaviour {
  public:
    std::vector<engine::Ref<engine::Node>> Trans;  // the beam's start and end
    engine::Ref<engine::Beam> _lineRenderer;

  protected:
    void update() override;
};

// Destroys its node after `endlife` seconds.
class Fxlife : public engine::Behaviour {
  public:
    float endlife = 2;
    float currLife = 0;
    void stopCallback();

  protected:
    void update() override;
};

// Deactivates its node when all particle systems have stopped.
class ParticleSystemListener : public engine::Behaviour {
  public:
    std::vector<engine::Ref<engine::ParticleSystem>> particleSystems;

  protected:
    void update() override;
};
