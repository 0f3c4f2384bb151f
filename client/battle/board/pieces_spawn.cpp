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

template <class T>
static bool isPooled(const std::deque<Ref<T>>& pool, const T* object) {
    return std::ranges::any_of(pool, [=](const Ref<T>& one) { return one.get() == object; });
}

void piecesSpawn::InitBoard() {
    PATCHABLE(piecesSpawn::InitBoard);
    InitPeices();
}

void piecesSpawn::InitPeices() {
    PATCHABLE(piecesSpawn::InitPeices);
    Node* scene = node()->parent() ? node()->parent()->parent() : nullptr;
    if (!scene) return;
    if (!m_Gameplay) m_Gameplay = scene->child("Gameplay");
    if (m_Gameplay)
        if (AlignCamera* camera = m_Gameplay->getBehaviour<AlignCamera>()) camera->setEnabled(true);
    if (!m_PanelPrefab) m_PanelPrefab = scene->child("UIPanel");
    count = 0;
    if (!m_Panel && m_PanelPrefab) {
        m_Panel = m_PanelPrefab->copy(scene);
        m_Panel->setActive(true);
        GamePlayController::inst().ui = m_Panel->getBehaviour<playui>();
    }
    if (playui* screen = GamePlayController::inst().ui) screen->InitStart();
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

void piecesSpawn::ActivePlayUI() {
    PATCHABLE(piecesSpawn::ActivePlayUI);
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
    hero.hpSource = "1_2,2_1";
    hero.hp = 2;
    cell->InitHeroTest(hero);
}

void piecesSpawn::ShowEnemyMask(bool on) {
    PATCHABLE(piecesSpawn::ShowEnemyMask, on);
    const bool own = PvpDataProxy::inst().isSelfCamp();
    if (m_EnemyMask) m_EnemyMask->setActive(on && own);
    if (m_OwnMask) m_OwnMask->setActive(on && !own);
    if (on && m_TurnFrame) Frame(own);
}

void piecesSpawn::Frame(bool own) {
    PATCHABLE(piecesSpawn::Frame, own);
    Cover(m_TurnFrame, own);
    auto* frame = m_TurnFrame->getBehaviour<engine::Sprite>();
    if (!frame) return;
    const engine::Color glow = engine::Color::rgb(own ? 0x4a8fe0 : 0xf26a50);
    engine::Tween::run(frame, 0.5, [frame, glow](float progress) {
        frame->tint = glow;
        frame->tint.a = progress;
    });
}

void piecesSpawn::Cover(const NodeRef& cover, bool ownHalf) {
    PATCHABLE(piecesSpawn::Cover, cover, ownHalf);
    const piecesprite* middle = GameBoardService::inst().GetPiecespriteByPos(2, ownHalf ? 2 : 7);
    if (!cover || !middle) return;
    cover->setActive(true);
    // Leave room for the hats of heroes in the rival's last row, and for the player's panel below their first row.
    cover->setPosition(middle->node()->position() + engine::Vec3{0, ownHalf ? -0.3f : 0.2f, 1.1f});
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
    if (m_OwnMask) m_OwnMask->setActive(false);
}

piecesprite* piecesSpawn::creatPiece() {
    PATCHABLE(piecesSpawn::creatPiece);
    Node* made = Templates::make(PiecesInfo::inst().piecesPerfab, node());
    made->setName("pieces" + std::to_string(count++));
    made->setActive(false);
    auto* view = made->getBehaviour<piecesprite>();
    view->setpoint(0, 0);
    return view;
}

piecesprite* piecesSpawn::GetPiece(PieceSkill color, PieceType type, Node* parent) {
    PATCHABLE(piecesSpawn::GetPiece, color, type, parent);
    while (!pieceList.empty() && !pieceList.front()) pieceList.pop_front();
    piecesprite* view = nullptr;
    if (pieceList.empty()) {
        view = creatPiece();
    } else {
        view = pieceList.front();
        pieceList.pop_front();
    }
    if (!parent) return view;
    if (color == PieceSkill::pieceEmpty)
        view->setType(type);
    else
        view->setColor(color);
    view->node()->setParent(parent, false);
    return view;
}

void piecesSpawn::addtopool(piecesprite* view) {
    PATCHABLE(piecesSpawn::addtopool, view);
    if (isPooled(pieceList, view)) return;
    // Stop all animations, because the view will be reused for another cell.
    for (Node* part : view->node()->withDescendants()) engine::Tween::killAll(part);
    view->stopAllRoutines();
    view->CancelLine();
    view->Reset();
    view->isMove = false;
    view->setGray(false);
    view->node()->setParent(node(), false);
    view->node()->setLocalPosition({});
    pieceList.emplace_back(view);
}

static void returnToPool(std::deque<Ref<Node>>& pool, Node* object, Node* parent) {
    if (!object) return;
    if (!isPooled(pool, object)) pool.emplace_back(object);
    object->setParent(parent, false);
    object->setActive(false);
}

void piecesSpawn::CollectSelectFx(Node* effect) {
    PATCHABLE(piecesSpawn::CollectSelectFx, effect);
    returnToPool(selectFxLists, effect, node());
}
void piecesSpawn::CollectSelectSkillFx(Node* effect) {
    PATCHABLE(piecesSpawn::CollectSelectSkillFx, effect);
    returnToPool(selectSkillFxLists, effect, node());
}

static engine::Routine returnToPoolSoon(std::deque<Ref<Node>>& pool, Ref<Node> object, Node* parent) {
    co_await engine::Seconds(1);
    returnToPool(pool, object, parent);
}

void piecesSpawn::CollectHideFx(Node* effect) {
    PATCHABLE(piecesSpawn::CollectHideFx, effect);
    startRoutine(returnToPoolSoon(hideFxLists, effect, node()));
}
void piecesSpawn::CollectHideSkillFx(Node* effect) {
    PATCHABLE(piecesSpawn::CollectHideSkillFx, effect);
    startRoutine(returnToPoolSoon(hideSkillFxLists, effect, node()));
}

std::deque<piecesSpawn::NodeRef>* piecesSpawn::pool(int id, FightRecType kind) {
    PATCHABLE(piecesSpawn::pool, id, kind);
    switch (kind) {
        case FightRecType::HeroModel:
            return &m_RecHeroObjs[id];
        case FightRecType::HeroBornFx:
            return &m_CreatHeroFxs[id];
        case FightRecType::HeroBeHitFx:
            return &m_HitFxs[id];
        case FightRecType::HeroBuff:
            return &m_HeroBuffFxs[id];
        case FightRecType::HeroAtkFx:
            return &m_HeroAtkFxs[id];
        case FightRecType::HeroSkillFx:
            return &m_HeroSkillFxs[id];
        case FightRecType::OthersFx:
            break;
    }
    return nullptr;
}

static Node* takeFirst(std::deque<Ref<Node>>& pool) {
    while (!pool.empty()) {
        const Ref<Node> first = pool.front();
        pool.pop_front();
        if (first) return first;
    }
    return nullptr;
}

Node* piecesSpawn::GetHeroObject(int id, FightRecType kind) {
    PATCHABLE_AS(Node * (piecesSpawn::*)(int, FightRecType), piecesSpawn::GetHeroObject, id, kind);
    std::deque<NodeRef>* from = pool(id, kind);
    Node* object = from ? takeFirst(*from) : nullptr;
    if (object && kind == FightRecType::HeroModel) object->setActive(true);
    return object;
}

Node* piecesSpawn::GetHeroObject(const std::string& name) {
    PATCHABLE_AS(Node * (piecesSpawn::*)(const std::string&), piecesSpawn::GetHeroObject, name);
    return takeFirst(m_OthersFxs[name]);
}

// Returns the node that holds pooled objects of this kind.
Node* piecesSpawn::waitingRoom(FightRecType kind) {
    PATCHABLE(piecesSpawn::waitingRoom, kind);
    const char* name = kind == FightRecType::HeroModel   ? "heroRec"
                       : kind == FightRecType::HeroAtkFx ? "atkFxRec"
                                                         : "hitfxRec";
    Node* room = node()->child(name);
    return room ? room : Node::create(name, node());
}

static engine::Routine returnAfterDelay(std::deque<Ref<Node>>& pool, Ref<Node> object, Node* room, float delay) {
    co_await engine::Seconds(delay);
    if (object && object->parent() == room) returnToPool(pool, object, room);
}

void piecesSpawn::recycle(std::deque<NodeRef>& into, Node* object, Node* room, float delay) {
    PATCHABLE(piecesSpawn::recycle, into, object, room, delay);
    if (!object) return;
    // Keep the position on the screen, because the effect plays on until the delay is over.
    object->setParent(room, true);
    if (delay > 0)
        startRoutine(returnAfterDelay(into, object, room, delay));
    else
        returnToPool(into, object, room);
}

void piecesSpawn::RecHeroObjects(int id, Node* object, FightRecType kind, float delay) {
    PATCHABLE_AS(void(piecesSpawn::*)(int, Node*, FightRecType, float), piecesSpawn::RecHeroObjects, id, object, kind,
                 delay);
    if (std::deque<NodeRef>* into = pool(id, kind)) recycle(*into, object, waitingRoom(kind), delay);
}

void piecesSpawn::RecHeroObjects(const std::string& name, Node* object, float delay) {
    PATCHABLE_AS(void(piecesSpawn::*)(const std::string&, Node*, float), piecesSpawn::RecHeroObjects, name, object,
                 delay);
    recycle(m_OthersFxs[name], object, waitingRoom(FightRecType::OthersFx), delay);
}
