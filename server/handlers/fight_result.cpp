/*
 * Turns finished fights into stored outcomes, pays for them, and sells or grants what a player can
 * still claim afterwards. storeOutcomes copies a room into one FightOutcome per human player, so
 * the result survives the room. payUnpaidRewards then settles an outcome once, when the client
 * asks for the result, at login, or when newer fights push it out. Payment fills the outcome's
 * result, which sendFightResult copies into its reply. It also records the open offers in the
 * player's FightBook, where the advert and gem handlers look them up. The next paid fight clears
 * these offers before it adds its own.
 */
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

// Rewards and losses after a fight. Players can undo some losses for gems or an advert.
namespace server {

static constexpr Parameter maxRewardedWinsPerDay{50005}, multipliedWinsPerDay{11011}, winMultiplier{11012},
    goldPerWin{50004}, runesPerWin{50006}, goldenChestPercent{50103}, cupsPerWin{50001}, lastSafeRank{50003},
    cupsPerLoss{50002}, maxBuyBacksPerDay{50335}, winsPerKey{50016}, gemsForCups{50017}, gemsForRank{50018};
// The draw in giveFightChest reads this parameter and the next one. The third, 50103, is
// goldenChestPercent, which isChestGoldenByTalent reads.
static constexpr int woodenChestPercentParameter =
    50101;  // parameter for wooden chests; those for iron and gold follow

namespace {
// The player's results, and what they can still claim.
struct FightBook {
    // Friendly and training fights change none of these. Only ranked fights change the streak.
    int fights = 0, wins = 0, streak = 0;
    int rewards = 0, day = 0;  // rewarded wins on `day`
    // What the player can still claim after the last fight, once each.
    int keys = 0;
    int gold = 0;  // paid a second time if the player watches an advert
    // An advert or a purchase must match this type before anything is given.
    ECupRankProtectType offer = ECupRankProtectType::None;
    // The price, which is 0 for adverts, and the lost cups as a positive number. offerCups can be
    // set while `offer` is None, so check `offer` first.
    int offerGems = 0, offerCups = 0;
    // The id of a won chest that addChest didn't accept, or 0.
    int offerChest = 0;
    int bought = 0;  // lost fights today whose cups the player bought back
    FIELDS(FightBook, fights, wins, streak, rewards, day, keys, gold, offer, offerGems, offerCups, offerChest, bought)
};
}  // namespace

// Callers get the book through here, so that the daily counts start again at 0 on the first access
// of a new day. The streak and open offers survive the change of day.
static FightBook& fightBookForToday(Context& context, const std::string& playerId) {
    FightBook& book = context.editBook<FightBook>(playerId);
    if (context.advanceToToday(book.day)) book.rewards = book.bought = 0;
    return book;
}

static int maxRewardedWins(Context& context) {
    return context.tables.parameter(maxRewardedWinsPerDay);
}

static void fillRewardedWinCount(Context& context, GC_User_Data_Rspd& data) {
    data.fightRewardCount = fightBookForToday(context, context.player->id).rewards;
    data.fightRewardCountLimit = maxRewardedWins(context);
    data.adFightRewardCount = advertsLeft(context, context.player->id, EAdType::FightReward);
}
static const PlayerDataPart fillRewardedWinCountPart{&fillRewardedWinCount};

// Returns whether the next win is one of the day's first wins. For subscribers, only wins since the purchase count, so
// that they get as many multiplied rewards on its day as on others.
static bool isNextWinEarly(Context& context, const Player& player, const FightBook& book) {
    const int wins = isSubscriber(context, player.id) ? countMultipliedWinsToday(context, player) : book.rewards;
    // `wins` doesn't include the win that is being paid. With a limit of 3, the wins that find a
    // count of 0, 1 or 2 are early.
    return wins < context.tables.parameter(multipliedWinsPerDay);
}

// Returns more than 1 for the first wins of a day, if the player is a subscriber or has a low rank.
static int rewardMultiplier(Context& context, const Player& player, bool isEarlyWin) {
    const bool isMultiplied = isEarlyWin && (isBeginner(player) || isSubscriber(context, player.id));
    // The result is at least 1, because payWinGold, payWinRunes and rewardSources divide by it.
    return isMultiplied ? std::max(context.tables.parameter(winMultiplier), 1) : 1;
}

// Returns how much of a reward comes from which ECoinSource, as "source_amount" pairs: "1_20,4_5".
static std::string rewardSources(int total, int multiplier, int talents, int benefits = 0) {
    const auto part = [](ECoinSource source, int amount) {
        return std::to_string(static_cast<int>(source)) + "_" + std::to_string(amount);
    };
    if (total <= 0) return "";
    // For total 75, multiplier 3, talents 10 and benefits 5, `usual` is 65 and `basic` is (65 - 5)
    // / 3 = 20. The parts are then 20 for the win, 45 for the subscription and 10 for talents,
    // which add up to 75 again.
    const int usual = total - talents, basic = (usual - benefits) / multiplier;
    return part(ECoinSource::FightWin, basic) +
           (usual > basic ? "," + part(ECoinSource::Subscription, usual - basic) : "") +
           (talents > 0 ? "," + part(ECoinSource::Talent, talents) : "");
}

// Pays the gold for a win. Returns the basic amount, before the multiplier and without talents and benefits.
static int payWinGold(Context& context, Player& player, FightBook& book, int multiplier, GC_Fight_Result_Rspd& result) {
    // Rank 1 gets the plain amount, and each further rank adds 2 before the multiplier. With
    // goldPerWin 10, rank 4 and multiplier 2, this is (10 + 6) * 2 = 32.
    const int won = (context.tables.parameter(goldPerWin) + 2 * (player.rank - 1)) * multiplier;
    const int fromTalents = talentBonus(context, player.id, TalentEffect::FightGold, won);
    const int benefits = extraGoldForSubscriber(context, player, won);
    // book.gold keeps the full amount, so the advert pays the multiplied gold, talents and
    // benefits a second time.
    result.coin = book.gold = won + fromTalents + benefits;
    // rewardSources lists everything above the basic amount as coming from the subscription.
    // Players without one therefore pass 1, which puts their multiplied gold under the win itself.
    result.coinDetail =
        rewardSources(result.coin, isSubscriber(context, player.id) ? multiplier : 1, fromTalents, benefits);
    result.multiple = 2;  // an advert doubles the gold
    context.change(player, Amount::Coin, result.coin);
    return won / multiplier;
}

static int payWinRunes(Context& context, Player& player, int multiplier, GC_Fight_Result_Rspd& result) {
    // `won` refers to a field of the reply, so setting it below also fills the reply. The order of
    // the rows is the order of the entries in spriteDetail.
    const struct {
        Amount kind;
        int RuneData::*owned;
        int& won;
    } colours[] = {{Amount::SpriteGreen, &RuneData::spriteGreen, result.spriteGreen},
                   {Amount::SpriteRed, &RuneData::spriteRed, result.spriteRed},
                   {Amount::SpriteBlue, &RuneData::spriteBlue, result.spriteBlue},
                   {Amount::SpriteYellow, &RuneData::spriteYellow, result.spriteYellow}};
    // A win brings runes of one random colour. The other three amounts stay as they are in the
    // result.
    const auto& colour = colours[context.serverState.random() % std::size(colours)];
    const int won = (context.tables.parameter(runesPerWin) + player.rank - 1) * multiplier;
    const int fromTalents = talentBonus(context, player.id, TalentEffect::FightRunes, won);
    // Runes above the player's limit are lost. This limit applies only to runes from fights.
    colour.won = std::clamp(runeLimit(context, player) - player.runes.*colour.owned, 0, won + fromTalents);
    context.change(player, colour.kind, colour.won);
    // Tells the client that the limit cut the reward. With limit 100, 95 owned and 12 won, the
    // player gets 5 and this is true. A player who is already above the limit gets 0 and loses
    // nothing.
    result.spriteCountLimit = colour.won < won + fromTalents;
    const int counted = isSubscriber(context, player.id) ? multiplier : 1;
    // Colours without runes still get an empty entry, so the position tells the colour: a red win
    // gives one "|" before its text and two after it. The talent share is capped at the runes
    // received, or the win's part would be negative.
    for (const auto& each : colours)
        result.spriteDetail +=
            (&each == colours ? "" : "|") + rewardSources(each.won, counted, std::min(fromTalents, each.won));
    // Unlike the amount from payWinGold, this one starts from the runes received, so it includes
    // talents and reflects the limit. The division rounds down.
    return colour.won / multiplier;
}

static void countRewardedWin(Context& context, const Player& player, FightBook& book) {
    GC_User_DataChange_Rspd& push = context.pushTo<GC_User_DataChange_Rspd>(player.id);
    push.dataType = Amount::FightRewardCount;
    push.oldValue = book.rewards;
    push.changeValue = 1;
    // Increment only after oldValue has been read above.
    push.newValue = ++book.rewards;
}

// Returns the price that the lobby shows for this chest.
static int gemsToOpenChestNow(Context& context, const std::string& playerId, int chestId) {
    // A wait of zero or less is priced as one second.
    return gemsToSkipWait(context, std::max(secondsToUnlock(context, playerId, chestId), 1));
}

// Records the offer twice: in the result, where the client sees it, and in the book, against which
// later requests are checked.
static void offerCupOrRankProtection(FightBook& book, GC_Fight_Result_Rspd& result, ECupRankProtectType type,
                                     int gems) {
    book.offer = result.cupRankProtect.cupRankProtectType = type;
    book.offerGems = result.cupRankProtect.gem = gems;
}

// Returns whether a talent turns the chest into a golden one. The chance is such that golden chests become
// `percentMore` percent more frequent.
static bool isChestGoldenByTalent(Context& context, const Player& player) {
    const int percentMore = totalTalentEffect(context, player.id, TalentEffect::GoldenChests);
    const int golden = context.tables.parameter(goldenChestPercent);
    // The draw has steps of 0.01 percent. With 10 percent golden chests and percentMore 20, the
    // chance is 10 * 20 * 100 / 90 = 222 of 10000. Applied to the other 90 percent of chests, this
    // adds about 2 points, so 10 percent becomes 12. The lower bound of 1 prevents a division by
    // zero if all chests are golden.
    return percentMore > 0 && static_cast<int>(context.serverState.random() % 10000) <
                                  golden * percentMore * 100 / std::max(100 - golden, 1);
}

static void giveFightChest(Context& context, Player& player, FightBook& book, GC_Fight_Result_Rspd& result) {
    const std::string chests = context.tables.text("rank_mobile", player.rank, "preview_chest");  // wood:iron:gold
    // The loop takes off the percentage of each material until the rest of the draw fits. With 60
    // percent wood and 30 percent iron, a draw of 75 leaves 15, which is below 30, so the chest is
    // iron. A draw of 95 leaves 35 and then 5, so it is golden.
    int draw = static_cast<int>(context.serverState.random() % 100);
    size_t material = 0;
    while (material < 2 &&
           draw >= context.tables.parameter(Parameter{woodenChestPercentParameter + static_cast<int>(material)}))
        draw -= context.tables.parameter(Parameter{woodenChestPercentParameter + static_cast<int>(material++)});
    // The talent overrides the draw, so it must come after the loop.
    if (isChestGoldenByTalent(context, player)) material = 2;
    // Each entry takes six characters, so ids must have five digits: in "10001:10002:10003", gold
    // starts at 12. atoi stops at the colon. If the text is too short, the substring is empty and
    // the id is 0, which means no chest.
    result.chestId = std::atoi(chests.substr(std::min(material * 6, chests.size())).c_str());
    if (result.chestId == 0 || addChest(context, player, result.chestId)) return;
    // The chest couldn't be added, so the player can only open it at once, for an advert if any
    // are left today and otherwise for gems.
    book.offerChest = result.chestId;
    if (advertsLeft(context, player.id, EAdType::ChestFullOpen) > 0)
        offerCupOrRankProtection(book, result, ECupRankProtectType::AdOpenChest, 0);
    else
        offerCupOrRankProtection(book, result, ECupRankProtectType::GemOpenChest,
                                 gemsToOpenChestNow(context, player.id, result.chestId));
}

// If the rival has more cups, a win brings more and a loss costs less.
int cupChange(Context& context, const Player& player, bool isWin, int cupsAhead) {
    // Every full 20 cups of difference count as one, up to 10 either way. A player who is 100 cups
    // ahead gets 5 fewer for a win and loses 5 more for a defeat. Differences below 20 change
    // nothing.
    const int ahead = std::clamp(cupsAhead / 20, -10, 10);
    if (isWin) return std::max(context.tables.parameter(cupsPerWin) - ahead, 1);
    const bool isSafe = player.rank <= context.tables.parameter(lastSafeRank);
    // The loss is capped at the cups the player owns, so they don't drop below zero.
    return isSafe ? 0 : -std::min(context.tables.parameter(cupsPerLoss) + ahead, player.cup);
}

static void changeCupsAfterFight(Context& context, Player& player, FightBook& book, FightOutcome& fight) {
    GC_Fight_Result_Rspd& result = fight.result;
    // Keep the old rank, because changing the cups can lower player.rank.
    const int rank = player.rank;
    result.cup = cupChange(context, player, result.isWin, fight.cupsAhead);
    context.change(player, Amount::Cup, result.cup);
    // A win brings at least 1 cup and so ends here, which keeps the chest offer from
    // giveFightChest intact. A defeat at a safe rank costs 0 and needs no offer either.
    if (result.cup >= 0) return;
    book.offerCups = -result.cup;
    const bool hasLostRank = player.rank < rank;
    if (advertsLeft(context, player.id, hasLostRank ? EAdType::AdRankProtect : EAdType::AdCupProtect) > 0)
        offerCupOrRankProtection(
            book, result, hasLostRank ? ECupRankProtectType::AdRankProtect : ECupRankProtectType::AdCupProtect, 0);
    else if (book.bought < context.tables.parameter(maxBuyBacksPerDay))
        offerCupOrRankProtection(book, result,
                                 hasLostRank ? ECupRankProtectType::GemRankProtect : ECupRankProtectType::GemCupProtect,
                                 context.tables.parameter(hasLostRank ? gemsForRank : gemsForCups));
}

// Ranked fights and free battles share this daily limit. It covers gold and runes, but not chests,
// keys or cups.
static bool isRewardedWin(Context& context, const FightBook& book, const FightOutcome& fight) {
    return fight.result.isWin && book.rewards < maxRewardedWins(context);
}

static void rewardWin(Context& context, Player& player, FightBook& book, GC_Fight_Result_Rspd& result) {
    // Decide this before countRewardedWin raises the count that it may depend on.
    const bool isEarlyWin = isNextWinEarly(context, player, book);
    const int multiplier = rewardMultiplier(context, player, isEarlyWin);
    const int gold = payWinGold(context, player, book, multiplier, result);
    // The runes are paid while the arguments of this call are evaluated, so the call can't be
    // removed without losing them.
    countWinForBenefits(context, player, isEarlyWin, gold, payWinRunes(context, player, multiplier, result));
    countRewardedWin(context, player, book);
}

static void payRankedFight(Context& context, Player& player, FightOutcome& fight) {
    GC_Fight_Result_Rspd& result = fight.result;
    FightBook& book = fightBookForToday(context, player.id);
    book.streak = result.isWin ? book.streak + 1 : 0;
    result.winCount = book.streak;
    if (isRewardedWin(context, book, fight)) rewardWin(context, player, book, result);
    if (result.isWin) {
        giveFightChest(context, player, book, result);
        const int each = context.tables.parameter(winsPerKey);
        // With winsPerKey 3, streaks of 3, 6 and 9 bring a key. The check for `each` prevents a
        // division by zero and lets a parameter of 0 turn keys off.
        if (each > 0 && book.streak % each == 0) book.keys = result.cupRankProtect.gotChestKey = 1;
    }
    changeCupsAfterFight(context, player, book, fight);
}
// payFightRewards finds this entry by the fight's type and calls it after clearing the old offers.
static const RegisterFightType<EMatchType::Fight> ranked{{.payReward = &payRankedFight}};

// Pays gold and runes only. Streak, cups, chests and keys belong to ranked fights.
static void payFreeBattle(Context& context, Player& player, FightOutcome& fight) {
    FightBook& book = fightBookForToday(context, player.id);
    if (isRewardedWin(context, book, fight)) rewardWin(context, player, book, fight.result);
}
static const RegisterFightType<EMatchType::FreeBattle> freeBattle{{.payReward = &payFreeBattle}};

static void payFightRewards(Context& context, Player& player, FightOutcome& fight) {
    FightBook& book = fightBookForToday(context, player.id);
    // Give the player the keys that they haven't collected after the last fight. All other offers expire.
    if (book.keys > 0) context.change(player, Amount::ChestKey, book.keys);
    // This must happen before payReward, which fills the same fields for the new fight.
    book.keys = book.gold = book.offerGems = book.offerCups = book.offerChest = 0;
    book.offer = ECupRankProtectType::None;
    book.wins += fight.result.isWin ? 1 : 0;
    // The id is the player's own running number, so the two players of one room can have different
    // ids for the same fight.
    fight.result.fightId = fight.result.fightCount = ++book.fights;
    // Fight types without a payReward still count as fights and wins above.
    if (const FightType* kind = FightType::find(fight.type); kind && kind->payReward)
        kind->payReward(context, player, fight);
}

namespace {
struct OutcomeBook {
    std::vector<FightOutcome> fights;  // newest last
    FIELDS(OutcomeBook, fights)
};
}  // namespace

static FighterSummary fighterSummary(const Room& room, int seat) {
    const Seat& player = room.seats[seat];
    return {.userId = player.participant.userId,
            .nickName = player.nickName,
            .head = player.head,
            .headFrame = player.headFrame,
            .cup = player.cup,
            .level = player.participant.level,
            .heroes = room.fight->heroes(seat)};
}

static FightOutcome makeOutcome(const Room& room, int seat) {
    const Seat &mine = room.seats[seat], &rival = room.seats[1 - seat];
    FightOutcome fight;
    fight.room = room.key;
    fight.type = room.type;
    // Positive if this player had more cups than the rival, as cupChange expects. Both values come
    // from the seats, so paying one player first doesn't affect the other's result.
    fight.cupsAhead = mine.cup - rival.cup;
    fight.heroId = mine.entry.heroId;
    fight.stage = mine.entry.stage;
    fight.spot = mine.entry.spot;
    // The fight must be over here: the last event is stored as its end and is sent to clients
    // after the room is gone. back() also needs at least one event.
    fight.end = room.fight->events().back();
    // If winner() names neither seat, both players get a defeat.
    fight.result.isWin = room.fight->winner() == seat;
    // payWinGold raises this to 2 when there is gold that an advert can double.
    fight.result.multiple = 1;
    fight.result.friendFight = room.isFriendly;
    fight.result.fightUserInfo.selfMaxHp = room.fight->baseMaxHp(seat);
    fight.result.fightUserInfo.targetMaxHp = room.fight->baseMaxHp(1 - seat);
    fight.tally = countActions(room, seat);
    fight.heroes = room.fight->heroes(seat);
    fight.rival = fighterSummary(room, 1 - seat);
    fight.endedAt = static_cast<int>(room.since / 1000);
    return fight;
}

// Runs the fight type's `onEnd`. Errors are only logged, so that both players get their results.
static void runOnEndCallback(Context& context, const std::string& playerId, const FightOutcome& fight) {
    const FightType* kind = FightType::find(fight.type);
    Player* player = context.findPlayer(playerId);
    if (!kind || !kind->onEnd || !player || fight.result.friendFight) return;
    try {
        kind->onEnd(context, *player, fight);
    } catch (const std::exception& fault) {
        context.log("the end of " + fight.room + ": " + fault.what());
    }
}

bool storeOutcomes(Context& context, const Room& room) {
    constexpr size_t maxStored = 4;
    bool isNew = false;
    // The opening fight of the tutorial skips the loop entirely, so it leaves no outcome.
    for (int seat = 0; seat < 2 && !room.isOpening; ++seat) {
        const std::string& playerId = room.seats[seat].participant.userId;
        // Bots have no book. The search for an existing outcome makes a repeated call for the same
        // room harmless.
        if (room.seats[seat].isBot() || findOutcome(context, playerId, room.key)) continue;
        isNew = true;
        std::vector<FightOutcome>& fights = context.editBook<OutcomeBook>(playerId).fights;
        if (fights.size() >= maxStored) {
            // Pay the oldest fight before it is erased, or its rewards would be lost.
            payUnpaidRewards(context, playerId, fights.front());
            fights.erase(fights.begin());
        }
        // The callback gets the stored outcome, whose rewards are normally still unpaid at this
        // point.
        runOnEndCallback(context, playerId, fights.emplace_back(makeOutcome(room, seat)));
    }
    return isNew;
}

// Returns null if the player has no outcome for this room. The pointer leads into the player's
// list, so don't keep it across storeOutcomes, which adds and erases entries.
FightOutcome* findOutcome(Context& context, const std::string& playerId, const std::string& room) {
    std::vector<FightOutcome>& fights = context.editBook<OutcomeBook>(playerId).fights;
    const auto found = std::ranges::find(fights, room, &FightOutcome::room);
    return found == fights.end() ? nullptr : &*found;
}

void payUnpaidRewards(Context& context, const std::string& playerId, FightOutcome& fight) {
    // The mark is set before anything is paid, so later calls do nothing. It also stays set if the
    // player isn't found or the fight was a training.
    if (std::exchange(fight.isSettled, 1)) return;
    Player* player = context.findPlayer(playerId);
    if (!player || fight.type == EMatchType::Training) return;
    if (!fight.result.friendFight) payFightRewards(context, *player, fight);
    // Friendly fights get here too, although they pay nothing.
    AtFightRewarded::run(context, {fight, *player});
}

void payUnpaidRewardsOfPlayer(Context& context) {
    for (FightOutcome& fight : context.editBook<OutcomeBook>().fights)
        payUnpaidRewards(context, context.player->id, fight);
}
// Settles fights whose results the player didn't request before leaving.
static const AtLogin payUnpaidRewardsOfPlayerHook{&payUnpaidRewardsOfPlayer};

static void sendFightResult(Context& context, const CG_Fight_Result_Rqst& request) {
    const std::string& id = context.player->id;
    // From now on, sendFightStatus no longer reports this finished fight as running. Only the
    // first request clears isStored, since later ones change nothing in the room.
    if (Room* room = allRooms(context).find(request.roomKey, id); room && room->isOver())
        if (!std::exchange(room->seats[room->seatOf(id)].knowsResult, true)) room->isStored = false;
    GC_Fight_Result_Rspd result;  // stays empty for an unknown fight, because an error would log the player out
    if (FightOutcome* fight = findOutcome(context, id, request.roomKey)) {
        payUnpaidRewards(context, id, *fight);
        const FightType* kind = FightType::find(fight->type);
        if (kind && kind->onResultRequest && !fight->result.friendFight) kind->onResultRequest(context, *fight);
        // Copy only after the payment, which fills in most of the result. A repeated request gets
        // the same stored amounts without a second payment.
        result = fight->result;
    }
    context.reply<GC_Fight_Result_Rspd>() = result;
}
static const RegisterHandler<&sendFightResult> sendFightResultHandler;

// ---- Offers after the fight

static void fulfilFightOffer(Context& context, FightBook& book) {
    // Clear the offer before giving anything, so that it can be used only once.
    const int cups = std::exchange(book.offerCups, 0), chest = std::exchange(book.offerChest, 0);
    book.offer = ECupRankProtectType::None;
    if (cups > 0) {
        context.change(Amount::Cup, cups);
        // book.fights equals the fightId of the last paid fight, the one to which the offer
        // belongs.
        AtCupsReturned::run(context, book.fights);
    }
    if (chest == 0) return;
    GC_Chest_RewardList_Rspd& reveal = context.reply<GC_Chest_RewardList_Rspd>();
    reveal.chestId = chest;
    reveal.itemList = openChest(context, *context.player, chest);
}

static void buyFightOffer(Context& context, const CG_Fight_Protect_Rqst& request) {
    FightBook& book = fightBookForToday(context, context.player->id);
    const ECupRankProtectType offer = request.cupRankProtectType;
    // Advert offers must be refused here. Their price is 0, so this request would otherwise grant
    // them without an advert.
    const bool costsGems = offer == ECupRankProtectType::GemCupProtect ||
                           offer == ECupRankProtectType::GemRankProtect || offer == ECupRankProtectType::GemOpenChest;
    if (!costsGems || offer != book.offer)
        return context.refuse<GC_Fight_Protect_Rspd>(EFightError::No, "This offer has ended");
    // Take the gems first. If the player has too few, the offer stays open.
    if (!context.change(Amount::Gem, -book.offerGems))
        return context.refuse<GC_Fight_Protect_Rspd>(EServerError::TooPoor, "Not enough gems");
    // Count before fulfilFightOffer resets offerCups. Chests bought for gems don't use up the
    // daily limit for cups.
    if (book.offerCups > 0) ++book.bought;
    fulfilFightOffer(context, book);
    context.reply<GC_Fight_Protect_Rspd>().cupRankProtectType = offer;
}
static const RegisterHandler<&buyFightOffer> buyFightOfferHandler;

static void giveFightAdvertReward(Context& context, EAdType type) {
    FightBook& book = fightBookForToday(context, context.player->id);
    // The stored gold drops to 0 with the payment, so a second advert for the same fight pays
    // nothing.
    if (type == EAdType::FightReward) context.change(Amount::Coin, std::exchange(book.gold, 0));
    // The advert must fit the open offer. Any other advert leaves the offer as it is.
    const bool isOffered = (type == EAdType::AdCupProtect && book.offer == ECupRankProtectType::AdCupProtect) ||
                           (type == EAdType::AdRankProtect && book.offer == ECupRankProtectType::AdRankProtect) ||
                           (type == EAdType::ChestFullOpen && book.offer == ECupRankProtectType::AdOpenChest);
    if (isOffered) fulfilFightOffer(context, book);
}
static const AtAdvertWatched giveFightAdvertRewardHook{&giveFightAdvertReward};

static void collectChestKeys(Context& context, const CG_Fight_ChestKey_Rqst& request) {
    // A repeated request adds 0 keys. Keys that aren't collected here are added by payFightRewards
    // at the next fight.
    context.change(Amount::ChestKey, std::exchange(fightBookForToday(context, context.player->id).keys, 0));
    GC_Fight_ChestKey_Rspd& reply = context.reply<GC_Fight_ChestKey_Rspd>();
    reply.keyCount = context.player->chestKeys;
    reply.keyOpening = 1;
}
static const RegisterHandler<&collectChestKeys> collectChestKeysHandler;

static void sendRewardedWinCount(Context& context, const CG_Fight_RewardCount_Rqst& request) {
    GC_Fight_RewardCount_Rspd& reply = context.reply<GC_Fight_RewardCount_Rspd>();
    reply.fightRewardCount = fightBookForToday(context, context.player->id).rewards;
    reply.fightRewardCountLimit = maxRewardedWins(context);
    reply.fightRewardRemainTime = context.secondsToNextDay();
}
static const RegisterHandler<&sendRewardedWinCount> sendRewardedWinCountHandler;

}  // namespace server
