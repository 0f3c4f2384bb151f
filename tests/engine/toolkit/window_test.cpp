/*
 * Checks the life of a window: the order of its hooks, what a hook or a click handler may do to
 * the window it runs in, and how windows are stacked, sized and closed as popups. RecordingWindow
 * appends the name of each hook to a list that belongs to the fixture, and can act on itself from
 * within one chosen hook. The fixture writes a package with a component of 400 by 300 that holds a
 * button, and a RecordingWindow takes its content from there in OnInit.
 */
#include "tests/engine/toolkit/toolkit_test.h"

namespace {

using Hooks = std::vector<std::string>;

// A window that records which of its hooks ran. In the hook `hookToAct` it also calls `act`.
class RecordingWindow : public ui::Window {
  public:
    explicit RecordingWindow(Hooks& hooks) : hooks(hooks) {}
    // The fixture's list, which all windows of a test share, so it has to outlive them.
    Hooks& hooks;
    std::string hookToAct;
    // Must be set whenever `hookToAct` names a hook, as record() calls it unchecked and an empty
    // std::function throws.
    std::function<void(RecordingWindow*)> act;

  protected:
    // Notes the hook before acting, so hooks set off by `act` come later in the list than the one
    // that caused them.
    void record(const std::string& hook) {
        hooks.push_back(hook);
        if (hook == hookToAct) act(this);
    }
    void OnInit() override {
        // The content is set before the hook is recorded, so an `act` in "init" meets a window
        // that already has its content.
        setContentPane(ui::Package::createObject("Test", "Thing"));
        record("init");
    }
    void OnShown() override { record("shown"); }
    void OnHide() override { record("hide"); }
    void DoShowAnimation() override {
        // Recorded ahead of the base class, so that hooks which the base runs follow it in the
        // list.
        record("listen");
        Window::DoShowAnimation();
    }
    void DoHideAnimation() override {
        record("unlisten");
        Window::DoHideAnimation();
    }
};

class WindowTest : public ToolkitTest {
  protected:
    WindowTest() {
        // Both layouts belong to one package: the button refers to the second as Test/Press, and
        // the tests find the package under the last part of its path, "Test".
        write("Thing",
              R"(<component id="a" size="400,300"><button name="b" component="Test/Press" at="0,0"/></component>)");
        write("Press", R"(<component id="b" kind="button" size="100,100"/>)");
        ui::Package::add("UIRes/Test");
    }
    Hooks hooks;
};

TEST_F(WindowTest, HooksRunInOrderInsideTheCalls) {
    auto* window = keep(new RecordingWindow(hooks));
    EXPECT_FALSE(window->isInitialized());
    window->Show();
    EXPECT_EQ(hooks, (Hooks{"init", "listen", "shown"}));
    // Showing a shown window or hiding a hidden one calls no hook, so these four calls add just
    // one "unlisten", "hide" pair and one "listen", "shown" pair. "init" isn't repeated either.
    window->Show();
    window->Hide();
    window->Hide();
    window->Show();
    EXPECT_EQ(hooks, (Hooks{"init", "listen", "shown", "unlisten", "hide", "listen", "shown"}));
    EXPECT_TRUE(window->isShowing());
}

TEST_F(WindowTest, MayHideOrDisposeItselfInEachOfItsHooks) {
    // A Hide in "init" keeps the window from reaching "listen" and "shown". In "listen" it comes
    // too late for that: "shown" still follows after "hide". Disposing a window runs "hide"
    // without "unlisten", and disposing it inside "hide" doesn't run that hook a second time.
    const struct {
        const char* hook;
        bool dispose;
        Hooks expected;
    } cases[] = {
        {"init", false, {"init", "unlisten", "hide"}},
        {"listen", false, {"init", "listen", "unlisten", "hide", "shown"}},
        {"shown", false, {"init", "listen", "shown", "unlisten", "hide"}},
        {"init", true, {"init", "hide"}},
        {"shown", true, {"init", "listen", "shown", "hide"}},
        {"hide", true, {"init", "listen", "shown", "unlisten", "hide"}},
    };
    for (const auto& one : cases) {
        SCOPED_TRACE(std::string(one.hook) + (one.dispose ? " dispose" : " hide"));
        hooks.clear();
        // The reference turns false once its window is disposed, which is checked below before
        // another frame runs. A plain pointer couldn't tell.
        engine::Ref<RecordingWindow> window = keep(new RecordingWindow(hooks));
        window->hookToAct = one.hook;
        window->act = [&](RecordingWindow* self) { one.dispose ? self->dispose() : self->Hide(); };
        window->Show();
        // Show() alone doesn't reach this hook.
        if (std::string(one.hook) == "hide") window->Hide();
        EXPECT_EQ(hooks, one.expected);
        EXPECT_EQ(static_cast<bool>(window), !one.dispose);
        EXPECT_EQ(ui::Root::inst().numChildren(), 0);
        runFrames(2);
        // A window that was merely hidden still exists, and is removed before the next case.
        if (window) window->dispose();
    }
}

TEST_F(WindowTest, AClickHandlerMayDestroyTheWholeUi) {
    auto* first = keep(new RecordingWindow(hooks));
    auto* second = keep(new RecordingWindow(hooks));
    first->Show();
    second->Show();
    // Held by reference because the handler destroys the button, and the check after the tap asks
    // whether it is gone.
    const engine::Ref<ui::Widget> button = second->contentPane()->child("b");
    int later = 0;
    button->onClick.add([&] {
        // The package goes first, while the windows still show objects made from it.
        ui::Package::removeAll();
        first->dispose();
        second->dispose();
        // Disposed widgets may still be used until the end of the frame.
        second->contentPane()->child("b")->setText("gone");
        second->contentPane()->addChild(new ui::Graph);
    });
    button->onClick.add([&] { ++later; });
    ASSERT_TRUE(ui::Root::inst().tap(button));
    EXPECT_FALSE(button);
    runFrames(2);
    EXPECT_EQ(ui::Root::inst().numChildren(), 0);
    EXPECT_EQ(ui::Package::byName("Test"), nullptr);
    // Packages can be loaded again, as after a log-out.
    ui::Package::add("Test");
    EXPECT_TRUE(keep(ui::Package::createObject("Test", "Thing")));
}

TEST_F(WindowTest, IsAboveWindowsOfALowerOrderOrAnEarlierShow) {
    auto* page = keep(new RecordingWindow(hooks));
    auto* box = keep(new RecordingWindow(hooks));
    auto* late = keep(new RecordingWindow(hooks));
    // The box is shown first but has the highest order, so it stays above the two others. These
    // share the order 10, where the later Show wins until BringToFront changes it.
    box->Show();
    box->setSortingOrder(500);
    page->Show();
    page->setSortingOrder(10);
    late->Show();
    late->setSortingOrder(10);
    const auto topmostWindow = [] {
        // The touch hits a widget inside a window's content, such as its button, so the window is
        // found by climbing the parents.
        ui::Widget* hit = ui::Root::inst().touchTarget({50, 50});
        while (hit && !dynamic_cast<ui::Window*>(hit)) hit = hit->parent();
        return hit;
    };
    EXPECT_EQ(topmostWindow(), box);
    box->Hide();
    EXPECT_EQ(topmostWindow(), late);
    page->BringToFront();
    EXPECT_EQ(topmostWindow(), page);
}

TEST_F(WindowTest, KeepsTheLayoutsSizeAndCentresItsContent) {
    auto* window = keep(new RecordingWindow(hooks));
    window->Show();
    window->Center();
    EXPECT_EQ(window->width(), 400);
    // On the root of 1080 by 1920 this is (1080 - 400) / 2 and (1920 - 300) / 2.
    EXPECT_EQ(window->position(), (engine::Vec2{340, 810}));
    window->contentPane()->makeFullScreen();
    window->contentPane()->center();
    window->Center();
    EXPECT_EQ(window->width(), 400);
    // The content begins at the root's corner although its window is narrower than the screen and
    // centred on it.
    EXPECT_EQ(window->contentPane()->localToRoot(engine::Vec2{}), (engine::Vec2{0, 0}));
    // A screen with another aspect ratio.
    ui::Root::inst().setSize(1080, 2400);
    EXPECT_EQ(window->contentPane()->height(), 2400);
}

TEST_F(WindowTest, APopupClosesAtATouchOutside) {
    auto* popup = keep(new RecordingWindow(hooks));
    ui::Root::inst().showPopup(popup);
    popup->setPosition(100, 100);
    // Inside the popup, which reaches from 100,100 to 500,400. The second touch at 800,1500 is
    // outside.
    tapAt(150, 150);
    EXPECT_TRUE(popup->isShowing());
    tapAt(800, 1500);
    EXPECT_FALSE(popup->isShowing());
    EXPECT_EQ(hooks.back(), "hide");
}

TEST_F(WindowTest, APopupIsPositionedByTheSizeOfItsContent) {
    auto* popup = keep(new ui::Window);
    popup->setContentPane(build(R"(<component id="a" size="300,200"/>)"));
    popup->contentPane()->setSize(500, 400);  // as on a wider screen
    ui::Widget* corner = build(R"(<component id="b" size="100,100"/>)", "Corner");
    corner->setPosition(980, 1800);
    ui::Root::inst().showPopup(popup, corner);
    // The popup ends at the right and lower edges of the screen: 1080 - 500 = 580 and 1920 - 400 =
    // 1520. With the 300 by 200 of the layout the same sums would give 780 and 1720, and the
    // larger content would stick out.
    EXPECT_EQ(popup->position(), (engine::Vec2{580, 1520}));
}

}  // namespace
