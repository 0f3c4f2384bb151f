// Two friends play two fights, with a fault at one moment of the first. Both must learn how each fight ended, wait only
// briefly for a missing rival, and pay nothing. HALFBOARD_EVENINGS=144 plays every mode with every fault at every
// moment.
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
#include "tests/play/fight_bot.h"
#include "tests/play/other_clients.h"
#include "tests/play/play_test.h"

namespace {

// Plays friendly fights between two game clients and a server in separate processes, then compares
// what both players saw. playCase sets up the shared progress, adds the players and brings about
// lost answers or a server restart, while a player who is to be killed ends his own play. Each
// FriendPlayer loops over reading the screen, raising the common stage and doing one step. The
// stages must stay in the order in which a fight reaches them, because progress is compared by
// number. Results are logged in shared memory, so they outlive a killed player and his successor
// carries on from them.
enum class Stage : int { Invited, Seen, Accepted, Entering, FirstLine, Middle, FinalEvents, Result, Home };
constexpr int stages = 9;
// The order must match faultNames. The two kills are carried out by the player concerned in
// isKilled(), the other two faults by playCase.
enum class BattleFault { AnswersLost, HostKilled, GuestKilled, ServerRestarts };

struct FaultCase {
    EMatchType mode;
    Stage stage;
    BattleFault fault;
    friend void PrintTo(const FaultCase& one, std::ostream* out) { *out << one.name(); }
    // GoogleTest wants unique names of letters, digits and underscores, so the parts are joined
    // without separators, as in FightAcceptedServerRestarts. FinalEvents appears as LastBlow.
    std::string name() const {
        static constexpr const char* stageNames[] = {"Invited", "Seen",     "Accepted", "Entering", "FirstLine",
                                                     "Middle",  "LastBlow", "Result",   "Home"};
        static constexpr const char* faultNames[] = {"AnswersLost", "HostKilled", "GuestKilled", "ServerRestarts"};
        // Indexed by the number of the mode, so the blanks keep the later names in their places.
        static constexpr const char* modes[] = {"Fight", "", "", "Mirror", "Mystery", "Draft"};
        return std::string(modes[static_cast<int>(mode)]) + stageNames[static_cast<int>(stage)] +
               faultNames[static_cast<int>(fault)];
    }
};

// Memory shared by the processes of both players and of the server.
struct SharedProgress {
    // Starts below Invited, which is 0, so that no moment counts as reached yet.
    std::atomic<int> stage = -1;  // the last Stage that the first fight has reached
    std::atomic<bool> isKilled = false;
    // Only the player it belongs to writes a log, and a killed player and his successor use the
    // same one.
    struct FightLog {
        static constexpr int most = 8;
        std::atomic<int> ends = 0;
        std::atomic<int64_t> fight[most];
        std::atomic<bool> won[most];
        std::atomic<int> gold = -1;
    } logs[2];

    // Must run before the players' processes start, since they share the mapping by inheriting it.
    // Only plain atomics belong in here: a string or vector would point into the private memory of
    // one process.
    static SharedProgress* create() {
        return new (mmap(nullptr, sizeof(SharedProgress), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0))
            SharedProgress;
    }
    // Raises the stage but never lowers it, though several processes call this at once. If another
    // process gets in between, the failed exchange loads its value into before and the loop checks
    // again: with 5 stored meanwhile, reach(6) tries once more and reach(4) gives up.
    void reach(Stage now) {
        for (int before = stage;
             before < static_cast<int>(now) && !stage.compare_exchange_weak(before, static_cast<int>(now));) {
        }
    }
    bool hasReached(Stage which) const { return stage >= static_cast<int>(which); }
    bool isDone() const { return logs[0].ends >= 2 && logs[1].ends >= 2; }
};

// One of the two players. Each step depends only on what the screen shows, so the player also continues after a restart
// of the game.
class FriendPlayer {
  public:
    FriendPlayer(TestGame& game, SharedProgress& progress, const FaultCase& faultCase, bool isHost)
        : m_game(game),
          m_progress(progress),
          m_case(faultCase),
          m_log(progress.logs[isHost ? 0 : 1]),
          m_isHost(isHost) {}

