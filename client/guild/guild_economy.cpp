// Card donations, the guild's shops and its gold mine.
#include <algorithm>
#include <utility>

#include "client/account/sdk_manager.h"
#include "client/battle/board/game_play_controller.h"
#include "client/config/text_id.h"
#include "client/core/event_ctrl.h"
#include "client/core/game_event_type.h"
#include "client/core/helper.h"
#include "client/core/logger.h"
#include "client/core/music_manager.h"
#include "client/core/time_utils.h"
#include "client/guild/guild_donation_view.h"
#include "client/guild/guild_gold_view.h"
#include "client/guild/guild_member_info_view.h"
#include "client/guild/guild_proxy.h"
#include "client/guild/guild_review_view.h"
#include "client/guild/guild_shop_view.h"
#include "client/guild/guild_sys.h"
#include "client/lobby/main_view.h"
#include "client/net/net_manager.h"
#include "client/player/game_data_porx.h"
#include "client/shop/shop_sys.h"
#include "client/ui/float_tips_controller.h"
#include "client/ui/ui_window_manager.h"
#include "common/enums.h"

static const TextId noMoreToday = 91003, askAgainIn = 60010, rewardCollected = 60012, aboutTokens = 91101;

static FloatTipsController& tips() {
    return FloatTipsController::inst();
}
static bool isHallShowing() {
    return uiWindowManager::inst().IsAlreadyShowed("GuildHallView");
}

void GuildProxy::ListenForEconomy() {
    PATCHABLE(GuildProxy::ListenForEconomy);
    m_listening.to(this, &GuildProxy::OwnGuildRspd);
    m_listening.to(this, &GuildProxy::DonateListDataRspd);
    m_listening.to(this, &GuildProxy::DonateDataRspd);
    m_listening.to(this, &GuildProxy::DonateSelfDataRspd);
    m_listening.to(this, &GuildProxy::DonateScoreGetRewardRspd);
    m_listening.to(this, &GuildProxy::GuildShopListRspd);
    m_listening.to(this, &GuildProxy::GuildShopBuyRspd);
    m_listening.to(this, &GuildProxy::BaseDataRspd);
    m_listening.to(this, &GuildProxy::GoldGetRspd);
    m_listening.to(this, &GuildProxy::GoldLevelUpRspd);
    // The shop times and the mine's time are stored as seconds left, so they need this event to
    // count down.
    m_listening.to(GameEventType::TIME_KEEPING_SECOND_EVENT, this, &GuildProxy::UpdateRemainTime);
    m_listening.to(NetManager::inst().CatchUpHandler, this, &GuildProxy::CatchUpEconomy);
}

// Loads the data of open windows again: a reply may be lost, or a new day may have reset the player's limits.
void GuildProxy::CatchUpEconomy() {
    // Asks only for what is on screen, apart from the guild itself, which is loaded whenever the
    // player has one. The requests here refresh windows and don't open any.
    PATCHABLE(GuildProxy::CatchUpEconomy);
    uiWindowManager& windows = uiWindowManager::inst();
    if (!mData.guildId.empty()) GetGuildRqst();
    if (windows.IsAlreadyShowed<GuildMemberInfoView>()) GuildMemberInfo(m_wantedMember);
    if (windows.IsAlreadyShowed<GuildReviewView>()) ApplyListRqst();
    if (windows.IsAlreadyShowed<GuildDonationView>()) LookForCardRequests();
    if (windows.IsAlreadyShowed<GuildShopView>()) GetGuildShopListRqst();
    if (windows.IsAlreadyShowed<GuildGoldView>()) BaseEvent();
}

// ---- Cards: requests

void GuildProxy::DonateListRqst() {
    PATCHABLE(GuildProxy::DonateListRqst);
    // Marks that the player is waiting for the window, so that DonateListDataRspd may open it.
    // LookForCardRequests sends the same message without the mark, for refreshes in the
    // background.
    m_donations.await();
    LookForCardRequests();
}

void GuildProxy::LookForCardRequests() {
    PATCHABLE(GuildProxy::LookForCardRequests);
    CG_Guild_DonateList_Rqst().Send(0);
}

void GuildProxy::DonateRqst(int requestId, const std::string& userId, int itemId, int count,
                            const std::function<void()>& callBack) {
    PATCHABLE(GuildProxy::DonateRqst, requestId, userId, itemId, count, callBack);
    // There is one slot, so a second donation before the reply replaces the first one's callback.
    danationRastCallback = callBack;
    CG_Guild_Donate_Rqst{
        .requestId = requestId, .requesterUserId = userId, .requestItemId = itemId, .donateItemCount = count}
        .Send(0);
}

