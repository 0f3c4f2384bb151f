/*
 * Runs the game server in the test process and checks the behaviour that players depend on across
 * requests: repeated requests, restarts, logins, bound accounts, file downloads and names. A test
 * starts a server, logs a TestClient in under a login name, sends messages and compares the
 * replies with the player's data. Where a request must arrive twice with the same text, the test
 * encodes it once and passes that text to post; elsewhere ask sends a message and returns its
 * reply. The client's replies belong to its latest request, so a test must look at pushed messages
 * before it sends the next one.
 */
#include <gtest/gtest.h>

#include <algorithm>

#include "common/messages/lobby.h"
#include "common/messages/player.h"
#include "common/messages/server.h"
#include "engine/base/utf.h"
#include "engine/files/files.h"
#include "engine/render/glyphs.h"
#include "server/names.h"
#include "tests/server/test_client.h"
#include "tools/source_dir.h"

TEST(Server, ARepeatedRequestIsCarriedOutOnce) {
    TestServer server;
    TestClient player(server, "one");
    const int before = player.data().gem;
    CG_GM_Cmd_Rqst request;
    request.command = "gem 100";
    const std::string content = Codec::EncodeRequest(request);
    size_t replyCount = 0;  // tasks may add a push about the gems
    for (int i = 0; i < 3; ++i) {
        player.post(request.GetCMD(), content);
        // The first response sets the expected number of messages, because pushes about tasks can
        // make it larger than the reply and the gem change.
        if (i == 0) replyCount = player.replies.size();
        ASSERT_EQ(player.replies.size(), replyCount) << "the repeated response must contain all messages again";
        // If the server carried out the repetition instead of resending the stored result, the
        // second round would report before + 200.
        EXPECT_EQ(player.received<GC_User_DataChange_Rspd>()->newValue, before + 100);
    }
    EXPECT_EQ(player.data().gem, before + 100);
    // After a restart the game numbers its requests from 1 again, so an equal text is a new request.
    player.logIn("one");
    // The text is the same as in the loop above. The new login alone makes it a new request, so
    // the gems go from before + 100 to before + 200.
    player.post(request.GetCMD(), content);
    EXPECT_EQ(player.data().gem, before + 200);
}

TEST(Server, PlayersKeepTheirDataAfterAServerRestart) {
    RestartableServer server;
    TestClient player(*server, "one");
    player.runDebugCommand("gem 7");
    player.runDebugCommand("guide 5");
    // A full copy of the reply is kept, so that the encoded texts can be compared below. This
    // covers the whole message without naming its fields.
    const GC_User_Data_Rspd left = player.data();
    server.restart();
    // Without this check the comparison of the two texts would also pass if the debug command had
    // changed nothing.
    EXPECT_EQ(left.guideId, 5);
    EXPECT_EQ(Codec::EncodeReply(player.data()), Codec::EncodeReply(left))
        << "the login from before the restart must still be valid";
    // The check above used the old token. A new login must lead to the same stored player by the
    // login name.
    player.logIn("one");
    EXPECT_EQ(Codec::EncodeReply(player.data()), Codec::EncodeReply(left));
}

// The server stops after it has carried out the request, and before the reply arrives.
TEST(Server, ARequestRepeatedAfterAServerRestartIsCarriedOutOnce) {
    RestartableServer server;
    TestClient player(*server, "one");
    const int before = player.data().coin;
    CG_GM_Cmd_Rqst request;
    request.command = "coin 100";
    const std::string content = Codec::EncodeRequest(request);
    player.post(request.GetCMD(), content);
    // The restart drops whatever the server held in memory, so the second post is recognized only
    // if the first one and its response were stored.
    server.restart();
    player.post(request.GetCMD(), content);
    ASSERT_TRUE(player.received<GC_GM_Cmd_Rspd>()) << "the repeated response must contain all messages again";
    EXPECT_EQ(player.received<GC_User_DataChange_Rspd>()->newValue, before + 100);
    EXPECT_EQ(player.data().coin, before + 100);
}

