#include "client/battle/board/battle_scene.h"

#include "client/battle/align_camera.h"
#include "client/battle/board/effect_behaviours.h"
#include "client/battle/board/game_board_service.h"
#include "client/battle/board/game_play_controller.h"
#include "client/battle/board/pieces_spawn.h"
#include "client/battle/board/piecesprite.h"
#include "client/battle/screen_effects.h"
#include "client/fight_ui/playui.h"
#include "engine/render/render_texture.h"
#include "engine/scene/beam.h"
#include "engine/scene/camera.h"
#include "engine/scene/node.h"
#include "engine/scene/particles.h"
#include "engine/scene/screen_image.h"
#include "engine/scene/sprite.h"
#include "engine/scene/templates.h"
#include "engine/scene/world_text.h"
#include "engine/toolkit/panel.h"

using engine::Node;
using engine::Sprite;
using engine::Vec3;

// What lies above what.
enum Order {
    Background = -20,
    TurnFrame = -19,
    Shadow = -1,
    OnBoard = 0,
    Outline = 5,
    Plate = 10,
    Numbers = 11,
    RivalsMask = 20,
    WrongPress = 30
};

// The board lies a little lower than the screen's middle: heroes in the rival's last row wear hats.
static constexpr float middle = -0.35f;

static Node* place(const char* name, Node* parent, Vec3 at, float scale = 1) {
    Node* node = Node::create(name, parent);
    node->setLocalPosition(at);
    node->setLocalScale({scale, scale, scale});
    return node;
}

static Sprite* sprite(const char* name, Node* parent, Vec3 at, int order, const char* picture = nullptr) {
    auto* made = place(name, parent, at)->add<Sprite>();
    made->sortingOrder = order;
    if (picture) made->picture = engine::Pictures::find("board", picture);
    return made;
}

static engine::WorldText* label(const char* name, Node* parent, Vec3 at, float scale) {
    auto* made = place(name, parent, at, scale)->add<engine::WorldText>();
    made->sortingOrder = Numbers;
    return made;
}

// A cell: its piece, its hero, and the plate with his number.
static Node* makePiece(Node* parent) {
    Node* cell = Node::create("piece", parent);
    auto* view = cell->add<piecesprite>();
    view->size = {1.9f, 1.7f};
    view->spriteRenderer = sprite("icon", cell, {}, OnBoard);
    view->iconTransform = view->spriteRenderer->node();
    view->iconTransform->setLocalScale({1.4f, 1.4f, 1.4f});
    view->heronode = place("hero", cell, {0, piecesprite::heroStandsAt, 0});
    view->targetFxPos = place("target", cell, {0, 0.2f, -0.1f});
    view->hitFxPos = place("hit", cell, {0, 0.3f, -0.1f});

    Sprite* plate = sprite("hp", cell, {0.66f, -0.6f, 0}, Plate);
    view->hpPanel = plate->node();
    view->hpPanel->setLocalScale({1.3f, 1.3f, 1.3f});
    view->hptext = label("number", view->hpPanel, {}, 1);
    // What flies off the plate stands beside it: the plate's pulse would throw it out of the board.
    Node* flying = place("flying", cell, view->hpPanel->localPosition(), 1.3f);
    view->AddHpAni = label("addHP", flying, {}, 1);
    view->talentMeshPro = label("talent", flying, {}, 1);
    view->talentIcon = sprite("icon", view->talentMeshPro->node(), {-0.6f, 0, 0}, Numbers)->node();
    view->talentMeshPro->node()->setActive(false);
    view->hpPanel->setActive(false);
    return cell;
}

// A small storm, and its lightning to somebody.
static Node* makeStorm(Node* parent) {
    Node* storm = engine::Effects::create("skill_30043", parent);
    auto* bolt = storm->add<engine::Beam>();
    bolt->picture = engine::Pictures::find("board", "lightning");
    bolt->width = 1.2f;
    bolt->sortingOrder = WrongPress;
    auto* ends = storm->add<LineRenderMgr>();
    ends->_lineRenderer = bolt;
    for (const char* end : {"start", "end"}) ends->Trans.emplace_back(Node::create(end, storm));
    return storm;
}

