#pragma once

#include "client/ui/ui_window_base.h"
#include "common/tables/guide_rows.h"
#include "ui_packages/Guide/UI_GuideView.h"

// Darkens everything but one thing, points at it and says why.
class GuideView : public UIWindowBase<Guide::UI_GuideView> {
  public:
    // A step of the main line. Showing it is what brings the player on: whoever leaves now goes on behind it.
    void ShowOneGroupGuide(int indexID, const engine::Action<>& callback);
    // The explanation that GuideSys names.
    void ShowGuide();
    // Every frame: the light stays on its target wherever that moves. What is gone or covered lets go.
    void Follow();

  protected:
    void OnInit() override;
    void AddListeners() override;
    void OnHide() override;

  private:
    void Display(const GuideConfig& step);
    void Touched(const engine::PointerEvent& touch);
    bool leavesAllFree() const { return m_step && !m_target && m_step->targetName.empty(); }
    void PlaceHole(engine::Rect hole);
    void PointAt(const ui::Widget& target);
    void HoleClicked();
    void TipClicked();
    void SkipGuideView();
    void LetGo();

    const GuideConfig* m_step = nullptr;
    engine::Action<> m_onHole;
    engine::Ref<ui::Widget> m_target;
    engine::Vec2 m_handTo;
    double m_lost = 0;             // for so many seconds the target can't be reached
    bool m_isDisregarded = false;  // a finger does something else
    int m_PressIndex = 0;          // taps beside the hole
};
