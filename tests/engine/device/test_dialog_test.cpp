#include "engine/sdk/test_dialog.h"

#include "tests/engine/toolkit/content.h"

namespace {

using TestDialogTest = ToolkitTest;

TEST_F(TestDialogTest, LiesAboveEverythingAndTakesOneChoice) {
    std::string seen;
    auto* window = keep(new ui::Component);
    window->setSize(1080, 1920);
    window->setSortingOrder(99999);
    window->onClick.set([&] { seen += "window "; });
    window->setOpaque(true);
    ui::Root::inst().addChild(window);

    engine::TestDialog::show("Buy?", {{"Yes", [&] { seen += "yes "; }}, {"No", [&] { seen += "no "; }}});
    frames(1);
    tapAt(540, 100);
    EXPECT_EQ(seen, "") << "beside the choices";
    tapAt(540, 1132);
    EXPECT_EQ(seen, "no ");
    frames(30);
    tapAt(540, 1132);
    EXPECT_EQ(seen, "no window ") << "the dialog is gone";
}

}  // namespace
