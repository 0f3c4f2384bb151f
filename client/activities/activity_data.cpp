// Reads all offers, gifts and challenges from one reply of the server, and counts down their remaining times.
#include <algorithm>

#include "client/account/account_prox.h"
#include "client/activities/activity_proxy.h"
#include "client/config/hero_config.h"
#include "client/config/rank_config.h"
#include "client/config/world_par_config.h"
#include "client/core/event_ctrl.h"
#include "client/core/game_event_type.h"
#include "client/core/platform.h"
#include "client/net/net_manager.h"
#include "client/player/game_data_porx.h"
#include "client/shop/shop_proxy.h"

// Registers the handlers that keep this model current: the reply with all activities, the
// one-second tick that runs the countdowns, and the catch-up of the network layer. The optional
// parts of data stay unset until a reply has filled them, so readers have to check them first.
void ActivityProxy::OnEnter() {
    PATCHABLE(ActivityProxy::OnEnter);
    m_listening.to(this, &ActivityProxy::ActivityDataRspd);
    ListenForOffers();
    ListenForGifts();
    ListenForWheel();
    ListenForChallenges();
    m_listening.to(GameEventType::TIME_KEEPING_SECOND_EVENT, this, &ActivityProxy::UpdateRemainTime);
    m_listening.to(NetManager::inst().CatchUpHandler, this, &ActivityProxy::CatchUp);
}

void ActivityProxy::CatchUp() {
    PATCHABLE(ActivityProxy::CatchUp);
    // Without a player account there is nobody to load activities for, so nothing is sent.
    if (AccountProx::inst().haveplayerAccount()) ActivityDataRqst();
}

void ActivityProxy::ActivityDataRqst() {
    PATCHABLE(ActivityProxy::ActivityDataRqst);
    CG_Activity_Data_Rqst{.platform = SDKUtil::GetCurrPlatform()}.Send(0);
}

// Hands each part of the reply to its own setter. A reply with an error changes nothing, so the
// previous offers and their countdowns carry on.
void ActivityProxy::ActivityDataRspd(const GC_Activity_Data_Rspd& reply) {
    PATCHABLE(ActivityProxy::ActivityDataRspd, reply);
    if (reply.errorCode != 0) return;
    SetFirstPackageData(reply.firstCharge);
    SetExtraGemPackageData(reply.extraGem);
    SetVipPassData(reply.subscriptionStatus);
    LimitedPackageData(reply.limitedPackage);
    LimitedTimePackageData(reply.limitedTimePackage);
    LimitedWeekPackageData(reply.gemPackageList);
    SetHeroFlashUpgradData(reply.heroFlashUpgradePackageList);
    SetGloryRoadData(reply.gloryRoad);
    SetWeekDailyGiftData(reply.dailyGift);
    SetChallengeData(reply.challengeList);
    SetMonthCardData(reply.monthCardStatus);
    for (const GlobalChallengeActivity& mode : reply.globalChallengeActivityList) SetCopyChallengeData(mode);
}

void ActivityProxy::SetFirstPackageData(const FirstChargePackage& offer) {
    PATCHABLE(ActivityProxy::SetFirstPackageData, offer);
    FirstChargePackageData package;
    package.isOpen = offer.opening == 1;
    package.buyStatus = offer.buyStatus;
    package.dayRewardState = offer.dayRewardState;
    package.title = offer.title;
    package.shopId = offer.shopId;
    package.price = offer.currencyValue;
    package.sales = offer.sales;
    package.currencyType = offer.currencyType;
    package.reward = offer.itemList;
    package.dayRewardList = offer.dayRewardList;
    package.dayRewardLimit = offer.dayRewardLimit;
    package.dayRewardCount = offer.dayRewardCount;
    // Replaces the whole package at once, so no field of an earlier offer survives.
    data.firstPackageData = std::move(package);
}

void ActivityProxy::SetExtraGemPackageData(const ExtraGemPackage& offer) {
    PATCHABLE(ActivityProxy::SetExtraGemPackageData, offer);
    // The values follow the field order of ExtraGemPackageData, where remainTime comes before
    // startTime. All of these are plain numbers, so reordering the struct would swap them without
    // an error.
    data.extraGemPackageData = {offer.opening == 1, offer.remainTime, offer.startTime, offer.endTime, offer.extraValue};
}

