#include "client/activities/activity_proxy.h"
#include "client/activities/activity_sys.h"
#include "client/ui/ui_window_manager.h"
#include "tools/windows/windows.h"

using Orders = std::initializer_list<std::string>;

// What the player has reached, before a window shows it.
static void reach(Practice& game, Orders orders) {
    game.debug({"run 0"});
    game.debug(orders);
    ActivityProxy::inst().ActivityDataRqst();
    game.run(1);
    // What the town has to tell somebody who has come so far.
    for (int news = 0; news < 8 && !uiWindowManager::inst().IsOnTop("MainView"); ++news) {
        game.back();
        game.run(1);
    }
}

static std::function<void(Practice&)> hall(std::vector<std::string> orders) {
    return [=](Practice& game) {
        reach(game, {});
        for (const std::string& order : orders) reach(game, {order});
        ActivitySys::inst().ShowChallengeView();
    };
}

static std::function<void(Practice&)> entry(EChallengeType type) {
    return [=](Practice& game) {
        reach(game, {});
        ActivitySys::inst().ShowEnterChallengeView(type);
    };
}

// As it looks after a fight.
static std::function<void(Practice&)> run(const char* kind, const char* wins, const char* losses) {
    return [=](Practice& game) {
        reach(game, {kind, wins, losses});
        ActivitySys::inst().ShowChallengeInfoView(EChallengeType::Common, true, true);
    };
}

static std::function<void(Practice&)> mode(EMatchType type, std::function<void(EMatchType)> open) {
    return [=](Practice& game) {
        reach(game, {"mode " + std::to_string(static_cast<int>(type))});
        game.waitFor(
            [&] {
                const GlobalChallengeActivity* tent = ActivityProxy::inst().challengeActivityData.GetTimedMode(type);
                return tent && tent->opening == 1;
            },
            20);
        open(type);
    };
}

static std::function<void(Practice&)> modeRun(EMatchType type, const char* wins, const char* losses, int claimed) {
    return [=](Practice& game) {
        const std::string number = std::to_string(static_cast<int>(type));
        reach(game, {"mode " + number, "run " + number, wins, losses});
        for (int step = 1; step <= claimed; ++step) {
            ActivityProxy::inst().GlobalChallengeRewardChallenge(type, step);
            game.waitFor([&] { return game.shows("OpenBoxView/okBtn"); }, 10);
            game.run(0.5);
            game.tap("OpenBoxView/okBtn");
            game.run(0.5);
        }
        ActivitySys::inst().ShowChallengeInfoView(type, true, true);
    };
}

static void enterMode(EMatchType type) {
    ActivitySys::inst().ShowEnterChallengeView(type);
}
static void modeRules(EMatchType type) {
    ActivitySys::inst().ShowChallengeCopyModeDesView(type);
}

static const Windows challenges(
    {"cup 640", "coin 123456", "gem 5000"},
    {
        {"challenges", hall({"mode 3"})},
        {"challenges-run",
         [](Practice& game) {
             reach(game, {"mode 5", "run 5", "wins 3", "losses 1"});
             reach(game, {"run 1", "wins 5", "losses 2"});
             ActivitySys::inst().ShowChallengeView();
         }},
        {"challenge-entry", entry(EChallengeType::Common)},
        {"challenge-entry-final", entry(EChallengeType::Final)},
        {"challenge-rules", [](Practice&) { ActivitySys::inst().ShowChallengeModeDesView(EChallengeType::Common); }},
        {"challenge-progress", run("run 1", "wins 5", "losses 2")},
        {"challenge-progress-final", run("run 2", "wins 11", "losses 1")},
        {"challenge-over", run("run 1", "wins 9", "losses 2")},
        {"challenge-won",
         [](Practice& game) {
             reach(game, {"run 1", "wins 5"});
             ActivitySys::inst().ShowChallengeWinView();
         }},
        {"mode-entry", mode(EMatchType::Mirror, &enterMode)},
        {"mode-entry-surprise", mode(EMatchType::MysteryHero, &enterMode)},
        {"mode-rules", mode(EMatchType::Mirror, &modeRules)},
        {"mode-rules-draft", mode(EMatchType::ChooseHero, &modeRules)},
        {"mode-progress", modeRun(EMatchType::ChooseHero, "wins 3", "losses 2", 3)},
        {"mode-prize", modeRun(EMatchType::MysteryHero, "wins 5", "losses 1", 2)},
        {"mode-over", modeRun(EMatchType::Mirror, "wins 2", "losses 3", 2)},
        {"challenge-invitation", show("ChallengeJoinView")},
    });
