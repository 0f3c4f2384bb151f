// Buttons of other features on the lobby's main page, their badges, and the animation of new runes.
#include <algorithm>
#include <random>

#include "client/account/game_ad_manager.h"
#include "client/activities/activity_proxy.h"
#include "client/activities/activity_sys.h"
#include "client/config/item_config.h"
#include "client/config/rank_config.h"
#include "client/config/text_id.h"
#include "client/config/world_par_config.h"
#include "client/core/music_manager.h"
#include "client/core/player_prefs.h"
#include "client/core/time_utils.h"
#include "client/lobby/battle_main_proxy.h"
#include "client/lobby/battle_main_sys.h"
#include "client/lobby/battle_main_view.h"
#include "client/lobby/rune_box_views.h"
#include "client/player/game_data_porx.h"
#include "client/shop/shop_proxy.h"
#include "client/shop/shop_sys.h"
#include "client/social/friend_proxy.h"
#include "client/tasks/achieve_data_porx.h"
#include "client/ui/float_tips_controller.h"
#include "client/ui/ui_hepler.h"
#include "client/ui/ui_vfx_datas.h"
#include "client/ui/ui_window_manager.h"
#include "common/messages/payment.h"
#include "engine/base/format.h"
#include "engine/files/files.h"
#include "engine/scene/routine.h"
#include "ui_packages/BattleMainUI/UI_GetRuneVfx.h"

using BattleMainUI::UI_BattleMainUI;
using BattleMainUI::UI_GetRuneVfx;

static const TextId gift = 96011, nextGift = 96012;
// The first limit applies to both the VIP and the month card button. The values are looked up with
// valueOf() at each refresh.
static constexpr Parameter passesFromRank{11010}, weeklyOffersFromCups{12002}, challengeFromRank{94};

// Many entries of this model are optional. The methods below replace a missing one with a
// default-constructed value, so they can read its fields without a check of their own.
static const ActivityModel& activities() {
    return ActivityProxy::inst().data;
}

// Keep the other calls out of RefreshActivity(): a script that replaces it may update only offers, rewards and events.
void BattleMainView::RefreshFeatureButtons() {
    PATCHABLE(BattleMainView::RefreshFeatureButtons);
    RefreshPiggy(true);
    RefreshActivity();
    PlaceOffers();  // RefreshActivity() does this, too, unless a script has replaced it
    RefreshAchieveRedPoint();
    // Fills in the countdowns at once, so that the buttons refreshed above don't wait for the next
    // tick to show their time.
    UpdateRemainTime();
    RefreshMaze();
}

void BattleMainView::RefreshActivity() {
    PATCHABLE(BattleMainView::RefreshActivity);
    RefreshWeekDailyGift();
    RefreshFreeChest();
    RefreshChallenge();
    RefreshFristRecharge();
    RefreshHeroFreshUpgrad();
    RefreshLimitedRecharge();
    RefreshRemainRecharge();
    RefreshExtraGem();
    RefreshMonthCard();
    RefreshVip();
    RefreshGloryRoadTips();
    // Comes last, after the methods above have settled which offers are on show.
    PlaceOffers();
}

// ---- Offers

void BattleMainView::RefreshFreeChest() {
    PATCHABLE(BattleMainView::RefreshFreeChest);
    BattleMainUI::UI_freeChestIcon& icon = *mContentPane()->m_freeChest;
    const VipPassData pass = activities().vipPassData.value_or(VipPassData());
    // The handler is cleared because neither branch below may apply, and a tap must then do
    // nothing.
    icon.onClick.clear();
    mContentPane()->m_isFreeChest.show(pass.freeChestCount > 0 || pass.adChestCount > 0);
    icon.m_achieveRedPoint->m_count->setText(std::to_string(pass.freeChestCount));
    icon.m_isDouble.show(pass.freeChestCount > 1);
    icon.m_isAd.show(pass.freeChestCount < 1);
    // Free chests come before adverts. With 1 free chest and 2 for adverts, a tap opens the free
    // one; when the free count has dropped to 0, the icon changes to the advert mark and a tap
    // plays one.
    if (pass.freeChestCount > 0)
        icon.onClick.set([] { ActivityProxy::inst().OpenFreeChest(); });
    else if (pass.adChestCount > 0)
        icon.onClick.set([] { GameAdManager::inst().playAdReward(EAdType::AdChest, 0); });
}