// Converts the status of a subscription or a month card, which have the same fields.
template <class Status>
static VipPassData toVipPass(const Status& status) {
    VipPassData pass;
    pass.opening = status.opening == 1;
    pass.startTime = status.startTime;
    pass.endTime = status.endTime;
    pass.remainTime = status.remainTime;
    pass.freeChestCount = status.freeChestCount;
    pass.adChestCount = status.adChestCount;
    pass.winsCount = status.fightWinCount;
    pass.rewardList = status.rewardList;
    // Derives the two totals from the reward list. Gold is assigned, while runes are added up: 500
    // gold with rune items of 3 and 4 gives goldCount 500 and runeCount 7. Without such items both
    // stay 0.
    for (const OneItem& item : status.rewardList) {
        const E_CurrencyType currency = ShopProxy::CurrencyOf(item.itemId);
        if (currency == E_CurrencyType::GOLD) pass.goldCount = item.count;
        // Relies on the order of the enum: whatever lies between RED_CHESS and GREEN_CHESS counts
        // as a rune, so a currency inserted between them would be counted too.
        const bool isRune = currency >= E_CurrencyType::RED_CHESS && currency <= E_CurrencyType::GREEN_CHESS;
        if (isRune || currency == E_CurrencyType::RUNE_PACKAGE) pass.runeCount += item.count;
    }
    return pass;
}

void ActivityProxy::SetVipPassData(const SubscriptionStatus& status) {
    PATCHABLE(ActivityProxy::SetVipPassData, status);
    data.vipPassData = toVipPass(status);
    // toVipPass leaves url empty because it also serves the month card, so it is added here. The
    // assignment above has just given the optional a value.
    data.vipPassData->url = status.url;
}

void ActivityProxy::SetMonthCardData(const MonthCardStatus& status) {
    PATCHABLE(ActivityProxy::SetMonthCardData, status);
    data.monthCardData = toVipPass(status);
}

void ActivityProxy::LimitedPackageData(const LimitedPackageList& offers) {
    PATCHABLE(ActivityProxy::LimitedPackageData, offers);
    data.LimitedPackageData = {offers.opening == 1, offers.packageList};
}

void ActivityProxy::LimitedTimePackageData(const LimitedTimePackageList& offers) {
    PATCHABLE(ActivityProxy::LimitedTimePackageData, offers);
    data.LimitedTimePackageData = {offers.opening == 1, offers.packageList, offers.resetRemainTime,
                                   offers.resetCostGem};
}

void ActivityProxy::LimitedWeekPackageData(const GemPackageList& offers) {
    PATCHABLE(ActivityProxy::LimitedWeekPackageData, offers);
    // Keeps the message itself, so opening is still the server's number here and not a bool.
    // UpdateRemainTime counts down closeRemainTime inside this copy.
    data.LimitedWeekPackageData = offers;
}

// Works in two passes: first both qualities are closed and get their configured gains, then each
// package in the reply opens the offer of its hero's quality. The gains are therefore known even
// while nothing is on offer. A closed offer keeps its earlier heroes and price, so isOpen must be
// checked before using them.
void ActivityProxy::SetHeroFlashUpgradData(const HeroFlashUpgradePackageList& offers) {
    PATCHABLE(ActivityProxy::SetHeroFlashUpgradData, offers);
    static constexpr Parameter rare[] = {Parameter{42}, Parameter{43}, Parameter{44}},
                               legend[] = {Parameter{46}, Parameter{47}, Parameter{48}};
    for (const E_HeroQulity quality : {E_HeroQulity::Rare, E_HeroQulity::Legend}) {
        auto& offer = GetHeroFlashUpgradeData(quality);
        // Ensures that both offers exist, which the dereference in the second loop depends on.
        if (!offer) offer.emplace();
        offer->isOpen = false;
        const Parameter* gains = quality == E_HeroQulity::Rare ? rare : legend;
        offer->level = valueOf(gains[0]);
        offer->power = valueOf(gains[1]);
        offer->baseExp = valueOf(gains[2]);
    }
    if (offers.opening == 0) return;
    for (const HeroFlashUpgradePackage& package : offers.packageList) {
        const Heroconfig* hero = HeroconfigManager::Instance().GetConfig(package.selectedHeroId);
        const auto quality = static_cast<E_HeroQulity>(hero ? hero->quality : 0);
        // Only these two qualities have an offer. GetHeroFlashUpgradeData returns the rare one for
        // anything but Legend, so without this check other heroes would overwrite it.
        if (quality != E_HeroQulity::Rare && quality != E_HeroQulity::Legend) continue;
        HeroFlashUpgradeData& offer = *GetHeroFlashUpgradeData(quality);
        offer.isOpen = true;
        offer.id = package.id;
        offer.rebate = package.sales;
        offer.remainTime = package.remainTime;
        offer.price = package.currencyValue;
        offer.heroList = package.heroList;
        offer.shopId = package.shopId;
        // Turns the selected hero's id into a position in the list: with heroes 11, 25 and 30 and
        // 25 selected, the index is 1. A hero that isn't listed gives 0, and so does an empty
        // list, so check the list before using the index.
        const auto chosen = std::ranges::find(offer.heroList, package.selectedHeroId, &OneHero::heroId);
        offer.currHeroIndex = chosen == offer.heroList.end() ? 0 : static_cast<int>(chosen - offer.heroList.begin());
    }
}

