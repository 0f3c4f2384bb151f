// Tests impatient players: each does two things while the first reply is late. Both must take effect, or a tip must
// tell the player which one doesn't.
#include <algorithm>
#include <set>
#include <span>

#include "client/account/account_prox.h"
#include "client/account/game_ad_manager.h"
#include "client/activities/activity_proxy.h"
#include "client/config/rank_config.h"
#include "client/config/text_id.h"
#include "client/expedition/expedition_proxy.h"
#include "client/fight/pvp_data_proxy.h"
#include "client/guild/guild_proxy.h"
#include "client/heroes/hero_proxy.h"
#include "client/heroes/talent_proxy.h"
#include "client/lobby/battle_main_proxy.h"
#include "client/lobby/battle_main_sys.h"
#include "client/net/net_manager.h"
#include "client/player/game_data_porx.h"
#include "client/rewards/item_proxy.h"
#include "client/rewards/open_box_proxy.h"
#include "client/shop/shop_proxy.h"
#include "client/shop/shop_sys.h"
#include "client/social/friend_proxy.h"
#include "client/social/mail_proxy.h"
#include "client/tasks/achieve_data_porx.h"
#include "client/tasks/activity_task_proxy.h"
#include "client/tasks/task_data_prox.h"
#include "client/ui/float_tips_controller.h"
#include "client/ui/msg_box_controller.h"
#include "client/ui/ui_window_manager.h"
#include "common/messages/fight.h"
#include "common/messages/server.h"
#include "engine/toolkit/ui.h"
#include "server/guild/membership.h"
#include "tests/play/play_test.h"
#include "tests/server/test_client.h"
#include "tests/server/test_guild.h"

