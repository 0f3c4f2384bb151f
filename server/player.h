#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "common/messages/guide.h"
#include "common/messages/heroes.h"
#include "engine/base/fields.h"

struct sqlite3;

namespace server {

// What the server keeps of a player. Stored by the places of the fields: new ones go to the end, and none is taken out.
struct Player {
    std::string id;
    std::string nickName;
    int head = 0, headFrame = 0;
    int coin = 0, gem = 0, cup = 0, exp = 0, level = 1, rank = 1, rankMax = 1;
    int guideId = 0;
    int freeNameUsed = 0;
    int registered = 0;  // Unix seconds
    int lang = 0;
    std::vector<int> heads;  // avatars and frames that were unlocked
    std::vector<GuideData> guides;
    RuneData runes;
    std::vector<int> adViews;  // views of the running day, by EAdType
    int adDay = 0;             // the day they count for
    std::vector<int> usedCodes;
    int bindingType = 0;
    std::string bindingId;
    int lastAdvert = 0, openAdvert = 0, openAdvertType = 0;
    std::string provenOther;  // a player whose bound account this one's owner has proven to have
    FIELDS(Player, id, nickName, head, headFrame, coin, gem, cup, exp, level, rank, rankMax, guideId, freeNameUsed,
           registered, lang, heads, guides, runes, adViews, adDay, usedCodes, bindingType, bindingId, lastAdvert, openAdvert,
           openAdvertType, provenOther)
};

// All players, in one file. Login data and tokens are kept as hashes only, so that the file lets nobody in.
class Players {
  public:
    ~Players();
    bool open(const std::string& file);

    std::optional<Player> byId(const std::string& id);
    std::optional<Player> byLogin(std::string_view loginData);
    std::optional<Player> byToken(std::string_view token);
    std::optional<Player> byBinding(int type, const std::string& bindingId);
    // Makes the id. `loginData` empty: nobody but a test logs in to it.
    Player create(std::string_view loginData);
    void save(const Player& player);
    // From now on this login data lets its owner in as another player.
    void moveLogin(std::string_view loginData, const std::string& id);
    // A new token; the old one ends.
    std::string newToken(const std::string& id);
    void endToken(const std::string& id);

  private:
    std::optional<Player> find(const char* condition, std::string_view value);
    void run(const char* statement, std::initializer_list<std::string_view> values);
    sqlite3* m_database = nullptr;
};

}  // namespace server
