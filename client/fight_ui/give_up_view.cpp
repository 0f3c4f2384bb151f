/*
 * Runs the menu that opens during a fight, where the player can give up or send an emote or a
 * phrase. Whether the panel is open and whether chat is on are both kept in PvpDataProxy, so the
 * buttons, the back key and other code share one state. Giving up goes from the button through a
 * question to SureGiveUp, and the turn is tested at both ends. A message goes through Send, which
 * then blocks further ones until ReduceTime has waited.
 */
#include "client/fight_ui/give_up_view.h"

#include "client/battle/board/game_play_controller.h"
#include "client/config/text_config.h"
#include "client/config/text_id.h"
#include "client/core/game_event_type.h"
#include "client/fight/pvp_data_proxy.h"
#include "client/fight/settings.h"
#include "client/ui/float_tips_controller.h"
#include "client/ui/msg_box_controller.h"
#include "client/ui/ui_hepler.h"
#include "client/ui/ui_window_manager.h"
#include "common/round/round_events.h"
#include "ui_packages/pvpplay/UI_emoItem.h"
#include "ui_packages/pvpplay/UI_phraseItem.h"

using pvpplay::UI_GiveUpUI;

REGISTER_WINDOW(GiveUpView, Layer::Level);

static const TextId notYet = 70014, giveUpTitle = 70012, rivalWouldWin = 70013, chatIsOff = 70015;

static constexpr int emotes = 4, phrases = 6;
static constexpr double secondsBetweenMessages = 3;

// Needs three things at once: the player's own turn, a round in the state Rounding, and round 2 or
// later. In round 1 the result is false even in the player's own turn.
static bool canGiveUp() {
    const PvpDataProxy& fight = PvpDataProxy::inst();
    const RoundData& round = fight.RefreshData.roundData;
    return fight.isSelfCamp() && round.roundState == ERoundState::Rounding && round.roundId >= 2;
}

void GiveUpView::OnInit() {
    UI_GiveUpUI& view = *mContentPane();
    // This only closes, unlike the buttons below, so a touch while the panel is already closed
    // can't open it.
    view.m_tipbg->onTouchBegin.set({this, [this] { ShowPanel(false); }});
    view.m_settingBtn->onClick.set({this, &GiveUpView::TogglePanel});
    view.m_setBtn->onClick.set({this, &GiveUpView::TogglePanel});
    view.m_emoBtn->onClick.set({this, &GiveUpView::ToggleChat});
    view.m_n16->onClick.set({this, &GiveUpView::ToggleChat});
    view.m_giveupBtn->onClick.set({this, &GiveUpView::OnGiveupBtnClick});
    view.m_n17->onClick.set({this, &GiveUpView::OnGiveupBtnClick});
}

void GiveUpView::OnShown() {
    mContentPane()->m_canSpeakCon.show(PvpDataProxy::inst().m_ShowEmo);
    FillLists();
    SetBtnState();
}

void GiveUpView::OnHide() {
    // TogglePanel inverts this shared flag. If it stayed true after hiding, the first press in the
    // next fight would close a closed panel instead of opening it.
    PvpDataProxy::inst().m_IsShowGiveUp = false;
    MsgBoxController::inst().CloseMsgBox(E_MsgFlag::GiveUp);  // the question whether to give up
}

void GiveUpView::SetBtnState() {
    PATCHABLE(GiveUpView::SetBtnState);
    mContentPane()->m_giveupBtn->setGreyed(!canGiveUp());
}

void GiveUpView::ShowPanel(bool open) {
    PATCHABLE(GiveUpView::ShowPanel, open);
    mContentPane()->m_pressSettingCon.show(open);
    mContentPane()->m_settingBtn->m_pressDown.show(open);
    PvpDataProxy::inst().m_IsShowGiveUp = open;
    // Stop before listening again, so that opening twice in a row leaves one listener and a closed
    // panel leaves none.
    m_menuListens.stop();
    if (open) m_menuListens.to(GameEventType::EVENT_CLICK_ESCAPE, this, &GiveUpView::TogglePanel);
}

