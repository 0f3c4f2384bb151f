// Two friends fight, and once more, while something goes wrong at one moment of the first fight. Whatever it is: both
// learn how each fight ended, nobody sits before an empty seat for long, and nobody pays for anything.
// HALFBOARD_EVENINGS=144 plays every mode with every accident at every moment.
#include <sys/mman.h>

#include <algorithm>
#include <atomic>
#include <cstdlib>

#include "client/battle/board/game_play_controller.h"
#include "client/fight/pvp_data_proxy.h"
#include "client/net/net_manager.h"
#include "client/player/game_data_porx.h"
#include "client/social/friend_proxy.h"
#include "client/ui/ui_window_manager.h"
#include "common/round/round_events.h"
#include "engine/base/clock.h"
#include "server/match/room.h"
#include "tests/play/fight_player.h"
#include "tests/play/guests.h"
#include "tests/play/play_test.h"

namespace {

// Runs a server and two simulated friends through their fights and holds their notes against each
// other at the end. spend prepares the Table in shared memory, invites the guests, waits for the
// chosen moment and then disturbs the server, unless the mischance is a kill, which the Neighbour
// concerned carries out himself. A Neighbour repeats the same round: note what the screen shows,
// check whether to stop, then take one step. The numbers of the stages grow with the course of the
// fight, and hasReached depends on that. The diaries let a second process go on where a killed one
// stopped.
enum class Stage : int { Invited, Seen, Accepted, Entering, FirstLine, Middle, LastBlow, Result, Home };
constexpr int stages = 9;
// Follows the order of accidents, which name() indexes by number.
enum class Mischance { AnswersLost, HostKilled, GuestKilled, ServerRestarts };

struct Evening {
    EMatchType mode;
    Stage stage;
    Mischance what;
    // GoogleTest finds this by its name and prints the evening readably instead of as raw bytes.
    friend void PrintTo(const Evening& one, std::ostream* out) { *out << one.name(); }
    std::string name() const {
        static constexpr const char* times[] = {"Invited", "Seen",     "Accepted", "Entering", "FirstLine",
                                                "Middle",  "LastBlow", "Result",   "Home"};
        static constexpr const char* accidents[] = {"AnswersLost", "HostKilled", "GuestKilled", "ServerRestarts"};
        // Looked up by the number of the mode; the two blanks fill numbers that evenings() doesn't
        // use.
        static constexpr const char* modes[] = {"Fight", "", "", "Mirror", "Mystery", "Draft"};
        return std::string(modes[static_cast<int>(mode)]) + times[static_cast<int>(stage)] +
               accidents[static_cast<int>(what)];
    }
};

// What the processes of both players and that of the server know of each other.
struct Table {
    std::atomic<int> stage = -1;  // how far the first fight has come
    // Set once for the whole evening and kept after the process is gone, so the kill doesn't
    // repeat.
    std::atomic<bool> isKilled = false;
    struct Diary {
        static constexpr int most = 8;
        // Grows only after the entry is written, so entries below it are complete.
        std::atomic<int> ends = 0;
        std::atomic<int64_t> fight[most];
        std::atomic<bool> won[most];
        // Negative until the coins have been noted, which play() uses to tell a first start from a
        // later one.
        std::atomic<int> gold = -1;
    } diaries[2];

    // The mapping is shared with processes started afterwards, so it has to exist before the
    // guests do. Members must keep their whole value in place, as memory from the heap would not
    // be shared.
    static Table* lay() {
        return new (mmap(nullptr, sizeof(Table), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0)) Table;
    }
    // Keeps the highest stage that anyone reports. When the exchange fails, before receives the
    // present value: if the host wants to go from 3 to 6 and the guest has just stored 5, the host
    // tries again from 5; had the guest stored 7, the host would stop.
    void reach(Stage now) {
        for (int before = stage;
             before < static_cast<int>(now) && !stage.compare_exchange_weak(before, static_cast<int>(now));) {
        }
    }
    bool hasReached(Stage which) const { return stage >= static_cast<int>(which); }
    // Whoever has two ends first stays at home until the other has them too, which is why one of
    // them may see more than two.
    bool isDone() const { return diaries[0].ends >= 2 && diaries[1].ends >= 2; }
};

// One of the two. He looks at the screen and does what comes next, wherever he is; so he also finds his way when his
// game starts anew.
class Neighbour {
  public:
    Neighbour(Practice& game, Table& table, const Evening& evening, bool isHost)
        : m_game(game), m_table(table), m_evening(evening), m_mine(table.diaries[isHost ? 0 : 1]), m_isHost(isHost) {}

