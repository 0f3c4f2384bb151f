/*
 * Drives the main screen of a fight: both players' bars, names, teams and buffs, the turn banner,
 * the countdown and the hints. Code that concerns one player goes through side(), which gives the
 * matching widgets, so the same steps serve both camps. A new turn passes through onChangeState
 * and ShowRound, whose banner then flies to an avatar in FlyRound and may lead to the explanation
 * of a rule. RemainUITime starts the routine DelayTime, which lowers the shared
 * PvpDataProxy::m_RefreshTime each second. Hit points are compared with m_shownHp, the values last
 * shown, to tell damage from healing.
 */
#include "client/fight_ui/playui.h"

#include <cstdlib>

#include "client/battle/align_camera.h"
#include "client/battle/board/game_play_controller.h"
#include "client/battle/board/pieces_spawn.h"
#include "client/battle/board/piecesprite.h"
#include "client/config/hero_config.h"
#include "client/config/item_config.h"
#include "client/config/skill_config.h"
#include "client/config/text_id.h"
#include "client/core/logger.h"
#include "client/core/music_manager.h"
#include "client/core/patch.h"
#include "client/fight/pvp_data_proxy.h"
#include "client/fight_ui/give_up_view.h"
#include "client/fight_ui/skill_info_tip_view.h"
#include "client/guide/guide_step.h"
#include "client/guide/guide_sys.h"
#include "client/lobby/battle_main_sys.h"
#include "client/ui/float_tips_controller.h"
#include "client/ui/ui_hepler.h"
#include "client/ui/ui_vfx_datas.h"
#include "client/ui/ui_window_manager.h"
#include "common/round/board_size.h"
#include "common/round/round_events.h"
#include "engine/audio/audio.h"
#include "engine/base/format.h"
#include "engine/device/device.h"
#include "engine/files/preference.h"
#include "engine/render/render_texture.h"
#include "engine/scene/camera.h"
#include "engine/scene/screen_image.h"
#include "ui_packages/pvpplay/UI_buffItem.h"
#include "ui_packages/pvpplay/UI_teamSeat.h"

using engine::Routine;
using engine::Tween;
using engine::Vec2;
using pvpplay::UI_play;

static const TextId ownTurn = 70001, rivalsTurn = 70002;

static constexpr const char* fightMusic = "music_gameplay_v2";
static constexpr int mostShownHp = 100000;   // more hit points than this are shown as ∞
static constexpr int countdownSeconds = 20;  // the countdown is visible for the last seconds of a turn
static constexpr engine::Color loss = {1, 0.72f, 0.6f, 1}, gain = {0.59f, 0.88f, 0.47f, 1};

// Gathers the role and widgets of one camp; every camp other than Camp_A gets the rival's. The
// values are matched to the members of Side by position, and many have the same type, so two
// swapped entries could compile and show data in the wrong place. Change both lists together.
playui::Side playui::side(CampType camp) const {
    PATCHABLE(playui::side, camp);
    UI_play& v = *mView;
    const PvpData& fight = PvpDataProxy::inst().currPvpData;
    if (camp == CampType::Camp_A)
        return {fight.mSelfInfo,
                v.m_self_bar,
                v.m_self_bar->m_extraBlood,
                v.m_self_bar->m_title,
                v.m_self_name,
                v.m_self_subHp,
                v.m_selfTeam,
                v.m_selfBuffs,
                {v.m_self_icon, v.m_self_icon_ani},
                {v.m_n93, v.m_frame_an},
                v.m_selfHpVfx,
                v.m_selfBlow,
                v.m_myDamageBgCon,
                v.m_mtCon,
                v.m_mtalentIcon,
                v.m_mtNum,
                v.m_showmyEmoCon,
                v.m_showSelfPhraseCtrl,
                v.m_myEmo,
                v.m_selfphraseCom,
                {v.m_A0_Hit, v.m_A1_Hit, v.m_A2_Hit, v.m_A3_Hit},
                v.m_A_addhp,
                v.m_selfRound,
                v.m_mtani};
    return {fight.mEnemyInfo,
            v.m_enemy_bar,
            v.m_enemy_bar->m_extraBlood,
            v.m_enemy_bar->m_title,
            v.m_enemy_name,
            v.m_enemy_subHp,
            v.m_enemyTeam,
            v.m_enemyBuffs,
            {v.m_enemy_icon, v.m_enemy_icon_Anim},
            {v.m_n43, v.m_frame_anim},
            v.m_enemyHpVfx,
            v.m_enemyBlow,
            v.m_enemyDamageCon,
            v.m_etCon,
            v.m_etalentIcon,
            v.m_etNum,
            v.m_showEnemyEmoCon,
            v.m_showEnemyPhraseCtrl,
            v.m_enemyEmo,
            v.m_enemyPhraseCom,
            {v.m_B0_Hit, v.m_B1_Hit, v.m_B2_Hit, v.m_B3_Hit},
            v.m_B_addhp,
            v.m_enemyRound,
            v.m_etani};
}

