// The view of a cell: its picture and marks, how its piece falls, and how heroes come and go.
#include "client/battle/board/piecesprite.h"

#include <cstdlib>
#include <map>

#include "client/battle/board/battle_assets.h"
#include "client/battle/board/effects.h"
#include "client/battle/board/game_board_service.h"
#include "client/battle/board/game_play_controller.h"
#include "client/battle/board/hero_base.h"
#include "client/battle/board/pieces_spawn.h"
#include "client/config/skill_config.h"
#include "client/config/text_id.h"
#include "client/core/logger.h"
#include "client/core/music_manager.h"
#include "client/fight/pvp_data_proxy.h"
#include "client/guide/guide_sys.h"
#include "client/lobby/battle_main_sys.h"
#include "client/ui/ui_hepler.h"
#include "engine/render/picture.h"
#include "engine/scene/camera.h"
#include "engine/scene/node.h"
#include "engine/scene/sprite.h"
#include "engine/scene/templates.h"
#include "engine/scene/tween.h"
#include "engine/scene/world_text.h"
#include "engine/toolkit/figure.h"

using engine::Node;
using engine::Ref;
using engine::Tween;
using engine::Vec3;

// iconScale is the picture's resting size. Reset() and a deselect return to it, and FlyInto()
// gives it to the flying copy. Selection enlarges the picture to 1.55 / 1.4, about 11 percent
// more.
static constexpr float iconScale = 1.4f, selectedScale = 1.55f;
static constexpr double secondsPerRow = 0.08;

void piecesprite::start() {
    PATCHABLE(piecesprite::start);
    // Skip views that are on the board already: they were set up before their first frame.
    if (GameBoardService::inst().GetPiecespriteByPos(point_x, point_y) != this) Reset();
}

void piecesprite::pressed() {
    PATCHABLE(piecesprite::pressed);
    GamePlayController::inst().onPieceMouseDown(this);
}
void piecesprite::entered() {
    PATCHABLE(piecesprite::entered);
    if (!m_gray) GamePlayController::inst().onPieceMouseEnter(this);
}

// Places the view at once, without a tween, and doesn't touch isMove. Move() is the animated
// counterpart for a change of row.
void piecesprite::setpoint(int x, int y) {
    PATCHABLE(piecesprite::setpoint, x, y);
    point_x = x;
    point_y = y;
    float px = 0, py = 0;
    GameBoardService::getPosintor(x, y, px, py);
    node()->setLocalPosition({px, py, 0});
}

bool piecesprite::GetCamp() const {
    PATCHABLE(piecesprite::GetCamp);
    // The row decides, not the owner of the hero: rows 0 to 4 are the player's, rows 5 to 9 the
    // rival's. A piece that falls from row 5 to row 4 therefore changes its camp.
    return point_y < GameBoardService::vertical_count / 2;
}

// Copies colour, kind and picture together from one table entry, so the three stay consistent.
// With null, the view keeps what it showed.
void piecesprite::show(const Piece* piece) {
    PATCHABLE(piecesprite::show, piece);
    if (!piece) return;
    m_type = piece->type;
    m_color = piece->color;
    if (spriteRenderer) spriteRenderer->picture = piece->sprite;
}

void piecesprite::setType(PieceType type) {
    PATCHABLE(piecesprite::setType, type);
    // Set before the lookup because resetType() searches by m_type. show() then overwrites m_color
    // too. If the table has no entry for the type, m_type keeps the new value while kind and
    // picture stay as they were.
    m_type = type;
    resetType();
}
void piecesprite::setColor(PieceSkill kind) {
    PATCHABLE(piecesprite::setColor, kind);
    // Mirrors setType(): here the kind is the search key, and the entry found also replaces
    // m_type.
    m_color = kind;
    resetColor();
}
void piecesprite::resetType() {
    PATCHABLE(piecesprite::resetType);
    show(PiecesInfo::inst().GetPiecInfoByType(static_cast<int>(m_type)));
}
void piecesprite::ReSetDefaultSpite() {
    PATCHABLE(piecesprite::ReSetDefaultSpite);
    resetType();
}
void piecesprite::resetColor() {
    PATCHABLE(piecesprite::resetColor);
    show(PiecesInfo::inst().GetPiecInfoBySkill(static_cast<int>(m_color)));
}

