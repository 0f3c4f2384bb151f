/*
 * Presents the result of a fight from the server's reply in PvpDataProxy and from the player's
 * data. SetInfo() shows victory or defeat, while RefreshUI() fills in the rewards and the offer
 * and then plays an opening animation. The end of that animation starts the counters: cups first
 * after a win outside free battles, otherwise the runes directly. An offer leads to an advert or a
 * request, and CupProtect(), SetAdReward() and ChestOver() remove it again. OnHide() collects
 * chest keys that the player left behind.
 */
#include "client/fight_ui/game_over_view.h"

#include <algorithm>
#include <map>
#include <optional>

#include "client/account/game_ad_manager.h"
#include "client/activities/activity_proxy.h"
#include "client/battle/board/game_play_controller.h"
#include "client/battle/board/play_logic.h"
#include "client/config/rank_config.h"
#include "client/config/text_id.h"
#include "client/config/world_par_config.h"
#include "client/core/game_config.h"
#include "client/core/helper.h"
#include "client/core/music_manager.h"
#include "client/fight/pvp_data_proxy.h"
#include "client/fight_ui/give_up_view.h"
#include "client/guide/guide_step.h"
#include "client/guide/guide_sys.h"
#include "client/heroes/hero_sys.h"
#include "client/lobby/base_home_sys.h"
#include "client/lobby/battle_main_proxy.h"
#include "client/lobby/battle_main_sys.h"
#include "client/net/net_manager.h"
#include "client/player/game_data_porx.h"
#include "client/shop/shop_proxy.h"
#include "client/shop/shop_sys.h"
#include "client/ui/float_tips_controller.h"
#include "client/ui/reward_detail_controller.h"
#include "client/ui/ui_hepler.h"
#include "client/ui/ui_vfx_datas.h"
#include "client/ui/ui_window_manager.h"
#include "engine/base/clock.h"
#include "engine/base/format.h"

using engine::Tween;
using pvpplay::UI_gameoverContentCom;
using pvpplay::UI_gameoverUI;
using Offer = UI_gameoverUI::ExtraState;
using Tips = pvpplay::UI_ProtectTips::TipsTxtCtrl;

REGISTER_WINDOW(GameOverView, Layer::Result);

static constexpr int firstChest = 10113, firstCoins = 5;
static constexpr int goldItem = 2, runeItem = 16;

// An offer to protect cups or rank, or to open a chest. It costs an advert, or gems if `advert` is empty.
struct ProtectionOffer {
    Offer state;
    Tips tip;
    std::optional<EAdType> advert;
};
using Kind = ECupRankProtectType;

static const TextId openForGems = 100601, tooFewGems = 100602, pouchIsFull = 100603, noMoreGold = 92011;
static constexpr int firstBundleRune = 83;  // id of the parameter with the green runes; the other colours follow
static constexpr Parameter largerRewards{11011}, largerTimes{11012};
// Types without an entry here bring no protection, and ShowOffer() then looks for a larger reward
// instead. An empty advert makes OfferProtection() ask for gems.
static const std::map<Kind, ProtectionOffer> protections{
    {Kind::AdCupProtect, {Offer::cupsByAd, Tips::protect, EAdType::AdCupProtect}},
    {Kind::GemCupProtect, {Offer::cupsByGems, Tips::protect, {}}},
    {Kind::AdRankProtect, {Offer::rankByAd, Tips::protect, EAdType::AdRankProtect}},
    {Kind::GemRankProtect, {Offer::rankByGems, Tips::protect, {}}},
    {Kind::AdOpenChest, {Offer::openByAd, Tips::open, EAdType::ChestFullOpen}},
    {Kind::AdReplaceChest, {Offer::replaceByAd, Tips::open, EAdType::ChestFullReplace}},
    {Kind::GemOpenChest, {Offer::openByGems, Tips::open, {}}}};

static const GC_Fight_Result_Rspd& fightResult() {
    // This is a reference to the stored reply, so a handler that runs later reads the reply that
    // is stored at that time.
    return PvpDataProxy::inst().GameOverResult;
}
// True for a win before the opening of the guide is over. The coins, the chest and the runes then
// come from fixed values and not from the server's reply.
static bool isFirstWin() {
    return PvpDataProxy::inst().isWin && !GuideSys::inst().isOpeningOver();
}