void playui::InitStart() {
    PATCHABLE(playui::InitStart);
    ResetUI();
    mView->m_roundNum1->setText("1");
    engine::AudioClip::preload(std::string("Musics/") + fightMusic);
    // Create these windows now, so that they don't delay the fight when they open.
    uiWindowManager& windows = uiWindowManager::inst();
    // Either window may be missing, so null is skipped. The casts give both pointers the one type
    // that the list needs.
    for (ui::Window* one : {static_cast<ui::Window*>(windows.GetWindow<GiveUpView>()),
                            static_cast<ui::Window*>(windows.GetWindow<SkillInfoTipView>())})
        if (one) one->Init();
}

void playui::ResetUI() {
    PATCHABLE(playui::ResetUI);
    for (const CampType camp : {CampType::Camp_A, CampType::Camp_B}) {
        const Side one = side(camp);
        // 500 only fills the bar until the real hit points arrive in ShowRole.
        one.bar->setMax(500);
        one.bar->setValue(500);
        // A hidden title also marks the bar as having no earlier value. ShowRole reads this to
        // decide whether to animate.
        one.barTitle->setVisible(false);
    }
    mView->m_campTip.show(UI_play::CampTip::nobody);
}

void playui::onDisable() {
    PATCHABLE(playui::onDisable);
    MusicManager::inst().StopSound("TurnClock2");  // the clock must not tick on after the fight
}

void playui::UpdateInfoUI() {
    PATCHABLE(playui::UpdateInfoUI);
    ShowRole(side(CampType::Camp_B), "headicon/Avt_Artificer");
    ShowRole(side(CampType::Camp_A), "headicon/Avt_Bruce");
    const PvpData& fight = PvpDataProxy::inst().currPvpData;
    // The first entry is the player's and the second the rival's, the order in which updateBaseHp
    // reads them. Without this the first hit would be measured against an old value.
    m_shownHp = {fight.mSelfInfo.hp, fight.mEnemyInfo.hp};
    // Must follow ShowRole, which makes the title of each bar visible; for an endless rival this
    // hides it again.
    ShowEnemyHp(fight.mEnemyInfo.hp);
    if (PvpDataProxy::inst().m_matchType == EMatchType::Training && GuideSys::inst().hasRivals())
        BattleMainSys::inst().OpenExitBattleView();
}

void playui::ShowRole(const Side& side, const char* standardHead) {
    PATCHABLE(playui::ShowRole, side, standardHead);
    const RoleInfo& role = side.role;
    side.name->setText(role.name);
    UIHepler::SetGTextFlash(side.name, role.isActivePassport);
    const Itemconfig* item = ItemconfigManager::Instance().GetConfig(role.headIcon);
    // The id must belong to an item that really is a portrait. An unknown id or an item of another
    // type gives the standard head.
    const bool known = item && item->type == E_ItemType::HEAD_PORTRAIT;
    for (ui::Loader* head : side.head) head->setUrl(known ? UIHepler::GetAvatarIcon(role.headIcon) : standardHead);
    for (ui::Loader* frame : side.frame) frame->setUrl(UIHepler::GetAvatarFrameIcon(role.avatarFrame));
    ShowTeam(side.team, role.heroList);
    ShowBuffs(side);
    side.bar->setMax(role.maxHp);
    // Animate the bar, except at the start of a fight, when it has no earlier value.
    if (side.barTitle->visible())
        side.bar->tweenValue(std::max(0, role.hp), 0.2);
    else
        side.bar->setValue(std::max(0, role.hp));
    // Comes after the test above, so that the first call sets the bar directly and later calls
    // animate it.
    side.barTitle->setVisible(true);
    side.extra->setMax(role.maxHp);
    side.extra->setValue(0);
    side.damage->setSelectedIndex(0);
}