namespace {

// Two actions of the player that send requests of the same class.
struct HastyActions {
    // The number of the request class. The server's reply has this number plus one, which is how
    // noteReply finds the replies to this row.
    int command = 0;
    // They run in this order before the actions. One game plays all tables, so what a gift brings
    // stays for later rows too.
    std::vector<std::string> gifts = {};  // debug commands of the server, which give the player what the actions need
    // It runs twice in a row's life: in beHasty, and again in beRefused after both actions are
    // done. It must look up its ids when it runs, not when the table is built.
    std::function<void()> first;
    std::function<void()> second = {};     // empty: the first one again
    // Replies without an error code are counted, so this doesn't tell whether the client held an
    // action back or the server refused it. With 1, the same action twice may end either way, but
    // both ways need a tip.
    int accepted = 2;                      // how many of them the server accepts; tips explain the others
    const char* window = nullptr;          // a window that opens between them, and that the first reply must not close
    // Asked once, after all replies are in. A row without it is judged by its replies, tips and
    // window alone.
    std::function<bool()> hasWorked = {};  // whether the client shows the right result
    // For preparations that no debug command can make. It runs after the gifts and before the
    // windows are closed.
    std::function<void(TestGame&)> prepare = {};
};

// The first two are levelled up, and the other two join the team. They are separate pairs so that
// the team row can be given heroes of its own.
constexpr int greenHero = 20002, redHero = 20003, otherGreenHero = 20006, otherRedHero = 20007;

// ---- The lobby

BattleMainSys& lobby() {
    return BattleMainSys::inst();
}
BattleMainProxy& lobbyData() {
    return BattleMainProxy::inst();
}
// A slot whose chest id is 0 is empty, so an opened chest is recognised by its absence.
bool areChestsOpened(std::initializer_list<int> slots) {
    return std::ranges::all_of(slots,
                               [](int slot) { return lobbyData().GetBattleChestByPosition(slot)->chestId == 0; });
}
// If fewer avatars are on sale, at() throws, and the test reports that the player lacks something
// instead of reading past the list.
int avatarOnSale(size_t position) {
    return ShopProxy::inst().shopDatas.avatarData->items.at(position).headId;
}
bool hasAvatar(size_t position) {
    return ItemProxy::inst().CheckHavingItem(avatarOnSale(position));
}

// The order of the rows matters, because they share one player. The avatars bought in one row are
// worn in the next. The chest rows also build on one another: slot 1 starts to unlock, slots 2 and
// 3 join the queue, then 1 and 2 are opened, and new chests come for the key row. When you insert
// a row, check what the ones after it expect to find.
const std::vector<HastyActions> lobbyActions = {
    // While the first new name waits, the window still says that a name is free.
    {.command = CG_User_ChangeName_Rqst::wCmd,
     .first = [] { lobby().UserChangeName("Ada"); },
     .second = [] { lobby().UserChangeName("Ben"); },
     .accepted = 1,
     .window = "SettingView",
     .hasWorked = [] { return gameDataPorx::inst()._data.nickName == "Ada"; }},
    {.command = CG_User_UnlockHead_Rqst::wCmd,
     .first = [] { lobby().BuyHead(avatarOnSale(0)); },
     .second = [] { lobby().BuyHead(avatarOnSale(1)); },
     .hasWorked = [] { return hasAvatar(0) && hasAvatar(1); }},
    {.command = CG_User_SetHead_Rqst::wCmd,
     .first = [] { lobby().ChangeHead(avatarOnSale(0), 0); },
     .second = [] { lobby().ChangeHead(avatarOnSale(1), 0); },
     .window = "HeadView",
     .hasWorked = [] { return gameDataPorx::inst()._data.avatarIcon == avatarOnSale(1); }},
    {.command = CG_ActiveCode_Reward_Rqst::wCmd,
     .first = [] { lobby().CodeRewardRqst("HALFBOARD"); },
     .second = [] { lobby().CodeRewardRqst("GOOSEGREEN"); },
     .window = "SettingView"},
    {.command = CG_Chest_Unlock_Rqst::wCmd,  // only one chest unlocks at a time
     .gifts = {"chest 10201", "chest 10201", "chest 10201"},
     .first = [] { lobby().UnlockBattleChest(1); },
     .second = [] { lobby().UnlockBattleChest(2); },
     .accepted = 1,
     .hasWorked = [] { return lobbyData().battleMainData.battleChestInfo->currentUnlockPosition == 1; }},
    {.command = CG_Chest_Queue_Rqst::wCmd,
     .gifts = {"favours 30010"},
     .first = [] { lobbyData().BattleChestQueueRqst(2); },
     .second = [] { lobbyData().BattleChestQueueRqst(3); },
     .hasWorked = [] { return lobbyData().battleMainData.battleChestInfo->currentQueuingPosition == 3; }},
    {.command = CG_Chest_Open_Rqst::wCmd,
     .first = [] { lobbyData().OpenBattleChest(1, true); },
     .second = [] { lobbyData().OpenBattleChest(2, true); },
     .hasWorked =
         [] {
             return areChestsOpened({1, 2});
         }},
    {.command = CG_Chest_KeyOpen_Rqst::wCmd,
     .gifts = {"chest 10201", "chest 10201"},
     .first = [] { lobbyData().ChestKeyOpenRqst(1); },
     .second = [] { lobbyData().ChestKeyOpenRqst(2); },
     .hasWorked =
         [] {
             // The row before has emptied the same two slots, so this check has a meaning only
             // with the new chests from the gifts.
             return areChestsOpened({1, 2});
         }},
    {.command = CG_RuneBox_Active_Rqst::wCmd,
     .gifts = {"runes 500"},
     .first = [] { lobbyData().RuneBoxActiveRqst(); },
     .accepted = 1},
    {.command = CG_RuneBox_LevelUp_Rqst::wCmd,
     .gifts = {"runes 500"},
     .first = [] { lobbyData().RuneBoxLevelUpRqst(); },
     .accepted = 1},
    {.command = CG_RuneBox_Open_Rqst::wCmd, .first = [] { lobbyData().RuneBoxOpenRqst(); }, .accepted = 1},
    {.command = CG_Season_Reward_Rqst::wCmd,
     .gifts = {"season 12"},
     .first = [] { lobbyData().SeasonRewardRqst(1, 1, 0); },
     .second = [] { lobbyData().SeasonRewardRqst(2, 1, 0); }},
    {.command = CG_Season_Unlock_Rqst::wCmd,
     .first = [] { lobbyData().SeasonUnlockRqst(lobbyData().battleMainData.mazeData.lockTire); },
     .accepted = 1},
    {.command = CG_Fight_Protect_Rqst::wCmd,  // there is no lost fight
     .first = [] { PvpDataProxy::inst().CupProtect(ECupRankProtectType::GemCupProtect); },
     .accepted = 0},
    {.command = CG_WeekRank_Reward_Rqst::wCmd, .first = [] { lobbyData().WeekRankRewardRqst(); }, .accepted = 0},
    {.command = CG_Ad_Start_Rqst::wCmd,
     .first = [] { GameAdManager::inst().playAdReward(EAdType::FreeChest, 0); },
     .second = [] { GameAdManager::inst().playAdReward(EAdType::ChestSpeedUp, 0); },
     .accepted = 1},
};

// ---- Heroes

heroProxy& heroes() {
    return heroProxy::inst();
}
TalentProxy& talents() {
    return TalentProxy::inst();
}
// A level above the wanted one passes as well, so later rows can raise the same heroes further.
bool haveReached(int level, std::initializer_list<int> heroIds) {
    return std::ranges::all_of(heroIds, [=](int id) { return ItemProxy::inst().GetItemData(id)->level >= level; });
}

// The second row has no gifts and goes on from the levels of the first one. The talents are reset
// last, after the row that reads their levels; the other way round, the reset would have no new
// levels to take back.
const std::vector<HastyActions> heroActions = {
    {.command = CG_Hero_LevelUp_Rqst::wCmd,
     .gifts = {"cards 20002", "cards 20003"},
     .first = [] { heroes().LevelUPEvent(greenHero, 0); },
     .second = [] { heroes().LevelUPEvent(redHero, 0); },
     .window = "HeroInfoView",
     .hasWorked =
         [] {
             // Both heroes must have risen. If the client dropped the second request or mixed up
             // the replies, one of them would still be below level 2.
             return haveReached(2, {greenHero, redHero});
         }},
    {.command = CG_Hero_LevelUpList_Rqst::wCmd,
     .first = [] { heroes().LevelUpHeroListEvent({greenHero}, 0); },
     .second = [] { heroes().LevelUpHeroListEvent({redHero}, 0); },
     .window = "HeroInfoView",
     .hasWorked =
         [] {
             // The row before has brought both heroes to level 2, so one more level for each makes
             // 3. If that row fails, this one probably does too.
             return haveReached(3, {greenHero, redHero});
         }},
    {.command = CG_Hero_AddTeam_Rqst::wCmd,
     .gifts = {"hero 20006", "hero 20007"},
     .first = [] { heroes().AddTeamEvent(otherGreenHero); },
     .second = [] { heroes().AddTeamEvent(otherRedHero); },
     .window = "HeroInfoView",
     .hasWorked = [] { return heroes().CheckInTeam(otherGreenHero) && heroes().CheckInTeam(otherRedHero); }},
    {.command = CG_Talent_LevelUp_Rqst::wCmd,
     .first = [] { talents().TalentLevelUp(60031); },
     .second = [] { talents().TalentLevelUp(60032); },
     .hasWorked = [] { return talents().LevelOf(60031) == 1 && talents().LevelOf(60032) == 1; }},
    {.command = CG_Talent_Reset_Rqst::wCmd, .first = [] { talents().TalentReset(); }, .accepted = 1},
};

// ---- The shop

ShopSys& shop() {
    return ShopSys::inst();
}
// The result refers to the proxy's own list. Use it at once and don't keep it while replies come
// in, since these may change the list.
const ShopCardItem& cardsOnSale(size_t position) {
    return ShopProxy::inst().shopDatas.cardShopData->cardList.at(position);
}
// The price and currency are read at the moment of the click, as the player sees them, and sent
// along with the position.
void buyCards(int position) {
    const ShopCardItem& cards = cardsOnSale(static_cast<size_t>(position));
    shop().BuyCommodity(0, E_ShopBuyType::CARD, position, cards.currencyType, cards.currencyValue);
}
// The click needs an open box, so it is skipped when none is on the screen. Closing the box by its
// own flag afterwards keeps it from covering the next action.
void acceptExchange() {
    if (uiWindowManager::inst().IsAlreadyShowed("MsgBoxView")) MsgBoxController::inst().box.okBtnClick();
    MsgBoxController::inst().CloseMsgBox(MsgBoxController::inst().box.flag);
}
// The box is asked for a price, not for a gap, so the gap is added to what the player has now.
// With 500 gold and 100 missing, the price is 600. A gap of 0 skips that currency.
void exchangeGems(int missingGold, int missingRunes) {
    const gameData& player = gameDataPorx::inst()._data;
    MsgBoxController& box = MsgBoxController::inst();
    if (missingGold > 0) box.ShowGemBuyCoinTips(EGemBuyCoin::HeroLevelUp, player.coin + missingGold, {});
    if (missingRunes > 0) box.ShowGemBuyRuneTips(player.runeData.spriteRed + missingRunes, 0, 0, 0, {}, {});
    acceptExchange();
}

// The purchases come before the refresh, so that the purchase counts are read from the list the
// cards were bought from. Each exchange row asks for different amounts in its two actions, which
// makes the second one a new wish and not a mere repetition.
const std::vector<HastyActions> shopActions = {
    {.command = CG_Shop_Buy_Rqst::wCmd,
     .first = [] { buyCards(0); },
     .second = [] { buyCards(1); },
     .hasWorked = [] { return cardsOnSale(0).buyCount == 1 && cardsOnSale(1).buyCount == 1; }},
    {.command = CG_Shop_CardRefresh_Rqst::wCmd, .first = [] { ShopProxy::inst().RefreshCardShop(); }, .accepted = 1},
    {.command = CG_Shop_FreeChest_Rqst::wCmd,
     .first = [] { shop().OpenFreeChest(1); },
     .second = [] { shop().OpenFreeChest(2); }},
    {.command = CG_Item_GemBuyCoin_Rqst::wCmd,  // after the first exchange, the player may need less gold
     .first = [] { exchangeGems(100, 0); },
     .second = [] { exchangeGems(300, 0); },
     .accepted = 1},
    {.command = CG_Item_GemBuyRune_Rqst::wCmd,
     .first = [] { exchangeGems(0, 3); },
     .second = [] { exchangeGems(0, 5); },
     .accepted = 1},
    {.command = CG_Pay_Order_Rqst::wCmd,
     .first = [] { shop().RechargeBuy(20001, E_OrderFrom::NONE); },
     .second = [] { shop().RechargeBuy(20002, E_OrderFrom::NONE); },
     .accepted = 1},
};

// ---- Offers, gifts, wheels and challenges

ActivityProxy& activities() {
    return ActivityProxy::inst();
}
// The package is looked up by position when the action runs. A list that is too short throws, and
// the test reports it.
void buyWeekPackage(size_t position) {
    activities().LimitWeekPackageButRqst(activities().data.LimitedWeekPackageData->packageList.at(position).packageId);
}
// The three lottery rows share this type, and they run in the order buy, draw, refresh.
constexpr auto copper = ELotteryType::CommonLevel;
// The start row and the reward row must use the same type, because the rewards belong to the
// challenge that the start row begins.
constexpr auto draft = EMatchType::ChooseHero;

// Rows that pick by position rely on the late reply: both positions are looked up in the same
// list, because nothing has been answered when the second action runs. Thus positions 0 and 1 are
// two different rewards. The package row has no second action but expects two accepted replies, so
// buying the same package twice must work. Rows with 0 accepted are actions that the player isn't
// entitled to; there the tips are what counts.
const std::vector<HastyActions> activityActions = {
    {.command = CG_Activity_FreeChest_Rqst::wCmd,
     .gifts = {"time 86400"},
     .first = [] { activities().OpenFreeChest(); },
     .accepted = 1},
    {.command = CG_Activity_DailyGiftReward_Rqst::wCmd,
     .first = [] { activities().GetWeekDailyGiftReward(); },
     .accepted = 1},
    {.command = CG_Activity_DayReward_Rqst::wCmd, .first = [] { activities().GetDailyReward(); }, .accepted = 0},
    {.command = CG_Activity_GloryRoadReward_Rqst::wCmd,
     .first = [] { activities().ClaimRoadReward(activities().WaitingOnTheRoad().at(0).cfg->ID); },
     .second = [] { activities().ClaimRoadReward(activities().WaitingOnTheRoad().at(1).cfg->ID); }},
    {.command = CG_Activity_LimitedTimePackageReset_Rqst::wCmd,
     .first = [] { activities().LimitedTimePackageResetRqst(); },
     .accepted = 0},
    {.command = CG_Activity_GemPackageBuy_Rqst::wCmd, .first = [] { buyWeekPackage(0); }, .window = "BoxInfoView"},
    {.command = CG_Activity_LotteryBuyItem_Rqst::wCmd,
     .first = [] { activities().GetLotteryBuyItem(copper, 2); },
     .second = [] { activities().GetLotteryBuyItem(copper, 3); },
     .window = "LuckyBuyItemView"},
    {.command = CG_Activity_LotteryDraw_Rqst::wCmd,
     .first = [] { activities().GetLotteryDraw(copper, 1); },
     .accepted = 1},
    {.command = CG_Activity_LotteryRefresh_Rqst::wCmd,
     .first = [] { activities().GetLotteryRefresh(copper); },
     .accepted = 1},
    {.command = CG_Activity_ChallengeStart_Rqst::wCmd,  // only one challenge runs at a time
     .gifts = {"run 0"},
     .first = [] { activities().StartChallenge(EChallengeType::Common); },
     .second = [] { activities().StartChallenge(EChallengeType::Final); },
     .accepted = 1},
    {.command = CG_Activity_ChallengeReward_Rqst::wCmd,
     .gifts = {"losses 3"},
     .first = [] { activities().ClaimRewardChallenge(EChallengeType::Common); },
     .accepted = 1},
    {.command = CG_Activity_GlobalChallengeStart_Rqst::wCmd,
     .gifts = {"mode 5"},
     .first = [] { activities().GlobalChallengeStartChallenge(draft); },
     .accepted = 1},
    {.command = CG_Activity_GlobalChallengeReward_Rqst::wCmd,
     .gifts = {"wins 3"},
     .first = [] { activities().GlobalChallengeRewardChallenge(draft, 1); },
     .second = [] { activities().GlobalChallengeRewardChallenge(draft, 2); }},
};

// ---- Tasks, expeditions and letters

TaskDataProx& tasks() {
    return TaskDataProx::inst();
}
// The id is copied out of the list, so a reply that changes the list later doesn't change a
// request already made.
int taskId(size_t position) {
    return tasks().GetTaskData().taskList.at(position).taskId;
}
// The position counts within today's list, and the request names the task's id. The six gifts of
// the row make sure that the tasks at positions 0 and 1 are done, whichever they are.
void claimDailyGift(size_t position) {
    ActivityTaskProxy& today = ActivityTaskProxy::inst();
    today.DailyTaskRewardRqst(today.data.rewardList.at(position).taskId);
}
// As with the daily tasks, the position is turned into an id before anything is sent.
void claimAchievement(size_t position) {
    AchieveDataPorx& achievements = AchieveDataPorx::inst();
    achievements.RewardEvent(achievements.GetAchieveData().at(position).achievementId);
}
ExpeditionProxy& expeditions() {
    return ExpeditionProxy::inst();
}
// Makes 21 commands: one for the expeditions and 20 for the heroes 20004 to 20023. Two teams at
// once need many heroes, since a hero who is away can't go again. The heroes 20002 and 20003 are
// left out; the hero rows have used them already.
std::vector<std::string> debugCommandsForAllHeroes() {
    std::vector<std::string> gifts = {"expeditions 1"};
    for (int hero = 20004; hero <= 20023; ++hero) gifts.push_back("hero " + std::to_string(hero));
    return gifts;
}
// Sends a team to the first or second expedition that is possible, as their windows do.
void sendTeam(size_t position) {
    // Start without chosen heroes, so that a team left from an earlier choice doesn't mix with the
    // one set below.
    expeditions().ClearAllDispatchTeam();
    const auto teams = expeditions().GetTasksHeroTeams();
    // Going past the end with std::next would be undefined behaviour, so a missing team throws
    // here. The test catches this and reports it for the row.
    if (position >= teams.size()) throw std::out_of_range("no team");
    const auto team = std::next(teams.begin(), static_cast<int>(position));
    // The key names the expedition and the value its heroes. This choice must be made before the
    // dispatch below, which takes no arguments and sends what is selected.
    expeditions().SetExpeditionSelectTeam(team->first, team->second);
    expeditions().QuickDispatchTask();
}
MailProxy& mails() {
    return MailProxy::inst();
}
// Fails by exception when there are too few letters, like the other lookups by position.
int mailId(size_t position) {
    return mails().mailDatas.MailDict.at(position).id;
}

// The expedition rows form a chain: the teams leave in one row, come home through a gift in the
// next, and one of them is collected. In the same way, the letters are claimed first and deleted
// in the row after. Swapping such rows would take away what the later one needs.
const std::vector<HastyActions> taskActions = {
    {.command = CG_Task_Reset_Rqst::wCmd, .first = [] { tasks().RefreshAllTask(); }, .accepted = 1},
    {.command = CG_Task_Refresh_Rqst::wCmd,  // only the first change is free
     .first = [] { tasks().RefreshEvent(taskId(0), 0); },
     .second = [] { tasks().RefreshEvent(taskId(1), 0); },
     .accepted = 1},
    {.command = CG_Task_Reward_Rqst::wCmd,
     .gifts = {"task 1", "task 2"},
     .first = [] { tasks().RewardEvent(taskId(0)); },
     .second = [] { tasks().RewardEvent(taskId(1)); }},
    {.command = CG_DailyTask_Reward_Rqst::wCmd,
     .gifts = {"today 1", "today 2", "today 3", "today 4", "today 5", "today 6"},
     .first = [] { claimDailyGift(0); },
     .second = [] { claimDailyGift(1); }},
    {.command = CG_Achievement_Reward_Rqst::wCmd,
     .gifts = {"deed 1", "deed 5"},
     .first = [] { claimAchievement(0); },
     .second = [] { claimAchievement(1); }},
    {.command = CG_Expedition_Refresh_Rqst::wCmd,
     .first = [] { expeditions().ExpeditionRefreshRqst(); },
     .accepted = 1},
    {.command = CG_Expedition_Dispatch_Rqst::wCmd,
     .gifts = debugCommandsForAllHeroes(),
     .first = [] { sendTeam(0); },
     .second = [] { sendTeam(1); },
     .hasWorked = [] { return expeditions().data.dispatchCount == 2; }},
    // A collected expedition leaves the list, so that the others get new numbers.
    {.command = CG_Expedition_Reward_Rqst::wCmd,
     .gifts = {"home 1"},
     .first = [] { expeditions().ExpeditionRewardRqst(0); },
     .second = [] { expeditions().ExpeditionRewardRqst(1); },
     .accepted = 1},
    {.command = CG_Mail_Claimed_Rqst::wCmd,
     .gifts = {"mail 3", "mail 3"},
     .first = [] { mails().ClaimMailAttachment(mailId(0)); },
     .second = [] { mails().ClaimMailAttachment(mailId(1)); }},
    {.command = CG_Mail_Delete_Rqst::wCmd,
     .first = [] { mails().DeleteMail(mailId(0)); },
     .second = [] { mails().DeleteMail(mailId(1)); }},
    {.command = CG_User_Feedback_Rqst::wCmd,
     .first = [] { mails().SendFeedback("The goose is too loud."); },
     .second = [] { mails().SendFeedback("I like the goose."); },
     .accepted = 1},
};

// ---- Friends. The first two other players who log in are the player's friends.

FriendProxy& friends() {
    return FriendProxy::inst();
}
// Returns a copy, so the id outlives any new list of friends.
std::string friendId(size_t position) {
    return friends().GetOnlineFriends().at(position).uid;
}
// Both clients are temporary objects: each is built, which logs the player in, and destroyed at
// once. The request then loads the new friends. Its reply isn't here yet on return, but the
// fixture's prepare waits for all replies before the first action looks for a friend.
void bringFriends(TestGame& game) {
    for (const char* name : {"friend", "other friend"}) TestClient(game.server(), name);
    friends().FriendDataRqst();
}

// Only the first row needs the friends. The second one names an invitation by a fixed number, so
// it works without them.
const std::vector<HastyActions> friendActions = {
    {.command = CG_Friend_FightRequest_Rqst::wCmd,
     .first = [] { friends().FriendFightRequestRqst(friendId(0), EMatchType::Fight); },
     .second = [] { friends().FriendFightRequestRqst(friendId(1), EMatchType::Fight); },
     .accepted = 1,
     .prepare = &bringFriends},
    {.command = CG_Friend_FightAccept_Rqst::wCmd,  // the invitation is over already
     .first = [] { friends().FriendFightAcceptRqst("7"); },
     .accepted = 0},
};

// ---- Guilds

GuildProxy& guild() {
    return GuildProxy::inst();
}
// Positions count the other members only, so the player can't be picked. The filter works on a
// copy, because erasing from the proxy's list would change what the client shows. While the first
// kick waits, that member is still listed, so positions 0 and 1 are two people.
std::string memberId(size_t position) {
    std::vector<GuildMember> others = guild().mData.memberList;
    std::erase_if(others, [](const GuildMember& one) { return one.userId == AccountProx::inst().getUId(); });
    return others.at(position).userId;
}
// Two calls differ in nothing but the name, so the name of the resulting guild tells which of them
// was accepted.
void createGuild(const char* name) {
    guild().CreateRqst(name, "", EGuildEnter::None, 0, "1001");
}
// Gives one card to the wish at this position. The player must own that card and somebody must
// wish for it, which is why the row has two kinds of gifts for both heroes.
void giveCard(size_t position) {
    const GuildDonateData& wish = guild().DonateList.donateList.at(position);
    guild().DonateRqst(wish.requestId, wish.requesterUserId, wish.requestItemId, 1, {});
}
// Both ids come from the same entry of the list, so the request can't pair one application with
// another applicant.
void rejectApplicant(size_t position) {
    const GuildApply& one = guild().ApplyList.at(position);
    guild().AuditListRqst(one.applyId, one.userId, 0);
}
// The position is only used to find the id. The row's check reads the purchase counts at the same
// positions.
void buyInGuildShop(size_t position) {
    guild().GuildShopBuyRqst(E_GuildShopType::Guild, guild().guildShopList.at(position).id);
}

// Debug command "knock 2": two residents ask to join the player's guild.
void runKnockCommand(server::Context& context, const std::string& name, int count, bool& isHandled) {
    if (name != "knock") return;
    // Set once the name matches. Other commands leave the flag as it was, so that another handler
    // can take them.
    isHandled = true;
    const std::string own = server::guildIdOf(context, context.player->id);
    // The game starts with 40 residents, and up to that many are looked at, so that enough remain
    // after the members are passed over.
    for (const std::string& one : server::residentsNearCups(context, 0, 40)) {
        const std::string current = server::guildIdOf(context, one);
        // The order of the two tests matters: a member is skipped before the count goes down, so
        // members don't use it up. With a count of 2, the first two outsiders meet 2 and 1 and are
        // taken; the third meets 0 and is skipped, as are all after it.
        if (current == own || count-- <= 0) continue;
        // A resident of another guild leaves it first, so that the request comes from somebody
        // free to join.
        if (!current.empty()) server::leaveGuild(context, one);
        server::addJoinRequest(context, own, one);
    }
}
// Nothing uses this object by name. Constructing it at program start is what makes the command
// known to the server, in time for the gifts below.
const server::DebugCommand knockCommand{&runKnockCommand};

// The rows lead the player through a guild's life: found one, disband it, join another, leave it,
// and then run a large one. From the settings row on, the rows need the guild that "band 13"
// provides. The kick row expects 12 members, which fits 13 others and the player, 14 in all, less
// the two kicked. A row that ends the membership must therefore not move below these.
const std::vector<HastyActions> guildActions = {
    {.command = CG_Guild_Create_Rqst::wCmd,
     .first = [] { createGuild("Wild Geese"); },
     .second = [] { createGuild("Wild Ducks"); },
     .accepted = 1,
     .hasWorked = [] { return guild().mData.guildName == "Wild Geese"; }},
    {.command = CG_Guild_Disband_Rqst::wCmd, .first = [] { guild().DisbandRqst(); }, .accepted = 1},
    {.command = CG_Guild_Enter_Rqst::wCmd,
     .first = [] { guild().EnterRqst(guild().mSearchData.at(0).guildId, false); },
     .second = [] { guild().EnterRqst(guild().mSearchData.at(1).guildId, false); },
     .accepted = 1},
    {.command = CG_Guild_Leave_Rqst::wCmd, .first = [] { guild().LevelRqst(); }, .accepted = 1},
    {.command = CG_Guild_Setting_Rqst::wCmd,
     .gifts = {"band 13"},
     .first = [] { guild().SettingRqst("1001", "Quiet", EGuildEnter::Audit, 0); },
     .second = [] { guild().SettingRqst("1002", "Loud", EGuildEnter::Audit, 0); },
     .window = "GuildSettingView",
     .hasWorked = [] { return guild().mData.guildBadge == "1002"; }},
    {.command = CG_Guild_Kick_Rqst::wCmd,
     .first = [] { guild().KickRqst(memberId(0)); },
     .second = [] { guild().KickRqst(memberId(1)); },
     .window = "GuildMemberInfoView",
     .hasWorked = [] { return guild().mData.memberList.size() == 12; }},
    {.command = CG_Guild_ChangeJob_Rqst::wCmd,
     .first = [] { guild().ChangeJobRqst(memberId(0), EGuildJob::Senior); },
     .second = [] { guild().ChangeJobRqst(memberId(1), EGuildJob::Senior); },
     .window = "GuildMemberInfoView"},
    {.command = CG_Guild_Impeach_Rqst::wCmd, .first = [] { guild().ImpeachRqst(); }, .accepted = 0},
    {.command = CG_Guild_SetRecruit_Rqst::wCmd,
     .gifts = {"time 86400"},
     .first = [] { guild().SetRecruitRqst("Come in"); },
     .second = [] { guild().SetRecruitRqst("Come all"); },
     .accepted = 1},
    {.command = CG_Guild_Audit_Rqst::wCmd,
     .gifts = {"knock 2"},
     .first = [] { rejectApplicant(0); },
     .second = [] { rejectApplicant(1); }},
    {.command = CG_Guild_Chat_Rqst::wCmd,
     .first = [] { guild().ChatRqst("Hello!"); },
     .second = [] { guild().ChatRqst("Anybody here?"); },
     .accepted = 1},
    {.command = CG_Guild_DonateRequest_Rqst::wCmd,
     .first = [] { guild().DonateRequestRqst(greenHero, 5); },
     .second = [] { guild().DonateRequestRqst(redHero, 5); },
     .accepted = 1,
     .window = "GuildDonateRqstView"},
    {.command = CG_Guild_Donate_Rqst::wCmd,
     .gifts = {"cards 20002", "cards 20003", "wish 20002", "wish 20003"},
     .first = [] { giveCard(0); },
     .second = [] { giveCard(1); }},
    {.command = CG_Guild_DonationActivityReward_Rqst::wCmd,
     .gifts = {"score 25"},
     .first = [] { guild().GetDonateRewardEvent(1); },
     .second = [] { guild().GetDonateRewardEvent(2); }},
    {.command = CG_Guild_ShopBuy_Rqst::wCmd,
     .gifts = {"purse 500"},
     .first = [] { buyInGuildShop(0); },
     .second = [] { buyInGuildShop(1); },
     .window = "BoxInfoView",
     .hasWorked =
         [] { return guild().guildShopList.at(0).buyCount == 1 && guild().guildShopList.at(1).buyCount == 1; }},
    {.command = CG_Base_GoldReward_Rqst::wCmd,
     .gifts = {"mine 1"},
     .first = [] { guild().GetGoldEvent(); },
     .accepted = 1},
    {.command = CG_Base_GoldLvUp_Rqst::wCmd, .first = [] { guild().LevelUpGoldEvent(0); }, .accepted = 1},
    {.command = CG_Guild_TeamBattleRewardClaimed_Rqst::wCmd,
     .gifts = {"camps 100"},
     .first = [] { guild().GetGuild_TeamBattleRewardClaimedRqst(1); },
     .second = [] { guild().GetGuild_TeamBattleRewardClaimedRqst(2); }},
};

// The tables are played in this order by one player, so money and items spent in one are missing
// in the next. A new table takes part in both tests once its address is here.
const std::vector<HastyActions>* const allActions[] = {&lobbyActions, &heroActions,   &shopActions, &activityActions,
                                                       &taskActions,  &friendActions, &guildActions};

// ---- Requests that aren't in these tables

constexpr int debugCommands[] = {CG_GM_Cmd_Rqst::wCmd, CG_Fight_GmCmd_Rqst::wCmd};
// Sent only during fights. board_input_test.cpp tests late replies to lines and surrenders.
constexpr int fightCommands[] = {CG_Fight_RoundMove_Rqst::wCmd, CG_Fight_Chat_Rqst::wCmd,
                                 CG_Fight_ChooseHero_Rqst::wCmd, CG_Fight_GiveUp_Rqst::wCmd};
// A new choice replaces one that is still waiting.
constexpr int replacedCommands[] = {CG_User_Binding_Rqst::wCmd, CG_Activity_SelectHero_Rqst::wCmd};
// These requests end an invitation, whatever the server replies.
constexpr int finalCommands[] = {CG_Friend_FightCancel_Rqst::wCmd, CG_Friend_FightReject_Rqst::wCmd};
// No window sends these.
constexpr int unusedCommands[] = {CG_Invite_Rqst::wCmd,
                                  CG_Base_ShopRefresh_Rqst::wCmd,
                                  CG_Base_ShopBuy_Rqst::wCmd,
                                  CG_Base_ShopReward_Rqst::wCmd,
                                  CG_Activity_MirrorStart_Rqst::wCmd,
                                  CG_Activity_MirrorReward_Rqst::wCmd,
                                  CG_Activity_MysteryHeroStart_Rqst::wCmd,
                                  CG_Activity_MysteryHeroReward_Rqst::wCmd,
                                  CG_Activity_ChooseHeroStart_Rqst::wCmd,
                                  CG_Activity_ChooseHeroReward_Rqst::wCmd,
                                  CG_Activity_WinLoseReversalStart_Rqst::wCmd,
                                  CG_Activity_WinLoseReversalReward_Rqst::wCmd};

// Works for numbers of existing message classes, as the result of find is used directly. It makes
// failures readable by giving the class name instead of a number.
std::string nameOf(int command) {
    return engine::MessageType::find(command)->type().name;
}

// Keeps the tables complete: a request class that is neither in a row nor in a list of exceptions,
// and that doesn't say that repetitions are ignored, fails here. So a new request forces a
// decision about impatient players.
TEST(HastyActionsTables, HaveAllActionsOfThePlayer) {
    std::set<int> known;
    for (const auto* table : allActions)
        for (const HastyActions& one : *table) known.insert(one.command);
    // The arrays have different lengths, so they are passed as spans to share one loop. The type
    // is spelled out because it can't be deduced from a braced list of them.
    for (const std::span<const int> others : std::initializer_list<std::span<const int>>{
             debugCommands, fightCommands, replacedCommands, finalCommands, unusedCommands})
        known.insert(others.begin(), others.end());
    // The message object is created only for numbers that aren't known yet, since || stops at the
    // first true side. EXPECT lets one run name all the missing classes.
    for (const int command : MsgObjectFactory::RequestCommands())
        EXPECT_TRUE(known.contains(command) ||
                    MsgObjectFactory::createRqstMsgObjectByCommand(command)->repeated() == Repeated::Ignored)
            << nameOf(command) << " needs a row in this file";
}

// ---- The player

class HastyPlayer : public PlayTest {
  protected:
    // An ASSERT here leaves just this method, so the caller has to check for fatal failures before
    // it goes on.
    void startGame() {
        // A fixed seed gives the server's random choices the same start in each run. The callback
        // lets watch see tips that come and go between two steps of the test.
        start({.seed = 1, .residents = 40, .onFrame = [this] { watch(); }});
        ASSERT_TRUE(game().enterGame());
        // These amounts must pay for the actions of all tables, because the player isn't reset
        // between rows.
        game().runDebugCommands({"cup 900", "coin 500000", "gem 50000", "key 50", "exp 3000"});
        NetManager::inst().MessageHandler.add([this](const HttpMsgRspdBase& reply) { noteReply(reply); });
    }

