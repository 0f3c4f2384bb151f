#include <algorithm>
#include <cmath>

#include "server/due.h"
#include "server/handlers/mail.h"
#include "server/handlers/rankings.h"
#include "server/handlers/rewards.h"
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
    explicit Season(const Visit& visit) : Season(visit.week(), visit.seconds()) {}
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
static WeekSeat simulateResident(Visit& visit, const std::string& id, const Season& season) {
    constexpr double most = 45, spread = 4.1;
    constexpr int sessionsADay = 6;
    fight::Dice life = residentDice(id, "season", season.week);
    const double fightsEach = most * std::exp(-spread * life.roll(1000) / 1000.0) / sessionsADay;
    WeekSeat seat{id};
    const int until = std::min(visit.seconds(), season.end);
    for (int at = season.begin + life.roll(hour); at < until; at += hour) {
        fight::Dice dice = residentDice(id, "points", at / hour);
        if (dice.roll(24 / sessionsADay) != 0) continue;
        const int fights = static_cast<int>(fightsEach + dice.roll(1000) / 1000.0);
        if (fights > 0) seat.since = at;
        for (int i = 0; i < fights; ++i)
            seat.points = std::max(seat.points + (dice.roll(2) == 0 ? visit.tables.parameter(pointsForAWin)
                                                                    : -visit.tables.parameter(pointsForALoss)),
                                   0);
    }
    return seat;
}

static std::vector<WeekSeat> standings(Visit& visit, const WeekGroupBook& group) {
    const Season season(group.week, visit.seconds());
    std::vector<WeekSeat> all = group.people;
    for (const std::string& id : group.residents) all.push_back(simulateResident(visit, id, season));
    std::ranges::stable_sort(all, [](const WeekSeat& one, const WeekSeat& other) {
        return one.points != other.points ? one.points > other.points : one.since < other.since;
    });
    return all;
}

static std::vector<WeekRankReward> prizesOfLeague(Visit& visit, int league) {
    constexpr const char* table = "week_ranking";
    std::vector<WeekRankReward> prizes;
    const Tables::Table* rows = visit.tables.find(table);
    if (!rows) return prizes;
    for (const auto& [row, cells] : rows->rows) {
        const auto number = [&, row = row](const char* column) { return visit.tables.number(table, row, column); };
        if (number("league") == league)
            prizes.push_back({number("from"), number("to"), {number("item"), number("item_sum")}});
    }
    return prizes;
}

static WeekRankReward prizeOfPlace(Visit& visit, int league, int place) {
    for (const WeekRankReward& one : prizesOfLeague(visit, league))
        if (one.minRank <= place && place <= one.maxRank) return one;
    return {};
}

static int leagueOf(Visit& visit, int rank) {
    return visit.tables.number("rank_mobile", rank, "group");
}

// ---- Joining a group

static void createWeekGroup(Visit& visit, const std::string& name, const Player& first) {
    constexpr int candidates = 150;
    const int league = leagueOf(visit, first.rank);
    WeekGroupBook& group = visit.book<WeekGroupBook>(name);
    group = {visit.week(), league};
    for (const std::string& id : residentsNear(visit, first.cup, candidates))
        if (leagueOf(visit, visit.look<Player>(id).rank) == league &&
            static_cast<int>(group.residents.size()) < visit.tables.parameter(playersInAGroup))
            group.residents.push_back(id);
    visit.lists.set("week groups", name, 0);
}

// Removes the resident with the fewest points, which changes the places of the others least.
static void makeRoomInGroup(Visit& visit, WeekGroupBook& group) {
    const std::vector<WeekSeat> all = standings(visit, group);
    const auto last =
        std::ranges::find_if(all.rbegin(), all.rend(), [](const WeekSeat& seat) { return isResident(seat.player); });
    if (last != all.rend()) std::erase(group.residents, last->player);
}

