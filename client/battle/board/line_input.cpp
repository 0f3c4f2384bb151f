// Touch input on the board: the player draws a line through neighbouring pieces of one colour in their own half.
#include <algorithm>
#include <cstdlib>
#include <utility>

#include "client/battle/board/battle_assets.h"
#include "client/battle/board/game_board_service.h"
#include "client/battle/board/game_play_controller.h"
#include "client/battle/board/line_ribbon.h"
#include "client/battle/board/pieces_spawn.h"
#include "client/battle/board/piecesprite.h"
#include "client/battle/board/play_logic.h"
#include "client/config/guide_config.h"
#include "client/config/hero_config.h"
#include "client/config/skill_config.h"
#include "client/config/text_id.h"
#include "client/core/game_config.h"
#include "client/core/logger.h"
#include "client/core/music_manager.h"
#include "client/fight/pvp_data_proxy.h"
#include "client/fight_ui/playui.h"
#include "client/fight_ui/skill_info_tip_view.h"
#include "client/guide/guide_mouse_control.h"
#include "client/guide/guide_step.h"
#include "client/guide/guide_sys.h"
#include "client/lobby/battle_main_sys.h"
#include "client/player/game_data_porx.h"
#include "client/ui/float_tips_controller.h"
#include "client/ui/ui_hepler.h"
#include "client/ui/ui_window_manager.h"
#include "engine/scene/node.h"
#include "engine/scene/sprite.h"

using engine::Ref;

static constexpr int ownHalfOnly = 70009, notYourTurn = 70010, tooShort = 70022;
static constexpr int rowsOfHalf = GameBoardService::vertical_count / 2;
static constexpr size_t shortestLine = 3;

static bool isWild(const piecesprite* view) {
    return view->type() == PieceType::pieceCommon;
}
static bool hasSkill(const piecesprite* view) {
    return isSkill(view->color());
}
// Returns the skill that a line through this piece activates, or 0.
static int skillOnLine(const piecesprite* view) {
    if (!hasSkill(view) || isWild(view)) return 0;
    const Piece* piece = PiecesInfo::inst().GetPiecInfoBySkill(static_cast<int>(view->color()));
    return piece ? piece->buffSkillID : 0;
}

// Returns the text for a tap on a piece: a hero's name and skill, or the use of a wild piece. Empty for other pieces.
static std::string describePiece(const piecesprite& view) {
    static const TextId fitsAll = 70023;
    const pieceHeroData* hero = PvpDataProxy::inst().getPieceHeroDataBypos(view.point_x, view.point_y);
    if (!hero) return isWild(&view) ? fitsAll : std::string();
    const Heroconfig* row = HeroconfigManager::Instance().GetConfig(hero->UID);
    const SkillConfig* skill = row ? SkillInfoConfigManager::Instance().GetConfig(row->skill) : nullptr;
    return skill ? UIHepler::GetString(row->name) + "\n" + UIHepler::GetString(skill->describle) : "";
}

static const char* colourName(PieceType colour) {
    constexpr const char* names[] = {"pieceCommon", "pieceGreen", "pieceRed", "pieceBlue", "pieceYellow", "pieceEmpty"};
    return names[static_cast<size_t>(colour)];
}

// Plays a tone that rises with the line's length.
static void playPickSound(size_t length) {
    const std::string number = std::to_string(std::min<size_t>(length, 25));
    MusicManager::inst().PlaySound(length < 10 ? "pick_0" + number : "pick_" + number);
}

template <class Do>
static void forEachOwnPiece(Do act) {
    for (int y = 0; y < rowsOfHalf; ++y)
        for (int x = 0; x < GameBoardService::horizontal_count; ++x)
            if (piecesprite* view = GameBoardService::inst().GetPiecespriteByPos(x, y)) act(view);
}

static bool contains(const std::vector<Ref<piecesprite>>& list, const piecesprite* view) {
    return std::ranges::any_of(list, [=](const Ref<piecesprite>& one) { return one.get() == view; });
}

bool GamePlayController::IsOnLine(const piecesprite* view) const {
    return startLine && contains(OperatingpiecesLine, view);
}

bool GamePlayController::canDraw() const {
    return canInput || (m_isTurnShown && !firstcanInput && PvpDataProxy::inst().isSelfCamp());
}

