/*
 * Plays 1500 random fights and checks that two Playback screens, fed with events after their
 * starting board, agree with the state of the fight after each batch. Each fight has its own copy
 * of the rules, with random skills for its heroes, and its seed decides its course, so the
 * reported number is enough to repeat it. Counts of the skills and events that occurred show at
 * the end whether the fights were varied enough.
 */
#include "tests/server/fight/playback.h"

#include <gtest/gtest.h>

#include <map>

#include "tests/server/fight/random_line.h"

namespace fight {

static std::string describe(const Playback::Piece& piece) {
    std::string text = "colour " + std::to_string(piece.colour) + " skill " + std::to_string(piece.skill) + " hero " +
                       std::to_string(piece.hero) + " hp " + std::to_string(piece.hp) + " buffs";
    for (const int buff : piece.buffs) text += " " + std::to_string(buff);
    return text;
}

// Returns the differences between a player's screen and the fight, or an empty text.
static std::string findDifferences(const Playback& screen, const Fight& fight, int player) {
    std::string all;
    // After a batch, fight.mover() is already the player of the next turn, and the cells of the
    // state lie in that player's view.
    const bool isMover = player == fight.mover();
    // After the last attack no events refill the board, so compare it only before.
    for (int cell = 0; cell < 50 && !fight.isOver(); ++cell) {
        // The other player sees the board turned around: cell 3 shows the fight's cell 46.
        const Cell& real = fight.state().cells[static_cast<size_t>(isMover ? cell : 49 - cell)];
        // The expected piece has isThere set to true, so a hole left on the screen is a
        // difference.
        Playback::Piece piece{true, real.colour, real.skill, real.hero, real.hp, real.tonicHp, {}};
        for (int buff = firstBuff; buff <= lastBuff; ++buff)
            if (real.buffs[buff]) piece.buffs.insert(buff);
        if (piece != screen.board[static_cast<size_t>(cell)])
            all += cellCoordinates(cell) + " is " + describe(piece) + ", shown " +
                   describe(screen.board[static_cast<size_t>(cell)]) + "\n";
    }
    const auto compare = [&](const std::string& what, const Side& side, int hp, const std::set<int>& buffs) {
        if (side.hp != hp) all += what + " has " + std::to_string(side.hp) + ", shown " + std::to_string(hp) + "\n";
        // The fight stores a number for each buff and the screen only its presence, so the
        // comparison goes by zero or not zero, and finds buffs missing on either side.
        for (int buff = firstBuff; buff <= lastBuff; ++buff)
            if ((side.buffs[buff] != 0) != buffs.contains(buff)) all += what + " buff " + std::to_string(buff) + "\n";
    };
    compare("own base", fight.state().sides[player], screen.ownBase, screen.ownBuffs);
    compare("rival's base", fight.state().sides[1 - player], screen.rivalBase, screen.rivalBuffs);
    return all;
}

// Returns a player with random heroes, levels and talents. Each hero gets any skill of its colour.
static FightParticipant randomParticipant(Rulebook& rules, Dice& dice, const std::string& userId) {
    FightParticipant participant{.userId = userId, .level = 1 + dice.roll(20)};
    for (int colour = 1; colour <= 4; ++colour) {
        std::vector<int> heroes, skills;
        for (const auto& [id, hero] : rules.heroes)
            if (static_cast<int>(hero.colour) == colour) heroes.push_back(id);
        for (const auto& [id, skill] : rules.skills)
            if (skill.colour == colour) skills.push_back(id);
        const int hero = heroes[static_cast<size_t>(dice.roll(static_cast<int>(heroes.size())))];
        // This changes the rulebook itself, so it must happen before the fight is made, on a copy
        // for this fight. If both players draw the same hero, the skill of the second draw holds
        // for both.
        rules.heroes[hero].skill = skills[static_cast<size_t>(dice.roll(static_cast<int>(skills.size())))];
        participant.heroes.push_back({.heroId = hero, .level = 1 + dice.roll(6)});
    }
    // Gives about a third of the talents, at levels 1 to 5.
    for (const auto& [id, talent] : rules.talents)
        if (dice.roll(3) == 0) participant.talents[id] = 1 + dice.roll(5);
    return participant;
}

// Plays random fights. After each batch of events, the screens of both players must show the same as the fight.
TEST(FightPlayback, BothScreensShowTheBoardOfTheFight) {
    const Rulebook all = readRules();
    std::map<int, int> skills;
    std::map<ERoundEventType, int> events;
    for (uint64_t seed = 1; seed <= 1500; ++seed) {
        Dice dice(seed);
        auto rules = std::make_shared<Rulebook>(all);
        // Shorter lines than usual create skills here, so that there are many.
        rules->skillLine = 3 + dice.roll(3);
        fight::FightSetup setup{.seed = seed, .kind = dice.roll(10) ? EMatchType::Fight : EMatchType::ExtraTime};
        setup.participants[0] = randomParticipant(*rules, dice, "ann");
        setup.participants[1] = randomParticipant(*rules, dice, "ben");
        // Two shields on one hero are rare, so many heroes of some fights have the skills that give them.
        if (seed % 3 == 0)
            for (auto& [id, hero] : rules->heroes) {
                // Overrides the drawn skills, and so has to follow both calls of
                // randomParticipant.
                if (hero.colour == E_HeroColor::GREEN) hero.skill = 30035;
                if (hero.colour == E_HeroColor::BLUE) hero.skill = 30007;
            }
        Fight fight(rules, setup);
        Playback screens[] = {{"ann", fight.slots(0), fight.baseHp(0), fight.baseHp(1)},
                              {"ben", fight.slots(1), fight.baseHp(1), fight.baseHp(0)}};
        while (!fight.isOver()) {
            // Kept from before the move, because play and missTurn pass the turn on, and the
            // screens need the mover who caused the events.
            const int mover = fight.mover(), round = fight.roundId();
            // About one turn in 20 is missed, and an empty line stands for that.
            const std::string line = dice.roll(20) ? randomLine(fight, dice) : "";
            ASSERT_EQ(line.empty() ? fight.missTurn() : fight.play(mover, line), Refusal::None) << line;
            for (const RoundEvent& event : fight.events()) {
                ++events[event.eventType];
                RoundEvent_ReleaseSkill release;
                if (event.eventType == release.eventType && ReadRoundEvent(event, release)) ++skills[release.skillId];
            }
            for (int player : {0, 1}) {
                Playback& screen = screens[player];
                screen.play(fight.events(), setup.participants[mover].userId);
                std::string wrong = findDifferences(screen, fight, player);
                for (const std::string& fault : screen.faults) wrong += fault + "\n";
                if (wrong.empty()) continue;
                for (const RoundEvent& event : fight.events())
                    wrong += std::string(RoundEventName(event.eventType)) + " " + event.eventDataStr + "\n";
                // Ends the test at the first difference, as a wrong screen would carry its error
                // into the batches that follow.
                FAIL() << "fight " << seed << ", round " << round << ", player " << player << "\n" << wrong;
            }
        }
        EXPECT_EQ(screens[0].winner, setup.participants[fight.winner()].userId);
    }
    EXPECT_EQ(skills.size(), 44u) << "some skills were never used, so they weren't tested";
    // An event that never came gets a count of 0 from the map and fails here.
    for (const int event : {1,  2,  3,  5,  7,  10, 11, 12, 13, 14, 15, 16, 18, 19, 20, 21, 23, 24,
                            25, 26, 27, 28, 29, 30, 31, 32, 33, 35, 36, 37, 38, 40, 41, 98, 99})
        EXPECT_GT(events[ERoundEventType{event}], 0) << "event " << event;
}

}  // namespace fight
