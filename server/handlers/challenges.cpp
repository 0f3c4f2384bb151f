// Runs of fights that are played for rewards of their own: begun for a fee, counted with each fight, and paid at their
// end or by each win.
#include "server/handlers/challenges.h"

#include <algorithm>
#include <optional>

#include "server/handlers/activities.h"
#include "server/handlers/mail.h"
#include "server/handlers/rewards.h"
#include "server/job.h"

namespace server {

static constexpr Parameter runsADay{50338}, modesFromRank{94}, lossesInModes{50323}, gemsForAnotherRun{50324},
    daysBetweenModes{50325}, winsInModes{50336}, daysOfAMode{50337};

static constexpr EMatchType timedModes[] = {EMatchType::Mirror, EMatchType::MysteryHero, EMatchType::ChooseHero};
static const char* const prizeTable = "events_mobile";

namespace {
struct Terms {
    Parameter rank, fee, losses, wins;
    int firstChest;  // for no win; the next ones follow it
};
// The timed mode that is open.
struct OpenMode {
    int season = 0;
    EMatchType type = EMatchType::Fight;
    int begins = 0, ends = 0;  // Unix seconds
};
}  // namespace

static const Terms& termsOf(EChallengeType type) {
    static constexpr Terms common{Parameter{55}, Parameter{56}, Parameter{59}, Parameter{60}, 19100},
        final{Parameter{67}, Parameter{68}, Parameter{71}, Parameter{72}, 19200};
    return type == EChallengeType::Final ? final : common;
}

// ---- What there is to tell

static int& runsToday(Context& context, ChallengeBook& book, EChallengeType type) {
    if (context.isNewDay(book.day)) book.commonRuns = book.finalRuns = 0;
    return type == EChallengeType::Final ? book.finalRuns : book.commonRuns;
}

static Challenge recordOf(Context& context, EChallengeType type) {
    ChallengeBook& book = context.book<ChallengeBook>();
    Challenge record{.opening = 1, .challengeType = type, .challengeCount = runsToday(context, book, type)};
    if (book.type != type) return record;
    record.challengeState = book.state;
    record.winCount = book.wins;
    record.loseCount = book.losses;
    return record;
}

// They take turns, by the date alone.
static std::optional<OpenMode> modeAt(Context& context, int second) {
    const int apart = std::max(context.tables.parameter(daysBetweenModes), 1);
    const int season = second / day / apart, begins = season * apart * day;
    const int ends = begins + context.tables.parameter(daysOfAMode) * day;
    if (second >= ends) return std::nullopt;
    return OpenMode{season, timedModes[static_cast<size_t>(season) % std::size(timedModes)], begins, ends};
}
static std::optional<OpenMode> openMode(Context& context) {
    return modeAt(context, context.seconds());
}
bool isTimedModeOpen(Context& context, EMatchType type) {
    const std::optional<OpenMode> mode = openMode(context);
    return mode && mode->type == type;
}

// One that is closed is told of, too: else a client would go on showing it.
static GlobalChallengeActivity recordOf(Context& context, EMatchType type) {
    GlobalChallengeActivity record{.winCountLimit = context.tables.parameter(winsInModes),
                                   .loseCountLimit = context.tables.parameter(lossesInModes),
                                   .matchType = type};
    const std::optional<OpenMode> open = openMode(context);
    const bool isOpen = open && open->type == type;
    if (isOpen) {
        record.opening = 1;
        record.startTime = open->begins;
        record.endTime = open->ends;
        record.remainTime = open->ends - context.seconds();
    }
    const TimedModeBook& book = context.readBook<TimedModeBook>(context.player->id);
    if (book.type != type || (isOpen && book.season != open->season)) return record;
    record.challengeState = isOpen || book.runs == 0 ? book.state : EChallengeState::EndChallenge;
    record.challengeCount = book.runs;
    record.winCount = book.wins;
    record.loseCount = book.losses;
    record.rewardIdList = book.claimed;
    record.startCostGem = book.runs > 0 ? context.tables.parameter(gemsForAnotherRun) : 0;
    return record;
}

static void addChallenges(Context& context, GC_Activity_Data_Rspd& reply) {
    reply.challengeList.opening = 1;
    reply.challengeList.commonChallenge = recordOf(context, EChallengeType::Common);
    reply.challengeList.finalChallenge = recordOf(context, EChallengeType::Final);
    for (const EMatchType mode : timedModes) reply.globalChallengeActivityList.push_back(recordOf(context, mode));
}
static const ActivityPart challenges{&addChallenges};

// Other features have their parts in this list.
static ChallengeList listFor(Context& context) {
    GC_Activity_Data_Rspd all;
    ActivityPart::fill(context, all);
    return all.challengeList;
}

void tellChallenges(Context& context) {
    context.reply<GC_Activity_ChallengeData_Rspd>().challengeList = listFor(context);
}

void tellTimedMode(Context& context, EMatchType type) {
    context.reply<GC_Activity_GlobalChallengeData_Rspd>().globalChallengeActivity = recordOf(context, type);
}

static void sendChallenges(Context& context, const CG_Activity_ChallengeData_Rqst& request) {
    tellChallenges(context);
    for (const EMatchType mode : timedModes) tellTimedMode(context, mode);
}
static const Handles<&sendChallenges> challengeData;

// ---- The lasting ones

static void startChallenge(Context& context, const CG_Activity_ChallengeStart_Rqst& request) {
    using Reply = GC_Activity_ChallengeStart_Rspd;
    const auto refuse = [&](EServerError code, const char* why) { context.refuse<Reply>(code, why); };
    const EChallengeType type = request.challengeType;
    if (type != EChallengeType::Common && type != EChallengeType::Final)
        return refuse(EServerError::Refused, "There is no such challenge");
    ChallengeBook& book = context.book<ChallengeBook>();
    if (book.state != EChallengeState::NoChallenge)
        return refuse(EServerError::Refused, "Finish your other challenge first");
    const Terms& terms = termsOf(type);
    if (context.player->rank < context.tables.parameter(terms.rank))
        return refuse(EServerError::Refused, "Your rank is too low for this challenge");
    int& begun = runsToday(context, book, type);
    if (begun >= context.tables.parameter(runsADay))
        return refuse(EServerError::Refused, "That's all for today. This challenge is back tomorrow!");
    if (!context.change(Amount::Coin, -context.tables.parameter(terms.fee)))
        return refuse(EServerError::TooPoor, "Not enough gold");
    ++begun;
    book.type = type;
    book.state = EChallengeState::InChallenge;
    book.wins = book.losses = 0;
    context.reply<Reply>().challengeList = listFor(context);
}
static const Handles<&startChallenge> starts;

void countChallenge(Context& context, const Player& player, bool isWin) {
    ChallengeBook& book = context.book<ChallengeBook>(player.id);
    if (!book.runs()) return;
    ++(isWin ? book.wins : book.losses);
    const Terms& terms = termsOf(book.type);
    const bool isOver =
        book.wins >= context.tables.parameter(terms.wins) || book.losses >= context.tables.parameter(terms.losses);
    if (isOver) book.state = EChallengeState::EndChallenge;
}

static void openRunsChest(Context& context, const CG_Activity_ChallengeReward_Rqst& request) {
    using Reply = GC_Activity_ChallengeReward_Rspd;
    ChallengeBook& book = context.book<ChallengeBook>();
    if (book.type != request.challengeType || book.state != EChallengeState::EndChallenge) {
        context.refuse<Reply>(EServerError::Refused, "There is no such chest here");
        return;
    }
    Reply& reply = context.reply<Reply>();
    reply.chestId = termsOf(book.type).firstChest + book.wins;
    reply.itemList = openChest(context, *context.player, reply.chestId);
    book.type = EChallengeType::None;
    book.state = EChallengeState::NoChallenge;
    book.wins = book.losses = 0;
    reply.challengeList = listFor(context);
}
static const Handles<&openRunsChest> runChests;

// ---- Those that are open for some days

static bool isOpen(Context& context, const TimedModeBook& book) {
    const std::optional<OpenMode> open = openMode(context);
    return open && open->season == book.season && open->type == book.type;
}

bool runsTimedMode(Context& context, EMatchType type) {
    const TimedModeBook& book = context.readBook<TimedModeBook>(context.player->id);
    return book.type == type && book.state == EChallengeState::InChallenge && isOpen(context, book);
}

// The row of a win's prize; 0 when it has none.
static int prizeFor(Context& context, EMatchType type, int wins) {
    const int mode = static_cast<int>(type) - static_cast<int>(EMatchType::Mirror) + 1;
    if (const Tables::Table* table = context.tables.find(prizeTable))
        for (const auto& [row, cells] : table->rows)
            if (context.tables.number(prizeTable, row, "type") == mode &&
                context.tables.number(prizeTable, row, "victory") == wins)
                return row;
    return 0;
}

static OneItem goodOf(Context& context, int prize) {
    constexpr int isChest = 2, firstChest = 10100;
    const int item = context.tables.number(prizeTable, prize, "item_id");
    const bool isInChest = context.tables.number(prizeTable, prize, "reward_type") == isChest;
    return {isInChest ? firstChest + item : item, context.tables.number(prizeTable, prize, "number")};
}

static bool isWaiting(const TimedModeBook& book, int step) {
    return step >= 1 && step <= book.wins && std::ranges::count(book.claimed, step) == 0;
}
static bool hasPrizes(const TimedModeBook& book) {
    return static_cast<int>(book.claimed.size()) < book.wins;
}

// What nobody has taken by the end arrives as a letter.
static void sendPrizes(Context& context, const std::string& playerId, TimedModeBook& book) {
    constexpr int letter = 21;
    std::vector<OneItem> gifts;
    for (int step = 1; step <= book.wins; ++step) {
        if (!isWaiting(book, step)) continue;
        gifts.push_back(goodOf(context, prizeFor(context, book.type, step)));
        book.claimed.push_back(step);
    }
    if (!gifts.empty()) post(context, playerId, {.row = letter, .gifts = gifts});
}

static void closeMode(Context& context, const std::string& playerId) {
    sendPrizes(context, playerId, context.book<TimedModeBook>(playerId));
}
static const Job<&closeMode> closings{"timed mode"};

static void startTimedMode(Context& context, const CG_Activity_GlobalChallengeStart_Rqst& request) {
    using Reply = GC_Activity_GlobalChallengeStart_Rspd;
    const auto refuse = [&](EServerError code, const char* why) { context.refuse<Reply>(code, why); };
    const std::optional<OpenMode> open = openMode(context);
    if (!open || open->type != request.matchType || context.player->rankMax < context.tables.parameter(modesFromRank))
        return refuse(EServerError::Refused, "This mode isn't open");
    TimedModeBook& book = context.book<TimedModeBook>();
    if (book.season != open->season) {
        sendPrizes(context, context.player->id, book);
        book = {.season = open->season, .type = open->type};
    }
    if (book.state == EChallengeState::InChallenge)
        return refuse(EServerError::Refused, "You are in the middle of a run");
    if (hasPrizes(book)) return refuse(EServerError::Refused, "Take your prizes first");
    if (book.wins >= context.tables.parameter(winsInModes))
        return refuse(EServerError::Refused, "You have won every prize here");
    if (book.runs > 0 && !context.change(Amount::Gem, -context.tables.parameter(gemsForAnotherRun)))
        return refuse(EServerError::TooPoor, "Not enough gems");
    ++book.runs;
    book.losses = 0;
    book.state = EChallengeState::InChallenge;
    context.schedule("timed mode", open->ends, context.player->id);
    context.reply<Reply>().globalChallengeActivity = recordOf(context, open->type);
}
static const Handles<&startTimedMode> modeStarts;

void countTimedMode(Context& context, const Player& player, EMatchType type, bool isWin) {
    TimedModeBook& book = context.book<TimedModeBook>(player.id);
    if (book.type != type || book.state != EChallengeState::InChallenge) return;
    ++(isWin ? book.wins : book.losses);
    const bool isOver =
        book.wins >= context.tables.parameter(winsInModes) || book.losses >= context.tables.parameter(lossesInModes);
    if (isOver) book.state = EChallengeState::EndChallenge;
    // The mode closed during the fight.
    if (!isOpen(context, book)) sendPrizes(context, player.id, book);
}

static void givePrize(Context& context, const CG_Activity_GlobalChallengeReward_Rqst& request) {
    using Reply = GC_Activity_GlobalChallengeReward_Rspd;
    TimedModeBook& book = context.book<TimedModeBook>();
    if (book.type != request.matchType || !isWaiting(book, request.rewardId)) {
        context.refuse<Reply>(EServerError::Refused, "This prize isn't waiting any more");
        return;
    }
    book.claimed.push_back(request.rewardId);
    Reply& reply = context.reply<Reply>();
    const OneItem good = goodOf(context, prizeFor(context, book.type, request.rewardId));
    const Reward won = reward(context, *context.player, good.itemId, good.count);
    reply.chestId = won.chestId;
    reply.itemList = won.items;
    reply.globalChallengeActivity = recordOf(context, book.type);
}
static const Handles<&givePrize> prizes;

// ---- For trying out

// "mode 5" lets time go by until that one is open, "run 1" begins a challenge for nothing and "run 3" a mode, "wins 4"
// and "losses 2" are what the run has then.
static void moveRun(Context& context, const std::string& name, int number, bool& known) {
    if (name != "mode" && name != "run" && name != "wins" && name != "losses") return;
    ChallengeBook& run = context.book<ChallengeBook>();
    TimedModeBook& mode = context.book<TimedModeBook>();
    const std::optional<OpenMode> open = openMode(context);
    if (name == "mode") {
        constexpr int longest = 100;
        for (int days = 0; days < longest; ++days)
            if (const auto then = modeAt(context, context.seconds() + days * day);
                then && static_cast<int>(then->type) == number)
                return DebugCommand::run(context, "time", days == 0 ? 0 : days * day - context.seconds() % day, known);
    } else if (name == "run" && number <= static_cast<int>(EChallengeType::Final)) {
        run = {.type = static_cast<EChallengeType>(number),
               .state = number == 0 ? EChallengeState::NoChallenge : EChallengeState::InChallenge};
        known = true;
    } else if (name == "run" && open && static_cast<int>(open->type) == number) {
        mode = {.season = open->season, .type = open->type, .state = EChallengeState::InChallenge, .runs = 1};
        context.schedule("timed mode", open->ends, context.player->id);
        known = true;
    } else if ((name == "wins" || name == "losses") && number > 0) {
        known = true;
        const bool isWin = name == "wins";
        if (run.runs()) (isWin ? run.wins : run.losses) = number - 1;
        if (mode.state == EChallengeState::InChallenge) (isWin ? mode.wins : mode.losses) = number - 1;
        countChallenge(context, *context.player, isWin);
        countTimedMode(context, *context.player, mode.type, isWin);
    }
}
static const DebugCommand runOrders{&moveRun};

}  // namespace server