void BattleMainView::RefreshFristRecharge() {
    PATCHABLE(BattleMainView::RefreshFristRecharge);
    BattleMainUI::UI_FirstRechargeCom& icon = *mContentPane()->m_fristRecharge;
    const FirstChargePackageData offer = activities().firstPackageData.value_or(FirstChargePackageData());
    const bool bought = offer.buyStatus != 0;
    icon.onClick.clear();
    icon.m_t0->stop();
    // Before the purchase the icon shows as long as the offer is open. Afterwards it stays only
    // while dayRewardState isn't 0, and a tap leads to the daily rewards instead of the offer.
    mContentPane()->m_isFristRecharge.show(offer.isOpen && (!bought || offer.dayRewardState != 0));
    icon.m_isBuy.show(bought);
    if (bought) {
        icon.m_t0->play();
        icon.onClick.set([] { ActivitySys::inst().ShowDailyOfferView(); });
    } else {
        // An empty title leaves the text that the icon already has.
        if (!offer.title.empty()) icon.m_n2->setText(offer.title);
        icon.onClick.set([] { ActivitySys::inst().ShowFirstChargeView(false); });
    }
}

void BattleMainView::RefreshVip() {
    PATCHABLE(BattleMainView::RefreshVip);
    // All three conditions must hold: the offer is open, the player doesn't have it yet, and the
    // current rank is high enough. It is the current rank and not the highest one reached, so the
    // button can disappear again after a loss of rank.
    const bool offered = ShopProxy::inst().shopDatas.vipData.value_or(VipData()).opening &&
                         !ActivityProxy::inst().IsActivateVIP() &&
                         gameDataPorx::inst()._data.rank >= valueOf(passesFromRank);
    mContentPane()->m_isVip.show(offered);
    mContentPane()->m_vipIcon->onClick.set([] { ShopSys::inst().ShowVipInfoView(E_OrderFrom::Subscription_MainUI); });
}

void BattleMainView::RefreshMonthCard() {
    PATCHABLE(BattleMainView::RefreshMonthCard);
    // Follows the same rule as the VIP button, with the same rank limit.
    const bool offered = ShopProxy::inst().shopDatas.monthCardData.value_or(MonthCardData()).opening &&
                         !ActivityProxy::inst().IsActivateMonthCard() &&
                         gameDataPorx::inst()._data.rank >= valueOf(passesFromRank);
    mContentPane()->m_isMonthCard.show(offered);
    mContentPane()->m_monthcardIcon->onClick.set(
        [] { ShopSys::inst().ShowMonthCardView(E_OrderFrom::Subscription_MainUI); });
}

// Returns the time until the first of these offers ends.
static std::string timeToFirstEnd(const std::vector<LimitedPackage>& offers) {
    // 0 stands for "none found yet", and offers without time left are passed over. Times of 0, 500
    // and 300 give 300; if no offer is running, the result is the text for 0 seconds.
    int next = 0;
    for (const LimitedPackage& offer : offers)
        if (offer.remainTime > 0 && (next == 0 || offer.remainTime < next)) next = offer.remainTime;
    return UIHepler::GetTimeStr(next, 1);
}

void BattleMainView::RefreshLimitedRecharge() {
    PATCHABLE(BattleMainView::RefreshLimitedRecharge);
    BattleMainUI::UI_LimitedchargeCom& icon = *mContentPane()->m_LimitedCharge;
    const LimitChargePackageData offers = activities().LimitedPackageData.value_or(LimitChargePackageData());
    mContentPane()->m_isLimitedRecharge.show(offers.isOpen);
    // The badge counts all packages in the list, whereas the one in RefreshRemainRecharge() counts
    // only those that can still be bought.
    UIHepler::ShowRedPoint(icon.m_redpointCon, icon.m_redPoint, static_cast<int>(offers.packageList.size()), 2);
    icon.onClick.set([] { ActivitySys::inst().ShowLimitedChargeView(false); });
}

