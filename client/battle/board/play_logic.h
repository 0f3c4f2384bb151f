#pragma once

#include <map>
#include <optional>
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
};

// The tutorial's battle, which the client decides by itself.
class LocalplayLogic : public TSingletonHotfix<LocalplayLogic> {
  public:
    bool startai = true;

    void startPlay(int pvp);
    void initEnd();
    void OnOperating(CampType camp, std::vector<engine::Ref<piecesprite>> line);
    void RemovePieceAndCreateHeroEnd();
    void CampAtkEnd();
    // The longest line: the rival's move, or a hint for the player.
    void SelectPieces();
    void RoundBegan();

  private:
    void startPractice();
    void HerosAttack();
    int isGameover() const;
    int getHeroUId();
    int GetHeroCombat(const piecesprite* view, int count) const;
    void setNextPiece(int x, int y);
    std::vector<int> FindPieceLine(int type);
    std::optional<std::vector<int>> NextLine(int type, int sx, int sy, std::vector<int>& rmList);

    int currUIdIndex = 20001;
    std::map<PieceType, std::vector<std::shared_ptr<pieceData>>> selectList;
};

// Hooks of the test mode in which the computer plays both sides.
class AIBattleTest : public SingletonMono<AIBattleTest> {
  public:
    void StartBattleEvent() {}
    void StartBattleSelect() {}
    void ALCloseResult() {}
};
