/*
 * Checks the simulated native SDK, which takes a call by name with JSON arguments and answers in a
 * later frame with messages to a scene node. A recorder on that node turns the messages into one
 * text, which the tests compare. The SDK's state is static, so the fixture resets it before and
 * after each test. Stored logins are files and outlive a reset, so a reset within a test stands
 * for a restart of the game. The values in choices() decide how the following calls end and stay
 * set until they are changed or reset.
 */
#include "engine/sdk/simulated_sdk.h"
#include <set>

#include <sys/stat.h>

#include "engine/base/hash.h"
#include "engine/scene/behaviour.h"
#include "engine/sdk/store_ledger.h"
#include "tests/engine/engine_test.h"

using engine::Json;
using engine::SimulatedSdk;

namespace {

// Records each message of the native SDK as "name(argument) " or "name ".
struct MessageRecorder : engine::Behaviour {
    // CallVexor carries JSON with an Event and perhaps args, so an Event of PayFinish with args x
    // is recorded as "PayFinish(x) ". Other methods are recorded as the name, a colon and the
    // plain text, such as "QuitGame:1 ".
    void onMessage(std::string_view method, std::string_view text) override {
        if (method != "CallVexor") {
            messages += std::string(method) + ":" + std::string(text) + " ";
            return;
        }
        std::string fault;
        const Json message = Json::parse(text, fault);
        messages += message.find("Event")->text();
        if (const Json* argument = message.find("args")) messages += "(" + (lastArgument = argument->text()) + ")";
        messages += " ";
    }
    // lastArgument holds the latest argument without the brackets. A message that has none leaves
    // it as it was, and call() doesn't clear it either.
    std::string messages, lastArgument;
};

class SimulatedSdkTest : public EngineTest {
  protected:
    SimulatedSdkTest() {
        SimulatedSdk::reset();
        // The SDK's messages arrive at the node of this name, so nothing would be recorded under
        // another one.
        recorder = engine::Node::create("SDKManager")->addBehaviour<MessageRecorder>();
    }
    ~SimulatedSdkTest() override { SimulatedSdk::reset(); }

