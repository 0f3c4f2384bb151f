/*
 * Plays the client as a curious player would: taps what can be reached, swipes, types, fights,
 * raises heroes and follows red points, and reports a fault where the game gets stuck. Each step
 * first deals with a running fight or a lost lobby, and then lets the dice choose. The longer
 * errands, battles and red points, use goHome to get back to a lobby whose fight button can be
 * tapped. Taps are counted by the path of their place, and the counts outlast the process if
 * remember is called, so that later runs turn to what was tapped least.
 */
#include "bench/season/curious.h"

#include <algorithm>
#include <fstream>
#include <regex>

#include "client/battle/board/game_play_controller.h"
#include "client/fight/pvp_data_proxy.h"
#include "client/heroes/hero_proxy.h"
#include "client/heroes/hero_sys.h"
#include "client/lobby/main_view.h"
#include "client/player/game_data_porx.h"
#include "client/rewards/item_proxy.h"
#include "client/ui/ui_window_manager.h"
#include "engine/device/device.h"
#include "engine/toolkit/ui.h"

// Reads pairs of path and count, as remember writes them. A missing file just leaves the counts
// empty. A run depends on this file as well as on the seed.
Curious::Curious(Practice& game, unsigned seed, std::string memory)
    : m_game(game), m_fighter(game), m_dice(seed), m_memory(std::move(memory)) {
    std::ifstream file(m_memory);
    for (std::string path; file >> path;) file >> m_tapped[path];
}

void Curious::remember() const {
    std::ofstream file(m_memory);
    for (const auto& [path, times] : m_tapped) file << path << ' ' << times << '\n';
}

double Curious::between(double least, double most) {
    return std::uniform_real_distribution(least, most)(m_dice);
}

// Goes down depth first and skips a hidden widget with all it contains. Rows of a list count as
// places even without a handler, and share the name "*": a tap on one row counts for all of them.
void Curious::collect(ui::Component& parent, const std::string& path, std::vector<Place>& all) {
    const bool isList = dynamic_cast<ui::List*>(&parent);
    for (ui::Widget* child : parent.children()) {
        if (!child->shown()) continue;
        std::string here = path + "/" + (isList ? "*" : child->name);
        // The file of counts is read word by word, so a space in a path would break it apart.
        std::ranges::replace(here, ' ', '_');
        if (dynamic_cast<ui::Button*>(child) || !child->onClick.empty() || isList) all.push_back({child, here});
        if (auto* inner = dynamic_cast<ui::Component*>(child)) collect(*inner, here, all);
    }
}

std::vector<Curious::Place> Curious::places(const std::string& window) const {
    std::vector<Place> all;
    for (ui::Widget* one : ui::Root::inst().children()) {
        auto* shown = dynamic_cast<ui::Component*>(one);
        if (shown && shown->shown() && (window.empty() || shown->name == window)) collect(*shown, shown->name, all);
    }
    // Drops what is covered by something else, so that only places a finger could hit remain.
    std::erase_if(all, [](const Place& one) { return !ui::Root::inst().reaches(one.widget); });
    return all;
}

bool Curious::tapSomething(const std::string& window) {
    std::vector<Place> all = places(window);
    if (all.empty()) return false;
    // Of equal counts, min_element takes the first, so shuffling before it decides ties by chance:
    // with counts 2, 0 and 0, either of the last two can be chosen.
    std::ranges::shuffle(all, m_dice);
    // Looking up a new path enters it with 0, so remember also writes places that were seen but
    // never tapped.
    const Place chosen = *std::ranges::min_element(all, {}, [&](const Place& one) { return m_tapped[one.path]; });
    ++m_tapped[chosen.path];
    ++taps;
    ui::Root::inst().tap(chosen.widget);
    if (m_dice() % 8 == 0) ui::Root::inst().tap(chosen.widget);  // in a hurry
    m_game.run(between(0.1, 1.5));
    return true;
}

bool Curious::takeSomething() {
    // Looks at the last part of the path, which must begin with one of these words: "/getBtn"
    // fits, "/btnGet" doesn't.
    static const std::regex gives("/(lq|get|claim|free|reward|gift|open)[^/]*$", std::regex::icase);
    std::vector<Place> all = places();
    std::erase_if(all, [](const Place& one) { return !one.widget->enabled() || !std::regex_search(one.path, gives); });
    if (all.empty()) return false;
    // Chosen by chance, and not added to the counts that steer tapSomething.
    ui::Root::inst().tap(all[m_dice() % all.size()].widget);
    m_game.run(0.8);
    if (m_game.shows("OpenBoxView")) leaveTopmost();
    return true;
}

