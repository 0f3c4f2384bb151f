/*
 * Starts the client on a folder without content and expects an error that names the folder, while
 * a box and a tip shown afterwards must not crash.
 */
#include "client/app/client.h"

#include "client/ui/float_tips_controller.h"
#include "client/ui/msg_box_controller.h"
#include "tests/client/client_test.h"

namespace {

class ClientStart : public ClientTest {};

TEST_F(ClientStart, ReportsMissingContent) {
    const std::string content = engine::Files::contentFolder();
    engine::Files::setContentFolder(folder);
    ClientOptions options;
    options.offScreen = true;
    EXPECT_FALSE(Client().start(options));
    MsgBoxController::inst().ShowMsgBox({.content = "a box without its package"});
    FloatTipsController::inst().ShowTips("a tip without one");
    // ClientTest doesn't set this folder, so later tests need it back.
    engine::Files::setContentFolder(content);
    EXPECT_TRUE(hasLogged(folder)) << "the error must name the folder that was searched";
}

}  // namespace
