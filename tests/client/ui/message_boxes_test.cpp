/*
 * Checks the layout and behaviour of tips, message boxes, the agreement and the reward tip by
 * showing the real windows and measuring them. Each test opens a window or creates a component,
 * runs frames so that layout and animations take effect, and then compares bounds in the
 * coordinates of the UI root. Input is sent as pointer events to the device, so it takes the same
 * way as a real finger. Components that a test creates itself are disposed of by that test.
 */
#include "client/account/account_sys.h"
#include "client/account/consent_views.h"
#include "client/resources/ui_package_manager.h"
#include "client/ui/float_tips_controller.h"
#include "client/ui/float_tips_view.h"
#include "client/ui/reward_detail_controller.h"
#include "client/ui/reward_detail_view.h"
#include "tests/client/client_test.h"

namespace {

using MessageBoxes = ClientTest;
using engine::Rect;

// Converting to root coordinates makes widgets with different parents comparable.
Rect screenBounds(const ui::Widget* widget) {
    return widget->localToRoot(Rect{0, 0, widget->width(), widget->height()});
}

// Allows half a unit on each side for rounding: an inner edge at 9.6 still counts as inside an
// outer edge at 10.
bool contains(const Rect& outer, const Rect& inner) {
    return inner.x >= outer.x - 0.5f && inner.y >= outer.y - 0.5f &&
           inner.x + inner.width <= outer.x + outer.width + 0.5f &&
           inner.y + inner.height <= outer.y + outer.height + 0.5f;
}

TEST_F(MessageBoxes, ALongerTipIsShownLonger) {
    const auto runTenths = [](int tenths) {
        for (int i = 0; i < tenths; ++i) runFrame();
    };
    FloatTipsController::inst().ShowTips("Short");
    // The newest tip is the last child. The pointer is used for the second tip as well, so this
    // test relies on the component being hidden and reused, not replaced.
    auto* tip = static_cast<ui::Component*>(
        uiWindowManager::inst().GetWindow<FloatTipsView>()->mContentPane()->children().back());
    runTenths(5);
    // The height after 5 frames is the reference for the second tip.
    const float position = screenBounds(tip->child("tips")).y;
    runTenths(15);
    EXPECT_FALSE(tip->visible());
    FloatTipsController::inst().ShowTips("Who reads slowly gets to the end of this one, too.");
    // The short tip was gone after 20 frames, so being visible after 22 proves the longer time.
    // The height must equal the earlier one, so a reused tip may not keep a shift from its last
    // showing.
    runTenths(22);
    EXPECT_TRUE(tip->visible());
    EXPECT_EQ(screenBounds(tip->child("tips")).y, position);
}

// The panel is in the middle of the screen and contains its text and buttons, for short and long texts and for all
// shapes of screens.
TEST_F(MessageBoxes, PanelsContainTheirTextsOnEveryScreen) {
    UIPackageManager::inst().AddPackages("MsgBoxUI");
    std::string lines;
    // 60 sentences of 38 characters make 2280, far more than a box usually has to hold.
    for (int i = 0; i < 60; ++i) lines += "Halfboard closes for an hour tonight. ";
    const struct { const char *component, *panel; } boxes[] = {{"MsgBox", "n18"}, {"CheckMsgBox", "panel"}};
    for (const auto& type : boxes) {
        for (const engine::Vec2 screen : {engine::Vec2{1080, 1920}, {1080, 2400}, {1440, 1920}}) {
            for (const size_t letters : {size_t{5}, size_t{200}, lines.size()}) {
                SCOPED_TRACE(std::string(type.component) + " " + std::to_string(screen.x) + " x " +
                             std::to_string(screen.y) + ", " + std::to_string(letters) + " letters");
                ui::Component* box = ui::Package::createObject("MsgBoxUI", type.component);
                ASSERT_TRUE(box);
                ui::Root::inst().addChild(box);
                box->child("contentText")->setText(lines.substr(0, letters));
                box->setSize(screen.x, screen.y);
                // This page shows the text with both buttons, which the count of 3 below depends
                // on.
                box->controller("showBtn")->setSelectedIndex(2);
                // The layout follows the new text, size and page, so a frame has to run before
                // measuring.
                runFrame(1);
                const Rect panel = screenBounds(box->child(type.panel)), whole{0, 0, screen.x, screen.y};
                EXPECT_TRUE(contains(whole, panel));
                EXPECT_NEAR(panel.x + panel.width / 2, screen.x / 2, 1);
                // The vertical tolerance is wider than the horizontal one: the panel may sit up to
                // 80 units off the middle.
                EXPECT_NEAR(panel.y + panel.height / 2, screen.y / 2, 80);
                int inside = 0;
                for (const ui::Widget* child : box->children()) {
                    // Leaving out the first letter matches both "cancelBtn" and "CancelBtn".
                    const bool button = child->name.ends_with("okBtn") || child->name.ends_with("ancelBtn");
                    if (!child->shown() || !(button || child->name == "contentText")) continue;
                    EXPECT_TRUE(contains(panel, screenBounds(child))) << child->name;
                    ++inside;
                }
                // Without this count, a renamed or hidden child would be skipped and the test
                // would pass without checking it.
                EXPECT_EQ(inside, 3);
                box->dispose();
            }
        }
    }
}

// Texts and tables refer to these pictures by their ids.
TEST_F(MessageBoxes, PicturesAreFoundByTheirIds) {
    UIPackageManager::inst().AddPackages("common");
    for (const char* id : {"kjm41e", "nfhur8", "w3wibw", "ldt7d8", "rav897", "bi2itt", "smko5c", "du33rh"}) {
        const std::string address = std::string("ui://0al9flw1") + id;
        ui::Widget* image = ui::Package::createObjectFromUrl(address);
        ASSERT_TRUE(image) << address;
        // An object without a size would mean that the id led to no usable picture.
        EXPECT_GT(image->width(), 0) << address;
        image->dispose();
    }
}

// Takes points in UI units and scales them to device pixels. With two equal points it is a tap.
// The caller has to run a frame afterwards.
void drag(engine::Vec2 from, engine::Vec2 to) {
    const float scale = ui::Root::inst().scale();
    engine::Device::sendPointer({engine::PointerEvent::Down, from * scale});
    engine::Device::sendPointer({engine::PointerEvent::Move, to * scale});
    engine::Device::sendPointer({engine::PointerEvent::Up, to * scale});
}

TEST_F(MessageBoxes, TheAgreementIsInThePlayersLanguageAndCanBeScrolled) {
    const struct {
        int language;
        const char* firstWords;
    } languages[] = {{10002, "Terms of use"}, {10001, "用户协议"}, {10003, "使用條款"}};
    for (const auto& one : languages) {
        // Set before the view is shown, because the text is chosen for the language at that time.
        GameConfig::LanguageId = one.language;
        AccountSys::inst().ShowProtocolView(0);
        runFrame();
        const AccountUI::UI_ProtocolCom& sheet =
            *uiWindowManager::inst().GetWindow<ProtocolView>()->mContentPane()->m_contentTxt;
        EXPECT_TRUE(sheet.m_n4->text().starts_with(one.firstWords)) << sheet.m_n4->text().substr(0, 40);
        // The round before ended near the bottom, so this also checks that a new showing starts at
        // the top.
        EXPECT_EQ(sheet.scrollPane()->posY(), 0);
        for (int i = 0; i < 12; ++i) {
            // Moving the finger up by 700 units scrolls towards the end. Twelve drags cover up to
            // 8400 units.
            drag({500, 1200}, {500, 500});
            runFrame();
        }
        EXPECT_GT(sheet.scrollPane()->fractionY(), 0.9f);
        uiWindowManager::inst().HideWindow<ProtocolView>();
    }
}

// The tip explains where a reward came from. It appears beside the tapped widget, and any other tap closes it.
TEST_F(MessageBoxes, TheRewardTipIsSmallAndClosesAtATap) {
    ui::Widget* tapped = new ui::Component;
    tapped->setSize(100, 100);
    // The widget ends at x = 1000 on a screen 1080 wide, so a tip beside it has little room on the
    // right and must still stay on the screen.
    tapped->setPosition(900, 600);
    ui::Root::inst().addChild(tapped);
    RewardDetailController::inst().ShowRewardDetail(1, 0, "1_20,2_5", tapped);
    runFrame();
    const RewardDetailView* tip = uiWindowManager::inst().GetWindow<RewardDetailView>();
    ASSERT_TRUE(tip && tip->isShowing());
    const Rect panel = screenBounds(tip->contentPane()->child("n2"));
    EXPECT_TRUE(contains({0, 0, 1080, 1920}, panel));
    EXPECT_LT(panel.height, 400);
    EXPECT_TRUE(contains(panel, screenBounds(tip->mContentPane()->m_list)));
    // A tap far below the widget, which covers y from 600 to 700.
    drag({100, 1700}, {100, 1700});
    runFrame();
    EXPECT_FALSE(uiWindowManager::inst().IsAlreadyShowed<RewardDetailView>());
    tapped->dispose();
}

}  // namespace
