#pragma once

#include <vector>

#include "client/battle/board/piece_data.h"
#include "client/core/singleton.h"

struct FightSlot;

// The beginning of rounds in a fight that the server decides.
class NetPlayLogic : public TSingletonHotfix<NetPlayLogic> {
  public:
    void startPractice();
    void initEnd();
    void RoundBegan();
    // The hero's record onto the model. The cell is the mover's.
    void CreateHero(const FightSlot& slot);

  private:
    engine::RoutineHandle m_begin;
};

// The tutorial's battle, which the client decides by itself.
class LocalplayLogic : public TSingletonHotfix<LocalplayLogic> {
  public:
    bool startai = false;  // the computer draws the player's lines too

    void startPlay(int pvp);
    void initEnd();
    void OnOperating(CampType camp, std::vector<engine::Ref<piecesprite>> line);
    void RemovePieceAndCreateHeroEnd();
    void CampAtkEnd();
    // The longest line: the rival's move, or a hint for the player.
    void SelectPieces();
    // The longest one of a colour, from its far end to where the search began; a hero will stand there.
    std::vector<int> FindPieceLine(int type);
    void RoundBegan();

  private:
    void HerosAttack();
    int isGameover() const;
    void Refill();

    engine::RoutineHandle m_wait;  // until the board has settled, or the rival has thought
};

// The test mode in which the computer plays both sides, GameConfig::m_IsAIBattle. Its hooks and routines are for
// scripts.
class AIBattleTest : public SingletonMono<AIBattleTest> {
  public:
    void StartBattleEvent() {}
    void StartBattleSelect() {}
    void ALCloseResult() {}

    // From the lobby into a free fight, as by a tap.
    engine::Routine AIBattle();
    // Shows a line in the player's turn.
    engine::Routine AIBattleSelect();
};
