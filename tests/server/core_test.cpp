#include <gtest/gtest.h>

#include <algorithm>

#include "common/messages/lobby.h"
#include "common/messages/player.h"
#include "common/messages/server.h"
#include "engine/base/utf.h"
#include "engine/files/files.h"
#include "engine/render/glyphs.h"
#include "server/names.h"
#include "tests/server/caller.h"
#include "tools/source_dir.h"

static GC_User_Data_Rspd dataOf(Caller& caller) {
    return caller.ask<GC_User_Data_Rspd>(CG_User_Data_Rqst());
}

TEST(Server, ARepeatedRequestIsCarriedOutOnce) {
    TestServer server;
    Caller player(server, "one");
    const int before = dataOf(player).gem;
    CG_GM_Cmd_Rqst request;
    request.command = "gem 100";
    const std::string content = Codec::EncodeRequest(request);
    size_t whole = 0;  // a task may count gold, too
    for (int i = 0; i < 3; ++i) {
        player.post(request.GetCMD(), content);
        if (i == 0) whole = player.answers.size();
        ASSERT_EQ(player.answers.size(), whole) << "the answer comes again whole";
        EXPECT_EQ(player.last<GC_User_DataChange_Rspd>()->newValue, before + 100);
    }
    EXPECT_EQ(dataOf(player).gem, before + 100);
    // Another start of the game counts its requests from 1 again.
    player.logIn("one");
    player.post(request.GetCMD(), content);
    EXPECT_EQ(dataOf(player).gem, before + 200);
}

TEST(Server, RecordsOutliveIt) {
    KeptServer server;
    Caller player(*server, "one");
    player.debug("gem 7");
    player.debug("guide 5");
    const GC_User_Data_Rspd left = dataOf(player);
    server.restart();
    EXPECT_EQ(left.guideId, 5);
    EXPECT_EQ(Codec::EncodeReply(dataOf(player)), Codec::EncodeReply(left)) << "also to who was logged in";
    player.logIn("one");
    EXPECT_EQ(Codec::EncodeReply(dataOf(player)), Codec::EncodeReply(left));
}

// It went down when the work was done and the answer on its way.
TEST(Server, ARepeatedRequestIsCarriedOutOnceByTwoServers) {
    KeptServer server;
    Caller player(*server, "one");
    const int before = dataOf(player).coin;
    CG_GM_Cmd_Rqst request;
    request.command = "coin 100";
    const std::string content = Codec::EncodeRequest(request);
    player.post(request.GetCMD(), content);
    server.restart();
    player.post(request.GetCMD(), content);
    ASSERT_TRUE(player.last<GC_GM_Cmd_Rspd>()) << "the answer comes again whole";
    EXPECT_EQ(player.last<GC_User_DataChange_Rspd>()->newValue, before + 100);
    EXPECT_EQ(dataOf(player).coin, before + 100);
}

// An error report, say, travels beside the queue and comes first.
TEST(Server, WhatWasDoneIsKnownWhateverComesFirst) {
    KeptServer server;
    Caller player(*server, "one");
    const int before = dataOf(player).coin;
    CG_GM_Cmd_Rqst request;
    request.command = "coin 100";
    const std::string content = Codec::EncodeRequest(request);
    player.post(request.GetCMD(), content);
    server.restart();
    for (int i = 0; i < 20; ++i) player.ask<GC_Heartbeat_Rspd>(CG_Heartbeat_Rqst());
    player.debug("coin 1");
    player.post(request.GetCMD(), content);
    EXPECT_EQ(dataOf(player).coin, before + 101);
}

TEST(Server, ItsFileLetsNobodyIn) {
    const PlayersFile file("secrets");
    server::Options options = TestServer::options();
    options.database = file.path;
    TestServer server(options);
    Caller player(server, "a secret login");
    player.logIn("a secret login");  // with the older token
    player.debug("coin 1");
    const std::string kept =
        engine::Files::read(file.path).value_or("") + engine::Files::read(file.path + "-wal").value_or("");
    ASSERT_NE(kept.find(player.id), kept.npos);
    EXPECT_EQ(kept.find(player.token), kept.npos);
    EXPECT_EQ(kept.find("a secret login"), kept.npos);
}

TEST(Server, SendsNoFilesOfItsMachine) {
    TestServer server;
    const std::string file = std::filesystem::absolute(sourceDir()).string() + "/README.md";
    const auto answer = httplib::Client("127.0.0.1", server.port()).Get("/res" + file);
    ASSERT_TRUE(answer);
    EXPECT_EQ(answer->status, 404);
}

// Whoever asked for a thousand parts would fill its memory.
TEST(Server, SendsOnePartOfAnAnswerButNotSeveral) {
    TestServer server;
    httplib::Client client("127.0.0.1", server.port());
    const auto part = client.Get("/PrivacyPolicy.html", {{"Range", "bytes=1-4"}});
    EXPECT_TRUE(part && part->status == 206 && part->body.size() == 4);
    for (const auto& answer : {client.Get("/PrivacyPolicy.html", {{"Range", "bytes=0-,0-"}}),
                               client.Post("/game", {{"Range", "bytes=0-,0-"}}, "c=10090", "text/plain")})
        EXPECT_TRUE(answer && answer->status == 416);
}

