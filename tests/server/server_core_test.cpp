// What all features use: contexts, scheduled jobs, lists and rewards.
#include <gtest/gtest.h>

#include <array>
#include <stdexcept>

#include "common/messages/player.h"
#include "common/messages/social.h"
#include "server/goals.h"
#include "server/handlers/chests.h"
#include "server/handlers/items.h"
#include "server/handlers/player_data.h"
#include "server/job.h"
#include "server/match/outcome.h"
#include "server/requests.h"
#include "tests/server/test_client.h"

using namespace server;

namespace {
// Filled by the trial job, and cleared whenever a LocalServer has been opened. It isn't part of a
// context, so a job that fails can't take back what it wrote here.
std::vector<std::string> finishedJobs;
int failuresLeft = 0;

struct TrialBook {
    int times = 0;
    FIELDS(TrialBook, times)
};
void runTrialJob(Context& context, const std::string& owner) {
    // The changes come before the possible failure, so that a failed run has something that must
    // be undone. The owner is noted only after it, which means that finishedJobs lists successful
    // runs alone.
    ++context.editBook<TrialBook>(owner).times;
    context.lists.set("trial", owner, 1);
    // The decrement returns the old value, so failuresLeft = 1 makes exactly one run throw and
    // leaves 0 for those after it.
    if (failuresLeft > 0 && failuresLeft--) throw std::runtime_error("a trial");
    finishedJobs.push_back(owner);
}
const Job<&runTrialJob> trialJob{"trial"};

std::vector<int> weeklyRuns;
// The last argument is the time for which the run was due, here the beginning of the week, and not
// the time at which it really ran.
void noteWeeklyRun(Context&, const std::string&, int at) {
    weeklyRuns.push_back(at);
}
// The period makes this job run each week without a call of schedule.
const Job<&noteWeeklyRun> weeklyJob{"trial week", week};

// A server that tests call directly instead of through the network.
struct LocalServer {
    // A database path lets several servers follow each other on the same data, as after restarts.
    // secondsLater sets the machine's clock for this start and may be negative, for a clock that
    // is behind.
    explicit LocalServer(const std::string& database = "", int secondsLater = 0) : serverState(options(database)) {
        // The time is in milliseconds. The multiplication needs 64 bits, since 52 weeks are over
        // 31 billion milliseconds.
        serverState.fixedTime = 1'800'000'000'000 + 1000LL * secondsLater;
        EXPECT_TRUE(openServerState(serverState));
        finishedJobs.clear();
    }
    static Options options(const std::string& database) {
        Options options = TestServer::options();
        options.database = database;
        return options;
    }
    std::string newPlayer() {
        Context context(serverState);
        const std::string id = context.players.createId("");
        // The record doesn't know its key by itself, so the id must also be stored in its field.
        context.editBook<Player>(id).id = id;
        context.save();
        return id;
    }
    void advanceTime(int seconds) {
        serverState.fixedTime += seconds * 1000LL;
        while (runJobs(serverState)) {
        }
    }
    ServerState serverState;
};

}  // namespace

TEST(ServerCore, AContextSavesAllItsChangesOrNone) {
    LocalServer testServer;
    const std::string id = testServer.newPlayer();
    // The first round drops its context without saving, and the second repeats the same changes
    // and saves them. Both use the same server, so anything left over from the first round would
    // show in the second.
    for (const bool isSaved : {false, true}) {
        {
            Context context(testServer.serverState);
            context.setPlayer(id);
            context.player->gem = 5;
            context.players.bindAccount("a login", id);
            context.players.createToken(id);
            context.lists.set("trial", id, 7);
            EXPECT_TRUE(context.lists.claimName("trial", "Wren", id));
            // Must be 1 in both rounds: the number taken by the unsaved context has to be free
            // again.
            EXPECT_EQ(context.lists.nextNumber("trial"), 1);
            context.schedule("trial", context.seconds() + 10, id);
            if (isSaved) context.save();
        }
        // A new context sees only what was really stored, and not the changes pending in the
        // previous one.
        Context context(testServer.serverState);
        context.setPlayer(id);
        EXPECT_EQ(context.player->gem == 5, isSaved);
        EXPECT_EQ(context.players.idByLogin("a login") == id, isSaved);
        EXPECT_EQ(context.lists.count("trial"), isSaved ? 1 : 0);
        EXPECT_EQ(context.scheduledAt("trial", id) != 0, isSaved);
    }
}

