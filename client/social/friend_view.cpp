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

static const TextId playWithMe = 16004, aChairForYou = 16005, withoutGuild = 50007;

// Rows: the first headline, who is there, the link that brings more, the second headline, everybody.
static constexpr int behindThose = 2;

static const FriendlyBattleData& invitation() {
    return FriendProxy::inst().data.friendlyBattleData;
}

// Whoever has invited stays until it is answered.
bool FriendView::MayCloseOnEscape() const {
    PATCHABLE(FriendView::MayCloseOnEscape);
    return !invitation().opening || !invitation().owner;
}

void FriendView::OnInit() {
    PATCHABLE(FriendView::OnInit);
    FriendUI::UI_FriendView& view = *mContentPane();
    view.m_friendList->itemProvider = [this](int index) { return GetListItemResource(index); };
    view.m_friendList->itemRenderer = [this](int index, ui::Widget* item) { ItemRenderder(index, item); };
    view.m_friendList->setVirtual();
    view.m_cover->onClick.set({this, &FriendView::OnBGClick});
    view.m_closeBtn->onClick.set({this, &FriendView::OnBGClick});
    view.m_friendBattleCom->m_refuseBtn->onClick.set({this, &FriendView::OnRefuseBtnClick});
    view.m_friendBattleCom->m_acceptBtn->onClick.set({this, &FriendView::OnAcceptBtnClick});
    view.m_friendBattleCom->m_cancelInviteBtn->onClick.set({this, &FriendView::OnCancelInviteBtnClick});
}

void FriendView::OnShown() {
    PATCHABLE(FriendView::OnShown);
    RefreshView();
}

void FriendView::RefreshView() {
    PATCHABLE(FriendView::RefreshView);
    friends = FriendProxy::inst().GetSortFriends();
    onlineFriends = FriendProxy::inst().GetOnlineFriends();
    mContentPane()->m_friendList->setNumItems(static_cast<int>(friends.size() + onlineFriends.size()) + behindThose +
                                              1);
    ShowInvitation();
}

void FriendView::ShowInvitation() {
    PATCHABLE(FriendView::ShowInvitation);
    FriendUI::UI_FriendlyBattleCom& door = *mContentPane()->m_friendBattleCom;
    const FriendlyBattleData& battle = invitation();
    const int page = !battle.opening ? 0 : battle.owner ? 1 : 2;
    mContentPane()->m_FriendlyBattleStatusCtrl->setSelectedIndex(page);
    door.m_FriendlyBattleStatusCtrl->setSelectedIndex(page);
    if (!battle.opening || !battle.friendData) return;
    const std::string mode =
        EventsBannerConfigManager::Instance().GetModeNameByType(static_cast<int>(battle.matchType));
    door.m_battleModeName->setText(mode);
    door.m_friendName->setText(battle.friendData->name);
    door.m_awaitTxt->setVar("friend", battle.friendData->name)->applyVars();
    door.m_battleTypeTxt->setVar("mode", mode)->applyVars();
}

// ---- Rows

std::string FriendView::GetListItemResource(int index) {
    PATCHABLE(FriendView::GetListItemResource, index);
    const int there = static_cast<int>(onlineFriends.size());
    if (index == 0 || index == there + behindThose) return UI_FriendLineCom::URL;
    return index == there + 1 ? UI_inviteFriendsBtn::URL : UI_FriendItemCom::URL;
}

void FriendView::ItemRenderder(int index, ui::Widget* item) {
    PATCHABLE(FriendView::ItemRenderder, index, item);
    const int there = static_cast<int>(onlineFriends.size());
    if (auto* line = dynamic_cast<UI_FriendLineCom*>(item)) {
        line->m_textCtrl.show(index != 0);
        line->m_onlineTxt->setVar("online", std::to_string(there))->applyVars();
    } else if (auto* invite = dynamic_cast<UI_inviteFriendsBtn*>(item)) {
        invite->m_enableCtrl.show(!FriendProxy::inst().data.friendInviteUrl.empty());
        invite->onClick.set({this, &FriendView::OnInviteFriendsBtnClick});
    } else if (auto* row = dynamic_cast<UI_FriendItemCom*>(item)) {
        ShowFriend(*row, index > there ? friends.at(static_cast<size_t>(index - there - behindThose - 1))
                                       : onlineFriends.at(static_cast<size_t>(index - 1)));
    }
}

void FriendView::ShowFriend(UI_FriendItemCom& row, const FriendData& one) {
    PATCHABLE(FriendView::ShowFriend, row, one);
    UIHepler::SetAvatarAndFrame(row.m_avatar, one.avatarIconId, one.avatarFrameId);
    row.m_nameText->setText(one.name);
    row.m_rankScoreText->setText(Helper::GetMoneyStr(one.cup));
    row.m_onlineCtrl.show(one.online);
    row.m_isSelf.show(one.self);
    row.m_guild_badgeicon->setUrl(one.guildIcon.empty() ? "ui://0al9flw1w3wibw"
                                                        : UIHepler::GetGuildBadgePath(one.guildIcon));
    row.m_guildName->setText(one.guildIcon.empty() ? std::string(withoutGuild) : one.guildName);
    row.onClick.clear();
    if (one.self) return;
    row.onClick.set([this, one, place = &row] {
        OnFriendItemClick(one, place->localToRoot({0, 0, place->width(), place->height()}).y);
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
    if (!url.empty()) SDKManager::inst().InviteFriends(url, aChairForYou, playWithMe);
}

void FriendView::OnFriendItemClick(const FriendData& data, float posY) {
    PATCHABLE(FriendView::OnFriendItemClick, data, posY);
    if (MayCloseOnEscape()) FriendSys::inst().PopFriendMenu(data, posY);
}

static std::string partner() {
    return invitation().friendData ? invitation().friendData->uid : "";
}

void FriendView::OnRefuseBtnClick() {
    PATCHABLE(FriendView::OnRefuseBtnClick);
    FriendProxy::inst().FriendFightRejectRqst(partner());
}
void FriendView::OnAcceptBtnClick() {
    PATCHABLE(FriendView::OnAcceptBtnClick);
    FriendProxy::inst().FriendFightAcceptRqst(partner());
}
void FriendView::OnCancelInviteBtnClick() {
    PATCHABLE(FriendView::OnCancelInviteBtnClick);
    FriendProxy::inst().FriendFightCancelRqst(partner());
}
