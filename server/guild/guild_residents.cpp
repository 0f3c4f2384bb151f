// Residents (simulated players) in guilds: they found, join and leave guilds, answer join requests and chat.
#include <algorithm>

#include "server/goals.h"
#include "server/guild/membership.h"
#include "server/job.h"
#include "server/residents.h"

namespace server {

// Rows of this table describe the guilds that residents found. The id of a row is kept in
// GuildBook::house, which stays 0 for guilds of real players.
static constexpr const char* guildTable = "guild_houses";

namespace {
// One book under the key "town" serves the whole server. createNextResidentGuild() moves `founded`
// on and backdateGuild() names the sleeper, whom the chat and the hourly simulation then leave
// out.
struct GuildTownBook {
    // Counts positions in the order of the table's rows, not row ids. New rows must come after the
    // founded ones, or the next run takes an old row again.
    int founded = 0;      // number of rows of guild_houses.csv for which guilds were created
    // Holds a single player. If a second row with a nonzero `asleep` is founded, its leader takes
    // this place and the first one becomes active again.
    std::string sleeper;  // a leader who never comes back, so that players can try to replace them
    int asleepSince = 0;  // Unix second
    FIELDS(GuildTownBook, founded, sleeper, asleepSince)
};
}  // namespace

static const GuildTownBook& readResidentGuildsBook(Context& context) {
    return context.readBook<GuildTownBook>("town");
}

template <class T>
static const T& randomElement(const std::vector<T>& all, fight::Dice& dice) {
    // The list must not be empty. The roll serves as an index, so it has to stay below the size.
    return all[static_cast<size_t>(dice.roll(static_cast<int>(all.size())))];
}

// ---- Chat

// Chooses a text for this occasion and adds it to those said in this guild. Returns its row in guild_lines.csv, or 0 if
// there is none. Prefers new texts, and then the quarter that was used longest ago.
static int chooseChatTextRow(Context& context, GuildBook& guild, const std::string& occasion, fight::Dice& dice) {
    constexpr size_t oldestShare = 4;
    std::vector<int> fresh, old;
    for (const auto& [row, cells] : context.tables.rows("guild_lines"))
        if (cells[1] == occasion) (std::ranges::count(guild.said, row) ? old : fresh).push_back(row);
    if (fresh.empty() && old.empty()) return 0;
    // Texts used later stand further back in `said`, so this puts the one unused for the longest
    // time first.
    std::ranges::sort(old, {}, [&](int row) { return std::ranges::find(guild.said, row) - guild.said.begin(); });
    // Rounds up so that a non-empty list keeps at least one text: 9 old texts leave (9 + 3) / 4 =
    // 3, and 1 leaves 1.
    old.resize((old.size() + oldestShare - 1) / oldestShare);
    const int line = randomElement(fresh.empty() ? old : fresh, dice);
    // Removing the row before appending it keeps it in `said` once, at the place of its latest
    // use.
    std::erase(guild.said, line);
    guild.said.push_back(line);
    return line;
}

// Returns a resident of the guild who can write a message about the player `about`, or an empty text if there is none.
// Avoids the author of the latest event.
static std::string chooseChatSpeaker(Context& context, const GuildBook& guild, const std::string& about,
                                     fight::Dice& dice) {
    std::vector<std::string> speakers;
    for (const Membership& one : guild.members)
        if (isResident(one.player) && one.player != about && one.player != readResidentGuildsBook(context).sleeper)
            speakers.push_back(one.player);
    // Skipped for a single speaker, since a guild with one resident would otherwise fall silent
    // after their first message.
    if (speakers.size() > 1 && !guild.events.empty()) std::erase(speakers, guild.events.back().userId);
    return speakers.empty() ? "" : randomElement(speakers, dice);
}

// Adds a chat message that a resident sent `ago` seconds ago. The text contains the name of the player `about`.
static void addResidentChat(Context& context, const std::string& guildId, const std::string& occasion,
                            const std::string& about = "", std::string speaker = "", int ago = 0) {
    GuildBook& guild = editGuildBook(context, guildId);
    // The latest event's id goes into the dice so that several messages on one occasion, such as
    // those from backdateGuild(), don't start from the same input.
    fight::Dice dice = residentDice(guildId, occasion, guild.events.empty() ? 0 : guild.events.back().eventId);
    if (speaker.empty()) speaker = chooseChatSpeaker(context, guild, about, dice);
    if (speaker.empty()) return;
    const int line = chooseChatTextRow(context, guild, occasion, dice);
    if (line == 0) return;
    addGuildEvent(context, guildId, EGuildEventType::Chat, speaker, context.readBook<Player>(about).nickName, line);
    // Relies on addGuildEvent() appending the message at the end. Only its time changes, not its
    // place, so messages from the past must be added oldest first.
    guild.events.back().eventTime -= ago;
    int& seenAt = context.findPlayer(speaker)->seenAt;
    // A resident must have been online when they wrote. The maximum keeps an old message from
    // making them look absent for longer than they were.
    seenAt = std::max(seenAt, context.seconds() - ago);
}

// Plans a message instead of writing it at once: the job "guild talk" is due 20 to 59 seconds
// later, and sendScheduledChatMessage() unpacks `owner` again.
void scheduleResidentChat(Context& context, const std::string& guildId, const std::string& occasion,
                          const std::string& playerId) {
    constexpr int minDelay = 20, randomExtra = 40;
    const std::string owner = guildId + " " + occasion + " " + playerId;
    fight::Dice dice = residentDice(owner, "pause", context.seconds());
    // Keeps one job per guild, occasion and player, so three questions from a player during the
    // pause get one answer.
    if (context.scheduledAt("guild talk", owner) == 0)
        context.schedule("guild talk", context.seconds() + minDelay + dice.roll(randomExtra), owner);
}

static void sendScheduledChatMessage(Context& context, const std::string& owner) {
    // Splits "104 greet 57", for example, at the first two blanks into guild, occasion and player.
    // Guild ids and occasions must therefore contain no blanks.
    const size_t first = owner.find(' '), second = owner.find(' ', first + 1);
    const std::string guildId = owner.substr(0, first), occasion = owner.substr(first + 1, second - first - 1);
    const std::string about = owner.substr(second + 1);
    // A goodbye is meant for somebody who is no longer a member, so "bye" has to skip this check.
    if (occasion != "bye" && guildIdOf(context, about) != guildId) return;  // the player has left in the meantime
    // On the occasion "new" the newcomer introduces themselves. Otherwise the speaker is left
    // open, and addResidentChat() picks another resident.
    addResidentChat(context, guildId, occasion, about, occasion == "new" ? about : "");
}
static const Job<&sendScheduledChatMessage> sendScheduledChatMessageJob{"guild talk"};

// Guesses from key words what kind of answer a chat message expects. Returns an occasion in guild_lines.csv, such as
// "thanked" or "question".
static std::string guessAnswerOccasion(const std::string& text) {
    std::string lowerCase = text;
    // Changes ASCII letters only. The bytes of Chinese characters in UTF-8 lie outside A to Z and
    // stay intact.
    std::ranges::transform(lowerCase, lowerCase.begin(),
                           [](char c) { return c >= 'A' && c <= 'Z' ? char(c + 32) : c; });
    const auto has = [&](std::initializer_list<std::string_view> words) {
        return std::ranges::any_of(words,
                                   [&](std::string_view word) { return lowerCase.find(word) != std::string::npos; });
    };
    // The first match wins: "Thanks, what now?" counts as thanks, and "Hello, anyone here?" as a
    // question.
    if (has({"thank", "thx", "谢", "謝"})) return "thanked";
    if (has({"?", "？", "吗", "嗎"})) return "question";
    // The word "hi" has to stand at the beginning, because a search through the whole text would
    // also find it in "this" or "which".
    if (has({"hello", "hallo", "hey", "good morning", "good evening", "你好", "大家好", "早上好", "晚上好"}) ||
        lowerCase == "hi" || lowerCase.starts_with("hi ") || lowerCase.starts_with("hi,") ||
        lowerCase.starts_with("hi!"))
        return "hello";
    return "answer";
}

static bool hasRealPlayers(const GuildBook& guild) {
    // Yields false for a guild without members, as all_of() is true for an empty list.
    return !std::ranges::all_of(guild.members, [](const Membership& one) { return isResident(one.player); });
}

// Plans answers to guild events. Events of residents return early: their chat messages are events
// too, and answering those would keep residents talking to each other without end.
static void reactToGuildEvent(Context& context, const std::string& guildId, const GuildEvent& event) {
    const auto answer = [&](const std::string& occasion) {
        scheduleResidentChat(context, guildId, occasion, event.userId);
    };
    if (isResident(event.userId)) {
        // A resident introduces themselves only where a real player can read it.
        if (event.eventType == EGuildEventType::Enter && hasRealPlayers(readGuildBook(context, guildId))) answer("new");
        return;
    }
    if (event.eventType == EGuildEventType::Enter) answer("greet");
    if (event.eventType == EGuildEventType::Leave) answer("bye");
    if (event.eventType == EGuildEventType::JobUp || event.eventType == EGuildEventType::BePresident) answer("praise");
    if (event.eventType != EGuildEventType::Chat) return;
    // Always answer thanks, questions and greetings, but only half of the other messages.
    const std::string occasion = guessAnswerOccasion(event.eventCont);
    // The event id goes into the dice, so each message gets its own draw. A roll of 0 out of 0 and
    // 1 means an answer.
    if (occasion != "answer" || residentDice(guildId, "answers", event.eventId).roll(2) == 0) answer(occasion);
}
static const AtGuildEvent reactToGuildEventHook{&reactToGuildEvent};

// ---- Guilds of residents

static std::vector<std::string> chooseFirstMembers(Context& context, int house) {
    // Draws 12 to 20 residents who are in no guild from up to 60 with cups near those of the table
    // row. The result is shorter, or even empty, if too few are free.
    constexpr int minMembers = 12, randomExtra = 9, candidates = 60;
    fight::Dice dice = residentDice(std::to_string(house), "neighbours", 0);
    std::vector<std::string> free, chosen;
    for (const std::string& id :
         residentsNearCups(context, context.tables.number(guildTable, house, "cups"), candidates))
        if (guildIdOf(context, id).empty()) free.push_back(id);
    for (int missing = minMembers + dice.roll(randomExtra); missing > 0 && !free.empty(); --missing) {
        chosen.push_back(randomElement(free, dice));
        std::erase(free, chosen.back());
    }
    // Puts the strongest first, because createResidentGuild() makes the first one the leader and
    // hands out jobs by position.
    std::ranges::sort(chosen, std::greater(), [&](const std::string& id) { return context.readBook<Player>(id).cup; });
    return chosen;
}

// Makes a new guild look old: sets the dates of its members back and adds earlier chat messages.
static void backdateGuild(Context& context, const std::string& guildId, int house) {
    constexpr int pastMessages = 4, gap = 5 * hour;
    GuildBook& guild = editGuildBook(context, guildId);
    fight::Dice dice = residentDice(guildId, "settled", 0);
    for (Membership& one : guild.members) {
        // Gives 5 to 94 days of membership.
        const int days = 5 + dice.roll(90);
        one.joined -= days * day;
        // Yields nothing, half or all of days * (1 + job). With 40 days and a job of value 1, the
        // rolls 0, 1 and 2 give 0, 40 and 80 cards. Dividing last avoids rounding too early.
        one.cardsGiven = days * (1 + static_cast<int>(one.job)) * dice.roll(3) / 2;
    }
    // Expects the founding event from registerGuild() to be the latest one, so this must come
    // before the chat is added. 100 days exceed the longest membership of 94 days.
    guild.events.back().eventTime -= 100 * day;
    // Counts down so that the oldest message is added first. The time windows don't overlap: the
    // first message is 15 to 20 hours old, the next one 10 to 15, and so on.
    for (int i = pastMessages; i > 0; --i) addResidentChat(context, guildId, "talk", "", "", i * gap - dice.roll(gap));
    if (context.tables.number(guildTable, house, "asleep") == 0) return;
    // Must exceed the week after which findSuccessor() treats a leader as absent.
    constexpr int absence = 12 * day;
    GuildTownBook& town = context.editBook<GuildTownBook>("town");
    // The founder is the first member, because registerGuild() lets them join before anybody else.
    town.sleeper = guild.members[0].player;
    // Comes after the chat, because addResidentChat() may have moved the leader's last visit
    // forward.
    town.asleepSince = context.findPlayer(town.sleeper)->seenAt = context.seconds() - absence;
}

static void createResidentGuild(Context& context, int house) {
    constexpr size_t minMembers = 3, vicePresidents = 2, seniors = 3;
    const std::vector<std::string> residents = chooseFirstMembers(context, house);
    // The row counts as founded even so, and isn't tried again later.
    if (residents.size() < minMembers) return;
    const std::string guildId = registerGuild(context, context.tables.text(guildTable, house, "name"), residents[0]);
    if (guildId.empty()) return;  // a player has taken the name already
    GuildBook& guild = editGuildBook(context, guildId);
    guild.house = house;
    guild.badge = context.tables.text(guildTable, house, "badge");
    guild.enter = static_cast<EGuildEnter>(context.tables.number(guildTable, house, "enter"));
    guild.enterCup = context.tables.number(guildTable, house, "enter_cups");
    const bool hasOfficers = context.tables.number(guildTable, house, "asleep") == 0;
    for (size_t i = 1; i < residents.size(); ++i) {
        // For i = 1 and 2 the job is vice president, for 3 to 5 senior, and beyond that common. If
        // the leader sleeps, everybody else stays common.
        const EGuildJob job = !hasOfficers || i > vicePresidents + seniors ? EGuildJob::Common
                              : i <= vicePresidents                        ? EGuildJob::VicePresident
                                                                           : EGuildJob::Senior;
        joinGuild(context, guildId, residents[i], job);
    }
    // One update after the loop is enough. It needs the entry rule and the final number of
    // members, which decide whether the guild is listed as open.
    updateOpenGuildList(context, guildId);
    backdateGuild(context, guildId, house);
    // The empty text makes sendGuildList() show the translated default notice of this house.
    if (guild.enter != EGuildEnter::Closed) publishRecruitText(context, guildId, "");
}

// Creates one guild per run, so that the server can answer requests in between.
static void createNextResidentGuild(Context& context) {
    const Tables::Rows& guildRows = context.tables.rows(guildTable);
    int& founded = context.editBook<GuildTownBook>("town").founded;
    if (founded >= static_cast<int>(guildRows.size())) return;
    // The counter moves on before the guild is created, so a row that yields no guild can't hold
    // up those after it.
    createResidentGuild(context, std::next(guildRows.begin(), founded++)->first);
    context.schedule("found guilds", context.seconds());
}
static const Job<&createNextResidentGuild> createNextResidentGuildJob{"found guilds"};

static void scheduleResidentGuilds(Context& context) {
    // Continues at the stored position after a restart. Once all rows are done, the job ends
    // without planning another run.
    context.schedule("found guilds", context.seconds());
}
static const AtResidentsReady scheduleResidentGuildsHook{&scheduleResidentGuilds};

// ---- Joining

static void answerJoinRequestsAsResident(Context& context, const std::string& guildId) {
    const GuildBook& guild = readGuildBook(context, guildId);
    if (!isLedByResident(guild)) return;
    std::string officer;
    for (const Membership& one : guild.members)
        if (one.job > EGuildJob::Common && isResident(one.player)) officer = one.player;
    // A copy is needed, because answerJoinRequest() erases and moves entries of guild.requests
    // during the loop.
    const std::vector<JoinRequest> waiting = guild.requests;
    // The number of members is read again for each request. Once the guild is full, the remaining
    // requests are declined instead of left waiting.
    for (const JoinRequest& one : waiting)
        if (isJoinRequestOpen(context, one))
            answerJoinRequest(context, guildId, one.id,
                              static_cast<int>(guild.members.size()) < maxGuildMembers(context), officer);
}
static const Job<&answerJoinRequestsAsResident> answerJoinRequestsAsResidentJob{"guild door"};

static void scheduleJoinAnswers(Context& context, const std::string& guildId) {
    constexpr int minDelay = 30, randomExtra = 90;
    // One visit per guild is enough: requests that arrive during the pause of 30 to 119 seconds
    // are answered together.
    if (!isLedByResident(readGuildBook(context, guildId)) || context.scheduledAt("guild door", guildId) != 0) return;
    context.schedule("guild door",
                     context.seconds() + minDelay + residentDice(guildId, "door", context.seconds()).roll(randomExtra),
                     guildId);
}
static const AtJoinRequest scheduleJoinAnswersHook{&scheduleJoinAnswers};

// Callers must have checked joinRefusalReason() first, as neither branch looks at cups or free
// places.
static void joinOrApplyAsResident(Context& context, const std::string& guildId, const std::string& resident) {
    if (readGuildBook(context, guildId).enter == EGuildEnter::Audit)
        addJoinRequest(context, guildId, resident);
    else
        addNewMember(context, guildId, resident);
}

// Lets a resident join a guild that a real player leads. The first residents join within minutes, the others after
// longer and longer pauses, until the guild has 20 members.
static void sendResidentToGuild(Context& context, const std::string& guildId) {
    constexpr int enoughMembers = 20, maxWaiting = 3, candidates = 40, longestPause = 12 * hour;
    const GuildBook& guild = readGuildBook(context, guildId);
    if (!guild.exists() || isLedByResident(guild)) return;
    const int members = static_cast<int>(guild.members.size());
    // Plans the next visit before the returns below, so visits go on while the guild is full or
    // crowded. With 1 member the pause is 120 seconds, with 5 it is 32 minutes, and from 10 on 12
    // hours. The inner minimum keeps the shift from overflowing.
    context.schedule("guild neighbour", context.seconds() + std::min(60 << std::min(members, 12), longestPause),
                     guildId);
    const auto isWaiting = [&](const JoinRequest& one) { return isJoinRequestOpen(context, one); };
    const bool isCrowded =
        guild.enter == EGuildEnter::Audit && std::ranges::count_if(guild.requests, isWaiting) >= maxWaiting;
    if (members >= enoughMembers || isCrowded) return;
    const auto hasApplied = [&](const std::string& id) {
        // Counts answered requests too, so a resident who was declined doesn't apply again while
        // that entry is kept.
        return std::ranges::count(guild.requests, id, &JoinRequest::player) > 0;
    };
    std::vector<std::string> free;
    const int cups = context.readBook<Player>(guild.members[0].player).cup;
    // Looks above the guild's minimum, where residents qualify: with a minimum of 1000 and a first
    // member with 700 cups, it searches near 1100.
    for (const std::string& id : residentsNearCups(context, std::max(cups, guild.enterCup + 100), candidates))
        if (!hasApplied(id) && joinRefusalReason(context, guildId, context.readBook<Player>(id)).empty())
            free.push_back(id);
    fight::Dice dice = residentDice(guildId, "neighbour", context.seconds());
    if (!free.empty()) joinOrApplyAsResident(context, guildId, randomElement(free, dice));
}
static const Job<&sendResidentToGuild> sendResidentToGuildJob{"guild neighbour"};

static void scheduleFirstResidents(Context& context, const std::string& guildId, const GuildEvent& event) {
    constexpr int firstPause = 60;
    // A handover from a resident to a real player also starts the visits, since
    // sendResidentToGuild() stops for guilds led by residents.
    const bool leads = event.eventType == EGuildEventType::Create || event.eventType == EGuildEventType::BePresident;
    if (leads && !isResident(event.userId))
        context.schedule("guild neighbour", context.seconds() + firstPause, guildId);
}
static const AtGuildEvent scheduleFirstResidentsHook{&scheduleFirstResidents};

// ---- A resident's hour

static void joinSuitableGuild(Context& context, const Player& resident, fight::Dice& dice) {
    constexpr int candidates = 50;
    constexpr size_t enoughMembers = 20;
    std::vector<std::string> suitable;
    for (const ListEntry& one : context.lists.bestEntries("guilds", candidates)) {
        const GuildBook& guild = readGuildBook(context, one.id);
        // The list holds the sum of all members' cups. The maximum prevents a division by zero.
        const int average = static_cast<int>(one.value / std::max<int64_t>(std::ssize(guild.members), 1));
        // The tolerance grows with the cups: a resident with 1000 accepts averages from 301 to
        // 1699.
        const bool hasSimilarCups = std::abs(average - resident.cup) < 200 + resident.cup / 2;
        if (isLedByResident(guild) && guild.members.size() < enoughMembers && hasSimilarCups &&
            joinRefusalReason(context, one.id, resident).empty())
            suitable.push_back(one.id);
    }
    if (!suitable.empty()) joinOrApplyAsResident(context, randomElement(suitable, dice), resident.id);
}

// Promotes members for donated cards if a resident leads the guild. Each promotion happens only once, so a member who
// is demoted later isn't promoted again.
static void promoteForDonations(Context& context, Player& player, Goal goal, int) {
    constexpr int cardsForFirstPromotion = 20, cardsForSecondPromotion = 100;
    if (goal != Goal::CardGiven) return;
    const std::string guildId = guildIdOf(context, player.id);
    if (!isLedByResident(readGuildBook(context, guildId))) return;
    Membership& member = *editGuildBook(context, guildId).find(player.id);
    // Adds two comparisons: 19 cards make 0, 20 make 1 and 100 make 2.
    const int earnedPromotions =
        (member.cardsGiven >= cardsForFirstPromotion) + (member.cardsGiven >= cardsForSecondPromotion);
    // `thanked` goes up even if the member's job is already high enough, which uses up that
    // promotion. One call promotes by one step at most.
    if (member.thanked < earnedPromotions && member.job < EGuildJob(++member.thanked))
        setMemberJob(context, guildId, player.id, EGuildJob(static_cast<int>(member.job) + 1));
}
static const AtGoalProgress promoteForDonationsHook{&promoteForDonations};

// Plays `hours` hours at once, so the chances below are multiplied by that number.
static void simulateGuildLife(Context& context, Player& resident, int hours) {
    constexpr int messagesPerDay = 5, daysInGuild = 60, daysWithoutGuild = 14, fewestMembers = 12;  // on average
    if (resident.id == readResidentGuildsBook(context).sleeper) {
        // Sets the last visit back each time, so that the leader's absence keeps growing.
        resident.seenAt = readResidentGuildsBook(context).asleepSince;
        return;
    }
    fight::Dice dice = residentDice(resident.id, "guild", context.seconds() / hour);
    const std::string guildId = guildIdOf(context, resident.id);
    if (guildId.empty()) {
        // One chance in 336 per hour, which makes 14 days on average.
        if (dice.roll(24 * daysWithoutGuild) < hours) joinSuitableGuild(context, resident, dice);
        return;
    }
    const GuildBook& guild = readGuildBook(context, guildId);
    const int members = static_cast<int>(guild.members.size());
    const EGuildJob job = guild.find(resident.id)->job;
    // Divides the messages among the members: with 20 of them each has 5 chances in 480 per hour,
    // which adds up to 5 messages a day for a guild full of residents.
    if (dice.roll(24 * members) < messagesPerDay * hours) {
        const int silence = guild.events.empty() ? 0 : context.seconds() - guild.events.back().eventTime;
        // After several hours the message is dated somewhere within them, but not before the
        // latest event, so the chat stays in order of time.
        addResidentChat(context, guildId, "talk", "", resident.id,
                        hours == 1 ? 0 : dice.roll(std::min(silence, hours * hour) + 1));
    }
    // Leaders and officers stay, and a guild doesn't shrink below 12 members this way.
    if (job != EGuildJob::Common || members <= fewestMembers || dice.roll(24 * daysInGuild) >= hours) return;
    addGuildEvent(context, guildId, EGuildEventType::Leave, resident.id);
    leaveGuild(context, resident.id);
}
static const AtResidentHour simulateGuildLifeHook{&simulateGuildLife};

// ---- Debug commands

// "guild 1" moves the player to the first guild of residents. "job 2" makes them a vice president there.
static void runGuildDebugCommand(Context& context, const std::string& name, int value, bool& isHandled) {
    if (name != "guild" && name != "job") return;
    isHandled = true;
    const std::string& id = context.player->id;
    if (name == "job") {
        // Sets the job directly, without the event that setMemberJob() would add.
        if (Membership* member = editGuildBook(context, guildIdOf(context, id)).find(id))
            member->job = EGuildJob(value);
        return pushGuildChanged(context, id);
    }
    if (!guildIdOf(context, id).empty()) leaveGuild(context, id);
    // House 0 marks the guilds of real players, so "guild 0" looks at no entries and just leaves
    // the current guild. Entry rules and the member limit aren't checked here.
    for (const ListEntry& one : context.lists.bestEntries("guilds", value > 0 ? 1000 : 0))
        if (readGuildBook(context, one.id).house == value) addNewMember(context, one.id, id);
}
static const DebugCommand runGuildDebugCommandHook{&runGuildDebugCommand};

}  // namespace server
