// Effects on the screen of a fight: hits, coins, skills, emotes and the result.
#include <algorithm>
#include <cmath>

#include "client/battle/align_camera.h"
#include "client/battle/board/battle_assets.h"
#include "client/battle/board/game_play_controller.h"
#include "client/battle/board/piecesprite.h"
#include "client/config/skill_config.h"
#include "client/config/text_config.h"
#include "client/config/text_id.h"
#include "client/core/music_manager.h"
#include "client/core/patch.h"
#include "client/fight/pvp_data_proxy.h"
#include "client/fight_ui/exit_battle_view.h"
#include "client/fight_ui/game_over_view.h"
#include "client/fight_ui/give_up_view.h"
#include "client/fight_ui/playui.h"
#include "client/guide/guide_sys.h"
#include "client/guild/guild_proxy.h"
#include "client/lobby/battle_main_sys.h"
#include "client/ui/float_tips_controller.h"
#include "client/ui/ui_hepler.h"
#include "client/ui/ui_vfx_datas.h"
#include "client/ui/ui_window_manager.h"
#include "engine/base/format.h"
#include "engine/base/random.h"
#include "ui_packages/pvpplay/UI_goldVfxCom.h"
#include "ui_packages/pvpplay/UI_moveskillView.h"

using engine::Vec2;
using pvpplay::UI_play;

static const TextId skillIs = 70011, lastWords = 70008, practiceIsOver = 70020;

static void playSound(const char* sound) {
    MusicManager::inst().PlaySound(sound);
}

// The effects of a hit, which depend on the share of the base's hit points that it took. The limits have single
// precision, so that exactly a fifth is still a light hit.
struct HitEffects {
    double below;
    const char *sound, *cheers;
    // Index into Side::hits, so it must stay below 4.
    size_t transition;
    int damageLook;
};
// Takes the first class whose limit is above the share, so the limits must rise and the last one
// must exceed every share. 300 of 1000 is 0.3, just under 0.3f, and gets the second class; 500 of
// 1000 isn't below 0.5 and gets "hit_2"; 700 of 1000 is slightly above 0.7f and gets "hit_3".
static const HitEffects& hitEffects(double share) {
    static constexpr HitEffects classes[] = {{0.2f, "CopHit", nullptr, 0, 0},
                                             {0.3f, "CopHit", nullptr, 1, 0},
                                             {0.5, "hit_1", nullptr, 2, 0},
                                             {0.7f, "hit_2", "cheers_1", 3, 1},
                                             {HUGE_VAL, "hit_3", "cheers_2", 3, 2}};
    const HitEffects* found = classes;
    while (share >= found->below) ++found;
    return *found;
}

// currentHp is the value before the hit and lastHp the one after it. A fall from 900 to 650 with a
// maximum of 1000 shows -250, and its share of 0.25 plays "CopHit" with hits[1].
void playui::BeHitEffect(int currentHp, int lastHp, CampType camp) {
    PATCHABLE(playui::BeHitEffect, currentHp, lastHp, camp);
    const Side one = side(camp);
    const int damage = currentHp - lastHp;
    one.number->setText(engine::format("-{0:N0}", damage));
    one.pulse->play();
    // Without a maximum the share counts as 1, which avoids a division by zero and selects the
    // strongest class.
    const HitEffects& hit = hitEffects(one.role.maxHp > 0 ? static_cast<double>(damage) / one.role.maxHp : 1);
    playSound(hit.sound);
    one.hits[hit.transition]->play();
    if (!hit.cheers) return;
    playSound(hit.cheers);
    one.damage->setSelectedIndex(hit.damageLook);
    const bool crushing = hit.damageLook == 2;
    SetBaseTx(camp, crushing ? HerosInfo::inst().miaoshaFx : HerosInfo::inst().zhimingFx);
    if (crushing) AlignCamera::inst().StartShakeCamera();
}

