/*
 * Opens, taps and closes windows through the window manager and the controllers for message boxes,
 * tips and queued pop-ups, then checks which callbacks ran and what is still open. HookedView
 * notes its hooks in variables of this file, and the fixture clears that list before each test, so
 * a test can compare the exact order of calls. Where an effect may need a later frame, the tests
 * call runFrame() before they look. The controllers are singletons, so several tests empty them at
 * the end to drop callbacks that refer to local variables.
 */
#include <gmock/gmock.h>

#include "client/core/game_event_type.h"
#include "client/guide/guide_sys.h"
#include "client/resources/orvel_manager.h"
#include "client/resources/ui_package_manager.h"
#include "client/ui/auto_pop_view_sys.h"
#include "client/ui/check_msg_box_view.h"
#include "client/ui/float_tips_controller.h"
#include "client/ui/float_tips_view.h"
#include "client/ui/msg_box_controller.h"
#include "client/ui/msg_box_view.h"
#include "client/ui/wait_views.h"
#include "tests/client/client_test.h"

using testing::ElementsAre;

static std::vector<std::string> hooks;
// Name of the hook in which the window hides itself. Empty matches no hook, so the window then
// stays open.
static std::string hookToHideIn;
static int createdCount = 0;
// The fixture does not reset this one. OnHide sets it back when it uses it up, so a test that sets
// it must also hide a HookedView.
static bool reopensWhenHidden = false;

// Records which of its hooks ran. Not in the unnamed namespace, because windows are found by their class names.
class HookedView : public UIWindowBase<MsgBoxUI::UI_MsgBox> {
  public:
    // Counts SecondView objects too, because they are built through this constructor.
    HookedView() { ++createdCount; }

  protected:
    void record(const char* hook) {
        hooks.emplace_back(hook);
        // Hides only after the name is recorded, so the list shows this hook before the "hide"
        // that it causes.
        if (hookToHideIn == hook) Hide();
    }
    void OnInit() override { record("init"); }
    void AddListeners() override {
        CloseOnEscape();
        record("listen");
    }
    void OnShown() override { record("shown"); }
    void OnHide() override {
        record("hide");
        // The flag is cleared before the window is shown again. Otherwise the reopened window
        // would open yet another one when it is hidden, and could not be closed.
        if (std::exchange(reopensWhenHidden, false)) uiWindowManager::inst().ShowWindow<HookedView>();
    }
};
REGISTER_WINDOW(HookedView, Layer::Dialog);
// Inherits all the hooks, but has a class name of its own, so it can be open at the same time as a
// HookedView.
class SecondView : public HookedView {};
REGISTER_WINDOW(SecondView, Layer::Dialog);

