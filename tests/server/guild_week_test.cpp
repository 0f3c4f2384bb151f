// A single player's week in a guild of residents: what he reads, gives, gets and wins there.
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

constexpr int ownHeroes[] = {20002, 20003, 20010, 20016};

class Newcomer : public Fighter {
  public:
    using Fighter::Fighter;

    void moveIn() {
        CG_Guild_Enter_Rqst request;
        for (const GuildSimpleData& home : ask<GC_Guild_List_Rspd>(CG_Guild_List_Rqst()).guildList) {
            if (home.enterSetting != EGuildEnter::None) continue;
            request.guildId = home.guildId;
            break;
        }
        EXPECT_EQ(ask<GC_Guild_Enter_Rspd>(request).guildId, request.guildId);
    }
    void read() {
        CG_Guild_EventList_Rqst request;
        request.eventId = m_lastRead;
        for (const GuildEvent& event : ask<GC_Guild_EventList_Rspd>(request).eventList) {
            m_lastRead = event.eventId;
            if (event.eventType == EGuildEventType::Chat)
                ++lines[event.eventCont];
            else
                ++news;
        }
    }
    void shareCards() {
        const GC_Guild_DonateList_Rspd list = ask<GC_Guild_DonateList_Rspd>(CG_Guild_DonateList_Rqst());
        const auto give = [&](int wish) {
            CG_Guild_Donate_Rqst gift;
            gift.requestId = wish;
            return ask<GC_Guild_Donate_Rspd>(gift).errorCode == 0;
        };
        for (const GuildDonateData& wish : list.donateList)
            while (give(wish.requestId)) ++given;
        CG_Guild_DonateRequest_Rqst wish;
        wish.requestItemId = ownHeroes[asked % 4];
        asked += ask<GC_Guild_DonateRequest_Rspd>(wish).errorCode == 0;
        for (int tier = 1; tier <= 4; ++tier) {
            CG_Guild_DonationActivityReward_Rqst claim;
            claim.donationId = tier;
            gifts += ask<GC_Guild_DonationActivityReward_Rspd>(claim).errorCode == 0;
        }
    }
    void emptyMine() {
        mined += ask<GC_Base_Data_Rspd>(CG_Base_Data_Rqst()).baseGold.currentGold;
        ask<GC_Base_GoldReward_Rspd>(CG_Base_GoldReward_Rqst());
    }
    void shop() {
        for (const E_GuildShopType type : {E_GuildShopType::Guild, E_GuildShopType::Mystery}) {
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
    // At the first camp that takes him; false when there is none for him.
    bool fightAtCamp() {
        for (int spot = 1; spot <= 4; ++spot) {
            CG_Match_Register_Rqst request;
            request.matchType = EMatchType::GuildTeamBattle;
            request.params1 = spot;
            request.params2 = "20002_20003_20010_20016";
            const GC_Match_Register_Rspd reply = ask<GC_Match_Register_Rspd>(request);
            if (reply.errorCode != 0) continue;
            matchKey = reply.matchKey;
            end.reset();
            round = {};
            batches = 0;
            EXPECT_TRUE(findsRival());
            playToEnd();
            won += end && end->winnerUserId == id;
            ++fights;
            return true;
        }
        return false;
    }
    GC_Guild_TeamBattleData_Rspd map() { return ask<GC_Guild_TeamBattleData_Rspd>(CG_Guild_TeamBattleData_Rqst()); }
    std::map<std::string, int> letters() {
        std::map<std::string, int> titles;
        for (const OneMail& letter : ask<GC_Mail_List_Rspd>(CG_Mail_List_Rqst()).mailList)
            for (const OneMailDetail& text : letter.detailList)
                if (text.lang == 10002) ++titles[text.mailTitle];
        return titles;
    }

    std::map<std::string, int> lines;
    int news = 0, given = 0, asked = 0, gifts = 0, mined = 0, bought = 0, fights = 0, won = 0;

  private:
    int m_lastRead = 0;
};

TEST(AWeekAmongResidents, IsLivelyAndWorthIt) {
    server::Options options = TestServer::options();
    options.residents = 300;
    TestServer server(options);
    server.pass(1);
    Newcomer player(server, "one");
    player.debug("cup 300");
    player.moveIn();
    player.read();
    for (int day = 1; day <= 7; ++day) {
        for (const int hoursUntil : {1, 5, 5, 3}) {
            server.pass(hoursUntil * server::hour);
            player.read();
            player.shareCards();
            player.emptyMine();
        }
        for (const int hero : ownHeroes)  // from his other fights
            for (const char* gift : {"cards ", "hero "}) player.debug(gift + std::to_string(hero));
        // In the first house on the street nobody leads, until somebody says so.
        player.ask<GC_Guild_Impeach_Rspd>(CG_Guild_Impeach_Rqst());
        for (int fight = 0; fight < 2; ++fight) player.fightAtCamp();
        player.read();
        player.shop();
        const GC_Guild_TeamBattleData_Rspd map = player.map();
        int repeated = 0;
        for (const auto& [line, times] : player.lines) repeated += times - 1;
        std::printf(
            "day %d: read %zu lines, %d of them again, and %d news; gave %d cards, asked %d times; %d gifts, %d gold "
            "mined, %d bought; won %d of %d fights: camps %d %d %d %d, %d%% his\n",
            day, player.lines.size() + static_cast<size_t>(repeated), repeated, player.news, player.given, player.asked,
            player.gifts, player.mined, player.bought, player.won, player.fights, map.level1.percent,
            map.level2.percent, map.level3.percent, map.level4.percent, map.personPercent);
        server.pass(10 * server::hour);
    }
    const GuildData guild = player.ask<GC_Guild_Data_Rspd>(CG_Guild_Data_Rqst()).guildData;
    const auto own = std::ranges::find(guild.memberList, player.id, &GuildMember::userId);
    ASSERT_NE(own, guild.memberList.end());
    std::printf("job %d\n", static_cast<int>(own->memberJob));
    const std::map<std::string, int> letters = player.letters();
    for (const auto& [title, times] : letters) std::printf("letter: %s (%d)\n", title.c_str(), times);
    for (const auto& [line, times] : player.lines) EXPECT_LE(times, 2) << line;
    EXPECT_GE(player.lines.size(), 30u);
    const auto isAboutCamps = [](const auto& line) { return line.first.find("camp") != std::string::npos; };
    EXPECT_TRUE(std::ranges::any_of(player.lines, isAboutCamps)) << "they tell of the battle";
    EXPECT_GE(player.given, 20);
    EXPECT_EQ(own->memberJob, EGuildJob::President) << "nobody else there is a person";
    EXPECT_TRUE(letters.contains("From the four camps"));
}

}  // namespace
