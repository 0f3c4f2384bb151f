#pragma once

#include <array>
#include <deque>
#include <string>
#include <vector>

#include "client/battle/board/piece_data.h"
#include "engine/scene/behaviour.h"
#include "ui_packages/pvpplay/UI_play.h"

namespace pvpplay {
struct UI_goldVfxCom;
}  // namespace pvpplay
struct OneHero;
struct RoleInfo;

// The screen of a fight: both players with their bases, the round, and all effects. It belongs to the battle's scene.
// GamePlayController::ui points to the screen, or is null if its layout is missing. All methods need `mView`, which
// the template "UIPanel" sets.
class playui : public engine::Behaviour {
  public:
    engine::Ref<pvpplay::UI_play> mView;
    bool m_PlayBGM = false;           // the battle's music has started
    std::vector<int> m_moveSkillIds;  // skills that the drawn line activates

    void InitStart();
    // Shows both players with the data of the fight model.
    void UpdateInfoUI();
    // Shows the icons of the lasting effects on both bases.
    void ShowBaseBuffs();
    // Shows new hit points of a base, with an effect for the damage or the healing.
    void updateBaseHp(bool isSelf, int lastHP, int talentID = 0, int talentNum = 0);
    void onChangeState(int bouts);
    void ShowRound(bool selfRound);
    void RemainUITime(int roundid, bool isShow);
    void SetRound(int roundid);
    // ShowPieceTip() shows the power of the drawn line, or hides it if `count` is 0. PlacePieceTip() moves that number
    // above the line's last piece.
    void ShowPieceTip(int count);
    void PlacePieceTip(const piecesprite& last, PieceType colour);
    void ToGiveUp(int roundid);
    void SetOvertimeFlag(bool open);
    // Restores the count of extra rounds when the player returns to a fight.
    void ResumeExtraTime(int roundId);
    void HideRemainTimeUI();
    // Shows the heroes again above the board, as the camera for their outlines sees them.
    void SetOutLine();

    // Adds a skill to the list of those that the drawn line activates.
    void ShowMoveSkillPieces(int skillID);
    void MoveSkillRender(int index, ui::Widget* item);
    void RemoveItemMoveSkill(int skillID);
    void RemoveAllItemSkill();
    void MoveSkillPieces();  // runs when the line was sent
    void HideMoveSkillPieces(piecesprite* hero = nullptr);
    // Shows a hero with the battle cry of the skill. Hero 0 hides it.
    void ShowSkillCGPieces(int heroID, bool isDelay);
    // Moves this picture to a place where it covers neither the hero nor the target.
    void PlaceCutIn(const piecesprite& caster);

    void ShowEmo(bool isSelf, int id);
    void ShowPhrase(bool isSelf, int id);
    void ShowDisConnected(bool show);
    void EnemyGiveUp(bool show);
    // Hides whose turn it is, until the next turn begins.
    void TurnIsDrawn();
    void ShowGameResult(bool isWin);
    // Returns the bar of the player whose turn it is. That base can't be attacked now, so a text may cover the bar.
    // Null after the fight.
    const ui::Widget* BarNobodyNeeds() const;

  protected:
    void onDisable() override;

  private:
    engine::Vec2 placeOf(const engine::Node& onBoard) const;
    // The widgets of one player. Both players have the same ones, at opposite edges of the screen.
    struct Side {
        const RoleInfo& role;
        ui::ProgressBar *bar, *extra;  // hit points of the base, and those above its maximum
        ui::Widget* barTitle;
        ui::TextField *name, *number;
        ui::List *team, *buffs;
        std::array<ui::Loader*, 2> head, frame;  // the second one is a copy that grows and fades out
        ui::Graph *glow, *blow;
        ui::Controller* damage;
        ui::Switch<> talentShown;
        ui::Loader* talentIcon;
        ui::TextField* talentNumber;
        ui::Switch<> emoShown, phraseShown;
        pvpplay::UI_showEmoUI* emo;
        pvpplay::UI_showPhraseUI* phrase;
        std::array<ui::Transition*, 4> hits;
        ui::Transition *heal, *pulse, *talentAni;
    };
    Side side(CampType camp) const;

    void ResetUI();
    void ShowRole(const Side& side, const char* standardHead);
    static void ShowTeam(ui::List* list, const std::vector<OneHero>& heroes);
    static void ShowBuffs(const Side& side);
    void ShowEnemyHp(int hp);
    void ShowBaseTalent(CampType camp, int talent, int number);
    void DealGuide();
    void FlyRound(bool selfRound);
    engine::Routine DelayTime();

    void BeHitEffect(int currentHp, int lastHp, CampType camp);
    void SetBaseTx(CampType camp, const std::string& effect);
    void MuchDamage(int damage, bool isShowZM);
    void ShowGoldVfx(int count);
    pvpplay::UI_goldVfxCom* GetGoldItem();
    void RemoveGoldItem(pvpplay::UI_goldVfxCom* item);
    void ResultAniEnd(bool isWin);
    void LeaveBattle();

    std::array<int, 2> m_shownHp{};  // shown hit points: own base, rival's base; below 0 after the last hit
    int m_ExtraRoundId = 0;          // extra time ends when this round begins
    std::deque<engine::Ref<pvpplay::UI_goldVfxCom>> pool;  // coins to use again
};