bool Curious::isOut() {
    return m_game.shows("LoginView") || m_game.shows("PolicyLoginView") || m_game.shows("NoticeView/cover");
}

void Curious::comeBackIn() {
    // While loading, neither the lobby nor the login may show, so wait until one of them does.
    if (!m_game.waitFor([&] { return m_game.shows("MainView") || isOut(); }, 60)) return fault("neither in nor out");
    // What he has opened at the login may lie over it, and the back key closes it.
    for (int tries = 0; tries < 4; ++tries) {
        if (m_game.shows("MainView") || m_game.enterGame()) return;
        m_game.back();
    }
    fault("the way in is shut");
}

void Curious::step() {
    if (GamePlayController::isInBattle) return playFight();
    if (!m_game.shows("MainView")) return comeBackIn();
    // Of twenty wishes, one each is for the back key, typing and swiping; the other seventeen are
    // taps.
    const unsigned wish = m_dice() % 20;
    if (wish == 0) return m_game.back();
    if (wish == 1) {
        // Sent whether or not a text field has the focus.
        engine::Device::sendText({"Wren 7"});
        return m_game.run(0.2);
    }
    if (wish == 2) {
        using engine::PointerEvent;
        const float x = static_cast<float>(engine::Device::screenWidth()) / 2;
        const float height = static_cast<float>(engine::Device::screenHeight());
        // The two ends are drawn independently, so the swipe goes up or down. On a screen 1000
        // high it starts between 300 and 800 and ends between 200 and 900.
        const float from = height * static_cast<float>(between(0.3, 0.8)),
                    to = height * static_cast<float>(between(0.2, 0.9));
        engine::Device::sendPointer({PointerEvent::Down, {x, from}});
        engine::Device::sendPointer({PointerEvent::Move, {x, (from + to) / 2}});
        // Lets time pass between the two moves, so the game sees a finger under way and not a
        // single jump.
        m_game.run(0.05);
        engine::Device::sendPointer({PointerEvent::Move, {x, to}});
        engine::Device::sendPointer({PointerEvent::Up, {x, to}});
        return m_game.run(0.6);
    }
    if (!tapSomething()) m_game.run(0.5);
}

void Curious::playFight() {
    ++fights;
    if (m_game.shows("MsgBoxView")) m_game.back();  // he had asked for the way out
    if (!m_fighter.playToEnd()) fault("a fight stands still");
    // The exchange empties the fighter's list, or the next fight would report the same differences
    // again.
    for (const std::string& one : std::exchange(m_fighter.differences, {})) fault("the board: " + one);
    // Returns with the result window still open; closing it is left to goHome.
    m_game.waitFor([&] { return !GamePlayController::isInBattle || m_game.shows("GameOverView"); }, 30);
    wins += PvpDataProxy::inst().isWin;
    m_game.run(between(2, 8));
}

// Taps the first of these that is shown and not covered, and otherwise uses the back key. A button
// below another window is passed over.
void Curious::leaveTopmost() {
    for (const char* way : {"OpenBoxView/okBtn", "OpenBoxView/skipBtn", "GuideView/window", "GameOverView/sureBtn"})
        if (m_game.shows(way) && ui::Root::inst().reaches(m_game.find(way))) {
            m_game.tap(way);
            return;
        }
    m_game.back();
}

// That of the lobby; empty where it can't be tapped.
std::string Curious::fightButton() const {
    for (const char* one : {"BattleMainView/battleBtn", "BattleMainView/rankBattleBtn"})
        if (m_game.shows(one) && ui::Root::inst().reaches(m_game.find(one))) return one;
    return "";
}