void piecesprite::setGray(bool on) {
    PATCHABLE(piecesprite::setGray, on);
    m_gray = on;
    // The piece's picture and the hero's figure are darkened separately, since a tint on the
    // sprite doesn't reach the model. Either of them may be absent.
    if (spriteRenderer) spriteRenderer->tint = on ? engine::Color{0.5f, 0.5f, 0.5f, 1} : engine::Color{};
    if (auto* body = HeroObj ? HeroObj->node()->findInTree<engine::Figure>(true) : nullptr)
        body->setFloat("_Brightness", on ? -0.4f : 0);
}

// Brings a view back to the state of an empty cell with a visible picture, whatever interrupted
// its last use. Colour, kind and position are left alone, so the caller sets them separately.
void piecesprite::Reset() {
    PATCHABLE(piecesprite::Reset);
    DefaultPieceBuff();
    if (hpPanel) hpPanel->setActive(false);
    // Clear numbers whose flight was interrupted.
    for (const auto& flying : {AddHpAni, talentMeshPro})
        if (flying) flying->setText("");
    // Destroy a model that wasn't returned to the pool, and its shadow, which is detached from it during an attack.
    if (HeroObj && HeroObj->m_Shadow) HeroObj->m_Shadow->destroy();
    // Cleared after the shadow is destroyed, because the shadow is reached through HeroObj. After
    // pieceHide(), HeroObj is null already and the shadow is skipped.
    HeroObj = nullptr;
    if (heronode && !heronode->children().empty()) heronode->children().front()->destroy();
    isHero = m_gone = false;
    m_poisonous = 0;
    // FlyInto() switches the picture off and pieceHide() shrinks it to nothing. Without this, a
    // reused view would stay invisible.
    if (iconTransform) {
        iconTransform->setActive(true);
        iconTransform->setLocalScale({iconScale, iconScale, iconScale});
        iconTransform->setLocalEuler({});
    }
    node()->setLocalScale({1, 1, 1});
}

void piecesprite::PlaceBaseMark() {
    PATCHABLE(piecesprite::PlaceBaseMark);
    piecesSpawn& scene = piecesSpawn::inst();
    // Each mark has one fixed corner cell: column 4, row 9 for the rival's base, and column 0, row
    // 0 for the player's. In other cells neither condition holds, so the call does nothing.
    if (point_x == 4 && point_y == 9 && scene.m_TargetPos) scene.m_TargetPos->setPosition(GetBasePos(CampType::Camp_B));
    if (point_x == 0 && point_y == 0 && scene.m_SelfPos) scene.m_SelfPos->setPosition(GetBasePos(CampType::Camp_A));
}

Vec3 piecesprite::GetBasePos(CampType camp) const {
    PATCHABLE(piecesprite::GetBasePos, camp);
    const engine::Camera* camera = engine::Camera::main();
    if (!camera) return {};
    // The screen z of this cell is its depth from the camera, so the point found for the base lies
    // at the board's depth. The 0.1 then moves it in front of the picture. Without a main camera
    // the result is the origin.
    return effects::basePosition(camp, camera->worldToScreen(node()->position()).z) - Vec3{0, 0, 0.1f};
}

void piecesprite::Selected(bool on) {
    PATCHABLE(piecesprite::Selected, on);
    // Cells with a hero and cells whose piece has left have no picture to enlarge.
    if (HeroObj || m_gone || !iconTransform) return;
    const float scale = on ? selectedScale : iconScale;
    Tween::scaleTo(iconTransform, {scale, scale, scale}, 0.2);
    // Deselecting only shrinks the picture. The lit picture and the line's mark stay until
    // CancelLine() removes them.
    if (!on) return;
    if (m_type != PieceType::pieceCommon) SetSelectPiece();
    SetLine();
}

void piecesprite::SetSelectPiece() {
    PATCHABLE(piecesprite::SetSelectPiece);
    // Only pieces without a skill have their picture swapped. If there is no lit picture for the
    // colour, the normal one stays.
    if (m_color == PieceSkill::pieceEmpty && spriteRenderer)
        if (auto lit = PiecesInfo::inst().GetSelectPiece(static_cast<int>(m_type))) spriteRenderer->picture = lit;
}

