// Simulates a player's week in a guild of residents: chat, donations, gold and the team battle.
#include <gtest/gtest.h>

#include <algorithm>
#include <cstdio>
#include <map>

#include "common/messages/guild.h"
#include "common/messages/player.h"
#include "common/messages/social.h"
#include "server/job.h"
#include "tests/server/fighter.h"

namespace {

// The battle team in fightAtCamp names the same four ids as text, so both lists must change
// together. The index into this array is taken modulo 4, so its length must stay 4 as well.
constexpr int ownHeroes[] = {20002, 20003, 20010, 20016};

// Each visit method sends requests through ask and adds the outcome to the public counters.
// Nothing resets them, so the line printed for a day holds totals since the start of the week. A
// refused request doesn't fail the test here, it just isn't counted.
class ActiveMember : public Fighter {
  public:
    using Fighter::Fighter;

    // Takes the first guild in the list whose enterSetting is None. The reply must name that same
    // guild.
    void joinOpenGuild() {
        CG_Guild_Enter_Rqst request;
        for (const GuildSimpleData& home : ask<GC_Guild_List_Rspd>(CG_Guild_List_Rqst()).guildList) {
            if (home.enterSetting != EGuildEnter::None) continue;
            request.guildId = home.guildId;
            break;
        }
        EXPECT_EQ(ask<GC_Guild_Enter_Rspd>(request).guildId, request.guildId);
    }
    // Hands the id of the last event seen to the server and moves it on with each event received,
    // so the next call continues from there. Chat is counted by its text, which is how the test
    // notices repeated lines.
    void readEvents() {
        CG_Guild_EventList_Rqst request;
        request.eventId = m_lastRead;
        for (const GuildEvent& event : ask<GC_Guild_EventList_Rspd>(request).eventList) {
            // The last event in the list sets the next starting point, not the highest id, so this
            // counts on a list with rising ids.
            m_lastRead = event.eventId;
            if (event.eventType == EGuildEventType::Chat)
                ++chatLines[event.eventCont];
            else
                ++otherEvents;
        }
    }
    void donateAndRequestCards() {
        const GC_Guild_DonateList_Rspd list = ask<GC_Guild_DonateList_Rspd>(CG_Guild_DonateList_Rqst());
        const auto give = [&](int wish) {
            CG_Guild_Donate_Rqst gift;
            gift.requestId = wish;
            return ask<GC_Guild_Donate_Rspd>(gift).errorCode == 0;
        };
        // Gives to one wish until the server refuses, then turns to the next. The refusal is the
        // way out of the loop, so the server must limit the gifts.
        for (const GuildDonateData& wish : list.donateList)
            while (give(wish.requestId)) ++donated;
        CG_Guild_DonateRequest_Rqst wish;
        // The index moves on only after an accepted request, so a refused hero is asked for again
        // at the next visit. After four accepted requests, 4 % 4 = 0 starts again with 20002.
        wish.requestItemId = ownHeroes[requested % 4];
        requested += ask<GC_Guild_DonateRequest_Rspd>(wish).errorCode == 0;
        // Tries all four rewards at each visit without working out which are due. Refused claims
        // add nothing.
        for (int tier = 1; tier <= 4; ++tier) {
            CG_Guild_DonationActivityReward_Rqst claim;
            claim.donationId = tier;
            rewards += ask<GC_Guild_DonationActivityReward_Rspd>(claim).errorCode == 0;
        }
    }
    void collectMineGold() {
        // The amount is read before it is collected, and the reply to the collection isn't looked
        // at. So this counts the gold that was waiting, not the gold that was credited.
        mined += ask<GC_Base_Data_Rspd>(CG_Base_Data_Rqst()).baseGold.currentGold;
        ask<GC_Base_GoldReward_Rspd>(CG_Base_GoldReward_Rqst());
    }
    void buyEverything() {
        for (const E_GuildShopType type : {E_GuildShopType::Guild, E_GuildShopType::Mystery}) {
            // Asks again for the second shop type, so that its list is from after the purchases in
            // the first.
            const GC_Guild_ShopList_Rspd shops = ask<GC_Guild_ShopList_Rspd>(CG_Guild_ShopList_Rqst());
            for (const GuildShopItem& item :
                 type == E_GuildShopType::Guild ? shops.guildShopList : shops.mysteryShopList) {
                CG_Guild_ShopBuy_Rqst request;
                request.shopType = type;
                request.id = item.id;
                bought += ask<GC_Guild_ShopBuy_Rspd>(request).errorCode == 0;
            }
        }
    }
    // Fights at the first camp that accepts the team. Returns false if none does.
    bool fightAtCamp() {
        for (int spot = 1; spot <= 4; ++spot) {
            CG_Match_Register_Rqst request;
            request.matchType = EMatchType::GuildTeamBattle;
            request.params1 = spot;
            request.params2 = "20002_20003_20010_20016";
            const GC_Match_Register_Rspd reply = ask<GC_Match_Register_Rspd>(request);
            // A refusal at one camp isn't an error; the next one is tried.
            if (reply.errorCode != 0) continue;
            matchKey = reply.matchKey;
            // Clears what the previous fight left behind before the new one begins. An old end
            // could otherwise be counted as the result of this fight.
            end.reset();
            round = {};
            batchCount = 0;
            EXPECT_TRUE(fetchRival());
            playToEnd();
            // A fight without an end still counts as fought, but not as won.
            won += end && end->winnerUserId == id;
            ++fights;
            return true;
        }
        return false;
    }
    GC_Guild_TeamBattleData_Rspd battleMap() {
        return ask<GC_Guild_TeamBattleData_Rspd>(CG_Guild_TeamBattleData_Rqst());
    }
    std::map<std::string, int> countMailsByTitle() {
        std::map<std::string, int> titles;
        for (const OneMail& letter : ask<GC_Mail_List_Rspd>(CG_Mail_List_Rqst()).mailList)
            for (const OneMailDetail& text : letter.detailList)
                if (text.lang == 10002) ++titles[text.mailTitle];
        return titles;
    }

