#include "client/social/mail_proxy.h"
#include "client/social/mail_sys.h"
#include "tools/windows/windows.h"

static void writeToUs(Practice& game) {
    MailSys::inst().ShowFeedbackView();
    game.run(0.5);
    game.type("FeedbackView/inputContent", "The goose is lovely. Could she carry two letters at once?");
}

static void collect(Practice& game, const char* button) {
    game.run(0.5);
    game.tap(button);
    game.waitFor([&] { return game.shows("OpenBoxView/okBtn"); }, 10);
    game.run(1);
    game.tap("OpenBoxView/okBtn");
}

// Letters of some days ago may be gone.
static std::function<void(Practice&)> newest(const char* kind) {
    return [kind](Practice& game) {
        game.debug({kind});
        MailProxy::inst().MailListRqst();
        game.run(1);
        MailSys::inst().ShowMailInfoView(MailProxy::inst().GetMailMaxId());
    };
}

static void collectOne(Practice& game) {
    newest("mail 3")(game);
    collect(game, "MailInfoView/claimBtn");
}

static void collectAll(Practice& game) {
    MailSys::inst().ShowMailView();
    collect(game, "MailView/claimAllBtn");
}

static const Windows mail({"news 2", "mail 2", "mail 3", "news 1"},
                          {
                              {"mail", [](Practice&) { MailSys::inst().ShowMailView(); }},
                              {"mail-gift", newest("mail 2")},
                              {"mail-news", newest("news 1")},
                              {"mail-write", writeToUs},
                              {"mail-collected", collectOne, 3},
                              {"mail-all-collected", collectAll},
                          });