TEST(ServerCore, JobsRunInOrderAndOnceAlsoAfterARestart) {
    const TemporaryDatabase file("due");
    {
        LocalServer testServer(file.path);
        Context context(testServer.serverState);
        const int now = context.seconds();
        context.schedule("trial", now + 300, "third");
        context.schedule("trial", now + 100, "first");
        context.schedule("trial", now + 900, "second");
        // A job is identified by its name and its owner, so this replaces the time now + 900
        // instead of adding a second run.
        context.schedule("trial", now + 200, "second");  // reschedules the job
        context.schedule("trial", now + 100, "never");
        context.cancelJob("trial", "never");
        // A job name that nobody registered is a mistake in the program and must be reported at
        // once, not when the job would be due.
        EXPECT_THROW(context.schedule("a slip of the pen", now), std::logic_error);
        context.save();
    }
    {
        LocalServer testServer(file.path);
        testServer.advanceTime(99);
        EXPECT_TRUE(finishedJobs.empty());
        // Now 99 + 150 = 249 seconds have passed: the jobs at 100 and 200 are due, and the one at
        // 300 isn't.
        testServer.advanceTime(150);
        EXPECT_EQ(finishedJobs, (std::vector<std::string>{"first", "second"}));
    }
    // Opening this server clears finishedJobs. If the finished jobs were still in the database,
    // they would appear here again beside the third one.
    LocalServer testServer(file.path);
    testServer.advanceTime(1000);
    EXPECT_EQ(finishedJobs, std::vector<std::string>{"third"});
}

TEST(ServerCore, AFailedJobChangesNothingAndIsRepeated) {
    LocalServer testServer;
    {
        Context context(testServer.serverState);
        context.schedule("trial", context.seconds(), "bad");
        context.schedule("trial", context.seconds() + 1, "good");
        context.save();
    }
    // The bad job is due a second before the good one and so takes the only failure.
    failuresLeft = 1;
    testServer.advanceTime(1);
    EXPECT_EQ(finishedJobs, std::vector<std::string>{"good"});
    EXPECT_EQ(Context(testServer.serverState).readBook<TrialBook>("bad").times, 0);
    // The one entry is that of the good job. The entry which the bad job had set before it failed
    // must be gone.
    EXPECT_EQ(Context(testServer.serverState).lists.count("trial"), 1);
    // A failed job stays scheduled, and within this minute it must have been tried again.
    testServer.advanceTime(60);
    EXPECT_EQ(finishedJobs, (std::vector<std::string>{"good", "bad"}));
    EXPECT_EQ(Context(testServer.serverState).readBook<TrialBook>("bad").times, 1);
}

// A faulty job: it needs a requesting player, and jobs have none.
static void changeRequestingPlayer(Context& context) {
    context.change(Amount::Coin, 10);
}
static const Job<&changeRequestingPlayer> faultyJob{"mistaken"};

TEST(ServerCore, AJobThatNeedsARequestingPlayerDoesntStopOthers) {
    LocalServer testServer;
    {
        Context context(testServer.serverState);
        // Scheduled before the good job and for the same second, so that its failure could get in
        // the way of the other one.
        context.schedule("mistaken", context.seconds());
        context.schedule("trial", context.seconds(), "good");
        context.save();
    }
    testServer.advanceTime(1);
    EXPECT_EQ(finishedJobs, std::vector<std::string>{"good"});
}

TEST(ServerCore, PeriodicJobsRunWithoutBeingScheduled) {
    weeklyRuns.clear();
    LocalServer testServer;
    // No time passes, but the job for the current week hasn't run yet. It must run now, with the
    // past Monday as its time.
    testServer.advanceTime(0);
    const int monday = 1'799'625'600;  // 2027-01-11; the test begins on the 15th
    EXPECT_EQ(weeklyRuns, std::vector<int>{monday});
    // The server starts on Friday at 08:00 UTC. Two days later it is Sunday, still in the same
    // week, and one more day leads to Monday and the second run.
    testServer.advanceTime(2 * day);
    EXPECT_EQ(weeklyRuns.size(), 1u);
    testServer.advanceTime(day);
    EXPECT_EQ(weeklyRuns.size(), 2u);
    // Five Mondays pass in one jump, but the job runs only once, for the latest of them: monday +
    // 6 * week.
    testServer.advanceTime(5 * week);
    EXPECT_EQ(weeklyRuns, (std::vector<int>{monday, monday + week, monday + 6 * week}))
        << "one run must make up for all that were missed";
}