    // Returns true both when all is done and when the player is killed; playCase judges only the
    // last process of each player.
    bool play() {
        if (!m_game.enterGame()) return reportFailure("doesn't get into the game");
        // Runs once per player, not once per process. A successor keeps the first amount and
        // doesn't set the cups again, which would hide a payment made before the kill.
        if (m_log.gold < 0) {
            m_game.runDebugCommands({"cup 9"});
            m_log.gold = gameDataPorx::inst()._data.coin;
        }
        m_lastContact = now();
        for (const double end = now() + 900; now() < end; m_game.run(0.03)) {
            recordProgress();
            // Comes after recordProgress(), so a moment first seen in this pass already triggers
            // the kill, before the player does anything more.
            if (isKilled()) return true;
            if (isInLobby() && m_progress.isDone()) return checkNothingWasPaid();
            if (!act()) return false;
        }
        return reportFailure("waits for ever");
    }

  private:
    static const FriendlyBattleData& invitation() { return FriendProxy::inst().data.friendlyBattleData; }
    static const PvpDataProxy& fight() { return PvpDataProxy::inst(); }
    static double now() { return engine::Clock::sinceStart(); }
    // The main view still counts as shown beneath the friend views and popups, which actInLobby()
    // relies on. Hence the fight, the waiting view and the result are ruled out one by one.
    bool isInLobby() const {
        return !GamePlayController::isInBattle && !m_game.shows("MatchingBattleView") &&
               !m_game.shows("FriendlyBattleOverView") && m_game.shows("BattleMainView");
    }
    bool reportFailure(const std::string& how) const {
        std::printf("%s: the %s %s\n", m_case.name().c_str(), m_isHost ? "host" : "guest", how.c_str());
        return false;
    }

    void recordProgress() {
        const auto isEnd = [](const RoundEvent& event) { return event.eventType == ERoundEventType::GameOver; };
        // The same flag gives two stages: the owner of the invitation has sent it, the other
        // player has seen it. In the second fight these calls change nothing, as the stage already
        // stands at Home.
        if (invitation().opening) m_progress.reach(invitation().owner ? Stage::Invited : Stage::Seen);
        if (m_game.shows("MatchingBattleView")) m_progress.reach(m_isHost ? Stage::Entering : Stage::Accepted);
        if (canDraw()) m_progress.reach(fight().RefreshData.roundData.roundId > 2 ? Stage::Middle : Stage::FirstLine);
        if (std::ranges::any_of(fight().RefreshData.roundEventList, isEnd)) m_progress.reach(Stage::FinalEvents);
        if (GamePlayController::isInBattle && fight().isOver) m_progress.reach(Stage::Result);
        if (m_game.shows("FriendlyBattleOverView/okBtn")) recordResult();
    }
    // Runs on every pass while the result is on the screen, and again in a successor, yet logs
    // each fight once because it compares with the last number in the log.
    void recordResult() {
        const std::string& room = fight().MatchResultData.roomKey;
        // Takes the number behind the first dash, so "a-17" gives 17. Without a dash, npos + 1
        // wraps to 0 and the text is read from its start.
        const int64_t which = std::atoll(room.c_str() + room.find('-') + 1);
        const int before = m_log.ends;
        if (before == SharedProgress::FightLog::most || (before > 0 && m_log.fight[before - 1] == which)) return;
        m_log.fight[before] = which;
        m_log.won[before] = fight().isWin;
        // Counted last, so that whoever sees the new count also finds the number and the winner in
        // place.
        ++m_log.ends;
        m_lastContact = now();
        m_progress.reach(Stage::Home);
    }
    bool isKilled() {
        const bool isThisPlayer = m_case.fault == (m_isHost ? BattleFault::HostKilled : BattleFault::GuestKilled);
        // The exchange comes last, so it happens only when the kill is really due. It gives false
        // just once, so the successor plays on.
        return isThisPlayer && m_progress.hasReached(m_case.stage) && !m_progress.isKilled.exchange(true);
    }
    bool checkNothingWasPaid() {
        const gameData& player = gameDataPorx::inst()._data;
        return (player.cup == 9 && player.coin == m_log.gold) || reportFailure("has paid for a friendly fight");
    }

