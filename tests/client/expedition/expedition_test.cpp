// Tests the choice of teams for expedition tasks, and the list of these tasks.
#include <gtest/gtest.h>

#include "client/core/event_ctrl.h"
#include "client/expedition/expedition_proxy.h"
#include "tests/client/client_test.h"

namespace {

// Makes heroes of one colour. `powers` begins with the strongest.
std::vector<HeroRef> makeHeroes(E_HeroColor colour, const std::vector<int>& powers) {
    // The given order is kept and not sorted here, so the caller must list the strongest first.
    std::vector<HeroRef> heroes;
    for (const int power : powers) {
        heroes.push_back(std::make_shared<HeroInfoData>());
        heroes.back()->colour = colour;
        heroes.back()->combat = power;
    }
    return heroes;
}

struct TeamCase {
    const char* name;
    int power;
    std::vector<int> heroes[4];  // green, red, blue, yellow
    std::vector<int> team;       // empty if no team is strong enough
    friend void PrintTo(const TeamCase& one, std::ostream* out) { *out << one.name; }
};
class CheapestTeam : public testing::TestWithParam<TeamCase> {};

TEST_P(CheapestTeam, UsesTheWeakestHeroesThatAreEnough) {
    const auto& [name, power, heroes, expected] = GetParam();
    // The lists go in by colour, in the same order as in TeamCase.
    const auto team = ExpeditionProxy::GetHeroTeamMinPower(
        power, makeHeroes(E_HeroColor::GREEN, heroes[0]), makeHeroes(E_HeroColor::RED, heroes[1]),
        makeHeroes(E_HeroColor::BLUE, heroes[2]), makeHeroes(E_HeroColor::YELLOW, heroes[3]));
    // Stays empty when there is no team, which is how a case expects a failure.
    std::vector<int> powers;
    if (team)
        for (const auto& [colour, hero] : team->heroes) powers.push_back(hero->combat);
    EXPECT_EQ(powers, expected);
}

// The search starts with the weakest hero of each colour and, while the sum is too low, swaps in
// the weakest of the next stronger heroes. For 100, the first team has 20 + 25 + 30 + 10 = 85. The
// red 35 comes before the green 40, giving 95 and then 115. In the third case red 50 is taken
// before green 60, although it adds 40 and not 5: the power counts, not the gain. The strongest
// heroes of the fifth case reach 130, one too few.
INSTANTIATE_TEST_SUITE_P(
    Teams, CheapestTeam,
    testing::Values(TeamCase{"TheWeakestAreEnough", 85, {{40, 20}, {35, 25}, {30}, {10}}, {20, 25, 30, 10}},
                    TeamCase{"TheWeakestNextHeroFirst", 100, {{40, 20}, {35, 25}, {30}, {10}}, {40, 35, 30, 10}},
                    TeamCase{"NextHeroesAreComparedByPower", 100, {{60, 55}, {50, 10}, {5}, {5}}, {55, 50, 5, 5}},
                    TeamCase{"OfEqualHeroesTheFirstColour", 150, {{50, 30}, {50, 30}, {40}, {40}}, {50, 30, 40, 40}},
                    TeamCase{"TheStrongestAreTooWeak", 131, {{40, 20}, {35, 25}, {30}, {25}}, {}},
                    TeamCase{"AColourIsMissing", 1, {{40}, {35}, {}, {25}}, {}}),
    [](const auto& info) { return info.param.name; });

ExpeditionTask makeTask(int id, EExpeditionState state, int seconds = 0) {
    ExpeditionTask task;
    task.taskId = id;
    task.taskState = state;
    task.taskStateRemainTime = seconds;
    return task;
}

struct ExpeditionTasks : ClientTest {
    ExpeditionProxy& expeditions = ExpeditionProxy::inst();

    void SetUp() override { expeditions.OnEnter(); }
    // The proxy is shared by the tests, so its data must be forgotten, or the next test would
    // start with these tasks.
    void TearDown() override {
        expeditions.OnExit();
        expeditions.Forget();
    }
    void receive(const std::vector<ExpeditionTask>& tasks) {
        GC_Expedition_Data_Rspd reply;
        reply.isOpening = 1;
        reply.autoRefreshRemainTime = 100;
        reply.taskList = tasks;
        // The reply goes through the event system, as one from the server does, and not straight
        // to the proxy.
        EventCtrl::inst().ServerRspd(reply);
    }
    std::vector<int> taskIndices() const {
        std::vector<int> indices;
        // The index is the task's place in the reply, not in the sorted list, so the result shows
        // how the tasks were moved.
        for (const ExpeditionRef& one : expeditions.data.expedtionDatas) indices.push_back(one->index);
        return indices;
    }
};

using enum EExpeditionState;

TEST_F(ExpeditionTasks, RewardsComeFirstAndRunningTasksLast) {
    receive({makeTask(101, CanReward), makeTask(102, NotFight), makeTask(103, Fighting, 9), makeTask(201, NotFight)});
    // Within the same state the order of the reply is kept: 1 stays before 3.
    EXPECT_EQ(taskIndices(), (std::vector<int>{0, 1, 3, 2}));
    EXPECT_EQ(expeditions.data.canRewardCount, 1);
    EXPECT_EQ(expeditions.data.notFightCount, 2);
    EXPECT_EQ(expeditions.data.dispatchCount, 1);
    EXPECT_EQ(expeditions.RedPoint(), 1) << "only the reward may count, as no heroes are free";
    receive({makeTask(9999, CanReward)});
    EXPECT_TRUE(taskIndices().empty()) << "an unknown expedition must be left out";
}

TEST_F(ExpeditionTasks, KeepTheChosenTeamWhenTheListChanges) {
    receive({makeTask(101, CanReward), makeTask(102, NotFight), makeTask(103, NotFight)});
    expeditions.currSelectExpeditionIndex = 2;
    const auto team = std::make_shared<HeroTeamData>();
    expeditions.SetExpeditionSelectTeam(2, team);
    // Task 103 moves from index 2 to 1. The choice and its team must follow the id, since the old
    // index no longer exists.
    receive({makeTask(102, NotFight), makeTask(103, NotFight)});
    ASSERT_TRUE(expeditions.GetCurrSelectExpeditionData());
    EXPECT_EQ(expeditions.GetCurrSelectExpeditionData()->id, 103);
    // Compares the pointers: it must be the very same team, not an equal one.
    EXPECT_EQ(expeditions.GetCurrSelectExpeditionData()->dispatchHeroTeam, team);
    // Index 1 is in use again, but by task 201. Keeping the index would silently choose another
    // expedition.
    receive({makeTask(102, NotFight), makeTask(201, NotFight)});
    EXPECT_FALSE(expeditions.GetCurrSelectExpeditionData())
        << "the choice must be dropped when its expedition is replaced";
}

}  // namespace
