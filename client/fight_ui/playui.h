#pragma once

#include <string>
#include <vector>

#include "client/battle/board/piece_data.h"
#include "engine/scene/behaviour.h"
#include "ui_packages/pvpplay/UI_play.h"

// The screen of one fight: both players with their bases, the round, whose turn it is, and what flies between them. It
// lives in the battle's scene; GamePlayController's `ui` leads to it, and is none outside fights.
class playui : public engine::Behaviour {
  public:
    pvpplay::UI_play* mView = nullptr;
    bool m_PlayBGM = false;
    std::vector<int> m_moveSkillIds;  // skills on the drawn line

    void InitStart();
    void UpdateInfoUI();
    void updateBaseHp(bool isSelf, int lastHP, int talentID = 0, int talentNum = 0);
    void onChangeState(int bouts);
    void ShowRound(bool selfRound);
    void RemainUITime(int roundid, bool isShow);
    void SetRound(int roundid);
    void ShowPieceTip(int count);
    void ToGiveUp(int roundid);
    void SetOvertimeFlag(bool open);

    void ShowMoveSkillPieces(int skillID);
    void RemoveItemMoveSkill(int skillID);
    void RemoveAllItemSkill();
    void MoveSkillPieces();
    void HideMoveSkillPieces(piecesprite* hero = nullptr);
    void ShowSkillCGPieces(int heroID, bool isDelay);
    void ShowEmo(bool isSelf, int id);
    void ShowPhrase(bool isSelf, int id);
    void ShowDisConnected(bool show);
    void EnemyGiveUp(bool show);
    void ShowGameResult(bool isWin);

  protected:
    Behaviour* copy() const override { return new playui; }
};
