/*
 * Plays the game through its visible widgets: it walks the widget tree, gives each widget found a
 * path of names, and taps one of them. step() makes one random move, while returnToLobby(),
 * playRankedFight() and followBadges() pursue a goal and share the same helpers for fights, logins
 * and closing windows. The choices draw on one seeded generator, and tapOneOf() keeps the counts
 * that steer later taps. Widget pointers come from a fresh walk each time, because running the
 * game can change the tree. The owner must set reportFault before play starts, as it is called
 * without a check, unlike beforeTap.
 */
#include "tests/play/curious_bot.h"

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
#include "tests/play/shown_prices.h"

CuriousBot::CuriousBot(TestGame& game, unsigned seed, std::string memory)
    : m_game(game), m_fighter(game), m_dice(seed), m_memory(std::move(memory)) {
    // A file that can't be opened yields no words, so the loop ends at once and every path starts
    // at zero taps.
    std::ifstream file(m_memory);
    for (std::string path; file >> path;) file >> m_tapped[path];
}

// Replaces the whole file. Taps by claimSomething() and closeTopWindow() are missing from it,
// because they bypass tapOneOf().
void CuriousBot::saveMemory() const {
    std::ofstream file(m_memory);
    for (const auto& [path, times] : m_tapped) file << path << ' ' << times << '\n';
}

double CuriousBot::randomBetween(double least, double most) {
    return std::uniform_real_distribution(least, most)(m_dice);
}

// Collects targets depth first. A hidden child is skipped with everything inside it, and a button
// that is itself a component is searched too, so buttons within buttons are found.
void CuriousBot::findTapTargets(ui::Component& parent, const std::string& path, std::vector<TapTarget>& all) {
    const bool isList = dynamic_cast<ui::List*>(&parent);
    for (ui::Widget* child : parent.children()) {
        if (!child->shown()) continue;
        std::string here = path + "/" + (isList ? "*" : child->name);
        // The memory file is read word by word, so a space in a path would split it and spoil the
        // counts after it.
        std::ranges::replace(here, ' ', '_');
        // A row counts as a target even if it is no button and has no click handler of its own.
        if (dynamic_cast<ui::Button*>(child) || !child->onClick.empty() || isList) all.push_back({child, here});
        if (auto* inner = dynamic_cast<ui::Component*>(child)) findTapTargets(*inner, here, all);
    }
}

std::vector<CuriousBot::TapTarget> CuriousBot::tapTargets() const {
    std::vector<TapTarget> all;
    for (ui::Widget* one : ui::Root::inst().children())
        if (auto* shown = dynamic_cast<ui::Component*>(one); shown && shown->shown())
            findTapTargets(*shown, shown->name, all);
    std::erase_if(all, [](const TapTarget& one) { return !ui::Root::inst().canTap(one.widget); });
    return all;
}

bool CuriousBot::tapSomething() {
    return tapOneOf(tapTargets());
}

bool CuriousBot::tapPrice() {
    std::vector<TapTarget> all = tapTargets();
    std::erase_if(all, [](const TapTarget& one) {
        // The main frame shows what the player has, and lists in dialogs show rewards.
        const Layer layer{windowOf(*one.widget)->sortingOrder()};
        const bool isForSale = layer != Layer::Frame && (layer == Layer::Page || !one.path.ends_with('*'));
        return !isForSale || !one.widget->enabled() || priceOn(*one.widget) == 0;
    });
    return tapOneOf(std::move(all));
}

// Taps what the bot has tapped least often. Returns false if there is nothing.
bool CuriousBot::tapOneOf(std::vector<TapTarget> all) {
    if (all.empty()) return false;
    // min_element returns the first of several equal minimums, so shuffling first makes ties
    // random. With counts 2, 0 and 0, either of the last two may be chosen. Looking up a new path
    // also enters it in m_tapped with zero.
    std::ranges::shuffle(all, m_dice);
    const TapTarget chosen =
        *std::ranges::min_element(all, {}, [&](const TapTarget& one) { return m_tapped[one.path]; });
    ++m_tapped[chosen.path];
    ++taps;
    // About one tap in eight is doubled, with no game time between the two, like an impatient
    // player's. It still counts as one tap.
    const bool isHasty = m_dice() % 8 == 0;
    for (int i = 0; i < (isHasty ? 2 : 1); ++i) {
        if (beforeTap) beforeTap(*chosen.widget);
        ui::Root::inst().tap(chosen.widget);
    }
    m_game.run(randomBetween(0.3, 1.5));
    return true;
}