// Some requests, such as error reports, don't wait in the client's queue. They can arrive before a repeated one.
TEST(Server, ARepeatedRequestIsRecognizedAfterOtherRequests) {
    RestartableServer server;
    TestClient player(*server, "one");
    const int before = player.data().coin;
    CG_GM_Cmd_Rqst request;
    request.command = "coin 100";
    const std::string content = Codec::EncodeRequest(request);
    player.post(request.GetCMD(), content);
    server.restart();
    // Twenty heartbeats and a debug command come between the two copies. A server that remembered
    // just the latest request would add the 100 coins again and end at before + 201.
    for (int i = 0; i < 20; ++i) player.ask<GC_Heartbeat_Rspd>(CG_Heartbeat_Rqst());
    player.runDebugCommand("coin 1");
    player.post(request.GetCMD(), content);
    EXPECT_EQ(player.data().coin, before + 101);
}

TEST(Server, TheDatabaseContainsNoTokensOrLogins) {
    // Declared before the server, so it is destroyed after it and the database outlives its user.
    const TemporaryDatabase file("secrets");
    server::Options options = TestServer::options();
    options.database = file.path;
    TestServer server(options);
    TestClient player(server, "a secret login");
    player.logIn("a secret login");  // sends the first login's token, too
    player.runDebugCommand("coin 1");
    // The server is still running, so recent changes may be in SQLite's write-ahead log, the
    // "-wal" file, and not yet in the main file. A file that can't be read counts as empty.
    const std::string stored =
        engine::Files::read(file.path).value_or("") + engine::Files::read(file.path + "-wal").value_or("");
    // The id must be found first. It proves that the player was stored and the files were read; on
    // an empty text the two checks below would pass without meaning.
    ASSERT_NE(stored.find(player.id), stored.npos);
    EXPECT_EQ(stored.find(player.token), stored.npos);
    EXPECT_EQ(stored.find("a secret login"), stored.npos);
}

TEST(Server, SendsNoFilesFromOutsideItsFolders) {
    TestServer server;
    // An absolute path, because joining a folder with an absolute path in std::filesystem discards
    // the folder.
    const std::string file = std::filesystem::absolute(sourceDir()).string() + "/README.md";
    const auto answer = httplib::Client("127.0.0.1", server.port()).Get("/res" + file);
    // The result is empty if the connection failed, which must not be mistaken for a refusal.
    ASSERT_TRUE(answer);
    EXPECT_EQ(answer->status, 404);
}

// A request for thousands of ranges would fill the server's memory.
TEST(Server, AcceptsOneByteRangeButNotSeveral) {
    TestServer server;
    httplib::Client client("127.0.0.1", server.port());
    // Both ends of a byte range are included, so 1-4 means four bytes, and status 206 marks
    // partial content.
    const auto part = client.Get("/PrivacyPolicy.html", {{"Range", "bytes=1-4"}});
    EXPECT_TRUE(part && part->status == 206 && part->body.size() == 4);
    // Two ranges are already too many. The limit must hold for game requests as well as for files.
    for (const auto& answer : {client.Get("/PrivacyPolicy.html", {{"Range", "bytes=0-,0-"}}),
                               client.Post("/game", {{"Range", "bytes=0-,0-"}}, "c=10090", "text/plain")})
        EXPECT_TRUE(answer && answer->status == 416);
}

TEST(Server, ALoginOnASecondDeviceEndsTheFirstOne) {
    TestServer server;
    TestClient first(server, "one"), second(server, "one");
    // The refusal names the reason, unlike the one for a client without a login at the end of this
    // test.
    EXPECT_EQ(first.data().errorCode, static_cast<int>(EServerError::LoggedInElsewhere));
    EXPECT_EQ(first.ask<GC_User_Logout_Rspd>(CG_User_Logout_Rqst()).errorCode, 0);
    EXPECT_EQ(second.data().errorCode, 0) << "logging out the first device must not log out the second one";
    TestClient nobody(server);
    EXPECT_EQ(nobody.data().errorCode, static_cast<int>(EServerError::NotLoggedIn));
}

