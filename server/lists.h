#pragma once

#include "server/database.h"

namespace server {

// An entry of a sorted list. Lists contain players, guilds or anything else with an id, for rankings and searches.
struct ListEntry {
    std::string id;
    int64_t value = 0;
    std::string name;  // empty if the entry has none
};
class Lists {
  public:
    explicit Lists(Database& database) : m_database(database) {}
    void createTables();

    // Adds an entry or changes its value. Of entries with equal values, the one that reached it first ranks higher.
    void set(const std::string& list, const std::string& id, int64_t value);
    void increase(const std::string& list, const std::string& id, int64_t by);
    // Names an entry. Other entries may have the same name.
    void setName(const std::string& list, const std::string& id, const std::string& name);
    // Names an entry, or returns false if another entry has the same name. Capitals and blanks make no difference.
    bool claimName(const std::string& list, const std::string& name, const std::string& id);
    void remove(const std::string& list, const std::string& id);
    void clear(const std::string& list);

    // Returns the entry with this id. If there is none, the returned entry's id is empty.
    ListEntry find(const std::string& list, const std::string& id);
    int count(const std::string& list);
    std::vector<ListEntry> bestEntries(const std::string& list, int maxCount, int offset = 0);
    // Returns the entry's position, from 1, or 0 if the list doesn't contain it.
    int position(const std::string& list, const std::string& id);
    // Returns the entry that ranks one position higher. Its id is empty if there is none.
    ListEntry entryAbove(const std::string& list, const std::string& id);
    // Returns the entries whose values are closest to `value`, the highest value first.
    std::vector<ListEntry> nearestEntries(const std::string& list, int64_t value, int maxCount);
    // Returns entries whose name contains `part`, the highest value first. Capitals make no difference. If more than
    // 500 names match, only some of them are considered.
    std::vector<ListEntry> searchByName(const std::string& list, const std::string& part, int maxCount);

    // Returns 1, 2, 3 and so on: a new number at each call with the same `what`, such as "guild".
    int nextNumber(const std::string& what);

  private:
    void write(const std::string& list, const ListEntry& one);
    Database& m_database;
};

}  // namespace server
