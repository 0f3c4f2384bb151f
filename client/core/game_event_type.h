#pragma once

#include <string_view>

// The named events of the event bus, with their arguments. Where a text differs from its name, other programs know it
// by the text.
struct GameEventType {
    static constexpr std::string_view EVENT_QUIT_GAME = "EVENT_QUIT_GAME";
    static constexpr std::string_view EVENT_CSV_UPDATE = "EVENT_CSV_UPDATE";
    static constexpr std::string_view EVENT_SHOWWINDOW = "EVENT_SHOWWINDOW";
    static constexpr std::string_view EVENT_STARTPVE = "EVENT_STARTPVE";
    static constexpr std::string_view EVENT_DATAINITED = "";
    static constexpr std::string_view EVENT_BATTLEEVENT = "EVENT_BATTLEEVENT";
    static constexpr std::string_view EVENT_SHOPDATA_REFRESH = "EVENT_SHOPDATA_REFRESH";
    static constexpr std::string_view EVENT_SHOWRED = "EVENT_SHOWRED";  // (MainUIType tab, bool show, int count)
    static constexpr std::string_view EVENT_MYSTERYGETREWARD = "EVENT_MYSTERYGETREWARD";
    static constexpr std::string_view EVENT_CHECKHEROLEVELUP = "EVENT_CHECKHEROLEVELUP";
    static constexpr std::string_view EVENT_CHECKTASKREDPOINT = "EVENT_CHECKTASKREDPOINT";  // (bool show)
    static constexpr std::string_view EVENT_BASEEXPCHANGE = "EVENT_BASEEXPCHANGE";
    static constexpr std::string_view EVENT_TASKSTATUSCHANGE =
        "EVENT_TASKSTATUSCHANGE";  // (int task id, int new value, int old value)
    static constexpr std::string_view EVENT_MAIL_RED_POINT = "EVENT_MAIL_RED_POINT";  // (int number of mails to mark)
    static constexpr std::string_view EVENT_MAIL_DATA = "EVENT_MAIL_DATA";
    static constexpr std::string_view EVENT_BATTLEOVER = "EVENT_BATTLEOVER";  // (bool the player won)
    static constexpr std::string_view EVENT_OPENCHESTVIEW_HIDE = "EVENT_OPENCHESTVIEW_HIDE";
    static constexpr std::string_view CHANGE_HOTUPDATE_VIEW_VALUE =
        "CHANGE_HOTUPDATE_VIEW_VALUE";  // (double progress in percent, 0 to 100)
    static constexpr std::string_view CHANGE_HOTUPDATE_VIEW_TIPS = "CHANGE_HOTUPDATE_VIEW_TIPS";  // (string text)
    static constexpr std::string_view m_EVENT_DOWNLOAD_SINGLE_ASSETBUNDLE_SUCCEED =
        "EVENT_DOWNLOAD_SINGLE_ASSETBUNDLE_SUCCEED";
    static constexpr std::string_view EVENT_HOTUPDATE_END = "HOTUPDATE_END";
    static constexpr std::string_view CHEST_OPEN = "CHEST_OPEN";
    static constexpr std::string_view EVENT_CLICK_ESCAPE = "EVENT_CLICK_ESCAPE";
    static constexpr std::string_view TIME_KEEPING_SECOND_EVENT = "TIME_KEEPING_SECOND_EVENT";
    static constexpr std::string_view EVENT_PLAYER_LOGIN = "EVENT_PLAYER_LOGIN";
    static constexpr std::string_view SHOW_WAITLOADING_EVENT = "SHOW_WAITLOADING_EVENT";
    static constexpr std::string_view HIDE_WAITLOADING_EVENT = "HIDE_WAITLOADING_EVENT";
    static constexpr std::string_view EVENT_EXPEDITION_UPDATE = "EVENT_EXPEDITION_UPDATE";
    static constexpr std::string_view EVENT_FRIENDLY_BATTLE_UPDATE = "EVENT_FRIENDLY_BATTLE_UPDATE";
    static constexpr std::string_view EVENT_CHALLENGE_UPDATE = "EVENT_CHALLENGE_UPDATE";
    static constexpr std::string_view EVENT_LOTTERY_FREE_UPDATE = "EVENT_LOTTERY_FREE_UPDATE";

