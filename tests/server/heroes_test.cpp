// Heroes rise for cards, gold and runes, fight in the line-up, and players learn talents.
#include <gtest/gtest.h>

#include <algorithm>

#include "common/messages/heroes.h"
#include "common/messages/lobby.h"
#include "common/messages/player.h"
#include "tests/server/caller.h"

namespace {

GC_Hero_LevelUp_Rspd raise(Caller& player, int hero) {
    CG_Hero_LevelUp_Rqst request;
    request.heroId = hero;
    return player.ask<GC_Hero_LevelUp_Rspd>(request);
}

TEST(HeroLevels, CostCardsGoldAndRunesAndBringExperience) {
    TestServer server;
    Caller player(server, "one");
    player.debug("coin 1000");
    const GC_User_Data_Rspd before = player.ask<GC_User_Data_Rspd>(CG_User_Data_Rqst());
    // Pip's first level takes his two cards and 20 gold.
    const GC_Hero_LevelUp_Rspd risen = raise(player, 20002);
    ASSERT_EQ(risen.errorCode, 0);
    EXPECT_EQ(risen.item.level, 2);
    EXPECT_EQ(risen.item.count, 0);
    const GC_User_Data_Rspd after = player.ask<GC_User_Data_Rspd>(CG_User_Data_Rqst());
    EXPECT_EQ(after.coin, before.coin - 20);
    EXPECT_EQ(after.exp, before.exp + 4);
    EXPECT_EQ(raise(player, 20002).message, "Not enough cards");
}

TEST(HeroLevels, NothingIsTakenWhenSomethingIsMissing) {
    TestServer server;
    Caller player(server, "one");
    const auto gold = [&] { return player.ask<GC_User_Data_Rspd>(CG_User_Data_Rqst()).coin; };
    player.debug("coin -" + std::to_string(gold() - 19));
    EXPECT_EQ(raise(player, 20002).message, "Not enough gold");
    EXPECT_EQ(gold(), 19);
    EXPECT_NE(raise(player, 20001).errorCode, 0) << "somebody else's hero";
    EXPECT_NE(raise(player, 30001).errorCode, 0) << "no hero at all";

    player.debug("coin 10000");
    for (int level = 1; level < 3; ++level) player.debug("hero 20003");
    player.debug("cards 20003");
    const int runes = player.ask<GC_User_Data_Rspd>(CG_User_Data_Rqst()).runeData.spriteRed;
    player.debug("runes -" + std::to_string(runes));
    const GC_Hero_LevelUp_Rspd refused = raise(player, 20003);
    EXPECT_EQ(refused.message, "Not enough runes");
    EXPECT_EQ(gold(), 10019);
}

TEST(HeroLevels, EndAtTheTop) {
    TestServer server;
    Caller player(server, "one");
    player.debug("coin 100000");
    player.debug("runes 100");
    for (int level = 1; level < 20; ++level) player.debug("hero 20002");
    for (int cards = 0; cards < 900; cards += 100) player.debug("cards 20002");
    EXPECT_EQ(raise(player, 20002).message, "Not enough runes") << "his last step takes 275";
    player.debug("exp 1000");  // a higher player has room for more of them
    player.debug("runes 175");
    // All at once, and he is named twice.
    CG_Hero_LevelUpList_Rqst request;
    request.heroIdList = {20002, 20002, -1};
    const GC_Hero_LevelUpList_Rspd reply = player.ask<GC_Hero_LevelUpList_Rspd>(request);
    ASSERT_EQ(reply.itemList.size(), 1u);
    EXPECT_EQ(reply.itemList[0].level, 21);
    EXPECT_EQ(raise(player, 20002).message, "This hero is at the top");
}

TEST(HeroLevels, SeveralRiseAtOnce) {
    TestServer server;
    Caller player(server, "one");
    player.debug("coin 1000");
    CG_Hero_LevelUpList_Rqst request;
    request.heroIdList = {20002, 20003, 20001};
    const GC_Hero_LevelUpList_Rspd reply = player.ask<GC_Hero_LevelUpList_Rspd>(request);
    EXPECT_EQ(reply.errorCode, 0);
    ASSERT_EQ(reply.itemList.size(), 2u) << "one of them isn't his";
    EXPECT_EQ(reply.itemList[0].level + reply.itemList[1].level, 4);
}

TEST(LineUp, ANewHeroTakesThePlaceOfHisColour) {
    TestServer server;
    Caller player(server, "one");
    const auto add = [&](int hero) {
        CG_Hero_AddTeam_Rqst request;
        request.heroId = hero;
        return player.ask<GC_Hero_AddTeam_Rspd>(request).errorCode;
    };
    EXPECT_NE(add(20006), 0) << "not his yet";
    player.debug("hero 20006");
    ASSERT_EQ(add(20006), 0) << "green, as Pip";
    EXPECT_EQ(player.last<GC_Hero_Data_Rspd>()->teamList, (std::vector<int>{20006, 20003, 20010, 20016}));
}

TEST(Talents, GrowFromBelowAndAreForgottenOnceForFree) {
    TestServer server;
    Caller player(server, "one");
    const auto learn = [&](int talent) {
        CG_Talent_LevelUp_Rqst request;
        request.talentId = talent;
        return player.ask<GC_Talent_LevelUp_Rspd>(request);
    };
    const auto reset = [&](int useGem) {
        CG_Talent_Reset_Rqst request;
        request.useGem = useGem;
        return player.ask<GC_Talent_Reset_Rspd>(request);
    };
    EXPECT_NE(learn(61021).errorCode, 0) << "what it grows from comes first";
    EXPECT_NE(learn(1).errorCode, 0) << "no talent";
    const GC_Talent_LevelUp_Rspd first = learn(61031);
    EXPECT_EQ(first.errorCode, 0);
    EXPECT_EQ(first.talent.level, 1);
    EXPECT_EQ(first.talentPoint, 0);
    EXPECT_NE(learn(61031).errorCode, 0) << "no point left";

    EXPECT_EQ(reset(0).talentPoint, 1);
    EXPECT_EQ(player.last<GC_Talent_Data_Rspd>()->canFreeReset, 0);
    learn(61031);
    player.debug("gem 100");
    const int gems = player.ask<GC_User_Data_Rspd>(CG_User_Data_Rqst()).gem;
    EXPECT_NE(reset(0).errorCode, 0) << "the next one has a price";
    EXPECT_EQ(reset(1).errorCode, 0);
    EXPECT_EQ(player.ask<GC_User_Data_Rspd>(CG_User_Data_Rqst()).gem, gems - 100);
}

TEST(Talents, DoWhatTheySay) {
    TestServer server;
    Caller player(server, "one");
    const auto learn = [&](int talent) {
        CG_Talent_LevelUp_Rqst request;
        request.talentId = talent;
        ASSERT_EQ(player.ask<GC_Talent_LevelUp_Rspd>(request).errorCode, 0) << talent;
    };
    const auto know = [&] { return player.ask<GC_User_Data_Rspd>(CG_User_Data_Rqst()); };
    const auto unlockTime = [&] { return player.ask<GC_Chest_Info_Rspd>(CG_Chest_Info_Rqst()).chestList[1].cdTime; };
    player.debug("exp 2000");
    player.debug("chest 10211");
    const int room = know().runeData.spriteRedLimit, time = unlockTime();
    for (const int talent : {60033, 60023, 62031, 62033}) learn(talent);
    EXPECT_EQ(know().runeData.spriteRedLimit, room + 10);
    EXPECT_EQ(unlockTime(), time * 98 / 100);

    const int before = know().exp;
    CG_Hero_LevelUp_Rqst rise;
    rise.heroId = 20002;
    ASSERT_EQ(player.ask<GC_Hero_LevelUp_Rspd>(rise).errorCode, 0);
    EXPECT_EQ(know().exp, before + 4 + 1) << "the smallest gain is felt, too";
}

}  // namespace
