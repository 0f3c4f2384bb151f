#pragma once

#include "client/core/singleton.h"
#include "engine/toolkit/text_field.h"

// Shows the frame rate in the corner of the screen. Scripts start it with showFrameRate().
class ShowFPS : public SingletonMono<ShowFPS> {
  public:
    float updateInterval = 0.5f;  // seconds between two measurements

  protected:
    void start() override;
    void update() override;
    void onDestroy() override;

  private:
    double lastInterval = 0;
    int frames = 0;
    engine::Ref<ui::TextField> m_label;
};