// The client repeats a slow login, and the first request arrives after the repeated one.
TEST(Server, ADelayedLoginDoesntEndTheLoginThatRepeatsIt) {
    TestServer server;
    CG_User_Login_Rqst login;
    login.loginData = engine::toBase64("one");
    const std::string content = Codec::EncodeRequest(login);
    // Both clients stand for the same device: player receives the reply, and network delivers the
    // copy that was held up on the way.
    TestClient player(server), network(server);
    player.post(login.GetCMD(), content);
    // The login is sent with post, so the test takes the token from the reply itself for the
    // requests that follow.
    player.token = player.received<GC_User_Login_Rspd>()->userToken;
    network.post(login.GetCMD(), content);
    EXPECT_EQ(player.data().errorCode, 0);
    player.ask<GC_User_Logout_Rspd>(CG_User_Logout_Rqst());
    // After the logout the same text must not bring back the ended token, although it equals the
    // request answered before.
    network.post(login.GetCMD(), content);
    const std::string next = network.received<GC_User_Login_Rspd>()->userToken;
    EXPECT_NE(next, player.token) << "the first login has been logged out";
    // The device time isn't part of the encoded text. It is the one thing that differs between
    // this login and the one before.
    network.deviceTime = 1000;
    network.post(login.GetCMD(), content);
    EXPECT_NE(network.received<GC_User_Login_Rspd>()->userToken, next)
        << "a restarted game sends the same login at a later time, and needs a new token";
}

TEST(Server, APlayerCanLogInWithABoundAccount) {
    TestServer server;
    TestClient player(server, "guest");
    CG_User_Binding_Rqst binding;
    binding.platform = ELoginType::Wechat;
    binding.platformToken = engine::toBase64("chat account");
    ASSERT_EQ(player.ask<GC_User_Binding_Rspd>(binding).errorCode, 0);
    // This logs the same player in on another client, which ends the login of player. That is why
    // the test logs in as "guest" again before the next binding.
    EXPECT_EQ(TestClient(server, "chat account").id, player.id);
    EXPECT_NE(TestClient(server, "somebody else").id, player.id);

    // Binding another account replaces the first one.
    player.logIn("guest");
    binding.platformToken = engine::toBase64("another account");
    ASSERT_EQ(player.ask<GC_User_Binding_Rspd>(binding).errorCode, 0);
    EXPECT_EQ(TestClient(server, "another account").id, player.id);
    EXPECT_NE(TestClient(server, "chat account").id, player.id);

    // The player's first login stays valid, even if it was bound and then replaced.
    player.logIn("guest");
    // First binds the player's own login name, then replaces it. If the replacement removed the
    // name like an ordinary bound account, "guest" would lead to a different player below.
    for (const char* account : {"guest", "a third account"}) {
        binding.platformToken = engine::toBase64(account);
        ASSERT_EQ(player.ask<GC_User_Binding_Rspd>(binding).errorCode, 0);
    }
    EXPECT_EQ(TestClient(server, "guest").id, player.id);
}

// A login contains the id of the device's last player, who may be somebody else.
TEST(Server, ALoginIgnoresTheUserIdOfAnotherPlayer) {
    TestServer server;
    TestClient guest(server, "guest"), owner(server, "chat account");
    CG_User_Binding_Rqst binding;
    binding.platform = ELoginType::Wechat;
    binding.platformToken = engine::toBase64("chat account");
    // The account already belongs to the owner, so the reply names that player.
    ASSERT_EQ(guest.ask<GC_User_Binding_Rspd>(binding).alreadyBindUserId, owner.id);
    CG_User_Login_Rqst login;
    login.loginData = engine::toBase64("guest");
    login.userId = owner.id;
    const std::string token = guest.token;
    // Tries the guest's own token, the owner's token and no token. In all three cases the login
    // name decides who is logged in, not the user id or the token.
    for (const std::string& sent : {token, owner.token, std::string()}) {
        guest.token = sent;
        EXPECT_EQ(guest.ask<GC_User_Login_Rspd>(login).userId, guest.id);
    }
}

