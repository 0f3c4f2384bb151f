#pragma once

#include <optional>
#include <string>
#include <vector>

#include "client/core/system_registry.h"
#include "common/messages/social.h"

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
    std::optional<FriendData> friendData;
};
struct FriendModels {
    std::vector<FriendData> friendsList;
    FriendlyBattleData friendlyBattleData;
    std::string friendInviteUrl, urlTitle, urlDesc, urlIcon;
    bool wxInviteOpening = false;
};

// Holds friends, and the one invitation between two of them.
class FriendProxy : public Singleton<FriendProxy>, public IModleProx {
  public:
    FriendModels data;

    void OnEnter() override {}
    void Forget() override { data = {}; }
    // A friendly battle waits for its answer, whoever has invited.
    bool isBattleOpening() const { return data.friendlyBattleData.opening; }
    void FriendDataRqst() {}
    // Tells whose invitation brought the player into the game.
    void FriendInviteRqst() {}
};
