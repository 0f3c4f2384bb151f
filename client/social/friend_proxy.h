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

// An invitation to a friendly battle.
struct FriendlyBattleData {
    bool opening = false;     // it waits for its answer
    bool owner = false;       // it is the player's own
    bool popInvitee = false;  // he hasn't been told of it yet
    int eventTime = 0;        // of the last news
    EMatchType matchType = EMatchType::Fight;
    std::optional<FriendData> friendData;  // whom he invited, or who invited him
};
struct FriendModels {
    std::vector<FriendData> friendsList;  // with the player himself
    FriendlyBattleData friendlyBattleData;
    std::string friendInviteUrl, urlTitle, urlDesc, urlIcon;
    bool wxInviteOpening = false;
};

// Holds friends, and the one invitation between two of them. The server keeps it; news of it come with the heartbeat.
class FriendProxy : public Singleton<FriendProxy>, public IModleProx {
  public:
    FriendModels data;

    void OnEnter() override;
    void Forget() override { data = {}; }

    // A friendly battle waits for its answer, whoever has invited.
    bool isBattleOpening() const { return data.friendlyBattleData.opening; }
    // Most cups first; the first one sorts the model's own list.
    std::vector<FriendData>& GetSortFriends();
    std::vector<FriendData> GetOnlineFriends() const;

    void FriendDataRqst();
    // Tells whose invitation brought the player into the game.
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
