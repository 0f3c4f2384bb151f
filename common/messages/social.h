#pragma once

#include "common/enums.h"
#include "common/messages/rewards.h"
#include "common/wire/message.h"

struct FriendInfo {
    std::string userId;
    std::string nickName;
    int head = 0;  // avatar icon id
    int headFrame = 0;
    int rank = 0;  // rank; not used
    int cup = 0;
    std::string guildId;     // guild id as decimal text; empty = none
    std::string guildName;   // name of that guild
    std::string guildBadge;  // badge id of that guild
    int activePassport = 0;  // 1 = season pass active
    int onlineTime = 0;      // 0 = online, any other value = offline
    FIELDS(FriendInfo, userId, nickName, head, headFrame, rank, cup, guildId, guildName, guildBadge, activePassport,
           onlineTime)
};

struct CG_Invite_Rqst : Request<10096> {
    std::string inviteCode;   // invite code reported by the native SDK
    std::string deviceBuild;  // operating-system release
    std::string deviceModel;
    FIELDS(CG_Invite_Rqst, inviteCode, deviceBuild, deviceModel)
};

struct GC_Invite_Rspd : Reply<10097> {
    FIELDS(GC_Invite_Rspd)
};

struct CG_Friend_Data_Rqst : Request<12100> {
    int none = 0;
    FIELDS(CG_Friend_Data_Rqst, none)
};

struct GC_Friend_Data_Rspd : Reply<12101> {
    std::vector<FriendInfo> friendList;
    FIELDS(GC_Friend_Data_Rspd, friendList)
};

enum class EFriendError { Busy = 103 };

struct CG_Friend_FightRequest_Rqst : Request<12102> {
    std::string userId;                        // friend invited
    EMatchType matchType = EMatchType::Fight;  // Fight, Mirror, MysteryHero or ChooseHero
    FIELDS(CG_Friend_FightRequest_Rqst, userId, matchType)
};

struct GC_Friend_FightRequest_Rspd : Reply<12103> {
    FIELDS(GC_Friend_FightRequest_Rspd)
};

struct CG_Friend_FightAccept_Rqst : Request<12104> {
    std::string userId;                        // inviting friend
    EMatchType matchType = EMatchType::Fight;  // never set
    FIELDS(CG_Friend_FightAccept_Rqst, userId, matchType)
};

struct GC_Friend_FightAccept_Rspd : Reply<12105> {
    std::string matchKey;
    FIELDS(GC_Friend_FightAccept_Rspd, matchKey)
};

struct CG_Friend_FightReject_Rqst : Request<12106> {
    std::string userId;                        // inviting friend
    EMatchType matchType = EMatchType::Fight;  // never set
    FIELDS(CG_Friend_FightReject_Rqst, userId, matchType)
};

struct GC_Friend_FightReject_Rspd : Reply<12107> {
    FIELDS(GC_Friend_FightReject_Rspd)
};

struct CG_Friend_FightCancel_Rqst : Request<12108> {
    std::string userId;                        // invited friend
    EMatchType matchType = EMatchType::Fight;  // never set
    FIELDS(CG_Friend_FightCancel_Rqst, userId, matchType)
};

struct GC_Friend_FightCancel_Rspd : Reply<12109> {
    FIELDS(GC_Friend_FightCancel_Rspd)
};

struct CG_Friend_FightEvent_Rqst : Request<12110> {
    int eventTime = 0;  // time mark of the latest event received; 0 = none
    FIELDS(CG_Friend_FightEvent_Rqst, eventTime)
};

enum class EFriendEvent { None, FightInvite, FightBeInvite, FightAccept, FightReject };

struct GC_Friend_FightEvent_Rspd : Reply<12111> {
    EFriendEvent eventType = EFriendEvent::None;
    int eventTime = 0;                         // new time mark
    EMatchType matchType = EMatchType::Fight;  // of the invitation
    std::string matchKey;                      // match key of the friendly battle
    FriendInfo inviteFriend;
    FIELDS(GC_Friend_FightEvent_Rspd, eventType, eventTime, matchType, matchKey, inviteFriend)
};

struct CG_Friend_Invite_Rqst : Request<12112> {
    std::string inviteCode;   // invite code reported by the native SDK
    std::string deviceBuild;  // operating-system release
    std::string deviceModel;
    FIELDS(CG_Friend_Invite_Rqst, inviteCode, deviceBuild, deviceModel)
};

struct GC_Friend_Invite_Rspd : Reply<12113> {
    FIELDS(GC_Friend_Invite_Rspd)
};

struct CG_User_Feedback_Rqst : Request<10119> {
    EOsType osType = EOsType::None;
    std::string ver;       // app's version name
    std::string feedback;  // text as typed
    FIELDS(CG_User_Feedback_Rqst, osType, ver, feedback)
};

struct GC_User_Feedback_Rspd : Reply<10120> {
    FIELDS(GC_User_Feedback_Rspd)
};

struct OneMailDetail {
    int lang = 0;            // language id of this version
    std::string mailSender;  // sender name as shown to the player
    std::string mailTitle;
    std::string mailContent;  // body, rich text
    FIELDS(OneMailDetail, lang, mailSender, mailTitle, mailContent)
};

// Unclaimed ones have something in them; deleted ones leave the client's store.
enum class EMailStatus { Unread, Read, Unclaimed, Claimed, Deleted = 99 };

struct OneMail {
    int mailId = 0;
    int createTime = 0;  // Unix time, seconds
    int expireTime = 0;  // Unix time, seconds
    EMailStatus mailStatus = EMailStatus::Unread;
    std::vector<OneItem> itemList;
    std::vector<OneMailDetail> detailList;  // texts, one element per language
    FIELDS(OneMail, mailId, createTime, expireTime, mailStatus, itemList, detailList)
};

struct CG_Mail_List_Rqst : Request<11900> {
    int mailId = 0;  // highest mail id in the store; 0 = empty
    FIELDS(CG_Mail_List_Rqst, mailId)
};

struct GC_Mail_List_Rspd : Reply<11901> {
    std::vector<OneMail> mailList;  // mails to merge into the store
    FIELDS(GC_Mail_List_Rspd, mailList)
};

struct CG_Mail_Read_Rqst : Request<11902> {
    int mailId = 0;  // mail the player opened
    FIELDS(CG_Mail_Read_Rqst, mailId)
};

struct GC_Mail_Read_Rspd : Reply<11903> {
    int mailId = 0;  // mail now read
    FIELDS(GC_Mail_Read_Rspd, mailId)
};

struct CG_Mail_Claimed_Rqst : Request<11904> {
    int mailId = 0;  // mail to claim; 0 = all mails
    FIELDS(CG_Mail_Claimed_Rqst, mailId)
};

struct GC_Mail_Claimed_Rspd : Reply<11905> {
    std::vector<OneMail> mailList;  // mails to merge into the store
    std::vector<OneItem> itemList;  // what the claim granted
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
