// Challenges are series of fights with their own rewards. Two are always open: they cost a fee, and pay a chest at the
// end. The timed modes are open in turns, for some days each, and pay a prize for every win.
#include "server/handlers/challenges.h"

#include <algorithm>
#include <optional>

#include "server/handlers/activities.h"
#include "server/handlers/mail.h"
#include "server/handlers/rewards.h"
#include "server/job.h"

namespace server {

// Parameters of timed modes: a new period begins after each timedModePeriodDays, and the mode is
// open for the first timedModeOpenDays of it. maxTimedModeLosses limits one run, while
// maxTimedModeWins limits the wins of all runs in one opening.
static constexpr Parameter maxRunsPerDay{50338}, timedModeUnlockRank{94}, maxTimedModeLosses{50323},
    gemsForAnotherRun{50324}, timedModePeriodDays{50325}, maxTimedModeWins{50336}, timedModeOpenDays{50337};

// The order matters: timedModeAt picks the entry by season number modulo the array's size.
// Reordering or adding modes changes which one is open right now, while the players' books still
// hold the former type for that season.
static constexpr EMatchType timedModes[] = {EMatchType::Mirror, EMatchType::MysteryHero, EMatchType::ChooseHero};
static const char* const timedModePrizeTable = "events_mobile";

namespace {
// These are keys into the parameter table, not values. The code looks up the values when it needs
// them, so both always-open challenges can share the same functions.
struct ChallengeParameters {
    Parameter rank, fee, losses, wins;
    int chestWithoutWins;  // id of the chest for 0 wins; each further win takes the next id
};
// The time during which a timed mode is open.
struct OpenTimedMode {
    // Counts whole periods since 1970. Equal numbers here and in a TimedModeBook mean that the
    // book belongs to this opening. The type alone can't tell, as each mode comes back after the
    // others had their turn.
    int season = 0;
    EMatchType type = EMatchType::Fight;
    int begins = 0, ends = 0;  // Unix seconds
};
}  // namespace

// Every type but Final gets the common set, so callers must rule out other types first.
static const ChallengeParameters& challengeParameters(EChallengeType type) {
    static constexpr ChallengeParameters common{Parameter{55}, Parameter{56}, Parameter{59}, Parameter{60}, 19100},
        final{Parameter{67}, Parameter{68}, Parameter{71}, Parameter{72}, 19200};
    return type == EChallengeType::Final ? final : common;
}

// ---- Data for the client

static ChallengeBook& challengeBookForToday(Context& context) {
    // A new day resets only the run counts. A run that is in progress or waits for its chest
    // continues with its wins and losses.
    ChallengeBook& book = context.editBook<ChallengeBook>();
    if (context.advanceToToday(book.day)) book.commonRuns = book.finalRuns = 0;
    return book;
}

// Returns a reference into the book, so that startChallenge can both check the count and increase
// it.
static int& todaysRunCount(ChallengeBook& book, EChallengeType type) {
    return type == EChallengeType::Final ? book.finalRuns : book.commonRuns;
}

static Challenge challengeForClient(Context& context, EChallengeType type) {
    ChallengeBook& book = challengeBookForToday(context);
    Challenge record{.opening = 1, .challengeType = type, .challengeCount = todaysRunCount(book, type)};
    // The book holds a single run. The challenge that it doesn't belong to gets only its count of
    // today's runs and keeps the default state and results.
    if (book.type != type) return record;
    record.challengeState = book.state;
    record.winCount = book.wins;
    record.loseCount = book.losses;
    return record;
}

// Returns the mode that is open at this Unix second, or nothing between two modes.
static std::optional<OpenTimedMode> timedModeAt(Context& context, int second) {
    // At least one day, as the next line divides by it.
    const int daysApart = std::max(context.tables.parameter(timedModePeriodDays), 1);
    // The integer division rounds down to the beginning of the period. With periods of 3 days, day
    // 19999 since 1970 is in season 6666, which began on day 19998. As 6666 % 3 is 0, its mode is
    // Mirror.
    const int season = second / day / daysApart, begins = season * daysApart * day;
    const int ends = begins + context.tables.parameter(timedModeOpenDays) * day;
    // The end itself is already outside. In the example above, 2 open days mean that the mode
    // closes at the first second of day 20000, and the next one begins on day 20001.
    if (second >= ends) return std::nullopt;
    return OpenTimedMode{season, timedModes[static_cast<size_t>(season) % std::size(timedModes)], begins, ends};
}
static std::optional<OpenTimedMode> currentTimedMode(Context& context) {
    return timedModeAt(context, context.seconds());
}
bool isTimedModeOpen(Context& context, EMatchType type) {
    const std::optional<OpenTimedMode> mode = currentTimedMode(context);
    return mode && mode->type == type;
}

// Closed modes are sent, too: otherwise the client would still show them as open.
static GlobalChallengeActivity timedModeForClient(Context& context, EMatchType type) {
    GlobalChallengeActivity record{.winCountLimit = context.tables.parameter(maxTimedModeWins),
                                   .loseCountLimit = context.tables.parameter(maxTimedModeLosses),
                                   .matchType = type};
    const std::optional<OpenTimedMode> open = currentTimedMode(context);
    const bool isOpen = open && open->type == type;
    if (isOpen) {
        record.opening = 1;
        record.startTime = open->begins;
        record.endTime = open->ends;
        record.remainTime = open->ends - context.seconds();
    }
    const TimedModeBook& book = context.readBook<TimedModeBook>(context.player->id);
    // While the mode is open, results from an earlier season of the same mode must not appear as
    // current ones. While it is closed, the player still sees the results of their last season in
    // it.
    if (book.type != type || (isOpen && book.season != open->season)) return record;
    // Closing a mode doesn't change the state in the book, which can still be InChallenge. A
    // closed mode with at least one run is therefore shown as ended.
    record.challengeState = isOpen || book.runs == 0 ? book.state : EChallengeState::EndChallenge;
    record.challengeCount = book.runs;
    record.winCount = book.wins;
    record.loseCount = book.losses;
    record.rewardIdList = book.claimed;
    // This is the price of the next run. The first run of a season is free.
    record.startCostGem = book.runs > 0 ? context.tables.parameter(gemsForAnotherRun) : 0;
    return record;
}

static void fillChallenges(Context& context, GC_Activity_Data_Rspd& reply) {
    reply.challengeList.opening = 1;
    reply.challengeList.commonChallenge = challengeForClient(context, EChallengeType::Common);
    reply.challengeList.finalChallenge = challengeForClient(context, EChallengeType::Final);
    for (const EMatchType mode : timedModes)
        reply.globalChallengeActivityList.push_back(timedModeForClient(context, mode));
}
// This registration lets ActivityPart::fillReply call fillChallenges. fullChallengeList depends on
// it, too, as it doesn't call fillChallenges itself.
static const ActivityPart fillChallengesPart{&fillChallenges};

// Also contains what other features add, such as the lucky wheel.
static ChallengeList fullChallengeList(Context& context) {
    // Fills a complete activity reply in a local variable, and keeps just the challenge list.
    // Nothing else of it is sent.
    GC_Activity_Data_Rspd all;
    ActivityPart::fillReply(context, all);
    return all.challengeList;
}

void pushChallenges(Context& context) {
    context.reply<GC_Activity_ChallengeData_Rspd>().challengeList = fullChallengeList(context);
}

void pushTimedMode(Context& context, EMatchType type) {
    context.reply<GC_Activity_GlobalChallengeData_Rspd>().globalChallengeActivity = timedModeForClient(context, type);
}

static void sendChallenges(Context& context, const CG_Activity_ChallengeData_Rqst& request) {
    pushChallenges(context);
    for (const EMatchType mode : timedModes) pushTimedMode(context, mode);
}
static const RegisterHandler<&sendChallenges> sendChallengesHandler;

// ---- Challenges that are always open

static void startChallenge(Context& context, const CG_Activity_ChallengeStart_Rqst& request) {
    using Reply = GC_Activity_ChallengeStart_Rspd;
    const auto refuse = [&](EServerError code, const char* why) { context.refuse<Reply>(code, why); };
    const EChallengeType type = request.challengeType;
    // This check has to come first, since todaysRunCount and challengeParameters would treat an
    // unknown type as Common.
    if (type != EChallengeType::Common && type != EChallengeType::Final)
        return refuse(EServerError::Refused, "There is no such challenge");
    ChallengeBook& book = challengeBookForToday(context);
    // This also refuses while a finished run still waits for its chest. A new run would reset the
    // wins that decide which chest the player gets.
    if (book.state != EChallengeState::NoChallenge)
        return refuse(EServerError::Refused, "Finish your other challenge first");
    const ChallengeParameters& parameters = challengeParameters(type);
    if (context.player->rank < context.tables.parameter(parameters.rank))
        return refuse(EServerError::Refused, "Your rank is too low for this challenge");
    int& runCount = todaysRunCount(book, type);
    if (runCount >= context.tables.parameter(maxRunsPerDay))
        return refuse(EServerError::Refused, "That's all for today. This challenge is back tomorrow!");
    // Paying comes after all other checks, so that no refusal can follow once the gold is taken.
    if (!context.change(Amount::Coin, -context.tables.parameter(parameters.fee)))
        return refuse(EServerError::TooPoor, "Not enough gold");
    ++runCount;
    book.type = type;
    book.state = EChallengeState::InChallenge;
    book.wins = book.losses = 0;
    context.reply<Reply>().challengeList = fullChallengeList(context);
}
static const RegisterHandler<&startChallenge> startChallengeHandler;

void countChallengeResult(Context& context, const Player& player, bool isWin) {
    ChallengeBook& book = context.editBook<ChallengeBook>(player.id);
    // Ignores fights after the run has ended, so the wins that decide the chest stay as they were.
    if (!book.isRunning()) return;
    ++(isWin ? book.wins : book.losses);
    const ChallengeParameters& parameters = challengeParameters(book.type);
    // Either limit ends the run. With limits of 12 wins and 3 losses, for example, a run can end
    // at 12 wins and 1 loss or at 5 wins and 3 losses. Both lead to a chest.
    const bool isOver = book.wins >= context.tables.parameter(parameters.wins) ||
                        book.losses >= context.tables.parameter(parameters.losses);
    if (isOver) book.state = EChallengeState::EndChallenge;
}

static void openChallengeChest(Context& context, const CG_Activity_ChallengeReward_Rqst& request) {
    using Reply = GC_Activity_ChallengeReward_Rspd;
    ChallengeBook& book = context.editBook<ChallengeBook>();
    // A chest needs a finished run of the requested type. Because the state is reset below, a
    // second request for the same chest is refused here.
    if (book.type != request.challengeType || book.state != EChallengeState::EndChallenge)
        return context.refuse<Reply>(EServerError::Refused, "There is no such chest here");
    Reply& reply = context.reply<Reply>();
    // Must be read before the wins are reset. A final challenge with 4 wins gives chest 19200 + 4
    // = 19204.
    reply.chestId = challengeParameters(book.type).chestWithoutWins + book.wins;
    reply.itemList = openChest(context, *context.player, reply.chestId);
    book.type = EChallengeType::None;
    book.state = EChallengeState::NoChallenge;
    book.wins = book.losses = 0;
    // Filled after the reset, so that the client sees the challenge as free to start again.
    reply.challengeList = fullChallengeList(context);
}
static const RegisterHandler<&openChallengeChest> openChallengeChestHandler;

// ---- Timed modes

static bool isTimedModeStillOpen(Context& context, const TimedModeBook& book) {
    // Both season and type must match, so a book from an earlier opening of the same mode doesn't
    // count as open.
    const std::optional<OpenTimedMode> open = currentTimedMode(context);
    return open && open->season == book.season && open->type == book.type;
}

bool canFightInTimedMode(Context& context, EMatchType type) {
    const TimedModeBook& book = context.readBook<TimedModeBook>(context.player->id);
    // The state alone isn't enough, because it stays InChallenge if the mode closes in the middle
    // of a run.
    return book.type == type && book.state == EChallengeState::InChallenge && isTimedModeStillOpen(context, book);
}

// Returns 0 if this win has no prize.
static int timedModePrizeRow(Context& context, EMatchType type, int wins) {
    // The prize table numbers the modes from 1, starting with Mirror and following the order of
    // the enum values.
    const int mode = static_cast<int>(type) - static_cast<int>(EMatchType::Mirror) + 1;
    for (const auto& [row, cells] : context.tables.rows(timedModePrizeTable))
        if (context.tables.number(timedModePrizeTable, row, "type") == mode &&
            context.tables.number(timedModePrizeTable, row, "victory") == wins)
            return row;
    return 0;
}

static OneItem timedModePrizeItem(Context& context, int prizeRow) {
    // The table gives chests a short number: item_id 5 with reward_type 2 becomes chest 10105. For
    // other reward types, item_id is used unchanged.
    constexpr int isChest = 2, chestIdOffset = 10100;
    const int item = context.tables.number(timedModePrizeTable, prizeRow, "item_id");
    const bool isInChest = context.tables.number(timedModePrizeTable, prizeRow, "reward_type") == isChest;
    return {isInChest ? chestIdOffset + item : item, context.tables.number(timedModePrizeTable, prizeRow, "number")};
}

// Also guards against numbers that the client made up. With 3 wins and the prizes 1 and 3 claimed,
// only 2 passes.
static bool isPrizeClaimable(const TimedModeBook& book, int win) {
    return win >= 1 && win <= book.wins && std::ranges::count(book.claimed, win) == 0;
}
static bool hasUnclaimedTimedModePrizes(const TimedModeBook& book) {
    // Comparing the sizes is enough, because a win's number enters the list only after
    // isPrizeClaimable has accepted it, so there are no duplicates.
    return static_cast<int>(book.claimed.size()) < book.wins;
}

// Marks each mailed prize as claimed, so this can run several times for the same book: when the
// mode closes, after a late fight and before a new season. Later calls find nothing to send. All
// prizes go into one mail.
static void mailUnclaimedTimedModePrizes(Context& context, const std::string& playerId, TimedModeBook& book) {
    constexpr int mailRow = 21;
    std::vector<OneItem> gifts;
    for (int win = 1; win <= book.wins; ++win) {
        if (!isPrizeClaimable(book, win)) continue;
        gifts.push_back(timedModePrizeItem(context, timedModePrizeRow(context, book.type, win)));
        book.claimed.push_back(win);
    }
    if (!gifts.empty()) sendMail(context, playerId, {.row = mailRow, .gifts = gifts});
}

static void mailPrizesAfterTimedMode(Context& context, const std::string& playerId) {
    mailUnclaimedTimedModePrizes(context, playerId, context.editBook<TimedModeBook>(playerId));
}
// The name must be the same as in the calls of context.schedule, which plan this job for the end
// of the mode.
static const Job<&mailPrizesAfterTimedMode> mailPrizesAfterTimedModeJob{"timed mode"};

static void startTimedModeRun(Context& context, const CG_Activity_GlobalChallengeStart_Rqst& request) {
    using Reply = GC_Activity_GlobalChallengeStart_Rspd;
    const auto refuse = [&](EServerError code, const char* why) { context.refuse<Reply>(code, why); };
    const std::optional<OpenTimedMode> open = currentTimedMode(context);
    if (!open || open->type != request.matchType ||
        context.player->rankMax < context.tables.parameter(timedModeUnlockRank))
        return refuse(EServerError::Refused, "This mode isn't open");
    TimedModeBook& book = context.editBook<TimedModeBook>();
    // The book is from an earlier season. Mail its open prizes first, since the next assignment
    // erases the wins and the list of claimed prizes. The fresh book has 0 runs, which makes the
    // next run free.
    if (book.season != open->season) {
        mailUnclaimedTimedModePrizes(context, context.player->id, book);
        book = {.season = open->season, .type = open->type};
    }
    if (book.state == EChallengeState::InChallenge)
        return refuse(EServerError::Refused, "You are in the middle of a run");
    if (hasUnclaimedTimedModePrizes(book)) return refuse(EServerError::Refused, "Collect your prizes first");
    if (book.wins >= context.tables.parameter(maxTimedModeWins))
        return refuse(EServerError::Refused, "You have won every prize here");
    // For the first run, the condition stops at the run count and no gems are touched. As with the
    // fee of a challenge, no refusal may follow the payment.
    if (book.runs > 0 && !context.change(Amount::Gem, -context.tables.parameter(gemsForAnotherRun)))
        return refuse(EServerError::TooPoor, "Not enough gems");
    ++book.runs;
    // Only the losses start again. The wins stay, so after a run with 4 wins, the first win of the
    // next run counts as the 5th and earns that prize.
    book.losses = 0;
    book.state = EChallengeState::InChallenge;
    // Each run schedules the job for the same end. If it runs more than once, the later ones have
    // nothing left to mail.
    context.schedule("timed mode", open->ends, context.player->id);
    context.reply<Reply>().globalChallengeActivity = timedModeForClient(context, open->type);
}
static const RegisterHandler<&startTimedModeRun> startTimedModeRunHandler;

void countTimedModeResult(Context& context, const Player& player, EMatchType type, bool isWin) {
    TimedModeBook& book = context.editBook<TimedModeBook>(player.id);
    // Fights of another match type don't belong to this run, and neither do fights after it has
    // ended.
    if (book.type != type || book.state != EChallengeState::InChallenge) return;
    ++(isWin ? book.wins : book.losses);
    const bool isOver = book.wins >= context.tables.parameter(maxTimedModeWins) ||
                        book.losses >= context.tables.parameter(maxTimedModeLosses);
    if (isOver) book.state = EChallengeState::EndChallenge;
    // The mode has closed during the fight, so the player can't claim the prizes any more.
    if (!isTimedModeStillOpen(context, book)) mailUnclaimedTimedModePrizes(context, player.id, book);
}

static void claimTimedModePrize(Context& context, const CG_Activity_GlobalChallengeReward_Rqst& request) {
    using Reply = GC_Activity_GlobalChallengeReward_Rspd;
    TimedModeBook& book = context.editBook<TimedModeBook>();
    // The run needn't be over: a prize can be claimed as soon as its win is counted. Prizes that
    // were already mailed are refused here as well.
    if (book.type != request.matchType || !isPrizeClaimable(book, request.rewardId))
        return context.refuse<Reply>(EServerError::Refused, "You have already collected this prize");
    // Recorded before the reply is filled, so that the list of claimed prizes sent below includes
    // this one.
    book.claimed.push_back(request.rewardId);
    Reply& reply = context.reply<Reply>();
    const OneItem good = timedModePrizeItem(context, timedModePrizeRow(context, book.type, request.rewardId));
    const Reward won = giveReward(context, *context.player, good.itemId, good.count);
    reply.chestId = won.chestId;
    reply.itemList = won.items;
    reply.globalChallengeActivity = timedModeForClient(context, book.type);
}
static const RegisterHandler<&claimTimedModePrize> claimTimedModePrizeHandler;

// ---- Debug commands

// The debug command "mode 5" advances the clock until the timed mode of match type 5 opens. "run 1" starts challenge 1
// without its fee, or a timed mode by its match type. "wins 4" and "losses 2" set the results of the current run.
static void runChallengeCommand(Context& context, const std::string& name, int number, bool& isHandled) {
    // Leaves isHandled alone for commands that belong to other features.
    if (name != "mode" && name != "run" && name != "wins" && name != "losses") return;
    ChallengeBook& run = context.editBook<ChallengeBook>();
    TimedModeBook& mode = context.editBook<TimedModeBook>();
    const std::optional<OpenTimedMode> open = currentTimedMode(context);
    if (name == "mode") {
        constexpr int longest = 100;
        // Tries one day after another, and lets the "time" command move the clock to the start of
        // the first day that fits. At 10:00, a mode found 2 days ahead means 48 - 10 = 38 hours.
        // If the mode is open already, the clock moves by 0. Without a match in 100 days, the
        // command stays unhandled.
        for (int days = 0; days < longest; ++days)
            if (const auto opening = timedModeAt(context, context.seconds() + days * day);
                opening && static_cast<int>(opening->type) == number)
                return DebugCommand::run(context, "time", days == 0 ? 0 : days * day - context.seconds() % day,
                                         isHandled);
    } else if (name == "run" && number <= static_cast<int>(EChallengeType::Final)) {
        // Replaces the whole book, which also clears the day's run counts. "run 0" leaves the
        // player without a run.
        run = {.type = static_cast<EChallengeType>(number),
               .state = number == 0 ? EChallengeState::NoChallenge : EChallengeState::InChallenge};
        isHandled = true;
    } else if (name == "run" && open && static_cast<int>(open->type) == number) {
        // Looks like a first run that was just started: no wins, nothing claimed, and runs at 1,
        // so that the next regular run costs gems.
        mode = {.season = open->season, .type = open->type, .state = EChallengeState::InChallenge, .runs = 1};
        context.schedule("timed mode", open->ends, context.player->id);
        isHandled = true;
    } else if ((name == "wins" || name == "losses") && number > 0) {
        isHandled = true;
        const bool isWin = name == "wins";
        // Sets one less than requested, because the two calls below add the last result
        // themselves. "wins 4" sets 3 and then counts a win, so the run ends just as after a real
        // fight if that reaches the limit. This is why the number must be above 0.
        if (run.isRunning()) (isWin ? run.wins : run.losses) = number - 1;
        if (mode.state == EChallengeState::InChallenge) (isWin ? mode.wins : mode.losses) = number - 1;
        countChallengeResult(context, *context.player, isWin);
        countTimedModeResult(context, *context.player, mode.type, isWin);
    }
}
static const DebugCommand runChallengeCommandHook{&runChallengeCommand};

}  // namespace server