    // Does both actions while the queue sends nothing, and then waits for the replies.
    void beHasty(const HastyActions& actions) {
        // This must come before the count below, or requests sent during the preparation would be
        // taken for the player's.
        prepare(actions);
        // The count runs on through the whole game, so only its growth matters. If it was 3, two
        // sent actions make it 5; if the client holds the second one back, it stops at 4 and the
        // tip is required.
        const int sentBefore = game().server().requestCount(actions.command);
        // The pause is far longer than the 0.9 seconds played below, so it can't end by itself
        // before the second action. waitForReplies ends it early.
        NetManager::inst().SleepHttp(60);
        actions.first();
        game().run(0.8);  // later than an accidental double tap
        // Opened before any reply has come, so the first reply meets a window that has nothing to
        // do with it.
        if (actions.window) uiWindowManager::inst().ShowWindow(actions.window);
        (actions.second ? actions.second : actions.first)();
        // Gives watch some frames to see the tip of an action that was held back, before the
        // replies bring tips of their own.
        game().run(0.1);
        waitForReplies();

        // It converts to the text itself, which can be looked up among the tips that watch has
        // read from the screen.
        static const TextId pleaseWait = 94006;
        EXPECT_EQ(m_accepted, actions.accepted);
        // One of the two is enough. A second request that was sent and then refused is covered by
        // watch, which demands a tip for the refusal.
        EXPECT_TRUE(m_tips.contains(pleaseWait) || game().server().requestCount(actions.command) == sentBefore + 2)
            << "an action that isn't sent needs a tip";
        // The flag can be set only for rows with a window, so the message has a name to print when
        // this fails.
        EXPECT_FALSE(m_hasLostWindow) << "the first reply has closed " << actions.window;
        EXPECT_TRUE(!actions.hasWorked || actions.hasWorked());
    }
    // Closes all windows, and does the first action again. The server refuses it, and the client must say why.
    void beRefused(const HastyActions& actions) {
        // A message box left from the actions before would otherwise pass for the explanation
        // looked for at the end.
        game().closeWindows();
        m_tips.clear();
        // The refusal is limited to this row's class, so other requests that the action causes are
        // still served.
        game().server().injectFaults({.refuseShare = 1, .command = actions.command});
        actions.first();
        waitForReplies();
        // Without this, the same class would still be refused during later rows.
        game().server().injectFaults({});
        // The box covers actions that the client stops before sending. If a refusal reaches
        // noteReply, watch also demands a new tip.
        EXPECT_TRUE(!m_tips.empty() || game().shows("MsgBoxView")) << "a tip or a message must say why";
    }

