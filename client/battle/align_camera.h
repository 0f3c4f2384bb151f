#pragma once

#include <string>
#include <vector>

#include "client/core/singleton.h"

namespace engine {
class Camera;
}

// A scene object that flies along a Bézier curve.
struct BezierTask {
    engine::Ref<engine::Node> object;
    engine::Vec3 SourVec, DestVec, Ctrl0Vec, Ctrl1Vec;
    float fTotalTime = 0, fUsedTime = 0;
};

enum class BezierMoveType { moveLeft = 0, moveRight = 1, moveStright = 2 };

// Moves heroes and projectiles along curves, shakes the battle's picture, measures the frame rate and calls
// GamePlayController::OnUpdate() in each frame.
class AlignCamera : public SingletonMono<AlignCamera> {
  public:
    engine::Ref<engine::Node> RenderCamera;  // node of the battle's camera
    float f_UpdateInterval = 0.5f;
    float shakeLevel = 6;
    float setShakeTime = 0.2f;
    float shakeFps = 45;
    static inline float f_Fps = 0;

    // Starts a flight. It replaces the object's current flight.
    static void AddToBezier(engine::Node* object, engine::Vec3 start, engine::Vec3 end, float fTotalTime,
                            BezierMoveType type);
    static void GetMCtrl(engine::Vec3 start, engine::Vec3 end, engine::Vec3& control0, engine::Vec3& control1,
                         BezierMoveType type);
    static engine::Vec3 GetBezierPos(float t, engine::Vec3 p0, engine::Vec3 p1, engine::Vec3 c0, engine::Vec3 c1);
    static void ClearAll() { m_BezierTask.clear(); }

    // Shakes the picture. Only the hardest attacks use strength 1.
    void StartShakeCamera(float strength = 1);
    // Adds the frame rate to a diagnostic text. `func` is the name of the caller.
    void SetFPS(const std::string& func);
    // Shows or hides costly effects as GameConfig::m_PowerOpen says. Clears that setting first if the frame rate is
    // below 50.
    static void CheckFPS();

  protected:
    void start() override;
    void onEnable() override;
    void update() override;

  private:
    static inline std::vector<BezierTask> m_BezierTask;
    void FindCamera();
    void Fly(float seconds);
    void ShakeCamera(float seconds);

    float checktime = 0;
    double f_LastInterval = 0;
    int i_Frames = 0;
    std::string m_SetFPS;
    bool isshakeCamera = false;
    float shakeTime = 0, frameTime = 0, shakeDelta = 0.005f;  // shakeDelta is a fraction of the screen
    engine::Ref<engine::Camera> selfCamera;
};

// Sets its node as the battle's camera in piecesSpawn.
class InitCameraContro : public SingletonMono<InitCameraContro> {
  protected:
    void start() override;
};
