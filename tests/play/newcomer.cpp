/*
 * Plays the game as a newcomer would, doing only what the screen shows him. playUntil() repeats
 * act() until its goal holds; act() first reads a tip in the rival's turn or copies the line drawn
 * by the hand, and otherwise taps the first of the sights within reach. Successful lines are
 * counted in lines, attempted taps in taps. If onStep is set, it is told of each step, and the
 * player also pauses as a reader would. When nothing offers itself for too long, stuck holds the
 * reason.
 */
#include "tests/play/newcomer.h"

#include "client/battle/board/game_board_service.h"
#include "client/battle/board/game_play_controller.h"
#include "client/fight/pvp_data_proxy.h"
#include "client/fight_ui/playui.h"
#include "engine/device/device.h"
#include "engine/render/picture.h"
#include "engine/scene/camera.h"
#include "engine/scene/node.h"
#include "engine/scene/sprite.h"
#include "engine/toolkit/root.h"

using engine::Vec2;
using engine::Vec3;

// The hand that draws on the board, while it shows.
static const engine::Sprite* boardHand() {
    if (!engine::Camera::main()) return nullptr;  // nobody sees the board
    for (const engine::Node* one : GameBoardService::inst().node()->children())
        if (one->name() == "hand" && one->activeInScene()) return one->get<engine::Sprite>();
    return nullptr;
}

bool Newcomer::playUntil(const std::function<bool()>& goal) {
    constexpr double patience = 60;  // a rival thinks, strikes, and only then comes the hint
    while (!goal()) {
        // The goal is asked before act(), so nothing more is touched once it is reached. Each
        // success starts the patience of 60 seconds anew.
        const bool toldSomething = m_game.waitFor([&] { return goal() || act(); }, patience);
        if (toldSomething) continue;
        stuck = "nothing shows how to go on: " + m_game.picture("stuck");
        return false;
    }
    return true;
}

// What catches his eye, and what he taps then: a window that waits for it, the guide's light, or the one button that is
// larger than the others. Higher things first.
static constexpr struct {
    const char *sees, *taps;
} sights[] = {
    {"NoticeView/cover", "NoticeView/cover"},
    {"LoginView/tips", "LoginView/selectBtn"},
    {"LoginView/guestBtn", "LoginView/guestBtn"},
    {"PolicyLoginView/loginBtn", "PolicyLoginView/loginBtn"},
    {"OpenBoxView/okBtn", "OpenBoxView/okBtn"},
    {"OpenBoxView/mask", "OpenBoxView/mask"},
    {"HeroLevelUpView", "HeroLevelUpView"},
    {"GuideView/window", "GuideView/window"},
    {"GameOverView/sureBtn", "GameOverView/sureBtn"},
    {"RankInfoView/closeBtn", "RankInfoView/closeBtn"},
    {"HeroUpTipsView/ToBattleBtn", "HeroUpTipsView/ToBattleBtn"},
    {"BattleMainView/battleBtn", "BattleMainView/battleBtn"},
};

std::string Newcomer::nextTap() const {
    for (const auto& [sees, taps] : sights)
        if (m_game.shows(sees) && engine::ui::Root::inst().reaches(m_game.find(taps))) return taps;
    return "";
}

bool Newcomer::act() {
    if (readWhileTheRivalThinks() || drawWhatTheHandDraws()) return true;
    const std::string place = nextTap();
    if (place.empty()) return false;
    m_game.run(1.5);
    // A window may open or move during the pause. If something else calls for a tap by now,
    // nothing is tapped, but it counts as progress and the next round looks afresh. The same holds
    // after onStep, which may let time pass.
    if (nextTap() != place) return true;
    if (onStep) onStep(place);
    if (nextTap() != place) return true;
    ++taps;
    return m_game.tap(place);
}

bool Newcomer::readWhileTheRivalThinks() {
    const playui* screen = GamePlayController::inst().ui;
    if (!onStep || !GamePlayController::isInBattle || PvpDataProxy::inst().isSelfCamp() || !screen) return false;
    const engine::ui::Widget& said = *screen->mView->m_guidetip;
    // Each tip is read once; without m_read the same text would count as progress for as long as
    // it stays.
    if (!said.onScreen() || said.text() == m_read) return false;
    m_read = said.text();
    constexpr double untilHeHasReadIt = 4;
    m_game.run(untilHeHasReadIt);
    onStep("the rival's turn");
    return true;
}

// His finger goes where the tip of the hand went.
bool Newcomer::drawWhatTheHandDraws() {
    const engine::Sprite* hand = boardHand();
    if (!hand || !GamePlayController::inst().canInput) return false;
    constexpr Vec3 tip{-0.19f, 0.68f, 0};  // in its picture
    std::vector<Vec2> way;
    // Looks for the hand anew each time, as it may vanish while the game runs. It presses while
    // its picture is "hand_down".
    const auto presses = [down = engine::Pictures::find("board", "hand_down")] {
        return boardHand() && boardHand()->picture == down;
    };
    if (!m_game.waitFor(presses, 5)) return false;
    if (onStep) {
        constexpr double untilHeHasReadIt = 5;
        m_game.run(untilHeHasReadIt);
        m_game.waitFor(presses, 5);
        m_game.run(1);
        onStep("line");
    }
    // The hand may be in the middle of its line, so wait until it lifts and presses again.
    // Recording then starts at the line's beginning.
    if (!m_game.waitFor([&] { return !presses(); }, 10) || !m_game.waitFor(presses, 5)) return false;
    m_game.waitFor(
        [&] {
            if (!presses()) return true;
            const Vec3 at = engine::Camera::main()->worldToScreen(boardHand()->node()->position() + tip);
            // Heights run in opposite directions here: on a screen 960 high, 200 becomes 760 for
            // the pointer.
            way.push_back({at.x, static_cast<float>(engine::Device::screenHeight()) - at.y});
            return false;
        },
        20);
    if (way.empty()) return false;
    using engine::PointerEvent;
    engine::Device::sendPointer({PointerEvent::Down, way.front()});
    for (const Vec2 at : way) {
        engine::Device::sendPointer({PointerEvent::Move, at});
        m_game.run(0.02);
    }
    engine::Device::sendPointer({PointerEvent::Up, way.back()});
    m_game.run(0.2);
    // The board stops taking input once it accepts a line. If it still does, the line failed and
    // isn't counted, and act() goes on to look for a tap.
    if (GamePlayController::inst().canInput) return false;
    ++lines;
    return true;
}
