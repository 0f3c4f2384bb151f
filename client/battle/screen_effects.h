#pragma once

#include <memory>
#include <string>

#include "engine/scene/behaviour.h"
#include "engine/toolkit/loader.h"

namespace engine {
class Camera;
class RenderTexture;
}  // namespace engine

// Beside a camera: its texture is as large as the screen.
class SobelCamer : public engine::Behaviour {
  protected:
    void start() override;
    void update() override { start(); }
    void onDisable() override;
    Behaviour* copy() const override { return new SobelCamer; }
};

// Beside a screen image: it covers the screen.
class SobelContentSize : public engine::Behaviour {
  protected:
    void start() override;
    void update() override { start(); }
    Behaviour* copy() const override { return new SobelContentSize; }
};

// Has a camera draw into a texture as large as the screen, and gives it to the screen image beside this. The camera
// draws on the screen again when this ends.
class CurScreenRender : public engine::Behaviour {
  public:
    engine::Ref<engine::Camera> m_camera;

    // The same for a loader, until that is disposed: "GameCamera" shows the battle, "Stage Camera" all windows. False
    // when there is no such camera.
    static bool ShowIn(ui::Loader& loader, const std::string& camera);

  protected:
    void awake() override;
    void update() override;
    void onDestroy() override;
    Behaviour* copy() const override;

  private:
    std::shared_ptr<engine::RenderTexture> m_texture;
    bool m_hasLoader = false;
    engine::Ref<ui::Loader> m_loader;
};