bool CuriousBot::claimSomething() {
    // The last part of the path must begin with one of these words, in upper or lower case.
    // "TaskView/getBtn" matches, but "GiftView/closeBtn" doesn't, because only its window is named
    // so.
    static const std::regex claimButtons("/(lq|get|claim|free|reward|gift|open)[^/]*$", std::regex::icase);
    std::vector<TapTarget> all = tapTargets();
    std::erase_if(
        all, [](const TapTarget& one) { return !one.widget->enabled() || !std::regex_search(one.path, claimButtons); });
    if (all.empty()) return false;
    ui::Root::inst().tap(all[m_dice() % all.size()].widget);
    m_game.run(0.8);
    // The box would cover the next reward, and followBadges() claims several in a row. True means
    // that something was tapped, not that a reward arrived.
    if (m_game.shows("OpenBoxView")) closeTopWindow();
    return true;
}

bool CuriousBot::isLoggedOut() {
    return m_game.shows("LoginView") || m_game.shows("PolicyLoginView") || m_game.shows("NoticeView/cover");
}

void CuriousBot::logInAgain() {
    // After a lost connection or at the start, neither screen may be there yet, so this waits for
    // whichever comes first.
    if (!m_game.waitFor([&] { return m_game.shows("MainView") || isLoggedOut(); }, 60))
        return reportFault("neither the lobby nor the login opens");
    // A window that was opened on the login screen may cover it. The back key closes that.
    for (int tries = 0; tries < 4; ++tries) {
        if (m_game.shows("MainView") || m_game.enterGame()) return;
        m_game.pressBack();
    }
    reportFault("the lobby can't be reached from the login");
}

void CuriousBot::step() {
    if (GamePlayController::isInBattle) return playFight();
    if (!m_game.shows("MainView")) return logInAgain();
    // Of 20 results, 0 presses the back key, 1 sends text and 2 scrolls. The other 17 tap
    // something, which makes about 85% of the moves.
    const unsigned choice = m_dice() % 20;
    if (choice == 0) return m_game.pressBack();
    if (choice == 1) {
        engine::Device::sendText({"Wren 7"});
        return m_game.run(0.2);
    }
    if (choice == 2) {
        using engine::PointerEvent;
        const float x = static_cast<float>(engine::Device::screenWidth()) / 2;
        const float height = static_cast<float>(engine::Device::screenHeight());
        // A short movement would be a tap.
        const float from = height * static_cast<float>(randomBetween(0.3, 0.8)), distance = height / 4;
        // Scrolls away from the nearer edge, so the finger stays on the screen. At a height of
        // 800, a start at 240 moves down to 440, and one at 640 moves up to 440.
        const float to = from < height / 2 ? from + distance : from - distance;
        engine::Device::sendPointer({PointerEvent::Down, {x, from}});
        engine::Device::sendPointer({PointerEvent::Move, {x, (from + to) / 2}});
        m_game.run(0.05);
        engine::Device::sendPointer({PointerEvent::Move, {x, to}});
        engine::Device::sendPointer({PointerEvent::Up, {x, to}});
        return m_game.run(0.6);
    }
    // With nothing to tap, time must still pass, or an animation or loading screen would never
    // end.
    if (!tapSomething()) m_game.run(0.5);
}

void CuriousBot::playFight() {
    ++fights;
    if (m_game.shows("MsgBoxView")) m_game.pressBack();  // a question whether to give up
    if (!m_fighter.playToEnd()) reportFault("a fight makes no progress");
    // Takes the differences out of the fighter and leaves it an empty list, so the next fight
    // doesn't report them again.
    for (const std::string& one : std::exchange(m_fighter.differences, {}))
        reportFault("the board differs from the server's: " + one);
    // The fight may be over before its result shows, so either sign ends the wait. Running out of
    // time is not reported here.
    m_game.waitFor([&] { return !GamePlayController::isInBattle || m_game.shows("GameOverView"); }, 30);
    wins += PvpDataProxy::inst().isWin;
    m_game.run(randomBetween(2, 8));
}

// Taps at most one button, the first in this order that can be tapped, and otherwise presses the
// back key. Callers repeat it for windows that lie underneath.
void CuriousBot::closeTopWindow() {
    for (const char* button : {"OpenBoxView/okBtn", "OpenBoxView/skipBtn", "GuideView/window", "GameOverView/sureBtn"})
        if (m_game.shows(button) && ui::Root::inst().canTap(m_game.find(button))) {
            m_game.tap(button);
            return;
        }
    m_game.pressBack();
}

// Returns the path of the lobby's fight button, or an empty text if it can't be tapped.
std::string CuriousBot::fightButton() const {
    for (const char* one : {"BattleMainView/battleBtn", "BattleMainView/rankBattleBtn"})
        if (m_game.shows(one) && ui::Root::inst().canTap(m_game.find(one))) return one;
    return "";
}