  private:
    // The order is: give, load, close, wait, and only then reset the notes. The windows are closed
    // after the gifts, since these may open some.
    void prepare(const HastyActions& actions) {
        for (const std::string& gift : actions.gifts) game().runDebugCommands({gift});
        if (actions.prepare) actions.prepare(game());
        // Load the data that the guild's windows request when they open.
        guild().LookForCardRequests();
        guild().GetGuildShopListRqst();
        guild().ApplyListRqst();
        // The search results are needed to join a guild, so they are loaded only while the player
        // has none.
        if (guild().mData.guildId.empty()) guild().SearchRqst("", 0);
        game().closeWindows();
        // The actions pick from the lists requested above, so these must have arrived before the
        // queue is paused.
        waitForReplies();
        // Set after the waiting. Until here, watch and noteReply still judge the row before, and
        // closing its window may set the flag for a lost window. The resets below discard that,
        // along with the tips of the preparation.
        m_current = &actions;
        m_accepted = 0;
        m_hasLostWindow = false;
        m_tips.clear();
    }
    void waitForReplies() {
        // Ends a pause that is still running, also one left by a row that threw an exception
        // halfway.
        NetManager::inst().ResetQueueMsg();
        // Twenty seconds is the limit. A queue that doesn't empty fails the row but doesn't stop
        // the test.
        EXPECT_TRUE(game().waitFor([] { return NetManager::inst().queueLength() == 0; }, 20));
        // The last reply may show its tip a little after the queue is empty, and watch needs a
        // frame to see it.
        game().run(0.1);
    }
    // Called for all replies, also those to requests that the game sends by itself. Those don't
    // count, nor do replies before the first row.
    void noteReply(const HttpMsgRspdBase& reply) {
        if (!m_current || reply.GetCMD() != m_current->command + 1) return;
        // Only noted here, because the tip may not be on the screen yet. The next call of watch
        // judges it.
        m_isRefused = reply.errorCode != 0;
        if (m_isRefused) return;
        // Let the player look at the open window before the next reply.
        if (++m_accepted == 1 && m_current->window) NetManager::inst().SleepHttp(0);
    }
    // Runs once per frame, and compares the tip on the screen with that of the frame before.
    void watch() {
        const std::string tip = FloatTipsController::inst().IsTipShowing() ? game().text("FloatTipsView/tip/tips") : "";
        if (!tip.empty()) m_tips.insert(tip);
        // Taking the flag and clearing it in one step means that a refusal is judged in one frame
        // only.
        if (std::exchange(m_isRefused, false)) {
            // An old tip that is still showing explains nothing about this refusal, so the text
            // must differ from the last frame's.
            EXPECT_TRUE(!tip.empty() && tip != m_lastTip) << "a refused action needs a tip";
        }
        // Must follow the comparison above, or the tip would be compared with itself.
        m_lastTip = tip;
        // The window is judged after the first accepted reply and until a second one. Before that
        // it may not be open yet, and afterwards the second action may rightly close it.
        if (m_current && m_current->window && m_accepted == 1 &&
            !uiWindowManager::inst().IsAlreadyShowed(m_current->window))
            m_hasLostWindow = true;
    }

