#include "server/handlers/mail.h"

#include <algorithm>
#include <functional>

#include "engine/base/format.h"
#include "engine/base/utf.h"
#include "server/handlers/player_data.h"
#include "server/handlers/rewards.h"
#include "server/job.h"
#include "server/residents.h"

// The players' mailboxes, and the feedback that players send to the developers.
namespace server {

static constexpr Parameter daysToKeepMail{50318};

namespace {
struct MailBook {
    std::vector<OneMail> mails;  // oldest first
    int lastId = 0;
    std::vector<int> gone;  // ids of deleted mails that the client may still show
    FIELDS(MailBook, mails, lastId, gone)
};
// A separate record, because heartbeats read it every few seconds and mails are long.
struct MailMark {
    int changed = 0;  // Unix second of the last mail; one more if two mails arrive in the same second
    int seenDay = 0;  // last day with a heartbeat or login; 0 before the first login
    int wroteAt = 0;  // Unix second of the last feedback
    FIELDS(MailMark, changed, seenDay, wroteAt)
};
}  // namespace

static bool isReadOrClaimed(const OneMail& mail) {
    return mail.mailStatus == EMailStatus::Read || mail.mailStatus == EMailStatus::Claimed;
}

// Deletes expired mails and their unclaimed gifts. Returns the mailbox.
static MailBook& deleteExpiredMails(Context& context, const std::string& playerId) {
    MailBook& book = context.editBook<MailBook>(playerId);
    std::erase_if(book.mails, [&](const OneMail& mail) {
        const bool isExpired = mail.expireTime <= context.seconds();
        if (isExpired) book.gone.push_back(mail.mailId);
        return isExpired;
    });
    return book;
}

// Makes room in a full mailbox. Deletes the oldest mail that was read or claimed, or else the oldest unread one. Mails
// with unclaimed gifts always stay, and so do the last ten others.
static void deleteOldMails(MailBook& book) {
    constexpr size_t maxMails = 50;
    constexpr std::ptrdiff_t keptWithoutGifts = 10;
    const auto hasGifts = [](const OneMail& mail) { return mail.mailStatus == EMailStatus::Unclaimed; };
    while (book.mails.size() > maxMails &&
           std::ranges::count_if(book.mails, std::not_fn(hasGifts)) > keptWithoutGifts) {
        auto oldest = std::ranges::find_if(book.mails, isReadOrClaimed);
        if (oldest == book.mails.end()) oldest = std::ranges::find_if_not(book.mails, hasGifts);
        book.gone.push_back(oldest->mailId);
        book.mails.erase(oldest);
    }
}

// ---- Sending mails

static std::string escapeMarkup(const std::string& text) {
    std::string result;
    for (const char letter : text) {
        if (letter == '<')
            result += "&lt;";
        else if (letter == '&')
            result += "&amp;";
        else if (letter == '[')
            result += "［";
        else
            result += letter;
    }
    return result;
}

static void insertMailValues(OneMailDetail& text, const std::vector<std::string>& values) {
    std::string plain[3], escaped[3];
    for (size_t i = 0; i < std::min(values.size(), std::size(plain)); ++i) {
        plain[i] = values[i];
        escaped[i] = escapeMarkup(values[i]);
    }
    text.mailTitle = engine::format(text.mailTitle, plain[0], plain[1], plain[2]);
    text.mailContent = engine::format(text.mailContent, escaped[0], escaped[1], escaped[2]);
}

// Returns a mail's texts in all languages. Their first line is the title, and the last line the sender.
static std::vector<OneMailDetail> mailTexts(Context& context, int row) {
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

void sendMail(Context& context, const std::string& playerId, const NewMail& content) {
    const Player* player = context.findPlayer(playerId);
    if (!player || isResident(playerId)) return;
    std::vector<OneItem> gifts = itemsInRow(context, "letters", content.row);
    gifts.insert(gifts.end(), content.gifts.begin(), content.gifts.end());
    for (OneItem& gift : gifts) gift.itemId = resolveLeagueChest(context, *player, gift.itemId);
    gifts = withUsefulItems(context, *player, gifts);

    OneMail mail;
    mail.createTime = context.seconds();
    mail.expireTime =
        context.seconds() + (content.days > 0 ? content.days : context.tables.parameter(daysToKeepMail)) * day;
    mail.mailStatus = gifts.empty() ? EMailStatus::Unread : EMailStatus::Unclaimed;
    mail.detailList = content.texts.empty() ? mailTexts(context, content.row) : content.texts;
    for (OneMailDetail& text : mail.detailList) insertMailValues(text, content.values);

    // The client shows four gifts per mail. Send further gifts in more mails, with titles that end in "(2/3)".
    constexpr size_t maxGifts = 4;
    MailBook& book = deleteExpiredMails(context, playerId);
    const size_t mailCount = std::max<size_t>((gifts.size() + maxGifts - 1) / maxGifts, 1);
    for (size_t number = 1; number <= mailCount; ++number) {
        OneMail& one = book.mails.emplace_back(mail);
        one.mailId = ++book.lastId;
        const auto begin = gifts.begin() + static_cast<std::ptrdiff_t>((number - 1) * maxGifts);
        one.itemList.assign(begin, number < mailCount ? begin + maxGifts : gifts.end());
        if (mailCount == 1) continue;
        const std::string count = " (" + std::to_string(number) + "/" + std::to_string(mailCount) + ")";
        for (OneMailDetail& text : one.detailList) text.mailTitle += count;
    }
    deleteOldMails(book);
    int& changed = context.editBook<MailMark>(playerId).changed;
    changed = std::max(changed + 1, context.seconds());
}

bool hasMailWithGift(Context& context, const std::string& playerId, int itemId) {
    return std::ranges::any_of(context.readBook<MailBook>(playerId).mails, [&](const OneMail& mail) {
        return mail.mailStatus == EMailStatus::Unclaimed && mail.expireTime > context.seconds() &&
               std::ranges::count(mail.itemList, itemId, &OneItem::itemId) > 0;
    });
}

// New players get a mail, and so do those who were away for a week.
static void sendWelcomeMailAtLogin(Context& context) {
    constexpr int welcomeRow = 1, returnRow = 3, longAbsence = 7;  // days
    MailMark& mark = context.editBook<MailMark>();
    const int last = std::exchange(mark.seenDay, context.day());
    if (last == 0) sendMail(context, context.player->id, {.row = welcomeRow});
    if (last > 0 && context.day() - last >= longAbsence) sendMail(context, context.player->id, {.row = returnRow});
}
static const AtLogin sendWelcomeMailAtLoginHook{&sendWelcomeMailAtLogin};

static void fillMailStatus(Context& context, const CG_Heartbeat_Rqst& request, GC_Heartbeat_Rspd& reply) {
    const std::string& id = context.player->id;
    if (context.readBook<MailMark>(id).seenDay != context.day()) context.editBook<MailMark>(id).seenDay = context.day();
    reply.mailTime = context.readBook<MailMark>(id).changed;
    reply.mailEvent = reply.mailTime != request.mailTime;
}
static const HeartbeatPart fillMailStatusPart{&fillMailStatus};

// ---- Requests for the player's mails

static void sendMailList(Context& context, const CG_Mail_List_Rqst& request) {
    MailBook& book = deleteExpiredMails(context, context.player->id);
    GC_Mail_List_Rspd& reply = context.reply<GC_Mail_List_Rspd>();
    reply.mailList = book.mails;
    // If the client is already showing mails, also list those that the server has deleted.
    if (request.mailId > 0)
        for (const int id : book.gone) reply.mailList.push_back({.mailId = id, .mailStatus = EMailStatus::Deleted});
    book.gone.clear();
}
static const RegisterHandler<&sendMailList> sendMailListHandler;

static OneMail* findMail(MailBook& book, int mailId) {
    const auto found = std::ranges::find(book.mails, mailId, &OneMail::mailId);
    return found == book.mails.end() ? nullptr : &*found;
}

static void markMailRead(Context& context, const CG_Mail_Read_Rqst& request) {
    OneMail* mail = findMail(deleteExpiredMails(context, context.player->id), request.mailId);
    if (!mail) return context.refuse<GC_Mail_Read_Rspd>(EServerError::Refused, "This letter is gone");
    if (mail->mailStatus == EMailStatus::Unread) mail->mailStatus = EMailStatus::Read;
    context.reply<GC_Mail_Read_Rspd>().mailId = request.mailId;
}
static const RegisterHandler<&markMailRead> markMailReadHandler;

static void claimMailGifts(Context& context, const CG_Mail_Claimed_Rqst& request) {
    MailBook& book = deleteExpiredMails(context, context.player->id);
    if (request.mailId != 0 && !findMail(book, request.mailId))
        return context.refuse<GC_Mail_Claimed_Rspd>(EServerError::Refused, "This letter is gone");
    GC_Mail_Claimed_Rspd& reply = context.reply<GC_Mail_Claimed_Rspd>();
    std::vector<OneItem> gifts;
    for (OneMail& mail : book.mails) {
        const bool hasGifts = mail.mailStatus == EMailStatus::Unclaimed;
        // If the request has a mail's id, the reply contains this mail even if its gifts were claimed before.
        if (request.mailId != mail.mailId && (request.mailId != 0 || !hasGifts)) continue;
        if (hasGifts) gifts.insert(gifts.end(), mail.itemList.begin(), mail.itemList.end());
        if (hasGifts) mail.mailStatus = EMailStatus::Claimed;
        reply.mailList.push_back(mail);
    }
    reply.itemList = giveReward(context, *context.player, gifts).items;
}
static const RegisterHandler<&claimMailGifts> claimMailGiftsHandler;

static void deleteMail(Context& context, const CG_Mail_Delete_Rqst& request) {
    MailBook& book = deleteExpiredMails(context, context.player->id);
    const OneMail* mail = findMail(book, request.mailId);
    if (mail && mail->mailStatus == EMailStatus::Unclaimed)
        return context.refuse<GC_Mail_Delete_Rspd>(EServerError::Refused, "There is still something in this letter");
    std::erase_if(book.mails, [&](const OneMail& one) { return one.mailId == request.mailId; });
    context.reply<GC_Mail_Delete_Rspd>().mailId = request.mailId;
}
static const RegisterHandler<&deleteMail> deleteMailHandler;

// ---- Feedback

static void logFeedback(Context& context, const CG_User_Feedback_Rqst& request) {
    constexpr int shortest = 5, longest = 200, pause = 60;
    const int length = engine::utf16Length(request.feedback);
    MailMark& mark = context.editBook<MailMark>();
    if (length < shortest || length > longest || std::abs(context.seconds() - mark.wroteAt) < pause)
        return context.refuse<GC_User_Feedback_Rspd>(EServerError::Refused, "Please write again in a minute");
    mark.wroteAt = context.seconds();
    context.log("player " + context.player->id + " writes, version " + request.ver + ": " + request.feedback);
    context.reply<GC_User_Feedback_Rspd>();
}
static const RegisterHandler<&logFeedback> logFeedbackHandler;

// ---- Debug commands

// The debug command "mail 3" sends the mail in row 3 of the table. "news 100" sends 100 mails without gifts.
static void runMailCommand(Context& context, const std::string& name, int number, bool& isHandled) {
    if (name != "mail" && name != "news") return;
    constexpr int news = 4;
    const int row = name == "mail" ? number : news;
    isHandled = context.tables.hasRow("letters", row);
    for (int i = 0; isHandled && i < (name == "news" ? number : 1); ++i)
        sendMail(context, context.player->id, {.row = row});
}
static const DebugCommand runMailCommandHook{&runMailCommand};

}  // namespace server
