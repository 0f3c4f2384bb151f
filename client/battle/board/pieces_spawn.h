#pragma once

#include <deque>
#include <map>
#include <string>
#include <vector>

#include "client/battle/board/piece_data.h"
#include "client/core/singleton.h"

// The pools of what comes and goes in a battle.
enum class FightRecType {
    HeroModel = 0,
    HeroBornFx = 1,
    HeroBeHitFx = 2,
    HeroBuff = 3,
    HeroAtkFx = 4,
    HeroSkillFx = 5,
    OthersFx = 6
};

// Sets the battle's scene up and keeps its pools.
class piecesSpawn : public SingletonMono<piecesSpawn> {
  public:
    using NodeRef = engine::Ref<engine::Node>;

    NodeRef m_sainCamera;              // "GameCamera"
    NodeRef m_UICamera;                // "Stage Camera": switched against the other one
    NodeRef m_TargetPos, m_SelfPos;    // marks of the rival's and the viewer's base
    std::vector<NodeRef> m_InitTrans;  // on during a battle
    NodeRef m_Gameplay, m_InitPieces, m_Panel, m_PanelPrefab, m_EnemyMask;
    NodeRef m_OwnMask, m_TurnFrame;  // over the half that waits, and around the one that plays

    // The battle's screen, then the first round: of the tutorial in its steps 1 to 8, else of a fight on the server.
    void InitBoard();
    void InitPeices();
    void ActiveTrans();
    void HideActiveTrans();
    // Takes loose views below the board into the pool.
    void ActivePlayUI();
    void CreateInitHero();
    // Whoever thinks over his line sees the other half in the dark: the rival's in the viewer's turn, his own in the
    // rival's. The frame shows whose turn it is until it is over.
    void ShowEnemyMask(bool on);
    void SetMaskPosScale();

    piecesprite* GetPiece(PieceSkill color, PieceType type, engine::Node* parent);
    void addtopool(piecesprite* view);
    void CollectSelectFx(engine::Node* effect);
    void CollectSelectSkillFx(engine::Node* effect);
    void CollectHideFx(engine::Node* effect);  // back after a second
    void CollectHideSkillFx(engine::Node* effect);
    // The first of the pool or none; hero models come active, effects inactive.
    engine::Node* GetHeroObject(int id, FightRecType kind);
    engine::Node* GetHeroObject(const std::string& name);
    // Back into the pool after the delay. What is in there already stays once.
    void RecHeroObjects(int id, engine::Node* object, FightRecType kind, float delay);
    void RecHeroObjects(const std::string& name, engine::Node* object, float delay);

    std::deque<engine::Ref<piecesprite>> pieceList;
    std::deque<NodeRef> selectFxLists, selectSkillFxLists, hideFxLists, hideSkillFxLists;

  private:
    void Cover(const NodeRef& cover, bool ownHalf);
    void Frame(bool own);
    piecesprite* creatPiece();
    std::deque<NodeRef>* pool(int id, FightRecType kind);
    engine::Node* waitingRoom(FightRecType kind);
    void recycle(std::deque<NodeRef>& into, engine::Node* object, engine::Node* room, float delay);

    std::map<int, std::deque<NodeRef>> m_RecHeroObjs, m_CreatHeroFxs, m_HitFxs, m_HeroBuffFxs, m_HeroAtkFxs,
        m_HeroSkillFxs;
    std::map<std::string, std::deque<NodeRef>> m_OthersFxs;
    unsigned count = 0;
};
