#pragma once

#include <vector>

#include "client/battle/board/piece_data.h"
#include "client/core/singleton.h"

struct FightSlot;

// Begins the rounds of fights that the server decides.
class NetPlayLogic : public TSingletonHotfix<NetPlayLogic> {
  public:
    void startPractice();
    void initEnd();
    void RoundBegan();
    // Puts a hero into the board's model, at a cell as the player whose turn it is sees it.
    void CreateHero(const FightSlot& slot);

  private:
    engine::RoutineHandle m_begin;
};

// Decides the tutorial's first fight, which runs without the server.
class LocalplayLogic : public TSingletonHotfix<LocalplayLogic> {
  public:
    bool startai = false;  // the player's lines are shown like the rival's

    void startPlay(int pvp);
    void initEnd();
    void OnOperating(CampType camp, std::vector<engine::Ref<piecesprite>> line);
    void RemovePieceAndCreateHeroEnd();
    void CampAtkEnd();
    // Draws the longest line for the rival, or shows it to the player as a hint.
    void SelectPieces();
    // Returns the cell indexes of the longest line in a colour. Drawing this line creates a hero on its last cell.
    std::vector<int> FindPieceLine(int type);
    void RoundBegan();

  private:
    void HerosAttack();
    int isGameover() const;
    void Refill();

    engine::RoutineHandle m_wait;  // until the board is ready, or the rival draws
};

// Test mode in which the computer plays both sides (GameConfig::m_IsAIBattle). Scripts replace the empty methods and
// start the routines.
class AIBattleTest : public SingletonMono<AIBattleTest> {
  public:
    void StartBattleEvent() {}
    void StartBattleSelect() {}
    void ALCloseResult() {}

    // Waits, then clicks the lobby's button for a free fight.
    engine::Routine AIBattle();
    // Waits, then shows the player a line as a hint if it is their turn. Doesn't draw the line.
    engine::Routine AIBattleSelect();
};
