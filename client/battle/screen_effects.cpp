/*
 * Fits textures and images to the screen and brings a camera's picture into the UI. The two Sobel
 * behaviours repeat their start on each update, so they follow a change of the screen size.
 * CurScreenRender::ShowIn builds a node that holds the link between camera and loader: awake
 * connects both to a new texture, update ends the node when the loader is gone, and onDestroy
 * frees the camera.
 */
#include "client/battle/screen_effects.h"

#include "engine/device/device.h"
#include "engine/render/render_texture.h"
#include "engine/scene/camera.h"
#include "engine/scene/node.h"
#include "engine/scene/screen_image.h"
#include "engine/script/operation.h"

using engine::Camera;
using engine::Device;
using engine::Node;
using engine::RenderTexture;
using engine::ScreenImage;

void SobelCamer::start() {
    const Camera* camera = node()->getBehaviour<Camera>();
    if (camera && camera->targetTexture) camera->targetTexture->setSize(Device::screenWidth(), Device::screenHeight());
}

// Frees the texture's memory between fights, when nothing is drawn into it.
void SobelCamer::onDisable() {
    const Camera* camera = node()->getBehaviour<Camera>();
    if (camera && camera->targetTexture) camera->targetTexture->release();
}

void SobelContentSize::start() {
    if (auto* image = node()->getBehaviour<ScreenImage>())
        image->size = {static_cast<float>(Device::screenWidth()), static_cast<float>(Device::screenHeight())};
}

void CurScreenRender::awake() {
    if (!m_camera) return;
    // Frees the memory of the texture that the camera used so far, as the next lines replace it.
    if (m_camera->targetTexture) m_camera->targetTexture->release();
    m_texture = std::make_shared<RenderTexture>(Device::screenWidth(), Device::screenHeight());
    m_camera->targetTexture = m_texture;
    if (auto* image = node()->getBehaviour<ScreenImage>()) image->texture = m_texture;
    if (m_loader) m_loader->setPicture(m_texture->picture());
}

void CurScreenRender::update() {
    if (m_loader.hasLostTarget()) return node()->destroy();
    if (m_texture) m_texture->setSize(Device::screenWidth(), Device::screenHeight());
}

void CurScreenRender::onDestroy() {
    Behaviour::onDestroy();
    // The camera is only reset if it still draws into this texture. If a second CurScreenRender
    // has taken over the same camera, the end of the first one leaves the newer texture in place.
    if (m_camera && m_camera->targetTexture == m_texture) m_camera->targetTexture = nullptr;
}

static Camera* findOrCreateCamera(const std::string& name) {
    if (const Node* existing = Node::find(name)) return existing->getBehaviour<Camera>();
    // Only the stage camera is created on demand. Any other name must belong to an existing node,
    // or ShowIn returns false.
    if (name != "Stage Camera") return nullptr;
    auto* stage = Node::create(name)->addBehaviour<Camera>();
    stage->showsUi = true;
    return stage;
}

bool CurScreenRender::ShowIn(ui::Loader& loader, const std::string& camera) {
    Camera* found = findOrCreateCamera(camera);
    if (!found) return false;
    Node* holder = Node::create("CurScreenRender");
    // The node stays inactive until both fields are set, because awake reads them. If awake ran as
    // soon as the behaviour was added, it would find no camera and return without a texture.
    holder->setActive(false);
    auto* made = holder->addBehaviour<CurScreenRender>();
    made->m_camera = found;
    made->m_loader = &loader;
    holder->setActive(true);
    return true;
}

OFFER(CurScreenRender::ShowIn);