void GuildProxy::DonateRequestRqst(int itemId, int count) {
    PATCHABLE(GuildProxy::DonateRequestRqst, itemId, count);
    CG_Guild_DonateRequest_Rqst{.requestItemId = itemId, .requestItemCount = count}.Send(2);
}

void GuildProxy::GetDonateRewardEvent(int donationId) {
    PATCHABLE(GuildProxy::GetDonateRewardEvent, donationId);
    CG_Guild_DonationActivityReward_Rqst{.donationId = donationId}.Send(0);
}

// ---- Cards: replies

// Also loads the members' card requests while the hall is open, because it shows whether there are any.
void GuildProxy::OwnGuildRspd(const GC_Guild_Data_Rspd& reply) {
    PATCHABLE(GuildProxy::OwnGuildRspd, reply);
    if (reply.errorCode != 0) return;
    // Stores the moment, not the seconds left, so nothing has to count down. At server time 1000
    // with a cooldown of 300 this is 1300; SecondsToNextRequest then gives 180 at 1120, and 0 from
    // 1300 on.
    m_askAgainAt = TimeUtils::ServerTime() + reply.guildData.donateRequestCd;
    if (!reply.guildData.guildId.empty() && isHallShowing()) LookForCardRequests();
}

int GuildProxy::SecondsToNextRequest() const {
    PATCHABLE(GuildProxy::SecondsToNextRequest);
    return static_cast<int>(std::max<int64_t>(m_askAgainAt - TimeUtils::ServerTime(), 0));
}

void GuildProxy::DonateListDataRspd(const GC_Guild_DonateList_Rspd& reply) {
    PATCHABLE(GuildProxy::DonateListDataRspd, reply);
    // Asked before the error check, because a refusal is shown only to a player who is waiting for
    // the window. Background refreshes fail silently and keep the old list.
    const bool opensWindow = m_donations.mayOpen();
    if (reply.errorCode != 0) {
        if (opensWindow) tips().ShowRefusal(reply.message);
        return;
    }
    // Keeps the whole reply, since the donation window also reads its timestamp, week data and
    // reward configuration.
    DonateList = reply;
    // The largest requestTime comes first. The window treats this value as an age, so the oldest
    // requests are on top when it fills its rows.
    std::ranges::stable_sort(DonateList.donateList, std::greater(), &GuildDonateData::requestTime);
    Logger::info("获取捐赠列表");
    if (opensWindow || uiWindowManager::inst().IsAlreadyShowed<GuildDonationView>())
        GuildSys::inst().RefreshDonateList();
    // Needed even if the donation window is closed, as the hall shows whether there are requests.
    GuildSys::inst().RefreshHallView();
}

void GuildProxy::DonateDataRspd(const GC_Guild_Donate_Rspd& reply) {
    PATCHABLE(GuildProxy::DonateDataRspd, reply);
    // Handled apart from other errors: the list is still right here, so a tip is enough and no
    // reload is needed.
    if (reply.error<EGuildError>() == EGuildError::NoMoreToday) return tips().ShowTips(noMoreToday);
    if (reply.errorCode != 0) return LookForCardRequests();  // the list is out of date
    // The callback is taken out of its slot before it runs, so it can't run again for a later
    // reply. It may be empty, hence the check. Its redraw still uses the old list; the request at
    // the end brings the new one.
    if (const std::function<void()> given = std::exchange(danationRastCallback, nullptr)) given();
    Logger::info("捐赠成功！");
    MusicManager::inst().PlaySound("Donation");
    LookForCardRequests();
}

void GuildProxy::DonateSelfDataRspd(const GC_Guild_DonateRequest_Rspd& reply) {
    PATCHABLE(GuildProxy::DonateSelfDataRspd, reply);
    if (reply.errorCode == 0) {
        // The guild's data holds the new donateRequestCd, from which OwnGuildRspd sets when the
        // player may ask again.
        GetGuildRqst();
        Logger::info("发起请求捐赠成功！");
        return GuildSys::inst().RefreshDonateRqst();
    }
    if (reply.donateRequestCd > 0)
        tips().ShowTips(askAgainIn(Helper::FormatThreeUnit(TimeSpan::seconds(reply.donateRequestCd))));
}

void GuildProxy::DonateScoreGetRewardRspd(const GC_Guild_DonationActivityReward_Rspd& reply) {
    PATCHABLE(GuildProxy::DonateScoreGetRewardRspd, reply);
    if (reply.errorCode == 0) {
        Logger::info("领取捐赠积分奖励成功");
        tips().ShowTips(rewardCollected);
    }
    // Sent after a failure too, because the reward states come with the list, and a refusal may
    // mean that those on screen are old.
    LookForCardRequests();
}

