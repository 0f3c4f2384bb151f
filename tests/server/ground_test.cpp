// What features stand on: contexts that are kept whole, what happens by time, lists over all, rewards.
#include <gtest/gtest.h>

#include <array>
#include <stdexcept>

#include "common/messages/player.h"
#include "common/messages/social.h"
#include "server/answer.h"
#include "server/goals.h"
#include "server/handlers/chests.h"
#include "server/handlers/items.h"
#include "server/handlers/player_data.h"
#include "server/job.h"
#include "server/match/outcome.h"
#include "tests/server/caller.h"

using namespace server;

namespace {
// Owners whose trial run got to its end, in the order they ran. The tests schedule "trial", let
// Ground::pass run what is due and then read this. It is shared by all tests and cleared by
// Ground's constructor, so a second Ground in one test starts the record afresh.
std::vector<std::string> happened;
// How many of the next trial runs throw. Each failing run counts it down, so a test sets 1 and the
// repetition succeeds.
int failures = 0;

// Counts the runs for one owner, to show whether a failed run left anything behind.
struct TrialBook {
    int times = 0;
    FIELDS(TrialBook, times)
};
// Writes to a book and to a list before it may throw, so that a failure has something to undo. The
// entry in happened comes last, because a plain vector would not be rolled back with the context.
void trial(Context& context, const std::string& owner) {
    ++context.book<TrialBook>(owner).times;
    context.lists.set("trial", owner, 1);
    // With failures at 1 the run throws and leaves 0. At 0 the first test stops the decrement, so
    // the count does not go below zero.
    if (failures > 0 && failures--) throw std::runtime_error("a trial");
    happened.push_back(owner);
}
const Job<&trial> trials{"trial"};

// Sees commands of other names too and leaves known untouched for them. "trial 5" schedules the
// job five seconds ahead under the owner "by command".
void tryLater(Context& context, const std::string& name, int seconds, bool& known) {
    if (name != "trial") return;
    context.schedule("trial", context.seconds() + seconds, "by command");
    known = true;
}
const DebugCommand later{&tryLater};

// Start of the period each weekly run was told. Ground does not clear it, so a test that reads it
// has to clear it first.
std::vector<int> weeks;
void weekly(Context&, const std::string&, int at) {
    weeks.push_back(at);
}
// Given a period, this job needs no call of schedule.
const Job<&weekly> trialWeeks{"trial week", week};

// A world without a wire.
struct Ground {
    // The clock is set before the world opens, in milliseconds, while later is in seconds. Opening
    // the same database again puts setTime back to this start, which is how the clock tests turn a
    // clock back.
    explicit Ground(const std::string& database = "", int later = 0) : world(options(database)) {
        world.setTime = 1'800'000'000'000 + 1000LL * later;
        EXPECT_TRUE(openWorld(world));
        happened.clear();
    }
    // Static, since it is called while world is still being constructed, and by the death test
    // without any Ground.
    static Options options(const std::string& database) {
        Options options = TestServer::options();
        options.database = database;
        return options;
    }
    // Saves in a context of its own, so that the contexts a test opens afterwards find the player.
    std::string newPlayer() {
        Context context(world);
        const std::string id = context.players.create("");
        context.book<Player>(id).id = id;
        context.save();
        return id;
    }
    // Jumps ahead in one step, then runs until nothing is due. A job scheduled for the present
    // moment by another job therefore still runs in the same pass. The factor is LL because 52
    // weeks in milliseconds do not fit an int.
    void pass(int seconds) {
        world.setTime += seconds * 1000LL;
        while (runDue(world)) {
        }
    }
    World world;
};

}  // namespace