void BattleMainView::RefreshRemainRecharge() {
    PATCHABLE(BattleMainView::RefreshRemainRecharge);
    BattleMainUI::UI_RemainchargeCom& icon = *mContentPane()->m_RemainCharge;
    const LimitTimePackageData offers = activities().LimitedTimePackageData.value_or(LimitTimePackageData());
    mContentPane()->m_isRemainRecharge.show(offers.isOpen &&
                                            gameDataPorx::inst()._data.cup >= valueOf(weeklyOffersFromCups));
    // An offer bought once out of three times still counts; one bought three out of three times
    // doesn't.
    const auto left = std::ranges::count_if(
        offers.packageList, [](const LimitedTimePackage& offer) { return offer.buyCount < offer.buyCountLimit; });
    UIHepler::ShowRedPoint(icon.m_redpointCon, icon.m_redPoint, static_cast<int>(left));
    icon.onClick.set([] { ActivitySys::inst().ShowRemainChargeView(false); });
}

void BattleMainView::RefreshExtraGem() {
    PATCHABLE(BattleMainView::RefreshExtraGem);
    const ExtraGemPackageData offer = activities().extraGemPackageData.value_or(ExtraGemPackageData());
    // An offer whose time has run out is hidden even if it is still marked as open.
    mContentPane()->m_isExtraGem.show(offer.isOpen && offer.remainTime > 0);
    mContentPane()->m_ExtraGemIcon->onClick.set([] { ActivitySys::inst().ShowExtraGemView(false); });
}

void BattleMainView::RefreshHeroFreshUpgrad() {
    PATCHABLE(BattleMainView::RefreshHeroFreshUpgrad);
    const bool rare = activities().rareHeroFlash.value_or(HeroFlashUpgradeData()).isOpen;
    const bool legend = activities().legendHeroFlash.value_or(HeroFlashUpgradeData()).isOpen;
    // The two flags make up the page number: 0 for neither, 1 for rare, 2 for legend and 3 for
    // both. The controller's pages must keep this order.
    mContentPane()->m_showHeroFlashUpgrade->setSelectedIndex((rare ? 1 : 0) + (legend ? 2 : 0));
    mContentPane()->m_rareHeroFlash->onClick.set([] { BattleMainSys::inst().ShowHeroFlashUpgrad(E_HeroQulity::Rare); });
    mContentPane()->m_legendHeroFlash->onClick.set(
        [] { BattleMainSys::inst().ShowHeroFlashUpgrad(E_HeroQulity::Legend); });
}

// ---- Rewards and events

void BattleMainView::RefreshGloryRoadTips() {
    // Fills the strip's four places with the rewards of the current rank. Each place shows a
    // reward that was taken, one that can be claimed, or a mark for one that lies ahead, and it
    // stays blank where the rank has fewer rewards.
    PATCHABLE(BattleMainView::RefreshGloryRoadTips);
    BattleMainUI::UI_GloryRoadTipsCom& strip = *mContentPane()->m_gloryRoadCom;
    const std::vector<GloryRoadData> rewards =
        ActivityProxy::inst().GetGloryRoadDataByRank(gameDataPorx::inst()._data.rank);
    mContentPane()->m_showGloryRoad.show(!rewards.empty());
    ui::Loader* const places[] = {strip.m_reward1, strip.m_reward2, strip.m_reward3, strip.m_reward4};
    ui::Image* const ahead[] = {strip.m_ahead1, strip.m_ahead2, strip.m_ahead3, strip.m_ahead4};
    int last = 0;
    for (size_t i = 0; i < std::size(places); ++i) {
        // Null covers both a place beyond the end of the list and a reward without a config row,
        // so the lines below need to test only this pointer.
        const GloryRoadData* reward = i < rewards.size() && rewards[i].cfg ? &rewards[i] : nullptr;
        const bool reached = reward && reward->cfg->value <= gameDataPorx::inst()._data.cup;
        // A claimed reward stays visible even if the player's cups have since fallen below its
        // value.
        places[i]->setVisible(reward && (reward->rewarded || reached));
        ahead[i]->setVisible(reward && !places[i]->visible());
        if (!places[i]->visible()) continue;
        places[i]->setUrl(reward->rewarded ? "ui://common/reward_taken" : "ui://common/reward_open");
        // Keeps the place, counted from 1, of the furthest reward that is ready to claim; 0 means
        // none. If the first is taken, the second and third are reached and the fourth lies ahead,
        // last ends up as 3.
        if (!reward->rewarded) last = static_cast<int>(i) + 1;
    }
    strip.m_claimTips->setSelectedIndex(last);
    // This count comes from a separate query and not from the four places, so it can differ from
    // what the strip shows.
    const size_t waiting = ActivityProxy::inst().WaitingOnTheRoad().size();
    strip.m_isWaiting.show(waiting > 0);
    strip.m_waiting->m_count->setText(std::to_string(waiting));
    // last counts from 1 and the list from 0, hence the subtraction. The config row was checked in
    // the loop, since only a reward that has one can set last.
    if (last > 0)
        strip.m_tips->m_icon->setUrl(UIHepler::GetItemSmallIcon(rewards[static_cast<size_t>(last) - 1].cfg->item_id));
}