    std::map<std::string, int> chatLines;
    int otherEvents = 0, donated = 0, requested = 0, rewards = 0, mined = 0, bought = 0, fights = 0, won = 0;

  private:
    int m_lastRead = 0;
};

TEST(WeekInAResidentGuild, HasChatDonationsAndTeamBattles) {
    TestServer server(TestServer::optionsWithResidents(300));
    server.advanceTime(1);
    ActiveMember player(server, "one");
    player.runDebugCommand("cup 300");
    player.joinOpenGuild();
    player.readEvents();
    for (int day = 1; day <= 7; ++day) {
        // The steps add up to 14 hours, and the 10 hours at the end of the loop complete the day.
        for (const int hoursUntil : {1, 5, 5, 3}) {
            server.advanceTime(hoursUntil * server::hour);
            player.readEvents();
            player.donateAndRequestCards();
            player.collectMineGold();
        }
        for (const int hero : ownHeroes)  // stands for the rewards of other fights
            for (const char* gift : {"cards ", "hero "}) player.runDebugCommand(gift + std::to_string(hero));
        // The leader is always away, so the player takes over the guild.
        player.ask<GC_Guild_Impeach_Rspd>(CG_Guild_Impeach_Rqst());
        for (int fight = 0; fight < 2; ++fight) player.fightAtCamp();
        // Reads once more after the fights, so that today's numbers include what was written since
        // the last visit.
        player.readEvents();
        player.buyEverything();
        const GC_Guild_TeamBattleData_Rspd battleMap = player.battleMap();
        int repeated = 0;
        // A line that was read three times adds 2. With 40 different lines, one of them read three
        // times, 42 lines were read and 2 of them were repeats.
        for (const auto& [line, times] : player.chatLines) repeated += times - 1;
        std::printf(
            "day %d: read %zu lines of chat (%d repeated) and %d other events; donated %d cards, "
            "requested cards %d times; %d rewards, %d gold mined, %d items bought; won %d of %d fights; camps at %d, "
            "%d, %d and %d%%, %d%% by the player\n",
            day, player.chatLines.size() + static_cast<size_t>(repeated), repeated, player.otherEvents, player.donated,
            player.requested, player.rewards, player.mined, player.bought, player.won, player.fights,
            battleMap.level1.percent, battleMap.level2.percent, battleMap.level3.percent, battleMap.level4.percent,
            battleMap.personPercent);
        server.advanceTime(10 * server::hour);
    }
    const GuildData guild = player.ask<GC_Guild_Data_Rspd>(CG_Guild_Data_Rqst()).guildData;
    const auto own = std::ranges::find(guild.memberList, player.id, &GuildMember::userId);
    // The member is dereferenced below, so the test must stop here if the player isn't in the
    // list.
    ASSERT_NE(own, guild.memberList.end());
    std::printf("job %d\n", static_cast<int>(own->memberJob));
    const std::map<std::string, int> mails = player.countMailsByTitle();
    for (const auto& [title, times] : mails) std::printf("letter: %s (%d)\n", title.c_str(), times);
    // Over the whole week, the same text may turn up twice but not three times.
    for (const auto& [line, times] : player.chatLines) EXPECT_LE(times, 2) << line;
    EXPECT_GE(player.chatLines.size(), 30u);
    const auto isAboutCamps = [](const auto& line) { return line.first.find("camp") != std::string::npos; };
    EXPECT_TRUE(std::ranges::any_of(player.chatLines, isAboutCamps)) << "residents must chat about the team battle";
    // Four visits on seven days make 28, so this asks for less than one card per visit.
    EXPECT_GE(player.donated, 20);
    EXPECT_EQ(own->memberJob, EGuildJob::President) << "the only real player must have become the leader";
    EXPECT_TRUE(mails.contains("From the four camps"));
}

}  // namespace
