/*
 * Sets up the scene of a battle and keeps used cells and effects for reuse. A cell's view passed
 * to addtopool is stopped, reset and parked under this node until GetPiece hands it out again; if
 * none is parked, creatPiece makes one. Effects and hero models take the path through recycle into
 * a pool for their kind and key, and GetHeroObject finds them only under that same pair. Masks and
 * the turn's frame are positioned by the board's middle cells, so the board has to be filled
 * before they are placed.
 */
#include "client/battle/board/pieces_spawn.h"

#include <algorithm>

#include "client/battle/align_camera.h"
#include "client/battle/board/battle_assets.h"
#include "client/battle/board/game_board_service.h"
#include "client/battle/board/game_play_controller.h"
#include "client/battle/board/piecesprite.h"
#include "client/battle/board/play_logic.h"
#include "client/fight/pvp_data_proxy.h"
#include "client/fight_ui/playui.h"
#include "client/guide/guide_sys.h"
#include "engine/scene/camera.h"
#include "engine/scene/node.h"
#include "engine/scene/sprite.h"
#include "engine/scene/templates.h"
#include "engine/scene/tween.h"

using engine::Node;
using engine::Ref;
using engine::Templates;

// Removes the first object from a pool and returns it. Returns null if the pool is empty.
template <class T>
static T* takeFirst(std::deque<Ref<T>>& pool) {
    // References to objects that were destroyed while in the pool are empty. They are dropped on
    // the way to the first living one.
    while (!pool.empty()) {
        const Ref<T> first = pool.front();
        pool.pop_front();
        if (first) return first;
    }
    return nullptr;
}

void piecesSpawn::InitBoard() {
    PATCHABLE(piecesSpawn::InitBoard);
    InitPeices();
}

// Can run again for another battle: nodes that were already found are kept, and the numbering of
// views restarts. It does nothing if this node isn't at least two levels below the scene.
void piecesSpawn::InitPeices() {
    PATCHABLE(piecesSpawn::InitPeices);
    Node* scene = node()->parent() ? node()->parent()->parent() : nullptr;
    if (!scene) return;
    if (!m_Gameplay) m_Gameplay = scene->child("Gameplay");
    if (m_Gameplay)
        if (AlignCamera* camera = m_Gameplay->getBehaviour<AlignCamera>()) camera->setEnabled(true);
    count = 0;
    // HideActiveTrans destroys the panel and clears this pointer, so each battle after that gets a
    // new one.
    if (!m_Panel) m_Panel = Templates::make(m_PanelPrefab, scene);
    if (auto* screen = m_Panel->getBehaviour<playui>(); screen && screen->mView) {
        GamePlayController::inst().ui = screen;
        screen->InitStart();
    }
    if (GuideSys::inst().isOpeningFight())
        LocalplayLogic::inst().startPlay(0);
    else
        NetPlayLogic::inst().startPractice();
}

void piecesSpawn::ActiveTrans() {
    PATCHABLE(piecesSpawn::ActiveTrans);
    for (const NodeRef& one : m_InitTrans)
        if (one) one->setActive(true);
}

void piecesSpawn::HideActiveTrans() {
    PATCHABLE(piecesSpawn::HideActiveTrans);
    for (const NodeRef& one : m_InitTrans)
        if (one) one->setActive(false);
    for (const NodeRef& one : {m_EnemyMask, m_OwnMask, m_TurnFrame})
        if (one) one->setActive(false);
    if (m_Panel) m_Panel->destroy();
    m_Panel = nullptr;
}

// Puts every view on the board back into the pool.
void piecesSpawn::ActivePlayUI() {
    PATCHABLE(piecesSpawn::ActivePlayUI);
    // Loops over a copy, because addtopool gives each view another parent and so changes the list
    // of children.
    for (Node* child : std::vector<Node*>(GameBoardService::inst().node()->children())) {
        auto* view = child->getBehaviour<piecesprite>();
        if (view) addtopool(view);
    }
}

void piecesSpawn::CreateInitHero() {
    PATCHABLE(piecesSpawn::CreateInitHero);
    piecesprite* cell = m_InitPieces ? m_InitPieces->getBehaviour<piecesprite>() : nullptr;
    if (!cell) return;
    pieceHeroData hero;
    hero.UID = 20001;
    hero.colorType = PieceType::pieceGreen;
    hero.campType = CampType::Camp_A;
    // Start value 2 times power 1 gives the 2 in hp. Change the two together, otherwise the number
    // would count to one value and then jump to the other.
    hero.hpSource = "1_2,2_1";
    hero.hp = 2;
    cell->InitHeroTest(hero);
}