// ---- Cards: windows

void GuildSys::RefreshDonateList() {
    PATCHABLE(GuildSys::RefreshDonateList);
    uiWindowManager& windows = uiWindowManager::inst();
    // The reply may come after the player has gone into a battle or its matching. The window then
    // doesn't open over it, but one that is already open is still refreshed.
    const bool isFighting = GamePlayController::isInBattle || windows.IsAlreadyShowed("MatchingBattleView");
    if (!windows.IsAlreadyShowed<GuildDonationView>() && (isFighting || !windows.ShowWindow<GuildDonationView>()))
        return;
    windows.GetWindow<GuildDonationView>()->RefreshUI();
}

void GuildSys::RefreshDonateRqst() {
    PATCHABLE(GuildSys::RefreshDonateRqst);
    // If the player has closed the form in the meantime, nothing is done, and the list isn't asked
    // for either.
    if (!uiWindowManager::inst().IsAlreadyShowed<GuildDonateRqstView>()) return;
    uiWindowManager::inst().HideWindow<GuildDonateRqstView>();
    GuildProxy::inst().LookForCardRequests();
}

// ---- Shops

void GuildProxy::GetGuildShopListRqst() {
    PATCHABLE(GuildProxy::GetGuildShopListRqst);
    CG_Guild_ShopList_Rqst().Send(0);
}

void GuildProxy::GuildShopBuyRqst(E_GuildShopType type, int id) {
    PATCHABLE(GuildProxy::GuildShopBuyRqst, type, id);
    CG_Guild_ShopBuy_Rqst{.shopType = type, .id = id}.Send(0);
}

void GuildProxy::GuildShopListRspd(const GC_Guild_ShopList_Rspd& reply) {
    PATCHABLE(GuildProxy::GuildShopListRspd, reply);
    if (reply.errorCode != 0) return;
    // Both times are seconds left and are counted down by UpdateRemainTime until the next list
    // replaces them.
    guildShopRefreshTime = reply.guildShopRefreshTime;
    mysteryShopRefreshTime = reply.mysteryShopRefreshTime;
    mysteryShopList = reply.mysteryShopList;
    guildShopList = reply.guildShopList;
}

void GuildProxy::GuildShopBuyRspd(const GC_Guild_ShopBuy_Rspd& reply) {
    PATCHABLE(GuildProxy::GuildShopBuyRspd, reply);
    if (reply.errorCode != 0) return;
    // A reference, so that the count below changes in the stored list.
    std::vector<GuildShopItem>& shop = reply.shopType == E_GuildShopType::Mystery ? mysteryShopList : guildShopList;
    const auto row = std::ranges::find(shop, reply.id, &GuildShopItem::id);
    if (row == shop.end()) return;
    // Items with a buyType of 0 aren't counted, and an id that isn't in the list is ignored.
    if (row->buyType != 0) ++row->buyCount;
}

void GuildProxy::UpdateRemainTime() {
    PATCHABLE(GuildProxy::UpdateRemainTime);
    if (guildShopRefreshTime > 0) --guildShopRefreshTime;
    if (mysteryShopRefreshTime > 0) --mysteryShopRefreshTime;
    // Asks once, at the moment the countdown reaches 0: from 2 it goes to 1, then to 0 and sends.
    // After that the first test fails, so there isn't a request every second. The reply lets
    // BaseDataRspd mark the mine as full.
    if (baseData.fullSec > 0 && --baseData.fullSec == 0) CG_Base_Data_Rqst().Send(0);
}

// GuildProxy listens to the same two replies. It updates the stored lists, while the handlers here
// deal with windows and tips.
void GuildSys::ListenForEconomy() {
    PATCHABLE(GuildSys::ListenForEconomy);
    m_listening.to(this, &GuildSys::GuildShopListRspd);
    m_listening.to(this, &GuildSys::GuildShopBuyRspd);
}

void GuildSys::ShowGuildShopView(E_GuildShopType type) {
    PATCHABLE(GuildSys::ShowGuildShopView, type);
    // The window opens without waiting for the reply; GuildShopListRspd refreshes it when the
    // lists arrive.
    GuildProxy::inst().GetGuildShopListRqst();
    if (GuildShopView* shop = uiWindowManager::inst().ShowWindow<GuildShopView>()) shop->SetType(type);
}

void GuildSys::RefreshGuildShopView() {
    PATCHABLE(GuildSys::RefreshGuildShopView);
    if (GuildShopView* shop = uiWindowManager::inst().Showing<GuildShopView>()) shop->RefreshView();
}

