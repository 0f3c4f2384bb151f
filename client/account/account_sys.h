#pragma once

#include <string>

#include "client/core/system_registry.h"
#include "common/messages/account.h"

struct GC_Server_Error_Rspd;
struct GC_User_Data_Rspd;
class HttpMsgRspdBase;

// Leads the player through the login: table update, native login, server login, consent. Also reacts to what concerns
// the whole run: network trouble, log-out and restart, switching accounts, limits of play time for minors.
class AccountSys : public TSingletonHotfix<AccountSys>, public IGameSystem {
  public:
    // Nothing of the player is left: the way from the loading screen into the lobby begins anew.
    static constexpr GameEvent<> LoggedOut{"EVENT_PLAYER_LOGOUT"};

    // The tables are up to date and nobody is logged in yet: a tap on the loading picture tries the native login again.
    bool canLogin = false;
    bool isShowShowRightAgeView = false;  // the age notice has been seen

    void OnEnter() override;

    void startLogin();
    // As startLogin, but asks for consent first where it hasn't been given on this device.
    void ShowAgreePrivacyPolicy();
    // Ends the login, clears the client's state and goes through the loading screen again.
    void LogOut();
    // Out again, to the ways to log in.
    void ChooseAgain();
    // Goes on as the other account that a binding has found.
    void CoverAccount();
    int SecondsOnline() const;
    // Nothing is on its way that would log the player in.
    bool MustChoose() const;

    void ShowRegisterView();
    void ShowRightAgeView();
    void ShowBindView();
    void ShowProtocolView(int type);
    void HideLoginView();
    void HideRegisterView();
    void HideBindView();
    void AgreeProtocol();
    void ShowWaitView();

  protected:
    void init() override;

  private:
    void loginRspd(const GC_User_Login_Rspd& reply);
    void ServerError(const GC_Server_Error_Rspd& reply);
    void UserLogoutRspd(const GC_User_Logout_Rspd& reply);
    void UserDataRspd(const GC_User_Data_Rspd& reply);
    void CsvUpdate();
    void LanguageChanged();
    void LoadingPictureClick();
    void SDKRegisterSuccess(const std::string& data);
    void SDKVerifyStatusRspd(const std::string& status);
    void SDKBindSuccess(const std::string& data);
    void SDKLogOut(const std::string& content);
    void SDKShowFloatError(const std::string& errorMsg);
    void AddictedPrevention();
    void AddictedPreventionBanTime();
    void NetworkErrorTips();
    void CheckErrorTips(const HttpMsgRspdBase& reply);
    void FinishLogOut();
    void LogInSilently();
    void CheckLogin(const HttpMsgRspdBase& reply);

    std::string m_userID;
    int onlineTime = 0;      // seconds since the start when the last log-out happened
    bool autoSDKLog = true;  // the next table update starts the native login by itself
    double m_askedAt = 0;    // when the native side was asked for a silent login
    engine::RoutineHandle m_logOut;
};
