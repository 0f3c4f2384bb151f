/*
 * Declares, as compile-time constants, the events that parts of the client and the native SDK send
 * to each other. The template arguments of GameEvent are the types of the values that go with an
 * event, and the string is the event's text. Constants of type std::string_view aren't events of
 * the bus but names for analytics. Nothing here runs or keeps state, so a change of a type or a
 * text matters only to the senders and listeners that use it.
 */
#pragma once

#include <string>
#include <string_view>

#include "client/core/event_ctrl.h"

// Declared without its values, which is enough to use it as a parameter type. A scoped enum
// without a stated type is based on int, so the full definition must not choose another one.
enum class MainUIType;

// The named events of the event bus. Some have a text that differs from their name, because other programs use that
// text.
struct GameEventType {
    // Empty angle brackets mean that no value goes with the event: a listener learns only that it
    // happened and must fetch any details itself.
    static constexpr GameEvent<> EVENT_QUIT_GAME{"EVENT_QUIT_GAME"};
    static constexpr GameEvent<> EVENT_CSV_UPDATE{"EVENT_CSV_UPDATE"};
    static constexpr GameEvent<> EVENT_LANGUAGE_CHANGED{"EVENT_LANGUAGE_CHANGED"};
    static constexpr GameEvent<> EVENT_SHOWWINDOW{"EVENT_SHOWWINDOW"};
    static constexpr GameEvent<> EVENT_STARTPVE{"EVENT_STARTPVE"};
    static constexpr GameEvent<> EVENT_DATAINITED{""};
    static constexpr GameEvent<> EVENT_BATTLEEVENT{"EVENT_BATTLEEVENT"};
    static constexpr GameEvent<> EVENT_SHOPDATA_REFRESH{"EVENT_SHOPDATA_REFRESH"};
    // A plain number doesn't convert to the scoped enum by itself, but a bool and an int convert
    // to each other silently, so the compiler may not notice when show and count are swapped.
    static constexpr GameEvent<MainUIType, bool, int> EVENT_SHOWRED{"EVENT_SHOWRED"};  // tab, show, count
    static constexpr GameEvent<> EVENT_MYSTERYGETREWARD{"EVENT_MYSTERYGETREWARD"};
    static constexpr GameEvent<> EVENT_CHECKHEROLEVELUP{"EVENT_CHECKHEROLEVELUP"};
    static constexpr GameEvent<bool> EVENT_CHECKTASKREDPOINT{"EVENT_CHECKTASKREDPOINT"};  // show
    static constexpr GameEvent<> EVENT_BASEEXPCHANGE{"EVENT_BASEEXPCHANGE"};
    // All three values are ints, so a wrong order compiles. If task 12 goes from 3 to 4, the
    // values are 12, 4, 3: the new one comes before the old one.
    static constexpr GameEvent<int, int, int> EVENT_TASKSTATUSCHANGE{
        "EVENT_TASKSTATUSCHANGE"};                                                 // task id, new value, old value
    static constexpr GameEvent<int> EVENT_MAIL_RED_POINT{"EVENT_MAIL_RED_POINT"};  // number of mails to mark
    static constexpr GameEvent<> EVENT_MAIL_DATA{"EVENT_MAIL_DATA"};
    static constexpr GameEvent<bool> EVENT_BATTLEOVER{"EVENT_BATTLEOVER"};  // the player won
    static constexpr GameEvent<> EVENT_OPENCHESTVIEW_HIDE{"EVENT_OPENCHESTVIEW_HIDE"};
    // Half done is 50 here, not 0.5.
    static constexpr GameEvent<double> CHANGE_HOTUPDATE_VIEW_VALUE{
        "CHANGE_HOTUPDATE_VIEW_VALUE"};  // progress in percent
    static constexpr GameEvent<std::string> CHANGE_HOTUPDATE_VIEW_TIPS{"CHANGE_HOTUPDATE_VIEW_TIPS"};
    // The text lacks the m_ of the constant's name.
    static constexpr GameEvent<> m_EVENT_DOWNLOAD_SINGLE_ASSETBUNDLE_SUCCEED{
        "EVENT_DOWNLOAD_SINGLE_ASSETBUNDLE_SUCCEED"};
    // The text lacks the name's EVENT_, so a search for the full name doesn't find places that use
    // the text.
    static constexpr GameEvent<> EVENT_HOTUPDATE_END{"HOTUPDATE_END"};
    static constexpr GameEvent<> CHEST_OPEN{"CHEST_OPEN"};
    static constexpr GameEvent<> EVENT_CLICK_ESCAPE{"EVENT_CLICK_ESCAPE"};
    static constexpr GameEvent<> TIME_KEEPING_SECOND_EVENT{"TIME_KEEPING_SECOND_EVENT"};
    static constexpr GameEvent<> EVENT_PLAYER_LOGIN{"EVENT_PLAYER_LOGIN"};
    static constexpr GameEvent<> SHOW_WAITLOADING_EVENT{"SHOW_WAITLOADING_EVENT"};
    static constexpr GameEvent<> HIDE_WAITLOADING_EVENT{"HIDE_WAITLOADING_EVENT"};
    static constexpr GameEvent<> EVENT_EXPEDITION_UPDATE{"EVENT_EXPEDITION_UPDATE"};
    static constexpr GameEvent<> EVENT_FRIENDLY_BATTLE_UPDATE{"EVENT_FRIENDLY_BATTLE_UPDATE"};
    static constexpr GameEvent<> EVENT_CHALLENGE_UPDATE{"EVENT_CHALLENGE_UPDATE"};
    static constexpr GameEvent<> EVENT_LOTTERY_FREE_UPDATE{"EVENT_LOTTERY_FREE_UPDATE"};