// Each turn looks at the state afresh, takes one step towards the lobby and lets the game run. The
// order of the branches matters: a fight or a lost login must be dealt with before windows are
// closed.
bool CuriousBot::returnToLobby() {
    constexpr int maxTries = 60;
    std::string path;
    for (int tries = 0; tries < maxTries; ++tries) {
        // A fight whose result is already shown must be closed, not played again, even while
        // isInBattle is still set.
        if (GamePlayController::isInBattle && !m_game.shows("GameOverView")) {
            playFight();
        } else if (!m_game.shows("MainView") && !m_game.shows("GameOverView")) {
            logInAgain();
        } else if (uiWindowManager::inst().IsOnTop("MainView")) {
            if (!fightButton().empty()) return true;
            // Another tab is open, or a menu covers this one.
            if (m_game.shows("BattleMainView"))
                m_game.pressBack();
            else
                m_game.tap("MainView/botomlist/2");
        } else {
            const ui::Window* top = ui::Root::inst().topWindow();
            path = top ? top->name : "nothing";
            closeTopWindow();
            // If the back key does nothing, a button must close the window.
            if (tries % 10 == 9) tapSomething();
        }
        m_game.run(0.6);
    }
    reportFault("this window can't be closed: " + path);
    return false;
}

// Levels up the team's heroes, as long as there is enough gold and runes.
void CuriousBot::levelUpTeam() {
    // A copy, because the game runs inside the loop and may change the team meanwhile.
    const std::map<E_HeroColor, HeroRef> team = heroProxy::inst().HeroData.battleTeam.heroes;
    for (const auto& [colour, hero] : team) {
        // A place in the team may be empty. Each hero rises by one level at most per call.
        if (!hero || !hero->CheckLevelUp()) continue;
        HeroSys::inst().ShowHeroInfo(hero);
        m_game.run(0.6);
        m_game.tap("HeroInfoView/levelupBtn");
        m_game.waitFor("HeroLevelUpView", 8);
        m_game.run(1);
        returnToLobby();
    }
}

void CuriousBot::playRankedFight() {
    if (!returnToLobby()) return;
    levelUpTeam();
    m_game.tap(fightButton());
    // This condition also acts: waitFor() evaluates it repeatedly, and each time it answers the
    // questions that may stand between the button and the fight.
    const auto hasBegun = [&] {
        for (const char* question :
             {"BattleLimitView/okBtn", "LackOfPowerView/ToBattleBtn", "HeroUpTipsView/ToBattleBtn"})
            if (m_game.shows(question)) m_game.tap(question);
        return GamePlayController::isInBattle;
    };
    if (m_game.waitFor(hasBegun, 60)) return playFight();
    reportFault("no fight starts");
}

// Returns a text that changes when the player receives or spends something, or when other badges are shown.
static std::string describeState(const std::vector<std::string>& badges) {
    const gameData& own = gameDataPorx::inst()._data;
    int64_t items = 0;
    // The weight by id keeps an exchange visible. Spending one item 1001 (weight 2) and gaining
    // one item 1002 (weight 3) changes the sum by 1, where a plain count would stay the same.
    for (const auto& [id, item] : ItemProxy::inst().itemDatas) items += (item.count + 7 * item.level) * (id % 1000 + 1);
    std::string all = std::to_string(own.coin) + " " + std::to_string(own.gems) + " " + std::to_string(own.exp) + " " +
                      std::to_string(own.guildCoin) + " " + std::to_string(items);
    for (const std::string& one : badges) all += " " + one;
    return all;
}

namespace {
struct Badge {
    ui::Widget* widget;
    std::string path;
    int height;  // sorting order of its window
};
// Unlike findTapTargets(), this numbers the rows, as in "list/0/red_dot" and "list/1/red_dot", so
// that each badge can be followed and ignored by itself. Hidden rows keep their number, and
// nothing is searched inside a badge.
void findBadges(ui::Component& parent, const std::string& path, int height, std::vector<Badge>& all) {
    static const std::regex badgeNames("red_?(point|dot|img)", std::regex::icase);
    for (size_t i = 0; i < parent.children().size(); ++i) {
        ui::Widget* child = parent.children()[i];
        if (!child->shown() || child->alpha() <= 0) continue;
        const bool isRow = dynamic_cast<ui::List*>(&parent);
        const std::string here = path + "/" + (isRow ? std::to_string(i) : child->name);
        if (std::regex_search(child->name, badgeNames)) {
            all.push_back({child, here, height});
        } else if (auto* inner = dynamic_cast<ui::Component*>(child)) {
            findBadges(*inner, here, height, all);
        }
    }
}
std::vector<Badge> findAllBadges() {
    std::vector<Badge> badges;
    for (ui::Widget* one : ui::Root::inst().children())
        if (auto* shown = dynamic_cast<ui::Component*>(one); shown && shown->shown())
            findBadges(*shown, shown->name, shown->sortingOrder(), badges);
    return badges;
}
}  // namespace