// Darkens the half of the side whose turn it isn't, so at most one mask is on. Switching off hides
// both masks, but leaves the frame as it is.
void piecesSpawn::ShowEnemyMask(bool on) {
    PATCHABLE(piecesSpawn::ShowEnemyMask, on);
    const bool own = PvpDataProxy::inst().isSelfCamp();
    if (m_EnemyMask) m_EnemyMask->setActive(on && own);
    if (m_OwnMask) m_OwnMask->setActive(on && !own);
    if (on && m_TurnFrame) Frame(own);
}

// Moves the frame to the half whose turn it is and fades it in over half a second. The caller
// checks that m_TurnFrame exists.
void piecesSpawn::Frame(bool own) {
    PATCHABLE(piecesSpawn::Frame, own);
    Cover(m_TurnFrame, own);
    auto* frame = m_TurnFrame->getBehaviour<engine::Sprite>();
    if (!frame) return;
    const engine::Color glow = engine::Color::rgb(own ? 0x4a8fe0 : 0xf26a50);
    engine::Tween::run(frame, 0.5, [frame, glow](float progress) {
        // Setting the colour also resets its alpha, so the alpha has to follow in each step.
        frame->tint = glow;
        frame->tint.a = progress;
    });
}

void piecesSpawn::Cover(const NodeRef& cover, bool ownHalf) {
    PATCHABLE(piecesSpawn::Cover, cover, ownHalf);
    // Column 2 is the middle of the board, and rows 2 and 7 are the middles of rows 0 to 4 and 5
    // to 9.
    const piecesprite* middle = GameBoardService::inst().GetPiecespriteByPos(2, ownHalf ? 2 : 7);
    if (!cover || !middle) return;
    cover->setActive(true);
    // Leave room for the hats of heroes in the rival's last row, and for the player's panel below their first row.
    cover->setPosition(middle->node()->position() + engine::Vec3{0, ownHalf ? -0.3f : 0.2f, 1.1f});
    // The frame is 0.7 wider than the masks, so it shows beside them.
    if (auto* picture = cover->getBehaviour<engine::Sprite>())
        picture->size = {cover == m_TurnFrame ? 14.2f : 13.5f, 12.5f};
}

void piecesSpawn::SetMaskPosScale() {
    PATCHABLE(piecesSpawn::SetMaskPosScale);
    // The battle's screen exists by now, so the bases' marks can be moved to its pictures.
    for (const int corner : {0, GameBoardService::horizontal_count * GameBoardService::vertical_count - 1})
        if (piecesprite* view = GameBoardService::inst().GetPiecesprite(corner)) view->PlaceBaseMark();
    Cover(m_EnemyMask, false);
    Cover(m_OwnMask, true);
    // Cover switches on whatever it places. Only the rival's half is to stay covered here.
    if (m_OwnMask) m_OwnMask->setActive(false);
}

// The view starts inactive at cell 0, 0; whoever takes it has to give it its real place. The
// counter only serves to make the names distinct.
piecesprite* piecesSpawn::creatPiece() {
    PATCHABLE(piecesSpawn::creatPiece);
    Node* made = Templates::make(PiecesInfo::inst().piecesPerfab, node());
    made->setName("pieces" + std::to_string(count++));
    made->setActive(false);
    auto* view = made->getBehaviour<piecesprite>();
    view->setpoint(0, 0);
    return view;
}

// Takes a parked view or makes one. Without a parent it is returned as it is, with neither type
// nor place set.
piecesprite* piecesSpawn::GetPiece(PieceSkill color, PieceType type, Node* parent) {
    PATCHABLE(piecesSpawn::GetPiece, color, type, parent);
    piecesprite* view = takeFirst(pieceList);
    if (!view) view = creatPiece();
    if (!parent) return view;
    // For a plain piece the colour decides its look. A wild piece or one with a skill is set by
    // its kind, and type is ignored.
    if (color == PieceSkill::pieceEmpty)
        view->setType(type);
    else
        view->setColor(color);
    // Keeps the local position, which addtopool has set to zero, so a reused view sits exactly on
    // its new parent.
    view->node()->setParent(parent, false);
    return view;
}