void GameOverView::OnInit() {
    UI_gameoverUI& view = *mContentPane();
    view.m_getKeyBtn->onClick.set([] { PvpDataProxy::inst().FightChestKeyRqst(); });
    view.m_sureBtn->onClick.set({this, &GameOverView::OnOkBtnClick});
    view.m_setTeamBtn->onClick.set({this, &GameOverView::GotoHeroView});
    view.m_heroLvUpBtn->onClick.set({this, &GameOverView::GotoHeroView});
    view.m_baseLvUpBtn->onClick.set({this, &GameOverView::GoToBaseView});
    // The animation of the gifts also runs for a win without a chest, so the hook checks whether a
    // chest is visible before it plays the sound.
    view.m_gifts->setHook("chest", [&view] {
        if (view.m_showChest.isOn()) MusicManager::inst().PlaySound("MagicChest1");
    });
    UIVfxDatas::Place(view.m_winVfx, "ui_ray_v", {0, 0, 1}, 100);
}

void GameOverView::AddListeners() {
    CloseOnEscape();
    m_listening.to(this, &GameOverView::FightChestKeyOpenRspd);
    // The player may get gems while an offer is open. The price then has to lose its red colour
    // without a full refresh.
    m_listening.to(gameDataPorx::inst().changed, this, &GameOverView::ShowPrice);
}

void GameOverView::OnShown() {
    uiWindowManager::inst().ForceClose<GiveUpView>();
    GamePlayController::isInBattle = false;
    BattleMainSys::inst().CloseGameOver(true, false);
    UI_gameoverContentCom& content = *mContentPane()->m_content;
    // The counters start only after the opening animation. Until then, the numbers of an earlier
    // fight would still be visible.
    for (ui::RichTextField* runes :
         {content.m_greenCount, content.m_redCount, content.m_blueCount, content.m_yellowCount})
        runes->setText("0");
    content.m_viprewardTitleTxt->setVar("num", std::to_string(valueOf(largerRewards)))
        ->setVar("rate", std::to_string(valueOf(largerTimes)))
        ->applyVars();
    content.m_newcomerTitleTxt->setVar("rate", std::to_string(valueOf(largerTimes)))->applyVars();
    if (GameConfig::m_IsAIBattle) AIBattleTest::inst().ALCloseResult();
}

void GameOverView::OnHide() {
    // Collect the chest keys if the player hasn't done it.
    const bool isCollected =
        !mContentPane()->m_getKeyBtnCtrl.isOn() || NetManager::inst().isQueued(CG_Fight_ChestKey_Rqst::wCmd);
    // A request that is already queued counts as collected, so the keys are not requested twice.
    // Nothing is sent either while all windows are being hidden.
    if (!isCollected && !uiWindowManager::inst().isHideAllWindow) PvpDataProxy::inst().FightChestKeyRqst();
    MusicManager::inst().BGMPlay("EpicMenuFinal", 0.3f);
    GuideSys& guide = GuideSys::inst();
    if (guide.isAt(GuideStep::lastGuidedLine)) ++guide.m_CurGuideIndex;
    guide.OfferStep();
    BattleMainSys::inst().CheckRankSkip();
    BattleMainSys::inst().ShowGetAsset();
}

void GameOverView::SetInfo(bool isWin) {
    PATCHABLE(GameOverView::SetInfo, isWin);
    // The last argument prevents that the sound plays twice, as the board may have started it.
    MusicManager::inst().PlaySound(isWin ? "Victory2" : "Defeat1", 1, false, true);
    if (isWin) MusicManager::inst().PlaySound("chips_counter");
    UI_gameoverContentCom& content = *mContentPane()->m_content;
    // A streak starts with the second win in a row, so a winCount of 1 shows nothing.
    content.m_winningStreak.show(isWin && fightResult().winCount > 1);
    content.m_youget->setVar("count", std::to_string(fightResult().winCount))->applyVars();
    if (!isWin) content.m_gold_get->setText("0");
    TellForfeit(isWin);
    mContentPane()->m_resultCon.show(isWin ? UI_gameoverUI::ResultCon::won : UI_gameoverUI::ResultCon::lost);
    content.m_resultCon.show(isWin ? UI_gameoverContentCom::ResultCon::won : UI_gameoverContentCom::ResultCon::lost);
}