// Returns the widget that a badge belongs to, or null. A badge is in the upper right corner of that widget, either as
// its child or in front of it.
static ui::Widget* widgetOfBadge(const ui::Widget& badge) {
    // The nearest suitable ancestor wins. A direct child of a window is passed over even if it
    // takes clicks, since it may span the whole window and say nothing about the badge.
    for (ui::Widget* around = badge.parent(); around; around = around->parent())
        if ((dynamic_cast<ui::Button*>(around) || !around->onClick.empty() ||
             dynamic_cast<ui::List*>(around->parent())) &&
            !dynamic_cast<ui::Window*>(around->parent()) && ui::Root::inst().canTap(around))
            return around;
    // No ancestor fits, so look at what lies under the badge: first at its centre, then at its
    // lower left corner, which reaches furthest into the widget. For a badge of 20 by 20 these are
    // (10, 10) and (0, 20).
    for (const float share : {0.5f, 0.0f}) {
        ui::Widget* under =
            ui::Root::inst().touchTarget(badge.localToScreen({badge.width() * share, badge.height() * (1 - share)}));
        for (; under; under = under->parent())
            if (dynamic_cast<ui::Button*>(under) && ui::Root::inst().canTap(under)) return under;
    }
    return nullptr;
}

std::vector<std::string> CuriousBot::badgePaths() {
    std::vector<std::string> names;
    for (const Badge& one : findAllBadges()) names.push_back(one.path);
    return names;
}

void CuriousBot::followBadges() {
    std::map<std::string, std::set<std::string>> knownStates;  // by badge: describeState() each time it was followed
    std::set<std::string> ignored;
    // The limit ends the search even if badges keep appearing.
    for (int steps = 0; steps < 80; ++steps) {
        if (GamePlayController::isInBattle) playFight();
        if (!m_game.shows("MainView")) logInAgain();
        if (m_game.shows("OpenBoxView") || m_game.shows("GuideView")) {
            closeTopWindow();
            m_game.run(0.5);
            continue;
        }
        std::vector<Badge> badges = findAllBadges();
        // Taken before ignored badges are removed, so the state covers all badges shown.
        const std::vector<std::string> names = badgePaths();
        const std::string state = describeState(names);
        std::erase_if(badges, [&](const Badge& one) { return ignored.contains(one.path); });
        // Follow badges in dialogs first, and the others in random order.
        std::ranges::shuffle(badges, m_dice);
        // Everything up to the frame's layer counts as equally high, and the stable sort keeps the
        // shuffled order among equals.
        std::ranges::stable_sort(badges, std::greater(),
                                 [](const Badge& one) { return std::max(one.height, static_cast<int>(Layer::Frame)); });
        ui::Widget* target = nullptr;
        std::string path;
        for (const Badge& one : badges) {
            target = widgetOfBadge(*one.widget);
            path = one.path;
            if (target) break;
        }
        // No badge can be followed here. In the lobby that means the work is done; elsewhere, the
        // lobby may have more.
        if (!target) {
            if (uiWindowManager::inst().IsOnTop("MainView") && !fightButton().empty()) return;
            if (!returnToLobby()) return;
            continue;
        }
        // insert() fails if this badge was followed before in exactly this state. If the player
        // has gained or spent something since, the badge gets another chance.
        if (!knownStates[path].insert(state).second) {
            // Following this badge has changed nothing before. Try other buttons in that window, and then report the
            // badge if it is still there.
            const std::string where = ui::Root::inst().topWindow() ? ui::Root::inst().topWindow()->name : "";
            ui::Root::inst().tap(target);
            m_game.run(1);
            for (int i = 0; i < 8; ++i) tapSomething();
            ignored.insert(path);
            const bool isStillShown = m_game.shows(path.substr(0, path.find('/'))) && m_game.shows(path);
            // Uses the old badge names on purpose, so that only a change in what the player owns
            // makes the two texts differ.
            if (isStillShown && describeState(names) == state) reportFault("a badge that leads to nothing: " + path);
            continue;
        }
        ui::Root::inst().tap(target);
        m_game.run(1);
        // Claims up to three rewards and stops as soon as there is nothing to claim.
        for (int i = 0; i < 3 && claimSomething(); ++i) continue;
    }
    returnToLobby();
}