void GuildSys::GuildShopListRspd(const GC_Guild_ShopList_Rspd& reply) {
    PATCHABLE(GuildSys::GuildShopListRspd, reply);
    if (reply.errorCode == 0)
        RefreshGuildShopView();
    else
        tips().ShowRefusal(reply.message);
}

void GuildSys::GuildShopBuyRspd(const GC_Guild_ShopBuy_Rspd& reply) {
    PATCHABLE(GuildSys::GuildShopBuyRspd, reply);
    GuildProxy::inst().GetGuildShopListRqst();  // the lists that are shown may be out of date
    if (reply.errorCode != 0) return;
    ShopSys::inst().ShowOpenChest(reply.itemList, reply.chestId);
    RefreshGuildShopView();
    constexpr int fairToken = 62;
    // The count serves as a yes or no, so the tip appears once even if several of the items match.
    if (std::ranges::count(reply.itemList, fairToken, &OneItem::itemId)) tips().ShowTips(aboutTokens);
}

// ---- The gold mine

void GuildProxy::BaseEvent() {
    PATCHABLE(GuildProxy::BaseEvent);
    CG_Base_Data_Rqst().Send(1);
}

void GuildProxy::GetGoldEvent() {
    PATCHABLE(GuildProxy::GetGoldEvent);
    CG_Base_GoldReward_Rqst().Send(0);
}

void GuildProxy::LevelUpGoldEvent(int useGem) {
    PATCHABLE(GuildProxy::LevelUpGoldEvent, useGem);
    CG_Base_GoldLvUp_Rqst{.useGem = useGem}.Send(0);
}

void GuildProxy::BaseDataRspd(const GC_Base_Data_Rspd& reply) {
    PATCHABLE(GuildProxy::BaseDataRspd, reply);
    if (reply.errorCode != 0) return;
    // Has to be read before baseData is replaced, or the change from full to not full would go
    // unnoticed.
    const bool wasFull = IsMineFull();
    baseData = reply.baseGold;
    GuildSys::inst().RefreshHallView();
    if (GuildGoldView* mine = uiWindowManager::inst().Showing<GuildGoldView>()) mine->RefreshUI();
    // Sets the mark for a full mine only while the player is in a guild. A mine that wasn't full
    // before and isn't now raises no event, so the mark stays as it is.
    if (IsMineFull() && !gameDataPorx::inst()._data.guildId.empty())
        EventCtrl::inst().TriggerEvent(GameEventType::EVENT_SHOWRED, MainUIType::Guild, true, 1);
    else if (wasFull)  // for example, a new level lets the mine hold more
        EventCtrl::inst().TriggerEvent(GameEventType::EVENT_SHOWRED, MainUIType::Guild, false, 1);
    // Passed on with every successful reply, because collecting gold or a new level changes when
    // the mine will be full.
    SDKManager::inst().LoacalNotifier(EPush_Type::GUILD_GOLD, baseData.fullSec);
    EventCtrl::inst().TriggerEvent(GameEventType::EVENT_MYSTERYGETREWARD);
}

bool GuildProxy::IsMineFull() const {
    PATCHABLE(GuildProxy::IsMineFull);
    // Without the first test, a mine with no data yet would count as full, since 0 gold reaches a
    // limit of 0.
    return baseData.outputLimit > 0 && baseData.currentGold >= baseData.outputLimit;
}

void GuildProxy::GoldGetRspd(const GC_Base_GoldReward_Rspd& reply) {
    PATCHABLE(GuildProxy::GoldGetRspd, reply);
    if (reply.errorCode != 0) return;
    // The sound and the redraw make sense only while the mine's window is open.
    if (GuildGoldView* mine = uiWindowManager::inst().Showing<GuildGoldView>()) {
        MusicManager::inst().PlaySound("GoldmineCollect");
        mine->RefreshUI();
    }
    // Outside the check above, because the mark has to go even if the player has already closed
    // the window.
    EventCtrl::inst().TriggerEvent(GameEventType::EVENT_SHOWRED, MainUIType::Guild, false, 1);
}

void GuildProxy::GoldLevelUpRspd(const GC_Base_GoldLvUp_Rspd& reply) {
    PATCHABLE(GuildProxy::GoldLevelUpRspd, reply);
    if (reply.errorCode != 0) return;
    if (GuildGoldView* mine = uiWindowManager::inst().Showing<GuildGoldView>()) {
        mine->RefreshUI();
        mine->LevelUp();
    }
    // Reached only on success, so after a refusal the level-up window stays open. It is closed
    // whether or not the mine's window is showing.
    uiWindowManager::inst().HideWindow<GuildGoldLevelUpView>();
}