// Rebuilds the list from the config table and marks the rows whose ID the server lists as
// rewarded. Clearing comes before the check for opening, so a closed road leaves the list empty.
// The entries point to the config rows and don't own them.
void ActivityProxy::SetGloryRoadData(const GloryRoad& road) {
    PATCHABLE(ActivityProxy::SetGloryRoadData, road);
    data.gloryRoadData.clear();
    if (road.opening != 1) return;
    for (const gloryroadconfig* row : gloryroadconfigManager::Instance().GetAllConfig())
        data.gloryRoadData.push_back({std::ranges::count(road.rewardList, row->ID) > 0, row});
}

std::vector<GloryRoadData> ActivityProxy::GetGloryRoadDataByRank(int rank) const {
    PATCHABLE(ActivityProxy::GetGloryRoadDataByRank, rank);
    std::vector<GloryRoadData> rewards;
    std::ranges::copy_if(data.gloryRoadData, std::back_inserter(rewards),
                         [rank](const GloryRoadData& reward) { return reward.cfg->rank == rank; });
    // Rewards with equal values may come out in any order, as this sort isn't stable.
    std::ranges::sort(rewards, {}, [](const GloryRoadData& reward) { return reward.cfg->value; });
    return rewards;
}

// A reward counts as soon as its number of cups is reached exactly. With 1200 cups, an untaken
// reward at 1200 is returned, one at 1300 is not, and one at 1000 that was already taken is left
// out.
std::vector<GloryRoadData> ActivityProxy::WaitingOnTheRoad() const {
    PATCHABLE(ActivityProxy::WaitingOnTheRoad);
    const int cups = gameDataPorx::inst()._data.cup;
    std::vector<GloryRoadData> gifts;
    std::ranges::copy_if(data.gloryRoadData, std::back_inserter(gifts),
                         [cups](const GloryRoadData& gift) { return !gift.rewarded && gift.cfg->value <= cups; });
    std::ranges::sort(gifts, {}, [](const GloryRoadData& gift) { return gift.cfg->value; });
    return gifts;
}

void ActivityProxy::SetWeekDailyGiftData(const DailyGift& gift) {
    PATCHABLE(ActivityProxy::SetWeekDailyGiftData, gift);
    data.weekDailyGiftData = {gift.opening == 1, gift.nextTime, gift.nextReward};
}

void ActivityProxy::SetChallengeData(const ChallengeList& list) {
    PATCHABLE(ActivityProxy::SetChallengeData, list);
    ChallengeActivityData& challenges = challengeActivityData;
    challenges.opening = list.opening == 1;
    // Must be reset before the two calls below, which set it again for a challenge in progress. If
    // both were in progress, the final challenge would win because it is read last.
    challenges.currentType = EChallengeType::None;
    challenges.commonChallenge = GetSingleChallengeData(list.commonChallenge);
    challenges.finalChallenge = GetSingleChallengeData(list.finalChallenge);
    challenges.lotteryOpening = list.lotteryOpening;
    challenges.lotteryFreeCount = list.freeDraw;
    // The events come after the fields above are set, so that listeners find the new values.
    EventCtrl::inst().TriggerEvent(GameEventType::EVENT_LOTTERY_FREE_UPDATE);
    EventCtrl::inst().TriggerEvent(GameEventType::EVENT_CHALLENGE_UPDATE);
}