// Returns whether to use the effects for skill pieces. Wild pieces with a skill use the plain ones.
bool piecesprite::looksSkilled() const {
    PATCHABLE(piecesprite::looksSkilled);
    return isSkill(m_color) && m_type != PieceType::pieceCommon;
}

void piecesprite::SetLine() {
    PATCHABLE(piecesprite::SetLine);
    Mark(looksSkilled());
}

void piecesprite::AwaitHero() {
    PATCHABLE(piecesprite::AwaitHero);
    // A second call keeps the light that is there and merely restarts the count at 0.
    if (!m_AwaitsPart) m_AwaitsPart = engine::Templates::make(HerosInfo::inst().lineEndFx, node());
    m_AwaitsPart->setLocalPosition({0, 0, -0.1f});
    m_counted = 0;
}

void piecesprite::Count() {
    PATCHABLE(piecesprite::Count);
    // Without the light from AwaitHero(), the cell isn't the goal of a line, and an arriving piece
    // must not change its number.
    if (!m_AwaitsPart || !hpPanel) return;
    hpPanel->setActive(true);
    // Raised before it is shown, so the first piece to arrive shows 1.
    hptext->setText(std::to_string(++m_counted));
    Pulse();
}

void piecesprite::FlyInto(piecesprite* goal, double after) {
    PATCHABLE(piecesprite::FlyInto, goal, after);
    constexpr double seconds = 0.25;
    constexpr int aboveHeroes = 8;
    // The picture is switched off below, so a second call for the same piece stops here and the
    // piece isn't counted twice.
    if (!goal || !spriteRenderer || !iconTransform->active()) return;
    // Must come before the copy is made, so that the copy flies with the lit picture.
    SetSelectPiece();
    // A copy flies instead of the view, which stays on its cell. It is a sibling of the view, so
    // that its local position and the goal's are measured from the same parent.
    Node* flying = Node::create("taken", node()->parent());
    flying->setLocalPosition(node()->localPosition());
    flying->setLocalScale({iconScale, iconScale, 1});
    flying->addBehaviour<engine::Sprite>(spriteRenderer->picture, aboveHeroes);
    iconTransform->setActive(false);
    Tween::scaleTo(flying, {0.7f, 0.7f, 1}, seconds)->delay(after);
    Tween::moveLocalTo(flying, goal->node()->localPosition(), seconds)
        ->ease(engine::Ease::QuadIn)
        ->delay(after)
        ->onComplete({goal, &piecesprite::Count});
    // Matches the moment of arrival: with `after` = 0.1, the copy waits 0.1 s, flies for 0.25 s,
    // and is destroyed at 0.35 s, when the goal counts it.
    flying->destroyAfter(after + seconds);
}

void piecesprite::Mark(bool golden) {
    PATCHABLE(piecesprite::Mark, golden);
    // A reference to the slot, so that the effect spawned below is stored in the right member.
    // CancelLine() later uses the slot to tell which pool an effect belongs to.
    NodeRef& mark = golden ? m_LineSkillPart : m_LineNormalPart;
    // Selecting a marked piece again must not stack a second effect, as the slot could hold just
    // one of them.
    if (mark) return;
    mark = effects::spawn(golden ? HerosInfo::inst().selectSkillFx : HerosInfo::inst().lineFx, node());
    mark->setLocalPosition({0, 0, -0.1f});
}

void piecesprite::CancelLine() {
    PATCHABLE(piecesprite::CancelLine);
    piecesSpawn::inst().CollectSelectFx(m_LineNormalPart);
    piecesSpawn::inst().CollectSelectSkillFx(m_LineSkillPart);
    // The effects belong to the pool now. A slot that still pointed to one would make Mark()
    // believe that the cell is marked already.
    m_LineNormalPart = m_LineSkillPart = nullptr;
    if (m_AwaitsPart) m_AwaitsPart->destroy();
    // Undoes the swap by SetSelectPiece(). Skill pieces are left out: their picture wasn't
    // swapped, and looking them up by colour would also overwrite their kind.
    if (m_color == PieceSkill::pieceEmpty) ReSetDefaultSpite();
}

