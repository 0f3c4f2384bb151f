/*
 * Runs a fixed sequence without any input: the banner plays its entrance, waits, plays its exit
 * and hides only when that has ended, after HideSelfGuide() was called.
 */
#include "client/fight_ui/round_tip_view.h"

#include "client/battle/board/game_play_controller.h"
#include "client/config/text_id.h"
#include "client/guide/guide_sys.h"
#include "client/ui/ui_hepler.h"
#include "client/ui/ui_window_manager.h"
#include "engine/scene/routine.h"

REGISTER_WINDOW(RoundTipView, Layer::Detail);

static const TextId ownRound = 70001, rivalsRound = 70002;

void RoundTipView::OnShown() {
    constexpr double secondsShown = 0.8;
    GuideSys::inst().OfferStep();
    mContentPane()->m_showAni->play();
    // The time starts together with the entrance animation, so the 0.8 seconds include it.
    engine::runAfter(this, secondsShown, [this] { HideAni(); });
}

void RoundTipView::HideAni() {
    PATCHABLE(RoundTipView::HideAni);
    mContentPane()->m_hideAni->play({this, [this] {
                                         GamePlayController::inst().HideSelfGuide();
                                         Hide();
                                     }});
}

// Only sets the text; the sequence starts in OnShown().
void RoundTipView::SetTipTxt(bool isCampA) {
    PATCHABLE(RoundTipView::SetTipTxt, isCampA);
    mContentPane()->m_roundtxt->setText(isCampA ? ownRound : rivalsRound);
}