void playui::SetBaseTx(CampType camp, const std::string& effect) {
    PATCHABLE(playui::SetBaseTx, camp, effect);
    if (engine::Node* shown = UIVfxDatas::Place(side(camp).blow, effect, {0, 0, 0}, 0.55f)) shown->destroyAfter(2);
}

// The sounds and the effect depend on isShowZM alone, the coins on the damage and the rival's hit
// points, so either can come without the other. Hit points of exactly 0 give no coins; they must
// be below 0.
void playui::MuchDamage(int damage, bool isShowZM) {
    PATCHABLE(playui::MuchDamage, damage, isShowZM);
    if (isShowZM) {
        playSound("hit_2");
        playSound("cheers_1");
        SetBaseTx(CampType::Camp_B, HerosInfo::inst().zhiming2Fx);
    }
    if (damage > 0 && PvpDataProxy::inst().currPvpData.mEnemyInfo.hp < 0) ShowGoldVfx(damage);
}

// Lets coins fly from the rival's avatar to the player's avatar.
void playui::ShowGoldVfx(int count) {
    // The count is a damage value, so it is capped: 7 gives 7 coins, 350 gives 20. A random bend
    // of up to 800 to either side and a random duration spread the coins out.
    PATCHABLE(playui::ShowGoldVfx, count);
    playSound("GoldClaim1");
    const ui::Loader &from = *mView->m_n43, &to = *mView->m_n93;
    const Vec2 middle{from.width() / 2, from.height() / 2};
    const Vec2 start = from.position() + middle, goal = to.position() + middle;
    for (int i = 0; i < std::min(count, 20); ++i) {
        pvpplay::UI_goldVfxCom* coin = GetGoldItem();
        if (!coin) return;
        coin->setPosition(start.x, start.y);
        UIVfxDatas::PlaceTrail(coin->m_vfx);
        const double duration = static_cast<double>(engine::randomFloat(0.5f, 1));
        const float bow = start.x + static_cast<float>(engine::randomInt(-800, 800));
        coin->curveTo({bow, mView->height() / 2}, goal, duration);
        // The shrinking lasts as long as the flight, so its end is also the arrival, and the coin
        // can return to the pool.
        coin->m_n2->scaleTo(0.3f, 0.3f, duration)->onComplete({this, [this, coin] { RemoveGoldItem(coin); }});
    }
}

// Reuses the coin that has waited longest and creates one only if the pool is empty. Returns null
// if that fails, and ShowGoldVfx then stops.
pvpplay::UI_goldVfxCom* playui::GetGoldItem() {
    PATCHABLE(playui::GetGoldItem);
    pvpplay::UI_goldVfxCom* coin = nullptr;
    if (pool.empty()) {
        coin = pvpplay::UI_goldVfxCom::CreateInstance();
        if (coin) coin->setPivot(0.5f, 0.5f, true);
    } else {
        coin = pool.front();
        pool.pop_front();
    }
    if (!coin) return nullptr;
    // A pooled coin is still shrunk to 0.3 and hidden from its last flight.
    coin->m_n2->setScale(1, 1);
    coin->setVisible(true);
    mView->addChild(coin);
    return coin;
}

void playui::RemoveGoldItem(pvpplay::UI_goldVfxCom* item) {
    PATCHABLE(playui::RemoveGoldItem, item);
    item->setVisible(false);
    item->m_vfx->setSceneObject(nullptr);
    pool.push_back(item);
}

// Adds one row per skill, at the same index as its id in m_moveSkillIds. Ids below 1 and skills
// already listed are ignored, so repeated calls for one line do no harm.
void playui::ShowMoveSkillPieces(int skillID) {
    PATCHABLE(playui::ShowMoveSkillPieces, skillID);
    if (skillID < 1 || std::ranges::count(m_moveSkillIds, skillID)) return;
    m_moveSkillIds.push_back(skillID);
    ui::List& list = *mView->m_moveSkillViews;
    engine::Tween::killAll(&list);  // the list may still be moving to the last hero
    // HideMoveSkillPieces can leave the list at a hero with scale 0, so place and size are
    // restored before it is shown.
    list.setPosition(mView->m_n106->x(), mView->m_n106->y());
    list.setScale(1, 1);
    mView->m_showMS.show(true);
    MoveSkillRender(static_cast<int>(m_moveSkillIds.size()) - 1, list.addItemFromPool());
}

