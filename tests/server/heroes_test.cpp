// Levelling up heroes, choosing the team, and learning talents.
#include <gtest/gtest.h>

#include <algorithm>

#include "common/messages/activities.h"
#include "common/messages/heroes.h"
#include "common/messages/lobby.h"
#include "common/messages/payment.h"
#include "common/messages/player.h"
#include "common/messages/shop.h"
#include "tests/server/test_client.h"

namespace {

// Returns refusals too, so that the tests can check the error code or the message themselves.
GC_Hero_LevelUp_Rspd levelUp(TestClient& player, int hero) {
    CG_Hero_LevelUp_Rqst request;
    request.heroId = hero;
    return player.ask<GC_Hero_LevelUp_Rspd>(request);
}

TEST(HeroLevels, ALevelUpCostsCardsAndGoldAndGivesExperience) {
    TestServer server;
    TestClient player(server, "one");
    player.runDebugCommand("coin 1000");
    // Taken after the debug command, so that the differences below come from the level-up alone.
    const GC_User_Data_Rspd before = player.data();
    // Pip's first level-up takes two cards and 20 gold.
    const GC_Hero_LevelUp_Rspd levelledUp = levelUp(player, 20002);
    ASSERT_EQ(levelledUp.errorCode, 0);
    EXPECT_EQ(levelledUp.item.level, 2);
    // The new player had exactly the two cards this level-up takes. That is why the second attempt
    // below fails for lack of cards, although plenty of gold is left.
    EXPECT_EQ(levelledUp.item.count, 0);
    const GC_User_Data_Rspd after = player.data();
    EXPECT_EQ(after.coin, before.coin - 20);
    EXPECT_EQ(after.exp, before.exp + 4);
    EXPECT_EQ(levelUp(player, 20002).message, "Not enough cards");
}

TEST(HeroLevels, ARefusedLevelUpCostsNothing) {
    TestServer server;
    TestClient player(server, "one");
    const auto gold = [&] { return player.data().coin; };
    // Leaves 19 gold, one less than the level-up costs. With 500 gold the command would be "coin
    // -481".
    player.runDebugCommand("coin -" + std::to_string(gold() - 19));
    EXPECT_EQ(levelUp(player, 20002).message, "Not enough gold");
    EXPECT_EQ(gold(), 19);
    EXPECT_NE(levelUp(player, 20001).errorCode, 0) << "the player doesn't own this hero";
    EXPECT_NE(levelUp(player, 30001).errorCode, 0) << "this item is no hero";

    // Together with the 19 gold left, this makes the 10019 expected at the end.
    player.runDebugCommand("coin 10000");
    // Runs twice, to take the hero from level 1 to level 3. The command raises a hero that the
    // player already owns by one level.
    for (int level = 1; level < 3; ++level) player.runDebugCommand("hero 20003");
    player.runDebugCommand("cards 20003");
    const int runes = player.data().runeData.spriteRed;
    // Takes away all red runes. Gold and cards have been supplied before, so runes are the one
    // thing missing.
    player.runDebugCommand("runes -" + std::to_string(runes));
    const GC_Hero_LevelUp_Rspd refused = levelUp(player, 20003);
    EXPECT_EQ(refused.message, "Not enough runes");
    EXPECT_EQ(gold(), 10019);
}

TEST(HeroLevels, LevelsEndAtTheMaximum) {
    TestServer server;
    TestClient player(server, "one");
    player.runDebugCommand("coin 100000");
    player.runDebugCommand("runes 100");
    // Runs 19 times and brings the hero to level 20, one below the maximum.
    for (int level = 1; level < 20; ++level) player.runDebugCommand("hero 20002");
    for (int cards = 0; cards < 900; cards += 100) player.runDebugCommand("cards 20002");
    EXPECT_EQ(levelUp(player, 20002).message, "Not enough runes") << "the last level-up takes 275 runes";
    player.runDebugCommand("exp 1000");  // a higher level raises the limit for runes
    // With the 100 from above, this covers the 275 runes for the last level-up.
    player.runDebugCommand("runes 175");
    // Levels up as often as possible, although the hero is named twice.
    CG_Hero_LevelUpList_Rqst request;
    // The repeated id must not give a second entry in the reply, and -1 must neither give an entry
    // nor stop the others.
    request.heroIdList = {20002, 20002, -1};
    const GC_Hero_LevelUpList_Rspd reply = player.ask<GC_Hero_LevelUpList_Rspd>(request);
    ASSERT_EQ(reply.itemList.size(), 1u);
    EXPECT_EQ(reply.itemList[0].level, 21);
    EXPECT_TRUE(player.received<GC_Shop_Data_Rspd>() && player.received<GC_Activity_Data_Rspd>() &&
                player.received<GC_Season_Data_Rspd>())
        << "cards of this hero are useless now, so offers and gifts may have changed";
    // The refusal must name the level as its reason, not cards or runes that may be used up by
    // now.
    EXPECT_EQ(levelUp(player, 20002).message, "This hero is at the highest level");
}

TEST(HeroLevels, OneRequestLevelsUpSeveralHeroes) {
    TestServer server;
    TestClient player(server, "one");
    player.runDebugCommand("coin 1000");
    CG_Hero_LevelUpList_Rqst request;
    request.heroIdList = {20002, 20003, 20001};
    const GC_Hero_LevelUpList_Rspd reply = player.ask<GC_Hero_LevelUpList_Rspd>(request);
    // The hero that the player doesn't own is left out, and the request as a whole still succeeds.
    EXPECT_EQ(reply.errorCode, 0);
    ASSERT_EQ(reply.itemList.size(), 2u) << "the player owns only two of the three heroes";
    // Both heroes start at level 1 and reach level 2, so the sum is 4 in whatever order the reply
    // lists them.
    EXPECT_EQ(reply.itemList[0].level + reply.itemList[1].level, 4);
}

TEST(Team, ANewHeroReplacesTheOneOfTheSameColour) {
    TestServer server;
    TestClient player(server, "one");
    const auto add = [&](int hero) {
        CG_Hero_AddTeam_Rqst request;
        request.heroId = hero;
        return player.ask<GC_Hero_AddTeam_Rspd>(request).errorCode;
    };
    EXPECT_NE(add(20006), 0) << "the player doesn't own this hero yet";
    player.runDebugCommand("hero 20006");
    ASSERT_EQ(add(20006), 0) << "the new hero is green, like Pip";
    // The new hero takes over the first place, and the other three keep theirs. The team arrives
    // in a message of its own, not in the reply to the request.
    EXPECT_EQ(player.received<GC_Hero_Data_Rspd>()->teamList, (std::vector<int>{20006, 20003, 20010, 20016}));
}

TEST(Talents, ARequiredTalentComesFirstAndOneResetIsFree) {
    TestServer server;
    TestClient player(server, "one");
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
    // The two refused attempts must not use up the player's single talent point, or the next one
    // would fail.
    EXPECT_NE(learn(61021).errorCode, 0) << "another talent must be learned first";
    EXPECT_NE(learn(1).errorCode, 0) << "this talent doesn't exist";
    const GC_Talent_LevelUp_Rspd first = learn(61031);
    EXPECT_EQ(first.errorCode, 0);
    EXPECT_EQ(first.talent.level, 1);
    EXPECT_EQ(first.talentPoint, 0);
    EXPECT_NE(learn(61031).errorCode, 0) << "the player has no talent points left";

    EXPECT_EQ(reset(0).talentPoint, 1);
    EXPECT_EQ(player.received<GC_Talent_Data_Rspd>()->canFreeReset, 0);
    // Spends the returned point again, so that the second reset has something to undo.
    learn(61031);
    player.runDebugCommand("gem 100");
    const int gems = player.data().gem;
    EXPECT_NE(reset(0).errorCode, 0) << "only the first reset is free";
    EXPECT_EQ(reset(1).errorCode, 0);
    // Exactly 100 gems are gone after two attempts, so the refused one cost nothing.
    EXPECT_EQ(player.data().gem, gems - 100);
}

TEST(Talents, TalentsChangeRuneLimitUnlockTimeAndExperience) {
    TestServer server;
    TestClient player(server, "one");
    // ASSERT_EQ needs a function that returns nothing, so this lambda has no result. A failure
    // leaves the lambda, not the test.
    const auto learn = [&](int talent) {
        CG_Talent_LevelUp_Rqst request;
        request.talentId = talent;
        ASSERT_EQ(player.ask<GC_Talent_LevelUp_Rspd>(request).errorCode, 0) << talent;
    };
    const auto unlockTime = [&] { return player.ask<GC_Chest_Info_Rspd>(CG_Chest_Info_Rqst()).chestList[1].cdTime; };
    // Must come before the values below are noted: a higher level raises the rune limit by itself,
    // which would be mistaken for the effect of a talent. Four talents also take more than the one
    // point a new player has.
    player.runDebugCommand("exp 2000");
    player.runDebugCommand("chest 10211");
    const int runeLimit = player.data().runeData.spriteRedLimit, unlockSeconds = unlockTime();
    for (const int talent : {60033, 60023, 62031, 62033}) learn(talent);
    EXPECT_EQ(player.data().runeData.spriteRedLimit, runeLimit + 10);
    // Multiplies before dividing, since 98 / 100 would be 0 in whole numbers. 10800 seconds become
    // 10584.
    EXPECT_EQ(unlockTime(), unlockSeconds * 98 / 100);

    const int before = player.data().exp;
    CG_Hero_LevelUp_Rqst levelUpRequest;
    levelUpRequest.heroId = 20002;
    ASSERT_EQ(player.ask<GC_Hero_LevelUp_Rspd>(levelUpRequest).errorCode, 0);
    // The level-up itself gives 4. A small percentage of 4 would be rounded down to nothing, hence
    // the least bonus of 1.
    EXPECT_EQ(player.data().exp, before + 4 + 1) << "a talent must add at least 1";
}

}  // namespace
