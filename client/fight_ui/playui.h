#pragma once

#include <array>
#include <deque>
#include <string>
#include <vector>

#include "client/battle/board/piece_data.h"
#include "client/core/constructed.h"
#include "engine/scene/behaviour.h"
#include "ui_packages/pvpplay/UI_play.h"

namespace pvpplay {
struct UI_goldVfxCom;
}  // namespace pvpplay
struct OneHero;
struct RoleInfo;

// The screen of one fight: both players with their bases, the round, whose turn it is, and what flies between them. It
// lives in the battle's scene; GamePlayController's `ui` leads to it, and is none outside fights. Without its component
// nothing here does anything.
class playui : public engine::Behaviour {
  public:
    playui() { constructed(this); }

    engine::Ref<pvpplay::UI_play> mView;
    bool m_PlayBGM = false;           // the battle's music was started
    std::vector<int> m_moveSkillIds;  // skills on the drawn line

    void InitStart();
    // Both players as the fight model has them.
    void UpdateInfoUI();
    // What lies on both bases.
    void ShowBaseBuffs();
    // A base has other hit points now: shows the blow or the healing.
    void updateBaseHp(bool isSelf, int lastHP, int talentID = 0, int talentNum = 0);
    void onChangeState(int bouts);
    void ShowRound(bool selfRound);
    void RemainUITime(int roundid, bool isShow);
    void SetRound(int roundid);
    // How strong the drawn line is; 0 hides it. It stands above the line's last piece, on a plate of its colour.
    void ShowPieceTip(int count);
    void PlacePieceTip(const piecesprite& last, PieceType colour);
    void ToGiveUp(int roundid);
    void SetOvertimeFlag(bool open);
    // Whoever comes back in extra time sees how much of it is left.
    void ResumeExtraTime(int roundId);
    void HideRemainTimeUI();
    // The heroes alone, as the outline's camera sees them, above the board.
    void SetOutLine();

    // The row of skills that the drawn line brings.
    void ShowMoveSkillPieces(int skillID);
    void MoveSkillRender(int index, ui::Widget* item);
    void RemoveItemMoveSkill(int skillID);
    void RemoveAllItemSkill();
    void MoveSkillPieces();  // the line was sent
    void HideMoveSkillPieces(piecesprite* hero = nullptr);
    // The hero cries out what he brings; hero 0 hides it.
    void ShowSkillCGPieces(int heroID, bool isDelay);
    // Over his own half, where neither he nor his target stands.
    void PlaceCutIn(const piecesprite& caster);

    void ShowEmo(bool isSelf, int id);
    void ShowPhrase(bool isSelf, int id);
    void ShowDisConnected(bool show);
    void EnemyGiveUp(bool show);
    // Nobody may do anything until the next turn.
    void TurnIsDrawn();
    void ShowGameResult(bool isWin);
    // Of whose turn it is: nothing hits that base now. Null when the fight is over.
    const ui::Widget* BarNobodyNeeds() const;

  protected:
    void onDisable() override { ResetUI(); }
    Behaviour* copy() const override { return new playui; }

  private:
    engine::Vec2 placeOf(const engine::Node& onBoard) const;
    // What a player has on the screen. Both have the same, on opposite edges.
    struct Side {
        const RoleInfo& role;
        ui::ProgressBar *bar, *extra;  // hit points of the base, and those above its maximum
        ui::Widget* barTitle;
        ui::TextField *name, *number;
        ui::List *team, *buffs;
        std::array<ui::Loader*, 2> head, frame;  // the second one is the echo that grows and fades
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

    std::array<int, 2> m_shownHp{};  // of the own base and the rival's; below 0 after the last blow
    int m_ExtraRoundId = 0;          // the round with which extra time ends
    std::deque<engine::Ref<pvpplay::UI_goldVfxCom>> pool;  // coins that fly no more
};