// Shows why the fight ended early. A player who gave up needs no explanation.
void GameOverView::TellForfeit(bool isWin) {
    PATCHABLE(GameOverView::TellForfeit, isWin);
    static const TextId rivalGaveUp = 70027, rivalMissedTurns = 70028, missedTurns = 70029;
    const EForfeit forfeit = PvpDataProxy::inst().forfeit;
    std::string reason;
    if (forfeit == EForfeit::MissedTurns) reason = isWin ? rivalMissedTurns : missedTurns;
    if (forfeit == EForfeit::GaveUp && isWin) reason = rivalGaveUp;
    // After a fight that ended normally the reason is empty, which also removes the text of an
    // earlier fight.
    mContentPane()->m_reason->setText(reason);
    TellWhatHelps();
}

void GameOverView::TellWhatHelps() {
    PATCHABLE(GameOverView::TellWhatHelps);
    static const TextId longerLines = 70034, awayFromTheFence = 70033, smallBase = 70035;
    constexpr double muchLarger = 1.3;
    const PvpDataProxy& fight = PvpDataProxy::inst();
    const PvpData& bases = fight.currPvpData;
    // heroesTakenIn is compared with the room of this match, so heroes lost in an earlier fight
    // don't count. The check for an empty key keeps two unset keys from looking like a match.
    const bool lostHeroes = !fight.heroesTakenIn.empty() && fight.heroesTakenIn == fight.MatchResultData.roomKey;
    const bool wasSmall = bases.mEnemyInfo.maxHp > bases.mSelfInfo.maxHp * muchLarger;
    // The size of the base comes first, then the lost heroes, and longer lines are the advice if
    // neither applies. With 1000 health for the player, a rival with 1400 makes the base small,
    // but one with 1200 doesn't.
    mContentPane()->m_failedTipsTxt->setText(wasSmall ? smallBase : lostHeroes ? awayFromTheFence : longerLines);
}

void GameOverView::RefreshUI() {
    PATCHABLE(GameOverView::RefreshUI);
    UI_gameoverUI& view = *mContentPane();
    // Hide the forecast first. PredictRank() shows it again, but returns early when there is
    // nothing to predict, and doesn't run at all after a defeat.
    view.m_content->m_showLvUpTips.show(false);
    SetResult();
    TellFavour();
    const PvpDataProxy& fight = PvpDataProxy::inst();
    const bool free = fight.m_matchType == EMatchType::FreeBattle;
    view.m_content->m_fightTypeCtrl.show(free);
    // Only this branch counts cups. ScoreChange() calls RuneCountChage() itself, so the runes are
    // counted on both ways.
    if (fight.isWin && !free)
        view.m_born->play({this, &GameOverView::ScoreChange});
    else
        view.m_FileShow->play({this, &GameOverView::RuneCountChage});
}

// Shows that the reward is larger than usual. Subscribers always get a larger one, new players only for a win.
void GameOverView::TellFavour() {
    PATCHABLE(GameOverView::TellFavour);
    constexpr int newcomersUntil = 2;
    const BattleMainProxy& town = BattleMainProxy::inst();
    // After a change of rank, the old one decides. A player who rises from 2 to 3 with this win
    // still counts as new.
    const int rank = town.rankChange ? town.oldLevel : gameDataPorx::inst()._data.rank;
    const bool isPrivileged = ActivityProxy::inst().IsActivatePrivilege();
    UI_gameoverContentCom& content = *mContentPane()->m_content;
    content.m_isVipCtrl.show(isPrivileged || (rank <= newcomersUntil && fightResult().isWin));
    content.m_isNewcomer.show(!isPrivileged);
}

void GameOverView::SetResult() {
    PATCHABLE(GameOverView::SetResult);
    UI_gameoverUI& view = *mContentPane();
    UI_gameoverContentCom& content = *view.m_content;
    const bool won = PvpDataProxy::inst().isWin;
    ShowCoins();
    ShowChest();
    content.m_jb_total->setText(Helper::GetMoneyStr(gameDataPorx::inst()._data.cup));
    // After a win the text starts at "+0", and ScoreChange() counts it up. A defeat shows its
    // final value at once, such as "-12", or nothing if no cups were lost.
    content.m_jb_getnum->setText(won                      ? "+0"
                                 : fightResult().cup == 0 ? ""
                                                          : engine::format("{0:+#;-#;0}", fightResult().cup));
    // OnHide() reads this switch to find out whether keys are still waiting, so it must be off
    // when there are none.
    const int keys = fightResult().cupRankProtect.gotChestKey;
    view.m_getKeyBtnCtrl.show(keys > 0);
    view.m_keyCount->setVar("count", std::to_string(keys))->applyVars();
    ShowOffer();
}

