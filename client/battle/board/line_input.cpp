// The finger on the board: a line through pieces of one colour, in the own half, from neighbour to neighbour.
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
// The skill that a line through this piece sets free; 0 for none.
static int skillOf(const piecesprite* view) {
    if (!hasSkill(view) || isWild(view)) return 0;
    const Piece* piece = PiecesInfo::inst().GetPiecInfoBySkill(static_cast<int>(view->color()));
    return piece ? piece->buffSkillID : 0;
}

// Who a hero is and what he can do, and what a wild piece is good for.
static std::string wordsOn(const piecesprite& view) {
    static const TextId fitsAll = 70023;
    const pieceHeroData* hero = PvpDataProxy::inst().getPieceHeroDataBypos(view.point_x, view.point_y);
    if (!hero) return isWild(&view) ? fitsAll : std::string();
    const Heroconfig* row = HeroconfigManager::Instance().GetConfig(hero->UID);
    const SkillConfig* skill = row ? SkillInfoConfigManager::Instance().GetConfig(row->skill) : nullptr;
    return skill ? UIHepler::GetString(row->name) + "\n" + UIHepler::GetString(skill->describle) : "";
}

static const char* nameOf(PieceType colour) {
    constexpr const char* names[] = {"pieceCommon", "pieceGreen", "pieceRed", "pieceBlue", "pieceYellow", "pieceEmpty"};
    return names[static_cast<size_t>(colour)];
}

// The tone rises with the line.
static void playPick(size_t length) {
    const std::string number = std::to_string(std::min<size_t>(length, 25));
    MusicManager::inst().PlaySound(length < 10 ? "pick_0" + number : "pick_" + number);
}

