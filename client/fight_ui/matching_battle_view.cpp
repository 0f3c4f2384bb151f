/*
 * Shows the search for a rival as a countdown, and then either both players side by side or a note
 * that the fight can't begin. SetMatchTime starts ReduceTime, which polls the server every second
 * until the time runs out. StopReduceTIme ends the countdown and starts one of two closing
 * routines: StartGameGo presents the players and requests the fight, OverMatchGo shows the note
 * and hides the window. The rival's data comes from PvpDataProxy::MatchResultData, which must be
 * filled before StopReduceTIme(true) is called.
 */
#include "client/fight_ui/matching_battle_view.h"

#include "client/config/hero_config.h"
#include "client/config/text_config.h"
#include "client/config/text_id.h"
#include "client/core/game_event_type.h"
#include "client/core/helper.h"
#include "client/core/music_manager.h"
#include "client/fight/pvp_data_proxy.h"
#include "client/guide/guide_sys.h"
#include "client/guild/guild_proxy.h"
#include "client/lobby/battle_main_sys.h"
#include "client/net/net_manager.h"
#include "client/player/game_data_porx.h"
#include "client/ui/ui_hepler.h"
#include "client/ui/ui_vfx_datas.h"
#include "client/ui/ui_window_manager.h"
#include "engine/base/format.h"
#include "engine/base/random.h"
#include "engine/files/files.h"
#include "ui_packages/BattleMainUI/UI_heroitemsdfse.h"

using BattleMainUI::UI_MatchingView;
using engine::Routine;
using engine::Seconds;

REGISTER_WINDOW(MatchingBattleView, Layer::Matching);

static const TextId searching = 70007, cannotBegin = 70004, practiceRival = 70005, minutesLeft = 10008,
                    secondsLeft = 10009;

// The players don't see any heroes before these fights.
static bool areHeroesHidden(EMatchType type) {
    return type == EMatchType::MysteryHero || type == EMatchType::ChooseHero;
}

// A team may have fewer heroes than there are cards, so a missing place gives a default OneHero. A
// negative index turns into a huge size_t and ends up in the same case.
static OneHero heroAt(const std::vector<OneHero>& heroes, int index) {
    const size_t at = static_cast<size_t>(index);
    return at < heroes.size() ? heroes[at] : OneHero{};
}

void MatchingBattleView::OnInit() {
    UI_MatchingView& view = *mContentPane();
    view.m_cancelBtn->onClick.set({this, &MatchingBattleView::Cancel});
    UIVfxDatas::Place(view.m_centerVfx, "ui_glow_pipei", {0, 0, 1});
    UIVfxDatas::Place(view.m_topVfx, "ui_ray_pipei", {0, 0, 1}, 25);
}

void MatchingBattleView::AddListeners() {
    m_listening.to(GameEventType::EVENT_CLICK_ESCAPE, this, &MatchingBattleView::BackKey);
}

void MatchingBattleView::OnShown() {
    UI_MatchingView& view = *mContentPane();
    // Training can't be cancelled. BackKey tests whether this button is on the screen, so hiding
    // it also disables the back key.
    view.m_cancelBtn->setVisible(PvpDataProxy::inst().m_matchType != EMatchType::Training);
    view.m_searchCtrl.show(BattleMainSys::inst()._isFriendlyBattleMatch ? UI_MatchingView::SearchCtrl::friendly
                                                                        : UI_MatchingView::SearchCtrl::anybody);
    view.m_lightVfXCtr.show(UI_MatchingView::LightVfXCtr::light);
    const auto& tips = tipsconfigManager::Instance().GetAllConfig();
    const int tip = engine::randomInt(0, static_cast<int>(tips.size()));
    // With no tips in the configuration the text is empty and the random index isn't used.
    view.m_tipsTxt->setText(tips.empty() ? "" : UIHepler::GetString(tips[static_cast<size_t>(tip)]->tips));
    PlaySword();
    MusicManager::inst().PlaySound("find_opponent");
    GuideSys::inst().HideGuideView();
}

// Plays the animation of the search: two swords clash until it ends.
void MatchingBattleView::PlaySword() {
    PATCHABLE(MatchingBattleView::PlaySword);
    UI_MatchingView& view = *mContentPane();
    // The hook must be in place before the animation plays, or the first clash would pass without
    // its spark.
    view.m_sword->setHook("startWrestle", {this, [&view] {
                                               UIVfxDatas::Place(view.m_wrestleVfx, "ui_battle_spark", {0, 0, 1});
                                           }});
    view.m_sword->play({this, [&view] {
                            view.m_centerVfxCtr.show(UI_MatchingView::CenterVfxCtr::light);
                            view.m_sword2->play({}, -1);
                        }});
}

