// The client must show the result of every skill as the rules compute it.
#include <map>
#include <utility>

#include "common/round/round_events.h"
#include "tests/play/play_test.h"
#include "tests/play/scripted_fight.h"
#include "tests/server/fight/random_line.h"

#include <gmock/gmock.h>

// A fight whose last line casts a skill.
struct SkillMoment {
    // Each seed has its own rulebook, because its heroes carry randomly assigned skills. Moments
    // from the same seed share it.
    std::shared_ptr<const fight::Rulebook> rules;
    fight::FightSetup setup;
    std::vector<std::string> moves;
    size_t dataSize = 0;
};

// Also writes to `rules`: each chosen hero gets a random skill of its colour. Needs at least one
// hero and one skill for each colour from 1 to 4.
static fight::FightParticipant randomParticipant(fight::Rulebook& rules, fight::Dice& dice) {
    const auto any = [&](const auto& all, auto colour) {
        std::vector<int> ids;
        for (const auto& [id, one] : all)
            if (static_cast<int>(one.colour) == colour) ids.push_back(id);
        return ids[static_cast<size_t>(dice.roll(static_cast<int>(ids.size())))];
    };
    fight::FightParticipant participant{.level = 20};
    for (int colour = 1; colour <= 4; ++colour) {
        const int hero = any(rules.heroes, colour);
        // If both participants draw the same hero, the second draw replaces the skill for both, so
        // the fight must be created after both draws.
        rules.heroes[hero].skill = any(rules.skills, colour);
        participant.heroes.push_back({.heroId = hero, .level = 1 + dice.roll(9)});
    }
    return participant;
}

// Plays random fights by the rules. Returns, for each skill, the cast with the longest event data, which shows most of
// its effects.
static std::map<int, SkillMoment> findSkillMoments() {
    const fight::Rulebook all = readRules();
    std::map<int, SkillMoment> best;
    for (unsigned seed = 1; seed <= 100; ++seed) {
        fight::Dice dice(seed);
        // A fresh copy, so that the skills assigned for this seed don't change the moments already
        // stored.
        auto rules = std::make_shared<fight::Rulebook>(all);
        rules->skillLine = rules->shortestLine;  // even the shortest line leaves a skill piece
        fight::FightSetup setup{.seed = seed};
        for (fight::FightParticipant& participant : setup.participants) participant = randomParticipant(*rules, dice);
        fight::Fight fight(rules, setup);
        // The loop ends before it reads the events of a line that finishes the fight, so no stored
        // cast is a final move.
        while (fight.play(fight.mover(), randomLine(fight, dice)) == fight::Refusal::None && !fight.isOver()) {
            RoundEvent_ReleaseSkill release;
            for (const RoundEvent& event : fight.events()) {
                const size_t dataSize = event.eventDataStr.size();
                // Only the event right after a release counts, as the exchange clears the skill.
                // With data sizes 40, 30 and 50 for one skill, the first and third are stored; an
                // equal size replaces nothing.
                if (event.eventType == release.eventType)
                    ReadRoundEvent(event, release);
                else if (const int skill = std::exchange(release.skillId, 0); skill && dataSize > best[skill].dataSize)
                    best[skill] = {rules, setup, fight.moves(), dataSize};
            }
        }
    }
    return best;
}

TEST_F(PlayTest, EverySkillChangesTheBoardAsTheRulesSay) {
    TestGame& game = start({.width = 270, .height = 480});
    ASSERT_TRUE(game.enterGame());
    std::map<int, SkillMoment> moments = findSkillMoments();
    // A skill that no random fight has cast is missing from the map, and would otherwise go
    // untested unnoticed.
    EXPECT_EQ(moments.size(), readRules().skills.size());
    for (auto& [skill, moment] : moments) {
        const std::string line = moment.moves.back();
        moment.moves.pop_back();
        // Receives only the moves before the cast, which is then played on its own.
        ScriptedFight fight(game, moment.rules, moment.setup, moment.moves);
        ASSERT_TRUE(fight.playLine(line) && fight.waitForPlayback()) << skill;
        // A difference is reported and the next skill follows, whereas a cast that can't be played
        // ends the test.
        EXPECT_THAT(fight.findDifferences(), testing::IsEmpty()) << skill;
    }
}