TEST(Ground, AContextIsKeptWholeOrNotAtAll) {
    Ground ground;
    const std::string id = ground.newPlayer();
    // The unsaved round has to come first: after a saved one the gems, the login and the list
    // entry would be there anyway.
    for (const bool isSaved : {false, true}) {
        {
            // The inner block ends this context before the next one looks at what is left of its
            // work.
            Context context(ground.world);
            context.enter(id);
            context.player->gem = 5;
            context.players.bind("a login", id);
            context.players.newToken(id);
            context.lists.set("trial", id, 7);
            EXPECT_TRUE(context.lists.take("trial", "Wren", id));
            // It is 1 in the second round as well, so the number drawn in the unsaved round was
            // given back.
            EXPECT_EQ(context.lists.next("trial"), 1);
            context.schedule("trial", context.seconds() + 10, id);
            if (isSaved) context.save();
        }
        Context context(ground.world);
        context.enter(id);
        EXPECT_EQ(context.player->gem == 5, isSaved);
        EXPECT_EQ(context.players.byLogin("a login") == id, isSaved);
        EXPECT_EQ(context.lists.count("trial"), isSaved ? 1 : 0);
        EXPECT_EQ(context.scheduledAt("trial", id) != 0, isSaved);
    }
}

TEST(Ground, WhatIsDueHappensInItsOrderAndOnceAlsoAfterARestart) {
    const PlayersFile file("due");
    {
        // The block closes this world before the next one opens the same file.
        Ground ground(file.path);
        Context context(ground.world);
        const int now = context.seconds();
        context.schedule("trial", now + 300, "third");
        context.schedule("trial", now + 100, "first");
        context.schedule("trial", now + 900, "second");
        // A job and its owner make one appointment, so this replaces the one at 900 and "second"
        // comes before "third".
        context.schedule("trial", now + 200, "second");  // moves it
        context.schedule("trial", now + 100, "never");
        context.cancelJob("trial", "never");
        // A name that no Job carries is refused at once, not when its time comes.
        EXPECT_THROW(context.schedule("a slip of the pen", now), std::logic_error);
        context.save();
    }
    {
        Ground ground(file.path);
        ground.pass(99);
        EXPECT_TRUE(happened.empty());
        // Now 249 seconds have passed: 100 and 200 are due, 300 is not.
        ground.pass(150);
        EXPECT_EQ(happened, (std::vector<std::string>{"first", "second"}));
    }
    Ground ground(file.path);
    ground.pass(1000);
    // Only "third" is left. The first two ran before the restart and do not come again.
    EXPECT_EQ(happened, std::vector<std::string>{"third"});
}

TEST(Ground, WhatFailsTakesNothingAndComesAgain) {
    Ground ground;
    {
        Context context(ground.world);
        context.schedule("trial", context.seconds(), "bad");
        context.schedule("trial", context.seconds() + 1, "good");
        context.save();
    }
    // "bad" is due a second earlier than "good", so the one failure falls on it.
    failures = 1;
    ground.pass(1);
    EXPECT_EQ(happened, std::vector<std::string>{"good"});
    EXPECT_EQ(Context(ground.world).readBook<TrialBook>("bad").times, 0);
    // The one entry is that of "good". What "bad" had set before it threw is gone, like its count
    // in the book.
    EXPECT_EQ(Context(ground.world).lists.count("trial"), 1);
    ground.pass(60);
    EXPECT_EQ(happened, (std::vector<std::string>{"good", "bad"}));
    EXPECT_EQ(Context(ground.world).readBook<TrialBook>("bad").times, 1);
}

// Nobody asks when something is due.
static void takeForARequest(Context& context) {
    context.change(Amount::Coin, 10);
}
static const Job<&takeForARequest> mistaken{"mistaken"};

TEST(Ground, WhoeverTakesTimeForAPlayerFailsAlone) {
    Ground ground;
    {
        Context context(ground.world);
        context.schedule("mistaken", context.seconds());
        context.schedule("trial", context.seconds(), "good");
        context.save();
    }
    ground.pass(1);
    EXPECT_EQ(happened, std::vector<std::string>{"good"});
}

TEST(Ground, EverybodyInAListGetsItOnce) {
    Ground ground;
    {
        Context context(ground.world);
        // Set out of order on purpose: the runs below go by id, not by the order of entry.
        for (const char* id : {"c", "a", "b"}) context.lists.set("guests", id, 1);
        context.scheduleForAll("trial", context.seconds() + 5, "guests");
        context.save();
    }
    ground.pass(4);
    EXPECT_TRUE(happened.empty());
    // Hits "a", the first by id. The others get theirs in the same pass, and "a" follows when it
    // is tried again.
    failures = 1;
    ground.pass(1);
    EXPECT_EQ(happened, (std::vector<std::string>{"b", "c"})) << "one that fails holds nobody up";
    ground.pass(60);
    EXPECT_EQ(happened, (std::vector<std::string>{"b", "c", "a"}));
    ground.pass(1000);
    EXPECT_EQ(happened.size(), 3u);
}