void MatchingBattleView::SetMatchTime() {
    PATCHABLE(MatchingBattleView::SetMatchTime);
    // A countdown from an earlier call must end first. Two at once would both lower m_DelayTime,
    // so the time would run twice as fast.
    m_ReduceTime.stop();
    m_DelayTime = PvpDataProxy::inst().m_MatchTime;
    // Sets the template first, because ShowTimeLeft only fills its variable "count". This also
    // replaces the note that OverMatchGo may have left here.
    mContentPane()->m_Re_time->setText(searching);
    ShowTimeLeft();
    m_ReduceTime = engine::startRoutine(this, ReduceTime());
}

void MatchingBattleView::ShowTimeLeft() {
    PATCHABLE(MatchingBattleView::ShowTimeLeft);
    mContentPane()->m_Re_time->setVar("count", ChangeTimeTo(m_DelayTime))->applyVars();
}

// Counts the seconds of the search, and asks the server each second for a rival. The queue ignores this request while
// the last reply is still missing.
Routine MatchingBattleView::ReduceTime() {
    PATCHABLE_ROUTINE(MatchingBattleView::ReduceTime);
    // The time must start above 0. Otherwise the loop ends at once, without a request and without
    // a call of StopReduceTIme.
    while (m_DelayTime > 0) {
        co_await Seconds(1);
        --m_DelayTime;
        PvpDataProxy::inst().MatchResultRqst();
        ShowTimeLeft();
        // The last second still sends its request and shows zero. Only then is the search stopped
        // and the player told, through OverMatchGo.
        if (m_DelayTime > 0) continue;
        PvpDataProxy::inst().StopSearch();
        StopReduceTIme(false);
    }
}

// Writes minutes and seconds with two digits each: 65 gives 65 / 60 = 1 and 65 % 60 = 5, shown as
// 01 and 05 with their units. Below 60 the minutes are left out. Hours aren't shown, so 3600 would
// read as zero minutes; the range is less than an hour.
std::string MatchingBattleView::ChangeTimeTo(int seconds) {
    const auto two = [](int number) { return engine::format("{0:00}", number); };
    const std::string rest = secondsLeft(two(seconds % 60));
    if (seconds < 60) return rest;
    return minutesLeft(two(seconds % 3600 / 60)) + rest;
}

void MatchingBattleView::StopReduceTIme(bool isStart) {
    PATCHABLE(MatchingBattleView::StopReduceTIme, isStart);
    m_ReduceTime.stop();
    // Only one closing routine may run. If a rival is reported while OverMatchGo is still waiting,
    // this stops it before it hides the window.
    m_StartGameTime.stop();
    m_StartGameTime = engine::startRoutine(this, isStart ? StartGameGo() : OverMatchGo());
}

Routine MatchingBattleView::StartGameGo() {
    PATCHABLE_ROUTINE(MatchingBattleView::StartGameGo);
    // Fill in both players before switching the page, so that it never appears with the data of an
    // earlier match. The 2 seconds that follow give time to read it before the fight is requested.
    SetFightUserInfo();
    mContentPane()->m_matchResultCon.show(UI_MatchingView::MatchResultCon::versus);
    co_await Seconds(2);
    PvpDataProxy::inst().FightDataRqst();
}

Routine MatchingBattleView::OverMatchGo() {
    PATCHABLE_ROUTINE(MatchingBattleView::OverMatchGo);
    // The note uses the same text field as the countdown, so the searching page has to be visible.
    mContentPane()->m_matchResultCon.show(UI_MatchingView::MatchResultCon::searching);
    mContentPane()->m_Re_time->setText(cannotBegin);
    co_await Seconds(1.5);
    Hide();
}

void MatchingBattleView::Cancel() {
    PATCHABLE(MatchingBattleView::Cancel);
    PvpDataProxy::inst().StopSearch();
    // Keep the room key while the server looks for an unfinished fight, because the key leads back to it.
    if (!NetManager::inst().isQueued(CG_Fight_Query_Rqst::wCmd)) storedRoom.remove();
    Hide();
}