    // Points into the tables, which live as long as the program. It is null until the first row
    // has been prepared, and the callbacks then ignore replies and windows.
    const HastyActions* m_current = nullptr;
    // Counts for the current row, and starts again at 0 when the next one is prepared.
    int m_accepted = 0;
    bool m_isRefused = false;  // the server has refused an action in this frame
    // Texts seen since the last clearing. A set is enough, because the same tip is read again in
    // each frame that it shows.
    std::set<std::string> m_tips;
    std::string m_lastTip;  // the tip on the screen in the last frame, or empty
    // Once set, it stays so until the next row, even if the window opens again.
    bool m_hasLostWindow = false;
};

// All rows run in one game, which is quicker than a start for each but makes their order part of
// the test.
TEST_F(HastyPlayer, IsServedOrToldToWait) {
    ASSERT_NO_FATAL_FAILURE(startGame());
    for (const auto* table : allActions)
        for (const HastyActions& one : *table) {
            // Puts the request's name into each failure within this row, as the checks themselves
            // don't tell which row was played.
            SCOPED_TRACE(nameOf(one.command));
            // A lookup that finds too few entries throws. That ends this row alone, and the next
            // one still runs.
            try {
                beHasty(one);
                // Comes second, because it repeats an action whose normal course has been checked
                // already.
                beRefused(one);
            } catch (const std::exception& fault) {
                ADD_FAILURE() << "the player lacks what this action needs: " << fault.what();
            }
        }
}

}  // namespace
