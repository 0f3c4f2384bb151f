/*
 * Checks that a TestDialog lies above a window with a high sorting order, keeps taps from it and
 * closes after a choice.
 */
#include "engine/sdk/test_dialog.h"

#include "tests/engine/toolkit/toolkit_test.h"

namespace {

using TestDialogTest = ToolkitTest;

TEST_F(TestDialogTest, IsShownAboveAllWindowsAndClosesAfterOneChoice) {
    std::string clicks;
    auto* window = keep(new ui::Component);
    window->setSize(1080, 1920);
    window->setSortingOrder(99999);
    window->onClick.set([&] { clicks += "window "; });
    window->setOpaque(true);
    ui::Root::inst().addChild(window);

    engine::TestDialog::show("Buy?", {{"Yes", [&] { clicks += "yes "; }}, {"No", [&] { clicks += "no "; }}});
    runFrames(1);
    tapAt(540, 100);
    EXPECT_EQ(clicks, "") << "a tap beside the buttons must do nothing";
    // This point is on the "No" button. Once the dialog has closed, the same point belongs to the
    // window.
    tapAt(540, 1132);
    EXPECT_EQ(clicks, "no ");
    runFrames(30);
    tapAt(540, 1132);
    EXPECT_EQ(clicks, "no window ") << "the dialog must be closed, so that the window gets the tap";
}

}  // namespace