void MatchingBattleView::BackKey() {
    PATCHABLE(MatchingBattleView::BackKey);
    // The back key does what the button does, and nothing when the button isn't visible, as in
    // training.
    if (mContentPane()->m_cancelBtn->onScreen()) Cancel();
}

void MatchingBattleView::SetFightUserInfo() {
    PATCHABLE(MatchingBattleView::SetFightUserInfo);
    UI_MatchingView& view = *mContentPane();
    const PvpDataProxy& fight = PvpDataProxy::inst();
    const MatchResultModel& rival = fight.MatchResultData;
    const gameData& self = gameDataPorx::inst()._data;
    // A training partner has no cups or name of their own here: the player's own cups and the
    // practice name are shown instead. The practice name also stands in for a rival whose nickname
    // is empty.
    const bool training = fight.m_matchType == EMatchType::Training;

    UIHepler::SetAvatarAndFrame(view.m_enemy_head, rival.matchUserHead, rival.matchUserAvatarFrame);
    view.m_enemyCup->setText(Helper::GetMoneyStr(training ? self.cup : rival.matchUserCup));
    view.m_e_clanBanner->setUrl(UIHepler::GetGuildBadgePath(rival.matchUserGuildBadge));
    view.m_e_clanname->setText(rival.matchUserGuildName);
    view.m_e_name->setText(training || rival.matchUserNickName.empty() ? std::string(practiceRival)
                                                                       : rival.matchUserNickName);
    ShowHeroes(view.m_e_herolist, false);

    UIHepler::SetAvatarAndFrame(view.m_self_head, self.avatarIcon, self.avatarFrameIcon);
    view.m_selfCup->setText(Helper::GetMoneyStr(self.cup));
    view.m_s_name->setText(self.nickName);
    // Without a guild, use empty data instead of whatever GuildProxy holds, so that no badge or
    // name appears beside the player.
    const GuildData guild = self.guildId.empty() ? GuildData() : GuildProxy::inst().mData;
    view.m_s_clanBanner->setUrl(UIHepler::GetGuildBadgePath(guild.guildBadge));
    view.m_s_clanname->setText(guild.guildName);
    ShowHeroes(view.m_s_herolist, true);

    MusicManager::inst().PlaySound("BattleStart1");
    view.m_matchAni->play({this, [&view] { UIVfxDatas::Place(view.m_vfx, "ui_b_star", {0, 0, 0}, 100); }});
}

void MatchingBattleView::ShowHeroes(ui::List* list, bool self) {
    PATCHABLE(MatchingBattleView::ShowHeroes, list, self);
    using Card = BattleMainUI::UI_matchheroItem;
    // Always four cards, even for a smaller team; ShowHero fills the remaining ones as hidden
    // heroes.
    list->show<Card>(4, [self](Card& card, int index) { ShowHero(index, card, self); });
}

void MatchingBattleView::ShowHero(int index, BattleMainUI::UI_matchheroItem& card, bool self) {
    const MatchResultModel& match = PvpDataProxy::inst().MatchResultData;
    const OneHero hero = heroAt(self ? match.selfHeroList : match.matchUserHeroList, index);
    const Heroconfig* known = HeroconfigManager::Instance().GetConfig(hero.heroId);
    // Dropping the configuration makes a secret hero look the same as a missing one. Everything
    // below that could reveal the hero depends on `known`, including the power computed next, so a
    // new detail on the card must depend on it too.
    if (areHeroesHidden(PvpDataProxy::inst().m_matchType)) known = nullptr;
    const int power = HeroconfigManager::Instance().GetHeroCombat(hero.heroId, hero.level);
    card.m_herotype->setSelectedIndex(index % 4);
    // Qualities count from 1 and the pages of the card from 0, so quality 3 selects page 2. An
    // unknown hero gets page 0.
    card.m_heroquality->setSelectedIndex(known ? known->quality - 1 : 0);
    card.m_levelText->setText(known ? std::to_string(power) : "");
    card.m_level->setUrl(known ? UIHepler::GetPowerIcon(power) : "");
    card.m_heroiconList->setNumItems(1);
    card.m_heroiconList->row<BattleMainUI::UI_heroitemsdfse>(0)->m_n0->setUrl(
        known ? UIHepler::GetItemSmallIcon(hero.heroId) : "ui://BattleMainUI/hero_hidden");
}