    // Answers of the native SDK about accounts; the texts are its own vocabulary.
    struct VantrelSDKEvent {
        static constexpr std::string_view SDK_LOGIN_SUCCESS = "SDK_LOGIN_SUCCESS";  // (string data)
        static constexpr std::string_view SDK_LOGIN_ERROE = "SDK_LOGIN_ERROE";
        static constexpr std::string_view ACCOUNT_LOGIN_SUCCESS = "ACCOUNT_LOGIN_SUCCESS";  // (string data)
        static constexpr std::string_view ACCOUNT_LOGIN_ERROE = "ACCOUNT_LOGIN_ERROE";      // (string error text)
        static constexpr std::string_view GUEST_LOGIN_SUCCESS = "GUEST_LOGIN_SUCCESS";      // (string data)
        static constexpr std::string_view GUEST_LOGIN_ERROE = "GUEST_LOGIN_ERROE";          // (string error text)
        static constexpr std::string_view WECHAT_LOGIN_SUCCESS = "WECHAT_LOGIN_SUCCESS";    // (string data)
        static constexpr std::string_view WECHAT_LOGIN_ERROE = "WECHAT_LOGIN_ERROE";        // (string error text)
        static constexpr std::string_view PHONE_LONGIN_SUCCESS = "PHONE_LONGIN_SUCCESS";    // (string data)
        static constexpr std::string_view PHONE_LONGIN_ERROR = "PHONE_LONGIN_ERROR";        // (string error text)
        static constexpr std::string_view TOKEN_LOGIN_SUCCESS = "TOKEN_LOGIN_SUCCESS";      // (string data)
        static constexpr std::string_view TOKEN_LOGIN_ERROR = "TOKEN_LOGIN_ERROR";          // (string data)
        static constexpr std::string_view BIND_PHONE_SUCCESS = "BIND_PHONE_SUCCESS";        // (string data)
        static constexpr std::string_view BIND_PHONE_FAILED = "BIND_PHONE_FAILED";          // (string error text)
        static constexpr std::string_view WECHAT_BIND_SUCCESS = "WECHAT_BIND_SUCCESS";      // (string data)
        static constexpr std::string_view WECHAT_BIND_ERROE = "WECHAT_LOGIN_ERROE";         // (string error text)
        static constexpr std::string_view SDK_LOGOUT_SUCCESS = "SDK_LOGOUT_SUCCESS";        // (string content)
        static constexpr std::string_view SDK_LOGOUT_ERROR = "SDK_LOGOUT_ERROR";            // (string error text)
        static constexpr std::string_view PHONE_VERIFICATION_CODE_REQUEST_SUCCESS =
            "PHONE_VERIFICATION_CODE_REQUEST_SUCCESS";
        static constexpr std::string_view PHONE_VERIFICATION_CODE_REQUEST_ERROR =
            "PHONE_VERIFICATION_CODE_REQUEST_ERROR";                                              // (string error text)
        static constexpr std::string_view ACCOUNT_REGISTER_SUCCESS = "ACCOUNT_REGISTER_SUCCESS";  // (string data)
        static constexpr std::string_view ACCOUNT_REGISTER_ERROR = "ACCOUNT_REGISTER_ERROR";      // (string error text)
        static constexpr std::string_view SDK_VERIFY_STATUS_RSPD = "SDK_VERIFY_STATUS_RSPD";      // (string status)
        static constexpr std::string_view AddictedPrevention = "AddictedPrevention";
        static constexpr std::string_view AddictedPrevention_Ban_Time = "AddictedPrevention_Ban_Time";
    };

    // Answers of the native SDK about store, adverts and invitations, and the names of analytics events.
    struct SDKEvent {
        static constexpr std::string_view GUIDE_STEP = "GUIDE_STEP";  // analytics: the tutorial step number as text
        static constexpr std::string_view AD_CLICK = "AD_CLICK";
        static constexpr std::string_view START_FIGHT = "FIGHT";  // analytics: "win" or "lose"
        static constexpr std::string_view PURCHASE = "PURCHASE";
        static constexpr std::string_view START_COMMON_CHALLENGE_FIGHT = "START_COMMON_CHALLENGE_FIGHT";
        static constexpr std::string_view START_FINAL_CHALLENGE_FIGHT = "START_FINAL_CHALLENGE_FIGHT";
        static constexpr std::string_view RewardAdReady = "RewardAdReady";
        static constexpr std::string_view RewardAdPlayStart = "RewardAdPlayStart";
        static constexpr std::string_view RewardAdPlayEnd = "RewardAdPlayEnd";
        static constexpr std::string_view RewardAdPlayFailed = "RewardAdPlayFailed";  // (string error)
        static constexpr std::string_view RewardAdClosed = "RewardAdClosed";
        static constexpr std::string_view Reward = "Reward";
        static constexpr std::string_view PlayAd = "PlayAd";
        static constexpr std::string_view ShowLoadTips = "ShowLoadTips";
        static constexpr std::string_view GoogleLogin = "GoogleLogin";                  // (string)
        static constexpr std::string_view GooglePlayGameLogin = "GooglePlayGameLogin";  // (string uid, string token)
        static constexpr std::string_view GoogleLoginError = "GoogleLoginError";        // (string)
        static constexpr std::string_view PayFinish = "PayFinish";                      // (string data)
        static constexpr std::string_view AllProductPrice = "AllProductPrice";          // (string data)
        static constexpr std::string_view LoaclNotifier = "LoaclNotifier";
        static constexpr std::string_view FriendInvite = "FriendInvite";        // (string invite code)
        static constexpr std::string_view af_win_tutorial = "af_win_tutorial";  // analytics
        static constexpr std::string_view af_input_name = "af_input_name";      // analytics
        static constexpr std::string_view af_pass_task = "af_pass_task";        // analytics
        static constexpr std::string_view af_pass = "af_fight_pass";      // analytics: the number of fights as text
        static constexpr std::string_view af_join_club = "af_join_club";  // analytics
    };
};