static void joinWeekRanking(Visit& visit, const Player& player) {
    const Season season(visit);
    if (season.status != EWeekRankStatus::Starting || isResident(player.id) ||
        player.rank < visit.tables.parameter(rankToTakePart) || visit.look<WeekBook>(player.id).week == season.week)
        return;
    const size_t size = static_cast<size_t>(std::max(visit.tables.parameter(playersInAGroup), 1));
    WeekDoorBook& door = visit.book<WeekDoorBook>("league " + std::to_string(leagueOf(visit, player.rank)));
    if (door.week != season.week || visit.look<WeekGroupBook>(door.group).people.size() >= size) {
        door = {season.week, "week group " + std::to_string(visit.lists.next("week group"))};
        createWeekGroup(visit, door.group, player);
    }
    WeekGroupBook& group = visit.book<WeekGroupBook>(door.group);
    if (group.people.size() + group.residents.size() >= size) makeRoomInGroup(visit, group);
    group.people.push_back({player.id, 0, visit.seconds()});
    visit.book<WeekBook>(player.id) = {season.week, door.group};
}

// Returns null if the player doesn't take part this week.
static WeekSeat* weekSeatOf(Visit& visit, const std::string& playerId) {
    const WeekBook& mine = visit.look<WeekBook>(playerId);
    if (mine.week != visit.week()) return nullptr;
    std::vector<WeekSeat>& people = visit.book<WeekGroupBook>(mine.group).people;
    const auto seat = std::ranges::find(people, playerId, &WeekSeat::player);
    return seat == people.end() ? nullptr : &*seat;
}

static void addPoints(Visit& visit, WeekSeat& seat, int points) {
    seat.points = std::max(seat.points + points, 0);
    seat.since = visit.seconds();
}

// ---- What the client is sent

static EWeekRankUserStatus statusOf(const Season& season, const WeekSeat* seat) {
    if (!seat) return EWeekRankUserStatus::NotJoin;
    if (season.status != EWeekRankStatus::Rewarding) return EWeekRankUserStatus::Joined;
    return seat->isPaid ? EWeekRankUserStatus::Rewarded : EWeekRankUserStatus::Rewarding;
}

template <class Reply>
static std::vector<WeekSeat> fillWeekStatus(Visit& visit, const Player& player, Reply& reply) {
    const Season season(visit);
    reply.weekRankId = season.week;
    reply.weekRankStatus = season.status;
    reply.weekRankStatusRemainTime = season.left;
    reply.currentRankGroup = leagueOf(visit, player.rank);
    reply.currentWinPoint = visit.tables.parameter(pointsForAWin);
    reply.currentLosePoint = -visit.tables.parameter(pointsForALoss);
    const WeekBook& mine = visit.look<WeekBook>(player.id);
    // Last week's reward was collected or sent by mail, so the client has nothing to offer.
    if (mine.week == season.week - 1) reply.lastStatus = EWeekRankUserStatus::Rewarded;
    const WeekSeat* seat = weekSeatOf(visit, player.id);
    reply.currentStatus = statusOf(season, seat);
    if (!seat) return {};
    const WeekGroupBook& group = visit.look<WeekGroupBook>(mine.group);
    std::vector<WeekSeat> all = standings(visit, group);
    reply.currentRank = static_cast<int>(std::ranges::find(all, player.id, &WeekSeat::player) - all.begin()) + 1;
    reply.currentPoint = seat->points;
    reply.currentRankGroup = group.league;
    reply.reward = prizeOfPlace(visit, group.league, reply.currentRank);
    return all;
}

static void sendWeekRanking(Visit& visit) {
    GC_WeekRank_Data_Rspd& reply = visit.answer<GC_WeekRank_Data_Rspd>();
    for (const WeekSeat& seat : fillWeekStatus(visit, *visit.player, reply))
        reply.rankList.push_back(rankingRow(visit, seat.player, seat.points));
}

static void joinAndSendWeekRanking(Visit& visit, const CG_WeekRank_Data_Rqst& request) {
    joinWeekRanking(visit, *visit.player);
    sendWeekRanking(visit);
}
static const Handles<&joinAndSendWeekRanking> season;

