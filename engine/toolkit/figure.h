#pragma once

#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "engine/scene/renderer.h"
#include "engine/toolkit/component.h"
#include "engine/toolkit/property.h"

namespace engine {

// A component of the UI toolkit that stands in the scene, its pivot at the node's place: a hero, a chest. 100 of its
// units are 1 of the scene. Its controller "side" shows "back" while the node looks away from the camera, and "front",
// never mirrored, while it looks towards it.
class Figure : public Renderer {
  public:
    Figure(std::string package, std::string component);

    // Ends with the figure. Null, with a line in the log, when there is no such component.
    ui::Component* body() const { return m_body.get(); }

    // "_DissolveAmount" 0 whole to 1 gone, and 0 again when the figure comes to the scene; "_Brightness" -1 black to 1
    // white. Others are kept and change nothing.
    void setFloat(std::string_view name, float value);
    float number(std::string_view name) const;
    // "DG/toon" as it is, "DG/toon_gray" without colour, "Card/c_ice" under ice. False, and no change, for any other.
    bool setShader(std::string_view name);

    void draw(Canvas& canvas, const Affine& toPixels) override;

  protected:
    void onEnable() override;
    void onDestroy() override;
    Behaviour* copy() const override;

  private:
    friend class Animator;
    // Something that its clips change, with its value in the layout and the one from which it glides.
    struct Part {
        Ref<ui::Widget> widget;
        ui::Property property;
        ui::PropertyValue rest, from;
    };
    void rest();  // back into the layout's pose, gliding
    ui::PropertyValue shown(const Part& part) const;

    const std::string m_package, m_component;
    Ref<ui::Component> m_body;
    std::vector<Part> m_parts;
    std::map<std::string, float, std::less<>> m_numbers;
    double m_restedAt = -1;
    int m_shows = 0;  // how often it came to the scene
};

// Plays the transitions of the figure on its node, one at a time: "idle" and "run" go round, "death" and "open" keep
// their last picture, all others go on with "idle". Each begins from the layout's own pose. A hook in a transition
// calls the method of its name on the node's behaviours. Disabled, it holds the figure as it stands. A figure that
// comes back to the scene begins with "idle".
class Animator : public Behaviour {
  public:
    // "IsAtk", "IsHit", "IsStand", "IsRun", "IsDie", or a clip's own name. Starts the clip anew.
    void setTrigger(std::string_view trigger);
    // "Death" plays "death" and "openbox" "open"; off, they end it.
    void setBool(std::string_view name, bool value);
    void play(std::string_view clip);
    void setSpeed(double speed);

    std::vector<std::string> clips() const;
    // Seconds; 0 for a clip that it lacks.
    double length(std::string_view clip) const;
    bool isPlaying(std::string_view clip) const { return m_clip == clip; }
    // Holds the figure as it stands at a moment of a clip.
    void pose(int clip, double second);
    // Called each time the clip begins; replaced when set again.
    void onEnter(std::string_view clip, Action<> action);

  protected:
    void onEnable() override;
    void onDisable() override;
    Behaviour* copy() const override;

  private:
    Figure* figure() const;
    ui::Transition* transition(std::string_view clip) const;
    void begin(std::string_view clip);
    void listen();  // to the clips' hooks, once

    std::string m_clip;
    std::map<std::string, Action<>, std::less<>> m_entered;
    double m_speed = 1;
    int m_shows = 0;  // the figure's, when it last began
    bool m_listens = false;
};

}  // namespace engine