void piecesprite::Move(int y) {
    PATCHABLE(piecesprite::Move, y);
    // A request during a fall is dropped, not queued.
    if (y < 0 || y >= GameBoardService::vertical_count || isMove) return;
    isMove = true;
    // Computed before point_y changes, otherwise the distance would be 0. A fall from row 7 to row
    // 4 takes 3 * 0.08 = 0.24 s.
    const double seconds = std::abs(y - point_y) * secondsPerRow;
    // The view counts as being on its new row from the start of the fall. GetCamp() thus gives the
    // new half while the picture is still on its way.
    point_y = y;
    Tween::moveLocalYTo(node(), GameBoardService::getPosintorY(y), seconds)
        ->ease(engine::Ease::Linear)
        ->onComplete({this, &piecesprite::onMoveCoplete});
}

void piecesprite::onMoveCoplete() {
    PATCHABLE(piecesprite::onMoveCoplete);
    if (GameBoardService::inst().checkMove(point_x, point_y) == 0) isMove = false;
    // Read before Face(), which overwrites currCamp with the new side. Read afterwards, the two
    // sides would always match and ChangeSides() would never run.
    const bool wasOwn = currCamp == CampType::Camp_A;
    Face();
    if (HeroObj && wasOwn != GetCamp()) ChangeSides();
}

// Shows a text over a cell, with an optional icon above the text. It rises and disappears after a moment.
// Removes `last`, the cell's previous text, and stores the new one there.
static void showFloatingText(const Node& over, Ref<Node>& last, const std::string& text, engine::Color color,
                             const PictureRef& icon = {}, float higher = 0) {
    constexpr double seconds = 1.3;
    const float towardsMiddle = icon ? 0.12f : 0;  // a share of the distance; keeps long names on the screen
    // Announce(), NameBuff() and ChangeSides() pass the same m_words, so a cell shows one text at
    // a time and the newest wins.
    if (last) last->destroy();
    Node* floating = Node::create("words", over.parent());
    last = floating;
    const Vec3 at = over.localPosition();
    // With an icon, a cell at x = 2 gets its text at 2 * 0.88 = 1.76, a little closer to the
    // middle. Without one, x is unchanged.
    floating->setLocalPosition({at.x * (1 - towardsMiddle), at.y + 1.1f + higher, at.z - 0.3f});
    auto* label = floating->addBehaviour<engine::WorldText>(icon ? 84.f : 66.f);
    label->setColor(color);
    label->setText(text);
    if (icon) {
        Node* above = Node::create("icon", floating);
        above->setLocalPosition({0, 1.15f, 0});
        above->addBehaviour<engine::Sprite>(icon)->size = {1.8f, 1.8f};
    }
    effects::drawOnTop(floating);
    floating->setLocalScale({0.4f, 0.4f, 1});
    Tween::scaleTo(floating, {1, 1, 1}, 0.25)->ease(engine::Ease::OutBack);
    Tween::moveLocalYTo(floating, floating->localPosition().y + 0.6f, seconds);
    floating->destroyAfter(seconds);
}

void piecesprite::Announce(int skillId) {
    PATCHABLE(piecesprite::Announce, skillId);
    const SkillConfig* skill = SkillInfoConfigManager::Instance().GetConfig(skillId);
    if (!skill) return;
    const auto icon = engine::Pictures::find("SkillPieces", skill->icon);
    showFloatingText(*node(), m_words, UIHepler::GetString(skill->name), engine::Color::rgb(0x6744ab), icon);
}

void piecesprite::NameBuff(int id) {
    PATCHABLE(piecesprite::NameBuff, id);
    static const TextId cantHit = 70065, isProtected = 70066, hitsHarder = 70067, hitsWeaker = 70068, loses = 70069,
                        hasMore = 70070, hitsBack = 70071, takesLess = 70072, losesLater = 70073;
    // Keys are values of the buff's `effect`, not buff ids. Effects that aren't listed, such as 3,
    // show no text.
    static const std::map<int, TextId> textsByEffect = {{1, cantHit},    {2, isProtected}, {4, hitsHarder},
                                                        {5, hitsWeaker}, {6, loses},       {7, hasMore},
                                                        {8, hitsBack},   {9, takesLess},   {10, losesLater}};
    constexpr int good = 1;
    const Buffconfig* buff = BuffconfigManager::Instance().GetConfig(id);
    // An unknown buff is mapped to end() as well, so the check below covers both cases.
    const auto word = buff ? textsByEffect.find(buff->effect) : textsByEffect.end();
    if (word == textsByEffect.end()) return;
    // Raise the text in every second column, so that it doesn't overlap the same text over the neighbour.
    const float higher = point_x % 2 == 0 ? 0 : 0.75f;
    showFloatingText(*node(), m_words, word->second(buff->effect_value),
                     engine::Color::rgb(buff->type == good ? 0x2c7a24 : 0x6744ab), {}, higher);
}

