#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "engine/scene/renderer.h"
#include "engine/toolkit/component.h"
#include "engine/toolkit/property.h"

namespace engine {

// Shows a component of the UI toolkit in the scene, such as a hero or a chest. The component's pivot is at the node's
// position, and 100 of its units are 1 unit of the scene. Its controller "side" has the page "front" while the node
// faces the camera, otherwise "back". Neither side is drawn mirrored.
class Figure : public Renderer {
  public:
    Figure(std::string_view package, std::string_view component);

    // Returns the component, which is destroyed with the figure. Returns null if the package has no such component.
    ui::Component* body() const { return m_body.get(); }

    // Sets a parameter of the shader. "_DissolveAmount", from 0 (intact) to 1 (gone), is reset when the figure is
    // enabled. "_Brightness" is between -1 (black) and 1 (white). Others have no effect.
    void setFloat(std::string_view name, float value);
    // Knows the shaders "DG/toon" (normal), "DG/toon_gray" and "Card/c_ice" (frozen). Returns false and changes nothing
    // for any other name.
    bool setShader(std::string_view name);

    void draw(Canvas& canvas, const Affine& toPixels) override;

  protected:
    void onEnable() override;
    void onDestroy() override;

  private:
    friend class Animator;
    // A property that the clips animate. When a new clip starts, the property blends from its value at that time.
    struct AnimatedProperty {
        Ref<ui::Widget> widget;
        ui::Property property;
        ui::PropertyValue layoutValue, startValue;
    };
    void returnToRestPose();
    ui::PropertyValue blendedValue(const AnimatedProperty& part) const;

    Ref<ui::Component> m_body;
    std::vector<AnimatedProperty> m_animated;
    double m_blendStart = -1;
    int m_enableCount = 0;  // how often the figure was enabled
};

// Plays the clips of the node's figure, one at a time. Clips are the transitions of the figure's component. "idle" and
// "run" repeat, "death" and "open" keep their last frame, and all others are followed by "idle". Each clip starts from
// the pose in the layout. A hook in a clip calls the method of that name on the node's behaviours. Disabling the
// animator freezes the figure. After the figure was disabled, it starts again with "idle".
class Animator : public Behaviour {
  public:
    // Starts a clip by a trigger ("IsAtk", "IsHit", "IsStand", "IsRun" or "IsDie") or by the clip's own name.
    void setTrigger(std::string_view trigger);
    // "Death" starts the clip "death", and "openbox" starts "open". False returns to "idle".
    void setBool(std::string_view name, bool value);
    void play(std::string_view clip);
    void setSpeed(double speed);

    std::vector<std::string> clips() const;
    // Returns the clip's duration in seconds, or 0 if there is no such clip.
    double length(std::string_view clip) const;
    bool isPlaying(std::string_view clip) const { return m_clip == clip; }
    // Freezes the figure at a moment of a clip.
    void freezeAt(int clip, double second);

  protected:
    void onEnable() override;
    void onDisable() override;

  private:
    Figure* figure() const;
    ui::Transition* transition(std::string_view clip) const;
    void connectHooks();

    std::string m_clip;
    double m_speed = 1;
    int m_enableCount = 0;  // of the figure, when this animator was last enabled
    bool m_hooksConnected = false;
};

}  // namespace engine
