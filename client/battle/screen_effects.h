#pragma once

#include <memory>
#include <string>

#include "engine/scene/behaviour.h"
#include "engine/toolkit/loader.h"

namespace engine {
class Camera;
class RenderTexture;
}  // namespace engine

// Keeps the target texture of the camera on its node as large as the screen.
class SobelCamer : public engine::Behaviour {
  protected:
    void start() override;
    void update() override { start(); }
    void onDisable() override;
};

// Keeps the screen image on its node as large as the screen.
class SobelContentSize : public engine::Behaviour {
  protected:
    void start() override;
    void update() override { start(); }
};

// Makes a camera draw into a texture, and shows the texture in the screen image on its node or in a UI loader. When it
// is destroyed, the camera draws on the screen again.
class CurScreenRender : public engine::Behaviour {
  public:
    engine::Ref<engine::Camera> m_camera;

    // Shows a camera's picture in a UI loader until the loader is disposed. `camera` is "GameCamera" for the battle or
    // "Stage Camera" for all windows. Returns false if there is no such camera.
    static bool ShowIn(ui::Loader& loader, const std::string& camera);

  protected:
    void awake() override;
    void update() override;
    void onDestroy() override;

  private:
    std::shared_ptr<engine::RenderTexture> m_texture;
    engine::Ref<ui::Loader> m_loader;
};