void playui::ShowTeam(ui::List* list, const std::vector<OneHero>& heroes) {
    list->show<pvpplay::UI_teamSeat>(heroes, [](pvpplay::UI_teamSeat& seat, const OneHero& one) {
        // A hero without configuration leaves an empty seat instead of being skipped, so the
        // others keep their places.
        const Heroconfig* hero = HeroconfigManager::Instance().GetConfig(one.heroId);
        seat.m_icon->setUrl(hero ? "headicon/" + hero->icon : "");
    });
}

void playui::ShowBaseBuffs() {
    PATCHABLE(playui::ShowBaseBuffs);
    ShowBuffs(side(CampType::Camp_A));
    ShowBuffs(side(CampType::Camp_B));
}

void playui::ShowBuffs(const Side& side) {
    side.buffs->show<pvpplay::UI_buffItem>(side.role.buffId, [](pvpplay::UI_buffItem& item, int id) {
        const Buffconfig* buff = BuffconfigManager::Instance().GetConfig(id);
        item.m_icon->setUrl(buff ? "board/" + buff->icon : "");
    });
}

// Shows ∞ for training partners, who have a huge number of hit points.
void playui::ShowEnemyHp(int hp) {
    PATCHABLE(playui::ShowEnemyHp, hp);
    // Exactly 100000 is still shown as a number; 100001 becomes ∞.
    const bool endless = hp > mostShownHp;
    mView->m_enemy_bar->m_wuqiongda->setVisible(endless);
    mView->m_enemy_bar->m_wuqiongda->setText("∞");
    mView->m_enemy_bar->m_title->setVisible(!endless);
    if (endless) mView->m_enemy_bar->setValue(hp);
}

// Compares the new hit points with those last shown. From 300 to 250 the number takes the colour
// of a loss and BeHitEffect runs; from 300 to 320 it reads "+20" and the healing animation plays.
// An equal value plays neither, but the talent is still shown if there is one.
void playui::updateBaseHp(bool isSelf, int lastHP, int talentID, int talentNum) {
    PATCHABLE(playui::updateBaseHp, isSelf, lastHP, talentID, talentNum);
    const CampType camp = isSelf ? CampType::Camp_A : CampType::Camp_B;
    const Side one = side(camp);
    // A reference, so the assignment further down updates the stored value. Everything that needs
    // the old hit points has to come before it.
    int& shown = m_shownHp[isSelf ? 0 : 1];
    if (lastHP < shown) {
        one.number->setColor(loss);
        BeHitEffect(shown, lastHP, camp);
    } else if (lastHP > shown) {
        one.number->setColor(gain);
        one.number->setText(engine::format("+{0:N0}", lastHP - shown));
        one.heal->play();
    }
    if (lastHP != shown) {
        // Hit points above the maximum go to a second bar: 540 of 500 fills it with 40, and
        // anything up to 500 leaves it at 0.
        one.extra->tweenValue(std::max(0, lastHP - one.role.maxHp), 0.2);
        one.bar->setMax(one.role.maxHp);
    }
    // Runs before `shown` changes, because the damage is the distance from the old value: 80 to
    // -20 gives 100. The second argument tells whether the rival still had hit points before this
    // hit, so it is false for a further hit after the one that defeated them.
    if (!isSelf && lastHP < 1) MuchDamage(std::abs(shown - lastHP), shown > 0);
    shown = lastHP;
    // The bar stops at 0, although the stored value may be negative.
    one.bar->tweenValue(std::max(0, lastHP), 0.2);
    if (!isSelf) ShowEnemyHp(lastHP);
    if (talentID > 0) ShowBaseTalent(camp, talentID, talentNum);
}

void playui::ShowBaseTalent(CampType camp, int talent, int number) {
    PATCHABLE(playui::ShowBaseTalent, camp, talent, number);
    // Both sides are hidden first, so that only one talent is visible at a time.
    side(CampType::Camp_A).talentShown.show(false);
    side(CampType::Camp_B).talentShown.show(false);
    const Side one = side(camp);
    one.talentShown.show(true);
    one.talentIcon->setUrl(UIHepler::GetTalentIcon(talent));
    one.talentNumber->setText(std::to_string(number));
    one.talentNumber->setColor(number < 0 ? loss : gain);
    // The callback keeps its own copy of the controller, because `one` is gone when the animation
    // ends. Don't capture `one` by reference here.
    one.talentAni->play({mView, [shown = one.talentShown] { shown.show(false); }});
}

