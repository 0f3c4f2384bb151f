#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "common/messages/heroes.h"
#include "engine/base/fields.h"

struct sqlite3;

namespace server {

// What every part of the server knows of a player. What one feature alone needs stands in a record of its own, beside
// its handlers: see Visit::book. Stored by the places of the fields: new ones go to the end, and none is taken out.
struct Player {
    std::string id;
    std::string nickName;
    int head = 0, headFrame = 0;
    int lang = 0;
    int coin = 0, gem = 0, cup = 0, exp = 0, level = 1, rank = 1, rankMax = 1;
    RuneData runes;  // the limits follow from the level
    int chestKeys = 0, guildCoin = 0;
    FIELDS(Player, id, nickName, head, headFrame, lang, coin, gem, cup, exp, level, rank, rankMax, runes, chestKeys,
           guildCoin)
};

// All players in one file: who may enter as whom, and their records. Login data and tokens are kept as hashes only, so
// that the file lets nobody in. A player is an id, or an empty text for nobody.
class Players {
  public:
    ~Players();
    bool open(const std::string& file);

    std::string byLogin(std::string_view loginData);
    std::string byToken(std::string_view token);
    std::string byBinding(const std::string& account);
    // Makes the id. `loginData` empty: nobody but a test logs in to it.
    std::string create(std::string_view loginData);
    // From now on this login data lets its owner in as that player.
    void moveLogin(std::string_view loginData, const std::string& id);
    // The player's bound account takes the place of an earlier one; its proof is a login from now on.
    void bind(const std::string& account, std::string_view proof, const std::string& id);
    // A new token; the old one ends.
    std::string newToken(const std::string& id);
    void endToken(const std::string& id);

    std::optional<std::string> read(const std::string& owner, const std::string& book);
    void write(const std::string& owner, const std::string& book, const std::string& record);
    // What is written between them is kept as a whole or not at all.
    void begin();
    void commit();
    void rollBack();

  private:
    std::string find(const char* select, std::string_view value);
    void run(const char* statement, std::initializer_list<std::string_view> values = {});
    sqlite3* m_database = nullptr;
};

}  // namespace server