TEST(ServerCore, JobsStillRunAfterTheClockWasSetBack) {
    // From Friday 08:00, the shorter time leads to Monday 01:00, just into the next week. The
    // longer one is about a year.
    for (const int secondsAhead : {2 * day + 17 * hour, 52 * week}) {  // a Monday lies in both
        const TemporaryDatabase file("clock");
        {
            LocalServer testServer(file.path);
            testServer.advanceTime(secondsAhead);
            Context context(testServer.serverState);
            context.schedule("trial", context.seconds() + hour, "soon");
            context.save();
        }
        weeklyRuns.clear();
        // This server starts with the original time again, as if the clock had been set back. The
        // job "soon" is stored with a time that is now days or a year ahead, and it must still run
        // within a week.
        LocalServer testServer(file.path);
        testServer.advanceTime(week);
        EXPECT_EQ(weeklyRuns.size(), 1u) << secondsAhead;
        EXPECT_EQ(finishedJobs, std::vector<std::string>{"soon"}) << secondsAhead;
    }
}

// The machine's clock was a year ahead once. Since then, the server runs only at weekends.
TEST(ServerCore, TimeAdvancesByRealPausesAfterTheClockWasSetBack) {
    const TemporaryDatabase file("weekends");
    // The temporary server is destroyed at the end of the statement, and leaves a database that
    // has seen a time 52 weeks ahead.
    LocalServer(file.path).advanceTime(52 * week);
    int64_t before = 0;
    for (int weekend = 0; weekend < 4; ++weekend) {
        LocalServer testServer(file.path, weekend * week);
        // now() is the server's own time, which may differ from fixedTime, the clock of the
        // machine.
        const int64_t saturday = testServer.serverState.now();
        if (weekend > 0) {
            // The server ran for only 30 hours of that week, so the pause between two starts must
            // be counted in full as well.
            EXPECT_EQ(saturday - before, 1000LL * week);
        }
        before = saturday;
        testServer.advanceTime(30 * hour);
    }
}

TEST(ServerCore, TimeNeverGoesBackBetweenRestartsAfterTheClockWasSetBack) {
    // With pauses of 2 days, the five starts lie on days 0 to 8, and the machine's clock overtakes
    // a server that is 4 or 7 days ahead. With 364 days ahead it never does, as even pauses of 60
    // days only reach day 240.
    for (const int daysAhead : {4, 7, 364})
        for (const int pauseDays : {2, 5, 60}) {
            const TemporaryDatabase file("restarts");
            LocalServer(file.path).advanceTime(daysAhead * day);
            int64_t before = 0;
            for (int start = 0; start < 5; ++start) {
                LocalServer testServer(file.path, start * pauseDays * day);
                EXPECT_GE(testServer.serverState.now(), before)
                    << daysAhead << " days ahead, " << pauseDays << " apart";
                testServer.advanceTime(2 * hour);
                // Taken at the end of each run and not at its start, so the next server mustn't
                // begin earlier than the previous one stopped.
                before = testServer.serverState.now();
            }
        }
}

// The machine's clock was ten weeks behind for one evening.
TEST(ServerCore, TimeDoesNotJumpAheadWhenTheClockIsRightAgain) {
    const TemporaryDatabase file("repaired_clock");
    LocalServer(file.path).advanceTime(2 * hour);
    LocalServer(file.path, -67 * day).advanceTime(2 * hour);
    LocalServer testServer(file.path, day);
    // The stored times suggest a long pause after the evening with the wrong clock, but most of it
    // never happened. The server may end up at most a week ahead of the machine.
    EXPECT_LE(testServer.serverState.now() - testServer.serverState.fixedTime, 1000LL * week);
}

