#pragma once

#include <string>

#include "client/core/system_registry.h"
#include "common/messages/account.h"

struct GC_Server_Error_Rspd;
struct GC_User_Data_Rspd;
class HttpMsgRspdBase;

// Leads the player through the login: new tables, native login, server login, consent. Also handles network errors,
// log-outs, switching to another account, and the limited play time of minors.
class AccountSys : public TSingletonHotfix<AccountSys>, public IGameSystem {
  public:
    // Raised after a log-out, when all data of the player is cleared. The game then starts again at the loading screen.
    static constexpr GameEvent<> LoggedOut{"EVENT_PLAYER_LOGOUT"};

    // True if the tables are up to date and nobody is logged in. A tap on the loading picture then tries the native
    // login.
    bool canLogin = false;
    bool isShowShowRightAgeView = false;  // the player has seen the age notice

    void OnEnter() override;

    void startLogin();
    // Like startLogin(), but first asks for consent if it hasn't been given on this device.
    void ShowAgreePrivacyPolicy();
    // Clears all data of the player and returns to the loading screen.
    void LogOut();
    // Logs out, and lets the player choose another login.
    void ChooseAgain();
    // Logs out, and logs in as the player to whom the chosen platform account is already bound.
    void CoverAccount();
    int SecondsOnline() const;
    // Returns whether the player has to choose a login, because no automatic login is in progress.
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
    void AskToWait();
    void CheckErrorTips(const HttpMsgRspdBase& reply);
    void FinishLogOut();
    void LogInSilently();
    void CheckLogin(const HttpMsgRspdBase& reply);

    std::string m_userID;
    int onlineTime = 0;      // time of the last log-out, in seconds since the start
    bool autoSDKLog = true;  // log in automatically after the next table update
    double m_askedAt = 0;    // time of the last automatic login
    engine::RoutineHandle m_logOut;
};