template <class Do>
static void eachOwnPiece(Do act) {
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

bool GamePlayController::mayDraw() const {
    return canInput || (m_isTurnShown && !firstcanInput && PvpDataProxy::inst().isSelfCamp());
}

void GamePlayController::onPieceMouseDown(piecesprite* view) {
    PvpDataProxy& fight = PvpDataProxy::inst();
    if (hasSkill(view))
        BattleMainSys::inst().OpenSkillInfoView(static_cast<int>(view->color()), view);
    else
        BattleMainSys::inst().HideSkillInfoView();
    if (fight.m_IsShowGiveUp || fight.m_CurChooseHeroData.isChoosing > 0) return;
    if (isPressInGuide && !contains(tempList, view)) return TellToFollowTheHand();
    m_tapped = view;
    if (!fight.isSelfCamp() && GuideSys::inst().hasRivals())
        FloatTipsController::inst().ShowTips(UIHepler::GetString(notYourTurn));
    else if (GuideSys::inst().isOpeningFight() && !GuideMoveTrue(view))
        return TellToFollowTheHand();
    if (!mayDraw()) return;
    // Who draws anew before the server took the first line has thought better of it.
    const bool isOwnHalf = GameBoardService::inst().checkpieceCamp(view) == CampType::Camp_A;
    if (m_isLineReady && isOwnHalf) LetGo();
    Logger::LogFormat("选中棋子类型： type = {0}", nameOf(view->type()));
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
    // The guide's own hand waits for a second try.
    if (!isPressInGuide) GuideMouseControl::inst().SetMouseEnable(false);
    Extend(view);
}

PieceType colourOf(const std::vector<Ref<piecesprite>>& line) {
    const auto coloured = std::ranges::find_if(line, [](const Ref<piecesprite>& one) { return one && !isWild(one); });
    return coloured == line.end() ? PieceType::pieceCommon : (*coloured)->type();
}

void GamePlayController::ShowWay(const std::vector<Ref<piecesprite>>& line) {
    if (!m_way && !line.empty()) m_way = LineRibbon::create();
    if (!m_way) return;
    if (line.empty()) return m_way->hide();
    std::vector<engine::Vec3> middles;
    for (const Ref<piecesprite>& one : line)
        if (one) middles.push_back(one->node()->localPosition());
    const PieceType colour = colourOf(line);
    m_way->lead(std::move(middles), colour);
    m_way->markEnd(line.size() >= shortestLine && colour != PieceType::pieceCommon);
}

void GamePlayController::Extend(piecesprite* view) {
    view->Selected(true);
    OperatingpiecesLine.emplace_back(view);
    view->SetLine();
    playPick(OperatingpiecesLine.size());
    CheckPiecesPower(view);
    ShowWay(OperatingpiecesLine);
}

// Back to a piece that the line has passed already.
void GamePlayController::CutBack(piecesprite* view) {
    while (!OperatingpiecesLine.empty() && OperatingpiecesLine.back().get() != view) {
        const Ref<piecesprite> last = OperatingpiecesLine.back();
        OperatingpiecesLine.pop_back();
        if (!last) continue;
        last->Selected(false);
        last->CancelLine();
        if (const int skill = skillOf(last); skill > 0 && ui) ui->RemoveItemMoveSkill(skill);
        playPick(OperatingpiecesLine.size());
    }
    CheckPiecesPower(view);
    ShowWay(OperatingpiecesLine);
}

void GamePlayController::onPieceMouseEnter(piecesprite* view) {
    if (view != m_tapped.get()) m_tapped = nullptr;  // a finger that moves on asks nothing
    if (!mayDraw() || !startLine || m_isLineReady) return;
    const bool fits =
        view->type() == currSelectPieceType || isWild(view) || currSelectPieceType == PieceType::pieceCommon;
    if (fits) {
        const bool known = contains(OperatingpiecesLine, view);
        const bool joins = !known && checkBorder(view) && view->GetCamp();
        // After wild pieces alone, the first coloured one that the finger meets says what the line is made of.
        if (currSelectPieceType == PieceType::pieceCommon && !isWild(view)) {
            currSelectPieceType = view->type();
            tempList.clear();
            CheckPieceGrey(view);
            onFirstPiece();
        }
        if (known)
            CutBack(view);
        else if (joins)
            Extend(view);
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

// All pieces that a line from here can reach.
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
    eachOwnPiece([this](piecesprite* view) {
        if (contains(tempList, view)) return;
        view->setGray(true);
        view->Selected(false);
    });
}

// What the line would bring: the hero's strength, and the skills on it.
void GamePlayController::CheckPiecesPower(piecesprite* view) {
    if (!ui || !view) return;
    const PvpDataProxy& fight = PvpDataProxy::inst();
    const int length = static_cast<int>(OperatingpiecesLine.size());
    int shown = 0;
    const PieceType colour = colourOf(OperatingpiecesLine);  // the finger may have met another and gone back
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
        const int skill = one ? skillOf(one) : 0;
        if (skill <= 0) continue;
        // The guide speaks of the first one: nothing else covers the board then.
        if (GuideSys::inst().isAt(GuideStep::lastDealtLine) && !std::exchange(m_25GuideIndex, true)) {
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
    // A tap asks what a piece does, and the answer takes longer to read. Those that begin most lines, heroes and wild
    // pieces, answer only now.
    SkillInfoTipView* told = uiWindowManager::inst().Showing<SkillInfoTipView>();
    const Ref<piecesprite> tapped = std::exchange(m_tapped, {});
    const bool isTap = !startLine || OperatingpiecesLine.size() < 2;
    const bool isAsked =
        tapped && isTap && !isPressInGuide && GuideSys::inst().isOpeningOver() && !PvpDataProxy::inst().isOver;
    if (told && isTap)
        told->StayForAWhile();
    else if (const std::string words = isAsked ? wordsOn(*tapped) : ""; !words.empty())
        BattleMainSys::inst().OpenPieceInfoView(words, tapped.get());
    else
        BattleMainSys::inst().HideSkillInfoView();
    if (!mayDraw() || !startLine) {
        if (ui) ui->ShowPieceTip(0);
        return;
    }
    std::erase_if(OperatingpiecesLine, [](const Ref<piecesprite>& one) { return !one; });
    if (OperatingpiecesLine.size() < shortestLine || colourOf(OperatingpiecesLine) == PieceType::pieceCommon) {
        if (isPressInGuide && OperatingpiecesLine.size() == 2)
            TellToFollowTheHand();
        else if (OperatingpiecesLine.size() == 2)
            FloatTipsController::inst().ShowTips(UIHepler::GetString(tooShort));
        return LetGo();
    }
    // Who draws on behind the end of the line that he was shown has drawn that line. Another one stays, to be drawn on.
    const std::vector<Ref<piecesprite>> drawn = OperatingpiecesLine;
    while (RefusedByGuide() && OperatingpiecesLine.size() > shortestLine) OperatingpiecesLine.pop_back();
    if (RefusedByGuide()) {
        OperatingpiecesLine = drawn;
        ShowWay({});
        if (ui) ui->ShowPieceTip(0);
        TellToFollowTheHand();
        return onPieceResetSize();
    }
    m_isLineReady = !canInput;
    if (m_isLineReady) return;
    SendLine();
    startLine = false;
}

// Too short: nothing happens, and the player may try again.
void GamePlayController::LetGo() {
    onPieceResetSize();
    ShowWay({});
    startLine = m_isLineReady = false;
    MusicManager::inst().PlaySound("RELEASE WITHOUT MATCH");
    if (!ui) return;
    ui->ShowPieceTip(0);
    ui->HideMoveSkillPieces();
    ui->RemoveAllItemSkill();
}

void GamePlayController::TimeIsUp() {
    if (!canInput) return;
    m_tapped = nullptr;
    // A good line that the finger still holds counts.
    if (startLine) onPieceMouseUp();
    if (!canInput) return;
    if (startLine) LetGo();
    MusicManager::inst().PlaySound("time_is_up");
    canInput = false;
    PvpDataProxy::inst().timeIsUp = true;
}

bool GamePlayController::RefusedByGuide() {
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
    firstcanInput = true;  // a guided turn takes a line before the server opens it, and no second one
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
    if (!isPressInGuide) return eachOwnPiece(clear);
    for (size_t i = OperatingpiecesLine.size(); i-- > 1;)
        if (OperatingpiecesLine[i]) clear(OperatingpiecesLine[i]);
}
