#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/scene/renderer.h"
#include "engine/scene/routine.h"

namespace engine {

struct EmitterSettings;

// Emits and draws the particles of one emitter of an effect file. The emitter starts again each time its node becomes
// active. It ends after its duration, unless it loops, or when stop() is called.
class ParticleSystem : public Renderer {
  public:
    explicit ParticleSystem(std::shared_ptr<const EmitterSettings> settings);

    // Restarts this emitter and all active emitters below its node.
    void play();
    // Stops this emitter and all emitters below its node. Existing particles live on.
    void stop();
    // Returns true after stop(), or once the duration is over and all particles are gone.
    bool isStopped() const { return !m_playing; }

    int particleCount() const { return static_cast<int>(m_particles.size()); }
    void draw(Canvas& canvas, const Affine& toPixels) override;

  protected:
    void onEnable() override;
    void onDisable() override;
    void update() override;

  private:
    struct Particle {
        Vec2 position, speed;
        float age = 0, life = 1, size = 1, angle = 0, spin = 0, flip = 0;
        Color color;
    };
    void restart();
    void trackMovement();
    void step(double seconds);
    void emit(float age);

    std::shared_ptr<const EmitterSettings> m_settings;
    std::vector<Particle> m_particles;
    double m_time = 0, m_pendingBirths = 0;
    bool m_playing = false;
    int m_emittedCount = 0;
    // The node's movement. Trails and particles that stay behind depend on it.
    bool m_hasTransform = false;
    Affine m_transform;         // the node's world transform in this frame
    Vec2 m_lastPosition;        // the node's position in the last frame, in its current local coordinates
    double m_frameSeconds = 0;  // duration of this frame in seconds
    double m_remaining = 0;     // seconds of this frame that are left after the current step
};

// Creates effects from `<content>/effects/<name>.txt`.
class Effects {
  public:
    // Creates a node with the file's emitters below it. Without such a file, logs a warning and adds no emitters.
    static Node* create(std::string_view name, Node* parent = nullptr);
    static bool has(std::string_view name);
    // Preloads all effect files, a few in each frame, so that no effect has to wait for its file when it is shown.
    static Routine preloadAll();
    // Clears the cache, so that changed files are read again.
    static void clearCache();
};

}  // namespace engine
