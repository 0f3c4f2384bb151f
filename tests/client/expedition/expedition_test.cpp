// Who goes on an errand, and what the list of errands shows.
#include <gtest/gtest.h>

#include "client/core/event_ctrl.h"
#include "client/expedition/expedition_proxy.h"
#include "tests/client/client_test.h"

namespace {

// Heroes of one colour, strongest first.
std::vector<HeroRef> column(E_HeroColor colour, const std::vector<int>& powers) {
    std::vector<HeroRef> heroes;
    for (const int power : powers) {
        heroes.push_back(std::make_shared<HeroInfoData>());
        heroes.back()->colour = colour;
        heroes.back()->combat = power;
    }
    return heroes;
}

struct Choice {
    const char* name;
    int power;
    std::vector<int> heroes[4];  // green, red, blue, yellow
    std::vector<int> team;       // empty: nobody
    friend void PrintTo(const Choice& one, std::ostream* out) { *out << one.name; }
};
class CheapestTeam : public testing::TestWithParam<Choice> {};

TEST_P(CheapestTeam, LeavesTheStrongAtHome) {
    const auto& [name, power, heroes, expected] = GetParam();
    const auto team = ExpeditionProxy::GetHeroTeamMinPower(
        power, column(E_HeroColor::GREEN, heroes[0]), column(E_HeroColor::RED, heroes[1]),
        column(E_HeroColor::BLUE, heroes[2]), column(E_HeroColor::YELLOW, heroes[3]));
    std::vector<int> powers;
    if (team)
        for (const auto& [colour, hero] : team->heroes) powers.push_back(hero->combat);
    EXPECT_EQ(powers, expected);
}

INSTANTIATE_TEST_SUITE_P(
    Teams, CheapestTeam,
    testing::Values(Choice{"TheWeakestAreEnough", 85, {{40, 20}, {35, 25}, {30}, {10}}, {20, 25, 30, 10}},
                    Choice{"TheWeakestNewcomerFirst", 100, {{40, 20}, {35, 25}, {30}, {10}}, {40, 35, 30, 10}},
                    Choice{"NotTheSmallestStep", 100, {{60, 55}, {50, 10}, {5}, {5}}, {55, 50, 5, 5}},
                    Choice{"OfEqualsTheFirstColour", 150, {{50, 30}, {50, 30}, {40}, {40}}, {50, 30, 40, 40}},
                    Choice{"TheStrongestAreTooWeak", 131, {{40, 20}, {35, 25}, {30}, {25}}, {}},
                    Choice{"AColourIsMissing", 1, {{40}, {35}, {}, {25}}, {}}),
    [](const auto& info) { return info.param.name; });

ExpeditionTask errand(int id, EExpeditionState state, int seconds = 0) {
    ExpeditionTask task;
    task.taskId = id;
    task.taskState = state;
    task.taskStateRemainTime = seconds;
    return task;
}

struct Errands : ClientTest {
    ExpeditionProxy& expeditions = ExpeditionProxy::inst();

    void SetUp() override { expeditions.OnEnter(); }
    void TearDown() override {
        expeditions.OnExit();
        expeditions.Forget();
    }
    void show(const std::vector<ExpeditionTask>& tasks) {
        GC_Expedition_Data_Rspd reply;
        reply.isOpening = 1;
        reply.autoRefreshRemainTime = 100;
        reply.taskList = tasks;
        EventCtrl::inst().ServerRspd(reply);
    }
    std::vector<int> places() const {
        std::vector<int> places;
        for (const ExpeditionRef& one : expeditions.data.expedtionDatas) places.push_back(one->index);
        return places;
    }
};

using enum EExpeditionState;

TEST_F(Errands, StandInTheOrderInWhichTheyWantThePlayer) {
    show({errand(101, CanReward), errand(102, NotFight), errand(103, Fighting, 9), errand(201, NotFight)});
    EXPECT_EQ(places(), (std::vector<int>{0, 1, 3, 2}));
    EXPECT_EQ(expeditions.data.canRewardCount, 1);
    EXPECT_EQ(expeditions.data.notFightCount, 2);
    EXPECT_EQ(expeditions.data.dispatchCount, 1);
    EXPECT_EQ(expeditions.RedPoint(), 1) << "there is nobody to send";
    show({errand(9999, CanReward)});
    EXPECT_TRUE(places().empty()) << "a newer game has it";
}

TEST_F(Errands, KeepWhatIsPreparedWhereverTheyStandNow) {
    show({errand(101, CanReward), errand(102, NotFight), errand(103, NotFight)});
    expeditions.currSelectExpeditionIndex = 2;
    const auto team = std::make_shared<HeroTeamData>();
    expeditions.SetExpeditionSelectTeam(2, team);
    show({errand(102, NotFight), errand(103, NotFight)});
    ASSERT_TRUE(expeditions.GetCurrSelectExpeditionData());
    EXPECT_EQ(expeditions.GetCurrSelectExpeditionData()->id, 103);
    EXPECT_EQ(expeditions.GetCurrSelectExpeditionData()->dispatchHeroTeam, team);
    show({errand(102, NotFight), errand(201, NotFight)});
    EXPECT_FALSE(expeditions.GetCurrSelectExpeditionData()) << "another one stands there";
}

}  // namespace