    // A kill ends this with true, like a good end. False always comes with a printed line from
    // fails().
    bool play() {
        if (!m_game.enterGame()) return fails("doesn't get into the game");
        if (m_mine.gold < 0) {
            // Comes before the coins are read, so the amount noted is the one after the command. A
            // second process skips both and is measured by the first one's amount.
            m_game.debug({"cup 9"});
            m_mine.gold = gameDataPorx::inst()._data.coin;
        }
        // Starts the count only now, so the time for getting into the game isn't taken for
        // waiting.
        m_left = now();
        for (const double end = now() + 900; now() < end; m_game.run(0.03)) {
            // Must precede isKilled(), which goes by the stage that this call may just have
            // raised.
            note();
            if (isKilled()) return true;
            if (isAtHome() && m_table.isDone()) return leaves();
            if (!goOn()) return false;
        }
        return fails("waits for ever");
    }

  private:
    static const FriendlyBattleData& door() { return FriendProxy::inst().data.friendlyBattleData; }
    static const PvpDataProxy& fight() { return PvpDataProxy::inst(); }
    static double now() { return engine::Clock::sinceStart(); }
    // Friend views and popups lie over the main view and still count as home, because context()
    // deals with them. A fight, the waiting view and the result don't.
    bool isAtHome() const {
        return !GamePlayController::isInBattle && !m_game.shows("MatchingBattleView") &&
               !m_game.shows("FriendlyBattleOverView") && m_game.shows("BattleMainView");
    }
    bool fails(const std::string& how) const {
        std::printf("%s: the %s %s\n", m_evening.name().c_str(), m_isHost ? "host" : "guest", how.c_str());
        return false;
    }

    void note() {
        const auto isEnd = [](const RoundEvent& event) { return event.eventType == ERoundEventType::GameOver; };
        if (door().opening) m_table.reach(door().owner ? Stage::Invited : Stage::Seen);
        // The guest gets here by accepting, the host when his friend has done so, so one view
        // marks two stages.
        if (m_game.shows("MatchingBattleView")) m_table.reach(m_isHost ? Stage::Entering : Stage::Accepted);
        // Rounds 1 and 2 count as the first line, later ones as the middle.
        if (mayDraw()) m_table.reach(fight().RefreshData.roundData.roundId > 2 ? Stage::Middle : Stage::FirstLine);
        if (std::ranges::any_of(fight().RefreshData.roundEventList, isEnd)) m_table.reach(Stage::LastBlow);
        if (GamePlayController::isInBattle && fight().isOver) m_table.reach(Stage::Result);
        if (m_game.shows("FriendlyBattleOverView/okBtn")) readEnd();
    }
    void readEnd() {
        const std::string& room = fight().MatchResultData.roomKey;
        const int64_t which = std::atoll(room.c_str() + room.find('-') + 1);
        const int before = m_mine.ends;
        // The result stays on the screen for many passes, and a restarted game may show it again,
        // so the fight noted last is skipped. A full diary takes no more.
        if (before == Table::Diary::most || (before > 0 && m_mine.fight[before - 1] == which)) return;
        m_mine.fight[before] = which;
        m_mine.won[before] = fight().isWin;
        ++m_mine.ends;
        m_left = now();
        m_table.reach(Stage::Home);
    }
    bool isKilled() {
        const bool isMeant = m_evening.what == (m_isHost ? Mischance::HostKilled : Mischance::GuestKilled);
        // The order of the conditions matters: the exchange uses up the only kill, so it may run
        // only for the right player at the right moment.
        return isMeant && m_table.hasReached(m_evening.stage) && !m_table.isKilled.exchange(true);
    }
    bool leaves() {
        const gameData& player = gameDataPorx::inst()._data;
        // The cups must still be the 9 set in play(), for the winner as for the loser.
        return (player.cup == 9 && player.coin == m_mine.gold) || fails("has paid for a friendly fight");
    }