void playui::TurnIsDrawn() {
    PATCHABLE(playui::TurnIsDrawn);
    mView->m_campTip.show(UI_play::CampTip::nobody);
}

const ui::Widget* playui::BarNobodyNeeds() const {
    PATCHABLE(playui::BarNobodyNeeds);
    const PvpDataProxy& fight = PvpDataProxy::inst();
    // Null once the fight is over, so callers have to test the result.
    if (fight.isOver) return nullptr;
    return fight.isSelfCamp() ? mView->m_n69 : mView->m_n70;
}

void playui::onChangeState(int bouts) {
    PATCHABLE(playui::onChangeState, bouts);
    GamePlayController::inst().onPieceResetSize();
    // Clears the countdown and its ticking from the last turn before the new turn is shown.
    HideRemainTimeUI();
    const bool own = PvpDataProxy::inst().isSelfCamp();
    mView->m_campTip.show(own ? UI_play::CampTip::own : UI_play::CampTip::rival);
    (own ? mView->m_selfTipsAni : mView->m_enemyTipsAni)->play({}, -1);
    mView->m_lastChance.show(PvpDataProxy::inst().RefreshData.roundData.isLastChance > 0);
    ShowBaseBuffs();
    piecesSpawn::inst().ShowEnemyMask(true);
    DealGuide();
}

// Two steps of the tutorial aren't offered here, but later in the player's turn, when they fit. Their text stays
// visible during the rival's turn, above the rival's bar.
void playui::DealGuide() {
    PATCHABLE(playui::DealGuide);
    const PvpDataProxy& fight = PvpDataProxy::inst();
    GuideSys& guide = GuideSys::inst();
    // Each of these two steps is followed by one in which its text is being read: the step itself
    // is still to be offered, and the step plus one is on the screen.
    const bool isNext = guide.isAt(GuideStep::firstHitOnBase) || guide.isAt(GuideStep::strongHero);
    const bool isRead = guide.isAt(GuideStep::firstHitOnBase + 1) || guide.isAt(GuideStep::strongHero + 1);
    // Returns before the hint is removed, which is what keeps the text visible through the rival's
    // turn.
    if (isRead && !fight.isSelfCamp()) return mView->m_tipFrom.show(UI_play::TipFrom::above);
    GamePlayController::inst().HideSelfGuide();  // remove the hint of the last turn
    // Outside the tutorial and the skill guide nothing is offered, but the old hint has already
    // been removed.
    if (!fight.isSkillGuide && !guide.isLearningToFight()) return;
    if (!isNext) guide.OfferStep();
}

void playui::ShowRound(bool selfRound) {
    PATCHABLE(playui::ShowRound, selfRound);
    RemoveAllItemSkill();
    pvpplay::UI_RoundPlay& banner = *mView->m_Round;
    banner.m_roundtxt->setText(selfRound ? ownTurn : rivalsTurn);
    banner.m_camp.show(selfRound ? pvpplay::UI_RoundPlay::Camp::own : pvpplay::UI_RoundPlay::Camp::rival);
    // FlyRound left the banner at scale 0 on an avatar, so size and place are restored before it
    // is shown again.
    banner.setScale(1, 1);
    banner.setPosition(mView->m_n73->x(), mView->m_n73->y());
    mView->m_ShowRound.show(true);
    // FlyRound starts only when this animation has ended, so the banner can be read before it
    // moves.
    banner.m_Show->play({this, [this, selfRound] { FlyRound(selfRound); }});
}

// Returns whether a cell in the rows from `first` to before `end` meets the condition.
template <class Condition>
static bool hasCellInRows(size_t first, size_t end, Condition isMatch) {
    // The board is indexed by column and then by row. Empty cells are skipped, so the condition
    // always gets a real piece.
    for (const auto& column : PvpDataProxy::inst().currPvpData.board)
        for (size_t row = first; row < end; ++row)
            if (column[row] && isMatch(*column[row])) return true;
    return false;
}

static bool hasOwnColourBeside(const pieceData& hero) {
    // Diagonal neighbours count: for a hero at (3, 2) the cell (4, 3) is beside it and (5, 2)
    // isn't. The hero's own cell is left out because it holds a hero.
    return hasCellInRows(0, board::half, [&](const pieceData& cell) {
        return !cell.heros && cell.colorType == hero.colorType && std::abs(cell.x - hero.x) <= 1 &&
               std::abs(cell.y - hero.y) <= 1;
    });
}

