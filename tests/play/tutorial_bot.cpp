/*
 * Repeats one small action after another until the goal is reached: it reads a hint, copies a line
 * from the board or taps a widget from a table, in that order. The bot decides only by what the
 * screen shows, so it gets stuck where the game gives no sign. The game moves on only while it is
 * run or waited for, so the screen may be another one after such a call, and the bot looks again
 * before it acts.
 */
#include "tests/play/tutorial_bot.h"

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

// Returns the hand that demonstrates a line on the board, or null while it is hidden.
static const engine::Sprite* boardHand() {
    if (!engine::Camera::main()) return nullptr;  // the board isn't on the screen
    for (const engine::Node* one : GameBoardService::inst().node()->children())
        if (one->name() == "hand" && one->isActiveInScene()) return one->getBehaviour<engine::Sprite>();
    return nullptr;
}

bool TutorialBot::playUntil(const std::function<bool()>& goal) {
    constexpr double longestWait = 60;  // seconds: a hint may come only after the rival's turn
    while (!goal()) {
        // The goal is asked before each attempt, so the bot does nothing more once it is reached.
        // An action that succeeds starts a new wait of full length.
        const bool hasActed = m_game.waitFor([&] { return goal() || actOnce(); }, longestWait);
        if (hasActed) continue;
        stuckReason = "nothing shows how to go on: " + m_game.saveScreenshot("stuck");
        return false;
    }
    return true;
}

// If `shown` is on the screen, the bot taps `taps`. The first entry that can be tapped wins.
static constexpr struct {
    // The two differ in one row: the login's tips are only a sign, and the button to tap is
    // another one.
    const char *shown, *taps;
} tapsByWidget[] = {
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

std::string TutorialBot::nextTap() const {
    // A widget that is visible but can't be tapped is passed over, so a later row gets its turn.
    for (const auto& [shown, taps] : tapsByWidget)
        if (m_game.shows(shown) && engine::ui::Root::inst().canTap(m_game.find(taps))) return taps;
    return "";
}

bool TutorialBot::actOnce() {
    if (readHintInRivalsTurn() || drawShownLine()) return true;
    const std::string path = nextTap();
    if (path.empty()) return false;
    m_game.run(1.5);
    // The screen has changed during the pause, so the tap is dropped. This still counts as
    // progress, and the next round chooses anew.
    if (nextTap() != path) return true;
    if (onStep) onStep(path);
    // onStep() may run the game or even press keys, so the choice is checked once more.
    if (nextTap() != path) return true;
    ++taps;
    return m_game.tap(path);
}

bool TutorialBot::readHintInRivalsTurn() {
    const playui* screen = GamePlayController::inst().ui;
    // Reading doesn't help the game along, so it is done only for a listener.
    if (!onStep || !GamePlayController::isInBattle || PvpDataProxy::inst().isSelfCamp() || !screen) return false;
    const engine::ui::Widget& hint = *screen->mView->m_guidetip;
    // The last text is remembered, or the same hint would be read again in each round.
    if (!hint.onScreen() || hint.text() == m_lastHint) return false;
    m_lastHint = hint.text();
    constexpr double readingTime = 4;
    m_game.run(readingTime);
    onStep("the rival's turn");
    return true;
}

// Records the way of the hand's fingertip and then draws the same line.
bool TutorialBot::drawShownLine() {
    const engine::Sprite* hand = boardHand();
    if (!hand || !GamePlayController::inst().canInput) return false;
    constexpr Vec3 tip{-0.19f, 0.68f, 0};  // offset of the fingertip from the middle of the hand
    std::vector<Vec2> points;
    // The hand shows with its picture whether it presses. It is looked up on each call, because it
    // can vanish between two frames.
    const auto presses = [down = engine::Pictures::find("board", "hand_down")] {
        return boardHand() && boardHand()->picture == down;
    };
    if (!m_game.waitFor(presses, 5)) return false;
    if (onStep) {
        constexpr double readingTime = 5;
        m_game.run(readingTime);
        m_game.waitFor(presses, 5);
        m_game.run(1);
        onStep("line");
    }
    // The hand may be in the middle of its way. Waiting until it lifts and presses again makes the
    // record begin at the start of the line.
    if (!m_game.waitFor([&] { return !presses(); }, 10) || !m_game.waitFor(presses, 5)) return false;
    // The condition also collects: each call adds one point until the hand lifts. The result is
    // ignored, as the points tell whether it worked.
    m_game.waitFor(
        [&] {
            if (!presses()) return true;
            const Vec3 at = engine::Camera::main()->worldToScreen(boardHand()->node()->position() + tip);
            // The camera counts from the bottom and the pointer from the top: on a screen 1920
            // high, 500 becomes 1420.
            points.push_back({at.x, static_cast<float>(engine::Device::screenHeight()) - at.y});
            return false;
        },
        20);
    if (points.empty()) return false;
    using engine::PointerEvent;
    engine::Device::sendPointer({PointerEvent::Down, points.front()});
    for (const Vec2 at : points) {
        engine::Device::sendPointer({PointerEvent::Move, at});
        // Lets the game handle each move before the next one is sent.
        m_game.run(0.02);
    }
    engine::Device::sendPointer({PointerEvent::Up, points.back()});
    m_game.run(0.2);
    // If the board still waits for input, it hasn't accepted the line. It isn't counted, and the
    // bot may try again.
    if (GamePlayController::inst().canInput) return false;
    ++lines;
    return true;
}