// A light line around the heroes, so that they stand out from the pieces.
static void addOutline(GamePlayController& battle, Node* camera) {
    Node* observer = place("outline camera", camera, {});
    auto* heroes = observer->add<engine::Camera>();
    heroes->targetTexture = std::make_shared<engine::RenderTexture>(1, 1);
    heroes->sees = [](const engine::Renderer& one) { return one.layer == engine::SceneLayer::Heroes; };
    observer->add<SobelCamer>();

    Node* outline = place("outline", camera, {0, 0, 24});
    auto* image = outline->add<engine::ScreenImage>();
    image->texture = heroes->targetTexture;
    image->outline = 4;
    image->sortingOrder = Outline;
    outline->add<SobelContentSize>();

    for (Node* one : {observer, outline}) one->setActive(false);
    battle.m_OutlineCamrea = observer;
    battle.m_Outline = outline;
}

Node* makeBattleScene() {
    engine::Templates::add("piece", &makePiece);
    engine::Templates::add("storm", &makeStorm);
    Node* scene = Node::create("Battle");
    Node* camera = place("GameCamera", scene, {});
    camera->add<engine::Camera>();
    camera->setActive(false);
    Node* gameplay = place("Gameplay", scene, {0, 0, 24});
    auto* alignment = gameplay->add<AlignCamera>();
    alignment->setEnabled(false);
    alignment->shakeLevel = 1;
    alignment->setShakeTime = 0.45f;

    Node* controller = place("controller", gameplay, {});
    auto* battle = controller->add<GamePlayController>();
    battle->BoardMid = sprite("middle", gameplay, {0, middle, 0}, Background);
    battle->BoardTop = sprite("top", gameplay, {0, middle + 17, 0}, Background);
    battle->BoardBtm = sprite("bottom", gameplay, {0, middle - 17, 0}, Background);
    battle->offPressSpr = sprite("wrong press", gameplay, {}, WrongPress, "wrong_press");
    battle->offPressSpr->node()->setActive(false);
    addOutline(*battle, camera);

    place("board", gameplay, {-5.2f, middle - 10.6f, 0})->add<GameBoardService>();

    // Pooled views stay active, so their place is far outside the picture.
    auto* spawner = place("spawner", gameplay, {1000, 0, 0})->add<piecesSpawn>();
    for (const char* pool : {"heroRec", "hitfxRec", "atkFxRec"}) place(pool, spawner->node(), {});
    spawner->m_sainCamera = camera;
    spawner->m_Gameplay = gameplay;
    spawner->m_SelfPos = place("own base", gameplay, {0, -12.5f, 0});
    spawner->m_TargetPos = place("rival's base", gameplay, {0, 12.5f, 0});
    spawner->m_EnemyMask = sprite("mask", gameplay, {}, RivalsMask, "mask")->node();
    Sprite* ownMask = sprite("own mask", gameplay, {}, RivalsMask, "mask");
    ownMask->tint.a = 0.6f;  // what the rival may do to it can be seen
    spawner->m_OwnMask = ownMask->node();
    spawner->m_TurnFrame = sprite("turn", gameplay, {}, TurnFrame, "turn_frame")->node();
    for (engine::Node* one : {spawner->m_EnemyMask.get(), ownMask->node(), spawner->m_TurnFrame.get()})
        one->setActive(false);
    spawner->m_InitTrans = {battle->BoardMid->node(), battle->BoardTop->node(), battle->BoardBtm->node()};

    Node* panel = place("UIPanel", scene, {});
    panel->setActive(false);
    panel->add<ui::Panel>("pvpplay", "play");
    panel->add<playui>();
    spawner->m_PanelPrefab = panel;
    return scene;
}
