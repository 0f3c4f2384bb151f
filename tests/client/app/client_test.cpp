#include "client/app/client.h"

#include "tests/client/client_test.h"

namespace {

class ClientStart : public ClientTest {};

TEST_F(ClientStart, SaysThatTheContentIsMissing) {
    const std::string content = engine::Files::contentFolder();
    engine::Files::setContentFolder(folder);
    ClientOptions options;
    options.offScreen = true;
    EXPECT_FALSE(Client().start(options));
    engine::Files::setContentFolder(content);
    EXPECT_TRUE(logged(folder)) << "the player reads where it was looked for";
}

}  // namespace