void GameOverView::ShowCoins() {
    PATCHABLE(GameOverView::ShowCoins);
    ui::RichTextField* gold = mContentPane()->m_content->m_gold_get;
    mContentPane()->m_content->m_isAdd.show(isFirstWin() ? UI_gameoverContentCom::IsAdd::first
                                                         : UI_gameoverContentCom::IsAdd::usual);
    // Remove the handler of an earlier fight, because the first win returns below without setting
    // a new one and has no details to show.
    gold->onClick.clear();
    if (isFirstWin()) return gold->setText(Helper::GetMoneyStr(firstCoins));
    gold->setText(Helper::GetMoneyStr(fightResult().coin));
    gold->onClick.set(
        [gold] { RewardDetailController::inst().ShowRewardDetail(goldItem, 0, fightResult().coinDetail, gold); });
}

void GameOverView::ShowChest() {
    PATCHABLE(GameOverView::ShowChest);
    UI_gameoverUI& view = *mContentPane();
    const int chest = isFirstWin() ? firstChest : PvpDataProxy::inst().isWin ? fightResult().chestId : 0;
    // If all chest slots are taken, the server offers to open or replace a chest.
    const bool fits = fightResult().cupRankProtect.cupRankProtectType < ECupRankProtectType::AdOpenChest;
    view.m_showChest.show(chest > 0);
    // `fits` depends on the order of ECupRankProtectType: the values from AdOpenChest on must be
    // those about chests, and the ones for cups and rank must stay below it. A new value in the
    // wrong place would show the wrong state here.
    view.m_chestmax.show(!fits);
    view.m_chestLimit.show(fightResult().chestCountLimit > 0);
    view.m_chestIcon->setUrl(chest > 0 ? UIHepler::GetItemBigIcon(chest) : "");
    view.m_chestIcon->onClick.clear();
    // Only a chest that found no slot opens its details on a tap.
    if (chest > 0 && !fits) view.m_chestIcon->onClick.set([chest] { ShopSys::inst().ShowBoxInfoView(chest); });
}

// Shows at most one offer. Offers to avoid a loss come before a larger reward.
void GameOverView::ShowOffer() {
    PATCHABLE(GameOverView::ShowOffer);
    UI_gameoverUI& view = *mContentPane();
    // Clear the offer and the sign for the rank first, since the code below may find nothing to
    // offer and would leave those of an earlier fight.
    view.m_ExtraState.show(Offer::none);
    view.m_content->m_rankDemotionCtr.show(UI_gameoverContentCom::RankDemotionCtr::no);
    const ECupRankProtectType protection = fightResult().cupRankProtect.cupRankProtectType;
    if (protections.contains(protection)) return OfferProtection(protection);

    const PvpDataProxy& fight = PvpDataProxy::inst();
    // A larger reward needs a finished opening, a win that brought coins, a multiplier and at
    // least one advert left for the player.
    const bool more = GuideSys::inst().isOpeningOver() && fightResult().isWin > 0 && fightResult().coin > 0 &&
                      fight.Multiple > 0 && gameDataPorx::inst()._data.adFightRewardCount > 0;
    if (!more) return;
    view.m_multipleText->setText(engine::format("x{0}", fight.Multiple));
    OfferAd(Offer::multiplyByAd, Tips::multiply, EAdType::FightReward, fight.fightId);
}