TEST(Ground, PeriodsBeginByThemselves) {
    weeks.clear();
    Ground ground;
    // No time passes, yet the week that is already running gets its run, with its Monday as the
    // start.
    ground.pass(0);
    const int monday = 1'799'625'600;  // 2027-01-11, and the world stands at the 15th
    EXPECT_EQ(weeks, std::vector<int>{monday});
    // The world starts on Friday at 08:00 UTC. Two days later it is Sunday, still the same week;
    // one more day leads over Monday midnight.
    ground.pass(2 * day);
    EXPECT_EQ(weeks.size(), 1u);
    ground.pass(day);
    EXPECT_EQ(weeks.size(), 2u);
    // Five weeks go by in one step, and there is a single run, which is told the start of the
    // newest week and not of the first one missed.
    ground.pass(5 * week);
    EXPECT_EQ(weeks, (std::vector<int>{monday, monday + week, monday + 6 * week})) << "one makes up for those missed";
}

TEST(Ground, TimeGoesOnWhenAWrongClockWasSetRight) {
    // From Friday 08:00 the first value leads to Monday 01:00, just into a new week. The second is
    // a year too far.
    for (const int ahead : {2 * day + 17 * hour, 52 * week}) {  // over a Monday
        const PlayersFile file("clock");
        {
            Ground ground(file.path);
            ground.pass(ahead);
            Context context(ground.world);
            context.schedule("trial", context.seconds() + hour, "soon");
            context.save();
        }
        // Forgets the runs from before the restart, so only those under the corrected clock count.
        weeks.clear();
        Ground ground(file.path);
        // With 52 weeks, "soon" is due almost a year after the time this Ground sets, and still it
        // has to come within this week, along with exactly one Monday.
        ground.pass(week);
        EXPECT_EQ(weeks.size(), 1u) << ahead;
        EXPECT_EQ(happened, std::vector<std::string>{"soon"}) << ahead;
    }
}

// His clock was ahead by a year once, and he plays at weekends.
TEST(Ground, TimeGoesOnFromWeekendToWeekendAfterAWrongClock) {
    const PlayersFile file("weekends");
    // The unnamed Ground is gone at the end of this line, so the file is free for the loop.
    Ground(file.path).pass(52 * week);
    int64_t before = 0;
    for (int weekend = 0; weekend < 4; ++weekend) {
        Ground ground(file.path, weekend * week);
        const int64_t saturday = ground.world.now();
        if (weekend > 0) {
            // A week between two starts has to be a week for the world too: the 30 hours played
            // must not be added to it, nor may time stand still.
            EXPECT_EQ(saturday - before, 1000LL * week);
        }
        before = saturday;
        ground.pass(30 * hour);
    }
}

// The rename makes the ended season the list to be paid, so it has to come before the scheduling.
static void endSeason(Context& context) {
    context.lists.rename("season", "last season");
    context.scheduleForAll("trial", context.seconds(), "last season");
}
static const Job<&endSeason> seasonEnd{"trial season"};

TEST(Ground, ASeasonIsPaidThoughTheServerWasDownUntilTheNextOneEnded) {
    Ground ground;
    {
        Context context(ground.world);
        // Still unpaid from the season before, while "d" and "e" are in the running one.
        for (const char* id : {"a", "b", "c"}) context.lists.set("last season", id, 1);
        for (const char* id : {"d", "e"}) context.lists.set("season", id, 1);
        context.scheduleForAll("trial", context.seconds() + 1, "last season");
        context.schedule("trial season", context.seconds() + 4 * week);
        context.save();
    }
    // Both appointments are overdue at once. They run in the order of their times, so "a" to "c"
    // are paid before endSeason puts the next season in their list's place.
    ground.pass(5 * week);
    EXPECT_EQ(happened, (std::vector<std::string>{"a", "b", "c", "d", "e"}));
}

