#pragma once

#include "server/database.h"

namespace server {

// Lists over all players, or over all of whatever has an id: who is best, who is near, what is called so. What one of
// them is stays in his record; here stands only what he is found by.
//
//     context.lists.set("cups", player.id, 340);
//     for (const Listed& one : context.lists.best("cups", 100)) ...
//     if (!context.lists.take("guilds", "Wild Geese", guildId)) return refuse("Another guild has this name");
struct Listed {
    std::string id;
    int64_t value = 0;
    std::string name;  // empty without one
};
class Lists {
  public:
    explicit Lists(Database& database) : m_database(database) {}
    void open();

    // Adds him, or moves him to another place. Of equal ones the first who got there is ahead.
    void set(const std::string& list, const std::string& id, int64_t value);
    void add(const std::string& list, const std::string& id, int64_t by);
    // Names him, though others may be called the same.
    void name(const std::string& list, const std::string& id, const std::string& name);
    // False, and nothing changes, when somebody else has this name or one that looks like it.
    bool take(const std::string& list, const std::string& name, const std::string& id);
    void remove(const std::string& list, const std::string& id);
    void clear(const std::string& list);
    // At the end of a season: the next one begins with an empty list, while this one is paid. What had the new name
    // goes.
    void rename(const std::string& list, const std::string& name);

    // An empty id: he isn't in it.
    Listed find(const std::string& list, const std::string& id);
    int count(const std::string& list);
    std::vector<Listed> best(const std::string& list, int most, int behind = 0);
    // From 1; 0 for who isn't in it.
    int place(const std::string& list, const std::string& id);
    // Who stands right before him; an empty id for the first one, and for who isn't in it.
    Listed ahead(const std::string& list, const std::string& id);
    // Those whose values are nearest to this one, best first.
    std::vector<Listed> near(const std::string& list, int64_t value, int most);
    // Whose name has this in it, in capitals or not, best first; among very many, the best of some.
    std::vector<Listed> search(const std::string& list, const std::string& part, int most);

    // Goes through all of them by their ids; empty behind the last one.
    std::string after(const std::string& list, const std::string& id);

    // 1, 2, 3 and so on, each once: for orders, guilds, letters.
    int next(const std::string& what);

    // Deletes some of what was cleared; false when nothing is left.
    bool sweep();

  private:
    void write(const std::string& list, const Listed& one);
    Database& m_database;
};

}  // namespace server