TEST(ServerCore, AListReturnsItsBestAndNearestEntries) {
    LocalServer testServer;
    Lists& lists = testServer.serverState.lists;
    // In order, these are b and d with 30, c with 20, a with 10 and e with 5. b is ahead of d
    // because it was set first.
    const std::pair<const char*, int> values[] = {{"a", 10}, {"b", 30}, {"c", 20}, {"d", 30}, {"e", 5}};
    for (const auto& [id, value] : values) lists.set("trial", id, value);
    lists.set("another", "z", 99);
    const auto ids = [](const std::vector<ListEntry>& list) {
        std::string text;
        for (const ListEntry& one : list) text += one.id;
        return text;
    };
    EXPECT_EQ(ids(lists.bestEntries("trial", 3)), "bdc") << "of entries with equal values, the first one is ahead";
    // The last argument skips the three best entries, which leaves a and e.
    EXPECT_EQ(ids(lists.bestEntries("trial", 3, 3)), "ae");
    lists.set("trial", "b", 30);
    EXPECT_EQ(lists.position("trial", "b"), 1) << "setting the same value must not change the position";
    EXPECT_EQ(lists.position("trial", "d"), 2);
    EXPECT_EQ(lists.position("trial", "e"), 5);
    // Positions start at 1, so 0 can stand for an id that isn't in the list.
    EXPECT_EQ(lists.position("trial", "nobody"), 0);
    // The distances from 12 are 2 for a, 7 for e, 8 for c and 18 for b and d. The three nearest
    // are returned from the highest value to the lowest, not by distance.
    EXPECT_EQ(ids(lists.nearestEntries("trial", 12, 3)), "cae");
    EXPECT_EQ(ids(lists.nearestEntries("trial", 100, 2)), "bd");
    // Adds to the value instead of replacing it: 5 + 100 = 105, which puts e first.
    lists.increase("trial", "e", 100);
    EXPECT_EQ(ids(lists.bestEntries("trial", 1)), "e");
    lists.remove("trial", "e");
    EXPECT_EQ(lists.count("trial"), 4);
    lists.clear("trial");
    EXPECT_EQ(lists.count("trial"), 0);
    EXPECT_EQ(lists.count("another"), 1);
}

TEST(ServerCore, AClearedListLeavesNothingInTheDatabase) {
    LocalServer testServer;
    Lists& lists = testServer.serverState.lists;
    for (int i = 0; i < 1000; ++i) lists.set("season", std::to_string(i), i);
    lists.clear("season");
    // This id was among the cleared entries. The new entry must survive, even if the old ones are
    // only deleted from the database later.
    lists.set("season", "5", 7);
    EXPECT_EQ(lists.count("season"), 1);
    testServer.serverState.database.commit();
    testServer.advanceTime(hour);
    // Counts the rows of the whole table, so rows of the cleared list that lists.count no longer
    // reports would show here.
    EXPECT_EQ(testServer.serverState.database.select("SELECT COUNT(*) FROM listing")[0][0], "1");
}

TEST(ServerCore, ANameCanBeClaimedByOneOwner) {
    LocalServer testServer;
    Lists& lists = testServer.serverState.lists;
    EXPECT_TRUE(lists.claimName("trial", "Wild Geese", "1"));
    // Upper and lower case and spaces make no difference to a name, including the wide space
    // U+3000.
    for (const char* same : {"Wild Geese", "wild geese", "WILDGEESE ", "Wild\u3000Geese"})
        EXPECT_FALSE(lists.claimName("trial", same, "2")) << same;
    EXPECT_TRUE(lists.claimName("trial", "wild GEESE", "1"))
        << "an owner must be able to change the spelling of the name";
    EXPECT_TRUE(lists.claimName("trial", "Дикие Гуси", "2"));
    // Names are unique only within one list, so another list can give the same name to another
    // owner.
    EXPECT_TRUE(lists.claimName("another", "Wild Geese", "2"));
    EXPECT_EQ(lists.searchByName("trial", "GEE", 10).at(0).id, "1");
    EXPECT_EQ(lists.searchByName("trial", "гуси", 10).at(0).name, "Дикие Гуси");
    // In an SQL LIKE pattern, a percent sign matches any text. In a search it must only find names
    // that contain this character.
    EXPECT_TRUE(lists.searchByName("trial", "%", 10).empty());
    // Claiming a new name gives up the owner's previous one.
    EXPECT_TRUE(lists.claimName("trial", "Tame Geese", "1"));
    EXPECT_TRUE(lists.claimName("trial", "Wild Geese", "3")) << "the previous name must be free again";
}