    // Does at most one step per pass. If no branch fits, as in the waiting view, nothing is tapped
    // and m_lastContact stays, so the wait adds up.
    bool act() {
        if (isInLobby()) {
            // The player waited in a fight that never took place.
            if (now() - std::exchange(m_lastContact, now()) > 35) return reportFailure("sat before an empty seat");
            actInLobby();
        } else if (m_game.shows("FriendlyBattleOverView/okBtn")) {
            m_game.run(1);
            m_game.tap("FriendlyBattleOverView/okBtn");
        } else if (canDraw()) {
            m_lastContact = now();  // the rival is there
            m_game.drawLine(FightBot(m_game).longestLine());
        } else if (GamePlayController::isInBattle && fight().m_IsChooseHeroChallenge) {
            chooseHeroes();
        } else if (GamePlayController::isInBattle && !fight().RefreshData.roundEventList.empty()) {
            m_lastContact = now();
        }
        return true;
    }
    static void chooseHeroes() {
        const ChooseHeroData& draft = fight().m_CurChooseHeroData;
        const ChooseHero* const slots[] = {&draft.heroColour1, &draft.heroColour2, &draft.heroColour3,
                                           &draft.heroColour4};
        // Chooses for one slot per call. The next pass looks at the draft again and takes the next
        // slot of this player that is still empty.
        for (int colour = 1; colour <= 4; ++colour) {
            const ChooseHero& slot = *slots[colour - 1];
            if (slot.choseHeroId == 0 && slot.userId == fight().currPvpData.mSelfInfo.uRoleId)
                return PvpDataProxy::inst().ChooseHeroToFight(colour, slot.heroId1);
        }
    }

    // Does the next tap towards inviting the friend, or accepting the invitation.
    void actInLobby() {
        const bool isInvited = invitation().opening && !invitation().owner;
        // Holds again after the first fight, so the second one starts along the same path.
        const bool wantsToInvite = m_isHost && !invitation().opening && !m_progress.isDone();
        // The views are checked from the last one on the path to the first, because the earlier
        // ones may still be shown beneath.
        if (m_game.shows("FriendlyBattleView")) {
            m_game.run(0.5);
            m_game.tap(!wantsToInvite                     ? "FriendlyBattleView/closeBtn"
                       : m_case.mode == EMatchType::Fight ? "FriendlyBattleView/contentList/battle_1v1"
                                                          : "FriendlyBattleView/contentList/specialModeList/0");
            m_game.run(1);
        } else if (m_game.shows("FriendMenuView")) {
            m_game.run(0.5);
            wantsToInvite ? void(m_game.tap("FriendMenuView/friendlyBattleBtn")) : m_game.pressBack();
        } else if (m_game.shows("FriendView")) {
            m_game.run(0.5);
            if (isInvited) {
                // Accepts here if the invitation arrives while the list is open; otherwise the
                // button on the main view leads to it.
                m_game.tap("FriendView/friendBattleCom/acceptBtn");
            } else if (wantsToInvite && FriendProxy::inst().GetOnlineFriends().empty()) {
                m_game.run(2);
                // The friend may still be starting, so the list is requested again and judged in a
                // later pass.
                FriendProxy::inst().FriendDataRqst();
            } else if (!invitation().opening && isInLobby()) {
                // Checked again after the pause above, in which a fight may have begun.
                m_game.tap(wantsToInvite ? "FriendView/friendList/1" : "FriendView/closeBtn");
            }
        } else if (!uiWindowManager::inst().IsOnTop("MainView")) {
            m_game.run(0.5);
            if (isInLobby()) m_game.closePopup();
        } else if (isInvited) {
            m_game.tap("BattleMainView/invitationBtn");
        } else if (wantsToInvite) {
            m_game.tap("BattleMainView/otherBtn");
            m_game.run(0.5);
            m_game.tap("BattleMainView/friendsBtn");
        }
    }