TEST(Server, ALogOutSendsNoPushes) {
    RestartableServer server;
    TestClient player(*server, "one");
    server.restart();  // the next response would contain all of the player's data
    player.ask<GC_User_Logout_Rspd>(CG_User_Logout_Rqst());
    // The one message is the reply to the logout itself.
    EXPECT_EQ(player.replies.size(), 1u) << "pushes would reach the next player on this device";
}

// Length is counted in visible characters, not bytes: two Chinese characters are enough, while "a
// " has just one that shows. Wide spaces, zero-width spaces and Hangul fillers show nothing, and
// U+202E would turn the text after it around.
TEST(Server, NamesNeedVisibleCharactersAndTheRightLength) {
    TestServer server;
    const struct {
        const char* name;
        bool isAccepted;
    } cases[] = {{"Wren", true},
                 {"小鹅", true},
                 {"Ünal Ø", true},
                 {"W", false},
                 {"   ", false},
                 {"a ", false},
                 {"\u3000\u3000\u3000", false},
                 {"\u200b\u200b\u200b", false},
                 {"ab\u202eba", false},
                 {"\u115f\u1160", false},
                 {"ab\n", false},
                 {"𓀀𓀁𓀂", false},
                 {"a name too long for it", false}};
    int number = 0;
    for (const auto& one : cases) {
        // A new player for each name, so that an earlier accepted name can't affect the result.
        TestClient player(server, std::to_string(++number));
        CG_User_ChangeName_Rqst request;
        request.nickName = one.name;
        const GC_User_ChangeName_Rspd reply = player.ask<GC_User_ChangeName_Rspd>(request);
        EXPECT_EQ(reply.errorCode == 0, one.isAccepted) << one.name;
        // A refused name must also leave the stored name as it was.
        EXPECT_EQ(player.data().nickName == one.name, one.isAccepted) << one.name;
    }
}

TEST(Server, EveryCharacterAllowedInNamesIsInTheFonts) {
    int count = 0;
    std::string missing;
    // Starts after the space and ends after the CJK block Extension B, whose last code is U+2A6DF.
    for (char32_t character = 0x21; character < 0x2A6E0; ++character) {
        std::string name;
        engine::appendCharacter(name, character);
        if (server::visibleLengthIfAllowed(name) != 1) continue;
        ++count;
        const auto& fonts = engine::facesWithFallbacks("");
        // One font that has the character is enough, because the others fall back to it.
        if (std::ranges::none_of(fonts, [&](const engine::FontFace* font) { return font->has(character); }))
            missing += name + " ";
    }
    // If the name check refused everything, nothing would be missing either. This makes sure that
    // many characters were really compared.
    EXPECT_GT(count, 20'000);
    // Shows at most the first 400 bytes, to keep a failure readable.
    EXPECT_EQ(missing.substr(0, 400), "");
}

TEST(Server, RefusalsAreInThePlayersLanguage) {
    TestServer server;
    CG_User_ChangeName_Rqst request;
    request.nickName = "W";
    TestClient player(server);
    player.logIn("one", 10002);
    EXPECT_EQ(player.ask<GC_User_ChangeName_Rspd>(request).message, "A name needs 2 to 12 characters");
    // The same player logs in with another language, so the refusal must follow the latest login.
    player.logIn("one", 10001);
    EXPECT_EQ(player.ask<GC_User_ChangeName_Rspd>(CG_User_ChangeName_Rqst(request)).message, "名字需要2到12个字");
}
