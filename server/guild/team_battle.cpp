#include "server/guild/team_battle.h"

#include <algorithm>
#include <iterator>
#include <numeric>

#include "server/guild/guild.h"
#include "server/handlers/heroes.h"
#include "server/handlers/items.h"
#include "server/handlers/mail.h"
#include "server/handlers/player_data.h"
#include "server/handlers/rewards.h"
#include "server/job.h"
#include "server/match/room.h"
#include "server/residents.h"

namespace server {

// All guilds fight at the same time. Fights that began before the end count, too.
static constexpr int battleLength = 3 * day, fightingLength = 60 * hour, prizesUntil = 71 * hour, lastFights = 15 * 60;
static constexpr int fightsOfAHero = 3, membersForBattle = 5;
static constexpr const char* battlePrizes = "team_battle";
enum class BattlePrize { Own = 1, Guild, Place };

namespace {
struct GuildBattleBook {
    GuildBattle now, last;
    FIELDS(GuildBattleBook, now, last)
};
}  // namespace

int GuildBattle::sum() const {
    return std::accumulate(percents.begin(), percents.end(), 0);
}

int CampBook::fightsLeft(int hero) const {
    const auto used = std::ranges::find(heroes, hero, &HeroFights::hero);
    return std::max(fightsOfAHero - (used == heroes.end() ? 0 : used->fights), 0);
}

// ---- The calendar

static int secondsOfBattle(Context& context) {
    return context.seconds() - periodStart(battleLength, context.seconds());
}

bool isTeamBattleOn(Context& context) {
    return secondsOfBattle(context) < fightingLength;
}

static EGuildTeamBattleState phaseOfBattle(Context& context) {
    if (isTeamBattleOn(context)) return EGuildTeamBattleState::Fighting;
    return secondsOfBattle(context) < prizesUntil ? EGuildTeamBattleState::Rewarding : EGuildTeamBattleState::Waiting;
}

// ---- A guild's battle

// Guilds by what they have reached in the battle that began then.
static std::string scoresSince(int began) {
    return "team battle " + std::to_string(began);
}

static void noteScore(Context& context, const std::string& guildId, const GuildBattle& battle) {
    context.lists.set(scoresSince(battle.began), guildId, 100 * battle.sum() + battle.damage);
}

static int middleOf(std::vector<int> numbers) {
    if (numbers.empty()) return 0;
    const auto middle = numbers.begin() + static_cast<int>(numbers.size()) / 2;
    std::ranges::nth_element(numbers, middle);
    return *middle;
}

static int teamPower(Context& context, const std::vector<OneHero>& heroes) {
    const auto rules = rulebook(context);
    int power = 0;
    for (const OneHero& hero : heroes) power += rules->power(hero.heroId, hero.level);
    return power;
}

static void measureGuild(Context& context, const std::string& guildId, GuildBattle& battle) {
    std::vector<int> powers, ranks;
    for (const Membership& one : lookAtGuild(context, guildId).members) {
        powers.push_back(teamPower(context, heroesOf(context, one.player)));
        ranks.push_back(context.readBook<Player>(one.player).rankMax);
    }
    battle.power = middleOf(powers);
    battle.rank = middleOf(ranks);
}

static GuildBattle& guildBattle(Context& context, const std::string& guildId) {
    constexpr int hardest = 3;
    const int began = periodStart(battleLength, context.seconds());
    GuildBattleBook& book = context.book<GuildBattleBook>("guild " + guildId);
    if (book.now.began == began) return book.now;
    GuildBattle next{.id = context.lists.next("team battle"), .began = began};
    if (book.now.id > 0)
        next.difficulty = std::clamp(book.now.difficulty + (book.now.isCastleOpen() ? 1 : -1), 1, hardest);
    next.percents = next.byNeighbours = std::vector<int>(camps);
    measureGuild(context, guildId, next);
    // Not by the calendar: after a long pause of the server, prizes of the battle before it are still to be paid.
    context.lists.clear(scoresSince(book.last.began));
    book.last = std::exchange(book.now, next);
    noteScore(context, guildId, book.now);
    return book.now;
}

const GuildBattle& battleOf(Context& context, const std::string& guildId) {
    return guildBattle(context, guildId);
}

// Of a colour, and known to players of the guild's rank.
static int battleHero(const fight::Rulebook& rules, int colour, int rank, fight::Dice dice) {
    std::vector<int> heroes;
    for (const auto& [id, hero] : rules.heroes)
        if (static_cast<int>(hero.colour) == colour && hero.limit_rank <= std::max(rank, 1)) heroes.push_back(id);
    return heroes.empty() ? 0 : heroes[static_cast<size_t>(dice.roll(static_cast<int>(heroes.size())))];
}

GuildTeamBattleLevel campOf(Context& context, const GuildBattle& battle, int spot) {
    const auto rules = rulebook(context);
    const std::string id = std::to_string(battle.id);
    GuildTeamBattleLevel camp;
    camp.isFinal = spot == castle;
    const int percentOfPower = (30 + 10 * spot) * (85 + 15 * battle.difficulty) / 100;
    camp.combat = std::max(battle.power * percentOfPower / 100, camps);
    for (int colour = 1; colour <= 4; ++colour) {
        const int hero = battleHero(*rules, colour, battle.rank, residentDice(id, "defenders", 10 * spot + colour));
        if (hero == 0) continue;
        const int level = levelWithPower(*rules, hero, camp.combat / 4);
        camp.heroList.push_back({hero, level, rules->power(hero, level)});
    }
    if (spot == castle) {
        camp.state = battle.isCastleOpen() ? EGuildTeamBattleLevelState::Fighting : EGuildTeamBattleLevelState::Locked;
        camp.damage = battle.damage;
        return camp;
    }
    camp.percent = battle.percents.at(static_cast<size_t>(spot - 1));
    camp.state = camp.percent < 100 ? EGuildTeamBattleLevelState::Fighting : EGuildTeamBattleLevelState::Finished;
    camp.superiorHeroId = battleHero(*rules, spot, battle.rank, residentDice(id, "bonus", spot));
    return camp;
}

static void forgetBattle(Context& context, const std::string& guildId) {
    const GuildBattle& battle = context.readBook<GuildBattleBook>("guild " + guildId).now;
    if (battle.id == 0) return;
    context.lists.remove(scoresSince(battle.began), guildId);
    context.book<GuildBattleBook>("guild " + guildId) = {};
}
static const AtGuildClosed endOfBattles{&forgetBattle};

// ---- Prizes

static std::vector<int> rowsOfPrizes(Context& context, BattlePrize kind) {
    std::vector<int> rows;
    if (const Tables::Table* table = context.tables.find(battlePrizes))
        for (const auto& [row, cells] : table->rows)
            if (context.tables.number(battlePrizes, row, "kind") == static_cast<int>(kind)) rows.push_back(row);
    return rows;
}

static int reachedAt(Context& context, int row) {
    return context.tables.number(battlePrizes, row, "reached");
}

static void addGifts(Context& context, int row, std::vector<OneItem>& gifts) {
    std::ranges::copy(goodsIn(context, battlePrizes, row), std::back_inserter(gifts));
}

// For who has done something for it, wherever he lives by now.
static void postGuildPrizes(Context& context, const std::string& playerId, const CampBook& mine) {
    static constexpr int row = 50;
    const GuildBattleBook& book = context.readBook<GuildBattleBook>("guild " + mine.guild);
    const GuildBattle& battle = book.now.id == mine.battle ? book.now : book.last;
    if (battle.id != mine.battle || (mine.percent == 0 && mine.damage == 0)) return;
    const int place = context.lists.place(scoresSince(battle.began), mine.guild);
    std::vector<OneItem> gifts;
    for (const int prize : rowsOfPrizes(context, BattlePrize::Guild))
        if (battle.sum() >= reachedAt(context, prize)) addGifts(context, prize, gifts);
    for (const int prize : rowsOfPrizes(context, BattlePrize::Place))
        if (place == reachedAt(context, prize)) addGifts(context, prize, gifts);
    if (!gifts.empty()) post(context, playerId, {.row = row, .values = {std::to_string(place)}, .gifts = gifts});
}

static bool isReached(Context& context, const CampBook& mine, int row) {
    return mine.percent >= reachedAt(context, row);
}
static bool isTaken(const CampBook& mine, int row) {
    return std::ranges::count(mine.taken, row) > 0;
}

static void postLeftPrizes(Context& context, const std::string& playerId, const CampBook& mine) {
    static constexpr int row = 51;
    std::vector<OneItem> gifts;
    for (const int prize : rowsOfPrizes(context, BattlePrize::Own))
        if (isReached(context, mine, prize) && !isTaken(mine, prize)) addGifts(context, prize, gifts);
    if (!gifts.empty()) post(context, playerId, {.row = row, .gifts = gifts});
}

// The guild's come once its last fight is over. What he hasn't taken himself follows before the next battle.
static void payForBattle(Context& context, const std::string& playerId) {
    CampBook& mine = context.book<CampBook>(playerId);
    if (mine.began == 0) return;
    const int since = context.seconds() - mine.began;
    if (since >= fightingLength + lastFights && !std::exchange(mine.isGuildPaid, 1))
        postGuildPrizes(context, playerId, mine);
    if (since >= battleLength) {
        postLeftPrizes(context, playerId, mine);
        mine = {};
        return;
    }
    // Not to all in the same second.
    const int pause = residentDice(playerId, "team battle", 0).roll(300);
    context.schedule("team battle prizes",
                     mine.began + (mine.isGuildPaid ? battleLength : fightingLength + lastFights) + pause, playerId);
}
static const Job<&payForBattle> prizesOfBattles{"team battle prizes"};

const CampBook& campBookOf(Context& context, const std::string& playerId) {
    const CampBook& known = context.readBook<CampBook>(playerId);
    const int began = periodStart(battleLength, context.seconds());
    if (known.began == began) return known;
    if (known.began != 0) payForBattle(context, playerId);
    const std::string guild = guildIdOf(context, playerId);
    if (guild.empty()) return known;
    CampBook& mine = context.book<CampBook>(playerId);
    mine = {.battle = guildBattle(context, guild).id, .began = began, .guild = guild};
    if (!isResident(playerId)) payForBattle(context, playerId);
    return mine;
}

const GuildBattle* battleFoughtBy(Context& context, const std::string& playerId) {
    const CampBook& mine = context.readBook<CampBook>(playerId);
    const GuildBattle& battle = context.readBook<GuildBattleBook>("guild " + mine.guild).now;
    return battle.id > 0 && battle.id == mine.battle ? &battle : nullptr;
}

// ---- What counts

static void takeCamp(Context& context, const std::string& playerId, const std::string& guildId, GuildBattle& battle,
                     int spot, int percent) {
    int& camp = battle.percents.at(static_cast<size_t>(spot - 1));
    if (camp == 100) return;
    camp = std::min(camp + percent, 100);
    if (camp == 100) noteEvent(context, guildId, EGuildEventType::GuildTeamBattleLevelPass, playerId, "", spot);
    if (battle.isCastleOpen()) noteEvent(context, guildId, EGuildEventType::GuildTeamBattleFinalOpen, playerId);
}

void countAtSpot(Context& context, const std::string& playerId, int battle, int spot, int done,
                 const std::vector<OneHero>& heroes) {
    if (context.readBook<CampBook>(playerId).battle != battle || battle == 0) return;
    CampBook& mine = context.book<CampBook>(playerId);
    if (mine.isGuildPaid || context.seconds() - mine.began >= fightingLength + lastFights) return;
    if (spot == castle) {
        mine.stormed = 1;
        mine.damage = std::max(mine.damage, done);
    } else {
        mine.percent += done;
        for (const OneHero& hero : heroes) {
            const auto known = std::ranges::find(mine.heroes, hero.heroId, &HeroFights::hero);
            if (known == mine.heroes.end())
                mine.heroes.push_back({hero.heroId, 1});
            else
                ++known->fights;
        }
    }
    if (!battleFoughtBy(context, playerId)) return;
    GuildBattle& all = guildBattle(context, mine.guild);
    if (spot == castle)
        all.damage = std::max(all.damage, done);
    else
        takeCamp(context, playerId, mine.guild, all, spot, done);
    noteScore(context, mine.guild, all);
}

// ---- Residents

// Where people live, something is left for them at each camp. Among themselves, some guilds get to the castle.
static int neighboursReach(Context& context, const std::string& guildId, const GuildBattle& battle, int spot) {
    const std::string id = std::to_string(battle.id);
    const auto isPerson = [](const Membership& one) { return !isResident(one.player); };
    if (std::ranges::any_of(lookAtGuild(context, guildId).members, isPerson))
        return 88 + residentDice(id, "reach", spot).roll(8);
    return std::min(60 + residentDice(id, "reach", 0).roll(60) + residentDice(id, "reach", spot).roll(10), 100);
}

static void sendNeighbour(Context& context, const std::string& resident, const std::string& guildId,
                          fight::Dice& dice) {
    const int members = static_cast<int>(lookAtGuild(context, guildId).members.size());
    const int battle = campBookOf(context, resident).battle;
    GuildBattle& all = guildBattle(context, guildId);
    if (battle != all.id) return;
    const int first = dice.roll(camps);
    for (int i = 0; i < camps; ++i) {
        const int spot = (first + i) % camps + 1;
        int& done = all.byNeighbours.at(static_cast<size_t>(spot - 1));
        const int left = neighboursReach(context, guildId, all, spot) - done;
        if (left <= 0 || all.percents.at(static_cast<size_t>(spot - 1)) == 100) continue;
        const int percent = std::min(std::max((100 + dice.roll(members)) / members, 1), left);
        done += percent;
        return countAtSpot(context, resident, battle, spot, percent, {});
    }
    if (all.isCastleOpen() && context.readBook<CampBook>(resident).stormed == 0)
        countAtSpot(context, resident, battle, castle, all.power * (2 + dice.roll(4)), {});
}

// Each about three times a day, and now and then somebody tells of it.
static void neighboursFight(Context& context, Player& resident, int hours) {
    const std::string guildId = guildIdOf(context, resident.id);
    if (guildId.empty() || !isTeamBattleOn(context)) return;
    if (lookAtGuild(context, guildId).members.size() < membersForBattle) return;
    const int now = context.seconds() / hour, first = periodStart(battleLength, context.seconds()) / hour;
    for (int each = std::max(now - hours + 1, first); each <= now; ++each) {
        fight::Dice dice = residentDice(resident.id, "camps", each);
        if (dice.roll(8) != 0) continue;
        sendNeighbour(context, resident.id, guildId, dice);
        if (dice.roll(20) == 0) residentsSpeak(context, guildId, "battle", resident.id);
    }
}
static const AsResidentsLive neighboursAtCamps{&neighboursFight};

// ---- What the client asks

static bool mayGuildFight(Context& context, const std::string& guildId) {
    return lookAtGuild(context, guildId).members.size() >= membersForBattle;
}

std::string whyNoTeamBattle(Context& context) {
    const std::string guildId = guildIdOf(context, context.player->id);
    if (guildId.empty()) return "You are in no guild";
    return mayGuildFight(context, guildId) ? "" : "Your guild is too small for the team battle";
}

static void tellTeamBattle(Context& context, GC_Guild_Data_Rspd& data) {
    data.guildTeamBattleOpening = 1;
    data.guildTeamBattleUnlock = mayGuildFight(context, guildIdOf(context, context.player->id));
}
static const GuildDataPart teamBattleData{&tellTeamBattle};

// False, and he hears why.
template <class Reply>
static bool mayAskForBattle(Context& context) {
    const std::string reason = whyNoTeamBattle(context);
    if (!reason.empty()) context.refuse<Reply>(EServerError::Refused, reason);
    return reason.empty();
}

static void showBattle(Context& context, const CG_Guild_TeamBattleData_Rqst&) {
    using Reply = GC_Guild_TeamBattleData_Rspd;
    if (!mayAskForBattle<Reply>(context)) return;
    const CampBook& mine = campBookOf(context, context.player->id);
    const GuildBattle& battle = battleOf(context, guildIdOf(context, context.player->id));
    const int since = secondsOfBattle(context);
    Reply& reply = context.reply<Reply>();
    reply.guildBattleId = battle.id;
    reply.selfBattleId = mine.battle;
    reply.guildBattleDifficulty = battle.difficulty;
    reply.currentState = phaseOfBattle(context);
    reply.nextOpenTime = battleLength - since;
    reply.rewardTime = std::max(fightingLength - since, 0);
    reply.finalChallengeTicket = 1 - mine.stormed;
    reply.personPercent = mine.percent;
    GuildTeamBattleLevel* const spots[] = {&reply.level1, &reply.level2, &reply.level3, &reply.level4,
                                           &reply.levelFinal};
    for (int spot = 1; spot <= castle; ++spot) *spots[spot - 1] = campOf(context, battle, spot);
    reply.isJoin = isTeamBattleOn(context) && mine.battle == battle.id;
}
static const Handles<&showBattle> battleMap;

// Who has seen the map takes part already.
static void joinBattle(Context& context, const CG_Guild_TeamBattleJoin_Rqst&) {
    using Reply = GC_Guild_TeamBattleJoin_Rspd;
    if (!mayAskForBattle<Reply>(context)) return;
    campBookOf(context, context.player->id);
    context.reply<Reply>();
}
static const Handles<&joinBattle> joiningBattle;

static void listBattleHeroes(Context& context, const CG_Guild_TeamBattleHeroList_Rqst&) {
    const CampBook& mine = campBookOf(context, context.player->id);
    GC_Guild_TeamBattleHeroList_Rspd& reply = context.reply<GC_Guild_TeamBattleHeroList_Rspd>();
    for (const OneItem& item : context.readBook<ItemBook>(context.player->id).items)
        if (kindOf(context, item.itemId) == E_ItemType::HERO)
            reply.heroList.push_back({item.itemId, mine.fightsLeft(item.itemId), fightsOfAHero});
}
static const Handles<&listBattleHeroes> battleHeroes;

static void listBattlePrizes(Context& context, const CG_Guild_TeamBattleRewardList_Rqst&) {
    using Reply = GC_Guild_TeamBattleRewardList_Rspd;
    using State = EGuildTeamBattleRewardState;
    if (!mayAskForBattle<Reply>(context)) return;
    // Whoever only walks past the map doesn't take part yet.
    const CampBook& known = context.readBook<CampBook>(context.player->id);
    const CampBook mine = known.began == periodStart(battleLength, context.seconds()) ? known : CampBook();
    const int sum = battleOf(context, guildIdOf(context, context.player->id)).sum();
    const auto tier = [&](std::vector<GuildTeamBattleReward>& list, int row, State state) {
        GuildTeamBattleReward& one = list.emplace_back();
        one.rewardIndex = static_cast<int>(list.size());
        one.rewardCondition = reachedAt(context, row);
        one.rewardState = state;
        one.itemList = goodsIn(context, battlePrizes, row);
    };
    Reply& reply = context.reply<Reply>();
    for (const int row : rowsOfPrizes(context, BattlePrize::Own))
        tier(reply.personRewardList, row,
             isTaken(mine, row)              ? State::Rewarded
             : isReached(context, mine, row) ? State::Achieved
                                             : State::Doing);
    for (const int row : rowsOfPrizes(context, BattlePrize::Guild))
        tier(reply.guildRewardList, row, sum >= reachedAt(context, row) ? State::Achieved : State::Doing);
}
static const Handles<&listBattlePrizes> battlePrizeList;

static void takeBattlePrize(Context& context, const CG_Guild_TeamBattleRewardClaimed_Rqst& request) {
    using Reply = GC_Guild_TeamBattleRewardClaimed_Rspd;
    const CampBook& mine = campBookOf(context, context.player->id);
    const std::vector<int> rows = rowsOfPrizes(context, BattlePrize::Own);
    const auto place = static_cast<size_t>(request.rewardIndex) - 1;
    if (place >= rows.size() || !isReached(context, mine, rows[place])) {
        context.refuse<Reply>(EServerError::Refused, "There is nothing to collect");
        return;
    }
    if (isTaken(mine, rows[place])) {
        context.refuse<Reply>(EServerError::Refused, "This prize isn't waiting any more");
        return;
    }
    context.book<CampBook>().taken.push_back(rows[place]);
    Reply& reply = context.reply<Reply>();
    reply.rewardList = reward(context, *context.player, goodsIn(context, battlePrizes, rows[place])).items;
}
static const Handles<&takeBattlePrize> battlePrizeClaims;

static void rankGuildsOfBattle(Context& context, const CG_Guild_TeamBattleGuildRank_Rqst&) {
    using Reply = GC_Guild_TeamBattleGuildRank_Rspd;
    constexpr int shown = 50;
    if (!mayAskForBattle<Reply>(context)) return;
    const std::string own = guildIdOf(context, context.player->id);
    const std::string scores = scoresSince(battleOf(context, own).began);
    Reply& reply = context.reply<Reply>();
    for (const Listed& one : context.lists.best(scores, shown)) {
        const GuildBook& guild = lookAtGuild(context, one.id);
        reply.rankList.push_back(
            {one.id, guild.name, guild.badge, static_cast<int>(guild.members.size()), static_cast<int>(one.value)});
    }
    const GuildBook& guild = lookAtGuild(context, own);
    reply.selfGuildRank = context.lists.place(scores, own);
    reply.selfGuildName = guild.name;
    reply.selfGuildBadge = guild.badge;
    reply.selfGuildMemberListSize = static_cast<int>(guild.members.size());
    reply.selfGuildScore = static_cast<int>(context.lists.find(scores, own).value);
    for (const int row : rowsOfPrizes(context, BattlePrize::Place))
        for (const OneItem& item : goodsIn(context, battlePrizes, row)) reply.rewardList.push_back(item);
}
static const Handles<&rankGuildsOfBattle> guildsOfBattle;

static GuildTeamBattlePersonRankItem fighterOf(Context& context, const GuildBook& guild, const Membership& member,
                                               int battle) {
    const Player& player = context.readBook<Player>(member.player);
    const CampBook& part = context.readBook<CampBook>(member.player);
    GuildTeamBattlePersonRankItem row;
    row.userId = member.player;
    row.nickName = player.nickName;
    row.head = player.head;
    row.headFrame = player.headFrame;
    row.rank = player.rank;
    row.level = player.level;
    row.cup = player.cup;
    row.guildName = guild.name;
    row.guildBadge = guild.badge;
    row.memberJob = member.job;
    row.activePassport = hasPass(context, member.player);
    row.isJoin = part.battle == battle;
    row.score = row.isJoin ? part.percent : 0;
    return row;
}

static void rankFightersOfBattle(Context& context, const CG_Guild_TeamBattlePersonRank_Rqst&) {
    using Reply = GC_Guild_TeamBattlePersonRank_Rspd;
    if (!mayAskForBattle<Reply>(context)) return;
    const std::string own = guildIdOf(context, context.player->id);
    const int battle = battleOf(context, own).id;
    const GuildBook& guild = lookAtGuild(context, own);
    Reply& reply = context.reply<Reply>();
    for (const Membership& member : guild.members) reply.rankList.push_back(fighterOf(context, guild, member, battle));
    std::ranges::stable_sort(reply.rankList, [](const auto& a, const auto& b) {
        return std::pair(a.score, a.isJoin) > std::pair(b.score, b.isJoin);
    });
    const auto self = std::ranges::find(reply.rankList, context.player->id, &GuildTeamBattlePersonRankItem::userId);
    reply.selfRank = static_cast<int>(self - reply.rankList.begin()) + 1;
    reply.selfInfo = *self;
}
static const Handles<&rankFightersOfBattle> fightersOfBattle;

// "camps 90" raises each camp of his guild to so many percent, by his own doing.
static void raiseCamps(Context& context, const std::string& name, int percent, bool& known) {
    if (name != "camps" || !whyNoTeamBattle(context).empty()) return;
    known = true;
    const std::string& id = context.player->id;
    const int battle = campBookOf(context, id).battle;
    for (int spot = 1; spot <= camps; ++spot) {
        const int now = battleOf(context, guildIdOf(context, id)).percents.at(static_cast<size_t>(spot - 1));
        if (percent > now) countAtSpot(context, id, battle, spot, percent - now, {});
    }
}
static const DebugCommand campRaising{&raiseCamps};

}  // namespace server