void GameOverView::OfferProtection(ECupRankProtectType type) {
    PATCHABLE(GameOverView::OfferProtection, type);
    UI_gameoverContentCom& content = *mContentPane()->m_content;
    const ProtectionOffer& offer = protections.at(type);
    if (offer.state == Offer::rankByAd || offer.state == Offer::rankByGems) {
        content.m_rankDemotionCtr.show(UI_gameoverContentCom::RankDemotionCtr::yes);
        // The icon shows the rank above the current one: with a rank of 4 in the player's data, it
        // is the icon of 5.
        content.m_rankIcon->setUrl(UIHepler::GetRnakIcon(gameDataPorx::inst()._data.rank + 1));
    }
    // The reply holds lost cups as a negative number, so -12 becomes "+12", the cups that the
    // player would get back.
    mContentPane()->m_multipleText->setText(engine::format("+{0:N0}", -fightResult().cup));
    if (offer.advert) return OfferAd(offer.state, offer.tip, *offer.advert, 0);

    ShowPrice();
    // The price is fixed when the offer appears, but the player's gems are read at the tap, so
    // gems bought in the meantime count. With too few, the payment window opens and the offer
    // stays.
    ShowExtra(offer.state, offer.tip, [type, gems = fightResult().cupRankProtect.gem] {
        if (gameDataPorx::inst()._data.gems < gems) return ShopSys::inst().ShowFastPaymentView();
        PvpDataProxy::inst().CupProtect(type);
    });
}

void GameOverView::ShowPrice() {
    PATCHABLE(GameOverView::ShowPrice);
    const int gems = fightResult().cupRankProtect.gem;
    const bool canPay = gameDataPorx::inst()._data.gems >= gems;
    const std::string price = ShopProxy::inst().PriceText(E_CurrencyType::GEMS, gems);
    // For a chest, the text is a whole sentence, with or without the price. For cups and rank it
    // is the price alone, in red if the player can't pay. This also runs on changes of the
    // player's data when no gems are asked for, and then changes only this text.
    if (fightResult().cupRankProtect.cupRankProtectType == Kind::GemOpenChest)
        mContentPane()->m_priceText->setText(canPay ? openForGems(gems) : tooFewGems);
    else
        mContentPane()->m_priceText->setText(canPay ? price : Helper::SetColorString(price, "ff0000"));
}

void GameOverView::OfferAd(Offer offer, Tips tip, EAdType type, int fight) {
    PATCHABLE(GameOverView::OfferAd, offer, tip, type, fight);
    ShowExtra(offer, tip, [type, fight] { GameAdManager::inst().playAdReward(type, fight); });
}

void GameOverView::ShowExtra(Offer offer, Tips tip, const engine::Action<>& take) {
    PATCHABLE(GameOverView::ShowExtra, offer, tip, take);
    mContentPane()->m_ExtraState.show(offer);
    mContentPane()->m_n86->m_tipsTxtCtrl.show(tip);
    // Ignore further taps for two seconds. Otherwise a double tap would request two adverts.
    mContentPane()->m_adBtn->onClick.set([take, next = 0.0]() mutable {
        // The handler keeps `next` from tap to tap, which is why it is mutable. A tap at 10
        // seconds sets it to 12, so one at 11.5 is ignored and one at 12 counts. Each new offer
        // starts with 0 again, so its first tap goes through.
        const double now = engine::Clock::sinceStart();
        if (now < next) return;
        next = now + 2;
        take();
    });
}

// Starts the animations after a victory: cups, rank, runes and gifts.
void GameOverView::ScoreChange() {
    PATCHABLE(GameOverView::ScoreChange);
    ui::TextField* change = mContentPane()->m_content->m_jb_getnum;
    CountCups(0, fightResult().cup, [change](int cups) { change->setText(engine::format("+{0}", cups)); });
    BattleMainProxy::inst().rankChange ? ShowNewRank() : PredictRank();
    // RefreshUI() started only this method, so the runes have to be started from here.
    RuneCountChage();
    mContentPane()->m_gifts->play();
}

void GameOverView::CountCups(int from, int to, std::function<void(int)> show) {
    PATCHABLE(GameOverView::CountCups, from, to, show);
    ui::Transition* count = mContentPane()->m_content->m_WinAddScoreAni;
    // The numbers wait until the animation reaches its "start" hook. The hook is set anew before
    // each play, because ScoreChange() and CupProtect() use the same animation with different
    // ranges.
    count->setHook("start", {this, [this, from, to, show] {
                                 Tween::value(this, static_cast<float>(from), static_cast<float>(to), 1.1,
                                              [show](float cups) {
                                                  // The cast cuts towards zero. Counting from 0 to 30
                                                  // shows 30 only at the very end, but counting from
                                                  // -12 to 0 shows 0 as soon as the value is above -1,
                                                  // so `show` may get 0 several times.
                                                  show(static_cast<int>(cups));
                                                  MusicManager::inst().PlaySound("ValueUp", 1, false, true);
                                              });
                             }});
    count->play();
}