// Makes one move in each try and then looks again, as closing one window can bring up another.
// True means that the lobby is on top and its fight button can be tapped.
bool Curious::goHome() {
    constexpr int patience = 60;
    std::string path;
    for (int tries = 0; tries < patience; ++tries) {
        // The battle can still count as running while the result is shown. Without the second
        // condition, the finished fight would be played again instead of its window being closed.
        if (GamePlayController::isInBattle && !m_game.shows("GameOverView")) {
            playFight();
        } else if (!m_game.shows("MainView") && !m_game.shows("GameOverView")) {
            comeBackIn();
        } else if (uiWindowManager::inst().IsOnTop("MainView")) {
            if (!fightButton().empty()) return true;
            // Another tab, or something that lies on this one.
            if (m_game.shows("BattleMainView"))
                m_game.back();
            else
                m_game.tap("MainView/botomlist/2");
        } else {
            const ui::Window* top = ui::Root::inst().topWindow();
            // Remembered for the message below, which names the last window in the way.
            path = top ? top->name : "nothing";
            leaveTopmost();
            // Where the back key does nothing, something on the screen must.
            if (tries % 10 == 9) tapSomething();
        }
        m_game.run(0.6);
    }
    fault("no way out of " + path);
    return false;
}

// Whoever can rise does, as long as gold and runes last.
void Curious::raiseHeroes() {
    // A copy, because raising a hero can change the team during the loop.
    const std::map<E_HeroColor, HeroRef> team = heroProxy::inst().HeroData.battleTeam.heroes;
    for (const auto& [colour, hero] : team) {
        // A place in the team can be empty.
        if (!hero || !hero->CheckLevelUp()) continue;
        HeroSys::inst().ShowHeroInfo(hero);
        m_game.run(0.6);
        m_game.tap("HeroInfoView/levelupBtn");
        m_game.waitFor([&] { return m_game.shows("HeroLevelUpView"); }, 8);
        m_game.run(1);
        // Closes the hero's windows, so that the next one starts from the lobby again.
        goHome();
    }
}

void Curious::battle() {
    if (!goHome()) return;
    raiseHeroes();
    m_game.tap(fightButton());
    // Has a side effect at each check: it confirms whichever of these questions is open, so they
    // can come one after another.
    const auto begins = [&] {
        for (const char* asks : {"BattleLimitView/okBtn", "LackOfPowerView/ToBattleBtn", "HeroUpTipsView/ToBattleBtn"})
            if (m_game.shows(asks)) m_game.tap(asks);
        return GamePlayController::isInBattle;
    };
    if (m_game.waitFor(begins, 60)) return playFight();
    fault("no fight begins");
}

// All that a red point can change: what he owns, and which of them show.
static std::string stateOfThings(const std::vector<std::string>& points) {
    const gameData& own = gameDataPorx::inst()._data;
    int64_t items = 0;
    // The weight by id makes a swap show up, which a plain sum would miss. Item 20003 with count 5
    // and level 2 adds (5 + 14) * 4 = 76.
    for (const auto& [id, item] : ItemProxy::inst().itemDatas) items += (item.count + 7 * item.level) * (id % 1000 + 1);
    std::string all = std::to_string(own.coin) + " " + std::to_string(own.gems) + " " + std::to_string(own.exp) + " " +
                      std::to_string(own.guildCoin) + " " + std::to_string(items);
    for (const std::string& one : points) all += " " + one;
    return all;
}

namespace {
struct RedPoint {
    ui::Widget* widget;
    std::string path;
    int height;  // of its window
};
// Rows keep their index here, unlike in collect, because each row can have a point of its own.
// Below a point, nothing more is searched.
void findRedPoints(ui::Component& parent, const std::string& path, int height, std::vector<RedPoint>& all) {
    // Fits anywhere in a name and in any case, as in "btnRedDot", but not "redBtn".
    static const std::regex called("red_?(point|dot|img)", std::regex::icase);
    for (size_t i = 0; i < parent.children().size(); ++i) {
        ui::Widget* child = parent.children()[i];
        if (!child->shown() || child->alpha() <= 0) continue;
        const bool isRow = dynamic_cast<ui::List*>(&parent);
        const std::string here = path + "/" + (isRow ? std::to_string(i) : child->name);
        if (std::regex_search(child->name, called)) {
            all.push_back({child, here, height});
        } else if (auto* inner = dynamic_cast<ui::Component*>(child)) {
            findRedPoints(*inner, here, height, all);
        }
    }
}
std::vector<RedPoint> allRedPoints() {
    std::vector<RedPoint> points;
    for (ui::Widget* one : ui::Root::inst().children())
        if (auto* shown = dynamic_cast<ui::Component*>(one); shown && shown->shown())
            findRedPoints(*shown, shown->name, shown->sortingOrder(), points);
    return points;
}
}  // namespace