namespace {

class Windows : public ClientTest {
  protected:
    Windows() {
        hooks.clear();
        hookToHideIn.clear();
        createdCount = 0;
        for (const char* package : {"MsgBoxUI", "LoadingUI"}) UIPackageManager::inst().AddPackages(package);
        // Puts the event into the same list as the hooks, which makes its place among them
        // testable.
        EventCtrl::inst().AddHandler<>(GameEventType::EVENT_SHOWWINDOW,
                                       engine::Action<>([] { hooks.emplace_back("event"); }));
    }
    uiWindowManager& windows = uiWindowManager::inst();
};

// No frame runs in this test, so everything expected here has to happen before ShowWindow or
// HideWindow returns.
TEST_F(Windows, HooksRunInOrderInsideTheCalls) {
    int shownCallbacks = 0;
    HookedView* view = windows.ShowWindow<HookedView>([&] { ++shownCallbacks; });
    ASSERT_TRUE(view && view->mContentPane());
    EXPECT_THAT(hooks, ElementsAre("init", "listen", "shown", "event"));
    hooks.clear();
    windows.ShowWindow<HookedView>([&] { ++shownCallbacks; });
    EXPECT_THAT(hooks, ElementsAre()) << "showing an open window again must run no hooks";
    EXPECT_EQ(shownCallbacks, 1);
    windows.HideWindow<HookedView>();
    // Hiding a window that is already closed does nothing, so "hide" is expected once for the two
    // calls.
    windows.HideWindow<HookedView>();
    EXPECT_THAT(hooks, ElementsAre("hide"));
    hooks.clear();
    windows.ShowWindow<HookedView>();
    // "init" and "listen" run again because the closed window is not reused.
    EXPECT_THAT(hooks, ElementsAre("init", "listen", "shown", "event"));
}

TEST_F(Windows, MayHideThemselvesWhileTheyOpen) {
    hookToHideIn = "shown";
    windows.ShowWindow<HookedView>();
    EXPECT_FALSE(windows.IsAlreadyShowed<HookedView>());
    // The event still follows after "hide": opening runs to its end even though the window has
    // closed in the middle of it.
    EXPECT_THAT(hooks, ElementsAre("init", "listen", "shown", "hide", "event"));
    // The window no longer listens to the back key, which belongs to the next window.
    EXPECT_FALSE(EventCtrl::inst().ContainsEvent(GameEventType::EVENT_CLICK_ESCAPE));
}

TEST_F(Windows, AreNewEachTime) {
    EXPECT_FALSE(windows.IsAlreadyShowed<HookedView>());
    for (const int created : {1, 2}) {
        const engine::Ref<HookedView> view = windows.ShowWindow<HookedView>();
        EXPECT_EQ(createdCount, created);
        windows.HideWindow<HookedView>();
        // The reference turns null as soon as the window is hidden, without a frame in between.
        // Code that keeps a plain pointer to a window has no such sign.
        EXPECT_FALSE(view);
    }
    EXPECT_EQ(windows.ShowWindow("NoSuchView"), nullptr);
}

// The next gift or question may open in the same window.
TEST_F(Windows, MayOpenAgainWhileTheyClose) {
    windows.ShowWindow<HookedView>();
    reopensWhenHidden = true;
    // OnHide shows the window again while this call is still closing the old one. The manager must
    // not mistake the closing window for an open one, nor remove the new one with it, hence two
    // created objects and one open window.
    windows.HideWindow<HookedView>();
    runFrame();
    EXPECT_TRUE(windows.IsAlreadyShowed<HookedView>());
    EXPECT_EQ(createdCount, 2);
    windows.HideWindow<HookedView>();
    EXPECT_FALSE(windows.IsAlreadyShowed<HookedView>());
}

TEST_F(Windows, TheBackKeyClosesTheNewestWindow) {
    windows.ShowWindow<HookedView>();
    windows.ShowWindow<SecondView>();
    // Runs only the handler that was added last. The first press therefore closes SecondView, the
    // second HookedView, and the third returns false because no handler is left.
    const auto pressBack = [] { return EventCtrl::inst().TriggerLast(GameEventType::EVENT_CLICK_ESCAPE); };
    EXPECT_TRUE(pressBack());
    EXPECT_FALSE(windows.IsAlreadyShowed<SecondView>());
    EXPECT_TRUE(windows.IsAlreadyShowed<HookedView>());
    EXPECT_TRUE(pressBack());
    EXPECT_FALSE(pressBack());
}

TEST_F(Windows, QueuedPopUpsOpenOneAfterAnother) {
    AutoPopViewSys::Release();
    AutoPopViewSys& queue = AutoPopViewSys::inst();
    GuideSys::inst().OnEnter();
    std::string opened;
    // The returned flag tells the queue whether something opened. After false, the same check goes
    // on to the next entry.
    const auto entry = [&](const std::string& name, bool opens = true) {
        return AutoPopViewData{name, [] { return true; },
                               [&opened, name, opens] {
                                   opened += name;
                                   return opens;
                               }};
    };
    // Added first but opened last: entries are ordered by their kind, and by time of adding within
    // a kind, as "skipped " and "offer " show.
    queue.Add(AutoPopViewSys::ChallengeJoin, entry("last"));
    queue.Add(AutoPopViewSys::SeasonStart, {"never", [] { return false; }, {}});
    queue.Add(AutoPopViewSys::FirstCharge, entry("skipped ", false));
    // Without an opening function, the entry's name is taken as the class name of the window to
    // show.
    queue.Add(AutoPopViewSys::LimitedCharge, {"HookedView", [] { return true; }, {}});
    queue.Add(AutoPopViewSys::FirstCharge, entry("offer "));

    GuideSys::inst().m_CurGuideIndex = 27;
    queue.CheckPopView();
    EXPECT_EQ(opened, "") << "no window may open during the tutorial";
    GuideSys::inst().m_CurGuideIndex = 28;
    queue.CheckPopView();
    EXPECT_EQ(opened, "skipped offer ");
    EXPECT_FALSE(windows.IsAlreadyShowed<HookedView>());
    queue.CheckPopView();
    // A window opened by the queue is marked with isAutoPop.
    EXPECT_TRUE(windows.IsAlreadyShowed<HookedView>() && windows.GetWindow<HookedView>()->isAutoPop);
    queue.CheckPopView();
    queue.CheckPopView();
    // Each check opens at most one entry and then drops it, but an entry that returned false stays
    // and is tried again. The four checks add "skipped offer ", "skipped " (then HookedView
    // opens), "skipped last" and "skipped ".
    EXPECT_EQ(opened, "skipped offer skipped skipped lastskipped ");
    // The entry "skipped " is still queued and refers to the local string, so the queue must go
    // before the test ends.
    AutoPopViewSys::Release();
    GuideSys::Release();
}

// A window without anything to show closes while it opens, and each window that closes asks for the next one. This must
// not open it again and again.
TEST_F(Windows, QueuedPopUpsOpenOnceEvenIfTheyCloseAtOnce) {
    AutoPopViewSys::Release();
    AutoPopViewSys& queue = AutoPopViewSys::inst();
    int opened = 0;
    queue.Add(AutoPopViewSys::SeasonStart, {"closes at once", [] { return true; },
                                            [&] {
                                                // Stands for the request that a closing window
                                                // makes. The limit of 5 ends the recursion, so a
                                                // failure shows as a wrong count and not as an
                                                // endless loop.
                                                if (++opened < 5) queue.CheckPopView();
                                                return true;
                                            }});
    queue.CheckPopView();
    EXPECT_EQ(opened, 1);
    AutoPopViewSys::Release();
}

// Which callbacks a message box runs depends on how it is closed.
TEST_F(Windows, AMessageBoxRunsTheCallbackOfTheTappedButton) {
    const struct {
        const char* tapped;  // null: the program hides the box
        // With okClose, a tap on OK leaves the box open and the close button can't be tapped. With
        // allCancel, the close button and hiding by the program run the cancel callback, too.
        bool okClose, allCancel;
        const char* ran;
        bool staysOpen;
    } cases[] = {
        {"double_okBtn", false, true, "ok ", false},
        {"double_okBtn", true, true, "ok ", true},
        {"double_cancelBtn", false, true, "cancel ", false},
        {"closeBtn", false, false, "", false},
        {"closeBtn", false, true, "cancel ", false},
        {"closeBtn", true, true, "", true},
        {nullptr, true, true, "cancel ", false},
        {nullptr, false, false, "", false},
    };
    for (const auto& one : cases) {
        SCOPED_TRACE(std::string(one.tapped ? one.tapped : "hidden") + (one.okClose ? " okClose" : "") +
                     (one.allCancel ? " allCancel" : ""));
        std::string ran;
        MsgBoxContent box;
        box.btnText = "OK";
        box.cancelBtnText = "Cancel";
        box.okBtnClick = [&] { ran += "ok "; };
        box.cancelClick = [&] { ran += "cancel "; };
        box.okClose = one.okClose;
        box.allCancel = one.allCancel;
        MsgBoxController::inst().ShowMsgBox(box);
        runFrame();
        // A box that can't be closed has no close button.
        const bool reachable = !one.okClose || std::string(one.tapped ? one.tapped : "") != "closeBtn";
        if (one.tapped)
            EXPECT_EQ(ui::Root::inst().tap(windows.GetWindow<MsgBoxView>()->mContentPane()->child(one.tapped)),
                      reachable);
        else
            windows.HideWindow<MsgBoxView>();
        runFrame();
        EXPECT_EQ(ran, one.ran);
        EXPECT_EQ(windows.IsAlreadyShowed<MsgBoxView>(), one.staysOpen);
        // Drops the callbacks before the window is hidden. They refer to a string that ends with
        // this iteration, and some cases leave the box open.
        MsgBoxController::inst().box = {};
        windows.HideWindow<MsgBoxView>();
    }
}

TEST_F(Windows, TheCheckBoxIsReportedAtEveryClose) {
    std::string ran;
    MsgBoxContent box;
    box.okBtnClick = [&] { ran += "ok "; };
    box.cancelClick = [&] { ran += "cancel "; };
    box.allCancel = true;
    // Here "open " means that the box is not checked.
    box.checkCallBack = [&](bool checked) { ran += checked ? "checked " : "open "; };
    for (const bool tapsBox : {false, true}) {
        MsgBoxController::inst().ShowCheckMsgBox(box);
        auto* content = windows.GetWindow<CheckMsgBoxView>()->mContentPane();
        runFrame();
        if (tapsBox) content->m_notTipCon.show(true);
        EXPECT_TRUE(ui::Root::inst().tap(content->child(tapsBox ? "okBtn" : "closeBtn")));
        runFrame();
    }
    // The callback of the button runs first, then the report of the check box.
    EXPECT_EQ(ran, "cancel open ok checked ");

    MsgBoxController::inst().ShowCheckMsgBox(box);
    MsgBoxController::inst().ShowMsgBox({});
    runFrame();
    windows.HideWindow<MsgBoxView>();
    windows.HideWindow<CheckMsgBoxView>();
    // Hidden by the program, this dialog only reports its check box: "open " follows "checked "
    // directly, with no "cancel " between them although allCancel is set.
    EXPECT_TRUE(ran.ends_with("checked open ")) << "another dialog must not replace the callbacks of this one";
    MsgBoxController::inst().box = {};
}

TEST_F(Windows, TipsWaitInAQueueAndStopWhileTheirWindowIsHidden) {
    OrvelManager::inst().DoString(R"(
        FloatTipsController.tipsQueue = {'one', 'two', 'three', 'four'}
        FloatTipsController:ShowView())",
                                  "test");
    // Refers to the controller's own list, so it shows the tips that the script has put there and
    // shrinks as they are shown.
    const std::vector<std::string>& waiting = FloatTipsController::inst().tipsQueue;
    for (int i = 0; i < 6; ++i) runFrame();
    EXPECT_EQ(waiting.size(), 2u) << "one tip must show every half second";
    windows.HideWindow<FloatTipsView>();
    for (int i = 0; i < 20; ++i) runFrame();
    // The two remaining tips must survive the hiding, so that ShowView() can go on with them.
    EXPECT_EQ(waiting.size(), 2u);
    FloatTipsController::inst().ShowView();
    for (int i = 0; i < 20; ++i) runFrame();
    EXPECT_TRUE(waiting.empty());
}

