/*
 * Fills the menu of one friend's row, decides which buttons it offers and passes a tap on to the
 * guild or friend system. RefreshView() has to run first, because the tap handlers read the copy
 * of the friend that it stores. The notice bar needs no such call: it takes its text from the
 * shared invitation when it is shown, and hides itself after a short wait and an animation.
 */
#include "client/social/friend_menu_view.h"

#include <cstdlib>

#include "client/guild/guild_proxy.h"
#include "client/guild/guild_sys.h"
#include "client/social/friend_sys.h"
#include "client/ui/ui_window_manager.h"
#include "engine/toolkit/root.h"

REGISTER_WINDOW(FriendMenuView, Layer::Detail);
REGISTER_WINDOW(FriendNoticeBarView, Layer::Result);

void FriendMenuView::OnInit() {
    mContentPane()->m_playerInfoBtn->onClick.set({this, &FriendMenuView::OnPlayerInfoBtnClick});
    mContentPane()->m_guildInfoBtn->onClick.set({this, &FriendMenuView::OnGuildInfoBtnClick});
    mContentPane()->m_friendlyBattleBtn->onClick.set({this, &FriendMenuView::OnFriendlyBattleBtnClick});
}

void FriendMenuView::RefreshView(const FriendData& data) {
    PATCHABLE(FriendMenuView::RefreshView, data);
    _friendData = data;
    mContentPane()->m_playerInfoBtnCtrl.show(!data.uid.empty());
    mContentPane()->m_guildInfoBtnCtrl.show(!data.guildId.empty());
    // An open invitation hides the button whether it was sent or received, since there is room for
    // only one.
    mContentPane()->m_friendlyBattleBtnCtrl.show(!FriendProxy::inst().isBattleOpening());
}

// Places the menu at the right end of the rows, which are in the middle of a wide screen.
void FriendMenuView::StandAt(float posY) {
    PATCHABLE(FriendMenuView::StandAt, posY);
    constexpr float rowWidth = 1080;
    const float screenWidth = ui::Root::inst().width();
    // Half of the spare width lies to the right of the rows. With a screen of 1280 and a menu of
    // 300, x is 1280 - 100 - 300 = 880.
    setPosition(screenWidth - (screenWidth - rowWidth) / 2 - width(), posY);
}

void FriendMenuView::OnPlayerInfoBtnClick() {
    PATCHABLE(FriendMenuView::OnPlayerInfoBtnClick);
    if (_friendData.uid.empty()) return;
    GuildSys::inst().OpenMemeberInfo(_friendData.uid, true);
    GuildProxy::inst().GuildMemberInfo(_friendData.uid);
    Hide();
}

void FriendMenuView::OnGuildInfoBtnClick() {
    PATCHABLE(FriendMenuView::OnGuildInfoBtnClick);
    // atoi() gives 0 for an empty id or one without digits, so a friend without a guild opens
    // nothing.
    if (const int guild = std::atoi(_friendData.guildId.c_str()); guild > 0)
        GuildSys::inst().ShowGuildInfoViewByGuildId(guild, true);
}

void FriendMenuView::OnFriendlyBattleBtnClick() {
    PATCHABLE(FriendMenuView::OnFriendlyBattleBtnClick);
    FriendSys::inst().ShowFriendlyBattleView(_friendData);
}

void FriendNoticeBarView::OnShown() {
    FriendlyBattleData& battle = FriendProxy::inst().data.friendlyBattleData;
    if (!battle.friendData || !battle.opening) return Hide();
    // An event reply without news leaves popInvitee as it is, so without this reset the next one
    // would bring the bar up again.
    battle.popInvitee = false;
    mContentPane()->m_infoText->setVar("friendName", battle.friendData->name)->applyVars();
    // The bar is a parameter and not a capture: the coroutine keeps its parameters, while the
    // lambda object is gone after this statement.
    engine::startRoutine(this, [](FriendNoticeBarView* bar) -> engine::Routine {
        co_await engine::Seconds(1.5);
        bar->HideAnim();
    }(this));
}

void FriendNoticeBarView::HideAnim() {
    PATCHABLE(FriendNoticeBarView::HideAnim);
    mContentPane()->m_hideAnim->play({this, &FriendNoticeBarView::Hide});
}
