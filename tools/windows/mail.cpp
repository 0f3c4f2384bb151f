#include "client/social/mail_proxy.h"
#include "client/social/mail_sys.h"
#include "tools/windows/windows.h"

static void writeFeedback(TestGame& game) {
    MailSys::inst().ShowFeedbackView();
    game.run(0.5);
    game.type("FeedbackView/inputContent", "The goose is lovely. Could she carry two letters at once?");
}

static void takeItems(TestGame& game, const char* button) {
    game.run(0.5);
    game.tap(button);
    game.waitFor("OpenBoxView/okBtn", 10);
    game.run(1);
    game.tap("OpenBoxView/okBtn");
}

// Shows a new mail. The mails from the start may have expired.
static std::function<void(TestGame&)> openNewMail(const char* kind) {
    return [kind](TestGame& game) {
        game.runDebugCommands({kind});
        MailProxy::inst().MailListRqst();
        game.run(1);
        MailSys::inst().ShowMailInfoView(MailProxy::inst().GetMailMaxId());
    };
}

static void takeMailItems(TestGame& game) {
    openNewMail("mail 3")(game);
    takeItems(game, "MailInfoView/claimBtn");
}

static void takeAllMailItems(TestGame& game) {
    MailSys::inst().ShowMailView();
    takeItems(game, "MailView/claimAllBtn");
}

static const FeatureWindows mail({"news 2", "mail 2", "mail 3", "news 1"},
                                 {
                                     {"mail", [](TestGame&) { MailSys::inst().ShowMailView(); }},
                                     {"mail-gift", openNewMail("mail 2")},
                                     {"mail-news", openNewMail("news 1")},
                                     {"mail-write", writeFeedback},
                                     {"mail-collected", takeMailItems, 3},
                                     {"mail-all-collected", takeAllMailItems},
                                 });