// Besides converting the message, this records the challenge as the current one unless its state
// is NoChallenge.
ChallengeData ActivityProxy::GetSingleChallengeData(const Challenge& challenge) {
    PATCHABLE(ActivityProxy::GetSingleChallengeData, challenge);
    static constexpr Parameter runsADay{50338};
    ChallengeData one(challenge.challengeType);
    one.opening = challenge.opening == 1;
    one.challengeState = challenge.challengeState;
    one.challengeType = challenge.challengeType;
    one.winCount = challenge.winCount;
    one.loseCount = challenge.loseCount;
    // With a limit of 5, 3 used runs leave 2. The lower bound keeps the result at 0 if the count
    // exceeds the limit.
    one.runsLeft = std::max(valueOf(runsADay) - challenge.challengeCount, 0);
    if (challenge.challengeState != EChallengeState::NoChallenge)
        challengeActivityData.currentType = challenge.challengeType;
    return one;
}

void ActivityProxy::SetCopyChallengeData(const GlobalChallengeActivity& mode) {
    PATCHABLE(ActivityProxy::SetCopyChallengeData, mode);
    // There is one entry for each match type, so a newer message replaces the older one along with
    // its remaining time.
    challengeActivityData.newChallengeDatas[mode.matchType] = mode;
    EventCtrl::inst().TriggerEvent(GameEventType::EVENT_CHALLENGE_UPDATE);
}

bool ActivityProxy::IsActivatePrivilege() const {
    PATCHABLE(ActivityProxy::IsActivatePrivilege);
    return IsActivateVIP() || IsActivateMonthCard();
}

// Goes by the server's flag and not by the remaining time, so a pass that runs out stays active
// here until the next reply changes the flag.
bool ActivityProxy::IsActivateVIP() const {
    PATCHABLE(ActivityProxy::IsActivateVIP);
    return data.vipPassData && data.vipPassData->opening;
}

bool ActivityProxy::IsActivateMonthCard() const {
    PATCHABLE(ActivityProxy::IsActivateMonthCard);
    return data.monthCardData && data.monthCardData->opening;
}

// Also checks the local countdown, so the bonus ends at zero without waiting for a reply.
bool ActivityProxy::IsExtraGemBuff() const {
    PATCHABLE(ActivityProxy::IsExtraGemBuff);
    return data.extraGemPackageData && data.extraGemPackageData->isOpen && data.extraGemPackageData->remainTime > 0;
}

// Subtracts a second. Returns whether the time has just run out.
static bool countDown(int& seconds) {
    // 2 becomes 1 and returns false, 1 becomes 0 and returns true, and 0 stays 0 and returns
    // false. The end is thus reported once and not again every second.
    return seconds > 0 && --seconds == 0;
}

// Runs on each one-second event and lowers the stored times in place. If at least one of the times
// checked by countDown has just reached zero, fresh data is requested.
void ActivityProxy::UpdateRemainTime() {
    PATCHABLE(ActivityProxy::UpdateRemainTime);
    bool isOver = false;
    if (data.extraGemPackageData) isOver = countDown(data.extraGemPackageData->remainTime);
    // Doesn't go through countDown: reaching zero requests nothing, and the value runs on below
    // zero.
    if (data.weekDailyGiftData && data.weekDailyGiftData->opening) --data.weekDailyGiftData->time;
    // countDown stands to the left of || here and below. The other way round, a time that ended
    // earlier in the same tick would make || skip the call, and the remaining countdowns would
    // lose a second.
    for (auto* pass : {&data.vipPassData, &data.monthCardData})
        if (*pass) isOver = countDown((*pass)->remainTime) || isOver;
    for (auto* offer : {&data.rareHeroFlash, &data.legendHeroFlash})
        if (*offer && (*offer)->isOpen) isOver = countDown((*offer)->remainTime) || isOver;
    // mode is a reference, so the entry in the map itself is counted down.
    for (auto& [type, mode] : challengeActivityData.newChallengeDatas)
        if (mode.opening == 1) isOver = countDown(mode.remainTime) || isOver;
    if (data.LimitedPackageData)
        for (LimitedPackage& offer : data.LimitedPackageData->packageList)
            isOver = countDown(offer.remainTime) || isOver;
    if (data.LimitedTimePackageData) isOver = countDown(data.LimitedTimePackageData->resetRemainTime) || isOver;
    if (data.LimitedWeekPackageData) isOver = countDown(data.LimitedWeekPackageData->closeRemainTime) || isOver;
    // One request is enough however many times ended in this tick, since the reply covers all
    // activities.
    if (isOver) ActivityDataRqst();
}
