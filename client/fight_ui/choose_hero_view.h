#pragma once

#include "client/ui/ui_window_base.h"
#include "engine/scene/routine.h"
#include "ui_packages/pvpplay/UI_ChooseHeroUI.h"

struct ChooseHero;

// The draft of heroes before some fights. For each colour, one player chooses between two heroes, and the other player
// gets the remaining one. The server decides who chooses, and for how long.
class ChooseHeroView : public UIWindowBase<pvpplay::UI_ChooseHeroUI> {
  public:
    void RefreshUI();
    // Moves the hero that the player has just chosen into slot `whitch`, 1 to 4. Then requests the draft's state again.
    void ChooseResultCallBack(int whitch);
    // Stops the requests and closes the window, because the draft is over.
    void StopDataRqstCor();

  protected:
    void OnInit() override;
    void OnShown() override;

  private:
    void ResetHerosState();
    void ShowSlots(int color);
    void Offer(int color, const ChooseHero& pair);
    void Fly(ui::Widget* hero, ui::List* team, int slot);
    engine::Routine ChooseHeroDataRqst();
    engine::Routine HideChooseView();

    engine::RoutineHandle delayTimeContinue;  // requests the draft's state every second
    engine::RoutineHandle hideContinue;
    engine::Vec2 m_originLeft, m_originRight;
    bool m_IsMove = false;  // a chosen hero is moving into its slot
};