void GiveUpView::TogglePanel() {
    PATCHABLE(GiveUpView::TogglePanel);
    ShowPanel(!PvpDataProxy::inst().m_IsShowGiveUp);
}

void GiveUpView::ToggleChat() {
    PATCHABLE(GiveUpView::ToggleChat);
    bool& on = PvpDataProxy::inst().m_ShowEmo;
    on = !on;
    mContentPane()->m_canSpeakCon.show(on);
    ShowPanel(false);
    // The setting holds the opposite of the switch: chat on is stored as not muted.
    rivalIsMuted.set(!on);
}

void GiveUpView::FillLists() {
    PATCHABLE(GiveUpView::FillLists);
    UI_GiveUpUI& view = *mContentPane();
    // Emote ids start at 1 but rows at 0, so the row with index 2 sends id 3.
    view.m_emolist->show<pvpplay::UI_emoItem>(
        emotes, [](pvpplay::UI_emoItem& emote, int index) { emote.m_emoTypeCon->setSelectedIndex(index); },
        [this](int index) { Send(index + 1); });
    // Indexes without a phrase are skipped, so the list may have fewer rows than the limit. Rows
    // therefore send the id of the phrase and not their own position.
    std::vector<const PhraseConfig*> known;
    for (int i = 0; i < phrases; ++i)
        if (const PhraseConfig* phrase = PhraseConfigManager::Instance().GetConfigByIndex(i)) known.push_back(phrase);
    view.m_phraseList->show<ui::Widget>(
        known, [](ui::Widget& row, const PhraseConfig* phrase) { row.setText(UIHepler::GetString(phrase->phrase)); },
        [this](const PhraseConfig* phrase) { Send(phrase->id); });
}

// Returns true and shows a hint if the player can't give up now, for example because their turn has ended.
bool GiveUpView::IsTooLate() const {
    PATCHABLE(GiveUpView::IsTooLate);
    if (canGiveUp()) return false;
    FloatTipsController::inst().ShowTips(notYet);
    return true;
}

void GiveUpView::OnGiveupBtnClick() {
    PATCHABLE(GiveUpView::OnGiveupBtnClick);
    // The grey state dates from the last SetBtnState, so IsTooLate tests the current turn once
    // more.
    if (mContentPane()->m_giveupBtn->greyed()) return;
    if (IsTooLate()) return;
    MsgBoxController::inst().ShowMsgBox({.title = giveUpTitle,
                                         .content = rivalWouldWin,
                                         .btnText = MsgBoxContent::ok,
                                         .okBtnClick = [this] { SureGiveUp(); },
                                         .cancelBtnText = MsgBoxContent::cancel,
                                         .allCancel = true,
                                         .flag = E_MsgFlag::GiveUp});
}

void GiveUpView::SureGiveUp() {
    PATCHABLE(GiveUpView::SureGiveUp);
    ShowPanel(false);
    // The turn may have ended while the question was open, so the answer alone isn't enough. Input
    // is switched off only after this test; otherwise a refused attempt would leave the board
    // locked.
    if (IsTooLate()) return;
    GamePlayController::inst().canInput = false;
    PvpDataProxy::inst().GiveUpToFight();
}

// Sends an emote (ids from 1) or a phrase (ids from 1000) to the rival.
void GiveUpView::Send(int messageId) {
    PATCHABLE(GiveUpView::Send, messageId);
    if (!PvpDataProxy::inst().m_ShowEmo) return FloatTipsController::inst().ShowTips(chatIsOff);
    // A message within the waiting time is dropped without a hint, and the panel stays open.
    if (!m_CanSendEmo) return;
    // Cleared before the routine starts and set again by ReduceTime, 3 seconds later.
    m_CanSendEmo = false;
    PvpDataProxy::inst().EmoChatToFight(messageId);
    ShowPanel(false);
    engine::startRoutine(this, ReduceTime());
}

engine::Routine GiveUpView::ReduceTime() {
    PATCHABLE_ROUTINE(GiveUpView::ReduceTime);
    co_await engine::Seconds(secondsBetweenMessages);
    m_CanSendEmo = true;
}
