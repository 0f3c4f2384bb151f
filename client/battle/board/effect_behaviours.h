#pragma once

#include <vector>

#include "engine/scene/behaviour.h"

namespace engine {
class Beam;
class ParticleSystem;
}  // namespace engine

// Leads a beam through its nodes, and leaves it where it is while one of them is missing.
class LineRenderMgr : public engine::Behaviour {
  public:
    std::vector<engine::Ref<engine::Node>> Trans;  // start and end
    engine::Ref<engine::Beam> _lineRenderer;

  protected:
    void update() override;
};

// Ends its node after a while.
class Fxlife : public engine::Behaviour {
  public:
    float endlife = 2;
    float currLife = 0;
    void stopCallback();

  protected:
    void update() override;
};

// Switches its node off when all its effects have stopped.
class ParticleSystemListener : public engine::Behaviour {
  public:
    std::vector<engine::Ref<engine::ParticleSystem>> particleSystems;

  protected:
    void update() override;
};