void BattleMainView::RefreshWeekDailyGift() {
    PATCHABLE(BattleMainView::RefreshWeekDailyGift);
    BattleMainUI::UI_WeekGiftCom& icon = *mContentPane()->m_weekGift;
    const WeekDailyGiftData offer = activities().weekDailyGiftData.value_or(WeekDailyGiftData());
    const Itemconfig* item = ItemconfigManager::Instance().GetConfig(offer.rewarad.itemId);
    mContentPane()->m_showWeekGift.show(offer.opening && item);
    // The lines below read the item's config row, so the method must end here when there is none.
    if (!offer.opening || !item) return;
    icon.m_icon->setUrl(UIHepler::GetItemBigIcon(item->ID));
    icon.m_itemType.show(item->type == E_ItemType::HERO);
    // Quality counts from 1 and the controller's pages from 0, so quality 3 selects page 2.
    icon.m_QualityCtrl->setSelectedIndex(item->quality - 1);
    icon.m_countTxt->setText(engine::format("X{0:N0}", offer.rewarad.count));
    RefreshWeekDailyGiftTime();
}

static std::string giftTimeText(int seconds) {
    return seconds < 1 ? std::string(gift) : TimeUtils::SecondsToTimeString(seconds) + " " + std::string(gift);
}

void BattleMainView::RefreshWeekDailyGiftTime() {
    // Is called with each countdown update as well as by RefreshWeekDailyGift(), so it changes
    // only the text and the badge and leaves the icon and the item alone.
    PATCHABLE(BattleMainView::RefreshWeekDailyGiftTime);
    const auto& offer = activities().weekDailyGiftData;
    if (!offer) return;
    mContentPane()->m_weekGift->m_titleTxt->setText(giftTimeText(offer->time));
    // The badge appears at the same moment as the title loses its time, when the gift can be
    // claimed.
    mContentPane()->m_weekGift->m_redPoint->setVisible(offer->time < 1);
}

void BattleMainView::ClamWeedDailGift() {
    PATCHABLE(BattleMainView::ClamWeedDailGift);
    const int left = activities().weekDailyGiftData.value_or(WeekDailyGiftData()).time;
    // Requests the gift only when the wait is over; before that, the tap just tells the player how
    // long is left.
    if (left < 1) return ActivityProxy::inst().GetWeekDailyGiftReward();
    FloatTipsController::inst().ShowTips(nextGift(TimeUtils::SecondsToTimeString(left)));
}

