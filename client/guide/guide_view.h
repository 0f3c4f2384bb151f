#pragma once

#include "client/ui/ui_window_base.h"
#include "common/tables/guide_rows.h"
#include "engine/device/device.h"
#include "ui_packages/Guide/UI_GuideView.h"

// Darkens the screen around one widget, the target, and explains it.
class GuideView : public UIWindowBase<Guide::UI_GuideView> {
  public:
    GuideView() { isAutoPop = true; }
    // Shows a step of the main tutorial. Saves the next step immediately, so that a player who quits now continues with
    // that one.
    void ShowOneGroupGuide(int indexID, const engine::Action<>& callback);
    // Shows the explanation in GuideSys::currGuideCfg.
    void ShowGuide();
    // Runs in each frame. Moves the hole in the dark area along with its target, and closes this window if the target
    // is gone or covered.
    void Follow();

  protected:
    void OnInit() override;
    void AddListeners() override;
    void OnHide() override;

  private:
    void Display(const GuideConfig& step);
    void Touched(const engine::PointerEvent& touch);
    bool letsTouchesThrough() const { return m_step && !m_target && m_step->targetName.empty(); }
    void PlaceHole(engine::Rect hole);
    void PlaceWithoutTarget();
    void PointAt(const ui::Widget& target);
    void HoleClicked();
    void TipClicked();
    void SkipGuideView();
    void LetGo();

    const GuideConfig* m_step = nullptr;
    engine::Action<> m_onHole;
    engine::Ref<ui::Widget> m_target;
    engine::Vec2 m_handTo;
    double m_lost = 0;             // seconds for which the target couldn't be tapped
    bool m_isDisregarded = false;  // the player is touching something else
};