// Fills the row for the id at `index`, which must exist, since at() throws otherwise. An id
// without a config gives a row without an icon.
void playui::MoveSkillRender(int index, ui::Widget* item) {
    PATCHABLE(playui::MoveSkillRender, index, item);
    const SkillConfig* skill =
        SkillInfoConfigManager::Instance().GetConfig(m_moveSkillIds.at(static_cast<size_t>(index)));
    auto* row = static_cast<pvpplay::UI_moveskillView*>(item);
    row->m_skillicon->setUrl(skill ? "SkillPieces/" + skill->icon : "");
    row->m_name->setText(std::string(skillIs) + UIHepler::GetString(skill ? skill->name : ""));
    // A row from the pool may still have the active look that MoveSkillPieces gave it.
    row->m_bgCon.show(pvpplay::UI_moveskillView::BgCon::listed);
    row->m_born->play();
}

void playui::RemoveItemMoveSkill(int skillID) {
    PATCHABLE(playui::RemoveItemMoveSkill, skillID);
    const auto found = std::ranges::find(m_moveSkillIds, skillID);
    if (found == m_moveSkillIds.end()) return;
    // The row goes first, because its index is computed from `found`, which the erase below
    // invalidates. With the ids 12, 30 and 45, removing 30 takes out row 1, and 45 moves to index
    // 1 in both lists.
    mView->m_moveSkillViews->removeChildToPoolAt(static_cast<int>(found - m_moveSkillIds.begin()));
    m_moveSkillIds.erase(found);
}

void playui::RemoveAllItemSkill() {
    PATCHABLE(playui::RemoveAllItemSkill);
    if (m_moveSkillIds.empty()) return;
    m_moveSkillIds.clear();
    mView->m_moveSkillViews->removeChildrenToPool();
}

void playui::MoveSkillPieces() {
    PATCHABLE(playui::MoveSkillPieces);
    if (!mView->m_showMS.isOn()) return;
    for (ui::Widget* child : mView->m_moveSkillViews->children()) {
        auto* row = static_cast<pvpplay::UI_moveskillView*>(child);
        row->m_bgCon.show(pvpplay::UI_moveskillView::BgCon::active);
        row->m_active->play();
        UIVfxDatas::Place(row->m_n4, HerosInfo::inst().liuguangFx, {0, 0, 1});
    }
}

// Hides the list of skills. If a hero is given, the list flies to that hero first.
void playui::HideMoveSkillPieces(piecesprite* hero) {
    PATCHABLE(playui::HideMoveSkillPieces, hero);
    ui::List& list = *mView->m_moveSkillViews;
    if (!hero || !hero->iconTransform) return mView->m_showMS.show(false);
    for (ui::Widget* row : list.children()) static_cast<pvpplay::UI_moveskillView*>(row)->m_n4->setSceneObject(nullptr);
    const Vec2 goal = placeOf(*hero->iconTransform);
    list.moveTo(goal.x, goal.y, 0.5);
    // Moving and shrinking take the same half second, so the list is hidden just when it reaches
    // the hero at scale 0.
    list.scaleTo(0, 0, 0.5)->onComplete({this, [this] { mView->m_showMS.show(false); }});
}

