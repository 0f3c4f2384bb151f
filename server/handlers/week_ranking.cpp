/*
 * Gives each player a seat in a group of their league, keeps their points, and works out positions
 * and prizes on demand. joinWeekRanking is called at login, when the ranking is opened, after a
 * fight and by the debug command, and leaves players who have a seat this week alone. Only
 * players' points are stored: sortedSeats recomputes the residents' points and the order on each
 * call. fillWeekRankingStatus builds the state for replies and for claiming a prize. A job
 * scheduled with each group mails uncollected prizes, then deletes the group.
 */
#include <algorithm>
#include <cmath>

#include "server/handlers/mail.h"
#include "server/handlers/rankings.h"
#include "server/handlers/rewards.h"
#include "server/job.h"
#include "server/match/outcome.h"
#include "server/residents.h"

// The week ranking. Players of the same league compete for points in small groups, which are filled up with residents
// (simulated players). Fights count on the first six days. Players collect their prizes on the seventh, or get them by
// mail.
namespace server {

// The numbers in braces are keys for tables.parameter, not amounts: a win brings whatever the
// table holds under 50329.
static constexpr Parameter rankToTakePart{41}, pointsForAWin{50329}, pointsForALoss{50330}, playersInAGroup{50331};

namespace {
struct WeekSeat {
    std::string player;
    int points = 0;
    int since = 0;  // Unix second of the last change; the earlier one wins a tie
    int isPaid = 0;
    FIELDS(WeekSeat, player, points, since, isPaid)
};
struct WeekGroupBook {
    // Both are fixed when the group is created. The week lets the mailing job score the right days
    // later, and the league still decides the prizes if a member's rank changes.
    int week = 0, league = 0;
    std::vector<WeekSeat> people;
    std::vector<std::string> residents;  // replaced one by one as players join
    FIELDS(WeekGroupBook, week, league, people, residents)
};
// The group that the league's next player will join.
struct WeekDoorBook {
    int week = 0;
    std::string group;
    FIELDS(WeekDoorBook, week, group)
};
// The player's group in the latest week in which they took part.
struct WeekBook {
    // Shows joinWeekRanking that the player has a seat. The group may be deleted after its week,
    // so read it only if this is the current week.
    int week = 0;
    std::string group;
    FIELDS(WeekBook, week, group)
};

// Prizes are paid ten minutes after the last fights, because a client may request a result late.
constexpr int fightingSeconds = 6 * day, lateResultSeconds = 10 * 60;

struct RankingWeek {
    explicit RankingWeek(const Context& context) : RankingWeek(context.week(), context.seconds()) {}
    // Unix day 0 was a Thursday, so subtracting 3 makes weeks begin on Monday: week 1 begins on
    // day 7 * 1 - 3 = 4, which is 5 January 1970.
    RankingWeek(int number, int now) : week(number), begin((7 * number - 3) * day), end(begin + fightingSeconds) {
        const int paysFrom = end + lateResultSeconds;
        // Six days of fights are followed by ten minutes for late results and then the time for
        // collecting. A second that equals a limit belongs to the later phase.
        status = now < end        ? EWeekRankStatus::Starting
                 : now < paysFrom ? EWeekRankStatus::Calculating
                                  : EWeekRankStatus::Rewarding;
        // Seconds until the next phase or, in the last phase, until the next week. server::week is
        // a length; plain week would be the member.
        left = (now < end ? end : now < paysFrom ? paysFrom : begin + server::week) - now;
    }
    int week, begin, end, left;
    EWeekRankStatus status;
};
}  // namespace

// ---- Standings

// Returns the resident's points until now. Some residents play forty fights a day and others hardly one, so that every
// player has rivals who play as often as they do.
static WeekSeat simulateResidentSeat(Context& context, const std::string& id, const RankingWeek& rankingWeek) {
    constexpr double maxFightsPerDay = 45, spread = 4.1;
    constexpr int sessionsADay = 6;
    // Points of residents aren't stored. The dice are made from the id and the week or hour, and
    // the ranking relies on each call replaying the same fights.
    fight::Dice life = residentDice(id, "season", rankingWeek.week);
    // The exponential makes busy residents rare. A roll of 0 gives 45 fights a day, or 7.5 a
    // session; a roll of 500 gives 45 * exp(-2.05), about 5.8 a day, or 0.97 a session.
    const double fightsEach = maxFightsPerDay * std::exp(-spread * life.roll(1000) / 1000.0) / sessionsADay;
    WeekSeat seat{id};
    // Stops when the fights end, so that residents' points stand still while prizes are collected
    // or mailed.
    const int until = std::min(context.seconds(), rankingWeek.end);
    for (int at = rankingWeek.begin + life.roll(hour); at < until; at += hour) {
        fight::Dice dice = residentDice(id, "points", at / hour);
        // 24 / 6 = 4, so about one hour in four has a session, which makes six a day on average.
        if (dice.roll(24 / sessionsADay) != 0) continue;
        // The random fraction keeps the average right although fights are whole: 0.97 becomes 1
        // with a roll of 500, but 0 with a roll of 10.
        const int fights = static_cast<int>(fightsEach + dice.roll(1000) / 1000.0);
        if (fights > 0) seat.since = at;
        for (int i = 0; i < fights; ++i)
            seat.points = std::max(seat.points + (dice.roll(2) == 0 ? context.tables.parameter(pointsForAWin)
                                                                    : -context.tables.parameter(pointsForALoss)),
                                   0);
    }
    return seat;
}

static std::vector<WeekSeat> sortedSeats(Context& context, const WeekGroupBook& group) {
    // Uses the group's week, not the current one, because the mailing job runs when that week is
    // over.
    const RankingWeek rankingWeek(group.week, context.seconds());
    std::vector<WeekSeat> all = group.people;
    for (const std::string& id : group.residents) all.push_back(simulateResidentSeat(context, id, rankingWeek));
    // Seats with equal points and times keep their order, so players come before residents.
    std::ranges::stable_sort(all, [](const WeekSeat& one, const WeekSeat& other) {
        return one.points != other.points ? one.points > other.points : one.since < other.since;
    });
    return all;
}

static std::vector<WeekRankReward> leaguePrizes(Context& context, int league) {
    constexpr const char* table = "week_ranking";
    std::vector<WeekRankReward> prizes;
    for (const auto& [row, cells] : context.tables.rows(table)) {
        const auto number = [&, row = row](const char* column) { return context.tables.number(table, row, column); };
        if (number("league") == league)
            prizes.push_back({number("from"), number("to"), {number("item"), number("item_sum")}});
    }
    return prizes;
}

static WeekRankReward prizeForPosition(Context& context, int league, int position) {
    // Both ends of a range count: a row from 4 to 10 covers positions 4 and 10. The first match
    // wins, and a position outside all rows gets an empty prize.
    for (const WeekRankReward& one : leaguePrizes(context, league))
        if (one.minRank <= position && position <= one.maxRank) return one;
    return {};
}

static int leagueOfRank(Context& context, int rank) {
    return context.tables.number("rank_mobile", rank, "group");
}

// ---- Joining a group

static void createWeekGroup(Context& context, const std::string& name, const Player& first) {
    constexpr int candidates = 150;
    const int league = leagueOfRank(context, first.rank);
    WeekGroupBook& group = context.editBook<WeekGroupBook>(name);
    group = {context.week(), league};
    // Keeps only residents of the first player's league. If too few match, the group starts
    // smaller, and later players fill the empty places before a resident has to go.
    for (const std::string& id : residentsNearCups(context, first.cup, candidates))
        if (leagueOfRank(context, context.readBook<Player>(id).rank) == league &&
            static_cast<int>(group.residents.size()) < context.tables.parameter(playersInAGroup))
            group.residents.push_back(id);
    // Due when the next week starts, so that players have the seventh day to collect. The job's
    // name must equal the one registered with mailWeekRankingPrizes.
    context.schedule("week prizes", periodStart(server::week, context.seconds()) + server::week, name);
}

// Removes the resident with the fewest points, because this changes the fewest positions.
static void removeLastResident(Context& context, WeekGroupBook& group) {
    const std::vector<WeekSeat> all = sortedSeats(context, group);
    // Searches from the bottom up and passes over players, who are never removed. A group without
    // residents stays as it is.
    const auto last =
        std::ranges::find_if(all.rbegin(), all.rend(), [](const WeekSeat& seat) { return isResident(seat.player); });
    if (last != all.rend()) std::erase(group.residents, last->player);
}

static void joinWeekRanking(Context& context, const Player& player) {
    const RankingWeek rankingWeek(context);
    // Seats are given only while fights count, so a late result can't open one. The last test lets
    // callers repeat this call without adding a second seat.
    if (rankingWeek.status != EWeekRankStatus::Starting || isResident(player.id) ||
        player.rank < context.tables.parameter(rankToTakePart) ||
        context.readBook<WeekBook>(player.id).week == rankingWeek.week)
        return;
    // At least 1, because with 0 even a new group would count as full.
    const size_t size = static_cast<size_t>(std::max(context.tables.parameter(playersInAGroup), 1));
    WeekDoorBook& door = context.editBook<WeekDoorBook>("league " + std::to_string(leagueOfRank(context, player.rank)));
    // Only players make a group full. With a size of 30, a new group gets up to 30 residents; the
    // first player replaces one of them (1 + 29), and the group stays open until it has 30
    // players.
    if (door.week != rankingWeek.week || context.readBook<WeekGroupBook>(door.group).people.size() >= size) {
        door = {rankingWeek.week, "week group " + std::to_string(context.lists.nextNumber("week group"))};
        createWeekGroup(context, door.group, player);
    }
    WeekGroupBook& group = context.editBook<WeekGroupBook>(door.group);
    if (group.people.size() + group.residents.size() >= size) removeLastResident(context, group);
    group.people.push_back({player.id, 0, context.seconds()});
    context.editBook<WeekBook>(player.id) = {rankingWeek.week, door.group};
}

// Returns null if the player doesn't take part this week.
static WeekSeat* findWeekSeat(Context& context, const std::string& playerId) {
    const WeekBook& mine = context.readBook<WeekBook>(playerId);
    if (mine.week != context.week()) return nullptr;
    // Opened for editing because callers change the seat through the returned pointer. Adding a
    // member can move the vector's elements, so join first and find the seat afterwards.
    std::vector<WeekSeat>& people = context.editBook<WeekGroupBook>(mine.group).people;
    const auto seat = std::ranges::find(people, playerId, &WeekSeat::player);
    return seat == people.end() ? nullptr : &*seat;
}

static void addWeekPoints(Context& context, WeekSeat& seat, int points) {
    // With 10 points and a change of -15, the seat drops to 0 and gets a new time. The next loss
    // changes nothing, so it keeps that time for ties.
    const int newPoints = std::max(seat.points + points, 0);
    if (newPoints == seat.points) return;
    seat.points = newPoints;
    seat.since = context.seconds();
}

// ---- What the client is sent

static EWeekRankUserStatus playerRankingStatus(const RankingWeek& rankingWeek, const WeekSeat* seat) {
    if (!seat) return EWeekRankUserStatus::NotJoin;
    if (rankingWeek.status != EWeekRankStatus::Rewarding) return EWeekRankUserStatus::Joined;
    return seat->isPaid ? EWeekRankUserStatus::Rewarded : EWeekRankUserStatus::Rewarding;
}

template <class Reply>
static std::vector<WeekSeat> fillWeekRankingStatus(Context& context, const Player& player, Reply& reply) {
    const RankingWeek rankingWeek(context);
    reply.weekRankId = rankingWeek.week;
    reply.weekRankStatus = rankingWeek.status;
    reply.weekRankStatusRemainTime = rankingWeek.left;
    // This league, taken from the present rank, is for players without a seat. For the others, the
    // league of their group replaces it below.
    reply.currentRankGroup = leagueOfRank(context, player.rank);
    reply.currentWinPoint = context.tables.parameter(pointsForAWin);
    reply.currentLosePoint = -context.tables.parameter(pointsForALoss);
    const WeekBook& mine = context.readBook<WeekBook>(player.id);
    // Last week's prize was collected or sent by mail, so the client needn't offer it.
    if (mine.week == rankingWeek.week - 1) reply.lastStatus = EWeekRankUserStatus::Rewarded;
    const WeekSeat* seat = findWeekSeat(context, player.id);
    reply.currentStatus = playerRankingStatus(rankingWeek, seat);
    if (!seat) return {};
    const WeekGroupBook& group = context.readBook<WeekGroupBook>(mine.group);
    std::vector<WeekSeat> all = sortedSeats(context, group);
    // Positions start at 1 and include residents. The search succeeds because findWeekSeat has
    // found the player in the same group.
    reply.currentRank = static_cast<int>(std::ranges::find(all, player.id, &WeekSeat::player) - all.begin()) + 1;
    reply.currentPoint = seat->points;
    reply.currentRankGroup = group.league;
    reply.reward = prizeForPosition(context, group.league, reply.currentRank);
    return all;
}

static void sendWeekRanking(Context& context) {
    GC_WeekRank_Data_Rspd& reply = context.reply<GC_WeekRank_Data_Rspd>();
    for (const WeekSeat& seat : fillWeekRankingStatus(context, *context.player, reply))
        reply.rankList.push_back(rankingRow(context, seat.player, seat.points));
}

static void joinAndSendWeekRanking(Context& context, const CG_WeekRank_Data_Rqst& request) {
    joinWeekRanking(context, *context.player);
    sendWeekRanking(context);
}
static const RegisterHandler<&joinAndSendWeekRanking> joinAndSendWeekRankingHandler;

static void joinWeekRankingAtLogin(Context& context) {
    joinWeekRanking(context, *context.player);
    fillWeekRankingStatus(context, *context.player, context.reply<GC_WeekRank_UserData_Rspd>());
}
static const AtLogin joinWeekRankingAtLoginHook{&joinWeekRankingAtLogin, 10};

static void sendLeaguePrizes(Context& context, const CG_WeekRank_Config_Rqst& request) {
    context.reply<GC_WeekRank_Config_Rspd>().rewardList = leaguePrizes(context, request.currentRankGroup);
}
static const RegisterHandler<&sendLeaguePrizes> sendLeaguePrizesHandler;

// ---- Fights

static void addWeekPointsForFight(Context& context, const RewardedFight& paid) {
    const FightOutcome& fight = paid.fight;
    const RankingWeek rankingWeek(context);
    // What counts is when a fight ended, not when its result arrives: one that ended a minute
    // before the limit and arrives five minutes after it still counts. Once prizes can be
    // collected, results are ignored, because positions must stand still.
    if (fight.type != EMatchType::Fight || fight.result.friendFight ||
        rankingWeek.status == EWeekRankStatus::Rewarding || fight.endedAt < rankingWeek.begin ||
        fight.endedAt >= rankingWeek.end)
        return;
    joinWeekRanking(context, paid.player);
    WeekSeat* seat = findWeekSeat(context, paid.player.id);
    if (!seat) return;
    addWeekPoints(
        context, *seat,
        fight.result.isWin ? context.tables.parameter(pointsForAWin) : -context.tables.parameter(pointsForALoss));
    fillWeekRankingStatus(context, paid.player, context.pushTo<GC_WeekRank_UserData_Rspd>(paid.player.id));
}
static const AtFightRewarded addWeekPointsForFightHook{&addWeekPointsForFight};

// ---- Prizes

static void claimWeekRankingPrize(Context& context, const CG_WeekRank_Reward_Rqst& request) {
    WeekSeat* seat = findWeekSeat(context, context.player->id);
    // A player without a seat is refused here too, so seat isn't null below.
    if (playerRankingStatus(RankingWeek(context), seat) != EWeekRankUserStatus::Rewarding) {
        context.refuse<GC_WeekRank_Reward_Rspd>(EServerError::Refused,
                                                "There is no weekly reward to collect right now");
        return sendWeekRanking(context);
    }
    // This message is never sent; it only serves to get the prize for the player's position.
    GC_WeekRank_Data_Rspd now;
    fillWeekRankingStatus(context, *context.player, now);
    // Set before the ranking is sent, so that the client sees the prize as collected. It also
    // keeps the job from mailing the prize again.
    seat->isPaid = 1;
    context.reply<GC_WeekRank_Reward_Rspd>().rewardList =
        giveReward(context, *context.player, {now.reward.reward}).items;
    sendWeekRanking(context);
}
static const RegisterHandler<&claimWeekRankingPrize> claimWeekRankingPrizeHandler;

static void mailWeekRankingPrizes(Context& context, const std::string& name) {
    constexpr int mailRow = 25;
    const WeekGroupBook& group = context.readBook<WeekGroupBook>(name);
    int position = 0;
    // Residents get no mail but take up positions, so the count rises for each seat.
    for (const WeekSeat& seat : sortedSeats(context, group)) {
        const OneItem prize = prizeForPosition(context, group.league, ++position).reward;
        if (!isResident(seat.player) && !seat.isPaid && prize.count > 0)
            sendMail(context, seat.player, {.row = mailRow, .values = {std::to_string(position)}, .gifts = {prize}});
    }
    // Comes last because group refers to this record. Players' WeekBooks may still name it, but
    // findWeekSeat compares the week before it reads a group.
    context.players.eraseRecords(name);
}
static const Job<&mailWeekRankingPrizes> mailWeekRankingPrizesJob{"week prizes"};

// The debug command "points 50" adds points in the current week.
static void runPointsCommand(Context& context, const std::string& name, int points, bool& isHandled) {
    if (name != "points") return;
    joinWeekRanking(context, *context.player);
    // Players with a seat can use this on the seventh day too. Without a seat, the command counts
    // as not handled.
    if (WeekSeat* seat = findWeekSeat(context, context.player->id)) {
        addWeekPoints(context, *seat, points);
        fillWeekRankingStatus(context, *context.player, context.reply<GC_WeekRank_UserData_Rspd>());
        isHandled = true;
    }
}
static const DebugCommand runPointsCommandHook{&runPointsCommand};

}  // namespace server
