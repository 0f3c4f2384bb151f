#include "tests/play/newcomer.h"

#include "client/battle/board/game_board_service.h"
#include "client/battle/board/game_play_controller.h"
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
    for (const engine::Node* one : GameBoardService::inst().node()->children())
        if (one->name() == "hand" && one->activeInScene()) return one->get<engine::Sprite>();
    return nullptr;
}

bool Newcomer::playUntil(const std::function<bool()>& goal) {
    constexpr double patience = 25;
    while (!goal()) {
        const bool toldSomething = m_game.waitFor([&] { return goal() || act(); }, patience);
        if (toldSomething) continue;
        stuck = "nothing shows how to go on";
        return false;
    }
    return true;
}

// What he sees first, from the top of the screen's layers down: a window that waits for a tap, the guide's light, and
// the one button that is larger than the others.
std::string Newcomer::whatCatchesHisEye() const {
    static const char* const places[] = {
        "OpenBoxView/okBtn",    "OpenBoxView/mask",           "HeroLevelUpView",         "GuideView/window",
        "GameOverView/sureBtn", "HeroUpTipsView/ToBattleBtn", "BattleMainView/battleBtn"};
    for (const char* place : places)
        if (m_game.shows(place) && engine::ui::Root::inst().reaches(m_game.find(place))) return place;
    return "";
}

bool Newcomer::act() {
    if (drawWhatTheHandDraws()) return true;
    const std::string place = whatCatchesHisEye();
    if (place.empty()) return false;
    m_game.run(1.5);
    if (whatCatchesHisEye() != place) return true;
    if (onStep) onStep(place == "GuideView/window" ? "guide" : place.substr(0, place.find('/')));
    ++taps;
    return m_game.tap(place);
}

// His finger goes where the tip of the hand went.
bool Newcomer::drawWhatTheHandDraws() {
    const engine::Sprite* hand = boardHand();
    if (!hand || !GamePlayController::inst().canInput) return false;
    constexpr Vec3 tip{-0.19f, 0.68f, 3};  // in its picture
    std::vector<Vec2> way;
    const auto presses = [down = engine::Pictures::find("board", "hand_down")] {
        return boardHand() && boardHand()->picture == down;
    };
    if (!m_game.waitFor(presses, 5)) return false;
    m_game.run(1);
    if (onStep) onStep("line-" + std::to_string(lines + 1));
    if (!m_game.waitFor([&] { return !presses(); }, 10) || !m_game.waitFor(presses, 5)) return false;
    m_game.waitFor(
        [&] {
            if (!presses()) return true;
            const Vec3 at = engine::Camera::main()->worldToScreen(boardHand()->node()->position() + tip);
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
    if (GamePlayController::inst().canInput) return false;
    ++lines;
    return true;
}
