/*
 * Drives the moving parts of a battle from one update(): flights first, then the node's position,
 * the game's own OnUpdate(), the frame rate and the shaking. Flights wait in a static list that
 * AddToBezier() fills, so they can be added without an instance but advance only while one is
 * updated. The camera is looked up once, in start(), and both the position and the shaking depend
 * on it.
 */
#include "client/battle/align_camera.h"

#include <cstdio>

#include "client/battle/board/game_play_controller.h"
#include "client/battle/board/pieces_spawn.h"
#include "client/core/game_config.h"
#include "engine/base/clock.h"
#include "engine/base/random.h"
#include "engine/device/device.h"
#include "engine/scene/camera.h"

using namespace engine;

void AlignCamera::start() {
    FindCamera();
    Device::setTargetFrameRate(60);
}

// Takes the camera of piecesSpawn, or else the node "GameCamera" beside this one. That node stays inactive until a
// battle begins.
void AlignCamera::FindCamera() {
    if (!RenderCamera && piecesSpawn::exists()) RenderCamera = piecesSpawn::inst().m_sainCamera;
    if (RenderCamera || !node()->parent()) return;
    RenderCamera = node()->parent()->child("GameCamera");
    Camera* camera = RenderCamera ? RenderCamera->getBehaviour<Camera>() : nullptr;
    if (!camera) return;
    RenderCamera->setActive(false);
    camera->setEnabled(true);
}

// Restarts the measurement, so that the time while this was disabled doesn't count as one slow frame.
void AlignCamera::onEnable() {
    f_LastInterval = Clock::sinceStart();
    i_Frames = 0;
}

// Places the control points at a quarter and three quarters of the way, then shifts both by the
// same bend. From (0,0,0) to (4,0,0), moveLeft gives (3,0,-4) and (5,0,-4). Even moveStright bends
// along z, though not sideways.
void AlignCamera::GetMCtrl(Vec3 start, Vec3 end, Vec3& control0, Vec3& control1, BezierMoveType type) {
    Vec3 bend{0, 0, -4};
    if (type == BezierMoveType::moveLeft) bend.x = 2;
    if (type == BezierMoveType::moveRight) bend.x = -2;
    control0 = start + (end - start) * 0.25f + bend;
    control1 = start + (end - start) * 0.75f + bend;
}

// Cubic Bézier curve: t = 0 gives p0, t = 1 gives p1, and at 0.5 the weights are 1/8, 3/8, 3/8 and
// 1/8. Both end points come before the control points in the arguments.
Vec3 AlignCamera::GetBezierPos(float t, Vec3 p0, Vec3 p1, Vec3 c0, Vec3 c1) {
    const float s = 1 - t;
    return p0 * (s * s * s) + c0 * (3 * t * s * s) + c1 * (3 * t * t * s) + p1 * (t * t * t);
}

void AlignCamera::AddToBezier(Node* object, Vec3 start, Vec3 end, float fTotalTime, BezierMoveType type) {
    BezierTask task{object, start, end, {}, {}, fTotalTime, 0};
    GetMCtrl(start, end, task.Ctrl0Vec, task.Ctrl1Vec, type);
    object->setPosition(start);
    // Two tasks for one object would both set its position in each frame, so the older one goes.
    std::erase_if(m_BezierTask, [&](const BezierTask& one) { return one.object.get() == object; });
    m_BezierTask.push_back(task);
}

// Runs the first three quarters of the task's time 1.3 times faster and the rest 1.3 times slower.
// A flight of 1 second therefore takes about 0.75 / 1.3 + 0.25 * 1.3 = 0.9 seconds.
void AlignCamera::Fly(float seconds) {
    for (BezierTask& task : m_BezierTask) {
        const bool fast = task.fUsedTime <= 0.75f * task.fTotalTime;
        task.fUsedTime += fast ? seconds * 1.3f : seconds / 1.3f;
        if (!task.object) continue;
        const float t = task.fUsedTime / task.fTotalTime;
        task.object->setPosition(t >= 1 ? task.DestVec
                                        : GetBezierPos(t, task.SourVec, task.DestVec, task.Ctrl0Vec, task.Ctrl1Vec));
    }
    // Removes finished flights and those whose object is gone, after the loop, because erasing
    // inside it would upset the iteration.
    std::erase_if(m_BezierTask,
                  [](const BezierTask& task) { return !task.object || task.fUsedTime >= task.fTotalTime; });
}

