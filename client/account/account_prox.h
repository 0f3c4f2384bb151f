#pragma once

#include <optional>
#include <string>

#include "client/account/sdk_manager.h"
#include "client/core/system_registry.h"
#include "common/messages/account.h"
#include "engine/files/preference.h"

// What the device stores about the account, and about the terms that the player has accepted.
namespace StoredAccount {
constexpr engine::Preference<std::string> userId{"userID"}, token{"userToken"}, bindId{"bindId"};
constexpr engine::Preference<bool> isGuest{"isGuest", true};
constexpr engine::Preference<bool> isVerifyShown{"isShowVerify"};
constexpr engine::Preference<int> verifyStatus{"vexor_verifyStatus"};
constexpr engine::Preference<bool> agreedPrivacy{"agreePrivate"}, agreedPolicy{"PolicyLogin"};
constexpr engine::Preference<bool> sawRightAge{"isShowShowRightAgeView"};
}  // namespace StoredAccount

struct AccountModel {
    std::string userID;
    std::string token;   // from the game server; sent with every request
    std::string bindId;  // the platform login to which the account is bound
    bool isBind = false;
    ELoginType bindType = ELoginType::None;
    bool isLogin = false;
    bool addicted = false;  // a minor, whose play time is limited
    int loginTime = 0;
    int regTime = 0;
    bool isShowVerify = false;
    int verifyStatus = 0;  // age check: 0 not done, 2 an adult, others a minor
    bool isGuest = true;   // has neither an account name nor a phone number nor a chat account
    bool bindPhone = false;
    bool bindWeChat = false;
    bool agreePrivate = false;
};

// Another account of the game, to which the chosen platform login is already bound.
struct CloudAccountInfo {
    std::string userID, userToken, nickName;
    int coinNum = 0, gemNum = 0, level = 0, rnak = 0, cup = 0;
    int alreadyBindUserHead = 0, alreadyBindUserAvatarFrame = 0, alreadyBindUserExp = 0;
    std::string alreadyBindUserGuildName, alreadyBindUserGuildBadge;
    std::string login;  // identifies the account to the native SDK
};

// The player's account: who is logged in, to which login it is bound, and what the device stores of it. Turns the
// events of the native SDK into requests to the game server.
class AccountProx : public Singleton<AccountProx>, public IModleProx {
  public:
    static constexpr int PhoneVerificationCodeRemainTime = 60;

    AccountModel account;
    std::optional<CloudAccountInfo> CloudAccount;
    int PVCRemainTime = 0;  // seconds until another phone code can be requested

    void OnEnter() override { AddListeners(); }
    void Forget() override;

    // Returns the id of the account. Before the login, it is the one stored on the device; empty for a new player.
    const std::string& getUId() const { return account.userID; }
    bool haveplayerAccount() const { return account.isLogin; }
    bool IsAddicted() const { return account.addicted && account.verifyStatus != 2; }

    static bool IsLogin(const GC_User_Login_Rspd& reply);
    void TryGetLocalAccount();
    void loginServerRqst(const std::string& userId);
    void SDKLoginServerRqst(const std::string& userId, const std::string& sdkData);
    void SDKBindRqst(const std::string& data);
    void UserLogOut();
    // Makes the next login use this other account.
    void CoverAccount(const CloudAccountInfo& other);

  private:
    void AddListeners();
    void loginRspd(const GC_User_Login_Rspd& reply);
    void UserBindingRspd(const GC_User_Binding_Rspd& reply);
    void GoogleLogin(const std::string& data);
    void GooglePlayGameLogin(const std::string& uid, const std::string& token);
    void GoogleLoginError(const std::string& message);
    void SDKUpdate();
    void SDKLoginSuccess(const std::string& data);
    void NoteOwnAccount(const std::string&);
    void NoteGuest(const std::string&);
    void SDKVerifyStatusRspd(const std::string& status);
    void SDKBindPhoneSuccess(const std::string& data);
    void SDKBindWechatSuccess(const std::string& data);
    void SDKPVCSuccess();
    void AddictedPrevention();
    CG_User_Login_Rqst NewLogin(const std::string& userId) const;
    void Bind(const CG_User_Binding_Rqst& request, const std::string& login);
    void BindPlatform(ELoginType platform, const std::string& uid, const std::string& token);

    std::string sdkLoginData;
    std::string m_shownLogin;  // the login that the player last tried to bind
};
