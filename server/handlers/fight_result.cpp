#include <algorithm>

#include "common/messages/player.h"
#include "server/handlers/adverts.h"
#include "server/handlers/chests.h"
#include "server/handlers/heroes.h"
#include "server/handlers/items.h"
#include "server/handlers/player_data.h"
#include "server/handlers/subscriptions.h"
#include "server/handlers/talents.h"
#include "server/match/room.h"

// What a fight brings: cups, gold, runes, chests and keys, and what can be saved afterwards.
namespace server {

static constexpr Parameter paidWins{50005}, largerRewards{11011}, largerTimes{11012}, goldForAWin{50004},
    runesForAWin{50006}, goldenChance{50103}, cupsForAWin{50001}, lastSafeRank{50003}, cupsForALoss{50002},
    lossesToBuyBack{50335}, winsForAKey{50016}, priceOfCups{50017}, priceOfRank{50018};
static constexpr int woodenChance = 50101;  // then those of iron and gold

namespace {
struct FightBook {
    int fights = 0, wins = 0, streak = 0;
    int rewards = 0, day = 0;  // wins that brought gold, and the day they count for
    // Of the last fight. Each can be had once.
    int keys = 0;
    int gold = 0;  // that an advert doubles
    ECupRankProtectType offer = ECupRankProtectType::None;
    int offerGems = 0, offerCups = 0;
    int offerChest = 0;
    int bought = 0;  // today: lost fights whose cups came back for gems
    FIELDS(FightBook, fights, wins, streak, rewards, day, keys, gold, offer, offerGems, offerCups, offerChest, bought)
};
}  // namespace

static FightBook& bookOf(Context& context, const std::string& playerId) {
    FightBook& book = context.book<FightBook>(playerId);
    if (context.isNewDay(book.day)) book.rewards = book.bought = 0;
    return book;
}

static int rewardLimit(Context& context) {
    return context.tables.parameter(paidWins);
}

static void tellRewards(Context& context, GC_User_Data_Rspd& data) {
    data.fightRewardCount = bookOf(context, context.player->id).rewards;
    data.fightRewardCountLimit = rewardLimit(context);
    data.adFightRewardCount = advertsLeft(context, context.player->id, EAdType::FightReward);
}
static const PlayerDataPart rewardPart{&tellRewards};

static bool isSubscribed(Context& context, const Player& player) {
    bool subscribed = false;
    AskPrivilege::run(context, player, subscribed);
    return subscribed;
}

// The first wins of a day bring more to subscribers, and to beginners for nothing.
static int timesPaid(Context& context, const Player& player, const FightBook& book) {
    constexpr int beginnersUntil = 2;  // ranks
    const bool isMore = book.rewards < context.tables.parameter(largerRewards) &&
                        (player.rank <= beginnersUntil || isSubscribed(context, player));
    return isMore ? std::max(context.tables.parameter(largerTimes), 1) : 1;
}

// "source_amount" for what any win brings and for what came on top.
static std::string detail(int total, int times, int talents, int favours = 0) {
    const auto part = [](ECoinSource source, int amount) {
        return std::to_string(static_cast<int>(source)) + "_" + std::to_string(amount);
    };
    if (total <= 0) return "";
    const int usual = total - talents, basic = (usual - favours) / times;
    return part(ECoinSource::FightWin, basic) +
           (usual > basic ? "," + part(ECoinSource::Subscription, usual - basic) : "") +
           (talents > 0 ? "," + part(ECoinSource::Talent, talents) : "");
}

// Returns what anybody would have got.
static int payGold(Context& context, Player& player, FightBook& book, int times, GC_Fight_Result_Rspd& result) {
    const int won = (context.tables.parameter(goldForAWin) + 2 * (player.rank - 1)) * times;
    const int more = talentGain(context, player.id, TalentEffect::FightGold, won);
    const int favours = favourGold(context, player, won);
    result.coin = book.gold = won + more + favours;
    result.coinDetail = detail(result.coin, isSubscribed(context, player) ? times : 1, more, favours);
    result.multiple = 2;  // what an advert makes of it
    context.change(player, Amount::Coin, result.coin);
    return won / times;
}

static int payRunes(Context& context, Player& player, int times, GC_Fight_Result_Rspd& result) {
    const struct {
        Amount kind;
        int RuneData::*owned;
        int& won;
    } colours[] = {{Amount::SpriteGreen, &RuneData::spriteGreen, result.spriteGreen},
                   {Amount::SpriteRed, &RuneData::spriteRed, result.spriteRed},
                   {Amount::SpriteBlue, &RuneData::spriteBlue, result.spriteBlue},
                   {Amount::SpriteYellow, &RuneData::spriteYellow, result.spriteYellow}};
    const auto& colour = colours[context.world.chance() % std::size(colours)];
    const int won = (context.tables.parameter(runesForAWin) + player.rank - 1) * times;
    const int more = talentGain(context, player.id, TalentEffect::FightRunes, won);
    // What a full pouch can't hold of them is lost. Runes that he buys or is given come all the same.
    colour.won = std::clamp(runeRoom(context, player) - player.runes.*colour.owned, 0, won + more);
    context.change(player, colour.kind, colour.won);
    result.spriteCountLimit = colour.won < won + more;
    const int counted = isSubscribed(context, player) ? times : 1;
    for (const auto& each : colours)
        result.spriteDetail += (&each == colours ? "" : "|") + detail(each.won, counted, std::min(more, each.won));
    return colour.won / times;
}

static void countReward(Context& context, const Player& player, FightBook& book) {
    GC_User_DataChange_Rspd& push = context.pushTo<GC_User_DataChange_Rspd>(player.id);
    push.dataType = Amount::FightRewardCount;
    push.oldValue = book.rewards;
    push.changeValue = 1;
    push.newValue = ++book.rewards;
}

// Gems to open it at once, as the lobby asks for one that waits.
static int priceToOpen(Context& context, const std::string& playerId, int chestId) {
    return gemsToOpen(context, std::max(unlockSeconds(context, playerId, chestId), 1));
}

static void offer(FightBook& book, GC_Fight_Result_Rspd& result, ECupRankProtectType type, int gems) {
    book.offer = result.cupRankProtect.cupRankProtectType = type;
    book.offerGems = result.cupRankProtect.gem = gems;
}

// So often that golden chests come by as many percent more.
static bool isGoldenByTalent(Context& context, const Player& player) {
    const int more = talentValue(context, player.id, TalentEffect::GoldenChests);
    const int golden = context.tables.parameter(goldenChance);
    return more > 0 &&
           static_cast<int>(context.world.chance() % 10000) < golden * more * 100 / std::max(100 - golden, 1);
}

static void payChest(Context& context, Player& player, FightBook& book, GC_Fight_Result_Rspd& result) {
    const std::string chests = context.tables.text("rank_mobile", player.rank, "preview_chest");  // wood:iron:gold
    int draw = static_cast<int>(context.world.chance() % 100);
    size_t material = 0;
    while (material < 2 && draw >= context.tables.parameter(Parameter{woodenChance + static_cast<int>(material)}))
        draw -= context.tables.parameter(Parameter{woodenChance + static_cast<int>(material++)});
    if (isGoldenByTalent(context, player)) material = 2;
    result.chestId = std::atoi(chests.substr(std::min(material * 6, chests.size())).c_str());
    if (result.chestId == 0 || addChest(context, player, result.chestId)) return;
    book.offerChest = result.chestId;
    if (advertsLeft(context, player.id, EAdType::ChestFullOpen) > 0)
        offer(book, result, ECupRankProtectType::AdOpenChest, 0);
    else
        offer(book, result, ECupRankProtectType::GemOpenChest, priceToOpen(context, player.id, result.chestId));
}

// A stronger rival brings more and costs less.
int cupsFor(Context& context, const Player& player, bool isWin, int cupsAhead) {
    const int ahead = std::clamp(cupsAhead / 20, -10, 10);
    if (isWin) return std::max(context.tables.parameter(cupsForAWin) - ahead, 1);
    const bool isSafe = player.rank <= context.tables.parameter(lastSafeRank);
    return isSafe ? 0 : -std::min(context.tables.parameter(cupsForALoss) + ahead, player.cup);
}

static void countCups(Context& context, Player& player, FightBook& book, FightOutcome& fight) {
    GC_Fight_Result_Rspd& result = fight.result;
    const int rank = player.rank;
    result.cup = cupsFor(context, player, result.isWin, fight.cupsAhead);
    context.change(player, Amount::Cup, result.cup);
    if (result.cup >= 0) return;
    book.offerCups = -result.cup;
    const bool fell = player.rank < rank;
    if (advertsLeft(context, player.id, fell ? EAdType::AdRankProtect : EAdType::AdCupProtect) > 0)
        offer(book, result, fell ? ECupRankProtectType::AdRankProtect : ECupRankProtectType::AdCupProtect, 0);
    else if (book.bought < context.tables.parameter(lossesToBuyBack))
        offer(book, result, fell ? ECupRankProtectType::GemRankProtect : ECupRankProtectType::GemCupProtect,
              context.tables.parameter(fell ? priceOfRank : priceOfCups));
}

static bool isPaid(Context& context, const FightBook& book, const FightOutcome& fight) {
    return fight.result.isWin && book.rewards < rewardLimit(context);
}

static void payWin(Context& context, Player& player, FightBook& book, GC_Fight_Result_Rspd& result) {
    const int times = timesPaid(context, player, book);
    const bool isLarger = book.rewards < context.tables.parameter(largerRewards);
    const int gold = payGold(context, player, book, times, result);
    noteWin(context, player, isLarger, gold, payRunes(context, player, times, result));
    countReward(context, player, book);
}

static void payRanked(Context& context, Player& player, FightOutcome& fight) {
    GC_Fight_Result_Rspd& result = fight.result;
    FightBook& book = bookOf(context, player.id);
    book.streak = result.isWin ? book.streak + 1 : 0;
    result.winCount = book.streak;
    if (isPaid(context, book, fight)) payWin(context, player, book, result);
    if (result.isWin) {
        payChest(context, player, book, result);
        const int each = context.tables.parameter(winsForAKey);
        if (each > 0 && book.streak % each == 0) book.keys = result.cupRankProtect.gotChestKey = 1;
    }
    countCups(context, player, book, fight);
}
static const FightKind<EMatchType::Fight> ranked{{.pay = &payRanked}};

static void payFree(Context& context, Player& player, FightOutcome& fight) {
    FightBook& book = bookOf(context, player.id);
    if (isPaid(context, book, fight)) payWin(context, player, book, fight.result);
}
static const FightKind<EMatchType::FreeBattle> freeBattle{{.pay = &payFree}};

static void payFight(Context& context, Player& player, FightOutcome& fight) {
    FightBook& book = bookOf(context, player.id);
    // What nobody has fetched from the last fight.
    if (book.keys > 0) context.change(player, Amount::ChestKey, book.keys);
    book.keys = book.gold = book.offerGems = book.offerCups = book.offerChest = 0;
    book.offer = ECupRankProtectType::None;
    book.wins += fight.result.isWin ? 1 : 0;
    fight.result.fightId = fight.result.fightCount = ++book.fights;
    if (const KindOfFight* kind = KindOfFight::find(fight.type); kind && kind->pay) kind->pay(context, player, fight);
}

namespace {
struct OutcomeBook {
    std::vector<FightOutcome> fights;  // the newest last
    FIELDS(OutcomeBook, fights)
};
}  // namespace

static FighterCard cardOf(const Room& room, int seat) {
    const Seat& who = room.seats[seat];
    return {.userId = who.fighter.userId,
            .nickName = who.nickName,
            .head = who.head,
            .headFrame = who.headFrame,
            .cup = who.cup,
            .level = who.fighter.level,
            .heroes = room.fight->heroes(seat)};
}

static FightOutcome outcomeFor(const Room& room, int seat) {
    const Seat &mine = room.seats[seat], &rival = room.seats[1 - seat];
    FightOutcome fight;
    fight.room = room.key;
    fight.type = room.type;
    fight.cupsAhead = mine.cup - rival.cup;
    fight.heroId = mine.entry.heroId;
    fight.stage = mine.entry.stage;
    fight.spot = mine.entry.spot;
    fight.end = room.fight->events().back();
    fight.result.isWin = room.fight->winner() == seat;
    fight.result.multiple = 1;
    fight.result.friendFight = room.isFriendly;
    fight.result.fightUserInfo.selfMaxHp = room.fight->baseMaxHp(seat);
    fight.result.fightUserInfo.targetMaxHp = room.fight->baseMaxHp(1 - seat);
    fight.tally = tallyOf(room, seat);
    fight.heroes = room.fight->heroes(seat);
    fight.rival = cardOf(room, 1 - seat);
    fight.endedAt = static_cast<int>(room.since / 1000);
    return fight;
}

// What a feature does wrong with its count costs neither the fight nor anybody else anything.
static void tellKind(Context& context, const std::string& playerId, const FightOutcome& fight) {
    const KindOfFight* kind = KindOfFight::find(fight.type);
    Player* player = context.find(playerId);
    if (!kind || !kind->ended || !player || fight.result.friendFight) return;
    try {
        kind->ended(context, *player, fight);
    } catch (const std::exception& fault) {
        context.log("the end of " + fight.room + ": " + fault.what());
    }
}

bool noteEnd(Context& context, const Room& room) {
    constexpr size_t kept = 4;
    bool isNews = false;
    for (int seat = 0; seat < 2 && !room.isOpening; ++seat) {
        const std::string& playerId = room.seats[seat].fighter.userId;
        if (room.seats[seat].isBot() || outcomeOf(context, playerId, room.key)) continue;
        isNews = true;
        std::vector<FightOutcome>& fights = context.book<OutcomeBook>(playerId).fights;
        if (fights.size() >= kept) {
            settle(context, playerId, fights.front());
            fights.erase(fights.begin());
        }
        tellKind(context, playerId, fights.emplace_back(outcomeFor(room, seat)));
    }
    return isNews;
}

FightOutcome* outcomeOf(Context& context, const std::string& playerId, const std::string& room) {
    std::vector<FightOutcome>& fights = context.book<OutcomeBook>(playerId).fights;
    const auto found = std::ranges::find(fights, room, &FightOutcome::room);
    return found == fights.end() ? nullptr : &*found;
}

void settle(Context& context, const std::string& playerId, FightOutcome& fight) {
    if (std::exchange(fight.isSettled, 1)) return;
    Player* player = context.find(playerId);
    if (!player || fight.type == EMatchType::Training) return;
    if (!fight.result.friendFight) payFight(context, *player, fight);
    AtFightEnd::run(context, {fight, *player});
}

void settleAll(Context& context) {
    for (FightOutcome& fight : context.book<OutcomeBook>().fights) settle(context, context.player->id, fight);
}
// Whoever comes back after a fight finds it counted.
static const AtLogin back{&settleAll};

static void sendResult(Context& context, const CG_Fight_Result_Rqst& request) {
    const std::string& id = context.player->id;
    if (Room* room = roomsOf(context).find(request.roomKey, id); room && room->isOver())
        if (!std::exchange(room->seats[room->seatOf(id)].knowsResult, true)) room->isKept = false;
    GC_Fight_Result_Rspd result;  // an error would log the player out
    if (FightOutcome* fight = outcomeOf(context, id, request.roomKey)) {
        settle(context, id, *fight);
        const KindOfFight* kind = KindOfFight::find(fight->type);
        if (kind && kind->tell && !fight->result.friendFight) kind->tell(context, *fight);
        result = fight->result;
    }
    context.reply<GC_Fight_Result_Rspd>() = result;
}
static const Handles<&sendResult> result;

// ---- what can be had afterwards, once

static void takeOffer(Context& context, FightBook& book) {
    const int cups = std::exchange(book.offerCups, 0), chest = std::exchange(book.offerChest, 0);
    book.offer = ECupRankProtectType::None;
    if (cups > 0) context.change(Amount::Cup, cups);
    if (chest == 0) return;
    GC_Chest_RewardList_Rspd& reveal = context.reply<GC_Chest_RewardList_Rspd>();
    reveal.chestId = chest;
    reveal.itemList = openChest(context, *context.player, chest);
}

static void protect(Context& context, const CG_Fight_Protect_Rqst& request) {
    FightBook& book = bookOf(context, context.player->id);
    const ECupRankProtectType offer = request.cupRankProtectType;
    const bool costsGems = offer == ECupRankProtectType::GemCupProtect ||
                           offer == ECupRankProtectType::GemRankProtect || offer == ECupRankProtectType::GemOpenChest;
    if (!costsGems || offer != book.offer) {
        context.refuse<GC_Fight_Protect_Rspd>(EFightError::No, "This offer is over");
        return;
    }
    if (!context.change(Amount::Gem, -book.offerGems)) {
        context.refuse<GC_Fight_Protect_Rspd>(EServerError::TooPoor, "Not enough gems");
        return;
    }
    if (book.offerCups > 0) ++book.bought;
    takeOffer(context, book);
    context.reply<GC_Fight_Protect_Rspd>().cupRankProtectType = offer;
}
static const Handles<&protect> protection;

static void followAdvert(Context& context, EAdType type) {
    FightBook& book = bookOf(context, context.player->id);
    if (type == EAdType::FightReward) context.change(Amount::Coin, std::exchange(book.gold, 0));
    const bool isOffered = (type == EAdType::AdCupProtect && book.offer == ECupRankProtectType::AdCupProtect) ||
                           (type == EAdType::AdRankProtect && book.offer == ECupRankProtectType::AdRankProtect) ||
                           (type == EAdType::ChestFullOpen && book.offer == ECupRankProtectType::AdOpenChest);
    if (isOffered) takeOffer(context, book);
}
static const AtAdvert fightAdvert{&followAdvert};

static void fetchKeys(Context& context, const CG_Fight_ChestKey_Rqst& request) {
    context.change(Amount::ChestKey, std::exchange(bookOf(context, context.player->id).keys, 0));
    GC_Fight_ChestKey_Rspd& reply = context.reply<GC_Fight_ChestKey_Rspd>();
    reply.keyCount = context.player->chestKeys;
    reply.keyOpening = 1;
}
static const Handles<&fetchKeys> keys;

static void sendRewardCount(Context& context, const CG_Fight_RewardCount_Rqst& request) {
    GC_Fight_RewardCount_Rspd& reply = context.reply<GC_Fight_RewardCount_Rspd>();
    reply.fightRewardCount = bookOf(context, context.player->id).rewards;
    reply.fightRewardCountLimit = rewardLimit(context);
    reply.fightRewardRemainTime = context.secondsToNextDay();
}
static const Handles<&sendRewardCount> count;

}  // namespace server