TEST(Ground, AListKnowsWhoIsBestAndNear) {
    Ground ground;
    Lists& lists = ground.world.lists;
    const std::pair<const char*, int> values[] = {{"a", 10}, {"b", 30}, {"c", 20}, {"d", 30}, {"e", 5}};
    for (const auto& [id, value] : values) lists.set("trial", id, value);
    // An entry with a higher value in another list, which must not show up in any answer about
    // "trial".
    lists.set("another", "z", 99);
    const auto ids = [](const std::vector<Listed>& list) {
        std::string text;
        for (const Listed& one : list) text += one.id;
        return text;
    };
    EXPECT_EQ(ids(lists.best("trial", 3)), "bdc") << "of equals the first is ahead";
    // Passes over the first three and gives what remains, which is fewer than asked for.
    EXPECT_EQ(ids(lists.best("trial", 3, 3)), "ae");
    // Setting the same value again must not put "b" behind its equal "d".
    lists.set("trial", "b", 30);
    EXPECT_EQ(lists.place("trial", "b"), 1) << "nothing has changed";
    EXPECT_EQ(lists.place("trial", "d"), 2);
    EXPECT_EQ(lists.place("trial", "e"), 5);
    // Places count from 1, so 0 means not in the list.
    EXPECT_EQ(lists.place("trial", "nobody"), 0);
    // The nearest to 12 are "a" at distance 2, "e" at 7 and "c" at 8. They come sorted by value,
    // not by distance.
    EXPECT_EQ(ids(lists.near("trial", 12, 3)), "cae");
    EXPECT_EQ(ids(lists.near("trial", 100, 2)), "bd");
    // Adds to the 5 it has, and 105 puts it ahead of all.
    lists.add("trial", "e", 100);
    EXPECT_EQ(ids(lists.best("trial", 1)), "e");
    lists.remove("trial", "e");
    EXPECT_EQ(lists.count("trial"), 4);
    lists.clear("trial");
    EXPECT_EQ(lists.count("trial"), 0);
    EXPECT_EQ(lists.count("another"), 1);
}

TEST(Ground, ASeasonGoesOnWhileTheLastOneIsPaid) {
    Ground ground;
    Lists& lists = ground.world.lists;
    // Each rename takes the place of the list that had the name before. "x" and "y" must not be in
    // the count of 1000 below.
    for (const char* seasonOfThePast : {"x", "y"}) {
        lists.set("season", seasonOfThePast, 1);
        lists.rename("season", "last season");
    }
    for (int i = 0; i < 1000; ++i) lists.set("season", std::to_string(i), i);
    lists.rename("season", "last season");
    // Starts a new season under the old name. The 5 in the renamed list has to stay as it is.
    lists.set("season", "5", 7);
    EXPECT_EQ(lists.count("last season"), 1000);
    EXPECT_EQ(lists.find("last season", "5").value, 5);
    EXPECT_EQ(lists.count("season"), 1);
    lists.clear("last season");
    EXPECT_EQ(lists.count("last season"), 0);
    // The lists were changed directly, without a context whose save would keep them.
    ground.world.database.commit();
    ground.pass(hour);
    // Counts the rows of all lists. The one left is "5" in the new season; "x", "y" and the
    // thousand are gone from the table too.
    EXPECT_EQ(ground.world.database.select("SELECT COUNT(*) FROM listing")[0][0], "1") << "what was cleared is deleted";
}