static void joinAtLogin(Visit& visit) {
    joinWeekRanking(visit, *visit.player);
    fillWeekStatus(visit, *visit.player, visit.answer<GC_WeekRank_UserData_Rspd>());
}
static const AtLogin weekRankingAtLogin{&joinAtLogin, 10};

static void sendPrizesOfLeague(Visit& visit, const CG_WeekRank_Config_Rqst& request) {
    visit.answer<GC_WeekRank_Config_Rspd>().rewardList = prizesOfLeague(visit, request.currentRankGroup);
}
static const Handles<&sendPrizesOfLeague> showingPrizes;

// ---- Fights

static void addPointsForFight(Visit& visit, const FightEnd& end) {
    const FightOutcome& fight = end.fight;
    const Season season(visit);
    if (fight.type != EMatchType::Fight || fight.result.friendFight || season.status == EWeekRankStatus::Rewarding ||
        fight.endedAt < season.begin || fight.endedAt >= season.end)
        return;
    joinWeekRanking(visit, end.player);
    WeekSeat* seat = weekSeatOf(visit, end.player.id);
    if (!seat) return;
    addPoints(visit, *seat,
              fight.result.isWin ? visit.tables.parameter(pointsForAWin) : -visit.tables.parameter(pointsForALoss));
    fillWeekStatus(visit, end.player, visit.tell<GC_WeekRank_UserData_Rspd>(end.player.id));
}
static const AtFightEnd pointsOfFights{&addPointsForFight};

// ---- Prizes

static void collectPrize(Visit& visit, const CG_WeekRank_Reward_Rqst& request) {
    WeekSeat* seat = weekSeatOf(visit, visit.player->id);
    if (statusOf(Season(visit), seat) != EWeekRankUserStatus::Rewarding) {
        visit.refuse<GC_WeekRank_Reward_Rspd>(EServerError::Refused, "There is no weekly reward to collect now");
        return sendWeekRanking(visit);
    }
    GC_WeekRank_Data_Rspd now;
    fillWeekStatus(visit, *visit.player, now);
    seat->isPaid = 1;
    visit.answer<GC_WeekRank_Reward_Rspd>().rewardList = reward(visit, *visit.player, {now.reward.reward}).items;
    sendWeekRanking(visit);
}
static const Handles<&collectPrize> collectingPrize;

static void sendWeekPrizes(Visit& visit, const std::string& name) {
    constexpr int mailRow = 25;
    const WeekGroupBook& group = visit.look<WeekGroupBook>(name);
    // This group was created in the new week, just before endWeek() renamed the list: it belongs to the new list.
    if (group.week == visit.week()) return visit.lists.set("week groups", name, 0);
    int place = 0;
    for (const WeekSeat& seat : standings(visit, group)) {
        const OneItem prize = prizeOfPlace(visit, group.league, ++place).reward;
        if (!isResident(seat.player) && !seat.isPaid && prize.count > 0)
            post(visit, seat.player, {.row = mailRow, .values = {std::to_string(place)}, .gifts = {prize}});
    }
    visit.players.erase(name);
}
static const Due<&sendWeekPrizes> sendingPrizes{"week prizes"};

static void endWeek(Visit& visit) {
    visit.lists.rename("week groups", "last week groups");
    visit.dueForAll("week prizes", visit.seconds(), "last week groups");
}
static const Due<&endWeek> weeks{"week", server::week};

// The debug command "points 50" adds points in the current season.
static void pointsDebugCommand(Visit& visit, const std::string& name, int points, bool& known) {
    if (name != "points") return;
    joinWeekRanking(visit, *visit.player);
    if (WeekSeat* seat = weekSeatOf(visit, visit.player->id)) {
        addPoints(visit, *seat, points);
        fillWeekStatus(visit, *visit.player, visit.answer<GC_WeekRank_UserData_Rspd>());
        known = true;
    }
}
static const DebugCommand pointsDebug{&pointsDebugCommand};

}  // namespace server
