#pragma once

#include "client/ui/ui_window_base.h"
#include "engine/scene/routine.h"
#include "ui_packages/pvpplay/UI_ChooseHeroUI.h"

struct ChooseHero;

// The draft of heroes before some fights: for each colour one of the two players picks from a pair, and the other hero
// fights for the rival. The server decides who picks and for how long.
class ChooseHeroView : public UIWindowBase<pvpplay::UI_ChooseHeroUI> {
  public:
    void RefreshUI();
    // Shows the player's own pick, slot 1 to 4, and asks for the draft again.
    void ChooseResultCallBack(int whitch);
    // The draft is over.
    void StopDataRqstCor();

  protected:
    void OnInit() override;
    void OnShown() override;
    void OnHide() override;

  private:
    void ResetHerosState();
    void ShowSlots(int color);
    void Offer(int color, const ChooseHero& pair);
    void Fly(ui::Widget* hero, ui::List* team, int slot);
    engine::Routine ChooseHeroDataRqst();
    engine::Routine HideChooseView();

    engine::RoutineHandle delayTimeContinue;  // asks for the draft
    engine::RoutineHandle hideContinue;
    engine::Vec2 m_originLeft, m_originRight;
    bool m_IsMove = false;  // a pick flies into its slot
};