void AlignCamera::update() {
    const float seconds = static_cast<float>(Clock::deltaTime());
    Fly(seconds);
    checktime -= seconds;
    // Starts at 0, so the node is placed as soon as time has passed, and then about every 2
    // seconds.
    if (checktime < 0) {
        if (RenderCamera) node()->setPosition(RenderCamera->position() + Vec3{0, 0, 24});
        checktime = 2;
    }
    GamePlayController::inst().OnUpdate();

    ++i_Frames;
    const double now = Clock::sinceStart();
    // Averages over at least half a second: 33 frames in 0.55 seconds give 60. Until the next
    // result f_Fps keeps the last one.
    if (now > f_LastInterval + f_UpdateInterval) {
        f_Fps = static_cast<float>(i_Frames / (now - f_LastInterval));
        i_Frames = 0;
        f_LastInterval = now;
    }
    ShakeCamera(seconds);
}

void AlignCamera::StartShakeCamera(float strength) {
    selfCamera = RenderCamera ? RenderCamera->getBehaviour<Camera>() : nullptr;
    if (!selfCamera) return;
    selfCamera->viewport = {0, 0, 1, 1};
    isshakeCamera = true;
    shakeTime = setShakeTime;
    // Already longer than one step of 1/45 second, so the first ShakeCamera() moves the picture at
    // once.
    frameTime = 0.03f;
    shakeDelta = 0.02f * strength;
}

void AlignCamera::ShakeCamera(float seconds) {
    if (!isshakeCamera || shakeTime <= 0 || !selfCamera) return;
    // Time drains 1.5 times faster than it passes, so the default 0.2 lasts about 0.13 seconds.
    shakeTime -= seconds * 1.5f;
    if (shakeTime <= 0) {
        isshakeCamera = false;
        selfCamera->viewport = {0, 0, 1, 1};
        return;
    }
    frameTime += seconds;
    if (1 / shakeFps >= frameTime) return;
    frameTime = 0;
    // Falls from near 1 towards 0, so the shaking dies away; with 0.1 of 0.2 left, offsets are
    // halved.
    const float fading = shakeTime / setShakeTime;
    const auto offset = [this, fading] {
        const float push = shakeLevel * static_cast<float>(randomInt(2, 7)) / 10;
        return shakeDelta * fading * ((randomInt(0, 2) ? 1.f : -1.f) + push);
    };
    selfCamera->viewport = {offset(), offset(), 1, 1};
}

void AlignCamera::SetFPS(const std::string& func) {
    char rate[32];
    std::snprintf(rate, sizeof rate, "%.2f", f_Fps);
    m_SetFPS += "调用方法:" + func + "当前帧数：FPS:" + rate + "\n";
}

void AlignCamera::CheckFPS() {
    GamePlayController& battle = GamePlayController::inst();
    // Nothing here sets m_PowerOpen again, so the effects stay hidden even if the rate recovers.
    if (f_Fps < 50) GameConfig::m_PowerOpen = false;
    if (GameConfig::m_PowerOpen) {
        battle.OpenBattleBloom();
        battle.OpenBattleShadow();
    } else {
        battle.CloseBattleBloom();
        battle.CloseBattleShadow();
    }
}

// FindCamera() prefers this node, but only finds it if this has run before AlignCamera::start().
void InitCameraContro::start() {
    piecesSpawn::inst().m_sainCamera = node();
}

OFFER(AlignCamera::SetFPS);