void BattleMainView::RefreshChallenge() {
    PATCHABLE(BattleMainView::RefreshChallenge);
    BattleMainUI::UI_challengeIcon& icon = *mContentPane()->m_challengeItem;
    const ChallengeActivityData& challenge = ActivityProxy::inst().challengeActivityData;
    const gameData& player = gameDataPorx::inst()._data;
    const int opensAt = valueOf(challengeFromRank);
    // The highest rank counts here, so the challenges stay open after a loss of rank. With a limit
    // of 5, a player who once reached 5 keeps the open button at rank 3, while one who has only
    // come as far as rank 4 sees the locked button.
    const bool open = player.rankMax >= opensAt;
    // Show the locked button one rank before the challenges become available.
    mContentPane()->m_showChallengeItem.show(challenge.opening && (open || player.rank + 1 == opensAt));
    icon.m_unLockCtrl.show(open);
    // A locked button is only an announcement and takes no taps.
    icon.setTouchable(open);
    icon.m_n4->setVar("rank", std::to_string(opensAt))->applyVars();
    // Points that are waiting stay hidden while the button is locked, because the player couldn't
    // reach them.
    icon.m_showRedPointCtrl.show(open && challenge.redPointCount() > 0);
    icon.m_redPoint->m_count->setText(std::to_string(challenge.redPointCount()));
    icon.onClick.set([] { ActivitySys::inst().ShowChallengeView(); });
}

void BattleMainView::RefreshPiggy(bool ani) {
    PATCHABLE(BattleMainView::RefreshPiggy, ani);
    const PiggyChestData bank = ShopProxy::inst().shopDatas.piggyChestData.value_or(PiggyChestData());
    const bool full = bank.opening && bank.progress >= bank.progressMax;
    mContentPane()->m_pigglyShow.show(!full);
    // The animation repeats without end, so it is stopped on each refresh and started again only
    // while the bank is full.
    mContentPane()->m_piggyBreathe->stop();
    if (full) mContentPane()->m_piggyBreathe->play({}, -1);
}

void BattleMainView::RefreshFriendlyBattleState() {
    PATCHABLE(BattleMainView::RefreshFriendlyBattleState);
    // Show only invitations from friends, not the player's own.
    const FriendlyBattleData& battle = FriendProxy::inst().data.friendlyBattleData;
    const bool invited = battle.opening && !battle.owner;
    UI_BattleMainUI& view = *mContentPane();
    view.m_friendlyBattleCtrl.show(invited);
    view.m_friendlyBattleAni->stop();
    // Resets the size, so that an animation stopped halfway doesn't leave the button too large or
    // too small.
    view.m_invitationBtn->setScale(1, 1);
    if (invited) view.m_friendlyBattleAni->play({}, -1);
}

// ---- The season pass

static void showPassProgress(UI_BattleMainUI& view, const MazeData& maze) {
    view.m_pliesNum->setText(std::to_string(maze.currntTire));
    // A tier that isn't in the list gives a need of 0. The text then ends in "/0", and the test of
    // need below keeps the bar empty and avoids a division by zero.
    const auto step = std::ranges::find(maze.rankList, maze.currntTire, &SeasonRank::id);
    const int need = step == maze.rankList.end() ? 0 : step->activeNeedLevel, wins = maze.passport->winCount;
    view.m_WinNumber->setText(engine::format("{0}/{1}", wins, need));
    const int pieces = view.m_mazeBar->numChildren();
    // Multiplies before it divides, or whole numbers would round most progress down to 0. With 10
    // pieces and 3 of 5 wins, 3 * 10 / 5 is 6, so pieces 0 to 5 show. More wins than needed simply
    // fill the bar.
    for (int i = 0; i < pieces; ++i) view.m_mazeBar->childAt(i)->setVisible(need > 0 && i < wins * pieces / need);
}