void piecesprite::ChangeSides() {
    PATCHABLE(piecesprite::ChangeSides);
    static const TextId yoursNow = 70018, goneOver = 70019;
    // The hero has already arrived, so GetCamp() tells the new side: true means that the hero came
    // over to the player.
    const bool joins = GetCamp();
    PvpDataProxy& fight = PvpDataProxy::inst();
    // Stores the key of the current room, not a number of heroes, when a hero leaves the player's
    // half.
    if (!joins) fight.heroesTakenIn = fight.MatchResultData.roomKey;
    MusicManager::inst().PlaySound(joins ? "joins" : "leaves");
    const HerosInfo& info = HerosInfo::inst();
    Node* effect = engine::Templates::make(joins ? info.joinsFx : info.leavesFx, node());
    effect->setLocalPosition({0, 0, -0.2f});
    effects::drawOnTop(effect);
    effect->destroyAfter(1.5);

    constexpr double hop = 0.35;
    constexpr float high = 0.9f;
    Tween::run(heronode, hop, [hero = heronode](float progress) {
        // A parabola that is 0 at both ends and `high` in the middle: at progress 0.5 the hero
        // stands at -0.62 + 0.9 * 4 * 0.25 = 0.28, and at 1 back at heroStandsAt.
        hero->setLocalPosition({0, heroStandsAt + high * 4 * progress * (1 - progress), 0});
    })->ease(engine::Ease::Linear);

    showFloatingText(*node(), m_words, joins ? yoursNow : goneOver, engine::Color::rgb(joins ? 0x2a5fae : 0xb93c2b));
}

void piecesprite::StepForward() {
    PATCHABLE(piecesprite::StepForward);
    constexpr float large = 1.35f;
    constexpr double untilItLands = 0.8;
    if (!heronode) return;
    const HerosInfo& info = HerosInfo::inst();
    Node* light = engine::Templates::make(GetCamp() ? info.strikesFx : info.rivalStrikesFx, node());
    light->setLocalPosition({0, 0, 0.1f});
    light->destroyAfter(1);
    Tween::scaleTo(heronode, {large, large, 1}, 0.15)->ease(engine::Ease::OutBack);
    // Two tweens on the same node: growing ends at 0.15 s, shrinking runs from 0.8 s to 0.95 s.
    // The delay keeps them from overlapping, and the light goes out at 1 s.
    Tween::scaleTo(heronode, {1, 1, 1}, 0.15)->delay(untilItLands);
}

// Turns the hero towards the other player's half, whichever half the hero stands on now.
void piecesprite::Face() {
    PATCHABLE(piecesprite::Face);
    const bool own = GetCamp();
    // Recorded even without a hero, because onMoveCoplete() compares it with the half after the
    // next fall.
    currCamp = own ? CampType::Camp_A : CampType::Camp_B;
    if (!HeroObj) return;
    HeroObj->node()->setLocalEuler(own ? forwardEulerAngles : backEulerAngles);
    HeroObj->node()->setLocalPosition(own ? forwardPostion : backPostion);
    HeroObj->TurnBuffsToViewer();
    HeroObj->ResetShadowPos();
}

