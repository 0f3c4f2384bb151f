#include <algorithm>
#include <cmath>

#include "server/handlers/mail.h"
#include "server/handlers/rankings.h"
#include "server/handlers/rewards.h"
#include "server/job.h"
#include "server/match/outcome.h"
#include "server/residents.h"

// The week ranking: players of one league compete for points, in groups small enough for everybody to win something.
// Fights count on six days. On the seventh, players collect their rewards; the rest is sent by mail.
namespace server {

static constexpr Parameter rankToTakePart{41}, pointsForAWin{50329}, pointsForALoss{50330}, playersInAGroup{50331};

namespace {
struct WeekSeat {
    std::string player;
    int points = 0;
    int since = 0;  // Unix second of the last change: the earlier one wins a tie
    int isPaid = 0;
    FIELDS(WeekSeat, player, points, since, isPaid)
};
struct WeekGroupBook {
    int week = 0, league = 0;
    std::vector<WeekSeat> people;
    std::vector<std::string> residents;  // they leave one by one as players join
    FIELDS(WeekGroupBook, week, league, people, residents)
};
// Of a league: the group that its next player joins.
struct WeekDoorBook {
    int week = 0;
    std::string group;
    FIELDS(WeekDoorBook, week, group)
};
// Of a player: the group of their current or latest season.
struct WeekBook {
    int week = 0;
    std::string group;
    FIELDS(WeekBook, week, group)
};

// Rewards wait ten minutes after the last day of fights, as a client may ask for a fight's result late.
constexpr int fightingTime = 6 * day, countingTime = 10 * 60;

struct Season {
    explicit Season(const Context& context) : Season(context.week(), context.seconds()) {}
    Season(int number, int now) : week(number), begin((7 * number - 3) * day), end(begin + fightingTime) {
        const int paysFrom = end + countingTime;
        status = now < end        ? EWeekRankStatus::Starting
                 : now < paysFrom ? EWeekRankStatus::Calculating
                                  : EWeekRankStatus::Rewarding;
        left = (now < end ? end : now < paysFrom ? paysFrom : begin + server::week) - now;
    }
    int week, begin, end, left;
    EWeekRankStatus status;
};
}  // namespace

// ---- Standings

// Simulates a resident's points until now. Some play forty fights a day, others hardly one, so that every player has
// rivals of their own pace.
static WeekSeat simulateResident(Context& context, const std::string& id, const Season& season) {
    constexpr double most = 45, spread = 4.1;
    constexpr int sessionsADay = 6;
    fight::Dice life = residentDice(id, "season", season.week);
    const double fightsEach = most * std::exp(-spread * life.roll(1000) / 1000.0) / sessionsADay;
    WeekSeat seat{id};
    const int until = std::min(context.seconds(), season.end);
    for (int at = season.begin + life.roll(hour); at < until; at += hour) {
        fight::Dice dice = residentDice(id, "points", at / hour);
        if (dice.roll(24 / sessionsADay) != 0) continue;
        const int fights = static_cast<int>(fightsEach + dice.roll(1000) / 1000.0);
        if (fights > 0) seat.since = at;
        for (int i = 0; i < fights; ++i)
            seat.points = std::max(seat.points + (dice.roll(2) == 0 ? context.tables.parameter(pointsForAWin)
                                                                    : -context.tables.parameter(pointsForALoss)),
                                   0);
    }
    return seat;
}

static std::vector<WeekSeat> standings(Context& context, const WeekGroupBook& group) {
    const Season season(group.week, context.seconds());
    std::vector<WeekSeat> all = group.people;
    for (const std::string& id : group.residents) all.push_back(simulateResident(context, id, season));
    std::ranges::stable_sort(all, [](const WeekSeat& one, const WeekSeat& other) {
        return one.points != other.points ? one.points > other.points : one.since < other.since;
    });
    return all;
}

static std::vector<WeekRankReward> prizesOfLeague(Context& context, int league) {
    constexpr const char* table = "week_ranking";
    std::vector<WeekRankReward> prizes;
    const Tables::Table* rows = context.tables.find(table);
    if (!rows) return prizes;
    for (const auto& [row, cells] : rows->rows) {
        const auto number = [&, row = row](const char* column) { return context.tables.number(table, row, column); };
        if (number("league") == league)
            prizes.push_back({number("from"), number("to"), {number("item"), number("item_sum")}});
    }
    return prizes;
}

static WeekRankReward prizeOfPlace(Context& context, int league, int place) {
    for (const WeekRankReward& one : prizesOfLeague(context, league))
        if (one.minRank <= place && place <= one.maxRank) return one;
    return {};
}

static int leagueOf(Context& context, int rank) {
    return context.tables.number("rank_mobile", rank, "group");
}

// ---- Joining a group

static void createWeekGroup(Context& context, const std::string& name, const Player& first) {
    constexpr int candidates = 150;
    const int league = leagueOf(context, first.rank);
    WeekGroupBook& group = context.book<WeekGroupBook>(name);
    group = {context.week(), league};
    for (const std::string& id : residentsNear(context, first.cup, candidates))
        if (leagueOf(context, context.readBook<Player>(id).rank) == league &&
            static_cast<int>(group.residents.size()) < context.tables.parameter(playersInAGroup))
            group.residents.push_back(id);
    context.lists.set("week groups", name, 0);
}

// Removes the resident with the fewest points, which changes the places of the others least.
static void makeRoomInGroup(Context& context, WeekGroupBook& group) {
    const std::vector<WeekSeat> all = standings(context, group);
    const auto last =
        std::ranges::find_if(all.rbegin(), all.rend(), [](const WeekSeat& seat) { return isResident(seat.player); });
    if (last != all.rend()) std::erase(group.residents, last->player);
}

static void joinWeekRanking(Context& context, const Player& player) {
    const Season season(context);
    if (season.status != EWeekRankStatus::Starting || isResident(player.id) ||
        player.rank < context.tables.parameter(rankToTakePart) ||
        context.readBook<WeekBook>(player.id).week == season.week)
        return;
    const size_t size = static_cast<size_t>(std::max(context.tables.parameter(playersInAGroup), 1));
    WeekDoorBook& door = context.book<WeekDoorBook>("league " + std::to_string(leagueOf(context, player.rank)));
    if (door.week != season.week || context.readBook<WeekGroupBook>(door.group).people.size() >= size) {
        door = {season.week, "week group " + std::to_string(context.lists.next("week group"))};
        createWeekGroup(context, door.group, player);
    }
    WeekGroupBook& group = context.book<WeekGroupBook>(door.group);
    if (group.people.size() + group.residents.size() >= size) makeRoomInGroup(context, group);
    group.people.push_back({player.id, 0, context.seconds()});
    context.book<WeekBook>(player.id) = {season.week, door.group};
}

// Returns null if the player doesn't take part this week.
static WeekSeat* weekSeatOf(Context& context, const std::string& playerId) {
    const WeekBook& mine = context.readBook<WeekBook>(playerId);
    if (mine.week != context.week()) return nullptr;
    std::vector<WeekSeat>& people = context.book<WeekGroupBook>(mine.group).people;
    const auto seat = std::ranges::find(people, playerId, &WeekSeat::player);
    return seat == people.end() ? nullptr : &*seat;
}

static void addPoints(Context& context, WeekSeat& seat, int points) {
    seat.points = std::max(seat.points + points, 0);
    seat.since = context.seconds();
}

// ---- What the client is sent

static EWeekRankUserStatus statusOf(const Season& season, const WeekSeat* seat) {
    if (!seat) return EWeekRankUserStatus::NotJoin;
    if (season.status != EWeekRankStatus::Rewarding) return EWeekRankUserStatus::Joined;
    return seat->isPaid ? EWeekRankUserStatus::Rewarded : EWeekRankUserStatus::Rewarding;
}

template <class Reply>
static std::vector<WeekSeat> fillWeekStatus(Context& context, const Player& player, Reply& reply) {
    const Season season(context);
    reply.weekRankId = season.week;
    reply.weekRankStatus = season.status;
    reply.weekRankStatusRemainTime = season.left;
    reply.currentRankGroup = leagueOf(context, player.rank);
    reply.currentWinPoint = context.tables.parameter(pointsForAWin);
    reply.currentLosePoint = -context.tables.parameter(pointsForALoss);
    const WeekBook& mine = context.readBook<WeekBook>(player.id);
    // Last week's reward was collected or sent by mail, so the client has nothing to offer.
    if (mine.week == season.week - 1) reply.lastStatus = EWeekRankUserStatus::Rewarded;
    const WeekSeat* seat = weekSeatOf(context, player.id);
    reply.currentStatus = statusOf(season, seat);
    if (!seat) return {};
    const WeekGroupBook& group = context.readBook<WeekGroupBook>(mine.group);
    std::vector<WeekSeat> all = standings(context, group);
    reply.currentRank = static_cast<int>(std::ranges::find(all, player.id, &WeekSeat::player) - all.begin()) + 1;
    reply.currentPoint = seat->points;
    reply.currentRankGroup = group.league;
    reply.reward = prizeOfPlace(context, group.league, reply.currentRank);
    return all;
}

static void sendWeekRanking(Context& context) {
    GC_WeekRank_Data_Rspd& reply = context.reply<GC_WeekRank_Data_Rspd>();
    for (const WeekSeat& seat : fillWeekStatus(context, *context.player, reply))
        reply.rankList.push_back(rankingRow(context, seat.player, seat.points));
}

static void joinAndSendWeekRanking(Context& context, const CG_WeekRank_Data_Rqst& request) {
    joinWeekRanking(context, *context.player);
    sendWeekRanking(context);
}
static const Handles<&joinAndSendWeekRanking> season;

static void joinAtLogin(Context& context) {
    joinWeekRanking(context, *context.player);
    fillWeekStatus(context, *context.player, context.reply<GC_WeekRank_UserData_Rspd>());
}
static const AtLogin weekRankingAtLogin{&joinAtLogin, 10};

static void sendPrizesOfLeague(Context& context, const CG_WeekRank_Config_Rqst& request) {
    context.reply<GC_WeekRank_Config_Rspd>().rewardList = prizesOfLeague(context, request.currentRankGroup);
}
static const Handles<&sendPrizesOfLeague> showingPrizes;

// ---- Fights

static void addPointsForFight(Context& context, const FightEnd& end) {
    const FightOutcome& fight = end.fight;
    const Season season(context);
    if (fight.type != EMatchType::Fight || fight.result.friendFight || season.status == EWeekRankStatus::Rewarding ||
        fight.endedAt < season.begin || fight.endedAt >= season.end)
        return;
    joinWeekRanking(context, end.player);
    WeekSeat* seat = weekSeatOf(context, end.player.id);
    if (!seat) return;
    addPoints(context, *seat,
              fight.result.isWin ? context.tables.parameter(pointsForAWin) : -context.tables.parameter(pointsForALoss));
    fillWeekStatus(context, end.player, context.pushTo<GC_WeekRank_UserData_Rspd>(end.player.id));
}
static const AtFightEnd pointsOfFights{&addPointsForFight};

// ---- Prizes

static void collectPrize(Context& context, const CG_WeekRank_Reward_Rqst& request) {
    WeekSeat* seat = weekSeatOf(context, context.player->id);
    if (statusOf(Season(context), seat) != EWeekRankUserStatus::Rewarding) {
        context.refuse<GC_WeekRank_Reward_Rspd>(EServerError::Refused, "There is no weekly reward to collect now");
        return sendWeekRanking(context);
    }
    GC_WeekRank_Data_Rspd now;
    fillWeekStatus(context, *context.player, now);
    seat->isPaid = 1;
    context.reply<GC_WeekRank_Reward_Rspd>().rewardList = reward(context, *context.player, {now.reward.reward}).items;
    sendWeekRanking(context);
}
static const Handles<&collectPrize> collectingPrize;

static void sendWeekPrizes(Context& context, const std::string& name) {
    constexpr int mailRow = 25;
    const WeekGroupBook& group = context.readBook<WeekGroupBook>(name);
    // This group was created in the new week, just before endWeek() renamed the list: it belongs to the new list.
    if (group.week == context.week()) return context.lists.set("week groups", name, 0);
    int place = 0;
    for (const WeekSeat& seat : standings(context, group)) {
        const OneItem prize = prizeOfPlace(context, group.league, ++place).reward;
        if (!isResident(seat.player) && !seat.isPaid && prize.count > 0)
            post(context, seat.player, {.row = mailRow, .values = {std::to_string(place)}, .gifts = {prize}});
    }
    context.players.erase(name);
}
static const Job<&sendWeekPrizes> sendingPrizes{"week prizes"};

static void endWeek(Context& context) {
    context.lists.rename("week groups", "last week groups");
    context.scheduleForAll("week prizes", context.seconds(), "last week groups");
}
static const Job<&endWeek> weeks{"week", server::week};

// The debug command "points 50" adds points in the current season.
static void pointsDebugCommand(Context& context, const std::string& name, int points, bool& known) {
    if (name != "points") return;
    joinWeekRanking(context, *context.player);
    if (WeekSeat* seat = weekSeatOf(context, context.player->id)) {
        addPoints(context, *seat, points);
        fillWeekStatus(context, *context.player, context.reply<GC_WeekRank_UserData_Rspd>());
        known = true;
    }
}
static const DebugCommand pointsDebug{&pointsDebugCommand};

}  // namespace server