// A red point sits at the upper right of what it calls to, in it or beside it.
static ui::Widget* buttonOf(const ui::Widget& point) {
    // First the nearest parent that takes taps or is a row of a list. A direct child of a window
    // doesn't count, as it would stand for the window's whole content.
    for (ui::Widget* around = point.parent(); around; around = around->parent())
        if ((dynamic_cast<ui::Button*>(around) || !around->onClick.empty() ||
             dynamic_cast<ui::List*>(around->parent())) &&
            !dynamic_cast<ui::Window*>(around->parent()) && ui::Root::inst().reaches(around))
            return around;
    // Then what lies under the point's middle, and after that under its lower left corner: for a
    // point of 20 by 20, (10, 10) and (0, 20).
    for (const float share : {0.5f, 0.0f}) {
        ui::Widget* under =
            ui::Root::inst().touchTarget(point.localToScreen({point.width() * share, point.height() * (1 - share)}));
        for (; under; under = under->parent())
            if (dynamic_cast<ui::Button*>(under) && ui::Root::inst().reaches(under)) return under;
    }
    return nullptr;
}

std::vector<std::string> Curious::redPoints() {
    std::vector<std::string> names;
    for (const RedPoint& one : allRedPoints()) names.push_back(one.path);
    return names;
}

void Curious::followRedPoints() {
    std::map<std::string, std::set<std::string>> fruitless;  // by point: how things stood when it was followed
    // The points that were given up; they are not followed again during this call.
    std::set<std::string> given;
    for (int steps = 0; steps < 80; ++steps) {
        if (GamePlayController::isInBattle) playFight();
        if (!m_game.shows("MainView")) comeBackIn();
        // These would cover the points, so they are closed first. Each one uses up one of the 80
        // steps.
        if (m_game.shows("OpenBoxView") || m_game.shows("GuideView")) {
            leaveTopmost();
            m_game.run(0.5);
            continue;
        }
        std::vector<RedPoint> points = allRedPoints();
        const std::vector<std::string> names = redPoints();
        // Made from all points, including those given up, before the list is thinned out.
        const std::string state = stateOfThings(names);
        std::erase_if(points, [&](const RedPoint& one) { return given.contains(one.path); });
        // Dialogs first; of the rest now this, now that.
        std::ranges::shuffle(points, m_dice);
        // Windows up to Frame count as equally high, and the stable sort leaves their points in
        // shuffled order. Those of higher windows come first, the highest at the front.
        std::ranges::stable_sort(points, std::greater(), [](const RedPoint& one) {
            return std::max(one.height, static_cast<int>(Layer::Frame));
        });
        ui::Widget* target = nullptr;
        std::string path;
        for (const RedPoint& one : points) {
            target = buttonOf(*one.widget);
            path = one.path;
            if (target) break;
        }
        // With nothing left to follow, the work is done if the lobby is on top. Otherwise an open
        // window may hide further points, so go home and look again.
        if (!target) {
            if (uiWindowManager::inst().IsOnTop("MainView") && !fightButton().empty()) return;
            if (!goHome()) return;
            continue;
        }
        // The insertion fails if this point was followed before in exactly this state. If he owns
        // 100 coins at both visits and nothing else changed, he gives up; with 150 the second
        // time, he follows it again.
        if (!fruitless[path].insert(state).second) {
            // He has been there, and all is as it was: a last look around, at whatever can be tapped.
            const std::string where = ui::Root::inst().topWindow() ? ui::Root::inst().topWindow()->name : "";
            ui::Root::inst().tap(target);
            m_game.run(1);
            for (int i = 0; i < 8; ++i) tapSomething();
            given.insert(path);
            // The first part of the path is the name of the window, which must still be open for
            // the point to count.
            const bool stays = m_game.shows(path.substr(0, path.find('/'))) && m_game.shows(path);
            // Compares with the old list of points, so here only a change in what he owns can
            // excuse the point.
            if (stays && stateOfThings(names) == state) fault("a red point that leads nowhere: " + path);
            continue;
        }
        ui::Root::inst().tap(target);
        m_game.run(1);
        // What is to be had there.
        for (int i = 0; i < 3 && takeSomething(); ++i) continue;
    }
    // Reached when the 80 steps are used up, perhaps with a window still open.
    goHome();
}
