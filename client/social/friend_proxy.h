#pragma once

#include <optional>
#include <string>
#include <vector>

#include "client/core/system_registry.h"
#include "common/messages/social.h"

struct GC_User_Login_Rspd;

struct FriendData {
    std::string uid, name, guildId, guildIcon, guildName, platfromAvatarUri;
    int avatarIconId = 0, avatarFrameId = 0, cup = 0;
    bool self = false, activeVip = false, online = false, platfromFriend = false;
};

// An invitation to a friendly battle, sent or received by the player.
struct FriendlyBattleData {
    bool opening = false;     // the invitation waits for an answer
    bool owner = false;       // the player has sent it
    bool popInvitee = false;  // the notice about it has to be shown
    int eventTime = 0;        // of the last event; see GC_Friend_FightEvent_Rspd
    EMatchType matchType = EMatchType::Fight;
    std::optional<FriendData> friendData;  // the other player
};
struct FriendModels {
    std::vector<FriendData> friendsList;  // including the player
    FriendlyBattleData friendlyBattleData;
    std::string friendInviteUrl, urlTitle, urlDesc, urlIcon;
    bool wxInviteOpening = false;
};

// Holds the player's friends and the open invitation to a battle. There is at most one invitation.
class FriendProxy : public Singleton<FriendProxy>, public IModleProx {
  public:
    FriendModels data;

    void OnEnter() override;
    void Forget() override { *this = FriendProxy(); }

    // Returns whether an invitation waits for an answer, whoever has sent it.
    bool isBattleOpening() const { return data.friendlyBattleData.opening; }
    // Both return the friends with the most cups first. GetSortFriends() also sorts data.friendsList.
    std::vector<FriendData>& GetSortFriends();
    std::vector<FriendData> GetOnlineFriends() const;

    void FriendDataRqst();
    // Sends the code of the link that brought the player into the game, if there is one.
    void FriendInviteRqst();
    void FriendFightRequestRqst(const std::string& friendUid, EMatchType type);
    void FriendFightAcceptRqst(const std::string& uid);
    void FriendFightRejectRqst(const std::string& uid);
    void FriendFightCancelRqst(const std::string& uid);

  private:
    FriendData GetSelfData() const;
    void ClearFriendlyBattleData();
    void EnterFriendlyBattle(const std::string& matchKey);
    void FriendInvitee(const std::string& inviteCode);
    void FriendEventL();
    void UserLoginRspd(const GC_User_Login_Rspd& reply);
    void FriendDataRspd(const GC_Friend_Data_Rspd& reply);
    void FriendFightRequestRspd(const GC_Friend_FightRequest_Rspd& reply);
    void FriendFightAcceptRspd(const GC_Friend_FightAccept_Rspd& reply);
    void FriendFightRejectRspd(const GC_Friend_FightReject_Rspd& reply);
    void FriendFightCancelRspd(const GC_Friend_FightCancel_Rspd& reply);
    void FriendFightEventRspd(const GC_Friend_FightEvent_Rspd& reply);
    void FriendInviteRspd(const GC_Friend_Invite_Rspd& reply);
};
