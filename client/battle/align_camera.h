#pragma once

#include <string>
#include <vector>

#include "client/core/singleton.h"

namespace engine {
class Camera;
}

// One curved flight of a scene object.
struct BezierTask {
    engine::Ref<engine::Node> object;
    engine::Vec3 SourVec, DestVec, Ctrl0Vec, Ctrl1Vec;
    float fTotalTime = 0, fUsedTime = 0;
};

enum class BezierMoveType { moveLeft = 0, moveRight = 1, moveStright = 2 };

// The battle's camera behaviour: flies heroes and projectiles along curves, shakes the picture, measures the frame rate
// and runs the battle controller's step.
class AlignCamera : public SingletonMono<AlignCamera> {
  public:
    engine::Ref<engine::Node> RenderCamera;  // followed and shaken
    float f_UpdateInterval = 0.5f;
    float shakeLevel = 6;
    float setShakeTime = 0.2f;
    float shakeFps = 45;
    static inline float f_Fps = 0;

    // An object flies once at a time; a new flight replaces the old one.
    static void AddToBezier(engine::Node* object, engine::Vec3 start, engine::Vec3 end, float fTotalTime,
                            BezierMoveType type);
    static void GetMCtrl(engine::Vec3 start, engine::Vec3 end, engine::Vec3& control0, engine::Vec3& control1,
                         BezierMoveType type);
    static engine::Vec3 GetBezierPos(float t, engine::Vec3 p0, engine::Vec3 p1, engine::Vec3 c0, engine::Vec3 c1);
    static void ClearAll() { m_BezierTask.clear(); }

    // Strength 1 is for the hardest blows.
    void StartShakeCamera(float strength = 1);
    // A diagnostic note of the present frame rate.
    void SetFPS(const std::string& func);
    // Switches costly effects off for good where they make the game slow.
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
    float shakeTime = 0, frameTime = 0, shakeDelta = 0.005f;  // the last is a share of the screen
    engine::Ref<engine::Camera> selfCamera;
};

// Makes the camera on its node known to the board.
class InitCameraContro : public SingletonMono<InitCameraContro> {
  protected:
    void start() override;
};
