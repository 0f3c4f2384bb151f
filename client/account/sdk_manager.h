#pragma once

#include <string>
#include <vector>

#include "client/core/platform.h"
#include "client/core/singleton.h"

enum class ELoginType;
enum class EPhone_Verification_Code_Type { login = 0, bindPhone = 1, withdraw = 2, resetPwd = 3 };
enum class E_QuellEventType { CREAT_ROLE = 1, LOGIN = 2, LEVEL_UP = 3, GEMS_CHANGE = 4, LOG_OUT = 5 };
enum class EPush_Type { UNLOCK_CHETS = 0, GUILD_GOLD = 1, PURCHASE = 2 };
enum class EAdType;

// The client's only access to the native SDK of the platform: login, payment, adverts, analytics, exit. Calls return
// nothing. Replies arrive as messages to this object, which raises them as events of the same name. Only the names of
// calls are logged, because the arguments contain passwords and tokens.
class SDKManager : public SingletonMono<SDKManager> {
  public:
    bool isInit = false;  // the native SDK has reported that it is ready
    std::string channelCode = "vorn";
    std::string upload_device_id;
    std::string systemVersion;
    std::string deviceModel;
    std::string inviteCode;
    bool iosVersionLess13 = false;
    bool hasWeChat = true;

    // `account` and `password` are a name with its password, or a phone number with the code that was sent to it. They
    // are ignored for all other logins, which the native SDK handles alone.
    void Login(ELoginType type, const std::string& account, const std::string& password, bool isBind);
    void SDKRegister(const std::string& account, const std::string& password);
    void PhoneVerificationCodeRequst(const std::string& phone, EPhone_Verification_Code_Type type);
    void Verification();
    void AgreePrivacyPolicy();
    void SDKLogOut();
    // Makes this login the one that the device uses from now on.
    void SwitchAccount(const std::string& login);
    void LoginSucceed(const std::string& gameUid, const std::string& gameNickName, int level,
                      const std::string& gameServerId, const std::string& gameServerName, int vipLevel, int gemsNum,
                      const std::string& regTime);
    void QuellEventAchievement(E_QuellEventType type, int oldValue, int newValue, const std::string& extraParam);
    void AppsFlyerEvent(std::string_view name, const std::string& value);
    // Schedules a notification in `delayed` seconds, which replaces the last one of this type. If `delayed` is 0, the
    // last one is postponed by a year, because it can't be cancelled.
    void LoacalNotifier(EPush_Type type, int delayed);
    void InviteFriends(const std::string& url, const std::string& subject, const std::string& title);
    void WeChatInvite(const std::string& url, const std::string& title, const std::string& desc,
                      const std::string& iconUrl);
    void PlayAds(EAdType type);
    void CheckAdLoad();
    void TryUserReviewLoad();
    void TryUserReview();
    void FindAllProductPrice(const std::vector<std::string>& products);
    void Recharge(const std::string& userId, const std::string& gameOrderId, const std::string& productId, int type,
                  int price, const std::string& subject, const std::string& payType);
    void SDKExitGame();

  protected:
    void onMessage(std::string_view method, std::string_view text) override;

  private:
    void SdkInit(std::string_view text);
    void QuitGame(std::string_view text);
    void CloseHighPower();
    void CallVexor(std::string_view text);
    void quitNow();
};