// A rule of the game that is explained once, when the player first needs it.
struct GameRule {
    // Remembers under its own key that the rule was shown. A changed key would make the rule
    // appear again.
    engine::Preference<bool> wasExplained;
    TextId text;
    bool (*isNeeded)(bool ownTurn);
};
// The order is the priority: explainRule takes the first rule that is needed and not yet
// explained.
static const GameRule gameRules[] = {
    {{"toldOfFirstRound"},
     70025,
     [](bool ownTurn) { return ownTurn && PvpDataProxy::inst().RefreshData.roundData.roundId == 1; }},
    {{"toldOfTheFence"},
     70026,
     [](bool) {
         // Looks at two rows on each side of the middle, from half - 2 to half + 1, so a hero of
         // either player can trigger this rule in either player's turn.
         constexpr size_t near = 2;
         return hasCellInRows(board::half - near, board::half + near,
                              [](const pieceData& cell) { return !!cell.heros; });
     }},
    {{"toldOfSkillPieces"},
     70021,
     [](bool ownTurn) {
         return ownTurn && hasCellInRows(0, board::half, [](const pieceData& cell) {
                    return !cell.heros && isSkill(cell.m_SkillType);
                });
     }},
    {{"toldOfWildPieces"},
     70032,
     [](bool ownTurn) {
         return ownTurn && hasCellInRows(0, board::half, [](const pieceData& cell) {
                    // Pieces with a skill are excluded, since the rule before this one covers
                    // them.
                    return !cell.heros && cell.colorType == PieceType::pieceCommon && !isSkill(cell.m_SkillType);
                });
     }},
    {{"toldOfHeroesInLines"}, 70030, [](bool ownTurn) {
         return ownTurn && hasCellInRows(0, board::half,
                                         [](const pieceData& cell) { return cell.heros && hasOwnColourBeside(cell); });
     }}};

// Explains at most one rule, and none while another text or question is visible.
static void explainRule(bool ownTurn) {
    if (!GuideSys::inst().isOpeningOver() || FloatTipsController::inst().IsTipShowing() ||
        uiWindowManager::inst().IsAlreadyShowed("MsgBoxView") ||
        PvpDataProxy::inst().m_CurChooseHeroData.isChoosing > 0)
        return;
    for (const GameRule& rule : gameRules) {
        if (rule.wasExplained.get() || !rule.isNeeded(ownTurn)) continue;
        // Marked as explained as it is shown, and the function returns at once. Other needed rules
        // wait for a later banner.
        rule.wasExplained.set(true);
        return FloatTipsController::inst().ShowTips(rule.text);
    }
}

// Moves the banner to the avatar of the player whose turn it is.
void playui::FlyRound(bool selfRound) {
    PATCHABLE(playui::FlyRound, selfRound);
    const Side one = side(selfRound ? CampType::Camp_A : CampType::Camp_B);
    ui::Component& banner = *mView->m_Round;
    // Puts the middle of the banner on the middle of the avatar. With an avatar at x = 100 and 80
    // wide and a banner 200 wide, x is 100 + (80 - 200) / 2 = 40, and both middles are at 140.
    const Vec2 goal = one.head[0]->position() +
                      Vec2{one.head[0]->width() - banner.width(), one.head[0]->height() - banner.height()} * 0.5f;
    banner.moveTo(goal.x, goal.y, 0.5);
    banner.scaleTo(0, 0, 0.5)->onComplete(
        {this, [this, selfRound] {
             // Looked up again when the flight ends, because `one` no longer exists by then.
             const Side arrived = side(selfRound ? CampType::Camp_A : CampType::Camp_B);
             mView->m_ShowRound.show(false);
             if (engine::Node* glow = UIVfxDatas::Place(arrived.glow, "ui_m_glow", {0, 0, 1})) {
                 // The negative width mirrors the glow for the rival, whose bar runs the other
                 // way.
                 glow->setLocalScale({selfRound ? 0.6f : -0.6f, 0.4f, 1});  // along the bar
                 glow->destroyAfter(1.2);
             }
             arrived.pulse->play();
             // A rule would compete with the text of the tutorial, so it waits while that is
             // visible.
             if (!mView->m_guidetipCon.isOn()) explainRule(selfRound);
         }});
    // The music starts with the first banner. The flag keeps later turns from starting it over.
    if (!m_PlayBGM) MusicManager::inst().BGMPlay(fightMusic, 0.3f);
    m_PlayBGM = true;
    AlignCamera::CheckFPS();
}