TEST_F(Windows, TheWaitingScreenClosesAtTheThirdTap) {
    auto* cover = windows.ShowWindow<WaitLoadingView>();
    runFrame();
    // Whether the screen is still open after each tap. The loop ends with the tap that closes it,
    // so the pane is not used afterwards.
    for (const bool shows : {true, true, false}) {
        ui::Root::inst().tap(cover->mContentPane()->m_clickcover);
        runFrame();
        EXPECT_EQ(windows.IsAlreadyShowed<WaitLoadingView>(), shows);
    }
}

// A minor can't close the notice about their playing time by losing the connection.
TEST_F(Windows, ANetworkErrorDoesNotReplaceABoxThatCannotBeClosed) {
    MsgBoxController& boxes = MsgBoxController::inst();
    boxes.ShowMsgBox({.content = "enough for today", .okClose = true, .flag = E_MsgFlag::AddictedPreventionTips});
    OrvelManager::inst().DoString("AccountSys:NetworkErrorTips()", "test");
    EXPECT_EQ(boxes.box.content, "enough for today");
    EXPECT_FALSE(boxes.isNetWorkErrTips);
    // Only the program can close this box. It names the box by the flag it was shown with.
    boxes.CloseMsgBox(E_MsgFlag::AddictedPreventionTips);
    runFrame();
    EXPECT_FALSE(windows.IsAlreadyShowed<MsgBoxView>());
}

}  // namespace