// Takes the hero's model from the pool or creates it, and applies the settings of HerosInfo.
HeroBase* piecesprite::PlaceModel(const pieceHeroData& hero) {
    PATCHABLE(piecesprite::PlaceModel, hero);
    const Hero* assets = HerosInfo::inst().getHeroInfoByID(hero.UID);
    // A hero without assets of their own gets the model for their colour. If that is missing too,
    // the caller receives null and must cope without a model.
    if (!assets) assets = HerosInfo::inst().getHeroInfoByColorType(static_cast<int>(hero.colorType));
    if (!assets || !heronode) {
        Logger::error("there is no model for hero " + std::to_string(hero.UID));
        return nullptr;
    }
    Node* model = piecesSpawn::inst().GetHeroObject(hero.UID, FightRecType::HeroModel);
    if (!model) model = engine::Templates::make(assets->heroPrefab, heronode);
    if (auto* figure = model->findInTree<engine::Figure>(true)) figure->layer = engine::SceneLayer::Heroes;
    // A model from the pool isn't necessarily under this cell's heronode. Reset() also relies on
    // this parent when it looks for a leftover model.
    model->setParent(heronode, false);
    model->setActive(true);
    model->setLocalPosition({});
    model->setLocalScale({1, 1, 1});  // a hero who left the board while acting was enlarged
    // StepForward() scales heronode rather than the model, so an interrupted highlight has to be
    // undone here separately.
    heronode->setLocalEuler({});
    heronode->setLocalScale({1, 1, 1});
    auto* behaviour = model->findInTree<HeroBase>(true);
    if (!behaviour) behaviour = model->addBehaviour<HeroBase>();
    behaviour->heroid = hero.UID;
    // Kept in the view so that Face() can turn the hero again after each change of side. Face()
    // must therefore run after PlaceModel().
    forwardEulerAngles = assets->m_SelfRotation;
    backEulerAngles = assets->m_EmemyRotation;
    forwardPostion = assets->m_SelfPosition;
    backPostion = assets->m_EmemyPosition;
    selfAtkFxPos = assets->m_SelfAtkFxPos;
    enemyAtkFxPos = assets->m_EnemyAtkFxPos;
    return behaviour;
}

// Builds the hero from the board's data for this cell, so point_x and point_y must be valid and
// the data up to date before the call. Does nothing outside a battle or if the data has no hero
// here.
void piecesprite::CreadHero() {
    PATCHABLE(piecesprite::CreadHero);
    if (!GamePlayController::isInBattle) return;
    const std::shared_ptr<pieceData> cell = PvpDataProxy::inst().currPvpData.board[point_x][point_y];
    const std::shared_ptr<pieceHeroData> hero = cell ? cell->heros : nullptr;
    if (!hero) return;
    Logger::LogFormat("创建英雄: {0} ：point_x{1} point_Y{2}", hero->UID, point_x, point_y);
    if (GuideSys::inst().isOpeningOver()) cell->colorType = hero->colorType;
    setType(hero->colorType);
    isHero = true;
    HeroObj = PlaceModel(*hero);
    if (hpPanel) hpPanel->setActive(true);
    if (HeroObj) {
        // Needs HeroObj and the rotations from PlaceModel(), and turns the model before its birth
        // starts.
        Face();
        HeroObj->onBirth();
    }
    m_heroHP = hero->hp;
    // Shows the final number first. Counting up begins below only for a hero with a source of hit
    // points who wasn't reborn; others keep this number.
    SettleHp();
    if (hero->hpSource != "0" && !hero->isReborn) StartBattleEvent(hero->hpSource, hero->hp);
    // The flag suppresses the counting once. It is cleared in the shared board data, so a later
    // call for the same hero counts again.
    hero->isReborn = false;
    SetColorPanel(hero->colorType);
}

void piecesprite::InitHeroTest(const pieceHeroData& hero) {
    PATCHABLE(piecesprite::InitHeroTest, hero);
    setType(hero.colorType);
    // Stored in HeroTest, not HeroObj, so GetContainsHeroObj() stays false. The hero comes from
    // the caller instead of the board, and Face() isn't applied.
    HeroTest = PlaceModel(hero);
    if (HeroTest) HeroTest->onBirth();
    if (hptext) hptext->setText(std::to_string(hero.hp));
    SetColorPanel(hero.colorType);
}

void piecesprite::StartBattleEvent(const std::string& hpSource, int lasthp) {
    PATCHABLE(piecesprite::StartBattleEvent, hpSource, lasthp);
    m_heroHP = lasthp;
    // Ends a count that is still running before a new one starts, so two routines don't write the
    // same number. Outside a battle, the final number simply stays.
    SettleHp();
    m_hpStr = hpSource;
    if (talentMeshPro) talentMeshPro->node()->setActive(false);
    if (BattleMainSys::inst().m_IsInbattle) m_CreateHeroHP = startRoutine(SetCreateHeroHp());
}

