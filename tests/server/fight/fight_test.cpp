#include "server/fight/fight.h"

#include <gtest/gtest.h>

#include "server/fight/bot.h"
#include "tests/server/fight/arena.h"

namespace fight {

namespace {

class FightTest : public testing::Test {
  protected:
    static std::shared_ptr<const Rulebook> rules() {
        static const auto all = std::make_shared<const Rulebook>(readRules());
        return all;
    }
    static fight::Setup setupOf(uint64_t seed, int rank = 9) {
        fight::Setup setup{.seed = seed};
        for (int player : {0, 1}) setup.fighters[player] = botPlayer(*rules(), rank, seed * 2 + player).fighter;
        setup.fighters[0].userId = "ann";
        setup.fighters[1].userId = "ben";
        return setup;
    }
    static std::string textOf(const std::vector<RoundEvent>& events) {
        std::string all;
        for (const RoundEvent& event : events)
            all += std::to_string(static_cast<int>(event.eventType)) + event.eventDataStr + "\n";
        return all;
    }
    static std::string snapshot(const Fight& fight) {
        std::string all = Codec::Encode(fight.record()) + textOf(fight.events());
        for (const FightSlot& slot : fight.slots(0)) all += Codec::Encode(slot);
        return all + std::to_string(fight.baseHp(0)) + " " + std::to_string(fight.baseHp(1)) + " " +
               std::to_string(fight.moves().size());
    }
    // The hit points of the strongest hero.
    static int heroAfter(Fight& fight, const std::string& line) {
        EXPECT_EQ(fight.play(fight.mover(), line), Refusal::None);
        return std::ranges::max(fight.state().cells, {}, &Cell::hp).hp;
    }
    // Ends the fight however it comes.
    static void playOut(Fight& fight, Dice& dice) {
        while (!fight.isOver()) fight.play(fight.mover(), anyLine(fight, dice));
    }
};

TEST_F(FightTest, RefusesWhateverIsNoLine) {
    Fight fight(rules(), setupOf(3));
    const int mover = fight.mover();
    const std::vector<FightSlot> board = fight.slots(mover);
    const auto colourAt = [&](int x, int y) { return board[static_cast<size_t>(x + 5 * y)].colour; };
    // Two neighbours that don't go together.
    std::string mixed;
    for (int x = 0; x < 3 && mixed.empty(); ++x)
        if (colourAt(x, 0) && colourAt(x + 1, 0) && colourAt(x, 0) != colourAt(x + 1, 0))
            mixed = std::to_string(x) + "_0," + std::to_string(x + 1) + "_0," + std::to_string(x + 2) + "_0";
    Dice dice(1);
    const std::string line = anyLine(fight, dice), start = line.substr(0, 7);
    const std::string before = snapshot(fight);
    for (const std::string& wrong :
         {std::string(), std::string("0_0"), start, start + "," + line.substr(0, 3), line + ",", "," + line,
          line + ",9_9", line + ",-1_0", std::string("0_0,0_2,0_4"), std::string("0_5,0_6,0_7"),
          std::string("0_4,0_5,0_6"), std::string("a_b,c_d,e_f"), mixed, std::string(100000, '0')}) {
        EXPECT_EQ(fight.play(mover, wrong), Refusal::NoLine) << wrong.substr(0, 40);
        EXPECT_EQ(snapshot(fight), before) << wrong.substr(0, 40);
    }
    EXPECT_EQ(fight.play(1 - mover, line), Refusal::NotYourTurn);
    EXPECT_EQ(snapshot(fight), before);
    EXPECT_EQ(fight.play(mover, line), Refusal::None);
    EXPECT_EQ(fight.play(mover, line), Refusal::NotYourTurn) << "twice";

    playOut(fight, dice);
    const std::string after = snapshot(fight);
    for (const int player : {0, 1}) {
        EXPECT_EQ(fight.play(player, line), Refusal::FightIsOver);
        EXPECT_EQ(fight.giveUp(player), Refusal::FightIsOver);
    }
    EXPECT_EQ(fight.missTurn(), Refusal::FightIsOver);
    EXPECT_EQ(snapshot(fight), after);
}

TEST_F(FightTest, ComesOutTheSameFromSeedAndMoves) {
    for (uint64_t seed = 1; seed <= 20; ++seed) {
        Dice dice(seed);
        Fight fight(rules(), setupOf(seed));
        std::vector<std::string> batches;
        while (!fight.isOver()) {
            const int chance = dice.roll(40);
            if (chance == 0)
                fight.giveUp(dice.roll(2));
            else if (chance < 6)
                fight.missTurn();
            else
                fight.play(fight.mover(), anyLine(fight, dice));
            batches.push_back(snapshot(fight));
        }
        const std::vector<std::string>& moves = fight.moves();
        for (size_t count = 1; count <= moves.size(); ++count) {
            const Fight again(rules(), setupOf(seed), {moves.begin(), moves.begin() + static_cast<long>(count)});
            ASSERT_EQ(snapshot(again), batches[count - 1]) << "seed " << seed << ", batch " << count;
        }
    }
}

// Two percent of a newcomer's twenty hit points.
TEST_F(FightTest, TheFirstPointOfATalentIsFelt) {
    constexpr int thickWalls = 61031, earlyBird = 61032;
    fight::Setup setup = setupOf(3, 1);
    Fight plain(rules(), setup);
    for (Fighter& fighter : setup.fighters) fighter.talents = {{thickWalls, 1}, {earlyBird, 1}};
    Fight fight(rules(), setup);
    EXPECT_EQ(fight.baseHp(0), plain.baseHp(0) + 1);

    Dice dice(1);
    const std::string line = anyLine(fight, dice);
    EXPECT_EQ(heroAfter(fight, line), heroAfter(plain, line) + 1);
}

TEST_F(FightTest, LongLinesBeginAtSix) {
    constexpr int longArms = 61022;
    Dice dice(1);
    std::map<long, int> lines;  // by length
    for (uint64_t seed = 1; seed <= 200; ++seed) {
        fight::Setup setup = setupOf(seed);
        for (Fighter& fighter : setup.fighters) fighter.talents.clear();
        Fight plain(rules(), setup);
        for (Fighter& fighter : setup.fighters) fighter.talents[longArms] = 5;
        Fight fight(rules(), setup);
        const std::string line = anyLine(plain, dice);
        const auto length = std::ranges::count(line, '_');
        ++lines[length];
        EXPECT_EQ(heroAfter(fight, line) > heroAfter(plain, line), length >= 6) << length;
    }
    EXPECT_TRUE(lines[5] > 0 && lines[6] > 0);
}

TEST_F(FightTest, EndsForWhoLeavesAndWhoSleeps) {
    Fight left(rules(), setupOf(1));
    EXPECT_EQ(left.giveUp(0), Refusal::None);
    EXPECT_EQ(left.winner(), 1);
    ASSERT_EQ(left.events().size(), 1u);
    RoundEvent_GameOver over;
    ASSERT_TRUE(ReadRoundEvent(left.events()[0], over));
    EXPECT_EQ(over.winnerUserId, "ben");
    EXPECT_EQ(over.targetGiveUp, EForfeit::GaveUp);
    EXPECT_EQ(left.record().roundState, ERoundState::RoundEnd);

    Fight slept(rules(), setupOf(1));
    Dice dice(1);
    const int sleeper = slept.mover();
    for (int turn = 0; turn < 3; ++turn) {
        EXPECT_FALSE(slept.isOver());
        EXPECT_EQ(slept.record().isLastChance, turn == 2) << turn;
        slept.missTurn();
        if (!slept.isOver()) slept.play(1 - sleeper, anyLine(slept, dice));
    }
    EXPECT_EQ(slept.winner(), 1 - sleeper);
    ASSERT_TRUE(ReadRoundEvent(slept.events().back(), over));
    EXPECT_EQ(over.targetGiveUp, EForfeit::MissedTurns) << "the loser reads why";
}

// Bases that nothing brings down: after 20 extra rounds the larger share wins.
TEST_F(FightTest, EndsByShareAfterExtraTime) {
    fight::Setup setup = setupOf(5, 1);
    setup.fighters[0].baseHp = 1000000;
    setup.fighters[1].baseHp = 10000;
    Fight fight(rules(), setup);
    Dice dice(5);
    int extraTime = 0;
    while (!fight.isOver()) {
        const int round = fight.roundId();
        fight.play(fight.mover(), anyLine(fight, dice));
        for (const RoundEvent& event : fight.events()) {
            RoundEvent_ExtraTime record;
            if (event.eventType != record.eventType) continue;
            EXPECT_EQ(extraTime, 0) << "once";
            extraTime = round;
            ASSERT_TRUE(ReadRoundEvent(event, record));
            EXPECT_EQ(record.roundId, 20);
        }
    }
    EXPECT_EQ(extraTime, 20);
    EXPECT_EQ(fight.roundId(), 40);
    EXPECT_EQ(fight.winner(), 0) << fight.baseHp(0) << " and " << fight.baseHp(1);
}

TEST_F(FightTest, BotsOfEveryRankDrawLines) {
    for (int rank = 0; rank <= 19; ++rank) {
        const BotPlayer player = botPlayer(*rules(), rank, static_cast<uint64_t>(rank));
        EXPECT_FALSE(player.name.empty());
        EXPECT_NE(player.head, 0);
        for (const OneHero& hero : player.fighter.heroes)
            EXPECT_LE(rules()->heroes.at(hero.heroId).limit_rank, std::max(rank, 1)) << "not to be had yet";
        Fight fight(rules(), setupOf(static_cast<uint64_t>(rank), rank));
        while (!fight.isOver()) {
            const std::string line = botMove(fight, rank);
            ASSERT_EQ(fight.play(fight.mover(), line), Refusal::None) << "rank " << rank << ": " << line;
        }
    }
}

}  // namespace
}  // namespace fight
