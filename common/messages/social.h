#pragma once

#include "common/enums.h"
#include "common/messages/rewards.h"
#include "common/wire/message.h"

struct FriendInfo {
    std::string userId;
    std::string nickName;
    int head = 0;
    int headFrame = 0;
    int rank = 0;
    int cup = 0;
    std::string guildId;  // empty: none
    std::string guildName;
    std::string guildBadge;
    int activePassport = 0;  // 1: this player has the season pass
    int onlineTime = 0;      // 0: online now
    FIELDS(FriendInfo, userId, nickName, head, headFrame, rank, cup, guildId, guildName, guildBadge, activePassport,
           onlineTime)
};

// An older form of CG_Friend_Invite_Rqst.
struct CG_Invite_Rqst : Request<10096> {
    std::string inviteCode;
    std::string deviceBuild;
    std::string deviceModel;
    FIELDS(CG_Invite_Rqst, inviteCode, deviceBuild, deviceModel)
};

struct GC_Invite_Rspd : Reply<10097> {
    FIELDS(GC_Invite_Rspd)
};

struct CG_Friend_Data_Rqst : Request<12100, Repeated::Ignored> {
    int none = 0;
    FIELDS(CG_Friend_Data_Rqst, none)
};

struct GC_Friend_Data_Rspd : Reply<12101> {
    std::vector<FriendInfo> friendList;
    FIELDS(GC_Friend_Data_Rspd, friendList)
};

// Busy: the friend is in a fight, or has another invitation.
enum class EFriendError { Busy = 103 };

struct CG_Friend_FightRequest_Rqst : Request<12102> {
    std::string userId;
    EMatchType matchType = EMatchType::Fight;  // Fight, or a timed mode that is open
    FIELDS(CG_Friend_FightRequest_Rqst, userId, matchType)
};

struct GC_Friend_FightRequest_Rspd : Reply<12103> {
    FIELDS(GC_Friend_FightRequest_Rspd)
};

struct CG_Friend_FightAccept_Rqst : Request<12104> {
    std::string userId;                        // the friend who has invited the player
    EMatchType matchType = EMatchType::Fight;  // unused
    FIELDS(CG_Friend_FightAccept_Rqst, userId, matchType)
};

struct GC_Friend_FightAccept_Rspd : Reply<12105> {
    std::string matchKey;  // as in GC_Friend_FightEvent_Rspd
    FIELDS(GC_Friend_FightAccept_Rspd, matchKey)
};

struct CG_Friend_FightReject_Rqst : Request<12106> {
    std::string userId;                        // the friend who has invited the player
    EMatchType matchType = EMatchType::Fight;  // unused
    FIELDS(CG_Friend_FightReject_Rqst, userId, matchType)
};

struct GC_Friend_FightReject_Rspd : Reply<12107> {
    FIELDS(GC_Friend_FightReject_Rspd)
};

struct CG_Friend_FightCancel_Rqst : Request<12108> {
    std::string userId;
    EMatchType matchType = EMatchType::Fight;  // unused
    FIELDS(CG_Friend_FightCancel_Rqst, userId, matchType)
};

struct GC_Friend_FightCancel_Rspd : Reply<12109> {
    FIELDS(GC_Friend_FightCancel_Rspd)
};

// Requests the next event of an invitation.
struct CG_Friend_FightEvent_Rqst : Request<12110, Repeated::Ignored> {
    int eventTime = 0;  // eventTime of the last event that the client has; 0: none
    FIELDS(CG_Friend_FightEvent_Rqst, eventTime)
};

// None: the invitation is over. FightInvite: the player has invited a friend. FightBeInvite: a friend has invited the
// player. FightAccept and FightReject: the answer to an invitation.
enum class EFriendEvent { None, FightInvite, FightBeInvite, FightAccept, FightReject };

struct GC_Friend_FightEvent_Rspd : Reply<12111> {
    EFriendEvent eventType = EFriendEvent::None;
    int eventTime = 0;  // grows with each event
    EMatchType matchType = EMatchType::Fight;
    std::string matchKey;     // FightAccept: the key for CG_Match_Result_Rqst, with which the client enters the fight
    FriendInfo inviteFriend;  // the other player
    FIELDS(GC_Friend_FightEvent_Rspd, eventType, eventTime, matchType, matchKey, inviteFriend)
};

// Accepts another player's invitation code. The two players become friends.
struct CG_Friend_Invite_Rqst : Request<12112, Repeated::Ignored> {
    std::string inviteCode;
    std::string deviceBuild;  // version of the operating system
    std::string deviceModel;
    FIELDS(CG_Friend_Invite_Rqst, inviteCode, deviceBuild, deviceModel)
};

struct GC_Friend_Invite_Rspd : Reply<12113> {
    FIELDS(GC_Friend_Invite_Rspd)
};

struct CG_User_Feedback_Rqst : Request<10119> {
    EOsType osType = EOsType::None;
    std::string ver;  // version of the app
    std::string feedback;
    FIELDS(CG_User_Feedback_Rqst, osType, ver, feedback)
};

struct GC_User_Feedback_Rspd : Reply<10120> {
    FIELDS(GC_User_Feedback_Rspd)
};

// The text of a mail in one language.
struct OneMailDetail {
    int lang = 0;  // id of the language
    std::string mailSender;
    std::string mailTitle;
    std::string mailContent;  // rich text
    FIELDS(OneMailDetail, lang, mailSender, mailTitle, mailContent)
};

// Unclaimed: the mail has items that the player hasn't taken. Deleted: the client removes the mail.
enum class EMailStatus { Unread, Read, Unclaimed, Claimed, Deleted = 99 };

struct OneMail {
    int mailId = 0;
    int createTime = 0;  // Unix seconds
    int expireTime = 0;  // Unix seconds
    EMailStatus mailStatus = EMailStatus::Unread;
    std::vector<OneItem> itemList;
    std::vector<OneMailDetail> detailList;  // one entry for each language
    FIELDS(OneMail, mailId, createTime, expireTime, mailStatus, itemList, detailList)
};

struct CG_Mail_List_Rqst : Request<11900, Repeated::Ignored> {
    int mailId = 0;  // highest mail id that the client has; 0: it has no mail
    FIELDS(CG_Mail_List_Rqst, mailId)
};

struct GC_Mail_List_Rspd : Reply<11901> {
    std::vector<OneMail> mailList;  // all mails, and those that the client must delete
    FIELDS(GC_Mail_List_Rspd, mailList)
};

struct CG_Mail_Read_Rqst : Request<11902, Repeated::Ignored> {
    int mailId = 0;
    FIELDS(CG_Mail_Read_Rqst, mailId)
};

struct GC_Mail_Read_Rspd : Reply<11903> {
    int mailId = 0;
    FIELDS(GC_Mail_Read_Rspd, mailId)
};

struct CG_Mail_Claimed_Rqst : Request<11904> {
    int mailId = 0;  // 0: all mails
    FIELDS(CG_Mail_Claimed_Rqst, mailId)
};

struct GC_Mail_Claimed_Rspd : Reply<11905> {
    std::vector<OneMail> mailList;  // these mails with their new status
    std::vector<OneItem> itemList;  // what the player got
    FIELDS(GC_Mail_Claimed_Rspd, mailList, itemList)
};

struct CG_Mail_Delete_Rqst : Request<11906> {
    int mailId = 0;
    FIELDS(CG_Mail_Delete_Rqst, mailId)
};

struct GC_Mail_Delete_Rspd : Reply<11907> {
    int mailId = 0;
    FIELDS(GC_Mail_Delete_Rspd, mailId)
};
