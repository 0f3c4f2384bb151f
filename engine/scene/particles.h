#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/scene/renderer.h"
#include "engine/scene/routine.h"

namespace engine {

struct EmitterPlan;

// Many small pictures that are born, move and fade, as an effect file plans it. It plays when its node becomes active,
// from the start each time, until its duration is over or it is stopped.
class ParticleSystem : public Renderer {
  public:
    explicit ParticleSystem(std::shared_ptr<const EmitterPlan> plan);

    // Starts this system and all systems below its node from the beginning.
    void play();
    // Stops the same systems. They emit no new particles; existing ones live to their end.
    void stop();
    // Whether it was stopped, or has played to its end.
    bool isStopped() const { return !m_playing; }

    // Only while it is stopped.
    void setDuration(double seconds);
    void setLooping(bool looping);
    // Takes the place of the file's own colours.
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
    // For what stays behind.
    bool m_placed = false;
    Affine m_place;      // in the world, when it was last moved
    Vec2 m_before;       // its place a frame ago, seen from now
    double m_frame = 0;  // seconds of this frame
    double m_left = 0;   // of them, what the present step leaves
    bool m_ownColor = false;
    Color m_startColor;
};

// Effects out of `<content>/effects/<name>.txt`.
class Effects {
  public:
    // A node with one child for each emitter of the file. Without a good file the node is empty, with a line in the
    // log.
    static Node* create(std::string_view name, Node* parent = nullptr);
    static bool has(std::string_view name);
    // Reads all files, a few a frame, so that none is read when it is to be seen.
    static Routine prepareAll();
    // Forgets the files that were read, so that changed ones are read again.
    static void reload();
};

}  // namespace engine