    // Events that the native SDK raises about accounts. The SDK defines their texts.
    struct VantrelSDKEvent {
        // The success carries a string, while SDK_LOGIN_ERROE carries nothing, so a listener for
        // that failure gets no reason from the event.
        static constexpr GameEvent<std::string> SDK_LOGIN_SUCCESS{"SDK_LOGIN_SUCCESS"};
        static constexpr GameEvent<> SDK_LOGIN_ERROE{"SDK_LOGIN_ERROE"};
        static constexpr GameEvent<std::string> ACCOUNT_LOGIN_SUCCESS{"ACCOUNT_LOGIN_SUCCESS"};
        // The spelling ERROE stands in the text as well, as does LONGIN in the phone events. The
        // SDK defines these texts, so a literal that is changed only here no longer matches what
        // the SDK raises.
        static constexpr GameEvent<std::string> ACCOUNT_LOGIN_ERROE{"ACCOUNT_LOGIN_ERROE"};
        static constexpr GameEvent<std::string> GUEST_LOGIN_SUCCESS{"GUEST_LOGIN_SUCCESS"};
        static constexpr GameEvent<std::string> GUEST_LOGIN_ERROE{"GUEST_LOGIN_ERROE"};
        static constexpr GameEvent<std::string> WECHAT_LOGIN_SUCCESS{"WECHAT_LOGIN_SUCCESS"};
        static constexpr GameEvent<std::string> WECHAT_LOGIN_ERROE{"WECHAT_LOGIN_ERROE"};
        static constexpr GameEvent<std::string> PHONE_LONGIN_SUCCESS{"PHONE_LONGIN_SUCCESS"};
        static constexpr GameEvent<std::string> PHONE_LONGIN_ERROR{"PHONE_LONGIN_ERROR"};
        static constexpr GameEvent<std::string> TOKEN_LOGIN_SUCCESS{"TOKEN_LOGIN_SUCCESS"};
        static constexpr GameEvent<std::string> TOKEN_LOGIN_ERROR{"TOKEN_LOGIN_ERROR"};
        static constexpr GameEvent<std::string> BIND_PHONE_SUCCESS{"BIND_PHONE_SUCCESS"};
        static constexpr GameEvent<std::string> BIND_PHONE_FAILED{"BIND_PHONE_FAILED"};
        static constexpr GameEvent<std::string> WECHAT_BIND_SUCCESS{"WECHAT_BIND_SUCCESS"};
        static constexpr GameEvent<std::string> WECHAT_BIND_ERROE{"WECHAT_LOGIN_ERROE"};
        static constexpr GameEvent<std::string> SDK_LOGOUT_SUCCESS{"SDK_LOGOUT_SUCCESS"};
        static constexpr GameEvent<std::string> SDK_LOGOUT_ERROR{"SDK_LOGOUT_ERROR"};
        // The success has no value to pass on; only the failure below carries a string.
        static constexpr GameEvent<> PHONE_VERIFICATION_CODE_REQUEST_SUCCESS{"PHONE_VERIFICATION_CODE_REQUEST_SUCCESS"};
        static constexpr GameEvent<std::string> PHONE_VERIFICATION_CODE_REQUEST_ERROR{
            "PHONE_VERIFICATION_CODE_REQUEST_ERROR"};
        static constexpr GameEvent<std::string> ACCOUNT_REGISTER_SUCCESS{"ACCOUNT_REGISTER_SUCCESS"};
        static constexpr GameEvent<std::string> ACCOUNT_REGISTER_ERROR{"ACCOUNT_REGISTER_ERROR"};
        static constexpr GameEvent<std::string> SDK_VERIFY_STATUS_RSPD{"SDK_VERIFY_STATUS_RSPD"};
        static constexpr GameEvent<> AddictedPrevention{"AddictedPrevention"};
        static constexpr GameEvent<> AddictedPrevention_Ban_Time{"AddictedPrevention_Ban_Time"};
    };