void piecesSpawn::addtopool(piecesprite* view) {
    PATCHABLE(piecesSpawn::addtopool, view);
    // A view that is in the pool twice would be handed out for two cells.
    if (std::ranges::find(pieceList, Ref(view)) != pieceList.end()) return;
    // Stop all animations, because the view will be reused for another cell.
    for (Node* part : view->node()->withDescendants()) engine::Tween::killAll(part);
    // Animations and routines have to stop before the reset, because they would go on changing the
    // view after it.
    view->stopAllRoutines();
    view->CancelLine();
    view->Reset();
    view->isMove = false;
    view->setGray(false);
    view->node()->setParent(node(), false);
    view->node()->setLocalPosition({});
    pieceList.emplace_back(view);
}

// Effects of the line being drawn go back without a delay, whereas those of vanishing pieces below
// get a second to play to their end.
void piecesSpawn::CollectSelectFx(Node* effect) {
    PATCHABLE(piecesSpawn::CollectSelectFx, effect);
    RecHeroObjects(HerosInfo::inst().lineFx, effect, 0);
}
void piecesSpawn::CollectSelectSkillFx(Node* effect) {
    PATCHABLE(piecesSpawn::CollectSelectSkillFx, effect);
    RecHeroObjects(HerosInfo::inst().selectSkillFx, effect, 0);
}
void piecesSpawn::CollectHideFx(Node* effect) {
    PATCHABLE(piecesSpawn::CollectHideFx, effect);
    RecHeroObjects(PiecesInfo::inst().hidePiece, effect, 1);
}
void piecesSpawn::CollectHideSkillFx(Node* effect) {
    PATCHABLE(piecesSpawn::CollectHideSkillFx, effect);
    RecHeroObjects(PiecesInfo::inst().skillhidePiece, effect, 1);
}

// Returns null if nothing is parked, so the caller has to create the object. Only hero models come
// back switched on; effects are still inactive, as returnToPool left them.
Node* piecesSpawn::GetHeroObject(int id, FightRecType kind) {
    PATCHABLE_AS(Node * (piecesSpawn::*)(int, FightRecType), piecesSpawn::GetHeroObject, id, kind);
    Node* object = takeFirst(m_pools[{kind, std::to_string(id)}]);
    if (object && kind == FightRecType::HeroModel) object->setActive(true);
    return object;
}

Node* piecesSpawn::GetHeroObject(const std::string& name) {
    PATCHABLE_AS(Node * (piecesSpawn::*)(const std::string&), piecesSpawn::GetHeroObject, name);
    // Objects stored by name all have the kind OthersFx, as in the matching RecHeroObjects.
    return takeFirst(m_pools[{FightRecType::OthersFx, name}]);
}

void piecesSpawn::RecHeroObjects(int id, Node* object, FightRecType kind, float delay) {
    PATCHABLE_AS(void(piecesSpawn::*)(int, Node*, FightRecType, float), piecesSpawn::RecHeroObjects, id, object, kind,
                 delay);
    recycle(kind, std::to_string(id), object, delay);
}

void piecesSpawn::RecHeroObjects(const std::string& name, Node* object, float delay) {
    PATCHABLE_AS(void(piecesSpawn::*)(const std::string&, Node*, float), piecesSpawn::RecHeroObjects, name, object,
                 delay);
    recycle(FightRecType::OthersFx, name, object, delay);
}

// Parks an object after its delay. The pool is held by reference during the wait, so its entry in
// m_pools must not be removed meanwhile.
static engine::Routine returnToPool(std::deque<Ref<Node>>& pool, Ref<Node> object, float delay) {
    // Remembered as a sign of use: if the parent has changed after the wait, somebody has taken
    // the object, and it must not be parked or hidden.
    const Node* poolNode = object->parent();
    if (delay > 0) co_await engine::Seconds(delay);
    if (!object || object->parent() != poolNode) co_return;  // destroyed, or in use again
    // An object recycled twice under the same parent gets here twice, but is stored once.
    if (std::ranges::find(pool, object) == pool.end()) pool.push_back(object);
    object->setActive(false);
}

// The parent is chosen by kind alone, so objects of many keys lie under one node. The new parent
// must be set before the routine starts, because returnToPool compares with it.
void piecesSpawn::recycle(FightRecType kind, const std::string& key, Node* object, float delay) {
    PATCHABLE(piecesSpawn::recycle, kind, key, object, delay);
    if (!object) return;
    const char* poolNodeName = kind == FightRecType::HeroModel   ? "heroRec"
                               : kind == FightRecType::HeroAtkFx ? "atkFxRec"
                                                                 : "hitfxRec";
    // Keep the position on the screen, because the effect plays on until the delay is over.
    object->setParent(node()->child(poolNodeName), true);
    startRoutine(returnToPool(m_pools[{kind, key}], object, delay));
}