void GamePlayController::onPieceMouseDown(piecesprite* view) {
    PvpDataProxy& fight = PvpDataProxy::inst();
    if (hasSkill(view))
        BattleMainSys::inst().OpenSkillInfoView(static_cast<int>(view->color()), view);
    else
        BattleMainSys::inst().HideSkillInfoView();
    if (fight.m_IsShowGiveUp || fight.m_CurChooseHeroData.isChoosing > 0) return;
    if (isPressInGuide && !contains(tempList, view)) return ShowFollowHandTip();
    m_tapped = view;
    if (!fight.isSelfCamp() && GuideSys::inst().hasRivals())
        FloatTipsController::inst().ShowTips(UIHepler::GetString(notYourTurn));
    else if (GuideSys::inst().isOpeningFight() && !GuideMoveTrue(view))
        return ShowFollowHandTip();
    if (!canDraw()) return;
    // The player changed their mind: drop the line that still waits for the server.
    const bool isOwnHalf = GameBoardService::inst().checkpieceCamp(view) == CampType::Camp_A;
    if (m_isLineReady && isOwnHalf) CancelDrawing();
    Logger::LogFormat("选中棋子类型： type = {0}", colourName(view->type()));
    if (startLine) return;
    OperatingpiecesLine.clear();
    if (!fight.isSelfCamp()) return;
    if (!isOwnHalf) return SetShowOffPress(true, view->node());

    startLine = true;
    currSelectPieceType = view->type();
    tempList.clear();
    CheckPieceGrey(view);
    onFirstPiece();
    m_IsShowTipMove = false;
    // Hide the hand, but not while the tutorial shows a line: the player may need to see it again.
    if (!isPressInGuide) GuideMouseControl::inst().SetMouseEnable(false);
    ExtendLine(view);
}

PieceType colourOf(const std::vector<Ref<piecesprite>>& line) {
    const auto coloured = std::ranges::find_if(line, [](const Ref<piecesprite>& one) { return one && !isWild(one); });
    return coloured == line.end() ? PieceType::pieceCommon : (*coloured)->type();
}

void GamePlayController::ShowWay(const std::vector<Ref<piecesprite>>& line) {
    if (!m_ribbon && !line.empty()) m_ribbon = LineRibbon::create();
    if (!m_ribbon) return;
    if (line.empty()) return m_ribbon->hide();
    std::vector<engine::Vec3> middles;
    for (const Ref<piecesprite>& one : line)
        if (one) middles.push_back(one->node()->localPosition());
    const PieceType colour = colourOf(line);
    m_ribbon->setPath(std::move(middles), colour);
    m_ribbon->markEnd(line.size() >= shortestLine && colour != PieceType::pieceCommon);
}

void GamePlayController::ExtendLine(piecesprite* view) {
    view->Selected(true);
    OperatingpiecesLine.emplace_back(view);
    view->SetLine();
    playPickSound(OperatingpiecesLine.size());
    CheckPiecesPower(view);
    ShowWay(OperatingpiecesLine);
}

// Shortens the line so that it ends at a piece that it already contains.
void GamePlayController::ShortenLineTo(piecesprite* view) {
    while (!OperatingpiecesLine.empty() && OperatingpiecesLine.back().get() != view) {
        const Ref<piecesprite> last = OperatingpiecesLine.back();
        OperatingpiecesLine.pop_back();
        if (!last) continue;
        last->Selected(false);
        last->CancelLine();
        if (const int skill = skillOnLine(last); skill > 0 && ui) ui->RemoveItemMoveSkill(skill);
        playPickSound(OperatingpiecesLine.size());
    }
    CheckPiecesPower(view);
    ShowWay(OperatingpiecesLine);
}

void GamePlayController::onPieceMouseEnter(piecesprite* view) {
    if (view != m_tapped.get()) m_tapped = nullptr;  // a finger that moves on isn't a tap
    if (!canDraw() || !startLine || m_isLineReady) return;
    const bool fits =
        view->type() == currSelectPieceType || isWild(view) || currSelectPieceType == PieceType::pieceCommon;
    if (fits) {
        const bool isOnLine = contains(OperatingpiecesLine, view);
        const bool joins = !isOnLine && checkBorder(view) && view->GetCamp();
        // A line that began with wild pieces gets the colour of the first coloured piece.
        if (currSelectPieceType == PieceType::pieceCommon && !isWild(view)) {
            currSelectPieceType = view->type();
            tempList.clear();
            CheckPieceGrey(view);
            onFirstPiece();
        }
        if (isOnLine)
            ShortenLineTo(view);
        else if (joins)
            ExtendLine(view);
    }
    if (OperatingpiecesLine.size() < 2) return;
    BattleMainSys::inst().HideSkillInfoView();
}

