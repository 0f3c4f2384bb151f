// What residents do in guilds: they live in the first ones, come and go, open the door, and talk.
#include <algorithm>

#include "server/goals.h"
#include "server/guild/membership.h"
#include "server/job.h"
#include "server/residents.h"

namespace server {

static constexpr const char* houses = "guild_houses";

namespace {
struct GuildTownBook {
    int founded = 0;      // rows of the table
    std::string sleeper;  // leads a guild, and is away for good: his neighbours may ask for a new leader
    int asleepSince = 0;  // Unix second
    FIELDS(GuildTownBook, founded, sleeper, asleepSince)
};
}  // namespace

static const GuildTownBook& guildTown(Context& context) {
    return context.readBook<GuildTownBook>("town");
}

template <class T>
static const T& anyOf(const std::vector<T>& all, fight::Dice& dice) {
    return all[static_cast<size_t>(dice.roll(static_cast<int>(all.size())))];
}

// ---- Talking

// Nothing comes again before all has been said, and then what was said longest ago. 0 where there is nothing to say.
static int lineFor(Context& context, GuildBook& guild, const std::string& occasion, fight::Dice& dice) {
    constexpr size_t share = 4;
    const Tables::Table* lines = context.tables.find("guild_lines");
    if (!lines) return 0;
    std::vector<int> fresh, old;
    for (const auto& [row, cells] : lines->rows)
        if (cells[1] == occasion) (std::ranges::count(guild.said, row) ? old : fresh).push_back(row);
    if (fresh.empty() && old.empty()) return 0;
    std::ranges::sort(old, {}, [&](int row) { return std::ranges::find(guild.said, row) - guild.said.begin(); });
    old.resize((old.size() + share - 1) / share);
    const int line = anyOf(fresh.empty() ? old : fresh, dice);
    std::erase(guild.said, line);
    guild.said.push_back(line);
    return line;
}

// Whoever spoke last lets somebody else go on.
static std::string speakerIn(Context& context, const GuildBook& guild, const std::string& about, fight::Dice& dice) {
    std::vector<std::string> speakers;
    for (const Membership& one : guild.members)
        if (isResident(one.player) && one.player != about && one.player != guildTown(context).sleeper)
            speakers.push_back(one.player);
    if (speakers.size() > 1 && !guild.events.empty()) std::erase(speakers, guild.events.back().userId);
    return speakers.empty() ? "" : anyOf(speakers, dice);
}

// `ago`: he said it earlier, when nobody looked.
static void speak(Context& context, const std::string& guildId, const std::string& occasion,
                  const std::string& about = "", std::string speaker = "", int ago = 0) {
    GuildBook& guild = guildBook(context, guildId);
    fight::Dice dice = residentDice(guildId, occasion, guild.events.empty() ? 0 : guild.events.back().eventId);
    if (speaker.empty()) speaker = speakerIn(context, guild, about, dice);
    if (speaker.empty()) return;
    const int line = lineFor(context, guild, occasion, dice);
    if (line == 0) return;
    noteEvent(context, guildId, EGuildEventType::Chat, speaker, context.readBook<Player>(about).nickName, line);
    guild.events.back().eventTime -= ago;
    int& seenAt = context.find(speaker)->seenAt;
    seenAt = std::max(seenAt, context.seconds() - ago);
}

void residentsSpeak(Context& context, const std::string& guildId, const std::string& occasion,
                    const std::string& playerId) {
    constexpr int soonest = 20, spread = 40;
    const std::string what = guildId + " " + occasion + " " + playerId;
    fight::Dice dice = residentDice(what, "pause", context.seconds());
    if (context.scheduledAt("guild talk", what) == 0)
        context.schedule("guild talk", context.seconds() + soonest + dice.roll(spread), what);
}

static void talk(Context& context, const std::string& what) {
    const size_t first = what.find(' '), second = what.find(' ', first + 1);
    const std::string guildId = what.substr(0, first), occasion = what.substr(first + 1, second - first - 1);
    const std::string about = what.substr(second + 1);
    if (occasion != "bye" && guildIdOf(context, about) != guildId) return;  // he has left in between
    speak(context, guildId, occasion, about, occasion == "new" ? about : "");
}
static const Job<&talk> talks{"guild talk"};

// What kind of answer he expects, in any of the game's languages.
static std::string answerTo(const std::string& text) {
    std::string small = text;
    std::ranges::transform(small, small.begin(), [](char c) { return c >= 'A' && c <= 'Z' ? char(c + 32) : c; });
    const auto has = [&](std::initializer_list<std::string_view> words) {
        return std::ranges::any_of(words, [&](std::string_view word) { return small.find(word) != std::string::npos; });
    };
    if (has({"thank", "thx", "谢", "謝"})) return "thanked";
    if (has({"?", "？", "吗", "嗎"})) return "question";
    if (has({"hello", "hallo", "hey", "good morning", "good evening", "你好", "大家好", "早上好", "晚上好"}) ||
        small == "hi" || small.starts_with("hi ") || small.starts_with("hi,") || small.starts_with("hi!"))
        return "hello";
    return "answer";
}

static bool hasPeople(const GuildBook& guild) {
    return !std::ranges::all_of(guild.members, [](const Membership& one) { return isResident(one.player); });
}

static void hear(Context& context, const std::string& guildId, const GuildEvent& event) {
    const auto answer = [&](const std::string& occasion) { residentsSpeak(context, guildId, occasion, event.userId); };
    if (isResident(event.userId)) {
        if (event.eventType == EGuildEventType::Enter && hasPeople(lookAtGuild(context, guildId))) answer("new");
        return;
    }
    if (event.eventType == EGuildEventType::Enter) answer("greet");
    if (event.eventType == EGuildEventType::Leave) answer("bye");
    if (event.eventType == EGuildEventType::JobUp || event.eventType == EGuildEventType::BePresident) answer("praise");
    if (event.eventType != EGuildEventType::Chat) return;
    // Not everything needs an answer.
    const std::string occasion = answerTo(event.eventCont);
    if (occasion != "answer" || residentDice(guildId, "answers", event.eventId).roll(2) == 0) answer(occasion);
}
static const AtGuildEvent hearing{&hear};

// ---- The first guilds

static std::vector<std::string> neighboursFor(Context& context, int house) {
    constexpr int fewest = 12, spread = 9, near = 60;
    fight::Dice dice = residentDice(std::to_string(house), "neighbours", 0);
    std::vector<std::string> free, chosen;
    for (const std::string& id : residentsNear(context, context.tables.number(houses, house, "cups"), near))
        if (guildIdOf(context, id).empty()) free.push_back(id);
    for (int most = fewest + dice.roll(spread); most > 0 && !free.empty(); --most) {
        chosen.push_back(anyOf(free, dice));
        std::erase(free, chosen.back());
    }
    std::ranges::sort(chosen, std::greater(), [&](const std::string& id) { return context.readBook<Player>(id).cup; });
    return chosen;
}

// They have been there for a while, and have talked.
static void settle(Context& context, const std::string& guildId, int house) {
    constexpr int linesBefore = 4, between = 5 * hour;
    GuildBook& guild = guildBook(context, guildId);
    fight::Dice dice = residentDice(guildId, "settled", 0);
    for (Membership& one : guild.members) {
        const int days = 5 + dice.roll(90);
        one.joined -= days * day;
        one.cardsGiven = days * (1 + static_cast<int>(one.job)) * dice.roll(3) / 2;
    }
    guild.events.back().eventTime -= 100 * day;
    for (int line = linesBefore; line > 0; --line)
        speak(context, guildId, "talk", "", "", line * between - dice.roll(between));
    if (context.tables.number(houses, house, "asleep") == 0) return;
    constexpr int longAway = 12 * day;
    GuildTownBook& town = context.book<GuildTownBook>("town");
    town.sleeper = guild.members[0].player;
    town.asleepSince = context.find(town.sleeper)->seenAt = context.seconds() - longAway;
}

static void foundHouse(Context& context, int house) {
    constexpr size_t fewest = 3, deputies = 2, elders = 3;
    const std::vector<std::string> neighbours = neighboursFor(context, house);
    if (neighbours.size() < fewest) return;
    const std::string guildId = foundGuild(context, context.tables.text(houses, house, "name"), neighbours[0]);
    if (guildId.empty()) return;  // people were faster
    GuildBook& guild = guildBook(context, guildId);
    guild.house = house;
    guild.badge = context.tables.text(houses, house, "badge");
    guild.enter = static_cast<EGuildEnter>(context.tables.number(houses, house, "enter"));
    guild.enterCup = context.tables.number(houses, house, "enter_cups");
    const bool hasOfficers = context.tables.number(houses, house, "asleep") == 0;
    for (size_t i = 1; i < neighbours.size(); ++i) {
        const EGuildJob job = !hasOfficers || i > deputies + elders ? EGuildJob::Common
                              : i <= deputies                       ? EGuildJob::VicePresident
                                                                    : EGuildJob::Senior;
        joinGuild(context, guildId, neighbours[i], job);
    }
    showHome(context, guildId);
    settle(context, guildId, house);
    if (guild.enter != EGuildEnter::Closed) hangOut(context, guildId, "");
}

// One at a time, while people play already.
static void foundNext(Context& context) {
    const Tables::Table* table = context.tables.find(houses);
    int& founded = context.book<GuildTownBook>("town").founded;
    if (!table || founded >= static_cast<int>(table->rows.size())) return;
    foundHouse(context, std::next(table->rows.begin(), founded++)->first);
    context.schedule("found guilds", context.seconds());
}
static const Job<&foundNext> founding{"found guilds"};

static void beginFounding(Context& context) {
    context.schedule("found guilds", context.seconds());
}
static const AtTownFull townIsFull{&beginFounding};

// ---- At the door

// Where residents lead, they answer soon.
static void openDoor(Context& context, const std::string& guildId) {
    const GuildBook& guild = lookAtGuild(context, guildId);
    if (!isLedByResident(guild)) return;
    std::string officer;
    for (const Membership& one : guild.members)
        if (one.job > EGuildJob::Common && isResident(one.player)) officer = one.player;
    const std::vector<JoinRequest> waiting = guild.requests;
    for (const JoinRequest& one : waiting)
        if (isAtTheDoor(context, one))
            answerRequest(context, guildId, one.id, static_cast<int>(guild.members.size()) < placesInAGuild(context),
                          officer);
}
static const Job<&openDoor> doors{"guild door"};

static void hearBell(Context& context, const std::string& guildId) {
    constexpr int soonest = 30, spread = 90;
    if (!isLedByResident(lookAtGuild(context, guildId)) || context.scheduledAt("guild door", guildId) != 0) return;
    context.schedule("guild door",
                     context.seconds() + soonest + residentDice(guildId, "door", context.seconds()).roll(spread),
                     guildId);
}
static const AtJoinRequest bells{&hearBell};

static void knock(Context& context, const std::string& guildId, const std::string& resident) {
    if (lookAtGuild(context, guildId).enter == EGuildEnter::Audit)
        ringTheBell(context, guildId, resident);
    else
        letIn(context, guildId, resident);
}

// A guild that people lead: the first ones come within minutes, and it always has room for more people.
static void sendNeighbour(Context& context, const std::string& guildId) {
    constexpr int enough = 20, mostWaiting = 3, near = 40, longest = 12 * hour;
    const GuildBook& guild = lookAtGuild(context, guildId);
    if (!guild.exists() || isLedByResident(guild)) return;
    const int members = static_cast<int>(guild.members.size());
    context.schedule("guild neighbour", context.seconds() + std::min(60 << std::min(members, 12), longest), guildId);
    const auto isWaiting = [&](const JoinRequest& one) { return isAtTheDoor(context, one); };
    const bool isCrowded =
        guild.enter == EGuildEnter::Audit && std::ranges::count_if(guild.requests, isWaiting) >= mostWaiting;
    if (members >= enough || isCrowded) return;
    const auto asked = [&](const std::string& id) {
        return std::ranges::count(guild.requests, id, &JoinRequest::player) > 0;
    };
    std::vector<std::string> free;
    const int cups = context.readBook<Player>(guild.members[0].player).cup;
    for (const std::string& id : residentsNear(context, std::max(cups, guild.enterCup + 100), near))
        if (!asked(id) && whyNotIn(context, guildId, context.readBook<Player>(id)).empty()) free.push_back(id);
    fight::Dice dice = residentDice(guildId, "neighbour", context.seconds());
    if (!free.empty()) knock(context, guildId, anyOf(free, dice));
}
static const Job<&sendNeighbour> newNeighbours{"guild neighbour"};

static void noticeNewLeader(Context& context, const std::string& guildId, const GuildEvent& event) {
    constexpr int aLook = 60;
    const bool leads = event.eventType == EGuildEventType::Create || event.eventType == EGuildEventType::BePresident;
    if (leads && !isResident(event.userId)) context.schedule("guild neighbour", context.seconds() + aLook, guildId);
}
static const AtGuildEvent newLeaders{&noticeNewLeader};

// ---- An hour of one of them

static void lookForHome(Context& context, const Player& resident, fight::Dice& dice) {
    constexpr int known = 50;
    constexpr size_t crowded = 20;
    std::vector<std::string> homes;
    for (const Listed& one : context.lists.best("guilds", known)) {
        const GuildBook& guild = lookAtGuild(context, one.id);
        const int average = static_cast<int>(one.value / std::max<int64_t>(std::ssize(guild.members), 1));
        const bool isLikeHim = std::abs(average - resident.cup) < 200 + resident.cup / 2;
        if (isLedByResident(guild) && guild.members.size() < crowded && isLikeHim &&
            whyNotIn(context, one.id, resident).empty())
            homes.push_back(one.id);
    }
    if (!homes.empty()) knock(context, anyOf(homes, dice), resident.id);
}

// Where residents lead, people rise by the cards that they have given. Each step comes once: whom a deputy lowers later
// stays there.
static void promoteHelper(Context& context, Player& player, Goal what, int) {
    constexpr int forElders = 20, forDeputies = 100;
    if (what != Goal::CardGiven) return;
    const std::string guildId = guildIdOf(context, player.id);
    if (!isLedByResident(lookAtGuild(context, guildId))) return;
    Membership& his = *guildBook(context, guildId).find(player.id);
    const int earned = (his.cardsGiven >= forElders) + (his.cardsGiven >= forDeputies);
    if (his.thanked < earned && his.job < EGuildJob(++his.thanked))
        changeJob(context, guildId, player.id, EGuildJob(static_cast<int>(his.job) + 1));
}
static const AtGoal helpersRise{&promoteHelper};

static void liveInGuild(Context& context, Player& resident, int hours) {
    constexpr int linesADay = 5, daysAtHome = 60, daysOutside = 14, fewest = 12;
    if (resident.id == guildTown(context).sleeper) {
        resident.seenAt = guildTown(context).asleepSince;
        return;
    }
    fight::Dice dice = residentDice(resident.id, "guild", context.seconds() / hour);
    const std::string guildId = guildIdOf(context, resident.id);
    if (guildId.empty()) {
        if (dice.roll(24 * daysOutside) < hours) lookForHome(context, resident, dice);
        return;
    }
    const GuildBook& guild = lookAtGuild(context, guildId);
    const int members = static_cast<int>(guild.members.size());
    const EGuildJob job = guild.find(resident.id)->job;
    if (dice.roll(24 * members) < linesADay * hours) {
        const int quiet = guild.events.empty() ? 0 : context.seconds() - guild.events.back().eventTime;
        speak(context, guildId, "talk", "", resident.id, hours == 1 ? 0 : dice.roll(std::min(quiet, hours * hour) + 1));
    }
    if (job != EGuildJob::Common || members <= fewest || dice.roll(24 * daysAtHome) >= hours) return;
    noteEvent(context, guildId, EGuildEventType::Leave, resident.id);
    leaveGuild(context, resident.id);
}
static const AsResidentsLive guildLife{&liveInGuild};

// ---- For trying out

// "guild 1" leads into the first guild of residents, "job 2" makes him a deputy there.
static void tryGuild(Context& context, const std::string& name, int value, bool& known) {
    if (name != "guild" && name != "job") return;
    known = true;
    const std::string& id = context.player->id;
    if (name == "job") {
        if (Membership* member = guildBook(context, guildIdOf(context, id)).find(id)) member->job = EGuildJob(value);
        return tellGuildChanged(context, id);
    }
    if (!guildIdOf(context, id).empty()) leaveGuild(context, id);
    for (const Listed& one : context.lists.best("guilds", value > 0 ? 1000 : 0))
        if (lookAtGuild(context, one.id).house == value) letIn(context, one.id, id);
}
static const DebugCommand trying{&tryGuild};

}  // namespace server