// Chooses the state of the season pass button. The checks run from the strongest reason to the
// weakest: no open pass, then a player who has reached the rank, then a running season that still
// asks for a higher rank. The passport must be tested first, because all later steps read it.
void BattleMainView::RefreshMaze() {
    PATCHABLE(BattleMainView::RefreshMaze);
    using State = UI_BattleMainUI::MazePassState;
    UI_BattleMainUI& view = *mContentPane();
    const MazeData& maze = BattleMainProxy::inst().battleMainData.mazeData;
    // Only the branch for players who have reached the rank turns this on, so the other ways out
    // of the method leave it hidden.
    view.m_mazeAward.show(false);
    if (!maze.passport || maze.passport->opening != 1) return view.m_mazePassState.show(State::none);
    view.m_mazeIcom->setUrl(engine::format("ui://common/bg_BP_season{0}", maze.passport->iconUrl));
    if (gameDataPorx::inst()._data.rankMax >= maze.passport->unlockRank) {
        // A lockTire of -1 means that no tier is locked. With 10, tier 9 still shows wins and tier
        // 10 switches to the state for the next one.
        const bool isStepLocked = maze.lockTire != -1 && maze.currntTire >= maze.lockTire;
        view.m_mazePassState.show(isStepLocked ? State::next : State::wins);
        showPassProgress(view, maze);
        return view.m_mazeAward.show(maze.awardTire != -1);
    }
    if (maze.passport->seasonRemainTime > 0) {
        view.m_mazePassState.show(State::rank);
        return view.m_levelLockTxt->setVar("level", std::to_string(maze.passport->unlockRank))->applyVars();
    }
    view.m_mazePassState.show(State::over);
    // After a season, open the pass once if it still has rewards to claim.
    const std::string seen = engine::format("puss_{0}", maze.passport->seasonId);
    // The note is kept per season, so each new season can open the pass once again.
    if (maze.awardTire == -1 || engine::Preferences::getInt(seen) != 0) return;
    // The note is stored before the pass opens, so a refresh that happens while it opens ends at
    // the check above instead of opening it twice.
    engine::Preferences::setInt(seen, 1);
    BattleMainSys::inst().ShowMazePassView(E_OrderFrom::SeasonPass_AutoPopReward);
}

void BattleMainView::ShowMazePassView() {
    PATCHABLE(BattleMainView::ShowMazePassView);
    MusicManager::inst().PlaySound("CLICK3newC", 1, false, true);
    // While the button shows the rank that is still needed, a tap gives only the sound.
    if (!mContentPane()->m_mazePassState.shows(UI_BattleMainUI::MazePassState::rank))
        BattleMainSys::inst().ShowMazePassView(E_OrderFrom::SeasonPass_MainUI);
}

// ---- Each second

void BattleMainView::UpdateRemainTime() {
    // Renews only the countdown texts and the gift's badge. Whether a button is on show at all is
    // decided in its own refresh method, which keeps this cheap enough to run often.
    PATCHABLE(BattleMainView::UpdateRemainTime);
    UI_BattleMainUI& view = *mContentPane();
    const ActivityModel& offers = activities();
    RefreshWeekDailyGiftTime();
    view.m_LimitedCharge->m_n2->setText(
        timeToFirstEnd(offers.LimitedPackageData.value_or(LimitChargePackageData()).packageList));
    view.m_ExtraGemIcon->m_cdText->setText(
        UIHepler::GetTimeStr(offers.extraGemPackageData.value_or(ExtraGemPackageData()).remainTime, 1));
    view.m_rareHeroFlash->m_n4->setText(
        TimeUtils::SecondsToTimeString(offers.rareHeroFlash.value_or(HeroFlashUpgradeData()).remainTime));
    view.m_legendHeroFlash->m_n4->setText(
        TimeUtils::SecondsToTimeString(offers.legendHeroFlash.value_or(HeroFlashUpgradeData()).remainTime));
    view.m_nextTierRemainTImeTxt->setText(
        UIHepler::GetTimeStr(BattleMainProxy::inst().battleMainData.mazeData.lockRemainTime, 2));
}

// ---- Badges

void BattleMainView::RefreshHeadRedPoint() {
    PATCHABLE(BattleMainView::RefreshHeadRedPoint);
    UIHepler::ShowRedPoint(mContentPane()->m_headRedPointCon, mContentPane()->m_headRedPoint,
                           BattleMainProxy::inst().headRedPointCount);
}

void BattleMainView::RefreshAchieveRedPoint() {
    PATCHABLE(BattleMainView::RefreshAchieveRedPoint);
    UIHepler::ShowRedPoint(mContentPane()->m_showAchievementRedPoint, mContentPane()->m_achievementRedPoint,
                           AchieveDataPorx::inst().AchieveRewardCount);
}