bool GamePlayController::checkBorder(piecesprite* view) {
    if (OperatingpiecesLine.empty() || !OperatingpiecesLine.back()) return false;
    const piecesprite& last = *OperatingpiecesLine.back();
    const int dx = std::abs(last.point_x - view->point_x), dy = std::abs(last.point_y - view->point_y);
    return std::max(dx, dy) == 1;
}

// Collects all pieces that a line from this one can reach.
void GamePlayController::CheckPieceGrey(piecesprite* view) {
    tempList.emplace_back(view);
    for (int x = view->point_x - 1; x <= view->point_x + 1; ++x) {
        for (int y = view->point_y - 1; y <= view->point_y + 1; ++y) {
            piecesprite* next = y < rowsOfHalf ? GameBoardService::inst().GetPiecespriteByPos(x, y) : nullptr;
            if (!next || contains(tempList, next)) continue;
            if (next->type() == currSelectPieceType || isWild(next)) CheckPieceGrey(next);
        }
    }
}

void GamePlayController::onFirstPiece() {
    if (currSelectPieceType == PieceType::pieceCommon) return;
    forEachOwnPiece([this](piecesprite* view) {
        if (contains(tempList, view)) return;
        view->setGray(true);
        view->Selected(false);
    });
}

// Shows what the line would bring: the hero's hit points and the skills of its pieces.
void GamePlayController::CheckPiecesPower(piecesprite* view) {
    if (!ui || !view) return;
    const PvpDataProxy& fight = PvpDataProxy::inst();
    const int length = static_cast<int>(OperatingpiecesLine.size());
    int shown = 0;
    const PieceType colour = colourOf(OperatingpiecesLine);  // may differ from currSelectPieceType after going back
    if (OperatingpiecesLine.size() >= shortestLine && colour != PieceType::pieceCommon) {
        const OneHero* hero = fight.GetSelfBattleHeroByColor(static_cast<int>(colour));
        shown = hero && GuideSys::inst().showsPower() ? hero->combat * length : length;
        for (const Ref<piecesprite>& one : OperatingpiecesLine)
            if (const pieceHeroData* standing = one ? fight.getPieceHeroDataBypos(one->point_x, one->point_y) : nullptr)
                shown += standing->hp;
    }
    ui->ShowPieceTip(shown);
    ui->PlacePieceTip(*view, currSelectPieceType);
    for (const Ref<piecesprite>& one : OperatingpiecesLine) {
        const int skill = one ? skillOnLine(one) : 0;
        if (skill <= 0) continue;
        // Show nothing else while the tutorial explains the first skill piece.
        if (GuideSys::inst().isAt(GuideStep::lastSuggestedLine) && !std::exchange(m_25GuideIndex, true)) {
            BattleMainSys::inst().HideSkillInfoView();
            return ui->ShowPieceTip(0);
        }
        ui->ShowMoveSkillPieces(skill);
    }
}

void GamePlayController::SetShowOffPress(bool isShow, engine::Node* at) {
    if (!offPressSpr) return;
    offPressSpr->node()->setActive(isShow);
    if (!isShow || !at) return;
    MusicManager::inst().PlaySound("stoppress");
    FloatTipsController::inst().ShowTips(UIHepler::GetString(ownHalfOnly));
    offPressSpr->node()->setPosition(at->position() + engine::Vec3{1, 1, -0.1f});
}

