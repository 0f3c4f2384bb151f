/*
 * Measures the frame rate by counting frames and dividing by the time that has passed, about twice
 * a second by default.
 */
#include "client/ui/show_fps.h"

#include "client/ui/ui_window_manager.h"
#include "engine/base/clock.h"
#include "engine/base/format.h"
#include "engine/toolkit/root.h"

void ShowFPS::start() {
    lastInterval = engine::Clock::sinceStart();
    m_label = new ui::TextField;
    m_label->setFontSize(80);
    m_label->setColor({1, 1, 0, 1});
    m_label->setSize(400, 100);
    m_label->setTouchable(false);
    m_label->setSortingOrder(static_cast<int>(Layer::Cover) + 1);
    m_label->setText(" 0.00");
    ui::Root::inst().addChild(m_label);
}

void ShowFPS::update() {
    ++frames;
    const double now = engine::Clock::sinceStart();
    if (!m_label || lastInterval + updateInterval >= now) return;
    // Divides by the real time, which can exceed updateInterval: 30 frames in 0.5 seconds give
    // 60.00.
    m_label->setText(engine::format(" {0:0.00}", frames / (now - lastInterval)));
    lastInterval = now;
    frames = 0;
}

void ShowFPS::onDestroy() {
    // The label belongs to the root, so it wouldn't vanish with this object.
    if (m_label) m_label->dispose();
    SingletonMono::onDestroy();
}

OFFER_FIELD(ShowFPS::updateInterval);
OFFER_AS("showFrameRate", [] { ShowFPS::inst(); });