TEST(Server, ASecondDeviceEndsTheFirstLogin) {
    TestServer server;
    Caller first(server, "one"), second(server, "one");
    EXPECT_EQ(dataOf(first).errorCode, static_cast<int>(EServerError::LoggedInElsewhere));
    EXPECT_EQ(first.ask<GC_User_Logout_Rspd>(CG_User_Logout_Rqst()).errorCode, 0);
    EXPECT_EQ(dataOf(second).errorCode, 0) << "the first one's log-out isn't his";
    Caller nobody(server);
    EXPECT_EQ(dataOf(nobody).errorCode, static_cast<int>(EServerError::NotLoggedIn));
}

// Sent again because it took long, it arrives after its repetition.
TEST(Server, ALateLoginDoesntEndItsOwnRepetition) {
    TestServer server;
    CG_User_Login_Rqst login;
    login.loginData = engine::toBase64("one");
    const std::string content = Codec::EncodeRequest(login);
    Caller player(server), network(server);
    player.post(login.GetCMD(), content);
    player.token = player.last<GC_User_Login_Rspd>()->userToken;
    network.post(login.GetCMD(), content);
    EXPECT_EQ(dataOf(player).errorCode, 0);
    player.ask<GC_User_Logout_Rspd>(CG_User_Logout_Rqst());
    network.post(login.GetCMD(), content);
    const std::string next = network.last<GC_User_Login_Rspd>()->userToken;
    EXPECT_NE(next, player.token) << "that one has ended";
    network.clock = 1000;
    network.post(login.GetCMD(), content);
    EXPECT_NE(network.last<GC_User_Login_Rspd>()->userToken, next) << "a game that starts anew says the same";
}

TEST(Server, ABoundAccountIsALogin) {
    TestServer server;
    Caller player(server, "guest");
    CG_User_Binding_Rqst binding;
    binding.platform = ELoginType::Wechat;
    binding.platformToken = engine::toBase64("chat account");
    ASSERT_EQ(player.ask<GC_User_Binding_Rspd>(binding).errorCode, 0);
    EXPECT_EQ(Caller(server, "chat account").id, player.id);
    EXPECT_NE(Caller(server, "somebody else").id, player.id);

    // The next account takes its place.
    player.logIn("guest");
    binding.platformToken = engine::toBase64("another account");
    ASSERT_EQ(player.ask<GC_User_Binding_Rspd>(binding).errorCode, 0);
    EXPECT_EQ(Caller(server, "another account").id, player.id);
    EXPECT_NE(Caller(server, "chat account").id, player.id);

    // How he has always come in stays a way, also when it was bound in between.
    player.logIn("guest");
    for (const char* account : {"guest", "a third account"}) {
        binding.platformToken = engine::toBase64(account);
        ASSERT_EQ(player.ask<GC_User_Binding_Rspd>(binding).errorCode, 0);
    }
    EXPECT_EQ(Caller(server, "guest").id, player.id);
}

// A device names whoever played on it last, also when somebody else logs in.
TEST(Server, WhoeverHasReadOfAnotherGameKeepsHisOwn) {
    TestServer server;
    Caller guest(server, "guest"), owner(server, "chat account");
    CG_User_Binding_Rqst binding;
    binding.platform = ELoginType::Wechat;
    binding.platformToken = engine::toBase64("chat account");
    ASSERT_EQ(guest.ask<GC_User_Binding_Rspd>(binding).alreadyBindUserId, owner.id);
    CG_User_Login_Rqst login;
    login.loginData = engine::toBase64("guest");
    login.userId = owner.id;
    const std::string token = guest.token;
    for (const std::string& sent : {token, owner.token, std::string()}) {
        guest.token = sent;
        EXPECT_EQ(guest.ask<GC_User_Login_Rspd>(login).userId, guest.id);
    }
}

TEST(Server, ALogOutBringsNoNews) {
    KeptServer server;
    Caller player(*server, "one");
    server.restart();  // it tells all anew
    player.ask<GC_User_Logout_Rspd>(CG_User_Logout_Rqst());
    EXPECT_EQ(player.answers.size(), 1u) << "the next player would have them";
}

TEST(Server, NamesShowOnEveryScreen) {
    TestServer server;
    const struct {
        const char* name;
        bool taken;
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
        Caller player(server, std::to_string(++number));
        CG_User_ChangeName_Rqst request;
        request.nickName = one.name;
        const GC_User_ChangeName_Rspd reply = player.ask<GC_User_ChangeName_Rspd>(request);
        EXPECT_EQ(reply.errorCode == 0, one.taken) << one.name;
        EXPECT_EQ(dataOf(player).nickName == one.name, one.taken) << one.name;
    }
}

TEST(Server, WhatANameMayHoldIsInTheFonts) {
    int count = 0;
    std::string missing;
    for (char32_t letter = 0x21; letter < 0x2A6E0; ++letter) {
        std::string name;
        engine::appendCharacter(name, letter);
        if (server::shownCharacters(name) != 1) continue;
        ++count;
        const auto& fonts = engine::fontChain("");
        if (std::ranges::none_of(fonts, [&](const engine::FontFace* font) { return font->has(letter); }))
            missing += name + " ";
    }
    EXPECT_GT(count, 20'000);
    EXPECT_EQ(missing.substr(0, 400), "");
}

TEST(Server, RefusesInThePlayersLanguage) {
    TestServer server;
    CG_User_ChangeName_Rqst request;
    request.nickName = "W";
    Caller player(server);
    player.logIn("one", 10002);
    EXPECT_EQ(player.ask<GC_User_ChangeName_Rspd>(request).message, "A name has 2 to 12 letters");
    player.logIn("one", 10001);
    EXPECT_EQ(player.ask<GC_User_ChangeName_Rspd>(CG_User_ChangeName_Rqst(request)).message, "名字需要2到12个字");
}