void playui::RemainUITime(int roundid, bool isShow) {
    PATCHABLE(playui::RemainUITime, roundid, isShow);
    if (GuideSys::inst().isLearningToFight()) return;
    const PvpDataProxy& fight = PvpDataProxy::inst();
    const RoundData& round = fight.RefreshData.roundData;
    // Extra time counts down the rounds that remain: with m_ExtraRoundId at 41, round 25 shows 16.
    // Normal rounds count up, with 1 as the lowest number, and a value above 20 leaves the text
    // unchanged.
    if (fight.m_ExtraTime)
        mView->m_roundNum1->setText(std::to_string(m_ExtraRoundId - round.roundId));
    else if (roundid <= 20)
        mView->m_roundNum1->setText(std::to_string(std::max(1, roundid)));
    // Leaves a visible countdown running, and starts none when less than a second remains.
    if (!isShow || fight.m_RefreshTime < 1 || mView->m_camp.shows(UI_play::Camp::counting)) return;
    // A second DelayTime would also lower m_RefreshTime, and the turn would seem to pass at double
    // speed.
    stopRoutine("DelayTime");
    if (fight.isSelfCamp() && round.roundState == ERoundState::Rounding) startRoutine(DelayTime(), "DelayTime");
}

void playui::SetRound(int roundid) {
    PATCHABLE(playui::SetRound, roundid);
    const PvpDataProxy& fight = PvpDataProxy::inst();
    // Here roundid is the number of rounds left. Adding the current round gives the fixed sum from
    // which RemainUITime subtracts: 12 left in round 29 gives 41, so round 30 shows 11.
    if (fight.m_ExtraTime) m_ExtraRoundId = roundid + fight.RefreshData.roundData.roundId;
    mView->m_roundNum1->setText(std::to_string(roundid));
}

void playui::SetOutLine() {
    PATCHABLE(playui::SetOutLine);
    engine::Node* outline = GamePlayController::inst().m_Outline;
    // The picture is replaced only if both the outline node and an image below it exist; otherwise
    // the old one stays.
    const auto* image = outline ? outline->findInTree<engine::ScreenImage>(true) : nullptr;
    if (image) mView->m_herooutline->setPicture(image->texture->picture());
}

void playui::HideRemainTimeUI() {
    PATCHABLE(playui::HideRemainTimeUI);
    mView->m_camp.show(UI_play::Camp::quiet);
    MusicManager::inst().StopSound("TurnClock2");
}

// Counts down the player's turn. When it is over, asks the server for the next events.
Routine playui::DelayTime() {
    PATCHABLE_ROUTINE(playui::DelayTime);
    PvpDataProxy& fight = PvpDataProxy::inst();
    // Tested again after each wait, because the turn or the state of the round can change during
    // that second.
    const auto running = [&fight] {
        return fight.isSelfCamp() && fight.m_RefreshTime >= 0 &&
               fight.RefreshData.roundData.roundState == ERoundState::Rounding;
    };
    while (running() && GamePlayController::isInBattle) {
        // Lowers the shared time itself, so the count continues from there if the routine is
        // started again.
        const int left = --fight.m_RefreshTime;
        if (left <= countdownSeconds) {
            // The quiet page shows that the clock isn't ticking yet, so the sound starts once.
            // This test has to come before the page changes to counting.
            if (left > 0 && mView->m_camp.shows(UI_play::Camp::quiet))
                MusicManager::inst().PlaySound("TurnClock2", 1, true, true);  // ticks until the turn is over
            mView->m_camp.show(left < 0 ? UI_play::Camp::quiet : UI_play::Camp::counting);
            mView->m_daojishitext->setText(std::to_string(std::max(0, left)));
        }
        // At 0 the player's input ends and the next events are requested. If it is still the same
        // turn a second later, the time becomes -1: the request is repeated once, the countdown
        // disappears, and the loop ends.
        if (left < 1) {
            MusicManager::inst().StopSound("TurnClock2");
            GamePlayController::inst().TimeIsUp();
            GamePlayController::inst().onPieceResetSize();
            fight.FightRefreshRqst();
        }
        co_await engine::Seconds(1);
    }
    // Leaving the battle clears the remaining time, so RemainUITime won't start the countdown
    // again from an old value.
    if (!GamePlayController::isInBattle) fight.m_RefreshTime = 0;
    HideRemainTimeUI();
}