void piecesprite::SetColorPanel(PieceType type) {
    PATCHABLE(piecesprite::SetColorPanel, type);
    auto* plate = hpPanel ? hpPanel->getBehaviour<engine::Sprite>() : nullptr;
    // The pictures are counted from 0 and the colours from 1: a type with the value 3 uses picture
    // 2.
    if (plate) plate->picture = BattleMapsInfo::inst().getHeroInfoByColor(static_cast<int>(type) - 1);
}

bool piecesprite::GetContainsHeroObj() const {
    PATCHABLE(piecesprite::GetContainsHeroObj);
    return static_cast<bool>(HeroObj);
}

Node* piecesprite::DestoryHeroibj() {
    PATCHABLE(piecesprite::DestoryHeroibj);
    if (!HeroObj) return nullptr;
    if (HeroObj->m_Shadow) HeroObj->m_Shadow->setActive(false);
    return HeroObj->node();
}

// A hero goes back to the pool at once, without effect or shrinking, so `duration` and `playfx`
// matter only for pieces. With `del` = false, the view stays on its cell and can take a hero.
void piecesprite::pieceHide(float duration, bool del, bool playfx, bool rightNow) {
    PATCHABLE(piecesprite::pieceHide, duration, del, playfx, rightNow);
    DefaultPieceBuff();
    // Leaves the kind of a skill piece unchanged, so PlayHideFx() can still choose the matching
    // effect afterwards.
    CancelLine();
    if (hpPanel) hpPanel->setActive(false);
    if (HeroObj) {
        isHero = false;
        m_poisonous = 0;  // the next hero on this cell doesn't have the buff
        HeroObj->RemoveHeroAllBUff();
        piecesSpawn::inst().RecHeroObjects(HeroObj->heroid, HeroObj->node(), FightRecType::HeroModel, 0);
        // The pool owns the model from here on. If HeroObj were kept, Reset() would destroy the
        // shadow of a pooled model.
        HeroObj = nullptr;
        if (del) OnRemove();
        return;
    }
    // Makes Selected() ignore the cell, whose picture would otherwise grow back. Reset() clears
    // the flag.
    m_gone = true;
    if (playfx) PlayHideFx();
    Tween::killAll(iconTransform);  // the picture may still be growing to its normal size
    Tween* shrink = Tween::scaleTo(iconTransform, {}, duration);
    // A piece's view is removed when the shrinking ends, whereas the hero's branch above calls
    // OnRemove() immediately.
    if (del) shrink->onComplete({this, &piecesprite::OnRemove});
}

void piecesprite::PlayHideFx() {
    PATCHABLE(piecesprite::PlayHideFx);
    piecesSpawn& scene = piecesSpawn::inst();
    const bool skilled = looksSkilled();
    const PiecesInfo& pieces = PiecesInfo::inst();
    // Attached to the view's parent, so that the effect isn't tied to a view that may be pooled
    // before the effect ends.
    Node* effect = effects::spawn(skilled ? pieces.skillhidePiece : pieces.hidePiece, node()->parent());
    effect->setPosition(iconTransform->position());
    // Uses the same `skilled` as the choice of template above. The two must agree, or the effect
    // would end up in the wrong pool.
    skilled ? scene.CollectHideSkillFx(effect) : scene.CollectHideFx(effect);
}

void piecesprite::OnRemove() {
    PATCHABLE(piecesprite::OnRemove);
    GameBoardService& board = GameBoardService::inst();
    // The cell may have another view by now, for example when this one finishes shrinking late.
    // Removepiece() goes by position and would then hit the wrong view, so this one goes straight
    // to the pool.
    if (board.GetPiecespriteByPos(point_x, point_y) == this)
        board.Removepiece(point_x, point_y);
    else
        piecesSpawn::inst().addtopool(this);
}

void piecesprite::DefaultPieceBuff() {
    PATCHABLE(piecesprite::DefaultPieceBuff);
    for (const auto& [id, mark] : m_PieceBuffDic)
        if (mark) mark->destroy();
    // Destroying the marks doesn't empty the map. Stale ids would otherwise pass on to the view's
    // next piece.
    m_PieceBuffDic.clear();
}