    // The order decides: home comes first, and the result before drawing, so a finished fight is
    // closed before anything else. While waiting for a rival no branch applies, and m_left grows
    // old.
    bool goOn() {
        if (isAtHome()) {
            // He was away, and no fight has ended.
            if (now() - std::exchange(m_left, now()) > 35) return fails("sat before an empty seat");
            context();
        } else if (m_game.shows("FriendlyBattleOverView/okBtn")) {
            m_game.run(1);
            m_game.tap("FriendlyBattleOverView/okBtn");
        } else if (mayDraw()) {
            m_left = now();  // somebody is there
            m_game.draw(FightPlayer(m_game).longestLine());
        } else if (GamePlayController::isInBattle && fight().m_IsChooseHeroChallenge) {
            chooseHeroes();
        } else if (GamePlayController::isInBattle && !fight().RefreshData.roundEventList.empty()) {
            // Events show that the fight is under way, even when it isn't his turn to draw.
            m_left = now();
        }
        return true;
    }
    static void chooseHeroes() {
        const ChooseHeroData& draft = fight().m_CurChooseHeroData;
        const ChooseHero* const slots[] = {&draft.heroColour1, &draft.heroColour2, &draft.heroColour3,
                                           &draft.heroColour4};
        for (int colour = 1; colour <= 4; ++colour) {
            const ChooseHero& slot = *slots[colour - 1];
            // Only his own slots without a hero count, and he takes the first hero offered. The
            // return limits this to one choice per call, with the next slot left to a later pass.
            if (slot.choseHeroId == 0 && slot.userId == fight().currPvpData.mSelfInfo.uRoleId)
                return PvpDataProxy::inst().ChooseHeroToFight(colour, slot.heroId1);
        }
    }

    // One tap further on the way to his friend, or to his own door.
    void context() {
        const bool isInvited = door().opening && !door().owner;
        // False for the guest, while an invitation is open and when both have two ends. The same
        // views are then closed instead of followed further.
        const bool goesOut = m_isHost && !door().opening && !m_table.isDone();
        // The way out is main view, friend list, friend menu, kind of fight. Asking in the
        // opposite order finds the view that lies furthest forward.
        if (m_game.shows("FriendlyBattleView")) {
            m_game.run(0.5);
            m_game.tap(!goesOut                              ? "FriendlyBattleView/closeBtn"
                       : m_evening.mode == EMatchType::Fight ? "FriendlyBattleView/contentList/battle_1v1"
                                                             : "FriendlyBattleView/contentList/specialModeList/0");
            m_game.run(1);
        } else if (m_game.shows("FriendMenuView")) {
            m_game.run(0.5);
            goesOut ? void(m_game.tap("FriendMenuView/friendlyBattleBtn")) : m_game.back();
        } else if (m_game.shows("FriendView")) {
            m_game.run(0.5);
            if (isInvited) {
                m_game.tap("FriendView/friendBattleCom/acceptBtn");
            } else if (goesOut && FriendProxy::inst().GetOnlineFriends().empty()) {
                // Gives a friend whose game is still starting some time before the list is fetched
                // again.
                m_game.run(2);
                FriendProxy::inst().FriendDataRqst();
            } else if (!door().opening && isAtHome()) {
                m_game.tap(goesOut ? "FriendView/friendList/1" : "FriendView/closeBtn");
            }
        } else if (!uiWindowManager::inst().IsOnTop("MainView")) {
            m_game.run(0.5);
            // The half second may have brought a fight, and then there is nothing to close.
            if (isAtHome()) m_game.closeNews();
        } else if (isInvited) {
            m_game.tap("BattleMainView/invitationBtn");
        } else if (goesOut) {
            m_game.tap("BattleMainView/otherBtn");
            m_game.run(0.5);
            m_game.tap("BattleMainView/friendsBtn");
        }
    }

