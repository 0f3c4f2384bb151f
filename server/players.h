#pragma once

#include <optional>
#include <random>
#include <string>
#include <string_view>
#include <vector>

#include "common/messages/heroes.h"
#include "engine/base/fields.h"
#include "server/database.h"

namespace server {

// The data of a player that many features use. Data of a single feature has its own book: see Context::editBook. The
// fields are stored in this order, so add new ones at the end and remove none.
struct Player {
    std::string id;
    std::string nickName;
    int head = 0, headFrame = 0;
    int lang = 0;
    int coin = 0, gem = 0, cup = 0, exp = 0, level = 1, rank = 1, rankMax = 1;
    RuneData runes;  // the limits depend on the level
    int chestKeys = 0, guildCoin = 0;
    int seenAt = 0;  // Unix second of the last request, accurate to a minute
    FIELDS(Player, id, nickName, head, headFrame, lang, coin, gem, cup, exp, level, rank, rankMax, runes, chestKeys,
           guildCoin, seenAt)
};

// Copies what other players see of this player into a message, or into a row of a list.
template <class Row>
void copyPublicData(const Player& player, Row& row) {
    row.nickName = player.nickName;
    row.head = player.head;
    row.headFrame = player.headFrame;
    row.rank = player.rank;
    row.cup = player.cup;
    if constexpr (requires { row.userId; }) row.userId = player.id;
    if constexpr (requires { row.level; }) row.level = player.level;
}

// The logins, login tokens and books of all players. Only hashes of login data and tokens are stored, so that nobody
// can log in with a copy of the database. Functions that return a player's id return an empty text if there is none.
class Players {
  public:
    // `seed` decides the ids of new players. With 0 they are different at each start.
    Players(Database& database, unsigned seed)
        : m_database(database), m_randomIds(seed ? seed : std::random_device()()) {}
    void createTables();

    std::string idByLogin(std::string_view loginData);
    std::string idByToken(std::string_view token);
    // Returns the id for a new player, who can then log in with `loginData`. If this is empty, the player can't log in.
    std::string createId(std::string_view loginData);
    // Lets the player log in with an account of another service. `proof` is the login data of this account. An account
    // that was bound to the player earlier is removed, unless it was their login even before it was bound.
    void bindAccount(std::string_view proof, const std::string& id);
    // Returns a new login token. The player's old token becomes invalid.
    std::string createToken(const std::string& id);
    void revokeToken(const std::string& id);

    // Read and write books by their owner and class name: see Context::editBook.
    std::optional<std::string> readRecord(const std::string& owner, const std::string& book);
    void writeRecord(const std::string& owner, const std::string& book, const std::string& record);
    // Deletes all books of this owner.
    void eraseRecords(const std::string& owner);

  private:
    std::string selectFirst(const char* select, std::string_view value);
    Database& m_database;
    std::mt19937 m_randomIds;
};

}  // namespace server