    // Calls the native SDK. Returns the messages that it sends during the next frames.
    std::string call(std::string_view name, std::vector<Json> arguments = {}) {
        recorder->messages.clear();
        SimulatedSdk::call(name, std::move(arguments));
        // The game must be able to finish the calling code before an answer arrives, so nothing
        // may have been sent yet.
        EXPECT_EQ(recorder->messages, "") << name << " sends its reply before the next frame";
        runFrames(3);
        return recorder->messages;
    }
    MessageRecorder* recorder;
};

TEST_F(SimulatedSdkTest, AnswersEachCall) {
    SimulatedSdk::Choices& choices = SimulatedSdk::choices();
    const Json products = [] {
        Json list = Json::array();
        list.push("gems_1");
        list.push("gems_2");
        return list;
    }();
    const std::string adverts = "RewardAdPlayStart Reward RewardAdPlayEnd RewardAdClosed ";
    const std::function<void()> unchanged = [] {};
    // The rows run in order and share their choices. After isAdvertLoaded is set to false, the
    // next PlayAds row fails though it changes nothing itself. An empty answer means that the call
    // must stay without a reply.
    const struct {
        const char* name;
        std::vector<Json> arguments;
        std::function<void()> choose;
        std::string answer;
    } cases[] = {
        {"SDKPhoneVerificationCodeRequst", {"555", "login"}, unchanged, "PHONE_VERIFICATION_CODE_REQUEST_SUCCESS "},
        {"SDKPhoneVerificationCodeRequst",
         {"", "login"},
         unchanged,
         "PHONE_VERIFICATION_CODE_REQUEST_ERROR(This isn't a phone number) "},
        {"SDKRegister", {"", ""}, unchanged, "ACCOUNT_REGISTER_ERROR(An account needs a name and a password) "},
        {"SDKVerification", {}, unchanged, "SDK_VERIFY_STATUS_RSPD(2) "},
        {"isLoadedAds", {}, unchanged, "PlayAd "},
        {"PlayAds", {"FreeChest"}, unchanged, adverts},
        {"PlayAds", {"FreeChest"}, [&] { choices.watchesAdvert = false; }, "RewardAdPlayStart RewardAdClosed "},
        {"isLoadedAds", {}, [&] { choices.isAdvertLoaded = false; }, "ShowLoadTips "},
        {"PlayAds", {"FreeChest"}, unchanged, "RewardAdPlayFailed(There is no video at the moment) "},
        {"SDKLogOut", {}, unchanged, "SDK_LOGOUT_SUCCESS(1) "},
        {"SDKLogOut", {}, [&] { choices.logoutFails = true; }, "SDK_LOGOUT_ERROR(The log-out failed) "},
        {"QuitGame", {}, unchanged, "QuitGame:1 "},
        {"LoginSucceed", {"1", "n", 1, "1", "s", 1, 0, "0"}, unchanged, ""},
        {"UserReview", {}, unchanged, ""},
    };
    for (const auto& one : cases) {
        one.choose();
        EXPECT_EQ(call(one.name, one.arguments), one.answer) << one.name;
    }
    // Prices are in hundredths, so 1205 becomes "$12.05". A price of 0 marks a product that isn't
    // sold.
    SimulatedSdk::setPrices([](const std::string& product) { return product == "gems_1" ? 1205 : 0; });
    call("FindAllProductPrice", {products});
    std::string fault;
    // The reply is a JSON object in base64. If it can't be decoded, the empty text makes the
    // ASSERT below fail with the raw argument shown.
    const Json prices = Json::parse(engine::fromBase64(recorder->lastArgument).value_or(""), fault);
    // Done before the ASSERT, which leaves the test when it fails.
    SimulatedSdk::setPrices({});
    ASSERT_NE(prices.find("gems_1"), nullptr) << recorder->lastArgument;
    EXPECT_EQ(prices.find("gems_1")->text(), "$12.05");
    EXPECT_EQ(prices.find("gems_2"), nullptr) << "a product that isn't sold must have no price";
    // One for each row of the table and one for FindAllProductPrice.
    EXPECT_EQ(SimulatedSdk::calls().size(), std::size(cases) + 1);
}

// The server accepts a purchase only if the ledger holds it. So each payment is in it, even if the game gets no message
// about it.
TEST_F(SimulatedSdkTest, RecordsAPaymentBeforeReportingIt) {
    using Payment = SimulatedSdk::Payment;
    // For each outcome, how many entries the ledger gains and how many messages the game gets.
    // Unreported is the case where the player has paid but the game hears nothing; ReportedTwice
    // must still add just one entry.
    const struct {
        Payment payment;
        size_t recorded, reported;
    } cases[] = {{Payment::Done, 1, 1},
                 {Payment::Canceled, 0, 0},
                 {Payment::Unanswered, 0, 0},
                 {Payment::Unreported, 1, 0},
                 {Payment::ReportedTwice, 1, 2}};
    std::set<std::string> proofs;
    for (const auto& one : cases) {
        // The ledger keeps the entries of the earlier rows, so each row is compared with the count
        // before it. Starting from an empty ledger, the counts after the five rows are 1, 1, 1, 2
        // and 3.
        const size_t before = engine::StoreLedger().payments().size();
        SimulatedSdk::choices().payment = one.payment;
        const std::string messages = call("Recharge", {"user", "order7", "gems_1", 1, 5, "Gems", "$", "store"});
        const std::vector<engine::StoreLedger::Payment> payments = engine::StoreLedger().payments();
        ASSERT_EQ(payments.size(), before + one.recorded);
        std::string expected;
        // back() needs an entry. That holds because the rows that report something also record
        // something.
        for (size_t i = 0; i < one.reported; ++i) expected += "PayFinish(" + payments.back().purchase + "::gems_1) ";
        EXPECT_EQ(messages, expected);
        if (one.recorded) {
            EXPECT_EQ(payments.back().order, "order7");
            // insert() reports false for a text that is already in the set. The order is the same
            // in each row, so the purchase is what tells the payments apart.
            EXPECT_TRUE(proofs.insert(payments.back().purchase).second);
        }
    }
    // A line that a power failure has cut off doesn't damage the next one.
    engine::Files::append(engine::StoreLedger().file(), "{\"order\":\"torn");
    // The torn text has no line end. An entry written straight behind it would become part of the
    // broken line and be lost.
    EXPECT_TRUE(engine::StoreLedger().add({"order8", "gems_1", "proof"}));
    EXPECT_EQ(engine::StoreLedger().payments().back().order, "order8");
}

TEST_F(SimulatedSdkTest, ReportsTheDeviceAtTheStart) {
    SimulatedSdk::start();
    runFrames(2);
    // The colon shows that this message comes directly under its own method name and not through
    // CallVexor.
    EXPECT_TRUE(recorder->messages.starts_with("SdkInit:{\"RELEASE\":\"")) << recorder->messages;
    EXPECT_NE(recorder->messages.find("\"channelCode\":\"vorn\""), std::string::npos);
}

TEST_F(SimulatedSdkTest, ReturnsTheSameLoginAfterARestart) {
    EXPECT_TRUE(call("SDKLogin").starts_with("TOKEN_LOGIN_ERROR("))
        << "the first call must fail, so that the game shows the login methods";
    // With no stored login the first SDKLogin fails, and the second one logs in as a guest. The
    // tests below therefore often call it twice.
    EXPECT_TRUE(call("SDKLogin").starts_with("GUEST_LOGIN_SUCCESS("));
    const std::string login = recorder->lastArgument;
    EXPECT_GE(login.size(), 32u);

    // Forgets the state in memory but not the files, so the stored login now works at the first
    // call.
    SimulatedSdk::reset();
    EXPECT_EQ(call("SDKLogin"), "TOKEN_LOGIN_SUCCESS(" + login + ") ");
    call("SDKLogOut");
    EXPECT_TRUE(call("SDKLogin").starts_with("TOKEN_LOGIN_ERROR("));
    call("SDKLogin");
    EXPECT_EQ(recorder->lastArgument, login) << "the guest must get the same login after a log-out";
    call("SDKLogOut");
    call("SDKRegister", {"somebody", "pass-word"});
    call("SDKLogOut");
    call("SDKLogin");
    call("SDKLogin");
    EXPECT_EQ(recorder->lastArgument, login) << "the guest must get the same login after another account was used";

    // Half a login in the file must not be used: it would be the login of another player.
    engine::Files::write(engine::Files::persistentFolder() + "/native_login", login.substr(0, 9), true);
    // Makes the SDK read the shortened file. The guest login must still be the old one, so it
    // can't depend on that file.
    SimulatedSdk::reset();
    EXPECT_TRUE(call("SDKLogin").starts_with("TOKEN_LOGIN_ERROR("));
    call("SDKLogin");
    EXPECT_EQ(recorder->lastArgument, login);

    std::set<std::string> logins = {login};
    // The first SDKLogin after a log-out uses up the token error. The second one then follows the
    // choice. The set ignores duplicates, so a size of 3 proves that the guest, the new guest and
    // the chat account all differ.
    for (const SimulatedSdk::Login other : {SimulatedSdk::Login::NewGuest, SimulatedSdk::Login::ChatAccount}) {
        call("SDKLogOut");
        call("SDKLogin");
        SimulatedSdk::choices().login = other;
        call("SDKLogin");
        logins.insert(recorder->lastArgument);
    }
    EXPECT_EQ(logins.size(), 3u);
}

TEST_F(SimulatedSdkTest, KeepsSeparateLoginsForAccountsAndPhoneNumbers) {
    // Returns the login, or an empty text if the call was refused, since lastArgument would then
    // be an error text. The login is copied before the log-out, whose own reply overwrites
    // lastArgument.
    const auto loginBy = [&](std::string_view name, const std::vector<Json>& arguments) {
        const std::string answer = call(name, arguments);
        const std::string login = recorder->lastArgument;
        call("SDKLogOut");
        return answer.find("SUCCESS(") == std::string::npos ? "" : login;
    };
    const std::string anna = loginBy("SDKRegister", {"Anna77", "first secret"});
    // Has the same password as the account before, so that a login made from the password alone
    // would be noticed.
    const std::string ben = loginBy("SDKRegister", {"ben777", "first secret"});
    call("SDKPhoneVerificationCodeRequst", {"5550001", "login"});
    const std::string chris = loginBy("SDKLogin", {"Phone", "5550001", "1234"});
    // The empty text is in the set too, so the size is 4 only if none of the three was refused and
    // all of them differ.
    EXPECT_EQ((std::set<std::string>{"", anna, ben, chris}).size(), 4u);

    SimulatedSdk::reset();
    // Registered as "Anna77": capital letters in a name don't count.
    EXPECT_EQ(loginBy("SDKLogin", {"Account", "anna77", "first secret"}), anna);
    EXPECT_EQ(loginBy("SDKLogin", {"Account", "ben777", "first secret"}), ben);
    // A code is good for one login, so a new one must be requested. The last refusal below uses
    // the same code again without a request and fails.
    call("SDKPhoneVerificationCodeRequst", {"5550001", "login"});
    EXPECT_EQ(loginBy("SDKLogin", {"Phone", "5550001", "1234"}), chris);

    // A name that differs only in capitals counts as taken. An unknown name and a wrong password
    // get the same answer, and a phone number can't be used as an account name with an empty
    // password.
    const struct {
        const char* name;
        std::vector<Json> arguments;
        const char* answer;
    } refusals[] = {
        {"SDKRegister", {"ANNA77", "another"}, "ACCOUNT_REGISTER_ERROR(This name is already taken) "},
        {"SDKLogin", {"Account", "Anna77", "another"}, "ACCOUNT_LOGIN_ERROE(Wrong name or password) "},
        {"SDKLogin", {"Account", "nobody", "another"}, "ACCOUNT_LOGIN_ERROE(Wrong name or password) "},
        {"SDKLogin", {"Account", "5550001", ""}, "ACCOUNT_LOGIN_ERROE(Wrong name or password) "},
        {"SDKLogin", {"Phone", "5550001", "1234"}, "PHONE_LONGIN_ERROR(This isn't the code we sent) "},
    };
    for (const auto& one : refusals) EXPECT_EQ(call(one.name, one.arguments), one.answer);
}

TEST_F(SimulatedSdkTest, ReportsWhichKindOfLoginFailed) {
    SimulatedSdk::choices().loginFails = true;
    EXPECT_TRUE(call("SDKLogin").starts_with("TOKEN_LOGIN_ERROR(")) << "the login must fail while no method is chosen";
    EXPECT_TRUE(call("SDKLogin").starts_with("GUEST_LOGIN_ERROE("));
}

TEST_F(SimulatedSdkTest, RefusesALoginThatCannotBeStored) {
    // A folder occupies the name that the SDK needs for a new file, so saving fails without a full
    // disk.
    engine::Files::createFolders(engine::Files::persistentFolder() + "/native_guest.new");
    call("SDKLogin");
    EXPECT_EQ(call("SDKLogin"), "GUEST_LOGIN_ERROE(Not enough storage to save the account) ");
}

TEST_F(SimulatedSdkTest, KeepsPasswordsOutOfTheLogAndFilesPrivate) {
    call("SDKRegister", {"somebody", "pass-word"});
    EXPECT_TRUE(recorder->messages.starts_with("ACCOUNT_REGISTER_SUCCESS("));
    for (const std::string& secret : {recorder->lastArgument, std::string("pass-word"), std::string("somebody")})
        EXPECT_FALSE(hasLogged(secret)) << secret;
    const std::string data = engine::Files::persistentFolder();
    const std::vector<std::string> files = engine::Files::list(data, "*");
    // Without any files the loop below would check nothing and pass.
    EXPECT_FALSE(files.empty());
    for (const std::string& name : files) {
        // The word struct is needed because stat is also the name of the function.
        struct stat about {};
        ASSERT_EQ(stat((data + "/" + name).c_str(), &about), 0);
        // The mask keeps the permission bits. 0600 lets the owner read and write and gives no
        // rights to anybody else.
        EXPECT_EQ(about.st_mode & 0777u, 0600u) << name;
    }
}

}  // namespace
