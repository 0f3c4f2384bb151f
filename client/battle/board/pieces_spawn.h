#pragma once

#include <deque>
#include <map>
#include <string>
#include <utility>
#include <vector>

#include "client/battle/board/piece_data.h"
#include "client/core/singleton.h"

// Kinds of pooled objects.
enum class FightRecType {
    HeroModel = 0,
    HeroBornFx = 1,
    HeroBeHitFx = 2,
    HeroBuff = 3,
    HeroAtkFx = 4,
    HeroSkillFx = 5,
    OthersFx = 6
};

// Sets up the battle's scene, and keeps pools of pieces, hero models and effects.
class piecesSpawn : public SingletonMono<piecesSpawn> {
  public:
    using NodeRef = engine::Ref<engine::Node>;

    NodeRef m_sainCamera;              // "GameCamera"
    NodeRef m_UICamera;                // "Stage Camera"; on while the battle's camera is off
    NodeRef m_TargetPos, m_SelfPos;    // positions of the rival's and the player's base
    std::vector<NodeRef> m_InitTrans;  // active only during a battle
    NodeRef m_Gameplay, m_InitPieces, m_Panel, m_EnemyMask;
    NodeRef m_OwnMask;    // darkens the player's half
    NodeRef m_TurnFrame;  // surrounds the half of the player whose turn it is
    // The template of the battle's screen.
    std::string m_PanelPrefab = "UIPanel";

    // Creates the battle's screen and starts the fight: the tutorial's first one, or a fight on the server.
    void InitBoard();
    void InitPeices();
    void ActiveTrans();
    void HideActiveTrans();
    // Returns all views on the board to the pool.
    void ActivePlayUI();
    void CreateInitHero();
    // Darkens the half of the player who has to wait, and frames the other half. With `on` = false, only makes both
    // halves bright again.
    void ShowEnemyMask(bool on);
    void SetMaskPosScale();

    piecesprite* GetPiece(PieceSkill color, PieceType type, engine::Node* parent);
    void addtopool(piecesprite* view);
    void CollectSelectFx(engine::Node* effect);
    void CollectSelectSkillFx(engine::Node* effect);
    void CollectHideFx(engine::Node* effect);  // returned to the pool after a second
    void CollectHideSkillFx(engine::Node* effect);
    // Return a pooled object, or null if the pool is empty. Hero models are already active, effects aren't. Objects
    // that don't belong to an id are pooled by the name of their template.
    engine::Node* GetHeroObject(int id, FightRecType kind);
    engine::Node* GetHeroObject(const std::string& name);
    // Return an object to its pool after a delay in seconds. Do nothing if the pool has it already.
    void RecHeroObjects(int id, engine::Node* object, FightRecType kind, float delay);
    void RecHeroObjects(const std::string& name, engine::Node* object, float delay);

  private:
    void Cover(const NodeRef& cover, bool ownHalf);
    void Frame(bool own);
    piecesprite* creatPiece();
    void recycle(FightRecType kind, const std::string& key, engine::Node* object, float delay);

    std::deque<engine::Ref<piecesprite>> pieceList;
    std::map<std::pair<FightRecType, std::string>, std::deque<NodeRef>> m_pools;  // by kind, and id or template
    unsigned count = 0;
};
