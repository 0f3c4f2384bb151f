// The client shows what the rules say, whatever heroes and skills meet.
#include <map>
#include <utility>

#include "common/round/round_events.h"
#include "tests/play/play_test.h"
#include "tests/play/rehearsal.h"
#include "tests/server/fight/arena.h"

#include <gmock/gmock.h>

// A line that sets off a skill, and the fight up to there.
struct Moment {
    std::shared_ptr<const fight::Rulebook> rules;
    fight::Setup setup;
    std::vector<std::string> moves;
    size_t told = 0;
};

static fight::Fighter somebody(fight::Rulebook& rules, fight::Dice& dice) {
    const auto any = [&](const auto& all, auto colour) {
        std::vector<int> ids;
        for (const auto& [id, one] : all)
            if (static_cast<int>(one.colour) == colour) ids.push_back(id);
        return ids[static_cast<size_t>(dice.roll(static_cast<int>(ids.size())))];
    };
    fight::Fighter fighter{.level = 20};
    for (int colour = 1; colour <= 4; ++colour) {
        const int hero = any(rules.heroes, colour);
        rules.heroes[hero].skill = any(rules.skills, colour);
        fighter.heroes.push_back({.heroId = hero, .level = 1 + dice.roll(9)});
    }
    return fighter;
}

// Where each skill does most: the longest record tells of it.
static std::map<int, Moment> momentsOfSkills() {
    const fight::Rulebook all = readRules();
    std::map<int, Moment> best;
    for (unsigned seed = 1; seed <= 100; ++seed) {
        fight::Dice dice(seed);
        auto rules = std::make_shared<fight::Rulebook>(all);
        rules->skillLine = rules->shortestLine;  // each line leaves a skill
        fight::Setup setup{.seed = seed};
        for (fight::Fighter& fighter : setup.fighters) fighter = somebody(*rules, dice);
        fight::Fight fight(rules, setup);
        while (fight.play(fight.mover(), anyLine(fight, dice)) == fight::Refusal::None && !fight.isOver()) {
            RoundEvent_ReleaseSkill release;
            for (const RoundEvent& event : fight.events()) {
                const size_t told = event.eventDataStr.size();
                if (event.eventType == release.eventType)
                    ReadRoundEvent(event, release);
                else if (const int skill = std::exchange(release.skillId, 0); skill && told > best[skill].told)
                    best[skill] = {rules, setup, fight.moves(), told};
            }
        }
    }
    return best;
}

TEST_F(PlayTest, EverySkillChangesTheBoardAsTheRulesSay) {
    Practice& game = start({.width = 270, .height = 480});
    ASSERT_TRUE(game.enterGame());
    std::map<int, Moment> moments = momentsOfSkills();
    EXPECT_EQ(moments.size(), readRules().skills.size());
    for (auto& [skill, moment] : moments) {
        const std::string line = moment.moves.back();
        moment.moves.pop_back();
        Rehearsal fight(game, moment.rules, moment.setup, moment.moves);
        ASSERT_TRUE(fight.draw(line) && fight.watch()) << skill;
        EXPECT_THAT(fight.differences(), testing::IsEmpty()) << skill;
    }
}