void GameOverView::ShowNewRank() {
    PATCHABLE(GameOverView::ShowNewRank);
    UI_gameoverContentCom& content = *mContentPane()->m_content;
    const int rank = gameDataPorx::inst()._data.rank;
    content.m_rankIcon->setUrl(UIHepler::GetRnakIcon(rank));
    content.m_rankRisen->setVar("rank", std::to_string(rank))->applyVars();
    content.m_rankDemotionCtr.show(UI_gameoverContentCom::RankDemotionCtr::risen);
    content.m_newRank->play();
}

// Shows how many wins like this one the player needs for the next rank.
void GameOverView::PredictRank() {
    PATCHABLE(GameOverView::PredictRank);
    const gameData& player = gameDataPorx::inst()._data;
    const Rankconfig* next = RankconfigManager::Instance().GetConfig(player.rank + 1);
    const int each = fightResult().cup;
    // Without cups per win the division below would fail. There may also be no next rank, or the
    // player may already have enough cups for it, which would give no sensible number of wins.
    if (each < 1 || !next || next->cup <= player.cup) return;
    // Round up, because part of a win is not enough: with 25 cups to go and 10 for each win, (25 +
    // 9) / 10 gives 3.
    const int wins = (next->cup - player.cup + each - 1) / each;
    UI_gameoverContentCom& content = *mContentPane()->m_content;
    // The new rank becomes visible with the first step of the count below, which calls applyVars()
    // for both values.
    content.m_rankUpPredict->setVar("rank", std::to_string(player.rank + 1));
    content.m_showLvUpTips.show(true);
    Tween::value(this, 0, static_cast<float>(wins), 0.8, [text = content.m_rankUpPredict](float count) {
        text->setVar("num", std::to_string(static_cast<int>(count)))->applyVars();
    });
}

void GameOverView::RuneCountChage() {
    PATCHABLE(GameOverView::RuneCountChage);
    GuideSys::inst().OfferStep();
    UI_gameoverContentCom& content = *mContentPane()->m_content;
    ui::RichTextField* fields[] = {content.m_greenCount, content.m_redCount, content.m_blueCount,
                                   content.m_yellowCount};
    ui::Image* runes[] = {content.m_n66, content.m_n67, content.m_n65, content.m_n68};
    // The texts, the pictures, the counts, the parameters and the parts of spriteDetail all go by
    // the same index: green, red, blue, yellow. Change the order in all of them or in none.
    int counts[] = {fightResult().spriteGreen, fightResult().spriteRed, fightResult().spriteBlue,
                    fightResult().spriteYellow};
    if (isFirstWin())
        for (int i = 0; i < 4; ++i) counts[i] = valueOf(Parameter{firstBundleRune + i});
    std::vector<std::string> details = Helper::StrToStrArray(fightResult().spriteDetail, '|');
    // The server may send fewer than four parts. The missing ones become empty strings, so
    // details[i] is always valid, and CountRunes() offers no details for them.
    details.resize(4);
    for (size_t i = 0; i < 4; ++i) {
        // A win gives runes of one colour, so dim the others.
        const float alpha = counts[i] > 0 ? 1 : 0.3f;
        runes[i]->setAlpha(alpha);
        fields[i]->setAlpha(alpha);
        CountRunes(fields[i], counts[i], *std::ranges::max_element(counts), details[i]);
    }
    if (fightResult().spriteCountLimit != 0) FloatTipsController::inst().ShowTips(pouchIsFull);
    CheckBattleCount();
}

void GameOverView::CountRunes(ui::RichTextField* field, int count, int most, const std::string& detail) {
    PATCHABLE(GameOverView::CountRunes, field, count, most, detail);
    field->setText("0");
    // A colour without runes must not keep the details of an earlier fight, so clear the handler
    // before the early return.
    field->onClick.clear();
    if (count < 1) return;
    if (!detail.empty())
        field->onClick.set(
            [field, detail] { RewardDetailController::inst().ShowRewardDetail(runeItem, 0, detail, field); });
    // The time depends on the largest count, so that all colours count at the same speed: with 20
    // and 10 runes, they take 1 and 0.5 seconds. The cast to double matters, as 10 / 20 in whole
    // numbers is 0. `most` is at least `count`, and so never 0 here.
    Tween::value(field, 0, static_cast<float>(count), static_cast<double>(count) / most, [field](float shown) {
        field->setText(Helper::GetMoneyStr(static_cast<int>(shown)));
        MusicManager::inst().PlaySound("ValueUp", 1, false, true);
    });
}