TEST(ServerCore, AStrongerRivalBringsMoreCupsAndCostsFewer) {
    LocalServer testServer;
    Context context(testServer.serverState);
    Player player;
    player.rank = 9;
    player.cup = 900;
    EXPECT_EQ(cupChange(context, player, true, -200), 40);
    EXPECT_EQ(cupChange(context, player, false, -200), -18);
}

// Players of low ranks can't get rare and legendary cards, so rewards contain others instead.
TEST(ServerCore, RewardsContainTheCardsThatWereShown) {
    for (const int cups : {0, 100, 200, 900}) {
        LocalServer testServer;
        Context context(testServer.serverState);
        context.setPlayer(testServer.newPlayer());
        Player& player = *context.player;
        // Goes through the context instead of setting player.cup, so that what depends on the
        // cups, such as the rank, follows.
        context.change(Amount::Cup, cups);
        const auto byQuality = [&](const std::vector<OneItem>& items) {
            std::array<int, 4> cards{};
            for (const OneItem& item : items) {
                // Items 11 to 13 stand for any card of quality 1 to 3, so subtracting 10 gives the
                // index. For other items the quality comes from the table of heroes, and at()
                // throws if it doesn't fit into the array.
                const bool isAny = item.itemId >= 11 && item.itemId <= 13;
                const int quality = context.tables.number("hero_mobile", item.itemId, "quality");
                cards.at(static_cast<size_t>(isAny ? item.itemId - 10 : quality)) += item.count;
            }
            cards[0] = 0;  // items that are no cards
            return cards;
        };
        const std::vector<OneItem> reward = {{11, 100}, {12, 60}, {3, 230}, {13, 20}};
        // Must be called before the reward is given, since it says what the player will be shown
        // beforehand.
        const std::vector<OneItem> shown = withUsefulItems(context, player, reward);
        EXPECT_EQ(byQuality(shown), byQuality(giveReward(context, player, reward).items)) << cups;
        if (cups == 0) {
            // Without cups, the cards of quality 2 and 3 are replaced by those of quality 1, at 4
            // and 20 for one: 100 + 240 + 400 = 740.
            EXPECT_EQ(byQuality(shown)[1], 100 + 4 * 60 + 20 * 20) << "the other cards must have the same value";
        }
        for (const int chest : {10107, 10201, 10211, 10221}) {
            // The counts are taken before the chest is opened, because they are a promise that the
            // opening has to keep.
            const SpecialCardCounts promised = countSpecialCards(context, player, chest);
            const auto found = byQuality(openChest(context, player, chest));
            EXPECT_EQ((std::pair{promised.rare, promised.legend}), (std::pair{found[2], found[3]}))
                << chest << " " << cups;
        }
    }
}