    TestGame& m_game;
    SharedProgress& m_progress;
    const FaultCase m_case;
    SharedProgress::FightLog& m_log;
    const bool m_isHost;
    double m_lastContact = 0;  // seconds since the start when the rival last did something
};

// Whether bases have few hit points, so that fights are short.
bool hasWeakBases = false;
void weakenBase(server::Context&, const server::Room&, fight::FightParticipant& participant) {
    // The adjuster exists in the whole test program, so the flag keeps other fights as they are.
    if (hasWeakBases) participant.baseHp = 40;
}
const server::AdjustParticipant weakBaseAdjuster{&weakenBase};

// Returns the Unix second at which this mode opens next.
int64_t nextOpeningOf(EMatchType mode) {
    constexpr int64_t apart = 4LL * 86400, modes = 3;
    // Periods last four days and the modes take turns by period number modulo 3. Adding 1 always
    // leads to a future period: from period 5000 it is 5001, which leaves 0 and suits Mirror,
    // while the mode after it gets 5002. A mode outside the three from Mirror on, other than
    // Fight, would never end the loop.
    int64_t opening = engine::Clock::utcMilliseconds() / 1000 / apart + 1;
    while (mode != EMatchType::Fight &&
           opening % modes != static_cast<int>(mode) - static_cast<int>(EMatchType::Mirror))
        ++opening;
    return opening * apart + 3600;
}

bool playCase(const FaultCase& faultCase) {
    // The process number keeps test runs side by side out of each other's folders.
    const std::string folder = testing::TempDir() + "evening-" + std::to_string(getpid());
    SharedProgress& progress = *SharedProgress::create();
    OtherClients others;
    std::vector<int> last;
    for (const bool isHost : {true, false}) {
        OtherClients::Player player{
            .folder = folder + (isHost ? "/host" : "/guest"),
            .play = [&, isHost](TestGame& game) { return FriendPlayer(game, progress, faultCase, isHost).play(); }};
        last.push_back(others.add(player));
        if (faultCase.fault != (isHost ? BattleFault::HostKilled : BattleFault::GuestKilled)) continue;
        // The same player with the same folder is added again, to start once the first has ended.
        // Only the second number stays in last, so for HostKilled it holds the second host and the
        // guest.
        player.startAfter = last.back();
        last.back() = others.add(player);
    }
    hasWeakBases = true;
    TestGame game(others.hostOptions());
    // Set before the players start, so that the special mode is open when the host looks for it.
    engine::Clock::setUtcMilliseconds(1000 * nextOpeningOf(faultCase.mode));
    others.start(game);
    const auto isOver = [&] { return std::ranges::all_of(last, [&](int one) { return others.hasEnded(one); }); };
    // Also ends when both players have finished, as they may fail before the moment comes.
    game.waitFor([&] { return progress.hasReached(faultCase.stage) || isOver(); }, 900);
    if (faultCase.fault == BattleFault::AnswersLost) game.server().injectFaults({.dropShare = 1, .times = 2});
    if (faultCase.fault == BattleFault::ServerRestarts) game.restartServer();
    // Allows for a killed player and his successor, who play one after the other for up to 900
    // seconds each.
    EXPECT_TRUE(game.waitFor(isOver, 2000));
    for (const int one : last) EXPECT_TRUE(others.hasSucceeded(one));
    std::filesystem::remove_all(folder);

    const auto& [host, guest] = progress.logs;
    EXPECT_EQ(host.ends.load(), guest.ends.load()) << "somebody didn't learn how a fight ended";
    // Compares only entries that both have logged. Each pair must name the same fight and have
    // exactly one winner.
    for (int i = 0; i < std::min<int>(host.ends, guest.ends); ++i) {
        EXPECT_EQ(host.fight[i].load(), guest.fight[i].load());
        EXPECT_NE(host.won[i].load(), guest.won[i].load());
    }
    // Failed expectations stay within this process, so the result has to carry them to the test
    // that started it.
    return !testing::Test::HasFailure();
}

// Returns as many cases as HALFBOARD_EVENINGS asks for, spread over all modes, moments and faults.
std::vector<FaultCase> selectCases() {
    constexpr size_t defaultCount = 1, first = 11, step = 89;
    std::vector<FaultCase> all, chosen;
    for (const EMatchType mode :
         {EMatchType::Fight, EMatchType::Mirror, EMatchType::MysteryHero, EMatchType::ChooseHero})
        for (int stage = 0; stage < stages; ++stage)
            for (const BattleFault fault : {BattleFault::AnswersLost, BattleFault::HostKilled, BattleFault::GuestKilled,
                                            BattleFault::ServerRestarts})
                all.push_back({mode, static_cast<Stage>(stage), fault});
    const char* const setting = std::getenv("HALFBOARD_EVENINGS");
    const size_t count = setting ? static_cast<size_t>(std::atoi(setting)) : defaultCount;
    // 89 has no factor in common with 144, so no case comes twice. The first is 11,
    // FightAcceptedServerRestarts, then 100, MysteryResultAnswersLost, then 189 - 144 = 45,
    // MirrorAcceptedHostKilled. Larger counts are cut to 144.
    for (size_t i = 0; i < std::min(count, all.size()); ++i) chosen.push_back(all[(first + i * step) % all.size()]);
    return chosen;
}

class TwoFriendsDespiteFaults : public PlayTest, public testing::WithParamInterface<FaultCase> {};

}  // namespace

TEST_P(TwoFriendsDespiteFaults, FinishTwoFights) {
    // playCase moves the clock and leaves hasWeakBases set, so it mustn't run in the process of
    // other tests.
    EXPECT_TRUE(TestGame::runInOtherProcess([] { return playCase(GetParam()); }));
}
INSTANTIATE_TEST_SUITE_P(Evenings, TwoFriendsDespiteFaults, testing::ValuesIn(selectCases()),
                         [](const auto& info) { return info.param.name(); });