void GamePlayController::onPieceMouseUp() {
    SetShowOffPress(false, nullptr);
    // A tap shows what a piece does. Skill pieces have shown it since the finger went down; their text now stays for a
    // while. Heroes and wild pieces show it only now, because most lines begin with them.
    SkillInfoTipView* skillInfo = uiWindowManager::inst().Showing<SkillInfoTipView>();
    const Ref<piecesprite> tapped = std::exchange(m_tapped, {});
    const bool isTap = !startLine || OperatingpiecesLine.size() < 2;
    const bool isAsked =
        tapped && isTap && !isPressInGuide && GuideSys::inst().isOpeningOver() && !PvpDataProxy::inst().isOver;
    if (skillInfo && isTap)
        skillInfo->StayForAWhile();
    else if (const std::string words = isAsked ? describePiece(*tapped) : ""; !words.empty())
        BattleMainSys::inst().OpenPieceInfoView(words, tapped.get());
    else
        BattleMainSys::inst().HideSkillInfoView();
    if (!canDraw() || !startLine) {
        if (ui) ui->ShowPieceTip(0);
        return;
    }
    std::erase_if(OperatingpiecesLine, [](const Ref<piecesprite>& one) { return !one; });
    if (OperatingpiecesLine.size() < shortestLine || colourOf(OperatingpiecesLine) == PieceType::pieceCommon) {
        if (isPressInGuide && OperatingpiecesLine.size() == 2)
            ShowFollowHandTip();
        else if (OperatingpiecesLine.size() == 2)
            FloatTipsController::inst().ShowTips(UIHepler::GetString(tooShort));
        return CancelDrawing();
    }
    // The tutorial also accepts its line if the player drew on beyond its end: cut off the rest. A line that is refused
    // stays, so that the player can continue it.
    const std::vector<Ref<piecesprite>> drawn = OperatingpiecesLine;
    while (IsRefusedByGuide() && OperatingpiecesLine.size() > shortestLine) OperatingpiecesLine.pop_back();
    if (IsRefusedByGuide()) {
        OperatingpiecesLine = drawn;
        ShowWay({});
        if (ui) ui->ShowPieceTip(0);
        ShowFollowHandTip();
        return onPieceResetSize();
    }
    m_isLineReady = !canInput;
    if (m_isLineReady) return;
    SendLine();
    startLine = false;
}

// Cancels the line that is being drawn. The player may draw again.
void GamePlayController::CancelDrawing() {
    onPieceResetSize();
    ShowWay({});
    startLine = m_isLineReady = false;
    MusicManager::inst().PlaySound("RELEASE WITHOUT MATCH");
    if (!ui) return;
    ui->ShowPieceTip(0);
    ui->HideMoveSkillPieces();
    ui->RemoveAllItemSkill();
}

void GamePlayController::ReopenInput() {
    canInput = true;
    piecesSpawn::inst().ShowEnemyMask(true);
    if (!ui) return;
    ui->HideMoveSkillPieces();
    ui->RemoveAllItemSkill();
}

void GamePlayController::TimeIsUp() {
    if (!canInput) return;
    m_tapped = nullptr;
    // A line that the player is still drawing counts if it is long enough.
    if (startLine) onPieceMouseUp();
    if (!canInput) return;
    if (startLine) CancelDrawing();
    MusicManager::inst().PlaySound("time_is_up");
    canInput = false;
    PvpDataProxy::inst().timeIsUp = true;
}

bool GamePlayController::IsRefusedByGuide() {
    const int step = GuideSys::inst().m_CurGuideIndex;
    const bool guided = !GuideSys::inst().isPast(GuideStep::lastGuidedLine) && GameConfig::m_IsGuide &&
                        !PvpDataProxy::inst().m_IsPvpGuide && gameDataPorx::inst()._data.rank <= 2;
    const GuideConfig* row = guided ? GuideconfigManager::Instance().GetConfigByGroup(1, step - 1) : nullptr;
    if (!row) return false;
    const int length = static_cast<int>(OperatingpiecesLine.size());
    return (row->pressNum > 0 && length < row->pressNum) ||
           !GuideMoveFirstTrue(OperatingpiecesLine.front(), OperatingpiecesLine.back());
}

void GamePlayController::SendLine() {
    uiWindowManager::inst().HideWindow("GuideView");
    piecesSpawn::inst().ShowEnemyMask(false);
    isPressInGuide = false;
    onPieceResetSize();
    PvpDataProxy& fight = PvpDataProxy::inst();
    if (GuideSys::inst().isOpeningOver() && isInBattle) {
        fight.FightMovePieceRqst(OperatingpiecesLine);
    } else {
        LocalplayLogic::inst().OnOperating(fight.currPvpData.inCamp, OperatingpiecesLine);
        MusicManager::inst().PlaySound("MATCH");
    }
    canInput = m_IsShowTipMove = false;
    firstcanInput = true;  // no second line, also if the tutorial took this one early
    GuideMouseControl::inst().SetMouseEnable(false);
    if (!ui) return;
    ui->ShowPieceTip(0);
    ui->MoveSkillPieces();
}

void GamePlayController::onPieceResetSize() {
    const auto clear = [](piecesprite* view) {
        view->setGray(false);
        view->Selected(false);
        view->CancelLine();
    };
    if (!isPressInGuide) return forEachOwnPiece(clear);
    for (size_t i = OperatingpiecesLine.size(); i-- > 1;)
        if (OperatingpiecesLine[i]) clear(OperatingpiecesLine[i]);
}