void GameOverView::CheckBattleCount() {
    PATCHABLE(GameOverView::CheckBattleCount);
    const EMatchType type = PvpDataProxy::inst().m_matchType;
    const gameData& player = gameDataPorx::inst()._data;
    if (type != EMatchType::Fight && type != EMatchType::FreeBattle) return;
    // A limit of 0 or less means that there is none. With a limit of 10, the message appears from
    // a count of 10 on.
    if (player.fightRewardCountLimit > 0 && player.fightRewardCount >= player.fightRewardCountLimit)
        FloatTipsController::inst().ShowTips(noMoreGold);
}

void GameOverView::CupProtect() {
    PATCHABLE(GameOverView::CupProtect);
    mContentPane()->m_ExtraState.show(Offer::none);
    UI_gameoverContentCom& content = *mContentPane()->m_content;
    CountCups(fightResult().cup, 0, [&content](int lost) {
        content.m_jb_getnum->setText(lost == 0 ? "" : Helper::GetMoneyStr(lost));
        // The player's data must already include the returned cups when this runs. With 500 cups
        // there and 12 saved, the total climbs from 488 to 500 while the loss shrinks to nothing.
        content.m_jb_total->setText(Helper::GetMoneyStr(gameDataPorx::inst()._data.cup + lost));
        if (lost == 0) content.m_rankDemotionCtr.show(UI_gameoverContentCom::RankDemotionCtr::no);
    });
}

void GameOverView::SetAdReward() {
    PATCHABLE(GameOverView::SetAdReward);
    mContentPane()->m_ExtraState.show(Offer::none);
    // The gold is shown as the usual part and the extra one: 100 coins with a multiplier of 3 give
    // "100 + 200".
    mContentPane()->m_content->m_gold_get->setText(engine::format(
        "{0:N0} + {1:N0}", fightResult().coin, fightResult().coin * (PvpDataProxy::inst().Multiple - 1)));
}

void GameOverView::ChestOver() {
    PATCHABLE(GameOverView::ChestOver);
    mContentPane()->m_ExtraState.show(Offer::none);
}

bool GameOverView::MayCloseOnEscape() const {
    PATCHABLE(GameOverView::MayCloseOnEscape);
    return !GuideSys::inst().m_IsMouseMove;  // the hand of the tutorial is still moving
}

void GameOverView::OnOkBtnClick() {
    PATCHABLE(GameOverView::OnOkBtnClick);
    // The button follows the same rule as the escape key. FightChestKeyOpenRspd() closes the
    // window through this method too, so the rule also holds there.
    if (!MayCloseOnEscape()) return;
    Hide();
    BattleMainSys::inst().CloseGameOver(true, false);
}

void GameOverView::GotoHeroView() {
    PATCHABLE(GameOverView::GotoHeroView);
    HeroSys::inst().ShowHeroView();
    // Leaving by this way still runs OnHide(), which collects the waiting keys.
    Hide();
}

void GameOverView::GoToBaseView() {
    PATCHABLE(GameOverView::GoToBaseView);
    BaseHomeSys::inst().ShowBaseHomeView();
    Hide();
}

void GameOverView::FightChestKeyOpenRspd(const GC_Fight_ChestKey_Rspd& reply) {
    PATCHABLE(GameOverView::FightChestKeyOpenRspd, reply);
    // After an error the button stays, so the player can try again, and OnHide() still sees that
    // the keys are waiting.
    if (reply.errorCode != 0) return;
    // Switch the button off before closing. Otherwise OnHide() would take the keys for uncollected
    // and request them again.
    mContentPane()->m_getKeyBtnCtrl.show(false);
    // Closing the window would discard an offer, so leave it open if there is one.
    if (mContentPane()->m_ExtraState.shows(Offer::none)) OnOkBtnClick();
}
