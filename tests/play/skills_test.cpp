// The client shows what the rules say, whatever heroes and skills meet.
#include <algorithm>
#include <set>

#include "common/round/round_events.h"
#include "tests/play/play_test.h"
#include "tests/play/rehearsal.h"
#include "tests/server/fight/arena.h"

#include <gmock/gmock.h>

// Heroes with skills that are still missing.
static fight::Fighter somebody(fight::Rulebook& rules, fight::Dice& dice, const std::set<int>& seen) {
    fight::Fighter fighter{.level = 20};
    for (int colour = 1; colour <= 4; ++colour) {
        std::vector<int> heroes, skills;
        for (const auto& [id, hero] : rules.heroes)
            if (static_cast<int>(hero.colour) == colour) heroes.push_back(id);
        for (const auto& [id, skill] : rules.skills)
            if (skill.colour == colour && !seen.contains(id)) skills.push_back(id);
        const int hero = heroes[static_cast<size_t>(dice.roll(static_cast<int>(heroes.size())))];
        if (!skills.empty())
            rules.heroes[hero].skill = skills[static_cast<size_t>(dice.roll(static_cast<int>(skills.size())))];
        fighter.heroes.push_back({.heroId = hero, .level = 1 + dice.roll(9)});
    }
    return fighter;
}

TEST_F(PlayTest, EverySkillChangesTheBoardAsTheRulesSay) {
    Practice& game = start({.width = 270, .height = 480});
    ASSERT_TRUE(game.enterGame());
    const fight::Rulebook all = readRules();
    // Once all skills of a fight were seen, the next one begins.
    std::set<int> seen;
    for (unsigned seed = 1; seen.size() < all.skills.size() && seed < 40; ++seed) {
        fight::Dice dice(seed);
        auto rules = std::make_shared<fight::Rulebook>(all);
        rules->skillLine = rules->shortestLine;  // each line leaves a skill
        fight::Setup setup{.seed = seed};
        for (fight::Fighter& fighter : setup.fighters) fighter = somebody(*rules, dice, seen);
        const auto isNew = [&](const OneHero& hero) { return !seen.contains(rules->heroes[hero.heroId].skill); };
        const auto hasNews = [&](const fight::Fighter& fighter) { return std::ranges::any_of(fighter.heroes, isNew); };
        Rehearsal fight(game, rules, setup);
        while (!fight.fight().isOver() && std::ranges::any_of(setup.fighters, hasNews)) {
            const std::string line = anyLine(fight.fight(), dice);
            ASSERT_TRUE(fight.draw(line));
            std::string events;
            for (const RoundEvent& event : fight.fight().events()) {
                events += std::string(RoundEventName(event.eventType)) + event.eventDataStr + "\n";
                RoundEvent_ReleaseSkill release;
                if (event.eventType == release.eventType && ReadRoundEvent(event, release))
                    seen.insert(release.skillId);
            }
            ASSERT_TRUE(fight.watch()) << events;
            if (fight.fight().isOver()) break;
            ASSERT_THAT(fight.differences(), testing::IsEmpty()) << "seed " << seed << ", after\n" << events;
        }
    }
    EXPECT_EQ(seen.size(), all.skills.size());
}
