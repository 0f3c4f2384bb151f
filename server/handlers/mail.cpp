#include "server/handlers/mail.h"

#include <algorithm>
#include <sstream>

#include "engine/base/format.h"
#include "engine/base/utf.h"
#include "server/handlers/chests.h"
#include "server/handlers/items.h"

// Each player's letter box, and what he writes to the makers.
namespace server {

static constexpr int day = 86400;

namespace {
struct MailBook {
    std::vector<OneMail> mails;  // the oldest first
    int lastId = 0;
    std::vector<int> gone;  // without the player's doing: his client may still show them
    FIELDS(MailBook, mails, lastId, gone)
};
// What is asked every few seconds. The letters themselves are long.
struct MailMark {
    int changed = 0;  // grows with each letter
    int seenDay = 0;  // 0 before the first login
    int wroteAt = 0;  // his last words to the makers, Unix second
    FIELDS(MailMark, changed, seenDay, wroteAt)
};
}  // namespace

static bool isDone(const OneMail& mail) {
    return mail.mailStatus == EMailStatus::Read || mail.mailStatus == EMailStatus::Claimed;
}

// What hasn't been collected in time is lost.
static MailBook& boxOf(Visit& visit, const std::string& playerId) {
    MailBook& book = visit.book<MailBook>(playerId);
    std::erase_if(book.mails, [&](const OneMail& mail) {
        const bool over = mail.expireTime <= visit.seconds();
        if (over) book.gone.push_back(mail.mailId);
        return over;
    });
    return book;
}

// Old letters make room for new ones: first those that want nothing any more, then news. Gifts wait for their end.
static void makeRoom(MailBook& book) {
    constexpr size_t most = 50;
    while (book.mails.size() > most) {
        auto oldest = std::ranges::find_if(book.mails, isDone);
        if (oldest == book.mails.end())
            oldest = std::ranges::find(book.mails, EMailStatus::Unread, &OneMail::mailStatus);
        if (oldest == book.mails.end()) return;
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

// A cell holds the whole letter: the first line is its title, the last one who wrote it.
static std::vector<OneMailDetail> textsOf(Visit& visit, const Letter& letter) {
    const auto filled = [&](const std::string& text, std::string (*show)(const std::string&)) {
        std::string values[3];
        for (size_t i = 0; i < std::min(letter.values.size(), std::size(values)); ++i)
            values[i] = show(letter.values[i]);
        return engine::format(text, values[0], values[1], values[2]);
    };
    std::vector<OneMailDetail> texts;
    for (const int lang : {10001, 10002, 10003}) {
        const std::string text = visit.tables.text("letters", letter.row, std::to_string(lang));
        const size_t titleEnd = text.find('\n'), senderAt = text.rfind('\n');
        if (titleEnd == std::string::npos) continue;
        const size_t from = text.find_first_not_of('\n', titleEnd), to = text.find_last_not_of('\n', senderAt) + 1;
        const auto asIs = [](const std::string& words) { return words; };
        texts.push_back({lang, text.substr(senderAt + 1), filled(text.substr(0, titleEnd), asIs),
                         filled(text.substr(from, to > from ? to - from : 0), plain)});
    }
    return texts;
}

// "2:3" and "200:20" are 200 of item 2 and 20 of item 3.
static std::vector<OneItem> giftsOf(Visit& visit, int row) {
    std::vector<OneItem> gifts;
    std::istringstream items(visit.tables.text("letters", row, "item")),
        counts(visit.tables.text("letters", row, "item_sum"));
    for (std::string item, count; std::getline(items, item, ':') && std::getline(counts, count, ':');)
        if (std::atoi(item.c_str()) > 0) gifts.push_back({std::atoi(item.c_str()), std::atoi(count.c_str())});
    return gifts;
}

void post(Visit& visit, const std::string& playerId, const Letter& letter) {
    MailBook& book = boxOf(visit, playerId);
    OneMail& mail = book.mails.emplace_back();
    mail.mailId = ++book.lastId;
    mail.createTime = visit.seconds();
    mail.expireTime = visit.seconds() + (letter.days > 0 ? letter.days : visit.tables.parameter(50318)) * day;
    mail.itemList = giftsOf(visit, letter.row);
    mail.itemList.insert(mail.itemList.end(), letter.gifts.begin(), letter.gifts.end());
    mail.mailStatus = mail.itemList.empty() ? EMailStatus::Unread : EMailStatus::Unclaimed;
    mail.detailList = textsOf(visit, letter);
    makeRoom(book);
    ++visit.book<MailMark>(playerId).changed;
}

static void greet(Visit& visit) {
    constexpr int welcome = 1, missed = 3, longAway = 7;
    MailMark& mark = visit.book<MailMark>();
    const int away = visit.day() - mark.seenDay;
    const bool isNew = mark.seenDay == 0;
    mark.seenDay = visit.day();
    if (isNew || away >= longAway) post(visit, visit.player->id, {.row = isNew ? welcome : missed});
}
static const AtLogin greeting{&greet};

// ---- Reading

static void list(Visit& visit, const CG_Mail_List_Rqst& request) {
    MailBook& book = boxOf(visit, visit.player->id);
    GC_Mail_List_Rspd& reply = visit.answer<GC_Mail_List_Rspd>();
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

static void read(Visit& visit, const CG_Mail_Read_Rqst& request) {
    OneMail* mail = find(boxOf(visit, visit.player->id), request.mailId);
    if (!mail) {
        visit.refuse<GC_Mail_Read_Rspd>(EServerError::Refused, "This letter is gone");
        return;
    }
    if (mail->mailStatus == EMailStatus::Unread) mail->mailStatus = EMailStatus::Read;
    visit.answer<GC_Mail_Read_Rspd>().mailId = request.mailId;
}
static const Handles<&read> reading;

static void takeOut(Visit& visit, OneMail& mail, std::vector<OneItem>& taken) {
    mail.mailStatus = EMailStatus::Claimed;
    for (const OneItem& gift : mail.itemList) {
        std::vector<OneItem> given{{gift.itemId, gift.count}};
        if (kindOf(visit, gift.itemId) == E_ItemType::CHEST) {
            given.clear();
            for (int i = 0; i < gift.count; ++i)
                for (const OneItem& one : openChest(visit, *visit.player, gift.itemId)) given.push_back(one);
        } else {
            give(visit, *visit.player, gift.itemId, gift.count);
        }
        for (const OneItem& one : given) {
            const auto same = std::ranges::find(taken, one.itemId, &OneItem::itemId);
            if (same == taken.end())
                taken.push_back(one);
            else
                same->count += one.count;
        }
    }
}

static void claim(Visit& visit, const CG_Mail_Claimed_Rqst& request) {
    MailBook& book = boxOf(visit, visit.player->id);
    if (request.mailId != 0 && !find(book, request.mailId)) {
        visit.refuse<GC_Mail_Claimed_Rspd>(EServerError::Refused, "This letter is gone");
        return;
    }
    GC_Mail_Claimed_Rspd reply;
    for (OneMail& mail : book.mails) {
        if (request.mailId != 0 && request.mailId != mail.mailId) continue;
        const bool waits = mail.mailStatus == EMailStatus::Unclaimed;
        if (waits) takeOut(visit, mail, reply.itemList);
        // One that was emptied before shows so, too.
        if (waits || request.mailId != 0) reply.mailList.push_back(mail);
    }
    visit.answer<GC_Mail_Claimed_Rspd>() = std::move(reply);
}
static const Handles<&claim> claiming;

static void throwAway(Visit& visit, const CG_Mail_Delete_Rqst& request) {
    MailBook& book = boxOf(visit, visit.player->id);
    const OneMail* mail = find(book, request.mailId);
    if (mail && mail->mailStatus == EMailStatus::Unclaimed) {
        visit.refuse<GC_Mail_Delete_Rspd>(EServerError::Refused, "There is still something in this letter");
        return;
    }
    std::erase_if(book.mails, [&](const OneMail& one) { return one.mailId == request.mailId; });
    visit.answer<GC_Mail_Delete_Rspd>().mailId = request.mailId;
}
static const Handles<&throwAway> throwing;

// ---- To the makers

static void hear(Visit& visit, const CG_User_Feedback_Rqst& request) {
    constexpr int shortest = 5, longest = 200, pause = 60;
    const int length = engine::utf16Length(request.feedback);
    MailMark& mark = visit.book<MailMark>();
    if (length < shortest || length > longest || visit.seconds() - mark.wroteAt < pause) {
        visit.refuse<GC_User_Feedback_Rspd>(EServerError::Refused, "Please write again in a minute");
        return;
    }
    mark.wroteAt = visit.seconds();
    std::string line = request.feedback;
    std::ranges::replace_if(
        line, [](unsigned char letter) { return letter < ' '; }, ' ');
    visit.log("player " + visit.player->id + " writes, version " + request.ver + ": " + line);
    visit.answer<GC_User_Feedback_Rspd>();
}
static const Handles<&hear> hearing;

// ---- For trying it out

// "mail 3": the letter of that row. "news 100": so many without gifts.
static void postSome(Visit& visit, const std::string& name, int number, bool& known) {
    if (name != "mail" && name != "news") return;
    constexpr int news = 4;
    const int row = name == "mail" ? number : news;
    known = visit.tables.hasRow("letters", row);
    for (int i = 0; known && i < (name == "news" ? number : 1); ++i) post(visit, visit.player->id, {.row = row});
}
static const DebugCommand posting{&postSome};

}  // namespace server
