/*
 * Runs the guilds' team battles, which follow a fixed calendar of three-day periods. Nothing
 * starts a battle centrally: a guild's battle and a player's part in it are created when they are
 * first needed in a period. Results of fights, from players and residents alike, go through
 * addBattleResult(), which updates the player's part, then the guild's battle and its score in the
 * ranking. A scheduled job later reads both records to mail prizes, so a guild's previous battle
 * and its ranking are kept until another battle has followed.
 */
#include "server/guild/team_battle.h"

#include <algorithm>
#include <iterator>
#include <numeric>

#include "server/guild/guild.h"
#include "server/handlers/heroes.h"
#include "server/handlers/items.h"
#include "server/handlers/mail.h"
#include "server/handlers/rewards.h"
#include "server/handlers/season_pass.h"
#include "server/job.h"
#include "server/match/room.h"
#include "server/residents.h"

namespace server {

// The battles of all guilds begin at the same time. Fights that begin in time still count if they end a bit later.
static constexpr int battleLength = 3 * day, fightingLength = 60 * hour, prizePhaseEnd = 71 * hour,
                     graceForLastFights = 15 * 60;
static constexpr int fightsPerHero = 3, minMembersForBattle = 5;
static constexpr const char* battlePrizeTable = "team_battle";
// The numbers are those in the table's "kind" column. Own prizes depend on the player's percent,
// Guild prizes on the guild's total, and Place prizes on its position in the ranking.
enum class BattlePrize { Own = 1, Guild, Place };

namespace {
struct GuildBattleBook {
    // `now` is the battle created last, which may be from an earlier period if nobody has asked
    // since. `last` is the one before it, kept for prizes that are paid late.
    GuildBattle now, last;
    FIELDS(GuildBattleBook, now, last)
};
}  // namespace

// This is a sum, not an average: camps at 100, 80 and 50 give 230.
int GuildBattle::totalPercent() const {
    return std::accumulate(percents.begin(), percents.end(), 0);
}

int CampBook::fightsLeft(int hero) const {
    // A hero that isn't listed hasn't fought in this battle and has all 3 fights left. A count
    // above 3 gives 0, not a negative number.
    const auto used = std::ranges::find(heroes, hero, &HeroFightCount::hero);
    return std::max(fightsPerHero - (used == heroes.end() ? 0 : used->fights), 0);
}

// ---- The calendar

static int secondsSinceBattleBegan(Context& context) {
    return context.seconds() - periodStart(battleLength, context.seconds());
}

bool isTeamBattleRunning(Context& context) {
    return secondsSinceBattleBegan(context) < fightingLength;
}

// Counted from the start of the battle, Fighting lasts until hour 60, Rewarding until hour 71, and
// Waiting fills the last hour before the next battle.
static EGuildTeamBattleState battlePhase(Context& context) {
    if (isTeamBattleRunning(context)) return EGuildTeamBattleState::Fighting;
    return secondsSinceBattleBegan(context) < prizePhaseEnd ? EGuildTeamBattleState::Rewarding
                                                            : EGuildTeamBattleState::Waiting;
}

// ---- A guild's battle

// Returns the name of the list that ranks the guilds in the battles that began at this time.
static std::string battleRankingName(int began) {
    return "team battle " + std::to_string(began);
}

static void updateBattleScore(Context& context, const std::string& guildId, const GuildBattle& battle) {
    // One percent at a camp is worth as much as 100 damage at the castle: 230 percent and 1500
    // damage give 24500.
    context.lists.set(battleRankingName(battle.began), guildId, 100 * battle.totalPercent() + battle.damage);
}

// Takes a copy because nth_element() reorders it. With an even count the upper of the two middle
// values wins: 1, 2, 3, 4 gives 3.
static int median(std::vector<int> numbers) {
    if (numbers.empty()) return 0;
    const auto middle = numbers.begin() + static_cast<int>(numbers.size()) / 2;
    std::ranges::nth_element(numbers, middle);
    return *middle;
}

static int teamPower(Context& context, const std::vector<OneHero>& heroes) {
    const auto rules = currentRulebook(context);
    int power = 0;
    for (const OneHero& hero : heroes) power += rules->power(hero.heroId, hero.level);
    return power;
}

// Medians keep a few very strong or very weak members from deciding how hard the battle gets. The
// values are stored with the battle, so its opponents stay the same when members come, go or
// improve.
static void measureGuildStrength(Context& context, const std::string& guildId, GuildBattle& battle) {
    std::vector<int> powers, ranks;
    for (const Membership& one : readGuildBook(context, guildId).members) {
        powers.push_back(teamPower(context, teamHeroes(context, one.player)));
        ranks.push_back(context.readBook<Player>(one.player).rankMax);
    }
    battle.power = median(powers);
    battle.rank = median(ranks);
}

// Returns the guild's battle of this period and creates it on the first call. Creating it also
// moves the previous battle to `last` and enters the guild in the new ranking.
static GuildBattle& editCurrentBattle(Context& context, const std::string& guildId) {
    constexpr int maxDifficulty = 3;
    const int began = periodStart(battleLength, context.seconds());
    GuildBattleBook& book = context.editBook<GuildBattleBook>("guild " + guildId);
    if (book.now.began == began) return book.now;
    GuildBattle next{.id = context.lists.nextNumber("team battle"), .began = began};
    if (book.now.id > 0)
        next.difficulty = std::clamp(book.now.difficulty + (book.now.isCastleOpen() ? 1 : -1), 1, maxDifficulty);
    next.percents = next.byNeighbours = std::vector<int>(campCount);
    measureGuildStrength(context, guildId, next);
    // Delete the ranking of the battle before the last one. Take its time from the stored battle: if the server was
    // down for long, the calendar's previous period isn't that of the last battle, whose prizes may still be due.
    context.lists.clear(battleRankingName(book.last.began));
    // The old ranking must be cleared before this line, because `last` loses the time that names
    // it.
    book.last = std::exchange(book.now, next);
    // Enters the guild with a score of 0, so that it has a place in the ranking before its first
    // fight.
    updateBattleScore(context, guildId, book.now);
    return book.now;
}

// Despite the const result, this creates the battle if the guild has none in this period.
const GuildBattle& currentBattle(Context& context, const std::string& guildId) {
    return editCurrentBattle(context, guildId);
}

// Chooses a random hero of this colour that players of the guild's rank can own. Returns 0 if there is none.
static int chooseBattleHero(const fight::Rulebook& rules, int colour, int rank, fight::Dice dice) {
    // The dice come by value, so a choice depends only on what the caller seeded them with. Guilds
    // below rank 1 are treated as rank 1, so that they get the heroes of the lowest limit.
    std::vector<int> heroes;
    for (const auto& [id, hero] : rules.heroes)
        if (static_cast<int>(hero.colour) == colour && hero.limit_rank <= std::max(rank, 1)) heroes.push_back(id);
    return heroes.empty() ? 0 : heroes[static_cast<size_t>(dice.roll(static_cast<int>(heroes.size())))];
}

// Opponents aren't stored. They are worked out from the battle's id, its measured strength and the
// spot, so each request shows the same ones during a battle. The castle reports damage, while
// camps report a percentage and a bonus hero.
GuildTeamBattleLevel battleSpotData(Context& context, const GuildBattle& battle, int spot) {
    const auto rules = currentRulebook(context);
    const std::string id = std::to_string(battle.id);
    GuildTeamBattleLevel camp;
    camp.isFinal = spot == castleSpot;
    // Later spots and higher difficulties demand more of the guild's median power: spot 1 at
    // difficulty 1 takes 40 * 100 / 100 = 40 percent, spot 4 at difficulty 3 takes 70 * 130 / 100
    // = 91 percent.
    const int percentOfPower = (30 + 10 * spot) * (85 + 15 * battle.difficulty) / 100;
    // The lower limit gives even a guild without any measured power a camp with a positive
    // strength.
    camp.combat = std::max(battle.power * percentOfPower / 100, campCount);
    for (int colour = 1; colour <= 4; ++colour) {
        const int hero =
            chooseBattleHero(*rules, colour, battle.rank, residentDice(id, "defenders", 10 * spot + colour));
        // A colour without a suitable hero leaves a gap; the other defenders still get a quarter
        // of the strength each.
        if (hero == 0) continue;
        const int level = levelForPower(*rules, hero, camp.combat / 4);
        camp.heroList.push_back({hero, level, rules->power(hero, level)});
    }
    if (spot == castleSpot) {
        camp.state = battle.isCastleOpen() ? EGuildTeamBattleLevelState::Fighting : EGuildTeamBattleLevelState::Locked;
        camp.damage = battle.damage;
        return camp;
    }
    // Spots count from 1, the stored percentages from 0.
    camp.percent = battle.percents.at(static_cast<size_t>(spot - 1));
    camp.state = camp.percent < 100 ? EGuildTeamBattleLevelState::Fighting : EGuildTeamBattleLevelState::Finished;
    // The spot's number serves as the colour here, so the bonus hero of spot 2 has colour 2.
    camp.superiorHeroId = chooseBattleHero(*rules, spot, battle.rank, residentDice(id, "bonus", spot));
    return camp;
}

static void deleteBattle(Context& context, const std::string& guildId) {
    const GuildBattle& battle = context.readBook<GuildBattleBook>("guild " + guildId).now;
    if (battle.id == 0) return;
    // Remove the ranking entry first: its list is named after the battle's start, which the next
    // line erases. With the book empty, mailGuildPrizes() no longer finds the battle and mails
    // nothing for it.
    context.lists.remove(battleRankingName(battle.began), guildId);
    context.editBook<GuildBattleBook>("guild " + guildId) = {};
}
static const AtGuildClosed deleteBattleHook{&deleteBattle};

// ---- Prizes

static std::vector<int> battlePrizeRows(Context& context, BattlePrize kind) {
    std::vector<int> rows;
    for (const auto& [row, cells] : context.tables.rows(battlePrizeTable))
        if (context.tables.number(battlePrizeTable, row, "kind") == static_cast<int>(kind)) rows.push_back(row);
    return rows;
}

// What the number means depends on the row's kind: a player's percent, a guild's total percent, or
// an exact place.
static int prizeCondition(Context& context, int row) {
    return context.tables.number(battlePrizeTable, row, "reached");
}

static void addPrizeItems(Context& context, int row, std::vector<OneItem>& gifts) {
    std::ranges::copy(itemsInRow(context, battlePrizeTable, row), std::back_inserter(gifts));
}

// Mails the guild's prizes to a player who achieved something, even if they have left the guild.
static void mailGuildPrizes(Context& context, const std::string& playerId, const CampBook& part) {
    static constexpr int row = 50;
    const GuildBattleBook& book = context.readBook<GuildBattleBook>("guild " + part.guild);
    // The guild may have begun its next battle before this player is paid, so look for the battle
    // by id in both records. If neither matches, nothing is mailed.
    const GuildBattle& battle = book.now.id == part.battle ? book.now : book.last;
    if (battle.id != part.battle || (part.percent == 0 && part.damage == 0)) return;
    const int rank = context.lists.position(battleRankingName(battle.began), part.guild);
    std::vector<OneItem> gifts;
    for (const int prize : battlePrizeRows(context, BattlePrize::Guild))
        if (battle.totalPercent() >= prizeCondition(context, prize)) addPrizeItems(context, prize, gifts);
    for (const int prize : battlePrizeRows(context, BattlePrize::Place))
        if (rank == prizeCondition(context, prize)) addPrizeItems(context, prize, gifts);
    // The player may belong to another guild by now, so the mail names the guild.
    const std::string& guildName = readGuildBook(context, part.guild).name;
    if (!gifts.empty())
        sendMail(context, playerId, {.row = row, .values = {std::to_string(rank), guildName}, .gifts = gifts});
}

static bool isPrizeReached(Context& context, const CampBook& part, int row) {
    return part.percent >= prizeCondition(context, row);
}
static bool isPrizeClaimed(const CampBook& part, int row) {
    // `taken` holds row numbers of the table, not the positions that the client sends.
    return std::ranges::count(part.taken, row) > 0;
}

static void mailUnclaimedPrizes(Context& context, const std::string& playerId, const CampBook& part) {
    static constexpr int row = 51;
    std::vector<OneItem> gifts;
    for (const int prize : battlePrizeRows(context, BattlePrize::Own))
        if (isPrizeReached(context, part, prize) && !isPrizeClaimed(part, prize)) addPrizeItems(context, prize, gifts);
    if (!gifts.empty()) sendMail(context, playerId, {.row = row, .gifts = gifts});
}

// Mails the prizes that are due: the guild's prizes after the last fights, and the player's unclaimed ones at the end
// of the battle. Then schedules the next call.
static void payBattlePrizes(Context& context, const std::string& playerId) {
    CampBook& part = context.editBook<CampBook>(playerId);
    // A start of 0 means that nothing is pending. Since the book is emptied after the last
    // payment, a further call ends here and schedules nothing.
    if (part.began == 0) return;
    const int since = context.seconds() - part.began;
    // The flag is set in the same step as it is tested, so the guild's prizes are mailed once. The
    // time is checked first, because otherwise an early call would set the flag without paying.
    // From then on addBattleResult() takes no more results.
    if (since >= fightingLength + graceForLastFights && !std::exchange(part.isGuildPaid, 1))
        mailGuildPrizes(context, playerId, part);
    // Not an alternative to the step above: a call that comes late, after the whole three days,
    // pays both kinds of prizes at once and then empties the book.
    if (since >= battleLength) {
        mailUnclaimedPrizes(context, playerId, part);
        part = {};
        return;
    }
    // Spread the mails of all players over five minutes.
    const int pause = residentDice(playerId, "team battle", 0).roll(300);
    context.schedule("team battle prizes",
                     part.began + (part.isGuildPaid ? battleLength : fightingLength + graceForLastFights) + pause,
                     playerId);
}
static const Job<&payBattlePrizes> payBattlePrizesJob{"team battle prizes"};

// Returns the player's part in the current battle and creates it if necessary. Someone who changes
// guilds during a battle keeps the part with the old guild until the next battle begins.
const CampBook& joinCurrentBattle(Context& context, const std::string& playerId) {
    const CampBook& last = context.readBook<CampBook>(playerId);
    const int began = periodStart(battleLength, context.seconds());
    if (last.began == began) return last;
    // Settle the old battle before its record is overwritten. A new period has begun, so all that
    // was still due is mailed now.
    if (last.began != 0) payBattlePrizes(context, playerId);
    const std::string guild = guildIdOf(context, playerId);
    if (guild.empty()) return last;
    CampBook& part = context.editBook<CampBook>(playerId);
    part = {.battle = editCurrentBattle(context, guild).id, .began = began, .guild = guild};
    // Starts the chain of scheduled payments. Residents get no job; their old part is settled by
    // the call above when they join the next battle.
    if (!isResident(playerId)) payBattlePrizes(context, playerId);
    return part;
}

// Returns the battle only if the player's part belongs to the one their guild of that time has
// stored, and creates nothing. The check for an id above 0 keeps an empty part from matching an
// empty battle.
const GuildBattle* joinedBattle(Context& context, const std::string& playerId) {
    const CampBook& part = context.readBook<CampBook>(playerId);
    const GuildBattle& battle = context.readBook<GuildBattleBook>("guild " + part.guild).now;
    return battle.id > 0 && battle.id == part.battle ? &battle : nullptr;
}

// ---- Results of fights

static void addCampProgress(Context& context, const std::string& playerId, const std::string& guildId,
                            GuildBattle& battle, int spot, int percent) {
    int& camp = battle.percents.at(static_cast<size_t>(spot - 1));
    // A finished camp changes no more, so later results there don't repeat the events below.
    if (camp == 100) return;
    // Progress beyond the end is dropped: a camp at 95 that gains 10 stops at 100.
    camp = std::min(camp + percent, 100);
    if (camp == 100) addGuildEvent(context, guildId, EGuildEventType::GuildTeamBattleLevelPass, playerId, "", spot);
    if (battle.isCastleOpen()) addGuildEvent(context, guildId, EGuildEventType::GuildTeamBattleFinalOpen, playerId);
}

// `done` is a percentage at a camp but damage at the castle. `heroes` are those whose fights are
// counted; residents and the debug command pass none.
void addBattleResult(Context& context, const std::string& playerId, int battle, int spot, int done,
                     const std::vector<OneHero>& heroes) {
    // Drops results of a battle other than the one the player has joined. Id 0 stands for no
    // battle, which would otherwise match an empty part.
    if (context.readBook<CampBook>(playerId).battle != battle || battle == 0) return;
    CampBook& part = context.editBook<CampBook>(playerId);
    // Once the guild's prizes may have been paid, a later result must not change what they were
    // based on. The limit is 60 hours and 15 minutes after the start.
    if (part.isGuildPaid || context.seconds() - part.began >= fightingLength + graceForLastFights) return;
    if (spot == castleSpot) {
        // Uses up the player's one castle ticket, which sendTeamBattle() reports as 1 - stormed.
        // Castle fights aren't counted against the heroes.
        part.stormed = 1;
        part.damage = std::max(part.damage, done);
    } else {
        // The player's own percentage isn't capped by the camp: 10 percent at a camp that stands
        // at 95 count as 10 for the player and 5 for the guild.
        part.percent += done;
        for (const OneHero& hero : heroes) {
            const auto used = std::ranges::find(part.heroes, hero.heroId, &HeroFightCount::hero);
            if (used == part.heroes.end())
                part.heroes.push_back({hero.heroId, 1});
            else
                ++used->fights;
        }
    }
    // The player keeps the result even if the guild's battle is gone, for example because the
    // guild was closed. Returning here also avoids creating a new battle for it.
    if (!joinedBattle(context, playerId)) return;
    GuildBattle& battleOfGuild = editCurrentBattle(context, part.guild);
    if (spot == castleSpot)
        battleOfGuild.damage = std::max(battleOfGuild.damage, done);
    else
        addCampProgress(context, playerId, part.guild, battleOfGuild, spot, done);
    updateBattleScore(context, part.guild, battleOfGuild);
}

// ---- Residents

// Returns the progress in percent up to which residents conquer a camp. They leave the rest to the real players of
// their guild. In guilds without real players they sometimes reach the castle.
static int maxResidentPercent(Context& context, const std::string& guildId, const GuildBattle& battle, int spot) {
    const std::string id = std::to_string(battle.id);
    const auto isRealPlayer = [](const Membership& one) { return !isResident(one.player); };
    if (std::ranges::any_of(readGuildBook(context, guildId).members, isRealPlayer))
        return 88 + residentDice(id, "reach", spot).roll(8);
    // The first roll is shared by all camps of the battle, the second is the camp's own. If the
    // shared roll is 40 or more, a third of the cases, every camp can reach 100; at 0 the limits
    // lie between 60 and 69.
    return std::min(60 + residentDice(id, "reach", 0).roll(60) + residentDice(id, "reach", spot).roll(10), 100);
}

static void fightAsResident(Context& context, const std::string& resident, const std::string& guildId,
                            fight::Dice& dice) {
    const int members = static_cast<int>(readGuildBook(context, guildId).members.size());
    const int battle = joinCurrentBattle(context, resident).battle;
    GuildBattle& battleOfGuild = editCurrentBattle(context, guildId);
    // A resident who changed guilds during the battle still has a part in the old guild's battle
    // and doesn't fight for the new one.
    if (battle != battleOfGuild.id) return;
    const int first = dice.roll(campCount);
    for (int i = 0; i < campCount; ++i) {
        // Starts at a random camp and goes round: with four camps and a start of 2, the order is
        // 3, 4, 1, 2.
        const int spot = (first + i) % campCount + 1;
        // Counts only what residents have done at this camp, so progress by real players doesn't
        // use up the residents' share.
        int& done = battleOfGuild.byNeighbours.at(static_cast<size_t>(spot - 1));
        const int left = maxResidentPercent(context, guildId, battleOfGuild, spot) - done;
        if (left <= 0 || battleOfGuild.percents.at(static_cast<size_t>(spot - 1)) == 100) continue;
        // If each member fights once, that makes about 100 percent. The roll evens out the
        // rounding: with 30 members a fight gives 3 percent, or 4 if the roll is 20 or more. Large
        // guilds still get at least 1.
        const int percent = std::min(std::max((100 + dice.roll(members)) / members, 1), left);
        done += percent;
        // One call makes at most one fight, so the castle below is tried only when no camp has
        // anything left for residents.
        return addBattleResult(context, resident, battle, spot, percent, {});
    }
    if (battleOfGuild.isCastleOpen() && context.readBook<CampBook>(resident).stormed == 0)
        addBattleResult(context, resident, battle, castleSpot, battleOfGuild.power * (2 + dice.roll(4)), {});
}

// Lets a resident fight about three times a day, and sometimes mention it in the chat.
static void simulateResidentBattles(Context& context, Player& resident, int hours) {
    const std::string guildId = guildIdOf(context, resident.id);
    if (guildId.empty() || !isTeamBattleRunning(context)) return;
    if (readGuildBook(context, guildId).members.size() < minMembersForBattle) return;
    const int now = context.seconds() / hour, first = periodStart(battleLength, context.seconds()) / hour;
    // Makes up for the hours since the last call, but not for those before the battle. At hour 100
    // with `hours` at 3, it goes through 98, 99 and 100.
    for (int at = std::max(now - hours + 1, first); at <= now; ++at) {
        // Seeding with the hour makes the decision for an hour repeatable, independent of when it
        // is simulated.
        fight::Dice dice = residentDice(resident.id, "camps", at);
        if (dice.roll(8) != 0) continue;
        fightAsResident(context, resident.id, guildId, dice);
        if (dice.roll(20) == 0) scheduleResidentChat(context, guildId, "battle", resident.id);
    }
}
static const AtResidentHour simulateResidentBattlesHook{&simulateResidentBattles};

// ---- Requests

static bool hasEnoughMembersForBattle(Context& context, const std::string& guildId) {
    return readGuildBook(context, guildId).members.size() >= minMembersForBattle;
}

// Checks only the guild and its size, not the calendar, so the map and the prizes can also be
// opened after the fights have ended.
std::string teamBattleRefusalReason(Context& context) {
    const std::string guildId = guildIdOf(context, context.player->id);
    if (guildId.empty()) return "You aren't in a guild";
    return hasEnoughMembersForBattle(context, guildId) ? "" : "Your guild is too small for the team battle";
}

static void fillTeamBattleData(Context& context, GC_Guild_Data_Rspd& data) {
    data.guildTeamBattleOpening = 1;
    data.guildTeamBattleUnlock = hasEnoughMembersForBattle(context, guildIdOf(context, context.player->id));
}
static const GuildDataPart fillTeamBattleDataPart{&fillTeamBattleData};

// Refuses the request and returns false if the player can't take part in the battle.
template <class Reply>
static bool requireTeamBattle(Context& context) {
    const std::string reason = teamBattleRefusalReason(context);
    if (!reason.empty()) context.refuse<Reply>(EServerError::Refused, reason);
    return reason.empty();
}

static void sendTeamBattle(Context& context, const CG_Guild_TeamBattleData_Rqst&) {
    using Reply = GC_Guild_TeamBattleData_Rspd;
    if (!requireTeamBattle<Reply>(context)) return;
    // Opening the map is what makes a player take part. The part may belong to a former guild's
    // battle, in which case the two ids in the reply differ and isJoin stays false.
    const CampBook& part = joinCurrentBattle(context, context.player->id);
    const GuildBattle& battle = currentBattle(context, guildIdOf(context, context.player->id));
    const int since = secondsSinceBattleBegan(context);
    Reply& reply = context.reply<Reply>();
    reply.guildBattleId = battle.id;
    reply.selfBattleId = part.battle;
    reply.guildBattleDifficulty = battle.difficulty;
    reply.currentState = battlePhase(context);
    // Both times are seconds from now. Ten hours into the battle, the next one opens in 62 hours
    // and the fights end in 50.
    reply.nextOpenTime = battleLength - since;
    reply.rewardTime = std::max(fightingLength - since, 0);
    reply.finalChallengeTicket = 1 - part.stormed;
    reply.personPercent = part.percent;
    GuildTeamBattleLevel* const spots[] = {&reply.level1, &reply.level2, &reply.level3, &reply.level4,
                                           &reply.levelFinal};
    // The array above must have one entry for each spot up to the castle, in this order.
    for (int spot = 1; spot <= castleSpot; ++spot) *spots[spot - 1] = battleSpotData(context, battle, spot);
    reply.isJoin = isTeamBattleRunning(context) && part.battle == battle.id;
}
static const RegisterHandler<&sendTeamBattle> sendTeamBattleHandler;

// The client sends this after it has opened the map. By then the player has already joined.
static void joinTeamBattle(Context& context, const CG_Guild_TeamBattleJoin_Rqst&) {
    using Reply = GC_Guild_TeamBattleJoin_Rspd;
    if (!requireTeamBattle<Reply>(context)) return;
    joinCurrentBattle(context, context.player->id);
    context.reply<Reply>();
}
static const RegisterHandler<&joinTeamBattle> joinTeamBattleHandler;

static void sendBattleHeroList(Context& context, const CG_Guild_TeamBattleHeroList_Rqst&) {
    const CampBook& part = joinCurrentBattle(context, context.player->id);
    GC_Guild_TeamBattleHeroList_Rspd& reply = context.reply<GC_Guild_TeamBattleHeroList_Rspd>();
    for (const OneItem& item : context.readBook<ItemBook>(context.player->id).items)
        if (itemTypeOf(context, item.itemId) == E_ItemType::HERO)
            reply.heroList.push_back({item.itemId, part.fightsLeft(item.itemId), fightsPerHero});
}
static const RegisterHandler<&sendBattleHeroList> sendBattleHeroListHandler;

static void sendBattlePrizes(Context& context, const CG_Guild_TeamBattleRewardList_Rqst&) {
    using Reply = GC_Guild_TeamBattleRewardList_Rspd;
    using State = EGuildTeamBattleRewardState;
    if (!requireTeamBattle<Reply>(context)) return;
    // Don't call joinCurrentBattle(): players who only look at the prizes don't take part.
    const CampBook& last = context.readBook<CampBook>(context.player->id);
    // A part from an earlier battle is replaced by an empty one, so that old progress and
    // collected prizes don't show up in the new battle.
    const CampBook part = last.began == periodStart(battleLength, context.seconds()) ? last : CampBook();
    const int sum = currentBattle(context, guildIdOf(context, context.player->id)).totalPercent();
    const auto addPrize = [&](std::vector<GuildTeamBattleReward>& list, int row, State state) {
        GuildTeamBattleReward& one = list.emplace_back();
        // Taken after the entry was added, so the first prize has index 1, as claimBattlePrize()
        // expects.
        one.rewardIndex = static_cast<int>(list.size());
        one.rewardCondition = prizeCondition(context, row);
        one.rewardState = state;
        one.itemList = itemsInRow(context, battlePrizeTable, row);
    };
    Reply& reply = context.reply<Reply>();
    for (const int row : battlePrizeRows(context, BattlePrize::Own))
        addPrize(reply.personRewardList, row,
                 isPrizeClaimed(part, row)            ? State::Rewarded
                 : isPrizeReached(context, part, row) ? State::Achieved
                                                      : State::Doing);
    // Guild prizes are never shown as collected, because they come by mail after the fights.
    for (const int row : battlePrizeRows(context, BattlePrize::Guild))
        addPrize(reply.guildRewardList, row, sum >= prizeCondition(context, row) ? State::Achieved : State::Doing);
}
static const RegisterHandler<&sendBattlePrizes> sendBattlePrizesHandler;

static void claimBattlePrize(Context& context, const CG_Guild_TeamBattleRewardClaimed_Rqst& request) {
    using Reply = GC_Guild_TeamBattleRewardClaimed_Rspd;
    // If a new battle has begun, this first mails the unclaimed prizes of the old one, so the
    // claim below concerns the current battle only.
    const CampBook& part = joinCurrentBattle(context, context.player->id);
    const std::vector<int> rows = battlePrizeRows(context, BattlePrize::Own);
    // An index of 0 or less wraps round to a huge number, which the range check below refuses.
    const auto index = static_cast<size_t>(request.rewardIndex) - 1;
    if (index >= rows.size() || !isPrizeReached(context, part, rows[index]))
        return context.refuse<Reply>(EServerError::Refused, "There is nothing to collect");
    if (isPrizeClaimed(part, rows[index]))
        return context.refuse<Reply>(EServerError::Refused, "You have already collected this prize");
    // Recording the row keeps the prize from being collected twice and from being mailed again
    // when the battle ends.
    context.editBook<CampBook>().taken.push_back(rows[index]);
    Reply& reply = context.reply<Reply>();
    reply.rewardList = giveReward(context, *context.player, itemsInRow(context, battlePrizeTable, rows[index])).items;
}
static const RegisterHandler<&claimBattlePrize> claimBattlePrizeHandler;

static void sendBattleGuildRanking(Context& context, const CG_Guild_TeamBattleGuildRank_Rqst&) {
    using Reply = GC_Guild_TeamBattleGuildRank_Rspd;
    constexpr int maxShown = 50;
    if (!requireTeamBattle<Reply>(context)) return;
    const std::string own = guildIdOf(context, context.player->id);
    // Asking for the current battle first makes sure that the player's guild has an entry in the
    // ranking that is read below.
    const std::string scores = battleRankingName(currentBattle(context, own).began);
    Reply& reply = context.reply<Reply>();
    for (const ListEntry& one : context.lists.bestEntries(scores, maxShown)) {
        const GuildBook& guild = readGuildBook(context, one.id);
        reply.rankList.push_back(
            {one.id, guild.name, guild.badge, static_cast<int>(guild.members.size()), static_cast<int>(one.value)});
    }
    const GuildBook& guild = readGuildBook(context, own);
    // The guild's own place is looked up separately, since it may lie beyond the 50 entries shown.
    reply.selfGuildRank = context.lists.position(scores, own);
    reply.selfGuildName = guild.name;
    reply.selfGuildBadge = guild.badge;
    reply.selfGuildMemberListSize = static_cast<int>(guild.members.size());
    reply.selfGuildScore = static_cast<int>(context.lists.find(scores, own).value);
    // The prizes for all places go into one flat list, in the order of the table's rows.
    for (const int row : battlePrizeRows(context, BattlePrize::Place))
        for (const OneItem& item : itemsInRow(context, battlePrizeTable, row)) reply.rewardList.push_back(item);
}
static const RegisterHandler<&sendBattleGuildRanking> sendBattleGuildRankingHandler;

static GuildTeamBattlePersonRankItem battleMemberRow(Context& context, const GuildBook& guild, const Membership& member,
                                                     int battle) {
    const Player& player = context.readBook<Player>(member.player);
    const CampBook& part = context.readBook<CampBook>(member.player);
    GuildTeamBattlePersonRankItem row;
    copyPublicData(player, row);
    row.guildName = guild.name;
    row.guildBadge = guild.badge;
    row.memberJob = member.job;
    row.activePassport = hasSeasonPass(context, member.player);
    // A member may not have joined yet, or may have a part in another guild's battle. Such
    // progress doesn't belong in this ranking and counts as 0.
    row.isJoin = part.battle == battle;
    row.score = row.isJoin ? part.percent : 0;
    return row;
}

static void sendBattleMemberRanking(Context& context, const CG_Guild_TeamBattlePersonRank_Rqst&) {
    using Reply = GC_Guild_TeamBattlePersonRank_Rspd;
    if (!requireTeamBattle<Reply>(context)) return;
    const std::string own = guildIdOf(context, context.player->id);
    const int battle = currentBattle(context, own).id;
    const GuildBook& guild = readGuildBook(context, own);
    Reply& reply = context.reply<Reply>();
    for (const Membership& member : guild.members)
        reply.rankList.push_back(battleMemberRow(context, guild, member, battle));
    std::ranges::stable_sort(reply.rankList, [](const auto& a, const auto& b) {
        // Higher scores come first. At the same score, members who take part stand above those who
        // don't, and otherwise the guild's order is kept.
        return std::pair(a.score, a.isJoin) > std::pair(b.score, b.isJoin);
    });
    const auto self = std::ranges::find(reply.rankList, context.player->id, &GuildTeamBattlePersonRankItem::userId);
    reply.selfRank = static_cast<int>(self - reply.rankList.begin()) + 1;
    // Relies on the player's own row being in the list, which holds because the rows cover all
    // members of their guild. Leaving members out above would break this.
    reply.selfInfo = *self;
}
static const RegisterHandler<&sendBattleMemberRanking> sendBattleMemberRankingHandler;

// The debug command "camps 90" raises the progress at each camp to 90 percent, as if the player had achieved it.
static void runCampsDebugCommand(Context& context, const std::string& name, int percent, bool& isHandled) {
    if (name != "camps" || !teamBattleRefusalReason(context).empty()) return;
    isHandled = true;
    const std::string& id = context.player->id;
    const int battle = joinCurrentBattle(context, id).battle;
    for (int spot = 1; spot <= campCount; ++spot) {
        // Read again for each camp, since the result added in the previous round changes the
        // battle.
        const int now = currentBattle(context, guildIdOf(context, id)).percents.at(static_cast<size_t>(spot - 1));
        // Only the difference is added: with a target of 90, a camp at 60 gains 30, and one at 95
        // stays as it is. It takes the normal way for results, so events and the ranking follow.
        if (percent > now) addBattleResult(context, id, battle, spot, percent - now, {});
    }
}
static const DebugCommand runCampsDebugCommandHook{&runCampsDebugCommand};

}  // namespace server
