/*
 * Shows the friends and the open invitation in one window. RefreshView() copies both sorted lists
 * from FriendProxy and sets the number of rows; the list then asks GetListItemResource() for the
 * kind of a row and ItemRenderder() for its content. Both methods work out the layout from the
 * index, so a change to it has to be made in both and in the row count. The answer buttons only
 * send requests, and the window changes when FriendSys calls RefreshView() after the reply.
 */
#include "client/social/friend_view.h"

#include "client/account/sdk_manager.h"
#include "client/config/event_config.h"
#include "client/config/text_id.h"
#include "client/core/helper.h"
#include "client/social/friend_sys.h"
#include "client/ui/ui_hepler.h"
#include "client/ui/ui_window_manager.h"
#include "ui_packages/FriendUI/UI_FriendLineCom.h"
#include "ui_packages/FriendUI/UI_FriendlyBattleCom.h"
#include "ui_packages/FriendUI/UI_inviteFriendsBtn.h"

using FriendUI::UI_FriendItemCom;
using FriendUI::UI_FriendLineCom;
using FriendUI::UI_inviteFriendsBtn;

REGISTER_WINDOW(FriendView, Layer::Notice);

static const TextId inviteTitle = 16004, inviteText = 16005, withoutGuild = 50007;

// Rows of the list: headline, friends who are online, button for the invitation link, headline, all friends.
static constexpr int rowsBetween = 2;

static const FriendlyBattleData& invitation() {
    return FriendProxy::inst().data.friendlyBattleData;
}

// A player who has sent an invitation can't close the window while it waits for an answer.
bool FriendView::MayCloseOnEscape() const {
    PATCHABLE(FriendView::MayCloseOnEscape);
    // owner alone isn't enough, since it keeps its value after the invitation has ended. An
    // invitation from a friend doesn't hold the window open.
    return !invitation().opening || !invitation().owner;
}

void FriendView::OnInit() {
    FriendUI::UI_FriendView& view = *mContentPane();
    view.m_friendList->itemProvider = [this](int index) { return GetListItemResource(index); };
    view.m_friendList->itemRenderer = [this](int index, ui::Widget* item) { ItemRenderder(index, item); };
    // A virtual list has widgets only for the rows in view and uses them again while scrolling.
    // ItemRenderder() therefore has to set every part that can differ between two rows.
    view.m_friendList->setVirtual();
    view.m_cover->onClick.set({this, &FriendView::OnBGClick});
    view.m_closeBtn->onClick.set({this, &FriendView::OnBGClick});
    view.m_friendBattleCom->m_refuseBtn->onClick.set({this, &FriendView::OnRefuseBtnClick});
    view.m_friendBattleCom->m_acceptBtn->onClick.set({this, &FriendView::OnAcceptBtnClick});
    view.m_friendBattleCom->m_cancelInviteBtn->onClick.set({this, &FriendView::OnCancelInviteBtnClick});
}

void FriendView::OnShown() {
    RefreshView();
}

void FriendView::RefreshView() {
    PATCHABLE(FriendView::RefreshView);
    // A copy, so that the row count and the rows still match if a new reply replaces the stored
    // list before the next RefreshView().
    friends = FriendProxy::inst().GetSortFriends();
    onlineFriends = FriendProxy::inst().GetOnlineFriends();
    // The 1 is for the first headline. With 2 friends online and 5 in the full list there are 2 +
    // 5 + 2 + 1 = 10 rows: headline 0, online 1 and 2, button 3, headline 4, all friends 5 to 9.
    mContentPane()->m_friendList->setNumItems(static_cast<int>(friends.size() + onlineFriends.size()) + rowsBetween +
                                              1);
    ShowInvitation();
}

void FriendView::ShowInvitation() {
    PATCHABLE(FriendView::ShowInvitation);
    FriendUI::UI_FriendlyBattleCom& panel = *mContentPane()->m_friendBattleCom;
    const FriendlyBattleData& battle = invitation();
    // Page 0 is for no invitation, 1 for one that the player has sent and 2 for one received. The
    // window and the panel use the same numbers.
    const int page = !battle.opening ? 0 : battle.owner ? 1 : 2;
    mContentPane()->m_FriendlyBattleStatusCtrl->setSelectedIndex(page);
    panel.m_FriendlyBattleStatusCtrl->setSelectedIndex(page);
    // The pages are set before this point, so the panel also changes when an invitation has ended
    // and there is no friend left to name.
    if (!battle.opening || !battle.friendData) return;
    const std::string mode =
        EventsBannerConfigManager::Instance().GetModeNameByType(static_cast<int>(battle.matchType));
    panel.m_battleModeName->setText(mode);
    panel.m_friendName->setText(battle.friendData->name);
    panel.m_awaitTxt->setVar("friend", battle.friendData->name)->applyVars();
    panel.m_battleTypeTxt->setVar("mode", mode)->applyVars();
}

