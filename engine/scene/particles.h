#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/scene/renderer.h"
#include "engine/scene/routine.h"

namespace engine {

struct EmitterPlan;

// The particles of one emitter of an effect file. Each time its node becomes active, it plays from the start, until its
// duration is over or it is stopped.
class ParticleSystem : public Renderer {
  public:
    explicit ParticleSystem(std::shared_ptr<const EmitterPlan> plan);

    // Restarts this emitter and all active ones below its node.
    void play();
    // Stops the same emitters. They emit no more particles, and the existing ones live on.
    void stop();
    // True after stop(), or once the duration is over and all particles are gone.
    bool isStopped() const { return !m_playing; }

    // These settings can be changed only while the emitter is stopped.
    void setDuration(double seconds);
    void setLooping(bool looping);
    // Replaces the effect file's colours.
    void setStartColor(Color color);

    int particleCount() const { return static_cast<int>(m_particles.size()); }
    void draw(Canvas& canvas, const Affine& toPixels) override;

  protected:
    void onEnable() override;
    void onDisable() override;
    void update() override;
    Behaviour* copy() const override;

  private:
    struct Particle {
        Vec2 position, speed;
        float age = 0, life = 1, size = 1, angle = 0, spin = 0, flip = 0;
        Color color;
    };
    void begin();
    void follow();
    void step(double seconds);
    void emit(float age);
    bool mayChange(const char* what) const;

    std::shared_ptr<const EmitterPlan> m_plan;
    std::vector<Particle> m_particles;
    double m_duration = 1, m_time = 0, m_due = 0;
    bool m_looping = false, m_playing = false;
    int m_born = 0;
    // For trails and for particles that stay behind.
    bool m_placed = false;
    Affine m_place;      // the node's transform in the world in this frame
    Vec2 m_before;       // the node's position a frame ago, in its present coordinates
    double m_frame = 0;  // seconds of this frame
    double m_left = 0;   // the part of them after the current step
    bool m_ownColor = false;
    Color m_startColor;
};

// Creates effects from `<content>/effects/<name>.txt`.
class Effects {
  public:
    // Creates a node with the file's emitters below it. If the file is missing, the node is empty and a warning logged.
    static Node* create(std::string_view name, Node* parent = nullptr);
    static bool has(std::string_view name);
    // Preloads all effect files, a few a frame, so that no effect has to be read when it is shown.
    static Routine prepareAll();
    // Clears the cache, so that changed files are read again.
    static void reload();
};

}  // namespace engine