TEST(Ground, ANameIsTakenOnce) {
    Ground ground;
    Lists& lists = ground.world.lists;
    EXPECT_TRUE(lists.take("trial", "Wild Geese", "1"));
    // Case and spaces do not make a name different, not even the wide space U+3000.
    for (const char* same : {"Wild Geese", "wild geese", "WILDGEESE ", "Wild\u3000Geese"})
        EXPECT_FALSE(lists.take("trial", same, "2")) << same;
    EXPECT_TRUE(lists.take("trial", "wild GEESE", "1")) << "it is his own";
    EXPECT_TRUE(lists.take("trial", "Дикие Гуси", "2"));
    EXPECT_TRUE(lists.take("another", "Wild Geese", "2"));
    EXPECT_EQ(lists.search("trial", "GEE", 10).at(0).id, "1");
    EXPECT_EQ(lists.search("trial", "гуси", 10).at(0).name, "Дикие Гуси");
    // The percent sign is looked for as a character and does not match everything, as it would in
    // an SQL pattern.
    EXPECT_TRUE(lists.search("trial", "%", 10).empty());
    // Taking another name gives up the former one, so "3" can have it next.
    EXPECT_TRUE(lists.take("trial", "Tame Geese", "1"));
    EXPECT_TRUE(lists.take("trial", "Wild Geese", "3")) << "free again";
}

TEST(Ground, AStrongerRivalBringsMoreCupsAndCostsFewer) {
    Ground ground;
    Context context(ground.world);
    Player player;
    player.rank = 9;
    player.cup = 900;
    // The difference is negative for a stronger rival. Against him a victory brings 40 and a
    // defeat costs only 18.
    EXPECT_EQ(cupsFor(context, player, true, -200), 40);
    EXPECT_EQ(cupsFor(context, player, false, -200), -18);
}

// Rare and legendary heroes open with later ranks.
TEST(Ground, CardsComeAsTheyAreShownAtEachRank) {
    for (const int cups : {0, 100, 200, 900}) {
        Ground ground;
        Context context(ground.world);
        context.enter(ground.newPlayer());
        Player& player = *context.player;
        context.change(Amount::Cup, cups);
        // Adds up cards by quality, so lists can be compared though they name different heroes.
        // Items 11 to 13 stand for any card of quality 1 to 3: {13, 20} adds 20 at index 3. Other
        // items go by the quality in their table.
        const auto byQuality = [&](const std::vector<OneItem>& items) {
            std::array<int, 4> cards{};
            for (const OneItem& item : items) {
                const bool isAny = item.itemId >= 11 && item.itemId <= 13;
                const int quality = context.tables.number("hero_mobile", item.itemId, "quality");
                cards.at(static_cast<size_t>(isAny ? item.itemId - 10 : quality)) += item.count;
            }
            cards[0] = 0;  // no cards
            return cards;
        };
        const std::vector<OneItem> supply = {{11, 100}, {12, 60}, {3, 230}, {13, 20}};
        const std::vector<OneItem> shown = asGiven(context, player, supply);
        EXPECT_EQ(byQuality(shown), byQuality(reward(context, player, supply).items)) << cups;
        if (cups == 0) {
            // At 0 cups everything turns into quality 1: one card of item 12 counts as 4 and one
            // of item 13 as 20, so 100 + 240 + 400 = 740.
            EXPECT_EQ(byQuality(shown)[1], 100 + 4 * 60 + 20 * 20) << "worth as much";
        }
        for (const int chest : {10107, 10201, 10211, 10221}) {
            // Asked before the chest is opened, as it promises how many cards of qualities 2 and 3
            // will be in it.
            const ChestCards sure = cardsIn(context, player, chest);
            const auto found = byQuality(openChest(context, player, chest));
            EXPECT_EQ((std::pair{sure.rare, sure.legend}), (std::pair{found[2], found[3]})) << chest << " " << cups;
        }
    }
}

