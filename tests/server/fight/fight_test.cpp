/*
 * Drives whole fights through play, missTurn and giveUp, and checks refusals, talents, skill
 * pieces, the ways a fight ends and the bots. The fixture makes setups from a seed, and two fights
 * with the same setup start from the same board, so the talent tests play one line in twin fights
 * that differ in their talents and compare the results. Where nothing may change, or a replay must
 * match, a text snapshot stands for the state. The Dice that picks lines is separate from the seed
 * of the fight.
 */
#include "server/fight/fight.h"

#include <gtest/gtest.h>

#include "server/fight/bot.h"
#include "tests/server/fight/random_line.h"

namespace fight {

namespace {

class FightTest : public testing::Test {
  protected:
    // The tables are read at the first call and then shared by the tests, which is possible
    // because a fight gets them as const.
    static std::shared_ptr<const Rulebook> rules() {
        static const auto all = std::make_shared<const Rulebook>(readRules());
        return all;
    }
    // Each player's bot has its own seed: fight 3 uses 6 and 7, fight 4 uses 8 and 9. The user ids
    // are overwritten so that a test can name the winner.
    static fight::FightSetup setupOf(uint64_t seed, int rank = 9) {
        fight::FightSetup setup{.seed = seed};
        for (int player : {0, 1})
            setup.participants[player] = createBotPlayer(*rules(), rank, seed * 2 + player).participant;
        setup.participants[0].userId = "ann";
        setup.participants[1].userId = "ben";
        return setup;
    }
    static std::string textOf(const std::vector<RoundEvent>& events) {
        std::string all;
        for (const RoundEvent& event : events)
            all += std::to_string(static_cast<int>(event.eventType)) + event.eventDataStr + "\n";
        return all;
    }
    // Covers the round, the events of the latest batch, the board as player 0 sees it and the
    // bases. The number of moves is there too, so that a refused action that was still recorded
    // would show.
    static std::string snapshot(const Fight& fight) {
        std::string all = Codec::Encode(fight.roundData()) + textOf(fight.events());
        for (const FightSlot& slot : fight.slots(0)) all += Codec::Encode(slot);
        return all + std::to_string(fight.baseHp(0)) + " " + std::to_string(fight.baseHp(1)) + " " +
               std::to_string(fight.moves().size());
    }
    // Plays a line, and returns the hit points of the strongest hero.
    static int strongestHeroAfter(Fight& fight, const std::string& line) {
        EXPECT_EQ(fight.play(fight.mover(), line), Refusal::None);
        return std::ranges::max(fight.state().cells, {}, &Cell::hp).hp;
    }
    static void playRandomLines(Fight& fight, Dice& dice) {
        while (!fight.isOver()) fight.play(fight.mover(), randomLine(fight, dice));
    }
};

TEST_F(FightTest, InvalidLinesAreRefused) {
    Fight fight(rules(), setupOf(3));
    const int mover = fight.mover();
    const std::vector<FightSlot> board = fight.slots(mover);
    const auto colourAt = [&](int x, int y) { return board[static_cast<size_t>(x + 5 * y)].colour; };
    // A line whose first two pieces have different colours.
    std::string mixed;
    // Stops at x = 2, because x + 2 must stay within the five columns. For x = 1 the line is
    // 1_0,2_0,3_0. Pairs with a colour of 0 don't count as different.
    for (int x = 0; x < 3 && mixed.empty(); ++x)
        if (colourAt(x, 0) && colourAt(x + 1, 0) && colourAt(x, 0) != colourAt(x + 1, 0))
            mixed = std::to_string(x) + "_0," + std::to_string(x + 1) + "_0," + std::to_string(x + 2) + "_0";
    Dice dice(1);
    // A cell takes three characters and a comma follows it, so the first seven characters hold two
    // cells, one too few for a line.
    const std::string line = randomLine(fight, dice), start = line.substr(0, 7);
    const std::string before = snapshot(fight);
    // The list has lines with too few cells, a return to the first cell, stray commas, cells off
    // the board, gaps, rows beyond the mover's first five, text without numbers and a very long
    // text.
    for (const std::string& invalid :
         {std::string(), std::string("0_0"), start, start + "," + line.substr(0, 3), line + ",", "," + line,
          line + ",9_9", line + ",-1_0", std::string("0_0,0_2,0_4"), std::string("0_5,0_6,0_7"),
          std::string("0_4,0_5,0_6"), std::string("a_b,c_d,e_f"), mixed, std::string(100000, '0')}) {
        EXPECT_EQ(fight.play(mover, invalid), Refusal::NoLine) << invalid.substr(0, 40);
        EXPECT_EQ(snapshot(fight), before) << invalid.substr(0, 40);
    }
    EXPECT_EQ(fight.play(1 - mover, line), Refusal::NotYourTurn);
    EXPECT_EQ(snapshot(fight), before);
    EXPECT_EQ(fight.play(mover, line), Refusal::None);
    EXPECT_EQ(fight.play(mover, line), Refusal::NotYourTurn) << "a player can draw only one line in a turn";

    playRandomLines(fight, dice);
    const std::string after = snapshot(fight);
    for (const int player : {0, 1}) {
        // The end of the fight counts before the turn does, so both players get the same answer
        // here.
        EXPECT_EQ(fight.play(player, line), Refusal::FightIsOver);
        EXPECT_EQ(fight.giveUp(player), Refusal::FightIsOver);
    }
    EXPECT_EQ(fight.missTurn(), Refusal::FightIsOver);
    EXPECT_EQ(snapshot(fight), after);
}

TEST_F(FightTest, TheSameSeedAndMovesGiveTheSameFight) {
    for (uint64_t seed = 1; seed <= 20; ++seed) {
        Dice dice(seed);
        Fight fight(rules(), setupOf(seed));
        std::vector<std::string> batches;
        while (!fight.isOver()) {
            const int action = dice.roll(40);
            if (action == 0)
                fight.giveUp(dice.roll(2));
            else if (action < 6)
                fight.missTurn();
            else
                fight.play(fight.mover(), randomLine(fight, dice));
            batches.push_back(snapshot(fight));
        }
        const std::vector<std::string>& moves = fight.moves();
        for (size_t count = 1; count <= moves.size(); ++count) {
            // batches[0] is the state after one move, so the first count moves must lead to
            // batches[count - 1]. Since events() holds the latest batch, replaying each prefix
            // checks the events of each move and not just the final state.
            const Fight again(rules(), setupOf(seed), {moves.begin(), moves.begin() + static_cast<long>(count)});
            ASSERT_EQ(snapshot(again), batches[count - 1]) << "seed " << seed << ", batch " << count;
        }
    }
}

// The bonus of 2% is less than one hit point here, and is rounded up.
TEST_F(FightTest, ATalentAddsAtLeastOneHitPoint) {
    constexpr int thickWalls = 61031, earlyBird = 61032;
    fight::FightSetup setup = setupOf(3, 1);
    Fight plain(rules(), setup);
    // The plain fight is already built, so it is the one without these talents. With 40 hit
    // points, 2% would be 0.8, which becomes 1.
    for (FightParticipant& participant : setup.participants) participant.talents = {{thickWalls, 1}, {earlyBird, 1}};
    Fight fight(rules(), setup);
    EXPECT_EQ(fight.baseHp(0), plain.baseHp(0) + 1);

    Dice dice(1);
    const std::string line = randomLine(fight, dice);
    EXPECT_EQ(strongestHeroAfter(fight, line), strongestHeroAfter(plain, line) + 1);
}

TEST_F(FightTest, TheTalentForLongLinesCountsFromSixPieces) {
    constexpr int longArms = 61022;
    Dice dice(1);
    std::map<long, int> lines;  // by length
    for (uint64_t seed = 1; seed <= 200; ++seed) {
        fight::FightSetup setup = setupOf(seed);
        // Clears whatever talents the bots came with, so that the two fights differ in this one
        // alone.
        for (FightParticipant& participant : setup.participants) participant.talents.clear();
        Fight plain(rules(), setup);
        for (FightParticipant& participant : setup.participants) participant.talents[longArms] = 5;
        Fight fight(rules(), setup);
        const std::string line = randomLine(plain, dice);
        // Each cell has one underscore, so 0_0,1_0,2_0 counts as three pieces.
        const auto length = std::ranges::count(line, '_');
        ++lines[length];
        EXPECT_EQ(strongestHeroAfter(fight, line) > strongestHeroAfter(plain, line), length >= 6) << length;
    }
    // Five and six are the two sides of the limit. Without both lengths the loop could pass and
    // prove nothing about it.
    EXPECT_TRUE(lines[5] > 0 && lines[6] > 0);
}

TEST_F(FightTest, LinesOfFourOrMorePiecesCreateASkillPiece) {
    Dice dice(1);
    std::map<long, int> lines;  // by length
    for (uint64_t seed = 1; seed <= 50; ++seed) {
        Fight fight(rules(), setupOf(seed));
        const std::string line = randomLine(fight, dice);
        const auto length = std::ranges::count(line, '_');
        ++lines[length];
        fight.play(fight.mover(), line);
        EXPECT_EQ(std::ranges::any_of(fight.state().cells, &Cell::skill), length >= 4) << length;
    }
    EXPECT_TRUE(lines[3] > 0 && lines[4] > 0);
}

TEST_F(FightTest, GivingUpOrMissingThreeTurnsLosesTheFight) {
    Fight abandoned(rules(), setupOf(1));
    EXPECT_EQ(abandoned.giveUp(0), Refusal::None);
    EXPECT_EQ(abandoned.winner(), 1);
    ASSERT_EQ(abandoned.events().size(), 1u);
    RoundEvent_GameOver over;
    ASSERT_TRUE(ReadRoundEvent(abandoned.events()[0], over));
    EXPECT_EQ(over.winnerUserId, "ben");
    EXPECT_EQ(over.targetGiveUp, EForfeit::GaveUp);
    EXPECT_EQ(abandoned.roundData().roundState, ERoundState::RoundEnd);

    Fight idle(rules(), setupOf(1));
    Dice dice(1);
    const int idlePlayer = idle.mover();
    for (int turn = 0; turn < 3; ++turn) {
        EXPECT_FALSE(idle.isOver());
        // The warning must show before the third missed turn, not after it. The rival's lines in
        // between don't reset the count.
        EXPECT_EQ(idle.roundData().isLastChance, turn == 2) << turn;
        idle.missTurn();
        if (!idle.isOver()) idle.play(1 - idlePlayer, randomLine(idle, dice));
    }
    EXPECT_EQ(idle.winner(), 1 - idlePlayer);
    ASSERT_TRUE(ReadRoundEvent(idle.events().back(), over));
    EXPECT_EQ(over.targetGiveUp, EForfeit::MissedTurns) << "the loser must learn the reason";
}

// The bases are too strong to fall. After 20 extra rounds, the base with the larger share of its hit points wins.
TEST_F(FightTest, AfterExtraTimeTheBaseWithTheLargerShareWins) {
    fight::FightSetup setup = setupOf(5, 1);
    // Equal damage of 5000 would leave the first base 99.5% and the second 50%, so the first
    // player must win.
    setup.participants[0].baseHp = 1000000;
    setup.participants[1].baseHp = 10000;
    Fight fight(rules(), setup);
    Dice dice(5);
    int extraTime = 0;
    while (!fight.isOver()) {
        const int round = fight.roundId();
        fight.play(fight.mover(), randomLine(fight, dice));
        for (const RoundEvent& event : fight.events()) {
            RoundEvent_ExtraTime record;
            if (event.eventType != record.eventType) continue;
            EXPECT_EQ(extraTime, 0) << "extra time must begin only once";
            extraTime = round;
            ASSERT_TRUE(ReadRoundEvent(event, record));
            EXPECT_EQ(record.roundId, 20);
        }
    }
    EXPECT_EQ(extraTime, 20);
    EXPECT_EQ(fight.roundId(), 40);
    EXPECT_EQ(fight.winner(), 0) << fight.baseHp(0) << " and " << fight.baseHp(1);
}

TEST_F(FightTest, BotsOfEveryRankPlayValidLines) {
    for (int rank = 0; rank <= 19; ++rank) {
        const BotPlayer player = createBotPlayer(*rules(), rank, static_cast<uint64_t>(rank));
        EXPECT_FALSE(player.name.empty());
        EXPECT_NE(player.head, 0);
        // Rank 0 is held to the limit of rank 1.
        for (const OneHero& hero : player.participant.heroes)
            EXPECT_LE(rules()->heroes.at(hero.heroId).limit_rank, std::max(rank, 1))
                << "the bot has a hero that players of this rank can't have";
        Fight fight(rules(), setupOf(static_cast<uint64_t>(rank), rank));
        while (!fight.isOver()) {
            const std::string line = chooseBotMove(fight, rank);
            // ASSERT is needed here: a refused line leaves the fight as it was, and the loop might
            // never end.
            ASSERT_EQ(fight.play(fight.mover(), line), Refusal::None) << "rank " << rank << ": " << line;
        }
    }
}

}  // namespace
}  // namespace fight