TEST(ServerCore, PackagesInRewardsAreOpenedAtOnce) {
    LocalServer testServer;
    const std::string id = testServer.newPlayer();
    Context context(testServer.serverState);
    context.setPlayer(id);
    // A reference to the player in the context, so it shows the new amounts after each reward
    // without being read again.
    const Player& player = *context.player;
    const auto give = [&](int item, int count) { return giveReward(context, *context.player, item, count); };

    // So many cups lead to a high rank, where no card has to be replaced and the league is above
    // the first.
    context.change(Amount::Cup, 100'000);
    const int coin = player.coin;
    EXPECT_EQ(give(2, 100).items.size(), 1u);
    EXPECT_EQ(player.coin, coin + 100);

    const Reward runes = give(static_cast<int>(EItemId::RuneBundle), 10);
    EXPECT_EQ(runes.items.size(), 4u);
    // The 10 runes are spread over the four colours, and their sum must be the number given.
    EXPECT_EQ(player.runes.spriteRed + player.runes.spriteYellow + player.runes.spriteBlue + player.runes.spriteGreen,
              10);

    int cards = 0;
    for (const OneItem& card : give(static_cast<int>(EItemId::RareCard), 7).items) {
        EXPECT_EQ(context.tables.number("hero_mobile", card.itemId, "quality"), 2);
        cards += card.count;
    }
    EXPECT_EQ(cards, 7);

    const int league = context.tables.number("rank_mobile", player.rank, "group");
    // In the first league, 10200 + 1 would be the id that was given, and the check below couldn't
    // tell whether the chest was replaced.
    ASSERT_GT(league, 1);
    EXPECT_EQ(give(10201, 1).chestId, 10200 + league) << "the chest must be that of the player's league";
    EXPECT_EQ(give(10203, 1).chestId, 10203);

    const int keys = player.chestKeys;
    // Two chests with 2 keys each must bring 4 keys, so the count of a chest mustn't be ignored.
    const Reward chest = give(19107, 2);  // contains 2 keys
    EXPECT_EQ(player.chestKeys, keys + 4);
    EXPECT_FALSE(context.editBook<ItemBook>().find(19107)) << "a chest must be opened instead of stored";

    constexpr int frame = 50106;
    const int gems = player.gem;
    // Both frames come in the same reward, so the second must be recognized as owned although
    // nothing has been saved in between. The reply still shows two items.
    EXPECT_EQ(giveReward(context, *context.player, {{frame, 1}, {frame, 1}}).items.size(), 2u);
    EXPECT_EQ(context.editBook<ItemBook>().find(frame)->count, 1);
    EXPECT_EQ(player.gem, gems + gemsForOwnedAvatar) << "the second frame must become gems";

    const int before = player.coin;
    // Only {2, 50} is valid. The others have an unknown id or a count that isn't positive and must
    // be skipped without spoiling the rest. If -30 were counted, the coins would rise by 20
    // instead of 50.
    const Reward invalid =
        giveReward(context, *context.player, {{2, 50}, {2, -30}, {99999, 3}, {-1, 5}, {3, 0}, {10201, -1}});
    EXPECT_EQ(invalid.items.size(), 1u);
    EXPECT_EQ(player.coin, before + 50);
    EXPECT_FALSE(context.editBook<ItemBook>().find(99999)) << "unknown items must not be stored";
}

TEST(ServerCore, EachNewRankGivesOneChest) {
    TestServer server;
    TestClient player(server, "one");
    // Losing 50 cups and winning them back passes the same ranks again, which must not bring their
    // chests a second time.
    for (const char* command : {"cup 100", "cup -50", "cup 50"})
        player.runDebugCommand(command);  // reaches ranks 2 and 3
    // The second login must find the same two chests, and not two more.
    for (int login = 0; login < 2; ++login) {
        player.logIn("one");
        int chests = 0;
        for (const OneMail& letter : player.ask<GC_Mail_List_Rspd>(CG_Mail_List_Rqst()).mailList)
            for (const OneItem& gift : letter.itemList) chests += gift.itemId == 10109 ? gift.count : 0;
        EXPECT_EQ(chests, 2) << "without a fight, the chests must come by mail";
    }
}

TEST(ServerCore, ALentItemExpires) {
    LocalServer testServer;
    const std::string id = testServer.newPlayer();
    const int frame = 50102;
    {
        Context context(testServer.serverState);
        context.setPlayer(id);
        lendItem(context, *context.player, frame, 100);
        // Lending the same item again extends the loan, so the two periods of 100 seconds make
        // 200. The frame must still be there after 150 seconds and be gone after 201.
        lendItem(context, *context.player, frame, 100);
        context.player->headFrame = frame;
        context.save();
    }
    testServer.advanceTime(150);
    EXPECT_EQ(Context(testServer.serverState).readBook<Player>(id).headFrame, frame);
    testServer.advanceTime(51);
    // The player was wearing the frame, so its end must also take it off, and not only remove it
    // from the items.
    EXPECT_EQ(Context(testServer.serverState).readBook<Player>(id).headFrame, 0);
    EXPECT_FALSE(Context(testServer.serverState).editBook<ItemBook>(id).find(frame));
}

TEST(ServerCoreDeathTest, TheServerDoesntStartWithDuplicateNames) {
    EXPECT_EQ(findDuplicateName(), "");
    const auto start = [] {
        ServerState serverState(LocalServer::options(""));
        // Exit code 0 means that the server refused to start. If it started in spite of the
        // duplicate, the code would be 1 and the checks below would fail.
        std::exit(openServerState(serverState) ? 1 : 0);
    };
    const auto withDuplicateBook = [&] {
        // The registration lasts as long as the process. EXPECT_EXIT runs the statement in a
        // process of its own, so the duplicate doesn't affect the other tests.
        static const RegisteredBookClass another(Player::recordType());
        start();
    };
    const auto withDuplicateJob = [&] {
        static const Job<&noteWeeklyRun> another{"trial"};
        start();
    };
    EXPECT_EXIT(withDuplicateBook(), testing::ExitedWithCode(0), "");
    EXPECT_EXIT(withDuplicateJob(), testing::ExitedWithCode(0), "");
}

TEST(ServerCore, ReadingABookSavesNothing) {
    LocalServer testServer;
    {
        Context context(testServer.serverState);
        EXPECT_EQ(context.readBook<ChestBook>("nobody").slots.size(), 4u)
            << "a new record must have its initial values";
        EXPECT_FALSE(context.hasChanges());
        context.save();
    }
    // Looks into the database itself, because reading through a context would return the initial
    // values even without a record.
    EXPECT_FALSE(testServer.serverState.players.readRecord("nobody", "ChestBook"));
}

TEST(Server, AFailingRequestChangesNothing) {
    TestServer server;
    TestClient player(server, "one");
    const int coin = player.data().coin;
    player.runOnServer([](Context& context) { context.schedule("trial", context.seconds() + 5, "by command"); });
    finishedJobs.clear();
    server.advanceTime(5);
    // Changes the coins before it fails, so that there is something to undo. The command "test"
    // below runs this code within a normal request.
    codeForServer = [](Context& context) {
        context.change(Amount::Coin, 1000);
        throw std::runtime_error("a trial");
    };
    player.ask<GC_GM_Cmd_Rspd>(CG_GM_Cmd_Rqst{.command = "test"});
    EXPECT_TRUE(player.received<GC_Server_Error_Rspd>());
    EXPECT_EQ(finishedJobs, std::vector<std::string>{"by command"}) << "due jobs must run although the request fails";
    player.ask<GC_Heartbeat_Rspd>(CG_Heartbeat_Rqst());
    // The job had been completed in the failed request, so the next request must not run it again.
    EXPECT_EQ(finishedJobs.size(), 1u);
    EXPECT_EQ(player.data().coin, coin);
}

// The two parts below are registered for the whole program and take part in all logins, so they
// may fail only while this is set.
static bool loginPartFails = false;
static void failAtLogin(Context&) {
    if (loginPartFails) throw std::runtime_error("a trial");
}
static const AtLogin failingLoginPart{&failAtLogin, -20};
static const PlayerDataPart failingPlayerDataPart{[](Context& context, GC_User_Data_Rspd&) { failAtLogin(context); },
                                                  -20};

TEST(Server, AFailingFeatureDoesntPreventLogins) {
    TestServer server;
    loginPartFails = true;
    // The constructor already logs in, so the failure must be switched on before it and off right
    // after it.
    TestClient player(server, "one");
    loginPartFails = false;
    EXPECT_NE(player.token, "");
    EXPECT_TRUE(player.received<GC_User_Data_Rspd>()) << "the data of other features must still be sent";
}

TEST(Server, AfterARestartAllDataIsSentAgain) {
    RestartableServer server;
    TestClient player(*server, "one");
    player.runDebugCommand("gem 7");
    server.restart();
    // A heartbeat without a confirmation makes the server send everything again, since it can't
    // know whether the previous reply arrived.
    for (int answer = 0; answer < 2; ++answer) {  // the first reply is lost
        player.ask<GC_Heartbeat_Rspd>(CG_Heartbeat_Rqst());
        ASSERT_TRUE(player.received<GC_User_Data_Rspd>()) << "the reply must contain all that a login sends";
    }
    // With heartbeat = 1 the client confirms that it has the data, and the reply must then contain
    // the answer to the heartbeat alone.
    player.ask<GC_Heartbeat_Rspd>(CG_Heartbeat_Rqst{.heartbeat = 1});
    EXPECT_EQ(player.replies.size(), 1u);
}

TEST(Server, TimeAddedByADebugCommandIsKeptAfterARestart) {
    RestartableServer server;
    TestClient player(*server, "one");
    const int now = player.ask<GC_Heartbeat_Rspd>(CG_Heartbeat_Rqst()).timestamp;
    player.runDebugCommand("time 86400");
    EXPECT_EQ(player.ask<GC_Heartbeat_Rspd>(CG_Heartbeat_Rqst()).timestamp, now + day);
    server.restart();
    // The clock of the machine doesn't include the added day, so the restarted server must have
    // stored the difference.
    EXPECT_EQ(player.ask<GC_Heartbeat_Rspd>(CG_Heartbeat_Rqst()).timestamp, now + day);
}
