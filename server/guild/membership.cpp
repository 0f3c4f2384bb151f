/*
 * Handles the requests with which players find, found, join, manage and leave guilds, and offers
 * the same steps to residents. A handler first checks the player's job and the request, then
 * replies, and after that changes the guild's book, adds events and notifies members. Three ranked
 * lists accompany the books: all guilds by cups, those with free places, and those with a
 * recruiting notice. They don't follow the books by themselves, so whoever changes members or
 * entry rules must call updateOpenGuildList(). Functions that check something return the reason
 * for a refusal in English, or an empty text if there is none.
 */
#include "server/guild/membership.h"

#include <algorithm>
#include <cstdlib>

#include "engine/base/utf.h"
#include "server/handlers/mail.h"
#include "server/handlers/player_data.h"
#include "server/handlers/season_pass.h"
#include "server/job.h"
#include "server/names.h"
#include "server/residents.h"

namespace server {

static constexpr Parameter memberLimit{40002}, guildPrice{40003}, rankToCreateGuild{40004};
// Ranks guilds by the sum of their cups. It also keeps their names, which must be unique and can
// be searched.
static constexpr const char* const guildsByCups = "guilds";
static constexpr const char* const recruitingGuilds = "guild recruits";  // sorted by the time of the recruiting text
static constexpr const char* const openGuilds = "guild homes";           // guilds that accept members, by average cups
// Rows of the mails that are sent to a player after decisions about their membership.
static constexpr int kickedMail = 40, acceptedMail = 41, replacedMail = 42, rejectedMail = 43, welcomeMail = 2;
// `longAbsence` serves two purposes in findSuccessor(): the longest time that an active member may
// be away, and the shortest membership that counts once a leader has been gone for a month.
static constexpr int recruitCooldown = 8 * hour, longAbsence = 7 * day;

int maxGuildMembers(Context& context) {
    return context.tables.parameter(memberLimit);
}

// Returns a pointer into the list of members, or null if nobody leads the guild. Adding or
// removing members can make it invalid.
static const Membership* findGuildLeader(const GuildBook& guild) {
    const auto found = std::ranges::find(guild.members, EGuildJob::President, &Membership::job);
    return found == guild.members.end() ? nullptr : &*found;
}

// Also false for a guild without a leader, so callers needn't check that first.
bool isLedByResident(const GuildBook& guild) {
    const Membership* leader = findGuildLeader(guild);
    return leader && isResident(leader->player);
}

// Reads the sum from the ranked list instead of adding up the members' cups.
int cupsOfGuild(Context& context, const std::string& guildId) {
    return static_cast<int>(context.lists.find(guildsByCups, guildId).value);
}

// ---- Texts that players write

// Finds forbidden words even if blanks stand between their letters.
static bool hasForbiddenWord(Context& context, std::string text) {
    // Works on its own copy of the text. The position stays put after a deletion, so several
    // blanks in a row all go: "b  a d" becomes "bad".
    for (const std::string_view gap : {" ", "&", "\u3000"})
        for (size_t at = 0; (at = text.find(gap, at)) != std::string::npos;) text.erase(at, gap.size());
    // Empty cells must be skipped, because an empty word would be found in every text.
    return std::ranges::any_of(context.tables.rows("forbidenWords_mobile"), [&](const auto& row) {
        return !row.second[1].empty() && text.find(row.second[1]) != std::string::npos;
    });
}

std::string textRefusalReason(Context& context, const std::string& text, int maxLength) {
    // No value means that the text has characters that aren't allowed, while 0 means that there is
    // nothing to see. An empty text thus passes here, and callers that need one must check for 0
    // themselves.
    if (!visibleLengthIfAllowed(text)) return "Not everybody could read this";
    // Counts UTF-16 units, so a character outside the basic plane counts twice.
    if (engine::utf16Length(text) > maxLength) return "This is too long";
    return hasForbiddenWord(context, text) ? "Please choose friendlier words" : "";
}

std::string translatedText(Context& context, const std::string& table, int row, const std::string& column) {
    constexpr int english = 10002;
    // Columns are named by a prefix and a language number, such as "about_10002". Jobs run without
    // a requesting player and use English, which also replaces a missing translation.
    const std::string text =
        context.tables.text(table, row, column + std::to_string(context.player ? context.player->lang : english));
    return text.empty() ? context.tables.text(table, row, column + std::to_string(english)) : text;
}

static std::string toSingleLine(std::string text) {
    // Line breaks become blanks before trimming, so those at either end disappear as well.
    std::ranges::replace_if(
        text, [](char letter) { return letter == '\n' || letter == '\r' || letter == '\t'; }, ' ');
    const size_t from = text.find_first_not_of(' ');
    // For " ab " the first letter is at 1 and the last at 2, which leaves 2 + 1 - 1 = 2
    // characters. A text of blanks becomes empty.
    return from == std::string::npos ? "" : text.substr(from, text.find_last_not_of(' ') + 1 - from);
}

// Counts Chinese characters twice, as the client does.
static int nameWidth(const std::string& name) {
    int width = 0;
    for (size_t at = 0; at < name.size();) {
        // nextCharacter() moves `at` past the letter, which is why the loop has no step of its
        // own.
        const char32_t letter = engine::nextCharacter(name, at);
        // A name of two Chinese characters and "ab" has width 6. Letters outside both ranges add
        // nothing, so createGuild() limits the plain length too.
        width += letter <= 0xFF ? 1 : letter >= 0x4E00 && letter <= 0x9FA5 ? 2 : 0;
    }
    return width;
}

// ---- Guild data and lists

template <class Row>
static Row guildListRow(Context& context, const std::string& guildId) {
    // Serves the two kinds of list row, which share these field names. sendGuildList() adds the
    // recruiting text to its own kind afterwards.
    const GuildBook& guild = readGuildBook(context, guildId);
    Row row;
    row.guildId = guildId;
    row.guildName = guild.name;
    row.guildBadge = guild.badge;
    row.guildDesc = guild.description;
    row.memberNum = static_cast<int>(guild.members.size());
    row.memberNumLimit = maxGuildMembers(context);
    row.enterSetting = guild.enter;
    row.enterCup = guild.enterCup;
    row.guildCup = cupsOfGuild(context, guildId);
    // Without a leader these two fields keep their defaults.
    if (const Membership* leader = findGuildLeader(guild)) {
        row.presidentUserId = leader->player;
        row.presidentNickName = context.readBook<Player>(leader->player).nickName;
    }
    return row;
}

static GuildData guildDataOf(Context& context, const std::string& guildId) {
    GuildData data;
    const GuildBook& guild = readGuildBook(context, guildId);
    // Data without a guild id tells the client that there is no guild.
    if (!guild.exists()) return data;
    data.guildId = guildId;
    data.guildName = guild.name;
    data.guildBadge = guild.badge;
    // Guilds founded from the table store no description until an officer edits it, so each player
    // reads the default in their own language.
    const bool hasDefaultText = guild.description.empty() && guild.house != 0;
    data.guildDesc =
        hasDefaultText ? translatedText(context, "guild_houses", guild.house, "about_") : guild.description;
    data.enterSetting = guild.enter;
    data.enterCup = guild.enterCup;
    for (const Membership& one : guild.members) {
        const Player& player = context.readBook<Player>(one.player);
        GuildMember& member = data.memberList.emplace_back();
        copyPublicData(player, member);
        member.memberJob = one.job;
        member.donateCount = one.cardsGiven;
        member.activePassport = hasSeasonPass(context, one.player);
        // The guild's total covers present members only, since it is added up from their entries.
        data.donateCount += one.cardsGiven;
        if (one.job == EGuildJob::President) data.presidentUserId = one.player;
    }
    return data;
}

// Adds to the public data what only members may see: the pause for the next notice and what other
// parts of the server contribute.
static GC_Guild_Data_Rspd ownGuildData(Context& context) {
    GC_Guild_Data_Rspd reply;
    const std::string guildId = guildIdOf(context, context.player->id);
    reply.guildData = guildDataOf(context, guildId);
    if (guildId.empty()) return reply;
    const int since = context.seconds() - readGuildBook(context, guildId).recruitedAt;
    // Three hours after a notice, 5 of the 8 hours remain. Once the pause is over, the maximum
    // turns negative values into 0.
    reply.guildRecruitRemainTime = std::max(recruitCooldown - since, 0);
    GuildDataPart::fillReply(context, reply);
    return reply;
}

static void sendOwnGuild(Context& context, const CG_Guild_Data_Rqst&) {
    context.reply<GC_Guild_Data_Rspd>() = ownGuildData(context);
    MemberBook& member = context.editBook<MemberBook>();
    // Reads and clears the mark together, so that the player is told once. It is cleared even if
    // they are in a new guild by now, in which case the flag isn't sent.
    const int wasRemoved = std::exchange(member.wasRemoved, 0);
    // The last reply is the one added above. Nothing may add another reply in between, or the cast
    // would hit the wrong type.
    if (member.guild.empty()) static_cast<GC_Guild_Data_Rspd&>(*context.replies.back()).guildData.kickFlag = wasRemoved;
}
static const RegisterHandler<&sendOwnGuild> sendOwnGuildHandler;

static void sendGuildDetails(Context& context, const CG_Guild_DetailData_Rqst& request) {
    const std::string guildId = std::to_string(request.guildId);
    if (!readGuildBook(context, guildId).exists())
        return context.refuse<GC_Guild_DetailData_Rspd>(EServerError::Refused, "There is no such guild");
    // Members get the fuller data of their own guild even when they open it through its public
    // page.
    const bool isOwn = guildId == guildIdOf(context, context.player->id);
    context.reply<GC_Guild_DetailData_Rspd>().guildData =
        isOwn ? ownGuildData(context).guildData : guildDataOf(context, guildId);
}
static const RegisterHandler<&sendGuildDetails> sendGuildDetailsHandler;

// Returns why the guild takes no new members at all, or an empty text if it does.
static std::string closedGuildReason(Context& context, const GuildBook& guild) {
    if (guild.enter == EGuildEnter::Closed) return "This guild isn't taking new members";
    return static_cast<int>(guild.members.size()) >= maxGuildMembers(context) ? "This guild is full" : "";
}

// Must run after each change of members, cups or entry rule. It lists the guild under its average
// cups or takes it off, so calling it once too often does no harm.
void updateOpenGuildList(Context& context, const std::string& guildId) {
    const GuildBook& guild = readGuildBook(context, guildId);
    const int members = static_cast<int>(guild.members.size());
    // The check for members also guards the division below.
    if (members > 0 && closedGuildReason(context, guild).empty())
        context.lists.set(openGuilds, guildId, cupsOfGuild(context, guildId) / members);
    else
        context.lists.remove(openGuilds, guildId);
}
// Gives updateOpenGuildList() the parameters that this hook passes.
static void updateOpenGuildListAfterLeave(Context& context, const std::string& guildId, const std::string&) {
    updateOpenGuildList(context, guildId);
}
static const AtGuildLeft updateOpenGuildListAfterLeaveHook{&updateOpenGuildListAfterLeave};
static void updateOpenGuildListAfterCupChange(Context& context, const Player& player, Amount kind, int) {
    if (kind != Amount::Cup) return;
    const std::string guildId = guildIdOf(context, player.id);
    if (!guildId.empty()) updateOpenGuildList(context, guildId);
}
// The average is worked out from the list of all guilds, so this hook must run after the one that
// brings the guild's sum there up to date.
static constexpr int afterGuildCups = 1;
static const AtAmountChanged updateOpenGuildListAfterCupChangeHook{&updateOpenGuildListAfterCupChange, afterGuildCups};

// Returns guilds that the player can join, those with similar cups first, or the best guilds if they are in one.
static std::vector<std::string> suggestGuilds(Context& context, const Player& player) {
    // Fetches more guilds than are shown, because joinRefusalReason() may turn some down.
    constexpr int candidates = 100, maxShown = 20;
    const bool isMember = !guildIdOf(context, player.id).empty();
    std::vector<ListEntry> found = isMember ? context.lists.bestEntries(guildsByCups, maxShown)
                                            : context.lists.nearestEntries(openGuilds, player.cup, candidates);
    const auto distance = [&](const ListEntry& one) { return std::abs(one.value - player.cup); };
    if (!isMember) std::ranges::stable_sort(found, {}, distance);
    std::vector<std::string> ids;
    // Members skip the check, which would refuse them every guild because they are in one already.
    for (const ListEntry& one : found)
        if (std::ssize(ids) < maxShown && (isMember || joinRefusalReason(context, one.id, player).empty()))
            ids.push_back(one.id);
    return ids;
}

static std::vector<std::string> searchGuilds(Context& context, const std::string& text) {
    constexpr int maxShown = 20;
    std::vector<std::string> ids;
    // A text that is the id of a guild puts that guild first. The search by name then leaves it
    // out, so it can't appear twice.
    if (readGuildBook(context, text).exists()) ids.push_back(text);
    for (const ListEntry& one : context.lists.searchByName(guildsByCups, text, maxShown))
        if (one.id != text) ids.push_back(one.id);
    return ids;
}

static void sendGuildList(Context& context, const CG_Guild_List_Rqst& request) {
    constexpr int maxShown = 20;
    GC_Guild_List_Rspd& reply = context.reply<GC_Guild_List_Rspd>();
    // The field that is called `guildId` carries the search text. If it is empty after trimming,
    // the player gets suggestions instead.
    const std::string text = toSingleLine(request.guildId);
    for (const std::string& id : text.empty() ? suggestGuilds(context, *context.player) : searchGuilds(context, text))
        reply.guildList.push_back(guildListRow<GuildSimpleData>(context, id));
    constexpr int candidates = 100;
    // The value in this list is the time of the notice, so the best entries are the latest ones.
    for (const ListEntry& one : context.lists.bestEntries(recruitingGuilds, candidates)) {
        const GuildBook& guild = readGuildBook(context, one.id);
        // Full or closed guilds stay in the list and are only passed over here, so their notice
        // shows again once a place is free.
        if (std::ssize(reply.recruitList) == maxShown || !closedGuildReason(context, guild).empty()) continue;
        reply.recruitList.push_back(guildListRow<GuildRecruitData>(context, one.id));
        reply.recruitList.back().recruitContent = guild.recruitText.empty()
                                                      ? translatedText(context, "guild_houses", guild.house, "room_")
                                                      : guild.recruitText;
    }
}
static const RegisterHandler<&sendGuildList> sendGuildListHandler;

static void fillGuildId(Context& context, GC_User_Data_Rspd& data) {
    data.guildId = guildIdOf(context, context.player->id);
}
static const PlayerDataPart fillGuildIdPart{&fillGuildId};

// Makes the client load the guild's badge for the lobby, or show the player that they were kicked.
static void pushGuildAtLogin(Context& context) {
    // `wasRemoved` must be checked too: a kicked player has no guild any more, but still has to
    // hear about it. sendOwnGuild() clears the mark later.
    const MemberBook& member = context.readBook<MemberBook>(context.player->id);
    if (!member.guild.empty() || member.wasRemoved) pushGuildChanged(context, context.player->id);
}
static const AtLogin pushGuildAtLoginHook{&pushGuildAtLogin};

// ---- Joining

std::string registerGuild(Context& context, const std::string& name, const std::string& founder) {
    // Ids are 100 plus a running number, written as text. A number used for a refused name isn't
    // given out again.
    constexpr int firstId = 100;
    const std::string guildId = std::to_string(firstId + context.lists.nextNumber("guild"));
    // Claims the name before the book is edited, so a name that is taken leaves no half-made guild
    // behind.
    if (!context.lists.claimName(guildsByCups, name, guildId)) return "";
    editGuildBook(context, guildId).name = name;
    // Callers still have to set the badge and the rules and then update the list of open guilds,
    // as createGuild() and createResidentGuild() do.
    joinGuild(context, guildId, founder, EGuildJob::President);
    addGuildEvent(context, guildId, EGuildEventType::Create, founder);
    return guildId;
}

static std::string guildRulesRefusalReason(Context& context, const std::string& badge, const std::string& description,
                                           EGuildEnter enter, int cups) {
    constexpr int maxLength = 80, maxCups = 9900;
    // The order of these checks matters, because std::stoi() throws on letters and on numbers that
    // are too large. At most 8 digits always fit. Refusing a leading 0 leaves a single spelling
    // for each badge.
    const bool isBadge = !badge.empty() && badge.size() < 9 && badge[0] != '0' &&
                         std::ranges::all_of(badge, [](char c) { return c >= '0' && c <= '9'; }) &&
                         context.tables.hasRow("badge_mobile", std::stoi(badge));
    if (!isBadge) return "There is no such badge";
    // The entry rule is a number sent by the client, so it can lie outside the enumeration.
    if (enter < EGuildEnter::None || enter > EGuildEnter::Closed || cups < 0 || cups > maxCups)
        return "A guild can't have such rules";
    return textRefusalReason(context, description, maxLength);
}

static void createGuild(Context& context, const CG_Guild_Create_Rqst& request) {
    constexpr int maxWidth = 16;
    const auto refuse = [&](const std::string& why, EServerError code = EServerError::Refused) {
        context.refuse<GC_Guild_Create_Rspd>(code, why);
    };
    const std::string name = toSingleLine(request.guildName), description = toSingleLine(request.guildDesc);
    const int price = context.tables.parameter(guildPrice);
    if (!guildIdOf(context, context.player->id).empty()) return refuse("You are in a guild already");
    if (context.player->rank < context.tables.parameter(rankToCreateGuild))
        return refuse("Your rank is too low for this");
    if (const std::string refusal = textRefusalReason(context, name, maxWidth); !refusal.empty())
        return refuse(refusal);
    // Asks for a visible character, since a name could pass the earlier check and still show
    // nothing.
    if (visibleLengthIfAllowed(name) == 0 || nameWidth(name) > maxWidth)
        return refuse("A guild name needs 1 to 16 characters");
    if (const std::string refusal =
            guildRulesRefusalReason(context, request.guildBadge, description, request.enterSetting, request.enterCup);
        !refusal.empty())
        return refuse(refusal);
    // Checks the gold before the name is claimed, because a refusal after that would leave a guild
    // that nobody has paid for.
    if (context.player->coin < price) return refuse("Not enough gold", EServerError::TooPoor);
    const std::string guildId = registerGuild(context, name, context.player->id);
    if (guildId.empty()) return refuse("Another guild has this name");
    context.reply<GC_Guild_Create_Rspd>();
    // The player pays only after registerGuild() has succeeded, so a name that is taken costs
    // nothing.
    context.change(Amount::Coin, -price);
    GuildBook& guild = editGuildBook(context, guildId);
    guild.badge = request.guildBadge;
    guild.description = description;
    guild.enter = request.enterSetting;
    guild.enterCup = request.enterCup;
    // Has to follow the assignments above: until the rule is set, the guild might be listed as
    // open although it is closed.
    updateOpenGuildList(context, guildId);
}
static const RegisterHandler<&createGuild> createGuildHandler;

// Shared by requests of players, by suggestions and by the residents' choice of a guild. It passes
// for guilds with join requests too, and the caller then chooses between addJoinRequest() and
// addNewMember().
std::string joinRefusalReason(Context& context, const std::string& guildId, const Player& player) {
    const GuildBook& guild = readGuildBook(context, guildId);
    if (!guild.exists()) return "There is no such guild";
    if (!guildIdOf(context, player.id).empty()) return "You are in a guild already";
    if (const std::string reason = closedGuildReason(context, guild); !reason.empty()) return reason;
    return player.cup < guild.enterCup ? "You need more cups for this guild" : "";
}

// Adds the member without asking for cups or free places, which callers check. The event comes
// last, so whatever reacts to it finds the player in the guild.
void addNewMember(Context& context, const std::string& guildId, const std::string& playerId) {
    joinGuild(context, guildId, playerId, EGuildJob::Common);
    updateOpenGuildList(context, guildId);
    addGuildEvent(context, guildId, EGuildEventType::Enter, playerId);
    // The welcome mail goes out once per player, however many guilds they join.
    if (std::exchange(context.editBook<MemberBook>(playerId).wasGreeted, 1) == 0)
        sendMail(context, playerId, {.row = welcomeMail});
}

// A join request ends when the player joins any guild, even if they have left that guild again.
bool isJoinRequestOpen(Context& context, const JoinRequest& request) {
    constexpr int requestLifetime = week;
    const MemberBook& member = context.readBook<MemberBook>(request.player);
    // A request made 6 days ago by a player who has joined no guild since is open. After 7 days it
    // has expired, though its entry may remain for a while.
    return request.isHandled == 0 && member.guild.empty() && request.made >= member.movedInAt &&
           context.seconds() - request.made < requestLifetime;
}

void addJoinRequest(Context& context, const std::string& guildId, const std::string& playerId) {
    constexpr int maxWaiting = 30;
    std::vector<JoinRequest>& requests = editGuildBook(context, guildId).requests;
    // Removes unanswered requests that have expired or whose player has found a guild. Answered
    // ones stay, since officers see them as history. Afterwards "not handled" means "open", and
    // the two checks below rely on that.
    std::erase_if(requests,
                  [&](const JoinRequest& one) { return one.isHandled == 0 && !isJoinRequestOpen(context, one); });
    const auto isWaiting = [](const JoinRequest& one) { return one.isHandled == 0; };
    const auto isRepeated = [&](const JoinRequest& one) { return isWaiting(one) && one.player == playerId; };
    // Don't add a second request, but run the hook again: a resident may lead the guild by now, and answer requests.
    if (std::ranges::any_of(requests, isRepeated)) return AtJoinRequest::run(context, guildId);
    // With 30 open requests the oldest gives way. New ones are added at the end, so the first
    // unanswered entry is the oldest.
    if (std::ranges::count_if(requests, isWaiting) >= maxWaiting)
        requests.erase(std::ranges::find_if(requests, isWaiting));
    requests.push_back(
        {.id = context.lists.nextNumber("guild request"), .made = context.seconds(), .player = playerId});
    AtJoinRequest::run(context, guildId);
}

static void joinOrApplyToGuild(Context& context, const CG_Guild_Enter_Rqst& request) {
    // The id comes from the client, and an unknown one is refused here before the guild's book is
    // edited.
    const std::string why = joinRefusalReason(context, request.guildId, *context.player);
    if (!why.empty()) return context.refuse<GC_Guild_Enter_Rspd>(EServerError::Refused, why);
    GC_Guild_Enter_Rspd& reply = context.reply<GC_Guild_Enter_Rspd>();
    // The reply then has no guild id, as the player is only waiting for an answer.
    if (readGuildBook(context, request.guildId).enter == EGuildEnter::Audit)
        return addJoinRequest(context, request.guildId, context.player->id);
    reply.guildId = request.guildId;
    addNewMember(context, request.guildId, context.player->id);
}
static const RegisterHandler<&joinOrApplyToGuild> joinOrApplyToGuildHandler;

// ---- Officers

namespace {
// The requesting player's guild, and their job in it.
struct OwnGuild {
    std::string guildId;
    // Points to the stored book, so changes through it are kept and `guild` shows them at once.
    GuildBook* guild = nullptr;
    // A copy of the job at the time of the check. It doesn't follow later changes such as a
    // handover.
    EGuildJob job = EGuildJob::Common;
};
}  // namespace

// Sets `own` to the player's guild, or refuses the request if they are in no guild or their job is too low.
template <class Reply>
static bool requireGuildJob(Context& context, EGuildJob least, OwnGuild& own) {
    own.guildId = guildIdOf(context, context.player->id);
    if (own.guildId.empty()) {
        context.refuse<Reply>(EServerError::Refused, "You aren't in a guild");
        return false;
    }
    own.guild = &editGuildBook(context, own.guildId);
    // Relies on the player's own book and the list of members agreeing: somebody with a guild id
    // must be found among its members.
    own.job = own.guild->find(context.player->id)->job;
    if (own.job >= least) return true;
    context.refuse<Reply>(EServerError::Refused, "Your role in the guild doesn't allow this");
    return false;
}

static void pushGuildChangedToMembers(Context& context, const GuildBook& guild) {
    for (const Membership& one : guild.members) pushGuildChanged(context, one.player);
}

static void changeGuildRules(Context& context, const CG_Guild_Setting_Rqst& request) {
    OwnGuild own;
    // The refusal has been sent already if this returns false, so the handler just ends.
    if (!requireGuildJob<GC_Guild_Setting_Rspd>(context, EGuildJob::VicePresident, own)) return;
    const std::string description = toSingleLine(request.guildDesc);
    const std::string fault =
        guildRulesRefusalReason(context, request.guildBadge, description, request.enterSetting, request.enterCup);
    if (!fault.empty()) return context.refuse<GC_Guild_Setting_Rspd>(EServerError::Refused, fault);
    context.reply<GC_Guild_Setting_Rspd>();
    own.guild->badge = request.guildBadge;
    // If the player hasn't edited the default text, the client sends back its translation. Don't store that, so that
    // other players still see the text in their own language.
    if (own.guild->house == 0 || description != translatedText(context, "guild_houses", own.guild->house, "about_"))
        own.guild->description = description;
    own.guild->enter = request.enterSetting;
    own.guild->enterCup = request.enterCup;
    updateOpenGuildList(context, own.guildId);
    // Every member's client shows the badge and the rules, so all of them are told.
    pushGuildChangedToMembers(context, *own.guild);
}
static const RegisterHandler<&changeGuildRules> changeGuildRulesHandler;

// Doesn't check the pause or the text, which changeRecruitText() does for players. Storing the
// time starts the next pause and also ranks the notice.
void publishRecruitText(Context& context, const std::string& guildId, const std::string& text) {
    GuildBook& guild = editGuildBook(context, guildId);
    guild.recruitText = text;
    guild.recruitedAt = context.seconds();
    context.lists.set(recruitingGuilds, guildId, context.seconds());
}

static void changeRecruitText(Context& context, const CG_Guild_SetRecruit_Rqst& request) {
    constexpr int maxLength = 80;
    OwnGuild own;
    if (!requireGuildJob<GC_Guild_SetRecruit_Rspd>(context, EGuildJob::Senior, own)) return;
    const std::string text = toSingleLine(request.recruitContent);
    // A text with forbidden characters has no visible length at all, which isn't equal to 0. It
    // passes the first check and is refused by textRefusalReason() instead.
    std::string fault = visibleLengthIfAllowed(text) == 0 ? "This message is empty"
                        : context.seconds() - own.guild->recruitedAt < recruitCooldown
                            ? "Your last notice is still up. Try again later"
                            : textRefusalReason(context, text, maxLength);
    // Players don't see notices of guilds that they can't join.
    if (fault.empty()) fault = closedGuildReason(context, *own.guild);
    if (!fault.empty()) return context.refuse<GC_Guild_SetRecruit_Rspd>(EServerError::Refused, fault);
    context.reply<GC_Guild_SetRecruit_Rspd>();
    publishRecruitText(context, own.guildId, text);
    pushGuildChangedToMembers(context, *own.guild);
}
static const RegisterHandler<&changeRecruitText> changeRecruitTextHandler;

// Without this the id of a closed guild would stay in the list and take up a place among the
// notices.
static void removeRecruitText(Context& context, const std::string& guildId) {
    context.lists.remove(recruitingGuilds, guildId);
}
static const AtGuildClosed removeRecruitTextHook{&removeRecruitText};

// Returns the join requests as the client shows them: first the open ones, then those that were answered.
static std::vector<GuildApply> joinRequestRows(Context& context, const GuildBook& guild) {
    std::vector<GuildApply> list;
    // Two passes over the same list give the order. Unanswered requests that have expired appear
    // in neither of them.
    for (const int isHandled : {0, 1})
        for (const JoinRequest& one : guild.requests) {
            if (one.isHandled != isHandled || (isHandled == 0 && !isJoinRequestOpen(context, one))) continue;
            const Player& player = context.readBook<Player>(one.player);
            GuildApply& row = list.emplace_back();
            row.applyId = one.id;
            row.applyTime = one.made;
            copyPublicData(player, row);
            row.activePassport = hasSeasonPass(context, one.player);
            row.isHandled = one.isHandled;
            row.isAgree = one.isAgreed;
            row.handlerUserId = one.handler;
            row.handlerNickName = context.readBook<Player>(one.handler).nickName;
        }
    return list;
}

static void sendJoinRequestList(Context& context, const CG_Guild_ApplyList_Rqst&) {
    OwnGuild own;
    if (requireGuildJob<GC_Guild_ApplyList_Rspd>(context, EGuildJob::Senior, own))
        context.reply<GC_Guild_ApplyList_Rspd>().applyList = joinRequestRows(context, *own.guild);
}
static const RegisterHandler<&sendJoinRequestList> sendJoinRequestListHandler;

// Used by officers and by residents who lead a guild. It returns an empty text on success, and on
// failure it changes nothing. The officer's rights must have been checked by the caller.
std::string answerJoinRequest(Context& context, const std::string& guildId, int requestId, bool isAgreed,
                              const std::string& officer) {
    constexpr int maxDecidedRequests = 20;
    GuildBook& guild = editGuildBook(context, guildId);
    const auto found = std::ranges::find(guild.requests, requestId, &JoinRequest::id);
    // Two officers can have the same list open, so the second answer to a request ends here.
    if (found == guild.requests.end() || found->isHandled) return "Somebody has answered this already";
    // Copied because erasing the request below makes `found` invalid.
    const std::string playerId = found->player;
    if (!isJoinRequestOpen(context, *found)) return "They aren't waiting at the door any more";
    // Only an acceptance needs a free place. A full guild can still decline.
    if (isAgreed && static_cast<int>(guild.members.size()) >= maxGuildMembers(context)) return "This guild is full";
    // Move the request to the end, because the oldest answered ones are deleted.
    JoinRequest decided = *found;
    decided.isHandled = 1;
    decided.isAgreed = isAgreed;
    decided.handler = officer;
    guild.requests.erase(found);
    guild.requests.push_back(decided);
    const auto isDecided = [](const JoinRequest& one) { return one.isHandled != 0; };
    // Counts after the new entry was added: the 21st answered request pushes out the first one in
    // the list.
    if (std::ranges::count_if(guild.requests, isDecided) > maxDecidedRequests)
        guild.requests.erase(std::ranges::find_if(guild.requests, isDecided));
    const int mailRow = isAgreed ? acceptedMail : rejectedMail;
    // Sent while the guild's name and the officer are at hand, for either answer. The two
    // decisions differ only in the row of the mail.
    sendMail(context, playerId, {.row = mailRow, .values = {guild.name, context.readBook<Player>(officer).nickName}});
    // Once the player is a member, their requests to other guilds are no longer open, see
    // isJoinRequestOpen().
    if (isAgreed)
        addNewMember(context, guildId, playerId);
    else
        pushGuildChanged(context, playerId);
    return "";
}

static void decideJoinRequest(Context& context, const CG_Guild_Audit_Rqst& request) {
    OwnGuild own;
    if (!requireGuildJob<GC_Guild_Audit_Rspd>(context, EGuildJob::Senior, own)) return;
    GC_Guild_Audit_Rspd& reply = context.reply<GC_Guild_Audit_Rspd>();
    const std::string why =
        answerJoinRequest(context, own.guildId, request.applyId, request.isAgree == 1, context.player->id);
    // The list goes out even if the answer failed, so the officer sees what has changed. That is
    // why the error is written into this reply instead of calling refuse().
    reply.applyList = joinRequestRows(context, *own.guild);
    if (why.empty()) return;
    reply.errorCode = static_cast<int>(EServerError::Refused);
    reply.message = context.tables.translate(why, context.player->lang);
}
static const RegisterHandler<&decideJoinRequest> decideJoinRequestHandler;

// ---- Jobs and leadership

void setMemberJob(Context& context, const std::string& guildId, const std::string& playerId, EGuildJob job) {
    Membership* member = editGuildBook(context, guildId).find(playerId);
    if (!member) return;
    // std::exchange() stores the new job and returns the old one for the comparison. The job
    // should really change, since an equal one would be reported as a step down.
    const bool isUp = job > std::exchange(member->job, job);
    addGuildEvent(context, guildId, isUp ? EGuildEventType::JobUp : EGuildEventType::JobDown, playerId);
    pushGuildChanged(context, playerId);
}

// Both players must be members. The two jobs change together, so the guild has exactly one leader
// when events and messages go out.
static void transferLeadership(Context& context, const std::string& guildId, const std::string& leader,
                               EGuildJob newJob, EGuildEventType reason, const std::string& successor) {
    GuildBook& guild = editGuildBook(context, guildId);
    guild.find(leader)->job = newJob;
    guild.find(successor)->job = EGuildJob::President;
    // The event about the old leader comes before the one about the new leader. The second also
    // makes residents congratulate a real player.
    addGuildEvent(context, guildId, reason, leader);
    addGuildEvent(context, guildId, EGuildEventType::BePresident, successor);
    pushGuildChangedToMembers(context, guild);
}

// Returns why the player can't promote, demote or kick this member, in English, or an empty text if they can.
static std::string memberChangeRefusalReason(const OwnGuild& own, const std::string& memberId) {
    const Membership* other = std::as_const(*own.guild).find(memberId);
    if (!other) return "They have left the guild";
    // The other job must be strictly lower, so officers of equal rank can't change each other, and
    // nobody can change themselves.
    return other->job < own.job ? "" : "Your role in the guild doesn't allow this";
}

static void changeMemberJob(Context& context, const CG_Guild_ChangeJob_Rqst& request) {
    OwnGuild own;
    if (!requireGuildJob<GC_Guild_ChangeJob_Rspd>(context, EGuildJob::VicePresident, own)) return;
    std::string why = memberChangeRefusalReason(own, request.userId);
    const EGuildJob job = request.memberJob;
    // The 0 is a filler for a member who wasn't found. The checks below skip it, because `why` is
    // set in that case.
    const int oldJob = why.empty() ? static_cast<int>(own.guild->find(request.userId)->job) : 0;
    const bool isHandover = job == EGuildJob::President && own.job == EGuildJob::President;
    // Jobs change by one step at a time, which holds for a handover too: the successor's job must
    // already be the one right below the leader's.
    const bool isStep = job == EGuildJob(oldJob - 1) || job == EGuildJob(oldJob + 1);
    // Officers can promote others only to a job below their own. The handover is the exception, as
    // the leader gives up the job that they pass on.
    if (why.empty() && (!isStep || job < EGuildJob::Common || (job >= own.job && !isHandover)))
        why = "Your role in the guild doesn't allow this";
    if (!why.empty()) return context.refuse<GC_Guild_ChangeJob_Rspd>(EServerError::Refused, why);
    context.reply<GC_Guild_ChangeJob_Rspd>();
    // From here on the job is either an ordinary step or a handover, in which the old leader
    // becomes vice president.
    if (!isHandover) return setMemberJob(context, own.guildId, request.userId, job);
    transferLeadership(context, own.guildId, context.player->id, EGuildJob::VicePresident, EGuildEventType::Transfer,
                       request.userId);
}
static const RegisterHandler<&changeMemberJob> changeMemberJobHandler;

// Returns the member who can replace the leader, or an empty text if nobody can or the leader was online lately.
//
// The successor must be active. A real player is only replaced by a real player who joined before the leader's last
// visit; after a month, a week of membership is enough. Real players are preferred to residents, then members with a
// higher job, then those who joined earlier.
static std::string findSuccessor(Context& context, const GuildBook& guild) {
    constexpr int veryLongAbsence = 30 * day;
    const Membership* leader = findGuildLeader(guild);
    // A guild without a leader counts as 0 seconds away, so it gets no successor here, and
    // `leader` is known to be set in the code below.
    const int away = leader ? context.secondsOffline(context.readBook<Player>(leader->player)) : 0;
    if (away < longAbsence) return "";
    const int leftAt = context.seconds() - away + 60;  // the time of the last request is accurate to a minute
    // Pairs are compared from the left, so a real player with a common job beats a resident who is
    // vice president.
    const auto precedence = [](const Membership& one) { return std::pair(!isResident(one.player), one.job); };
    const auto isCandidate = [&](const Membership& one) {
        if (isResident(leader->player)) return true;
        const bool isOldMember = context.seconds() - one.joined >= longAbsence;
        // If the leader has been away for 10 days, somebody who joined 12 days ago qualifies and
        // somebody who joined 8 days ago doesn't. After 31 days the second one qualifies as well,
        // but a member of 5 days still doesn't.
        return !isResident(one.player) && (one.joined <= leftAt || (away >= veryLongAbsence && isOldMember));
    };
    const Membership* best = nullptr;
    for (const Membership& one : guild.members) {
        // This also rules out the old leader, whose own absence has reached the limit.
        if (!isCandidate(one) || context.secondsOffline(context.readBook<Player>(one.player)) >= longAbsence) continue;
        // Only a strictly better member replaces the best one so far, so on a tie the one nearer
        // the front of the list wins.
        if (!best || precedence(one) > precedence(*best)) best = &one;
    }
    return best ? best->player : "";
}

static void replaceAbsentLeader(Context& context, const CG_Guild_Impeach_Rqst&) {
    OwnGuild own;
    // Any member may ask for this, but findSuccessor() picks the new leader, who can be somebody
    // else.
    if (!requireGuildJob<GC_Guild_Impeach_Rspd>(context, EGuildJob::Common, own)) return;
    const std::string successor = findSuccessor(context, *own.guild);
    if (successor.empty())
        return context.refuse<GC_Guild_Impeach_Rspd>(EServerError::Refused, "Your leader is still around");
    context.reply<GC_Guild_Impeach_Rspd>();
    // Copied before the handover, after which findGuildLeader() would return the successor.
    const std::string leader = findGuildLeader(*own.guild)->player;
    // The old leader drops to a common member, unlike in a voluntary handover.
    transferLeadership(context, own.guildId, leader, EGuildJob::Common, EGuildEventType::BeImpeach, successor);
    sendMail(context, leader,
             {.row = replacedMail, .values = {own.guild->name, context.readBook<Player>(successor).nickName}});
}
static const RegisterHandler<&replaceAbsentLeader> replaceAbsentLeaderHandler;

static void fillGuildOfProfile(Context& context, const Player& player, GC_User_DetailData_Rspd& card) {
    if (card.guildId.empty()) return;
    const GuildBook& guild = readGuildBook(context, card.guildId);
    card.guildCup = cupsOfGuild(context, card.guildId);
    card.memberJob = guild.find(player.id)->job;
    // Impeachment is offered only on the profile of the leader, and only to members of that same
    // guild.
    const bool isLeaderOfPlayer = card.memberJob == EGuildJob::President && guild.find(context.player->id);
    // Uses the same rule as replaceAbsentLeader(), so the offer appears only while such a request
    // could succeed.
    card.canImpeach = isLeaderOfPlayer && !findSuccessor(context, guild).empty();
}
static const PlayerProfilePart fillGuildOfProfilePart{&fillGuildOfProfile};

// ---- Leaving

static void leaveOwnGuild(Context& context, const CG_Guild_Leave_Rqst&) {
    OwnGuild own;
    if (!requireGuildJob<GC_Guild_Leave_Rspd>(context, EGuildJob::Common, own)) return;
    // A leader who is alone may go, since nobody is left to take over.
    if (own.job == EGuildJob::President && own.guild->members.size() > 1)
        return context.refuse<GC_Guild_Leave_Rspd>(EServerError::Refused, "Choose a new leader before you leave");
    context.reply<GC_Guild_Leave_Rspd>();
    // Added while the player is still a member and the guild is sure to exist, because they may be
    // the last one.
    addGuildEvent(context, own.guildId, EGuildEventType::Leave, context.player->id);
    leaveGuild(context, context.player->id);
}
static const RegisterHandler<&leaveOwnGuild> leaveOwnGuildHandler;

static void disbandGuild(Context& context, const CG_Guild_Disband_Rqst&) {
    OwnGuild own;
    if (!requireGuildJob<GC_Guild_Disband_Rspd>(context, EGuildJob::Common, own)) return;
    // Any job is enough here, as the only member left can't harm anybody else's membership.
    if (own.guild->members.size() > 1)
        return context.refuse<GC_Guild_Disband_Rspd>(EServerError::Refused, "You aren't the last one here");
    context.reply<GC_Guild_Disband_Rspd>();
    // Disbanding is the same step as the last member leaving, but without an event in the guild's
    // history.
    leaveGuild(context, context.player->id);
}
static const RegisterHandler<&disbandGuild> disbandGuildHandler;

static void kickMember(Context& context, const CG_Guild_Kick_Rqst& request) {
    OwnGuild own;
    if (!requireGuildJob<GC_Guild_Kick_Rspd>(context, EGuildJob::Senior, own)) return;
    std::string why = memberChangeRefusalReason(own, request.userId);
    // Officers must be demoted to common members before they can be kicked, even by the leader.
    if (why.empty() && own.guild->find(request.userId)->job != EGuildJob::Common)
        why = "Your role in the guild doesn't allow this";
    if (!why.empty()) return context.refuse<GC_Guild_Kick_Rspd>(EServerError::Refused, why);
    context.reply<GC_Guild_Kick_Rspd>();
    addGuildEvent(context, own.guildId, EGuildEventType::BeKick, request.userId);
    leaveGuild(context, request.userId);
    // leaveGuild() serves voluntary departures too, so the mark is set here. It lets
    // sendOwnGuild() and pushGuildAtLogin() tell the player what happened.
    context.editBook<MemberBook>(request.userId).wasRemoved = 1;
    // The guild's book can still be read after the departure, because the officer who kicked the
    // player remains a member.
    sendMail(context, request.userId, {.row = kickedMail, .values = {own.guild->name, context.player->nickName}});
}
static const RegisterHandler<&kickMember> kickMemberHandler;

}  // namespace server
