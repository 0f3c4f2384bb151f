#include "engine/sdk/native_sdk.h"
#include <set>

#include <sys/stat.h>

#include "engine/base/hash.h"
#include "engine/scene/behaviour.h"
#include "engine/sdk/store_ledger.h"
#include "tests/engine/engine_test.h"

using engine::Json;
using engine::NativeSdk;

namespace {

// Notes what the native side says: "name(argument) " or "name ".
struct Manager : engine::Behaviour {
    void onMessage(std::string_view method, std::string_view text) override {
        if (method != "CallVexor") {
            heard += std::string(method) + ":" + std::string(text) + " ";
            return;
        }
        std::string fault;
        const Json message = Json::parse(text, fault);
        heard += message.find("Event")->text();
        if (const Json* argument = message.find("args")) heard += "(" + (last = argument->text()) + ")";
        heard += " ";
    }
    std::string heard, last;
};

class NativeSdkTest : public EngineTest {
  protected:
    NativeSdkTest() {
        NativeSdk::reset();
        manager = engine::Node::create("SDKManager")->add<Manager>();
    }
    ~NativeSdkTest() override { NativeSdk::reset(); }

    // What is answered on later frames.
    std::string call(std::string_view name, std::vector<Json> arguments = {}) {
        manager->heard.clear();
        NativeSdk::call(name, std::move(arguments));
        EXPECT_EQ(manager->heard, "") << name << " answers at once";
        frames(3);
        return manager->heard;
    }
    Manager* manager;
};

TEST_F(NativeSdkTest, AnswersEachCall) {
    NativeSdk::Choices& choices = NativeSdk::choices();
    const Json products = [] {
        Json list = Json::array();
        list.push("gems_1");
        list.push("gems_2");
        return list;
    }();
    const std::string adverts = "RewardAdPlayStart Reward RewardAdPlayEnd RewardAdClosed ";
    const std::function<void()> nothing = [] {};
    const struct {
        const char* name;
        std::vector<Json> arguments;
        std::function<void()> choose;
        std::string answer;
    } cases[] = {
        {"SDKPhoneVerificationCodeRequst", {"555", "login"}, nothing, "PHONE_VERIFICATION_CODE_REQUEST_SUCCESS "},
        {"SDKPhoneVerificationCodeRequst",
         {"", "login"},
         nothing,
         "PHONE_VERIFICATION_CODE_REQUEST_ERROR(This is no phone number) "},
        {"SDKRegister", {"", ""}, nothing, "ACCOUNT_REGISTER_ERROR(An account needs a name and a password) "},
        {"SDKVerification", {}, nothing, "SDK_VERIFY_STATUS_RSPD(2) "},
        {"isLoadedAds", {}, nothing, "PlayAd "},
        {"PlayAds", {"FreeChest"}, nothing, adverts},
        {"PlayAds", {"FreeChest"}, [&] { choices.watchAdvert = false; }, "RewardAdPlayStart RewardAdClosed "},
        {"isLoadedAds", {}, [&] { choices.advertLoaded = false; }, "ShowLoadTips "},
        {"PlayAds", {"FreeChest"}, nothing, "RewardAdPlayFailed(There is no advert at the moment) "},
        {"SDKLogOut", {}, nothing, "SDK_LOGOUT_SUCCESS(1) "},
        {"SDKLogOut", {}, [&] { choices.logoutFails = true; }, "SDK_LOGOUT_ERROR(The log-out failed) "},
        {"QuitGame", {}, nothing, "QuitGame:1 "},
        {"LoginSucceed", {"1", "n", 1, "1", "s", 1, 0, "0"}, nothing, ""},
        {"UserReview", {}, nothing, ""},
    };
    for (const auto& one : cases) {
        one.choose();
        EXPECT_EQ(call(one.name, one.arguments), one.answer) << one.name;
    }
    NativeSdk::setPrices([](const std::string& product) { return product == "gems_1" ? 1205 : 0; });
    call("FindAllProductPrice", {products});
    std::string fault;
    const Json prices = Json::parse(engine::fromBase64(manager->last).value_or(""), fault);
    NativeSdk::setPrices({});
    ASSERT_NE(prices.find("gems_1"), nullptr) << manager->last;
    EXPECT_EQ(prices.find("gems_1")->text(), "$12.05");
    EXPECT_EQ(prices.find("gems_2"), nullptr) << "it isn't sold";
    EXPECT_EQ(NativeSdk::calls().size(), std::size(cases) + 1);
}

// Whatever becomes of the news, the ledger knows who has paid.
TEST_F(NativeSdkTest, WritesAPaymentDownBeforeItTells) {
    using Payment = NativeSdk::Payment;
    const struct {
        Payment payment;
        size_t taken, told;
    } cases[] = {{Payment::Done, 1, 1},
                 {Payment::Refused, 0, 0},
                 {Payment::Hanging, 0, 0},
                 {Payment::Unheard, 1, 0},
                 {Payment::Doubled, 1, 2}};
    std::set<std::string> proofs;
    for (const auto& one : cases) {
        const size_t before = engine::StoreLedger().payments().size();
        NativeSdk::choices().payment = one.payment;
        const std::string heard = call("Recharge", {"user", "order7", "gems_1", 1, 5, "Gems", "$", "store"});
        const std::vector<engine::StoreLedger::Payment> payments = engine::StoreLedger().payments();
        ASSERT_EQ(payments.size(), before + one.taken);
        std::string news;
        for (size_t i = 0; i < one.told; ++i) news += "PayFinish(" + payments.back().purchase + "::gems_1) ";
        EXPECT_EQ(heard, news);
        if (one.taken) {
            EXPECT_EQ(payments.back().order, "order7");
            EXPECT_TRUE(proofs.insert(payments.back().purchase).second);
        }
    }
    // A power cut in the middle of a line costs no other one.
    engine::Files::append(engine::StoreLedger().file(), "{\"order\":\"torn");
    EXPECT_TRUE(engine::StoreLedger().add({"order8", "gems_1", "proof"}));
    EXPECT_EQ(engine::StoreLedger().payments().back().order, "order8");
}

TEST_F(NativeSdkTest, StartsWithWhatTheDeviceIs) {
    NativeSdk::start();
    frames(2);
    EXPECT_TRUE(manager->heard.starts_with("SdkInit:{\"RELEASE\":\"")) << manager->heard;
    EXPECT_NE(manager->heard.find("\"channelCode\":\"vorn\""), std::string::npos);
}

TEST_F(NativeSdkTest, GivesTheSameLoginsAgain) {
    EXPECT_TRUE(call("SDKLogin").starts_with("TOKEN_LOGIN_ERROR(")) << "first the game shows its choices";
    EXPECT_TRUE(call("SDKLogin").starts_with("GUEST_LOGIN_SUCCESS("));
    const std::string login = manager->last;
    EXPECT_GE(login.size(), 32u);

    NativeSdk::reset();
    EXPECT_EQ(call("SDKLogin"), "TOKEN_LOGIN_SUCCESS(" + login + ") ");
    call("SDKLogOut");
    EXPECT_TRUE(call("SDKLogin").starts_with("TOKEN_LOGIN_ERROR("));
    call("SDKLogin");
    EXPECT_EQ(manager->last, login) << "a log-out costs nobody his game";
    call("SDKLogOut");
    call("SDKRegister", {"somebody", "pass-word"});
    call("SDKLogOut");
    call("SDKLogin");
    call("SDKLogin");
    EXPECT_EQ(manager->last, login) << "nor does another account";

    // What is torn would be another player's login.
    engine::Files::write(engine::Files::persistentFolder() + "/native_login", login.substr(0, 9), true);
    NativeSdk::reset();
    EXPECT_TRUE(call("SDKLogin").starts_with("TOKEN_LOGIN_ERROR("));
    call("SDKLogin");
    EXPECT_EQ(manager->last, login);

    std::set<std::string> logins = {login};
    for (const NativeSdk::Login other : {NativeSdk::Login::NewGuest, NativeSdk::Login::Account}) {
        call("SDKLogOut");
        call("SDKLogin");
        NativeSdk::choices().login = other;
        call("SDKLogin");
        logins.insert(manager->last);
    }
    EXPECT_EQ(logins.size(), 3u);
}

// Several people share a phone.
TEST_F(NativeSdkTest, KeepsALoginForEachNameAndNumber) {
    const auto loginBy = [&](std::string_view name, const std::vector<Json>& arguments) {
        const std::string answer = call(name, arguments);
        const std::string login = manager->last;
        call("SDKLogOut");
        return answer.find("SUCCESS(") == std::string::npos ? "" : login;
    };
    const std::string anna = loginBy("SDKRegister", {"Anna77", "first secret"});
    const std::string ben = loginBy("SDKRegister", {"ben777", "first secret"});
    call("SDKPhoneVerificationCodeRequst", {"5550001", "login"});
    const std::string chris = loginBy("SDKLogin", {"Phone", "5550001", "1234"});
    EXPECT_EQ((std::set<std::string>{"", anna, ben, chris}).size(), 4u);

    NativeSdk::reset();
    EXPECT_EQ(loginBy("SDKLogin", {"Account", "anna77", "first secret"}), anna);
    EXPECT_EQ(loginBy("SDKLogin", {"Account", "ben777", "first secret"}), ben);
    call("SDKPhoneVerificationCodeRequst", {"5550001", "login"});
    EXPECT_EQ(loginBy("SDKLogin", {"Phone", "5550001", "1234"}), chris);

    const struct {
        const char* name;
        std::vector<Json> arguments;
        const char* answer;
    } refusals[] = {
        {"SDKRegister", {"ANNA77", "another"}, "ACCOUNT_REGISTER_ERROR(Somebody has this name already) "},
        {"SDKLogin", {"Account", "Anna77", "another"}, "ACCOUNT_LOGIN_ERROE(Name and password don't fit) "},
        {"SDKLogin", {"Account", "nobody", "another"}, "ACCOUNT_LOGIN_ERROE(Name and password don't fit) "},
        {"SDKLogin", {"Account", "5550001", ""}, "ACCOUNT_LOGIN_ERROE(Name and password don't fit) "},
        {"SDKLogin", {"Phone", "5550001", "1234"}, "PHONE_LONGIN_ERROR(This isn't the code that was sent) "},
    };
    for (const auto& one : refusals) EXPECT_EQ(call(one.name, one.arguments), one.answer);
}

TEST_F(NativeSdkTest, SaysWhichLoginFailed) {
    NativeSdk::choices().loginFails = true;
    EXPECT_TRUE(call("SDKLogin").starts_with("TOKEN_LOGIN_ERROR(")) << "nobody has chosen yet";
    EXPECT_TRUE(call("SDKLogin").starts_with("GUEST_LOGIN_ERROE("));
}

TEST_F(NativeSdkTest, GivesNoLoginThatItCantKeep) {
    engine::Files::createFolders(engine::Files::persistentFolder() + "/native_guest.new");
    call("SDKLogin");
    EXPECT_EQ(call("SDKLogin"), "GUEST_LOGIN_ERROE(This device has no room to keep an account) ");
}

TEST_F(NativeSdkTest, KeepsItsSecretsOutOfTheLogAndFromOthers) {
    call("SDKRegister", {"somebody", "pass-word"});
    EXPECT_TRUE(manager->heard.starts_with("ACCOUNT_REGISTER_SUCCESS("));
    for (const std::string& secret : {manager->last, std::string("pass-word"), std::string("somebody")})
        EXPECT_FALSE(logged(secret)) << secret;
    const std::string data = engine::Files::persistentFolder();
    const std::vector<std::string> files = engine::Files::list(data, "*");
    EXPECT_FALSE(files.empty());
    for (const std::string& name : files) {
        struct stat about {};
        ASSERT_EQ(stat((data + "/" + name).c_str(), &about), 0);
        EXPECT_EQ(about.st_mode & 0777u, 0600u) << name;
    }
}

}  // namespace
