// Errands over the wire: who goes is away, what he brings is there once, and nobody is in two places.
#include <gtest/gtest.h>

#include <algorithm>
#include <functional>
#include <map>
#include <set>

#include "common/messages/expedition.h"
#include "common/messages/fight.h"
#include "common/messages/guild.h"
#include "common/messages/heroes.h"
#include "common/messages/player.h"
#include "engine/base/csv.h"
#include "engine/files/files.h"
#include "server/guild/guild.h"
#include "server/job.h"
#include "tests/server/caller.h"

namespace {

constexpr int pip = 20002;                                     // fights
const std::vector<int> second = {20005, 20007, 20011, 20020};  // one of each colour who doesn't

// "pact 1": who has said so belongs to one guild.
void swear(server::Context& context, const std::string& name, int, bool& known) {
    if (name != "pact") return;
    server::guildBook(context, "77").name = "Three Owls";
    server::joinGuild(context, "77", context.player->id, EGuildJob::Common);
    known = true;
}
const server::DebugCommand swearing{&swear};

struct Expeditions : testing::Test {
    KeptServer server;
    Caller player{*server, "one"};

    void SetUp() override { settle(player); }
    // At the rank where the road opens, with a team beside the one that fights.
    static void settle(Caller& who) {
        who.debug("cup 100");
        for (const int hero : second) strengthen(who, hero, 5);
    }
    static void strengthen(Caller& who, int hero, int level) {
        for (int i = 0; i < level; ++i) who.debug("hero " + std::to_string(hero));
    }
    GC_Expedition_Data_Rspd list() { return player.ask<GC_Expedition_Data_Rspd>(CG_Expedition_Data_Rqst()); }
    GC_Expedition_Dispatch_Rspd send(const std::vector<ExpeditionDispatch>& teams, int listTime = 0) {
        CG_Expedition_Dispatch_Rqst request;
        request.dispatchList = teams;
        request.lastTs = listTime;
        return player.ask<GC_Expedition_Dispatch_Rspd>(request);
    }
    GC_Expedition_Dispatch_Rspd send(int place = 0) { return send({{place, second}}); }
    GC_Expedition_Reward_Rspd collect(int place) {
        CG_Expedition_Reward_Rqst request;
        request.taskIndex = place;
        return player.ask<GC_Expedition_Reward_Rspd>(request);
    }
    OneItem item(int id) {
        const std::vector<OneItem> items = player.ask<GC_Item_Data_Rspd>(CG_Item_Data_Rqst()).itemList;
        const auto found = std::ranges::find(items, id, &OneItem::itemId);
        return found == items.end() ? OneItem() : *found;
    }
    GC_User_Data_Rspd data() { return player.ask<GC_User_Data_Rspd>(CG_User_Data_Rqst()); }
    static std::vector<int> ids(const std::vector<ExpeditionTask>& tasks) {
        std::vector<int> ids;
        for (const ExpeditionTask& task : tasks) ids.push_back(task.taskId);
        return ids;
    }
    // All hours are over.
    void wait(const ExpeditionTask& task) { server->pass(task.taskStateRemainTime); }
};

TEST_F(Expeditions, BeginAtTheirRankUnasked) {
    Caller novice(*server, "two");
    EXPECT_FALSE(novice.last<GC_Expedition_Data_Rspd>());
    EXPECT_NE(novice.ask<GC_Expedition_Data_Rspd>(CG_Expedition_Data_Rqst()).errorCode, 0);
    novice.debug("cup 100");
    ASSERT_TRUE(novice.last<GC_Expedition_Data_Rspd>());
    novice.logIn("two");
    const auto* all = novice.last<GC_Expedition_Data_Rspd>();
    ASSERT_TRUE(all);
    EXPECT_EQ(all->isOpening, 1);
    EXPECT_EQ(all->level, 1);
    EXPECT_EQ(all->taskList.size(), 3u);
    EXPECT_EQ(all->autoRefreshRemainTime, 8 * server::hour);
}

TEST_F(Expeditions, TakeHeroesAwayAndBringSomethingOnce) {
    ASSERT_EQ(send().errorCode, 0);
    const std::vector<GC_Item_Change_Rspd> gone = player.all<GC_Item_Change_Rspd>();
    EXPECT_EQ(gone.size(), 4u);
    const ExpeditionTask task = list().taskList[0];
    EXPECT_EQ(task.taskState, EExpeditionState::Fighting);
    EXPECT_EQ(item(second[0]).expeditionRemainTime, task.taskStateRemainTime);
    EXPECT_NE(collect(0).errorCode, 0);
    EXPECT_NE(collect(-1).errorCode, 0);

    player.debug("home 1");
    EXPECT_EQ(player.all<GC_Item_Change_Rspd>().size(), 4u) << "they are free";
    server.restart();
    EXPECT_EQ(list().taskList[0].taskState, EExpeditionState::CanReward);
    EXPECT_EQ(item(second[0]).expeditionState, 0);
    const auto amount = [&] {
        const GC_User_Data_Rspd now = data();
        const RuneData& runes = now.runeData;
        return now.coin + 1000 * (runes.spriteRed + runes.spriteBlue + runes.spriteGreen + runes.spriteYellow);
    };
    const int before = amount();
    CG_Expedition_Reward_Rqst request;
    const std::string content = Codec::EncodeRequest(request);
    player.post(request.GetCMD(), content);
    server.restart();
    player.post(request.GetCMD(), content);  // its answer was lost
    ASSERT_TRUE(player.last<GC_Expedition_Reward_Rspd>());
    EXPECT_EQ(player.last<GC_Expedition_Reward_Rspd>()->taskList.size(), 2u);
    const int worth = task.taskRewardItemId == 2 ? 1 : 1000;
    EXPECT_EQ(amount(), before + worth * task.taskRewardItemCount);
    EXPECT_NE(collect(-1).errorCode, 0);
}

TEST_F(Expeditions, SendNobodyWhoIsElsewhere) {
    strengthen(player, 20006, 5);  // green
    const std::vector<int> other = {20006, second[1], second[2], second[3]};
    const struct {
        const char* what;
        std::vector<ExpeditionDispatch> teams;
    } wrong[] = {
        {"nobody", {}},
        {"an empty wagon", {{0, {}}}},
        {"three", {{0, {second[0], second[1], second[2]}}}},
        {"two of one colour", {{0, {second[0], 20006, second[2], second[3]}}}},
        {"the same four times", {{0, {second[0], second[0], second[0], second[0]}}}},
        {"who fights", {{0, {pip, second[1], second[2], second[3]}}}},
        {"a stranger", {{0, {20001, second[0], second[1], second[3]}}}},
        {"no hero", {{0, {2, second[1], second[2], second[3]}}}},
        {"an errand that isn't there", {{7, second}}},
        {"one before the first", {{-1, second}}},
        {"a hero twice", {{0, second}, {1, other}}},
        {"two teams to one errand", {{0, second}, {0, other}}},
        {"a helper without a guild", {{0, second, "100000001", pip}}},
    };
    for (const auto& [what, teams] : wrong) {
        EXPECT_NE(send(teams).errorCode, 0) << what;
        EXPECT_TRUE(player.all<GC_Item_Change_Rspd>().empty()) << what;
    }
    EXPECT_EQ(item(second[0]).expeditionState, 0);
    ASSERT_EQ(send(0).errorCode, 0);
    EXPECT_EQ(send(0).message, "There are other errands by now");
    EXPECT_EQ(send({{1, other}}).message, "This hero is on an expedition");
}

TEST_F(Expeditions, AskForAStrongTeam) {
    player.debug("expeditions 10");
    const GC_Expedition_Data_Rspd all = list();
    for (int place = 0; place < 6; ++place) {
        ASSERT_GE(all.taskList[static_cast<size_t>(place)].taskStar, 3);
        // Four heroes of level 5 have a power of 20 together.
        EXPECT_EQ(send(place).errorCode != 0, all.taskList[static_cast<size_t>(place)].taskStar > 3);
        player.debug("home 1");
    }
}

TEST_F(Expeditions, KeepWhoIsAwayFromFights) {
    const auto join = [&](int hero) {
        CG_Hero_AddTeam_Rqst request;
        request.heroId = hero;
        return player.ask<GC_Hero_AddTeam_Rspd>(request);
    };
    const auto tryHimself = [&](int hero) {
        CG_Match_Register_Rqst request;
        request.matchType = EMatchType::HeroTrial;
        request.heroId = hero;
        const GC_Match_Register_Rspd reply = player.ask<GC_Match_Register_Rspd>(request);
        if (reply.errorCode != 0) return reply.message;
        CG_Match_Result_Rqst result;
        result.matchKey = reply.matchKey;
        player.ask<GC_Match_Result_Rspd>(result);
        return std::string();
    };
    ASSERT_EQ(send().errorCode, 0);
    EXPECT_EQ(join(second[0]).message, "This hero is on an expedition");
    EXPECT_EQ(tryHimself(second[0]), "This hero is on an expedition");
    player.debug("cards " + std::to_string(second[0]));
    player.debug("coin 100000");
    player.debug("runes 90");
    CG_Hero_LevelUp_Rqst rise;
    rise.heroId = second[0];
    const GC_Hero_LevelUp_Rspd risen = player.ask<GC_Hero_LevelUp_Rspd>(rise);
    ASSERT_EQ(risen.message, "") << "he learns on the way, too";
    EXPECT_EQ(risen.item.expeditionRemainTime, list().taskList[0].taskStateRemainTime);

    wait(list().taskList[0]);
    ASSERT_EQ(tryHimself(second[0]), "") << "nobody has to look at the errands first";
    EXPECT_EQ(send(1).message, "Who fights stays in town");
    ASSERT_EQ(join(second[1]).errorCode, 0);
    EXPECT_EQ(send(1).message, "Who fights stays in town");
}

TEST_F(Expeditions, BecomeOthersExceptThoseOnTheRoad) {
    const GC_Expedition_Data_Rspd before = list();
    ASSERT_EQ(send(1).errorCode, 0);
    server->pass(8 * server::hour - 1);
    EXPECT_EQ(ids(list().taskList), ids(before.taskList));
    server->pass(1);
    const GC_Expedition_Data_Rspd after = list();
    ASSERT_EQ(after.taskList.size(), 3u);
    EXPECT_EQ(after.taskList[1].taskId, before.taskList[1].taskId) << "it waits to be collected";
    EXPECT_NE(after.taskList[0].taskId, before.taskList[0].taskId);
    EXPECT_NE(after.taskList[2].taskId, before.taskList[2].taskId);
    // He chose for what he saw, while the new list was on its way to him.
    EXPECT_EQ(send({{0, second}}, before.timestamp).message, "There are other errands by now");
    EXPECT_EQ(send({{0, second}}, after.timestamp).errorCode, 0);

    ASSERT_EQ(collect(1).errorCode, 0);
    EXPECT_EQ(list().taskList.size(), 2u) << "it doesn't come back before the next ones";
    server->pass(8 * server::hour);
    EXPECT_EQ(list().taskList.size(), 3u);
}

TEST_F(Expeditions, AreExchangedOnceADayForNothing) {
    const auto exchange = [&] { return player.ask<GC_Expedition_Refresh_Rspd>(CG_Expedition_Refresh_Rqst()); };
    const auto gems = [&] { return data().gem; };
    player.debug("gem 15");
    const int before = gems();
    const GC_Expedition_Data_Rspd first = list();
    EXPECT_EQ(first.manualRefreshCostGem, 0);
    const GC_Expedition_Refresh_Rspd others = exchange();
    EXPECT_EQ(others.manualRefreshCostGem, 10);
    for (size_t i = 0; i < 3; ++i) EXPECT_NE(others.taskList[i].taskId, first.taskList[i].taskId);
    EXPECT_EQ(gems(), before);
    ASSERT_EQ(exchange().errorCode, 0);
    EXPECT_EQ(gems(), before - 10);
    player.debug("gem -" + std::to_string(gems() - 9));
    EXPECT_NE(exchange().errorCode, 0);
    EXPECT_EQ(gems(), 9);

    CG_Ad_Start_Rqst start;
    start.adType = EAdType::ExpeditionRefresh;
    CG_Ad_End_Rqst end;
    end.adType = start.adType;
    end.adId = player.ask<GC_Ad_Start_Rspd>(start).adId;
    EXPECT_EQ(data().adExpeditionRefreshCount, 2);
    EXPECT_EQ(player.ask<GC_Ad_End_Rspd>(end).errorCode, 0);
    ASSERT_TRUE(player.last<GC_Expedition_Refresh_Rspd>());
    EXPECT_EQ(data().adExpeditionRefreshCount, 1);
    server->pass(server::day);
    EXPECT_EQ(list().manualRefreshCostGem, 0);
}

TEST_F(Expeditions, RaiseTheirLevel) {
    for (int collected = 0; collected < 5; ++collected) {
        if (list().taskList.empty()) server->pass(8 * server::hour);
        ASSERT_EQ(list().level, 1);
        ASSERT_EQ(list().exp, collected);
        ASSERT_EQ(send().errorCode, 0);
        player.debug("home 1");
        ASSERT_EQ(collect(0).errorCode, 0);
    }
    ASSERT_TRUE(player.last<GC_Expedition_LevelUp_Rspd>());
    EXPECT_EQ(player.last<GC_Expedition_LevelUp_Rspd>()->newLv, 2);
    EXPECT_EQ(list().exp, 0);
}

TEST_F(Expeditions, AreShorterEasierAndRicherWithTalents) {
    player.debug("exp 100000");
    player.debug("expeditions 10");
    const std::map<int, ExpeditionTask> before = [&] {
        std::map<int, ExpeditionTask> tasks;
        for (const ExpeditionTask& task : list().taskList) tasks[task.taskId] = task;
        return tasks;
    }();
    constexpr int boots = 62032, lunch = 62022, souvenirs = 62012;
    for (const int talent : {boots, lunch, souvenirs})
        for (int level = 0; level < 5; ++level) {
            CG_Talent_LevelUp_Rqst request;
            request.talentId = talent;
            ASSERT_EQ(player.ask<GC_Talent_LevelUp_Rspd>(request).errorCode, 0) << talent;
        }
    const std::vector<ExpeditionTask> now = list().taskList;
    for (const ExpeditionTask& task : now)
        EXPECT_EQ(task.taskRewardItemCount, before.at(task.taskId).taskRewardItemCount * 120 / 100);
    const auto three = std::ranges::find(now, 3, &ExpeditionTask::taskStar);
    ASSERT_NE(three, now.end());
    const int place = static_cast<int>(three - now.begin());
    const GC_Expedition_Dispatch_Rspd sent = send(place);
    ASSERT_EQ(sent.errorCode, 0);
    EXPECT_EQ(sent.taskList[static_cast<size_t>(place)].taskStateRemainTime, 3 * server::hour * 90 / 100);
}

struct Helped : Expeditions {
    Caller friendly{*server, "friend"};
    void SetUp() override {
        Expeditions::SetUp();
        settle(friendly);
        strengthen(friendly, pip, 12);
        player.debug("pact 1");
    }
    GC_Guild_HelperList_Rspd helpers() { return player.ask<GC_Guild_HelperList_Rspd>(CG_Guild_HelperList_Rqst()); }
};

TEST_F(Helped, ByTheStrongestOfTheGuildThreeTimesADay) {
    player.debug("expeditions 5");
    EXPECT_TRUE(helpers().helperList.empty()) << "he isn't in the guild yet, and nobody borrows from himself";
    friendly.debug("pact 1");
    const std::vector<HelperListItem> all = helpers().helperList;
    ASSERT_EQ(all.size(), 1u);
    EXPECT_EQ(all[0].guildName, "Three Owls");
    ASSERT_EQ(all[0].heroList.size(), 4u);
    EXPECT_EQ(all[0].heroList[0].heroId, pip);
    EXPECT_EQ(all[0].heroList[0].combat, 27);

    const ExpeditionDispatch helped{0, second, friendly.id, pip};
    const std::vector<ExpeditionTask> tasks = list().taskList;
    const auto four = std::ranges::find(tasks, 4, &ExpeditionTask::taskStar);
    if (four != tasks.end()) {
        const int place = static_cast<int>(four - tasks.begin());
        EXPECT_EQ(send({{place, second}}).message, "This team isn't strong enough");
        EXPECT_EQ(send({{place, second, friendly.id, pip}}).errorCode, 0);
        player.debug("home 1");
        ASSERT_EQ(collect(place).errorCode, 0);
        player.debug("expeditions 5");
    }
    while (list().guildHelpCount < 3) {
        ASSERT_EQ(send({helped}).errorCode, 0);
        player.debug("home 1");
        ASSERT_EQ(collect(0).errorCode, 0);
    }
    player.debug("expeditions 5");
    EXPECT_EQ(send({helped}).message, "Your guild has helped enough for today");
    server->pass(server::day);
    EXPECT_EQ(list().guildHelpCount, 0);
    EXPECT_EQ(send({helped}).errorCode, 0);
}

TEST_F(Helped, ByNobodyWhoIsAway) {
    friendly.debug("pact 1");
    CG_Expedition_Dispatch_Rqst away;
    away.dispatchList = {{0, second}};
    ASSERT_EQ(friendly.ask<GC_Expedition_Dispatch_Rspd>(away).errorCode, 0);
    EXPECT_EQ(send({{0, second, friendly.id, second[0]}}).message, "This friend can't help now");
    EXPECT_EQ(send({{0, second, player.id, pip}}).message, "This friend can't help now");
    EXPECT_EQ(send({{0, second, friendly.id, pip}}).errorCode, 0);
    player.debug("home 1");
    ASSERT_EQ(collect(0).errorCode, 0);
    const std::vector<GuildEvent> news = friendly.ask<GC_Guild_EventList_Rspd>(CG_Guild_EventList_Rqst()).eventList;
    EXPECT_EQ(std::ranges::count(news, EGuildEventType::Expedition, &GuildEvent::eventType), 1) << "the guild reads it";
}

}  // namespace
