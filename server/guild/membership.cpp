#include "server/guild/membership.h"

#include <algorithm>
#include <cstdlib>

#include "engine/base/utf.h"
#include "server/handlers/mail.h"
#include "server/handlers/player_data.h"
#include "server/job.h"
#include "server/names.h"
#include "server/residents.h"

namespace server {

static constexpr Parameter mostMembers{40002}, priceOfAGuild{40003}, rankForGuilds{40004};
static constexpr const char* const guildNames = "guilds";
static constexpr const char* const recruits = "guild recruits";  // by the time of their texts
static constexpr const char* const withRoom = "guild homes";     // by the cups of an ordinary member
static constexpr int removedLetter = 40, acceptedLetter = 41, replacedLetter = 42, refusedLetter = 43,
                     welcomeLetter = 2;
static constexpr int restOfRecruiting = 8 * hour, leaderMissing = 7 * day;

int placesInAGuild(Context& context) {
    return context.tables.parameter(mostMembers);
}

static const Membership* leaderOf(const GuildBook& guild) {
    const auto found = std::ranges::find(guild.members, EGuildJob::President, &Membership::job);
    return found == guild.members.end() ? nullptr : &*found;
}

bool isLedByResident(const GuildBook& guild) {
    const Membership* leader = leaderOf(guild);
    return leader && isResident(leader->player);
}

int cupsOfGuild(Context& context, const std::string& guildId) {
    return static_cast<int>(context.lists.find(guildNames, guildId).value);
}

// ---- Words

// As clients compare them: blanks between the letters don't hide a word.
static bool isFriendly(Context& context, std::string text) {
    for (const std::string_view gap : {" ", "&", "\u3000"})
        for (size_t at = 0; (at = text.find(gap, at)) != std::string::npos;) text.erase(at, gap.size());
    const Tables::Table* words = context.tables.find("forbidenWords_mobile");
    return !words || std::ranges::none_of(words->rows, [&](const auto& row) {
        return !row.second[1].empty() && text.find(row.second[1]) != std::string::npos;
    });
}

std::string faultOfText(Context& context, const std::string& text, int longest) {
    if (shownCharacters(text) < 0) return "Not everybody could read this";
    if (engine::utf16Length(text) > longest) return "This is too long";
    return isFriendly(context, text) ? "" : "Please choose friendlier words";
}

std::string inHisLanguage(Context& context, const std::string& table, int row, const std::string& column) {
    constexpr int english = 10002;
    const std::string text =
        context.tables.text(table, row, column + std::to_string(context.player ? context.player->lang : english));
    return text.empty() ? context.tables.text(table, row, column + std::to_string(english)) : text;
}

static std::string onOneLine(std::string text) {
    std::ranges::replace_if(
        text, [](char letter) { return letter == '\n' || letter == '\r' || letter == '\t'; }, ' ');
    const size_t from = text.find_first_not_of(' ');
    return from == std::string::npos ? "" : text.substr(from, text.find_last_not_of(' ') + 1 - from);
}

// As the client's form counts it: characters of Chinese are twice as wide.
static int widthOf(const std::string& name) {
    int width = 0;
    for (size_t at = 0; at < name.size();) {
        const char32_t letter = engine::nextCharacter(name, at);
        width += letter <= 0xFF ? 1 : letter >= 0x4E00 && letter <= 0x9FA5 ? 2 : 0;
    }
    return width;
}

// ---- What others see of a guild

template <class Row>
static Row houseOf(Context& context, const std::string& guildId) {
    const GuildBook& guild = lookAtGuild(context, guildId);
    Row row;
    row.guildId = guildId;
    row.guildName = guild.name;
    row.guildBadge = guild.badge;
    row.guildDesc = guild.description;
    row.memberNum = static_cast<int>(guild.members.size());
    row.memberNumLimit = placesInAGuild(context);
    row.enterSetting = guild.enter;
    row.enterCup = guild.enterCup;
    row.guildCup = cupsOfGuild(context, guildId);
    if (const Membership* leader = leaderOf(guild)) {
        row.presidentUserId = leader->player;
        row.presidentNickName = context.readBook<Player>(leader->player).nickName;
    }
    return row;
}

static GuildData dataOf(Context& context, const std::string& guildId) {
    GuildData data;
    const GuildBook& guild = lookAtGuild(context, guildId);
    if (!guild.exists()) return data;
    data.guildId = guildId;
    data.guildName = guild.name;
    data.guildBadge = guild.badge;
    const bool isFirstText = guild.description.empty() && guild.house != 0;
    data.guildDesc = isFirstText ? inHisLanguage(context, "guild_houses", guild.house, "about_") : guild.description;
    data.enterSetting = guild.enter;
    data.enterCup = guild.enterCup;
    for (const Membership& one : guild.members) {
        const Player& player = context.readBook<Player>(one.player);
        GuildMember& member = data.memberList.emplace_back();
        member.userId = one.player;
        member.nickName = player.nickName;
        member.head = player.head;
        member.headFrame = player.headFrame;
        member.memberJob = one.job;
        member.cup = player.cup;
        member.rank = player.rank;
        member.donateCount = one.cardsGiven;
        member.activePassport = hasPass(context, one.player);
        data.donateCount += one.cardsGiven;
        if (one.job == EGuildJob::President) data.presidentUserId = one.player;
    }
    return data;
}

static GC_Guild_Data_Rspd ownData(Context& context) {
    GC_Guild_Data_Rspd reply;
    const std::string guildId = guildIdOf(context, context.player->id);
    reply.guildData = dataOf(context, guildId);
    if (guildId.empty()) return reply;
    const int since = context.seconds() - lookAtGuild(context, guildId).recruitedAt;
    reply.guildRecruitRemainTime = std::max(restOfRecruiting - since, 0);
    GuildDataPart::fill(context, reply);
    return reply;
}

static void tellOwnGuild(Context& context, const CG_Guild_Data_Rqst&) {
    context.reply<GC_Guild_Data_Rspd>() = ownData(context);
    MemberBook& member = context.book<MemberBook>();
    const int wasRemoved = std::exchange(member.wasRemoved, 0);
    if (member.guild.empty()) static_cast<GC_Guild_Data_Rspd&>(*context.replies.back()).guildData.kickFlag = wasRemoved;
}
static const Handles<&tellOwnGuild> owning;

static void tellDetail(Context& context, const CG_Guild_DetailData_Rqst& request) {
    const std::string guildId = std::to_string(request.guildId);
    if (!lookAtGuild(context, guildId).exists()) {
        context.refuse<GC_Guild_DetailData_Rspd>(EServerError::Refused, "There is no such guild");
        return;
    }
    const bool isOwn = guildId == guildIdOf(context, context.player->id);
    context.reply<GC_Guild_DetailData_Rspd>().guildData = isOwn ? ownData(context).guildData : dataOf(context, guildId);
}
static const Handles<&tellDetail> details;

void showHome(Context& context, const std::string& guildId) {
    const GuildBook& guild = lookAtGuild(context, guildId);
    const int members = static_cast<int>(guild.members.size());
    if (members > 0 && members < placesInAGuild(context) && guild.enter != EGuildEnter::Closed)
        context.lists.set(withRoom, guildId, cupsOfGuild(context, guildId) / members);
    else
        context.lists.remove(withRoom, guildId);
}
static void showHomeWithout(Context& context, const std::string& guildId, const std::string&) {
    showHome(context, guildId);
}
static const AtGuildLeft placeIsFree{&showHomeWithout};
static void showHomeOf(Context& context, const Player& player, Amount kind, int) {
    if (kind != Amount::Cup) return;
    const std::string guildId = guildIdOf(context, player.id);
    if (!guildId.empty()) showHome(context, guildId);
}
static constexpr int afterTheSum = 1;
static const AtChange homesOfPlayers{&showHomeOf, afterTheSum};

// Those that he could move into now, first of all where people are about as good as he is. Members only look on.
static std::vector<std::string> housesFor(Context& context, const Player& player) {
    constexpr int looked = 100, shown = 20;
    const bool looksOn = !guildIdOf(context, player.id).empty();
    std::vector<Listed> found =
        looksOn ? context.lists.best(guildNames, shown) : context.lists.near(withRoom, player.cup, looked);
    const auto distance = [&](const Listed& one) { return std::abs(one.value - player.cup); };
    if (!looksOn) std::ranges::stable_sort(found, {}, distance);
    std::vector<std::string> ids;
    for (const Listed& one : found)
        if (std::ssize(ids) < shown && (looksOn || whyNotIn(context, one.id, player).empty())) ids.push_back(one.id);
    return ids;
}

static std::vector<std::string> housesCalled(Context& context, const std::string& text) {
    constexpr int shown = 20;
    std::vector<std::string> ids;
    if (lookAtGuild(context, text).exists()) ids.push_back(text);
    for (const Listed& one : context.lists.search(guildNames, text, shown))
        if (one.id != text) ids.push_back(one.id);
    return ids;
}

static void listGuilds(Context& context, const CG_Guild_List_Rqst& request) {
    constexpr int shown = 20;
    GC_Guild_List_Rspd& reply = context.reply<GC_Guild_List_Rspd>();
    const std::string text = onOneLine(request.guildId);
    for (const std::string& id : text.empty() ? housesFor(context, *context.player) : housesCalled(context, text))
        reply.guildList.push_back(houseOf<GuildSimpleData>(context, id));
    for (const Listed& one : context.lists.best(recruits, shown)) {
        const GuildBook& guild = lookAtGuild(context, one.id);
        reply.recruitList.push_back(houseOf<GuildRecruitData>(context, one.id));
        reply.recruitList.back().recruitContent = guild.recruitText.empty()
                                                      ? inHisLanguage(context, "guild_houses", guild.house, "room_")
                                                      : guild.recruitText;
    }
}
static const Handles<&listGuilds> listing;

static void tellGuildId(Context& context, GC_User_Data_Rspd& data) {
    data.guildId = guildIdOf(context, context.player->id);
}
static const PlayerDataPart ownId{&tellGuildId};

// His lobby shows the guild's badge, and whoever had to leave hears of it.
static void greetMember(Context& context) {
    const MemberBook& member = context.readBook<MemberBook>(context.player->id);
    if (!member.guild.empty() || member.wasRemoved) tellGuildChanged(context, context.player->id);
}
static const AtLogin ownGuild{&greetMember};

// ---- Coming

std::string foundGuild(Context& context, const std::string& name, const std::string& founder) {
    constexpr int firstHouse = 100;
    const std::string guildId = std::to_string(firstHouse + context.lists.next("guild"));
    if (!context.lists.take(guildNames, name, guildId)) return "";
    guildBook(context, guildId).name = name;
    joinGuild(context, guildId, founder, EGuildJob::President);
    noteEvent(context, guildId, EGuildEventType::Create, founder);
    return guildId;
}

static std::string faultOfRules(Context& context, const std::string& badge, const std::string& description,
                                EGuildEnter enter, int cups) {
    constexpr int longest = 80, mostCups = 9900;
    const bool isBadge = !badge.empty() && badge.size() < 9 && badge[0] != '0' &&
                         std::ranges::all_of(badge, [](char c) { return c >= '0' && c <= '9'; }) &&
                         context.tables.hasRow("badge_mobile", std::stoi(badge));
    if (!isBadge) return "There is no such badge";
    if (enter < EGuildEnter::None || enter > EGuildEnter::Closed || cups < 0 || cups > mostCups)
        return "A guild can't have such rules";
    return faultOfText(context, description, longest);
}

static void create(Context& context, const CG_Guild_Create_Rqst& request) {
    constexpr int widest = 16;
    const auto refuse = [&](const std::string& why, EServerError code = EServerError::Refused) {
        context.refuse<GC_Guild_Create_Rspd>(code, why);
    };
    const std::string name = onOneLine(request.guildName), description = onOneLine(request.guildDesc);
    const int price = context.tables.parameter(priceOfAGuild);
    if (!guildIdOf(context, context.player->id).empty()) return refuse("You are in a guild already");
    if (context.player->rank < context.tables.parameter(rankForGuilds)) return refuse("Your rank is too low for this");
    if (const std::string fault = faultOfText(context, name, widest); !fault.empty()) return refuse(fault);
    if (shownCharacters(name) == 0 || widthOf(name) > widest) return refuse("A guild's name has 1 to 16 letters");
    if (const std::string fault =
            faultOfRules(context, request.guildBadge, description, request.enterSetting, request.enterCup);
        !fault.empty())
        return refuse(fault);
    if (context.player->coin < price) return refuse("Not enough gold", EServerError::TooPoor);
    const std::string guildId = foundGuild(context, name, context.player->id);
    if (guildId.empty()) return refuse("Another guild has this name");
    context.reply<GC_Guild_Create_Rspd>();
    context.change(Amount::Coin, -price);
    GuildBook& guild = guildBook(context, guildId);
    guild.badge = request.guildBadge;
    guild.description = description;
    guild.enter = request.enterSetting;
    guild.enterCup = request.enterCup;
    showHome(context, guildId);
}
static const Handles<&create> creating;

std::string whyNotIn(Context& context, const std::string& guildId, const Player& player) {
    const GuildBook& guild = lookAtGuild(context, guildId);
    if (!guild.exists()) return "There is no such guild";
    if (!guildIdOf(context, player.id).empty()) return "You are in a guild already";
    if (guild.enter == EGuildEnter::Closed) return "This guild takes nobody at the moment";
    if (static_cast<int>(guild.members.size()) >= placesInAGuild(context)) return "This guild is full";
    return player.cup < guild.enterCup ? "You need more cups for this guild" : "";
}

void letIn(Context& context, const std::string& guildId, const std::string& playerId) {
    joinGuild(context, guildId, playerId, EGuildJob::Common);
    showHome(context, guildId);
    noteEvent(context, guildId, EGuildEventType::Enter, playerId);
    if (std::exchange(context.book<MemberBook>(playerId).wasGreeted, 1) == 0)
        post(context, playerId, {.row = welcomeLetter});
}

// Whoever has lived elsewhere since then doesn't wait here any more, though he may have left that, too.
bool isAtTheDoor(Context& context, const JoinRequest& request) {
    constexpr int patience = week;
    const MemberBook& who = context.readBook<MemberBook>(request.player);
    return request.isHandled == 0 && who.guild.empty() && request.made >= who.movedInAt &&
           context.seconds() - request.made < patience;
}

void ringTheBell(Context& context, const std::string& guildId, const std::string& playerId) {
    constexpr int mostWaiting = 30;
    std::vector<JoinRequest>& requests = guildBook(context, guildId).requests;
    std::erase_if(requests, [&](const JoinRequest& one) { return one.isHandled == 0 && !isAtTheDoor(context, one); });
    const auto isWaiting = [](const JoinRequest& one) { return one.isHandled == 0; };
    const auto isHis = [&](const JoinRequest& one) { return isWaiting(one) && one.player == playerId; };
    // Who opens may have changed since he rang first.
    if (std::ranges::any_of(requests, isHis)) return AtJoinRequest::run(context, guildId);
    if (std::ranges::count_if(requests, isWaiting) >= mostWaiting)
        requests.erase(std::ranges::find_if(requests, isWaiting));
    requests.push_back({.id = context.lists.next("guild request"), .made = context.seconds(), .player = playerId});
    AtJoinRequest::run(context, guildId);
}

static void join(Context& context, const CG_Guild_Enter_Rqst& request) {
    const std::string why = whyNotIn(context, request.guildId, *context.player);
    if (!why.empty()) {
        context.refuse<GC_Guild_Enter_Rspd>(EServerError::Refused, why);
        return;
    }
    GC_Guild_Enter_Rspd& reply = context.reply<GC_Guild_Enter_Rspd>();
    if (lookAtGuild(context, request.guildId).enter == EGuildEnter::Audit)
        return ringTheBell(context, request.guildId, context.player->id);
    reply.guildId = request.guildId;
    letIn(context, request.guildId, context.player->id);
}
static const Handles<&join> joining;

// ---- What officers do

namespace {
// The asker's guild, and his place in it.
struct Standing {
    std::string guildId;
    GuildBook* guild = nullptr;
    EGuildJob job = EGuildJob::Common;
};
}  // namespace

// Without a guild, or with a lower job than this, he is refused.
template <class Reply>
static bool may(Context& context, EGuildJob least, Standing& his) {
    his.guildId = guildIdOf(context, context.player->id);
    if (his.guildId.empty()) {
        context.refuse<Reply>(EServerError::Refused, "You are in no guild");
        return false;
    }
    his.guild = &guildBook(context, his.guildId);
    his.job = his.guild->find(context.player->id)->job;
    if (his.job >= least) return true;
    context.refuse<Reply>(EServerError::Refused, "Your job in the guild doesn't allow this");
    return false;
}

static void tellAll(Context& context, const GuildBook& guild) {
    for (const Membership& one : guild.members) tellGuildChanged(context, one.player);
}

static void changeRules(Context& context, const CG_Guild_Setting_Rqst& request) {
    Standing his;
    if (!may<GC_Guild_Setting_Rspd>(context, EGuildJob::VicePresident, his)) return;
    const std::string description = onOneLine(request.guildDesc);
    const std::string fault =
        faultOfRules(context, request.guildBadge, description, request.enterSetting, request.enterCup);
    if (!fault.empty()) {
        context.refuse<GC_Guild_Setting_Rspd>(EServerError::Refused, fault);
        return;
    }
    context.reply<GC_Guild_Setting_Rspd>();
    his.guild->badge = request.guildBadge;
    // Sent back as it was shown, the first text stays one for all languages.
    if (his.guild->house == 0 || description != inHisLanguage(context, "guild_houses", his.guild->house, "about_"))
        his.guild->description = description;
    his.guild->enter = request.enterSetting;
    his.guild->enterCup = request.enterCup;
    showHome(context, his.guildId);
    tellAll(context, *his.guild);
}
static const Handles<&changeRules> rules;

void hangOut(Context& context, const std::string& guildId, const std::string& text) {
    GuildBook& guild = guildBook(context, guildId);
    guild.recruitText = text;
    guild.recruitedAt = context.seconds();
    context.lists.set(recruits, guildId, context.seconds());
}

static void recruit(Context& context, const CG_Guild_SetRecruit_Rqst& request) {
    constexpr int longest = 80;
    Standing his;
    if (!may<GC_Guild_SetRecruit_Rspd>(context, EGuildJob::Senior, his)) return;
    const std::string text = onOneLine(request.recruitContent);
    const std::string fault = shownCharacters(text) == 0 ? "There is nothing to read in it"
                              : context.seconds() - his.guild->recruitedAt < restOfRecruiting
                                  ? "Your last words still hang outside. Try again later"
                                  : faultOfText(context, text, longest);
    if (!fault.empty()) {
        context.refuse<GC_Guild_SetRecruit_Rspd>(EServerError::Refused, fault);
        return;
    }
    context.reply<GC_Guild_SetRecruit_Rspd>();
    hangOut(context, his.guildId, text);
    tellAll(context, *his.guild);
}
static const Handles<&recruit> recruiting;

static void takeDownText(Context& context, const std::string& guildId) {
    context.lists.remove(recruits, guildId);
}
static const AtGuildClosed closing{&takeDownText};

// Those that wait for an answer first, then what was decided lately.
static std::vector<GuildApply> requestsOf(Context& context, const GuildBook& guild) {
    std::vector<GuildApply> list;
    for (const int isHandled : {0, 1})
        for (const JoinRequest& one : guild.requests) {
            if (one.isHandled != isHandled || (isHandled == 0 && !isAtTheDoor(context, one))) continue;
            const Player& player = context.readBook<Player>(one.player);
            GuildApply& row = list.emplace_back();
            row.applyId = one.id;
            row.applyTime = one.made;
            row.userId = one.player;
            row.nickName = player.nickName;
            row.head = player.head;
            row.headFrame = player.headFrame;
            row.rank = player.rank;
            row.cup = player.cup;
            row.activePassport = hasPass(context, one.player);
            row.isHandled = one.isHandled;
            row.isAgree = one.isAgreed;
            row.handlerUserId = one.handler;
            row.handlerNickName = context.readBook<Player>(one.handler).nickName;
        }
    return list;
}

static void listRequests(Context& context, const CG_Guild_ApplyList_Rqst&) {
    Standing his;
    if (may<GC_Guild_ApplyList_Rspd>(context, EGuildJob::Senior, his))
        context.reply<GC_Guild_ApplyList_Rspd>().applyList = requestsOf(context, *his.guild);
}
static const Handles<&listRequests> requests;

std::string answerRequest(Context& context, const std::string& guildId, int requestId, bool isAgreed,
                          const std::string& officer) {
    constexpr int keptDecided = 20;
    GuildBook& guild = guildBook(context, guildId);
    const auto found = std::ranges::find(guild.requests, requestId, &JoinRequest::id);
    if (found == guild.requests.end() || found->isHandled) return "Somebody has answered this already";
    const std::string playerId = found->player;
    if (!isAtTheDoor(context, *found)) return "They don't wait at the door any more";
    if (isAgreed && static_cast<int>(guild.members.size()) >= placesInAGuild(context)) return "This guild is full";
    // The newest stand behind.
    JoinRequest decided = *found;
    decided.isHandled = 1;
    decided.isAgreed = isAgreed;
    decided.handler = officer;
    guild.requests.erase(found);
    guild.requests.push_back(decided);
    const auto isDecided = [](const JoinRequest& one) { return one.isHandled != 0; };
    if (std::ranges::count_if(guild.requests, isDecided) > keptDecided)
        guild.requests.erase(std::ranges::find_if(guild.requests, isDecided));
    const int letter = isAgreed ? acceptedLetter : refusedLetter;
    post(context, playerId, {.row = letter, .values = {guild.name, context.readBook<Player>(officer).nickName}});
    if (isAgreed)
        letIn(context, guildId, playerId);
    else
        tellGuildChanged(context, playerId);
    return "";
}

static void decide(Context& context, const CG_Guild_Audit_Rqst& request) {
    Standing his;
    if (!may<GC_Guild_Audit_Rspd>(context, EGuildJob::Senior, his)) return;
    GC_Guild_Audit_Rspd& reply = context.reply<GC_Guild_Audit_Rspd>();
    const std::string why =
        answerRequest(context, his.guildId, request.applyId, request.isAgree == 1, context.player->id);
    reply.applyList = requestsOf(context, *his.guild);
    if (why.empty()) return;
    reply.errorCode = static_cast<int>(EServerError::Refused);
    reply.message = context.tables.translate(why, context.player->lang);
}
static const Handles<&decide> deciding;

// ---- Up and down

void changeJob(Context& context, const std::string& guildId, const std::string& playerId, EGuildJob job) {
    Membership* member = guildBook(context, guildId).find(playerId);
    if (!member) return;
    const bool isUp = job > std::exchange(member->job, job);
    noteEvent(context, guildId, isUp ? EGuildEventType::JobUp : EGuildEventType::JobDown, playerId);
    tellGuildChanged(context, playerId);
}

static void passOn(Context& context, const std::string& guildId, const std::string& from, EGuildJob left,
                   EGuildEventType how, const std::string& to) {
    GuildBook& guild = guildBook(context, guildId);
    guild.find(from)->job = left;
    guild.find(to)->job = EGuildJob::President;
    noteEvent(context, guildId, how, from);
    noteEvent(context, guildId, EGuildEventType::BePresident, to);
    tellAll(context, guild);
}

// Nobody acts on himself, or on somebody of his own standing.
static std::string whyNotAct(const Standing& his, const std::string& whom) {
    const Membership* other = std::as_const(*his.guild).find(whom);
    if (!other) return "They have left the guild";
    return other->job < his.job ? "" : "Your job in the guild doesn't allow this";
}

static void promote(Context& context, const CG_Guild_ChangeJob_Rqst& request) {
    Standing his;
    if (!may<GC_Guild_ChangeJob_Rspd>(context, EGuildJob::VicePresident, his)) return;
    std::string why = whyNotAct(his, request.userId);
    const EGuildJob job = request.memberJob;
    const int before = why.empty() ? static_cast<int>(his.guild->find(request.userId)->job) : 0;
    const bool isHandover = job == EGuildJob::President && his.job == EGuildJob::President;
    const bool isStep = job == EGuildJob(before - 1) || job == EGuildJob(before + 1);
    if (why.empty() && (!isStep || job < EGuildJob::Common || (job >= his.job && !isHandover)))
        why = "Your job in the guild doesn't allow this";
    if (!why.empty()) {
        context.refuse<GC_Guild_ChangeJob_Rspd>(EServerError::Refused, why);
        return;
    }
    context.reply<GC_Guild_ChangeJob_Rspd>();
    if (!isHandover) return changeJob(context, his.guildId, request.userId, job);
    passOn(context, his.guildId, context.player->id, EGuildJob::VicePresident, EGuildEventType::Transfer,
           request.userId);
}
static const Handles<&promote> promoting;

// Empty while the leader is around, or nobody could follow him. A guild of people goes to one of them whom its leader
// still knew, since they may all be on holiday together; after a month without him, to whoever has kept it alive for
// a week. Of several, people come before residents, then the highest job counts, then who has lived there longest.
static std::string successorIn(Context& context, const GuildBook& guild) {
    constexpr int forgotten = 30 * day;
    const Membership* leader = leaderOf(guild);
    const int away = leader ? context.secondsAway(context.readBook<Player>(leader->player)) : 0;
    if (away < leaderMissing) return "";
    const int leftAt = context.seconds() - away + 60;  // his last request is known to the minute
    const auto standing = [](const Membership& one) { return std::pair(!isResident(one.player), one.job); };
    const auto isHeir = [&](const Membership& one) {
        if (isResident(leader->player)) return true;
        const bool isAtHome = context.seconds() - one.joined >= leaderMissing;
        return !isResident(one.player) && (one.joined <= leftAt || (away >= forgotten && isAtHome));
    };
    const Membership* best = nullptr;
    for (const Membership& one : guild.members) {
        if (!isHeir(one) || context.secondsAway(context.readBook<Player>(one.player)) >= leaderMissing) continue;
        if (!best || standing(one) > standing(*best)) best = &one;
    }
    return best ? best->player : "";
}

static void replaceLeader(Context& context, const CG_Guild_Impeach_Rqst&) {
    Standing his;
    if (!may<GC_Guild_Impeach_Rspd>(context, EGuildJob::Common, his)) return;
    const std::string successor = successorIn(context, *his.guild);
    if (successor.empty()) {
        context.refuse<GC_Guild_Impeach_Rspd>(EServerError::Refused, "Your leader is still around");
        return;
    }
    context.reply<GC_Guild_Impeach_Rspd>();
    const std::string leader = leaderOf(*his.guild)->player;
    passOn(context, his.guildId, leader, EGuildJob::Common, EGuildEventType::BeImpeach, successor);
    post(context, leader,
         {.row = replacedLetter, .values = {his.guild->name, context.readBook<Player>(successor).nickName}});
}
static const Handles<&replaceLeader> replacing;

static void showStanding(Context& context, const Player& whose, GC_User_DetailData_Rspd& card) {
    if (card.guildId.empty()) return;
    const GuildBook& guild = lookAtGuild(context, card.guildId);
    card.guildCup = cupsOfGuild(context, card.guildId);
    card.memberJob = guild.find(whose.id)->job;
    const bool isOwnLeader = card.memberJob == EGuildJob::President && guild.find(context.player->id);
    card.canImpeach = isOwnLeader && !successorIn(context, guild).empty();
}
static const PlayerCardPart standings{&showStanding};

// ---- Going

static void leave(Context& context, const CG_Guild_Leave_Rqst&) {
    Standing his;
    if (!may<GC_Guild_Leave_Rspd>(context, EGuildJob::Common, his)) return;
    if (his.job == EGuildJob::President && his.guild->members.size() > 1) {
        context.refuse<GC_Guild_Leave_Rspd>(EServerError::Refused, "Hand the guild over before you leave");
        return;
    }
    context.reply<GC_Guild_Leave_Rspd>();
    noteEvent(context, his.guildId, EGuildEventType::Leave, context.player->id);
    leaveGuild(context, context.player->id);
}
static const Handles<&leave> leaving;

static void close(Context& context, const CG_Guild_Disband_Rqst&) {
    Standing his;
    if (!may<GC_Guild_Disband_Rspd>(context, EGuildJob::Common, his)) return;
    if (his.guild->members.size() > 1) {
        context.refuse<GC_Guild_Disband_Rspd>(EServerError::Refused, "You aren't the last one here");
        return;
    }
    context.reply<GC_Guild_Disband_Rspd>();
    leaveGuild(context, context.player->id);
}
static const Handles<&close> lastOne;

static void remove(Context& context, const CG_Guild_Kick_Rqst& request) {
    Standing his;
    if (!may<GC_Guild_Kick_Rspd>(context, EGuildJob::Senior, his)) return;
    std::string why = whyNotAct(his, request.userId);
    if (why.empty() && his.guild->find(request.userId)->job != EGuildJob::Common)
        why = "Your job in the guild doesn't allow this";
    if (!why.empty()) {
        context.refuse<GC_Guild_Kick_Rspd>(EServerError::Refused, why);
        return;
    }
    context.reply<GC_Guild_Kick_Rspd>();
    noteEvent(context, his.guildId, EGuildEventType::BeKick, request.userId);
    leaveGuild(context, request.userId);
    context.book<MemberBook>(request.userId).wasRemoved = 1;
    post(context, request.userId, {.row = removedLetter, .values = {his.guild->name, context.player->nickName}});
}
static const Handles<&remove> removing;

}  // namespace server
