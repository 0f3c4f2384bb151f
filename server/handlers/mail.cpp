#include "server/handlers/mail.h"

#include <algorithm>
#include <functional>

#include "engine/base/format.h"
#include "engine/base/utf.h"
#include "server/handlers/player_data.h"
#include "server/handlers/rewards.h"
#include "server/job.h"
#include "server/residents.h"

// Each player's letter box, and what he writes to the makers.
namespace server {

static constexpr Parameter daysOfALetter{50318};

namespace {
struct MailBook {
    std::vector<OneMail> mails;  // the oldest first
    int lastId = 0;
    std::vector<int> gone;  // without the player's doing: his client may still show them
    FIELDS(MailBook, mails, lastId, gone)
};
// What is asked every few seconds. The letters themselves are long.
struct MailMark {
    int changed = 0;  // Unix second of the last letter, or later: no two have the same
    int seenDay = 0;  // 0 before the first login
    int wroteAt = 0;  // his last words to the makers, Unix second
    FIELDS(MailMark, changed, seenDay, wroteAt)
};
}  // namespace

static bool isDone(const OneMail& mail) {
    return mail.mailStatus == EMailStatus::Read || mail.mailStatus == EMailStatus::Claimed;
}

// What hasn't been collected in time is lost.
static MailBook& boxOf(Context& context, const std::string& playerId) {
    MailBook& book = context.book<MailBook>(playerId);
    std::erase_if(book.mails, [&](const OneMail& mail) {
        const bool over = mail.expireTime <= context.seconds();
        if (over) book.gone.push_back(mail.mailId);
        return over;
    });
    return book;
}

// Old letters make room for new ones: first those that want nothing any more, then news. Gifts wait for their end, and
// however many there are, the last news can be read.
static void makeRoom(MailBook& book) {
    constexpr size_t most = 50;
    constexpr std::ptrdiff_t kept = 10;
    const auto isFull = [](const OneMail& mail) { return mail.mailStatus == EMailStatus::Unclaimed; };
    while (book.mails.size() > most && std::ranges::count_if(book.mails, std::not_fn(isFull)) > kept) {
        auto oldest = std::ranges::find_if(book.mails, isDone);
        if (oldest == book.mails.end()) oldest = std::ranges::find_if_not(book.mails, isFull);
        book.gone.push_back(oldest->mailId);
        book.mails.erase(oldest);
    }
}

// ---- Writing

// As it shows, and not as markup or a link.
static std::string plain(const std::string& words) {
    std::string shown;
    for (const char letter : words) {
        if (letter == '<')
            shown += "&lt;";
        else if (letter == '&')
            shown += "&amp;";
        else if (letter == '[')
            shown += "［";
        else
            shown += letter;
    }
    return shown;
}

static void fill(OneMailDetail& text, const std::vector<std::string>& values) {
    std::string as[3], inMarkup[3];
    for (size_t i = 0; i < std::min(values.size(), std::size(as)); ++i) {
        as[i] = values[i];
        inMarkup[i] = plain(values[i]);
    }
    text.mailTitle = engine::format(text.mailTitle, as[0], as[1], as[2]);
    text.mailContent = engine::format(text.mailContent, inMarkup[0], inMarkup[1], inMarkup[2]);
}

// A cell holds the whole letter: the first line is its title, the last one who wrote it.
static std::vector<OneMailDetail> textsIn(Context& context, int row) {
    std::vector<OneMailDetail> texts;
    for (const int lang : {10001, 10002, 10003}) {
        const std::string text = context.tables.text("letters", row, std::to_string(lang));
        const size_t titleEnd = text.find('\n'), senderAt = text.rfind('\n');
        if (titleEnd == std::string::npos) continue;
        const size_t from = text.find_first_not_of('\n', titleEnd), to = text.find_last_not_of('\n', senderAt) + 1;
        texts.push_back(
            {lang, text.substr(senderAt + 1), text.substr(0, titleEnd), text.substr(from, to > from ? to - from : 0)});
    }
    return texts;
}

void post(Context& context, const std::string& playerId, const Letter& letter) {
    const Player* player = context.find(playerId);
    if (!player || isResident(playerId)) return;
    std::vector<OneItem> gifts = goodsIn(context, "letters", letter.row);
    gifts.insert(gifts.end(), letter.gifts.begin(), letter.gifts.end());
    for (OneItem& gift : gifts) gift.itemId = chestFor(context, *player, gift.itemId);
    gifts = asGiven(context, *player, gifts);

    OneMail mail;
    mail.createTime = context.seconds();
    mail.expireTime =
        context.seconds() + (letter.days > 0 ? letter.days : context.tables.parameter(daysOfALetter)) * day;
    mail.mailStatus = gifts.empty() ? EMailStatus::Unread : EMailStatus::Unclaimed;
    mail.detailList = letter.texts.empty() ? textsIn(context, letter.row) : letter.texts;
    for (OneMailDetail& text : mail.detailList) fill(text, letter.values);

    // What a letter can't show goes into the next one: "From last season's lanterns (2/3)".
    constexpr size_t shown = 4;
    MailBook& book = boxOf(context, playerId);
    const size_t letters = std::max<size_t>((gifts.size() + shown - 1) / shown, 1);
    for (size_t number = 1; number <= letters; ++number) {
        OneMail& one = book.mails.emplace_back(mail);
        one.mailId = ++book.lastId;
        const auto begin = gifts.begin() + static_cast<std::ptrdiff_t>((number - 1) * shown);
        one.itemList.assign(begin, number < letters ? begin + shown : gifts.end());
        if (letters == 1) continue;
        const std::string count = " (" + std::to_string(number) + "/" + std::to_string(letters) + ")";
        for (OneMailDetail& text : one.detailList) text.mailTitle += count;
    }
    makeRoom(book);
    int& changed = context.book<MailMark>(playerId).changed;
    changed = std::max(changed + 1, context.seconds());
}

// Who was away for long gets a letter, too.
static void welcome(Context& context) {
    constexpr int greeting = 1, missed = 3, longAway = 7;
    MailMark& mark = context.book<MailMark>();
    const int last = std::exchange(mark.seenDay, context.day());
    if (last == 0) post(context, context.player->id, {.row = greeting});
    if (last > 0 && context.day() - last >= longAway) post(context, context.player->id, {.row = missed});
}
static const AtLogin welcoming{&welcome};

static void tellOfMail(Context& context, const CG_Heartbeat_Rqst& request, GC_Heartbeat_Rspd& reply) {
    const std::string& id = context.player->id;
    if (context.readBook<MailMark>(id).seenDay != context.day()) context.book<MailMark>(id).seenDay = context.day();
    reply.mailTime = context.readBook<MailMark>(id).changed;
    reply.mailEvent = reply.mailTime != request.mailTime;
}
static const HeartbeatPart mailNews{&tellOfMail};

// ---- Reading

static void list(Context& context, const CG_Mail_List_Rqst& request) {
    MailBook& book = boxOf(context, context.player->id);
    GC_Mail_List_Rspd& reply = context.reply<GC_Mail_List_Rspd>();
    reply.mailList = book.mails;
    // Whoever has none needn't lose any.
    if (request.mailId > 0)
        for (const int id : book.gone) reply.mailList.push_back({.mailId = id, .mailStatus = EMailStatus::Deleted});
    book.gone.clear();
}
static const Handles<&list> listing;

// Null for one that is gone.
static OneMail* find(MailBook& book, int mailId) {
    const auto found = std::ranges::find(book.mails, mailId, &OneMail::mailId);
    return found == book.mails.end() ? nullptr : &*found;
}

static void read(Context& context, const CG_Mail_Read_Rqst& request) {
    OneMail* mail = find(boxOf(context, context.player->id), request.mailId);
    if (!mail) {
        context.refuse<GC_Mail_Read_Rspd>(EServerError::Refused, "This letter is gone");
        return;
    }
    if (mail->mailStatus == EMailStatus::Unread) mail->mailStatus = EMailStatus::Read;
    context.reply<GC_Mail_Read_Rspd>().mailId = request.mailId;
}
static const Handles<&read> reading;

static void claim(Context& context, const CG_Mail_Claimed_Rqst& request) {
    MailBook& book = boxOf(context, context.player->id);
    if (request.mailId != 0 && !find(book, request.mailId)) {
        context.refuse<GC_Mail_Claimed_Rspd>(EServerError::Refused, "This letter is gone");
        return;
    }
    GC_Mail_Claimed_Rspd& reply = context.reply<GC_Mail_Claimed_Rspd>();
    std::vector<OneItem> gifts;
    for (OneMail& mail : book.mails) {
        const bool isFull = mail.mailStatus == EMailStatus::Unclaimed;
        // One that was emptied before shows so when he asks for it.
        if (request.mailId != mail.mailId && (request.mailId != 0 || !isFull)) continue;
        if (isFull) gifts.insert(gifts.end(), mail.itemList.begin(), mail.itemList.end());
        if (isFull) mail.mailStatus = EMailStatus::Claimed;
        reply.mailList.push_back(mail);
    }
    reply.itemList = reward(context, *context.player, gifts).items;
}
static const Handles<&claim> claiming;

static void throwAway(Context& context, const CG_Mail_Delete_Rqst& request) {
    MailBook& book = boxOf(context, context.player->id);
    const OneMail* mail = find(book, request.mailId);
    if (mail && mail->mailStatus == EMailStatus::Unclaimed) {
        context.refuse<GC_Mail_Delete_Rspd>(EServerError::Refused, "There is still something in this letter");
        return;
    }
    std::erase_if(book.mails, [&](const OneMail& one) { return one.mailId == request.mailId; });
    context.reply<GC_Mail_Delete_Rspd>().mailId = request.mailId;
}
static const Handles<&throwAway> throwing;

// ---- To the makers

static void hear(Context& context, const CG_User_Feedback_Rqst& request) {
    constexpr int shortest = 5, longest = 200, pause = 60;
    const int length = engine::utf16Length(request.feedback);
    MailMark& mark = context.book<MailMark>();
    if (length < shortest || length > longest || std::abs(context.seconds() - mark.wroteAt) < pause) {
        context.refuse<GC_User_Feedback_Rspd>(EServerError::Refused, "Please write again in a minute");
        return;
    }
    mark.wroteAt = context.seconds();
    context.log("player " + context.player->id + " writes, version " + request.ver + ": " + request.feedback);
    context.reply<GC_User_Feedback_Rspd>();
}
static const Handles<&hear> hearing;

// ---- For trying it out

// "mail 3": the letter of that row. "news 100": so many without gifts.
static void postSome(Context& context, const std::string& name, int number, bool& known) {
    if (name != "mail" && name != "news") return;
    constexpr int news = 4;
    const int row = name == "mail" ? number : news;
    known = context.tables.hasRow("letters", row);
    for (int i = 0; known && i < (name == "news" ? number : 1); ++i) post(context, context.player->id, {.row = row});
}
static const DebugCommand posting{&postSome};

}  // namespace server
