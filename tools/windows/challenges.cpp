/*
 * Brings the challenge and timed-mode windows into a known state for screenshots. The factory
 * functions return closures that set the player's progress by debug commands, ask for the activity
 * data again, press back until MainView is on top, and then have ActivitySys open the wanted
 * window. That window has to be opened last, because setProgress would close it again. The table
 * at the end gives each closure a name.
 */
#include "client/activities/activity_proxy.h"
#include "client/activities/activity_sys.h"
#include "client/ui/ui_window_manager.h"
#include "tools/windows/windows.h"

using DebugCommands = std::initializer_list<std::string>;

// Sets the player's progress by debug commands, and closes the windows that they cause.
static void setProgress(TestGame& game, DebugCommands commands) {
    // Goes ahead of the caller's commands, so that a "run" among them is the later one and
    // decides. An empty list still sends this one and refreshes the data.
    game.runDebugCommands({"run 0"});
    game.runDebugCommands(commands);
    // The request follows the commands so that the reply can contain what they changed, and the
    // next line gives it time to arrive.
    ActivityProxy::inst().ActivityDataRqst();
    game.run(1);
    // Close windows about what this progress unlocks.
    for (int news = 0; news < 8 && !uiWindowManager::inst().IsOnTop("MainView"); ++news) {
        // Eight presses at most, so a window that does not react to back cannot hold up the loop
        // forever.
        game.pressBack();
        game.run(1);
    }
}

static std::function<void(TestGame&)> showChallengeList(std::vector<std::string> commands) {
    return [=](TestGame& game) {
        setProgress(game, {});
        // Each command gets a setProgress call of its own, with its own "run 0", data request and
        // closing of windows.
        for (const std::string& command : commands) setProgress(game, {command});
        ActivitySys::inst().ShowChallengeView();
    };
}

static std::function<void(TestGame&)> showChallengeEntry(EChallengeType type) {
    return [=](TestGame& game) {
        setProgress(game, {});
        ActivitySys::inst().ShowEnterChallengeView(type);
    };
}

// Shows the progress of a challenge, as after a fight.
static std::function<void(TestGame&)> showChallengeProgress(const char* kind, const char* wins, const char* losses) {
    // The closure keeps just the pointers, so the arguments must outlive it, as string literals
    // do.
    return [=](TestGame& game) {
        setProgress(game, {kind, wins, losses});
        ActivitySys::inst().ShowChallengeInfoView(EChallengeType::Common, true, true);
    };
}

static std::function<void(TestGame&)> showTimedMode(EMatchType type, std::function<void(EMatchType)> open) {
    return [=](TestGame& game) {
        setProgress(game, {"mode " + std::to_string(static_cast<int>(type))});
        // The entry may not exist until the data has arrived, so it is looked up at each check and
        // tested for null before its opening flag is read.
        game.waitFor(
            [&] {
                const GlobalChallengeActivity* data = ActivityProxy::inst().challengeActivityData.GetTimedMode(type);
                return data && data->opening == 1;
            },
            20);
        open(type);
    };
}

static std::function<void(TestGame&)> showTimedModeProgress(EMatchType type, const char* wins, const char* losses,
                                                            int takenRewards) {
    return [=](TestGame& game) {
        const std::string number = std::to_string(static_cast<int>(type));
        setProgress(game, {"mode " + number, "run " + number, wins, losses});
        // Rewards count from 1 and are taken in order: takenRewards 2 claims steps 1 and 2, and 0
        // claims none. Each claim brings up a box window, which must be closed before the next
        // claim and before the progress is shown.
        for (int step = 1; step <= takenRewards; ++step) {
            ActivityProxy::inst().GlobalChallengeRewardChallenge(type, step);
            game.waitFor("OpenBoxView/okBtn", 10);
            game.run(0.5);
            game.tap("OpenBoxView/okBtn");
            game.run(0.5);
        }
        ActivitySys::inst().ShowChallengeInfoView(type, true, true);
    };
}

// A plain function around the singleton's method, so that its address can be passed to
// showTimedMode as the opener.
static void showModeEntry(EMatchType type) {
    ActivitySys::inst().ShowEnterChallengeView(type);
}
static void showModeRules(EMatchType type) {
    ActivitySys::inst().ShowChallengeCopyModeDesView(type);
}

static const FeatureWindows challenges(
    {"cup 640", "coin 123456", "gem 5000"},
    {
        {"challenges", showChallengeList({"mode 3"})},
        {"challenges-run",
         [](TestGame& game) {
             setProgress(game, {"mode 5", "run 5", "wins 3", "losses 1"});
             // A second call, since "wins" and "losses" name no run themselves and follow the
             // "run" of their own call.
             setProgress(game, {"run 1", "wins 5", "losses 2"});
             ActivitySys::inst().ShowChallengeView();
         }},
        {"challenge-entry", showChallengeEntry(EChallengeType::Common)},
        {"challenge-entry-final", showChallengeEntry(EChallengeType::Final)},
        {"challenge-rules", [](TestGame&) { ActivitySys::inst().ShowChallengeModeDesView(EChallengeType::Common); }},
        {"challenge-progress", showChallengeProgress("run 1", "wins 5", "losses 2")},
        {"challenge-progress-final", showChallengeProgress("run 2", "wins 11", "losses 1")},
        {"challenge-over", showChallengeProgress("run 1", "wins 9", "losses 2")},
        {"challenge-won",
         [](TestGame& game) {
             setProgress(game, {"run 1", "wins 5"});
             ActivitySys::inst().ShowChallengeWinView();
         }},
        {"mode-entry", showTimedMode(EMatchType::Mirror, &showModeEntry)},
        {"mode-entry-surprise", showTimedMode(EMatchType::MysteryHero, &showModeEntry)},
        {"mode-rules", showTimedMode(EMatchType::Mirror, &showModeRules)},
        {"mode-rules-draft", showTimedMode(EMatchType::ChooseHero, &showModeRules)},
        {"mode-progress", showTimedModeProgress(EMatchType::ChooseHero, "wins 3", "losses 2", 3)},
        {"mode-prize", showTimedModeProgress(EMatchType::MysteryHero, "wins 5", "losses 1", 2)},
        {"mode-over", showTimedModeProgress(EMatchType::Mirror, "wins 2", "losses 3", 2)},
        {"challenge-invitation", showWindow("ChallengeJoinView")},
    });