// Takes the skills of one moment out of m_moveSkillIds: those with time 1 if isDelay is true, or
// else the others. If 5 and 7 of the ids 5, 6 and 7 have time 1, a delayed call removes both and
// announces 7, while 6 stays for a call without delay. If no skill fits, the first one is
// announced and the ids stay.
void playui::ShowSkillCGPieces(int heroID, bool isDelay) {
    PATCHABLE(playui::ShowSkillCGPieces, heroID, isDelay);
    if (heroID < 1 || m_moveSkillIds.empty()) return mView->m_skillcgCon.show(false);
    // Skills that act at the same time are announced together, with the battle cry of the last one.
    const SkillInfoConfigManager& skills = SkillInfoConfigManager::Instance();
    const SkillConfig* announced = skills.GetConfig(m_moveSkillIds[0]);
    std::erase_if(m_moveSkillIds, [&](int id) {
        const SkillConfig* skill = skills.GetConfig(id);
        if (!skill || (skill->time == 1) != isDelay) return false;
        announced = skill;
        return true;
    });
    playSound("skill_yell");
    pvpplay::UI_skillCGView& view = *mView->m_skillcgView;
    // Resets the place on each call, so PlaceCutIn must run after this method to have an effect.
    view.setPosition(mView->m_n108->x(), mView->m_n108->y());
    view.m_mask->m_banner->setUrl(UIHepler::GetHeroBannerIcon(heroID));
    view.m_desc->setText(announced ? UIHepler::GetString(announced->yell) : "");
    view.m_skillIcon->setUrl(announced ? "SkillPieces/" + announced->icon : "");
    view.m_skillName->setText(announced ? UIHepler::GetString(announced->name) : "");
    mView->m_skillcgCon.show(true);
    view.m_born->play({this, [this] { mView->m_skillcgCon.show(false); }});
    mView->m_moveSkillViews->removeChildrenToPool();
}

void playui::PlaceCutIn(const piecesprite& caster) {
    PATCHABLE(playui::PlaceCutIn, caster);
    // Place the picture near the middle of the board if the caster is in a back row, or else at the back.
    const bool own = caster.GetCamp(), before = own ? caster.point_y < 2 : caster.point_y > 7;
    // Offset from half the height of the view. With a height of 1600, an own hero in row 1 puts
    // the picture at 830 and one in row 4 at 1280; a rival's hero in row 8 puts it at 480 and one
    // in row 5 at 40.
    const float fromMiddle = own ? (before ? 30 : 480) : (before ? -320 : -760);
    mView->m_skillcgView->setPosition(mView->m_n108->x(), mView->height() / 2 + fromMiddle);
}

// The routine is keyed by the controller's name, so a new bubble stops only the timer of the same
// one, and bubbles with other names keep theirs.
static void showBubble(engine::Node* owner, ui::Controller* shown) {
    shown->setSelectedIndex(1);
    engine::stopRoutines(owner, shown->name());  // the last bubble's time must not end this one
    // The lambda must not capture anything: it is gone when showBubble returns, while the
    // coroutine still waits. Its parameter lives in the coroutine's own frame.
    const auto hideLater = [](engine::Ref<ui::Controller> bubble) -> engine::Routine {
        co_await engine::Seconds(2);
        if (bubble) bubble->setSelectedIndex(0);
    };
    engine::startRoutine(owner, hideLater(shown), shown->name());
}

void playui::ShowEmo(bool isSelf, int id) {
    PATCHABLE(playui::ShowEmo, isSelf, id);
    if (!PvpDataProxy::inst().m_ShowEmo) return;
    const Side one = side(isSelf ? CampType::Camp_A : CampType::Camp_B);
    // Ids start at 1 and pages at 0, so id 3 selects page 2. An id beyond the last page is
    // ignored.
    if (id < 1 || id > one.emo->m_emoTypeCon->pageCount()) return;
    one.emo->m_isSelfCon.show(isSelf ? pvpplay::UI_showEmoUI::IsSelfCon::own : pvpplay::UI_showEmoUI::IsSelfCon::rival);
    one.emo->m_emoTypeCon->setSelectedIndex(id - 1);
    showBubble(node(), one.emoShown);
}