    // Events that the native SDK raises about the store, adverts and invitations, and names of analytics events.
    struct SDKEvent {
        // Being a plain text, this declares no value types. What goes with it is described only in
        // the comment, and the compiler can't check it.
        static constexpr std::string_view GUIDE_STEP = "GUIDE_STEP";  // analytics: the tutorial step number as text
        static constexpr GameEvent<> AD_CLICK{"AD_CLICK"};
        // Analytics gets the name "FIGHT", not START_FIGHT.
        static constexpr std::string_view START_FIGHT = "FIGHT";  // analytics: "win" or "lose"
        static constexpr GameEvent<> PURCHASE{"PURCHASE"};
        static constexpr GameEvent<> START_COMMON_CHALLENGE_FIGHT{"START_COMMON_CHALLENGE_FIGHT"};
        static constexpr GameEvent<> START_FINAL_CHALLENGE_FIGHT{"START_FINAL_CHALLENGE_FIGHT"};
        static constexpr GameEvent<> RewardAdReady{"RewardAdReady"};
        static constexpr GameEvent<> RewardAdPlayStart{"RewardAdPlayStart"};
        static constexpr GameEvent<> RewardAdPlayEnd{"RewardAdPlayEnd"};
        // The only one of the RewardAd events that carries a value.
        static constexpr GameEvent<std::string> RewardAdPlayFailed{"RewardAdPlayFailed"};
        static constexpr GameEvent<> RewardAdClosed{"RewardAdClosed"};
        static constexpr GameEvent<> Reward{"Reward"};
        static constexpr GameEvent<> PlayAd{"PlayAd"};
        static constexpr GameEvent<> ShowLoadTips{"ShowLoadTips"};
        static constexpr GameEvent<std::string> GoogleLogin{"GoogleLogin"};
        // Both values are strings, so swapping them compiles: the uid must come first.
        static constexpr GameEvent<std::string, std::string> GooglePlayGameLogin{"GooglePlayGameLogin"};  // uid, token
        static constexpr GameEvent<std::string> GoogleLoginError{"GoogleLoginError"};
        static constexpr GameEvent<std::string> PayFinish{"PayFinish"};
        static constexpr GameEvent<std::string> AllProductPrice{"AllProductPrice"};
        static constexpr GameEvent<> LoaclNotifier{"LoaclNotifier"};
        static constexpr GameEvent<std::string> FriendInvite{"FriendInvite"};   // invite code
        static constexpr std::string_view af_win_tutorial = "af_win_tutorial";  // analytics
        static constexpr std::string_view af_input_name = "af_input_name";      // analytics
        static constexpr std::string_view af_pass_task = "af_pass_task";        // analytics
        // Name and text differ: analytics knows this one as af_fight_pass. The number has to be
        // turned into text before it is sent.
        static constexpr std::string_view af_pass = "af_fight_pass";      // analytics: the number of fights as text
        static constexpr std::string_view af_join_club = "af_join_club";  // analytics
    };
};