TEST(Ground, RewardsAreOpenedWhereverTheyComeFrom) {
    Ground ground;
    const std::string id = ground.newPlayer();
    Context context(ground.world);
    context.enter(id);
    const Player& player = *context.player;
    const auto give = [&](int item, int count) { return reward(context, *context.player, item, count); };

    // Enough cups for a league above the first, which the chest check below depends on.
    context.change(Amount::Cup, 100'000);
    const int coin = player.coin;
    EXPECT_EQ(give(2, 100).items.size(), 1u);
    EXPECT_EQ(player.coin, coin + 100);

    const Reward runes = give(static_cast<int>(EItemId::RuneBundle), 10);
    // The ten runes are spread over four colours, one item for each, and still add up to ten.
    EXPECT_EQ(runes.items.size(), 4u);
    EXPECT_EQ(player.runes.spriteRed + player.runes.spriteYellow + player.runes.spriteBlue + player.runes.spriteGreen,
              10);

    int cards = 0;
    for (const OneItem& card : give(static_cast<int>(EItemId::RareCard), 7).items) {
        EXPECT_EQ(context.tables.number("hero_mobile", card.itemId, "quality"), 2);
        cards += card.count;
    }
    EXPECT_EQ(cards, 7);

    const int league = context.tables.number("rank_mobile", player.rank, "group");
    // In league 1 the expected chest would be 10201 itself, and the check would prove nothing.
    ASSERT_GT(league, 1);
    EXPECT_EQ(give(10201, 1).chestId, 10200 + league) << "that of his league";
    EXPECT_EQ(give(10203, 1).chestId, 10203);

    const int keys = player.chestKeys;
    const Reward chest = give(19107, 2);  // with 2 keys each
    EXPECT_EQ(player.chestKeys, keys + 4);
    EXPECT_FALSE(context.book<ItemBook>().find(19107)) << "it is open";

    const int before = player.coin;
    // Only {2, 50} counts. Negative and zero counts and unknown ids are passed over, and the -30
    // takes no coins away.
    const Reward slips =
        reward(context, *context.player, {{2, 50}, {2, -30}, {99999, 3}, {-1, 5}, {3, 0}, {10201, -1}});
    EXPECT_EQ(slips.items.size(), 1u);
    EXPECT_EQ(player.coin, before + 50);
    EXPECT_FALSE(context.book<ItemBook>().find(99999)) << "no client knows it";
}

TEST(Ground, EachRankHasAChestOnce) {
    TestServer server;
    Caller player(server, "one");
    // The player climbs, falls back and climbs again; the rank reached twice must not bring a
    // second chest.
    for (const char* command : {"cup 100", "cup -50", "cup 50"}) player.debug(command);  // ranks 2 and 3
    // The second login shows that the letters are not sent anew.
    for (int login = 0; login < 2; ++login) {
        player.logIn("one");
        int chests = 0;
        for (const OneMail& letter : player.ask<GC_Mail_List_Rspd>(CG_Mail_List_Rqst()).mailList)
            for (const OneItem& gift : letter.itemList) chests += gift.itemId == 10109 ? gift.count : 0;
        EXPECT_EQ(chests, 2) << "no fight has brought them";
    }
}

TEST(Ground, AnItemThatIsLentEnds) {
    Ground ground;
    const std::string id = ground.newPlayer();
    const int frame = 50102;
    {
        Context context(ground.world);
        context.enter(id);
        lend(context, *context.player, frame, 100);
        // Lending again adds to the time left, so the frame ends after 200 seconds: it is there at
        // 150 and gone at 201.
        lend(context, *context.player, frame, 100);
        context.player->headFrame = frame;
        context.save();
    }
    ground.pass(150);
    EXPECT_EQ(Context(ground.world).readBook<Player>(id).headFrame, frame);
    ground.pass(51);
    // The frame he wears is taken off as well, so his data does not point to an item he no longer
    // has.
    EXPECT_EQ(Context(ground.world).readBook<Player>(id).headFrame, 0);
    EXPECT_FALSE(Context(ground.world).book<ItemBook>(id).find(frame));
}

TEST(GroundDeathTest, FeaturesThatCallSomethingAlikeDontStart) {
    EXPECT_EQ(duplicateName(), "");
    const auto start = [] {
        World world(Ground::options(""));
        // Exit code 0 means that the world refused to open, which is what both cases expect.
        std::exit(openWorld(world) ? 1 : 0);
    };
    const auto withABook = [&] {
        // Constructed on the first call, which EXPECT_EXIT makes in a child process. The doubled
        // name stays there and does not keep later tests from opening a world.
        static const BookClass another(Player::recordType());
        start();
    };
    const auto withSomethingDue = [&] {
        static const Job<&weekly> another{"trial"};
        start();
    };
    EXPECT_EXIT(withABook(), testing::ExitedWithCode(0), "");
    EXPECT_EXIT(withSomethingDue(), testing::ExitedWithCode(0), "");
}

TEST(Ground, LookingChangesNothing) {
    Ground ground;
    {
        Context context(ground.world);
        // Reading a book nobody has yields one with its starting values and stores nothing, as the
        // read from the database below confirms.
        EXPECT_EQ(context.readBook<ChestBook>("nobody").slots.size(), 4u) << "as it would begin";
        EXPECT_FALSE(context.hasChanges());
        context.save();
    }
    EXPECT_FALSE(ground.world.players.read("nobody", "ChestBook"));
}

// Pays before it throws, so there is something to take back.
static void stumble(Context& context, const std::string& name, int, bool&) {
    if (name != "stumble") return;
    context.change(Amount::Coin, 1000);
    throw std::runtime_error("a trial");
}
static const DebugCommand stumbling{&stumble};

TEST(Server, AFailingRequestTakesNothingFromAnybody) {
    TestServer server;
    Caller player(server, "one");
    const int coin = player.ask<GC_User_Data_Rspd>(CG_User_Data_Rqst()).coin;
    player.debug("trial 5");
    happened.clear();
    // The job falls due together with the failing request. Its run has to stay when the request's
    // changes are dropped, and the heartbeat afterwards must not repeat it.
    server.pass(5);
    CG_GM_Cmd_Rqst request;
    request.command = "stumble";
    player.ask<GC_GM_Cmd_Rspd>(request);
    EXPECT_TRUE(player.last<GC_Server_Error_Rspd>());
    EXPECT_EQ(happened, std::vector<std::string>{"by command"}) << "time has passed all the same";
    player.ask<GC_Heartbeat_Rspd>(CG_Heartbeat_Rqst());
    EXPECT_EQ(happened.size(), 1u);
    EXPECT_EQ(player.ask<GC_User_Data_Rspd>(CG_User_Data_Rqst()).coin, coin);
}

// The two faulty features below are registered for the whole test program, so they stay harmless
// unless this is set.
static bool greetingFails = false;
static void greetBadly(Context&) {
    if (greetingFails) throw std::runtime_error("a trial");
}
static const AtLogin badGreeting{&greetBadly, -20};
static const PlayerDataPart badPart{[](Context& context, GC_User_Data_Rspd&) { greetBadly(context); }, -20};

TEST(Server, NoFeaturesFaultKeepsAPlayerOut) {
    TestServer server;
    greetingFails = true;
    // The login happens while the Caller is constructed, so the flag is needed just around this
    // line.
    Caller player(server, "one");
    greetingFails = false;
    EXPECT_NE(player.token, "");
    EXPECT_TRUE(player.last<GC_User_Data_Rspd>()) << "what others tell him";
}

TEST(Server, WhatOthersGaveIsKnownAfterARestart) {
    KeptServer server;
    Caller player(*server, "one");
    player.debug("gem 7");
    server.restart();
    // The same heartbeat is sent twice, as by a client that missed the answer, and all the data
    // has to come both times.
    for (int answer = 0; answer < 2; ++answer) {  // the first one is lost
        player.ask<GC_Heartbeat_Rspd>(CG_Heartbeat_Rqst());
        ASSERT_TRUE(player.last<GC_User_Data_Rspd>()) << "all that a login brings";
    }
    // A heartbeat with another number gets its own answer and nothing more.
    player.ask<GC_Heartbeat_Rspd>(CG_Heartbeat_Rqst{.heartbeat = 1});
    EXPECT_EQ(player.answers.size(), 1u);
}

TEST(Server, ItsClockGoesAhead) {
    KeptServer server;
    Caller player(*server, "one");
    const int now = player.ask<GC_Heartbeat_Rspd>(CG_Heartbeat_Rqst()).timestamp;
    player.debug("time 86400");
    // Equal to the second, because the test server's clock moves only when told to. The restart
    // must not lose the day gained.
    EXPECT_EQ(player.ask<GC_Heartbeat_Rspd>(CG_Heartbeat_Rqst()).timestamp, now + day);
    server.restart();
    EXPECT_EQ(player.ask<GC_Heartbeat_Rspd>(CG_Heartbeat_Rqst()).timestamp, now + day);
}
