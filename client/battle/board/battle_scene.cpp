/*
 * Builds the node tree of a battle in code and connects its behaviours by filling their public
 * fields. makeBattleScene() first registers builders for pieces, the storm effect and the UI
 * panel, which run later when a template of that name is made, and then creates the camera, the
 * gameplay root and what hangs below it. The small static helpers create a node with one behaviour
 * and return the behaviour, so that callers can go on configuring it. The order matters where one
 * part takes nodes from another: the controller gets its backgrounds before the spawner collects
 * them.
 */
#include "client/battle/board/battle_scene.h"

#include "client/battle/align_camera.h"
#include "client/battle/board/effect_behaviours.h"
#include "client/battle/board/game_board_service.h"
#include "client/battle/board/game_play_controller.h"
#include "client/battle/board/pieces_spawn.h"
#include "client/battle/board/piecesprite.h"
#include "client/battle/screen_effects.h"
#include "client/core/constructed.h"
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

// Sorting orders: higher ones are drawn on top.
enum Order {
    // The gaps between these values are used elsewhere: effects::drawAboveHeroes() draws at 6,
    // between Outline and Plate, and effects::drawOnTop() at 50, above WrongPress.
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

// Height of the board's middle. It is a little below the screen's middle, to leave room for the hats of heroes in the
// rival's last row.
static constexpr float boardMiddleY = -0.35f;

static Node* createNode(const char* name, Node* parent, Vec3 at, float scale = 1) {
    Node* node = Node::create(name, parent);
    node->setLocalPosition(at);
    node->setLocalScale({scale, scale, scale});
    return node;
}

// Without a picture name the sprite's picture is left unset. The three backgrounds rely on that,
// because GamePlayController::SetBattleBg() chooses their pictures by the player's rank.
static Sprite* createSprite(const char* name, Node* parent, Vec3 at, int order, const char* picture = nullptr) {
    auto* made = createNode(name, parent, at)->addBehaviour<Sprite>();
    made->sortingOrder = order;
    if (picture) made->picture = engine::Pictures::find("board", picture);
    return made;
}

static engine::WorldText* createLabel(const char* name, Node* parent, Vec3 at, float scale) {
    auto* made = createNode(name, parent, at, scale)->addBehaviour<engine::WorldText>();
    made->sortingOrder = Numbers;
    return made;
}

// Creates the view of a cell: a piece, the node for a hero, and the plate with the hero's hit points.
static Node* makePiece(Node* parent) {
    Node* cell = Node::create("piece", parent);
    auto* view = cell->addBehaviour<piecesprite>();
    view->size = {1.9f, 1.7f};
    view->spriteRenderer = createSprite("icon", cell, {}, OnBoard);
    view->iconTransform = view->spriteRenderer->node();
    // Only the icon's node is scaled. The hero, the plate and the effect points are its siblings,
    // so their sizes and positions stay independent of it.
    view->iconTransform->setLocalScale({1.4f, 1.4f, 1.4f});
    view->heronode = createNode("hero", cell, {0, piecesprite::heroStandsAt, 0});
    // The camera stands at z = 0 and the gameplay node at z = 24, so a negative z brings these two
    // points slightly nearer to the camera than the piece itself.
    view->targetFxPos = createNode("target", cell, {0, 0.2f, -0.1f});
    view->hitFxPos = createNode("hit", cell, {0, 0.3f, -0.1f});

    Sprite* plate = createSprite("hp", cell, {0.66f, -0.6f, 0}, Plate);
    view->hpPanel = plate->node();
    view->hpPanel->setLocalScale({1.3f, 1.3f, 1.3f});
    view->hptext = createLabel("number", view->hpPanel, {}, 1);
    // Flying numbers aren't children of the plate, because the plate's pulse would scale their path, too.
    Node* flying = createNode("flying", cell, view->hpPanel->localPosition(), 1.3f);
    // The flying node repeats the plate's position and its scale of 1.3, so that a flying number
    // starts where the plate's number stands and in the same size.
    view->AddHpAni = createLabel("addHP", flying, {}, 1);
    view->talentMeshPro = createLabel("talent", flying, {}, 1);
    // The icon is a child of the talent's text, so deactivating the text's node hides both.
    view->talentIcon = createSprite("icon", view->talentMeshPro->node(), {-0.6f, 0, 0}, Numbers)->node();
    view->talentMeshPro->node()->setActive(false);
    view->hpPanel->setActive(false);
    return cell;
}

// Creates the effect of the skill Small Storm: a cloud, and lightning from it to a target.
static Node* makeStorm(Node* parent) {
    Node* storm = engine::Effects::create("skill_30043", parent);
    auto* bolt = storm->addBehaviour<engine::Beam>();
    bolt->picture = engine::Pictures::find("board", "lightning");
    bolt->width = 1.2f;
    bolt->sortingOrder = WrongPress;
    auto* ends = storm->addBehaviour<LineRenderMgr>();
    ends->_lineRenderer = bolt;
    // The order counts: effects::aimBeam() puts the beam's origin into Trans[0] and its target
    // into Trans[1], and LineRenderMgr::update() connects the nodes in this sequence.
    for (const char* end : {"start", "end"}) ends->Trans.emplace_back(Node::create(end, storm));
    return storm;
}

static Node* makePanel(Node* parent) {
    Node* panel = Node::create("UIPanel", parent);
    auto* content = panel->addBehaviour<ui::Panel>("pvpplay", "play");
    auto* screen = panel->addBehaviour<playui>();
    // The cast gives null if the loaded UI is of another type. In that case constructed() isn't
    // called, and otherwise the view is already set when it runs.
    screen->mView = dynamic_cast<pvpplay::UI_play*>(content->ui());
    if (screen->mView) constructed(screen);
    return panel;
}

// Works in two steps: a second camera renders just the heroes' layer into a texture, and a screen
// image then draws that texture with an outline over the board.
static void addOutline(GamePlayController& battle, Node* camera) {
    Node* observer = createNode("outline camera", camera, {});
    auto* heroes = observer->addBehaviour<engine::Camera>();
    heroes->targetTexture = std::make_shared<engine::RenderTexture>(1, 1);
    heroes->rendererFilter = [](const engine::Renderer& one) { return one.layer == engine::SceneLayer::Heroes; };
    observer->addBehaviour<SobelCamer>();

    Node* outline = createNode("outline", camera, {0, 0, 24});
    auto* image = outline->addBehaviour<engine::ScreenImage>();
    // Camera and image share one texture object. Whoever replaces it in one of them must do the
    // same in the other, or the image no longer shows what the camera renders.
    image->texture = heroes->targetTexture;
    image->outline = 4;
    image->sortingOrder = Outline;
    outline->addBehaviour<SobelContentSize>();

    // Both start switched off, and OpenBattleShadow() activates them together.
    for (Node* one : {observer, outline}) one->setActive(false);
    battle.m_OutlineCamrea = observer;
    battle.m_Outline = outline;
}

Node* makeBattleScene() {
    engine::Templates::add("piece", &makePiece);
    engine::Templates::add("storm", &makeStorm);
    engine::Templates::add("UIPanel", &makePanel);
    Node* scene = Node::create("Battle");
    Node* camera = createNode("GameCamera", scene, {});
    camera->addBehaviour<engine::Camera>();
    camera->setActive(false);
    Node* gameplay = createNode("Gameplay", scene, {0, 0, 24});
    auto* alignment = gameplay->addBehaviour<AlignCamera>();
    alignment->setEnabled(false);
    alignment->shakeLevel = 1;
    alignment->setShakeTime = 0.45f;

    Node* controller = createNode("controller", gameplay, {});
    auto* battle = controller->addBehaviour<GamePlayController>();
    // The three backgrounds are stacked with their middles 17 apart, at y = 16.65, -0.35 and
    // -17.35.
    battle->BoardMid = createSprite("middle", gameplay, {0, boardMiddleY, 0}, Background);
    battle->BoardTop = createSprite("top", gameplay, {0, boardMiddleY + 17, 0}, Background);
    battle->BoardBtm = createSprite("bottom", gameplay, {0, boardMiddleY - 17, 0}, Background);
    battle->offPressSpr = createSprite("wrong press", gameplay, {}, WrongPress, "wrong_press");
    battle->offPressSpr->node()->setActive(false);
    addOutline(*battle, camera);

    // The board's root is the position of cell (0, 0), so this offset centres the grid. Five
    // columns at intervals of 2.6 span 10.4, half of which is 5.2. Ten rows at 2.3 plus the gap of
    // 0.5 between the halves span 21.2, half of which is 10.6. Change the offset together with the
    // intervals.
    createNode("board", gameplay, {-5.2f, boardMiddleY - 10.6f, 0})->addBehaviour<GameBoardService>();

    // Pooled views stay active, so keep them far outside the picture.
    auto* spawner = createNode("spawner", gameplay, {1000, 0, 0})->addBehaviour<piecesSpawn>();
    for (const char* pool : {"heroRec", "hitfxRec", "atkFxRec"}) createNode(pool, spawner->node(), {});
    spawner->m_sainCamera = camera;
    spawner->m_Gameplay = gameplay;
    // The bases lie beyond the outermost rows, whose middles are at y = -10.95 and 10.25.
    spawner->m_SelfPos = createNode("own base", gameplay, {0, -12.5f, 0});
    spawner->m_TargetPos = createNode("rival's base", gameplay, {0, 12.5f, 0});
    spawner->m_EnemyMask = createSprite("mask", gameplay, {}, RivalsMask, "mask")->node();
    Sprite* ownMask = createSprite("own mask", gameplay, {}, RivalsMask, "mask");
    ownMask->tint.a = 0.6f;  // transparent, so that the player sees the rival's moves in the dark half
    spawner->m_OwnMask = ownMask->node();
    spawner->m_TurnFrame = createSprite("turn", gameplay, {}, TurnFrame, "turn_frame")->node();
    for (engine::Node* one : {spawner->m_EnemyMask.get(), ownMask->node(), spawner->m_TurnFrame.get()})
        one->setActive(false);
    // Needs the background sprites created above, because their nodes are stored here.
    spawner->m_InitTrans = {battle->BoardMid->node(), battle->BoardTop->node(), battle->BoardBtm->node()};
    return scene;
}