    Practice& m_game;
    Table& m_table;
    const Evening m_evening;
    Table::Diary& m_mine;
    const bool m_isHost;
    double m_left = 0;  // since then he has seen nobody
};

// A few lines bring a base down.
bool basesAreWeak = false;
void weakenBase(server::Context&, const server::Room&, fight::Fighter& fighter) {
    // Depends on the flag because weakBases is there from the start of the program, for any fight
    // in it.
    if (basesAreWeak) fighter.baseHp = 40;
}
const server::FighterPart weakBases{&weakenBase};

// The next day on which this mode is open.
int64_t dayOf(EMatchType mode) {
    constexpr int64_t apart = 4LL * 86400, modes = 3;
    // Whole periods of 4 * 86400 = 345600 seconds since 1970, plus one, so the result is never in
    // the past. At most two more steps reach the remainder of the mode: 0 for Mirror, then 1 and
    // 2. Fight takes the first period. The extra hour at the end keeps clear of the boundary.
    int64_t opening = engine::Clock::utcMilliseconds() / 1000 / apart + 1;
    while (mode != EMatchType::Fight &&
           opening % modes != static_cast<int>(mode) - static_cast<int>(EMatchType::Mirror))
        ++opening;
    return opening * apart + 3600;
}

bool spend(const Evening& evening) {
    const std::string folder = testing::TempDir() + "evening-" + std::to_string(getpid());
    Table& table = *Table::lay();
    Guests guests;
    std::vector<int> last;
    for (const bool isHost : {true, false}) {
        // isHost is copied because the loop variable is gone when the guest plays. The rest is
        // captured by reference and lives until spend returns.
        Guests::Guest player{.folder = folder + (isHost ? "/host" : "/guest"), .play = [&, isHost](Practice& game) {
                                 return Neighbour(game, table, evening, isHost).play();
                             }};
        last.push_back(guests.invite(player));
        if (evening.what != (isHost ? Mischance::HostKilled : Mischance::GuestKilled)) continue;
        player.after = last.back();
        // Replaces the number of the killed process by that of his successor, so both the waiting
        // and the check below concern the one who finishes the evening.
        last.back() = guests.invite(player);
    }
    basesAreWeak = true;
    Practice game(guests.host());
    // Turns seconds into milliseconds, and comes before open() so that both guests find the mode
    // open from the start.
    engine::Clock::setUtcMilliseconds(1000 * dayOf(evening.mode));
    guests.open(game);
    const auto isOver = [&] { return std::ranges::all_of(last, [&](int one) { return guests.hasLeft(one); }); };
    // Without isOver(), an evening that breaks off early would wait here for the full 900 seconds.
    game.waitFor([&] { return table.hasReached(evening.stage) || isOver(); }, 900);
    if (evening.what == Mischance::AnswersLost) game.server().misbehave({.dropShare = 1, .times = 2});
    if (evening.what == Mischance::ServerRestarts) game.restartServer();
    // Two processes of one player may follow each other with 900 seconds each, 1800 together, so
    // the limit lies above that.
    EXPECT_TRUE(game.waitFor(isOver, 2000));
    for (const int one : last) EXPECT_TRUE(guests.wentWell(one));
    std::filesystem::remove_all(folder);

    // Refers to the diaries in place, since atomics can't be copied. Host and guest come in the
    // order that the constructor of Neighbour uses.
    const auto& [host, guest] = table.diaries;
    EXPECT_EQ(host.ends.load(), guest.ends.load()) << "somebody didn't learn how a fight ended";
    // Stops at the shorter diary; a difference in length has already been reported above.
    for (int i = 0; i < std::min<int>(host.ends, guest.ends); ++i) {
        EXPECT_EQ(host.fight[i].load(), guest.fight[i].load());
        EXPECT_NE(host.won[i].load(), guest.won[i].load());
    }
    // Hands failures on as a return value, since the expectations above count only in the process
    // that checks them.
    return !testing::Test::HasFailure();
}

// As many as wished, well mixed.
std::vector<Evening> evenings() {
    constexpr size_t usual = 1, first = 11, step = 89;
    std::vector<Evening> all, chosen;
    for (const EMatchType mode :
         {EMatchType::Fight, EMatchType::Mirror, EMatchType::MysteryHero, EMatchType::ChooseHero})
        for (int stage = 0; stage < stages; ++stage)
            for (const Mischance what :
                 {Mischance::AnswersLost, Mischance::HostKilled, Mischance::GuestKilled, Mischance::ServerRestarts})
                all.push_back({mode, static_cast<Stage>(stage), what});
    const char* const wish = std::getenv("HALFBOARD_EVENINGS");
    const size_t count = wish ? static_cast<size_t>(std::atoi(wish)) : usual;
    // Steps of 89 through 144 evenings meet each one once before any repeats, as the numbers share
    // no factor. The four mischances change fastest in the list, so 11 = 2 * 4 + 3 is Accepted
    // with ServerRestarts in the mode Fight, the one evening played by default.
    for (size_t i = 0; i < std::min(count, all.size()); ++i) chosen.push_back(all[(first + i * step) % all.size()]);
    return chosen;
}

class TwoFriends : public testing::TestWithParam<Evening> {};

}  // namespace

TEST_P(TwoFriends, FightTwiceWhateverHappens) {
    // GetParam() is static, so the lambda needs no capture. spend changes the clock and
    // basesAreWeak for good, which mustn't reach other tests.
    EXPECT_TRUE(Practice::earlier([] { return spend(GetParam()); }));
}
INSTANTIATE_TEST_SUITE_P(Evenings, TwoFriends, testing::ValuesIn(evenings()),
                         [](const auto& info) { return info.param.name(); });