void playui::ShowPieceTip(int count) {
    PATCHABLE(playui::ShowPieceTip, count);
    if (count < 1) return mView->m_showCurTip.show(false);
    // The opening animations play only when the tip appears. While it is visible, a new count
    // changes just the text.
    if (!mView->m_showCurTip.isOn()) {
        mView->m_showCurTip.show(true);
        mView->m_showTips->play();
        mView->m_born->play();
    }
    mView->m_tiptxt->setVar("count", std::to_string(count))->applyVars();
}

// Returns the position on this screen of an object on the board.
Vec2 playui::placeOf(const engine::Node& onBoard) const {
    PATCHABLE(playui::placeOf, onBoard);
    const engine::Camera* camera = engine::Camera::main();
    // Without a main camera the result is the origin.
    if (!camera) return {};
    const engine::Vec3 seen = camera->worldToScreen(onBoard.position());
    // The camera measures y from the bottom and the interface from the top. On a screen 1920 high,
    // y = 400 becomes 1520.
    return mView->screenToLocal({seen.x, static_cast<float>(engine::Device::screenHeight()) - seen.y});
}

void playui::PlacePieceTip(const piecesprite& last, PieceType colour) {
    PATCHABLE(playui::PlacePieceTip, last, colour);
    constexpr float aboveTheFinger = 150;
    // A piece of the common type has no colour to show, so the tip keeps its colour and place.
    if (colour == PieceType::pieceCommon) return;
    // Colours are numbered from 1 and the pages from 0, so colour 1 selects page 0. The order of
    // both must agree.
    mView->m_tipColour.show(static_cast<UI_play::TipColour>(static_cast<int>(colour) - 1));
    // y grows downwards here, so subtracting moves the tip up.
    const Vec2 at = placeOf(*last.node()) - Vec2{0, aboveTheFinger};
    // Each part is centred on the point by its own size: a part 60 wide at x = 200 is placed at
    // 170.
    for (ui::Widget* part : {static_cast<ui::Widget*>(mView->m_tipPlate), static_cast<ui::Widget*>(mView->m_tiptxt)})
        part->setPosition(at.x - part->width() / 2, at.y - part->height() / 2);
}

void playui::ToGiveUp(int roundid) {
    PATCHABLE(playui::ToGiveUp, roundid);
    uiWindowManager& windows = uiWindowManager::inst();
    const PvpDataProxy& fight = PvpDataProxy::inst();
    if (GuideSys::inst().isLearningToFight() || fight.m_matchType == EMatchType::Training)
        return windows.ForceClose<GiveUpView>();
    // The menu opens only in the player's turn, but it isn't closed in the rival's. The next line
    // then updates the button, which turns grey.
    if (fight.isSelfCamp()) windows.ShowWindow<GiveUpView>();
    if (GiveUpView* menu = windows.Showing<GiveUpView>()) menu->SetBtnState();
}

void playui::ResumeExtraTime(int roundId) {
    PATCHABLE(playui::ResumeExtraTime, roundId);
    constexpr int normalRounds = 20, extraRounds = 20;
    PvpDataProxy& fight = PvpDataProxy::inst();
    const int lastNormal = fight.m_matchType == EMatchType::ExtraTime ? 1 : normalRounds;
    fight.m_ExtraTime = roundId > lastNormal;
    // One more than the last extra round, so that subtracting the current round gives the rounds
    // left. Normally this is 20 + 20 + 1 = 41: round 21 shows 20 and round 40 shows 1. A match of
    // type ExtraTime uses 0 + 20 + 1 = 21, and its flag is set from round 2 on, which shows 19.
    m_ExtraRoundId = (lastNormal == 1 ? 0 : lastNormal) + extraRounds + 1;
    SetOvertimeFlag(fight.m_ExtraTime);
}

void playui::SetOvertimeFlag(bool open) {
    PATCHABLE(playui::SetOvertimeFlag, open);
    mView->m_OvertimeCtrl.show(open);
    // Closing needs no animation; the controller alone hides the overtime display.
    if (open) mView->m_overtimeAnim->play();
}
