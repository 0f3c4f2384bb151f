#include "content.h"

namespace {

using Hooks = std::vector<std::string>;

// Writes down which of its hooks ran, and does what the test wants inside one of them.
class Recorded : public ui::Window {
  public:
    explicit Recorded(Hooks& hooks) : hooks(hooks) {}
    Hooks& hooks;
    std::string when;
    std::function<void(Recorded*)> then;

  protected:
    void ran(const std::string& hook) {
        hooks.push_back(hook);
        if (hook == when) then(this);
    }
    void OnInit() override {
        setContentPane(ui::Package::createObject("Test", "Thing"));
        ran("init");
    }
    void OnShown() override { ran("shown"); }
    void OnHide() override { ran("hide"); }
    void DoShowAnimation() override {
        ran("listen");
        Window::DoShowAnimation();
    }
    void DoHideAnimation() override {
        ran("unlisten");
        Window::DoHideAnimation();
    }
};

class WindowTest : public ToolkitTest {
  protected:
    WindowTest() {
        write("Thing",
              R"(<component id="a" size="400,300"><button name="b" component="Test/Press" at="0,0"/></component>)");
        write("Press", R"(<component id="b" kind="button" size="100,100"/>)");
        ui::Package::add("UIRes/Test");
    }
    Hooks hooks;
};

TEST_F(WindowTest, HooksRunInOrderInsideTheCalls) {
    auto* window = keep(new Recorded(hooks));
    EXPECT_FALSE(window->inited());
    window->Show();
    EXPECT_EQ(hooks, (Hooks{"init", "listen", "shown"}));
    window->Show();
    window->Hide();
    window->Hide();
    window->Show();
    EXPECT_EQ(hooks, (Hooks{"init", "listen", "shown", "unlisten", "hide", "listen", "shown"}));
    EXPECT_TRUE(window->isShowing());
}

TEST_F(WindowTest, MayEndItselfInsideEachOfItsHooks) {
    const struct {
        const char* when;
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
        SCOPED_TRACE(std::string(one.when) + (one.dispose ? " dispose" : " hide"));
        hooks.clear();
        engine::Ref<Recorded> window = keep(new Recorded(hooks));
        window->when = one.when;
        window->then = [&](Recorded* self) { one.dispose ? self->dispose() : self->Hide(); };
        window->Show();
        if (std::string(one.when) == "hide") window->Hide();
        EXPECT_EQ(hooks, one.expected);
        EXPECT_EQ(static_cast<bool>(window), !one.dispose);
        EXPECT_EQ(ui::Root::inst().numChildren(), 0);
        frames(2);
        if (window) window->dispose();
    }
}

TEST_F(WindowTest, AClickMayTearDownTheWholeUi) {
    auto* first = keep(new Recorded(hooks));
    auto* second = keep(new Recorded(hooks));
    first->Show();
    second->Show();
    const engine::Ref<ui::Widget> button = second->contentPane()->child("b");
    int later = 0;
    button->onClick.add([&] {
        ui::Package::removeAll();
        first->dispose();
        second->dispose();
        // What the handler still does with them in the same frame is harmless.
        second->contentPane()->child("b")->setText("gone");
        second->contentPane()->addChild(new ui::Graph);
    });
    button->onClick.add([&] { ++later; });
    ASSERT_TRUE(ui::Root::inst().tap(button));
    EXPECT_FALSE(button);
    frames(2);
    EXPECT_EQ(ui::Root::inst().numChildren(), 0);
    EXPECT_EQ(ui::Package::byName("Test"), nullptr);
    // The packages come back afterwards, as after a log-out.
    ui::Package::add("Test");
    EXPECT_TRUE(keep(ui::Package::createObject("Test", "Thing")));
}

TEST_F(WindowTest, StandsByItsOrderThenByTheTimeOfItsShow) {
    auto* page = keep(new Recorded(hooks));
    auto* box = keep(new Recorded(hooks));
    auto* late = keep(new Recorded(hooks));
    box->Show();
    box->setSortingOrder(500);
    page->Show();
    page->setSortingOrder(10);
    late->Show();
    late->setSortingOrder(10);
    const auto touched = [] {
        ui::Widget* hit = ui::Root::inst().touchTarget({50, 50});
        while (hit && !dynamic_cast<ui::Window*>(hit)) hit = hit->parent();
        return hit;
    };
    EXPECT_EQ(touched(), box);
    box->Hide();
    EXPECT_EQ(touched(), late);
    page->BringToFront();
    EXPECT_EQ(touched(), page);
}

TEST_F(WindowTest, KeepsTheLayoutsSizeAndCentresItsContent) {
    auto* window = keep(new Recorded(hooks));
    window->Show();
    window->Center();
    EXPECT_EQ(window->width(), 400);
    EXPECT_EQ(window->position(), (engine::Vec2{340, 810}));
    window->contentPane()->makeFullScreen();
    window->contentPane()->center();
    window->Center();
    EXPECT_EQ(window->width(), 400);
    EXPECT_EQ(window->contentPane()->localToRoot(engine::Vec2{}), (engine::Vec2{0, 0}));
    // Another shape of screen.
    ui::Root::inst().setSize(1080, 2400);
    EXPECT_EQ(window->contentPane()->height(), 2400);
}

TEST_F(WindowTest, APopupClosesAtATouchOutside) {
    auto* popup = keep(new Recorded(hooks));
    ui::Root::inst().showPopup(popup);
    popup->setPosition(100, 100);
    tapAt(150, 150);
    EXPECT_TRUE(popup->isShowing());
    tapAt(800, 1500);
    EXPECT_FALSE(popup->isShowing());
    EXPECT_FALSE(ui::Root::inst().hasPopup());
    EXPECT_EQ(hooks.back(), "hide");
}

TEST_F(WindowTest, APopupStaysOnTheScreenWhateverItsWindowMeasures) {
    auto* popup = keep(new ui::Window);
    popup->setContentPane(build(R"(<component id="a" size="300,200"/>)"));
    popup->contentPane()->setSize(500, 400);  // as on a wider screen
    ui::Widget* corner = build(R"(<component id="b" size="100,100"/>)", "Corner");
    corner->setPosition(980, 1800);
    ui::Root::inst().showPopup(popup, corner);
    EXPECT_EQ(popup->position(), (engine::Vec2{580, 1520}));
}

}  // namespace