void playui::ShowPhrase(bool isSelf, int id) {
    PATCHABLE(playui::ShowPhrase, isSelf, id);
    const PhraseConfig* phrase = PhraseConfigManager::Instance().GetConfig(id);
    if (!phrase || !PvpDataProxy::inst().m_ShowEmo) return;
    const Side one = side(isSelf ? CampType::Camp_A : CampType::Camp_B);
    one.phrase->m_isSelfCon.show(isSelf ? pvpplay::UI_showPhraseUI::IsSelfCon::own
                                        : pvpplay::UI_showPhraseUI::IsSelfCon::rival);
    one.phrase->m_title->setText(UIHepler::GetString(phrase->phrase));
    showBubble(node(), one.phraseShown);
}

void playui::ShowDisConnected(bool show) {
    PATCHABLE(playui::ShowDisConnected, show);
    mView->m_DisConnectCon.show(show);
}

void playui::EnemyGiveUp(bool show) {
    PATCHABLE(playui::EnemyGiveUp, show);
    mView->m_guidetipCon.show(show);
    if (!show) return;
    mView->m_tipFrom.show(UI_play::TipFrom::rival);
    mView->m_guidetip->setText(lastWords);
    mView->m_guidetip->typeOut(0.05);
}

// Clears the countdown, the turn and the tips before the result appears. ResultAniEnd decides what
// follows once the animation is over.
void playui::ShowGameResult(bool isWin) {
    PATCHABLE(playui::ShowGameResult, isWin);
    HideRemainTimeUI();
    TurnIsDrawn();  // it's nobody's turn any more
    FloatTipsController::inst().ClearTipsItem();
    pvpplay::UI_winFailView& view = *mView->m_gameResult;
    mView->m_showResult.show(true);
    view.m_winCon.show(isWin ? pvpplay::UI_winFailView::WinCon::won : pvpplay::UI_winFailView::WinCon::lost);
    view.setPosition(mView->m_n110->x(), mView->m_n110->y());
    playSound(isWin ? "Victory2" : "Defeat1");
    view.m_born->play({this, [this, isWin] { ResultAniEnd(isWin); }});
}

// Chooses one of three endings. Training leaves at once with a tip; a fight with rivals or of
// guild teams sends ResulrRqst, after which only the guild fight leaves here; any other fight
// opens GameOverView directly.
void playui::ResultAniEnd(bool isWin) {
    PATCHABLE(playui::ResultAniEnd, isWin);
    PvpDataProxy& fight = PvpDataProxy::inst();
    uiWindowManager& windows = uiWindowManager::inst();
    windows.ForceClose<GiveUpView>();
    windows.ForceClose<ExitBattleView>();
    EnemyGiveUp(false);
    if (fight.m_matchType == EMatchType::Training) {
        fight.EndGameFightRqst();
        LeaveBattle();
        return FloatTipsController::inst().ShowTips(practiceIsOver);
    }
    if (GuideSys::inst().hasRivals() || fight.m_matchType == EMatchType::GuildTeamBattle) {
        fight.ResulrRqst();
        if (fight.m_matchType != EMatchType::GuildTeamBattle) return;
        GuildProxy::inst().TeamFightIsOver();
        return LeaveBattle();
    }
    // The server doesn't know the first fights of the tutorial, so show the result without waiting for a reply.
    const bool opens = !windows.IsAlreadyShowed<GameOverView>();
    GameOverView* result = windows.ShowWindow<GameOverView>();
    if (!result) return;
    // `opens` was read before ShowWindow, because afterwards the window would count as shown. A
    // window that was already open is only refreshed.
    if (opens) result->SetInfo(isWin);
    result->RefreshUI();
}

void playui::LeaveBattle() {
    PATCHABLE(playui::LeaveBattle);
    GamePlayController::isInBattle = false;
    BattleMainSys::inst().CloseGameOver(true, false);
}
