#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "common/messages/heroes.h"
#include "engine/base/fields.h"
#include "server/database.h"

namespace server {

// What every part of the server knows of a player. What one feature alone needs stands in a record of its own, beside
// its handlers: see Context::book. Stored by the places of the fields: new ones go to the end, and none is taken out.
struct Player {
    std::string id;
    std::string nickName;
    int head = 0, headFrame = 0;
    int lang = 0;
    int coin = 0, gem = 0, cup = 0, exp = 0, level = 1, rank = 1, rankMax = 1;
    RuneData runes;  // the limits follow from the level
    int chestKeys = 0, guildCoin = 0;
    int seenAt = 0;  // Unix second of his last request, to the minute
    FIELDS(Player, id, nickName, head, headFrame, lang, coin, gem, cup, exp, level, rank, rankMax, runes, chestKeys,
           guildCoin, seenAt)
};

// Who may enter as whom, and the records of all. Login data and tokens are kept as hashes only, so that the file lets
// nobody in. A player is an id, or an empty text for nobody.
class Players {
  public:
    explicit Players(Database& database) : m_database(database) {}
    void open();

    std::string byLogin(std::string_view loginData);
    std::string byToken(std::string_view token);
    // Makes the id. `loginData` empty: nobody but a test logs in to it.
    std::string create(std::string_view loginData);
    // The player's bound account takes the place of an earlier one; its proof is a login from now on. The earlier one
    // stays a login only if it was one before it was bound: the player may know no other.
    void bind(std::string_view proof, const std::string& id);
    // A new token; the old one ends.
    std::string newToken(const std::string& id);
    void endToken(const std::string& id);
    std::vector<std::string> all();

    // Records by owner and class: see Context::book.
    std::optional<std::string> read(const std::string& owner, const std::string& book);
    void write(const std::string& owner, const std::string& book, const std::string& record);
    // All that was his.
    void erase(const std::string& owner);

  private:
    std::string find(const char* select, std::string_view value);
    Database& m_database;
};

}  // namespace server