// ---- Rows

std::string FriendView::GetListItemResource(int index) {
    PATCHABLE(FriendView::GetListItemResource, index);
    const int onlineCount = static_cast<int>(onlineFriends.size());
    // Without friends online the headlines are rows 0 and 2, with the button between them.
    if (index == 0 || index == onlineCount + rowsBetween) return UI_FriendLineCom::URL;
    return index == onlineCount + 1 ? UI_inviteFriendsBtn::URL : UI_FriendItemCom::URL;
}

void FriendView::ItemRenderder(int index, ui::Widget* item) {
    PATCHABLE(FriendView::ItemRenderder, index, item);
    const int onlineCount = static_cast<int>(onlineFriends.size());
    if (auto* line = dynamic_cast<UI_FriendLineCom*>(item)) {
        // Both headlines use the same widget, and the index tells them apart.
        line->m_textCtrl.show(index != 0);
        line->m_onlineTxt->setVar("online", std::to_string(onlineCount))->applyVars();
    } else if (auto* invite = dynamic_cast<UI_inviteFriendsBtn*>(item)) {
        // The click is connected even while there is no link, so OnInviteFriendsBtnClick() checks
        // the link again.
        invite->m_enableCtrl.show(!FriendProxy::inst().data.friendInviteUrl.empty());
        invite->onClick.set({this, &FriendView::OnInviteFriendsBtnClick});
    } else if (auto* row = dynamic_cast<UI_FriendItemCom*>(item)) {
        // Headlines and button are dealt with above, so an index beyond the online friends belongs
        // to the full list. With 2 online, row 5 is friends[5 - 2 - 2 - 1] = friends[0], and row 1
        // is onlineFriends[0].
        ShowFriend(*row, index > onlineCount ? friends.at(static_cast<size_t>(index - onlineCount - rowsBetween - 1))
                                             : onlineFriends.at(static_cast<size_t>(index - 1)));
    }
}

void FriendView::ShowFriend(UI_FriendItemCom& row, const FriendData& info) {
    PATCHABLE(FriendView::ShowFriend, row, info);
    UIHepler::SetAvatarAndFrame(row.m_avatar, info.avatarIconId, info.avatarFrameId);
    row.m_nameText->setText(info.name);
    row.m_rankScoreText->setText(Helper::GetMoneyStr(info.cup));
    row.m_onlineCtrl.show(info.online);
    row.m_isSelf.show(info.self);
    row.m_guild_badgeicon->setUrl(info.guildIcon.empty() ? "ui://0al9flw1w3wibw"
                                                         : UIHepler::GetGuildBadgePath(info.guildIcon));
    // Depends on guildIcon like the badge above, so that badge and name agree.
    row.m_guildName->setText(info.guildIcon.empty() ? std::string(withoutGuild) : info.guildName);
    // The widget may have shown another friend before. Without this, the player's own row, which
    // returns early, would keep that friend's click.
    row.onClick.clear();
    if (info.self) return;
    // info is copied because RefreshView() replaces the lists while the handler lives on. The
    // height is read at the tap, as the row may have been scrolled since it was drawn.
    row.onClick.set([this, info, cell = &row] {
        OnFriendItemClick(info, cell->localToRoot({0, 0, cell->width(), cell->height()}).y);
    });
}

// ---- Taps

void FriendView::OnBGClick() {
    PATCHABLE(FriendView::OnBGClick);
    if (MayCloseOnEscape()) Hide();
}

void FriendView::OnInviteFriendsBtnClick() {
    PATCHABLE(FriendView::OnInviteFriendsBtnClick);
    const std::string& url = FriendProxy::inst().data.friendInviteUrl;
    if (!url.empty()) SDKManager::inst().InviteFriends(url, inviteText, inviteTitle);
}

void FriendView::OnFriendItemClick(const FriendData& data, float posY) {
    PATCHABLE(FriendView::OnFriendItemClick, data, posY);
    // While the player's own invitation waits, the menu stays closed as well, so nothing else can
    // be started from here.
    if (MayCloseOnEscape()) FriendSys::inst().PopFriendMenu(data, posY);
}

static std::string invitationFriendId() {
    // The empty uid makes the requests of FriendProxy do nothing.
    return invitation().friendData ? invitation().friendData->uid : "";
}

void FriendView::OnRefuseBtnClick() {
    PATCHABLE(FriendView::OnRefuseBtnClick);
    FriendProxy::inst().FriendFightRejectRqst(invitationFriendId());
}
void FriendView::OnAcceptBtnClick() {
    PATCHABLE(FriendView::OnAcceptBtnClick);
    FriendProxy::inst().FriendFightAcceptRqst(invitationFriendId());
}
void FriendView::OnCancelInviteBtnClick() {
    PATCHABLE(FriendView::OnCancelInviteBtnClick);
    FriendProxy::inst().FriendFightCancelRqst(invitationFriendId());
}