// Puts the same number on two badges, which therefore have to be updated together.
void BattleMainView::MailRedPoint(int redPointNum) {
    PATCHABLE(BattleMainView::MailRedPoint, redPointNum);
    UIHepler::ShowRedPoint(mContentPane()->m_showMailRedPoint, mContentPane()->m_mailRedPoint, redPointNum);
    UIHepler::ShowRedPoint(mContentPane()->m_showOtherRedPoint, mContentPane()->m_otherRedPoint, redPointNum);
}

void BattleMainView::RefreshExpeditionRedPoint() {
    PATCHABLE(BattleMainView::RefreshExpeditionRedPoint);
    // This badge has no number; it only tells whether there is something new in the rune box.
    mContentPane()->m_ExpeditionBtn->m_expeditionRedPointCtrl.show(RuneBoxView::HasNews());
}

// ---- Flying runes

static constexpr int maxRunes = 20;  // of one colour; players couldn't tell more apart

void BattleMainView::PlayGetRuneAni(int green, int red, int blue, int yellow) {
    PATCHABLE(BattleMainView::PlayGetRuneAni, green, red, blue, yellow);
    // The order of this list fixes the colour numbers, from 0 for green to 3 for yellow.
    // SendRune() uses them as the page of the colour controller and for the delay, so the order
    // must match the controller's pages.
    for (int colour = 0; const int count : {green, red, blue, yellow}) {
        // The limit holds for each colour on its own: counts of 35, 0, 2 and 0 send 20 green runes
        // and 2 blue ones. A count of 0 or less sends none.
        for (int i = 0; i < std::min(count, maxRunes); ++i) SendRune(colour);
        ++colour;
    }
}

void BattleMainView::SendRune(int colour) {
    PATCHABLE(BattleMainView::SendRune, colour);
    UI_BattleMainUI& view = *mContentPane();
    UI_GetRuneVfx* rune = UI_GetRuneVfx::CreateInstance();
    if (!rune) return;
    view.addChild(rune);
    // The rune waits unseen on the battle button until its colour's turn comes.
    rune->setVisible(false);
    rune->m_colorCtr->setSelectedIndex(colour);
    // Makes the centre the anchor, so that the start and the goal are both given as centre points.
    rune->setPivot(0.5f, 0.5f, true);
    const ui::Widget& battle = *view.m_battleBtn;
    rune->setPosition(battle.x() + battle.width() / 2, battle.y() + battle.height() / 2);
    // All runes of a colour start together, green after 0.1 seconds and yellow after 0.4, so the
    // colours leave in waves.
    engine::runAfter(rune, 0.1 * (colour + 1), [rune, &view] {
        // The generator is static so that it goes on from rune to rune. A new one for each rune
        // would start from the same seed and send them all along the same path.
        static std::minstd_rand generator;
        const float aside = std::uniform_real_distribution(401.f, 500.f)(generator);
        // The curve bends through a point at the height of the rank's emblem and between 401 and
        // 500 units to the left of the start. The random distance spreads the runes of a wave out.
        const float height = view.m_rankIcon->y() + view.m_rankIcon->height() / 2;
        const ui::Widget& box = *view.m_ExpeditionBtn->m_TaskBtn;
        // The box sits inside another button, so its own coordinates can't be compared with the
        // rune's. They are converted to those of the page, which is the rune's parent.
        const engine::Vec2 goal = box.localToWidget(&view, {box.width() / 2, box.height() / 2});
        rune->setVisible(true);
        UIVfxDatas::PlaceTrail(rune->m_vfx);
        rune->m_n2->scaleTo(0.2f, 0.2f, 0.4);
        // The random duration makes the runes of a wave arrive one after another. Each rune
        // disposes of itself at the goal, because nothing else here keeps a pointer to it.
        rune->curveTo({rune->x() - aside, height}, goal, std::uniform_real_distribution(0.4, 0.6)(generator))
            ->onComplete({rune, &ui::Widget::dispose});
    });
}
