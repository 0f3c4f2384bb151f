/*
 * Stores small settings in the engine's Preferences, under text keys that are chosen by enums. The
 * daily flags share one number for each date, and the other values have a key each. All of them
 * use the same Preferences, so a new key name must differ from those of the other groups.
 */
#include "client/core/player_prefs.h"

#include <algorithm>

#include "client/core/date_time.h"
#include "engine/files/files.h"
#include "engine/script/operation.h"

using engine::Preferences;

static const char* keyName(E_PlayerPrefs key) {
    return key == E_PlayerPrefs::SV ? "SV" : "FreeBattleTips";
}

// The names must stay in the order of E_LOCAL_DATA, because its value is the index. The clamp
// keeps other numbers inside the array: -1 gives "Account".
static const char* keyName(E_LOCAL_DATA key) {
    static const char* const names[] = {"Account",       "Password",      "GameVersion",  "NewInstalled",
                                        "ConfigVersion", "ServerVersion", "RoleProtocol", "Num"};
    return names[std::clamp(static_cast<int>(key), 0, static_cast<int>(E_LOCAL_DATA::Num))];
}

std::optional<std::string> PlayerPrefsUtil::GetStringPlayerPrefs(E_PlayerPrefs key) {
    return Preferences::getText(keyName(key));
}
void PlayerPrefsUtil::SetStringPlayerPrefs(E_PlayerPrefs key, std::string_view value) {
    Preferences::setText(keyName(key), value);
}

// The date is part of the key, so flags set on one day don't appear on the next. An empty date
// means today; a given one must be written as yyyyMMdd to match.
static std::string dailyKey(std::string_view date) {
    return "dailyflag_" + (date.empty() ? DateTime::Now().ToString("yyyyMMdd") : std::string(date));
}

bool PlayerPrefsUtil::GetDailyFlag(E_DailyFlag flag, std::string_view date) {
    return Preferences::getInt(dailyKey(date)) & static_cast<int>(flag);
}
void PlayerPrefsUtil::SetDailyFlag(E_DailyFlag flag, bool value, std::string_view date) {
    const std::string key = dailyKey(date);
    const int word = Preferences::getInt(key), bits = static_cast<int>(flag);
    // Changes only the bits of this flag and keeps the others of that day. If the word is 5,
    // setting flag 2 gives 7, and clearing flag 4 gives 1.
    Preferences::setInt(key, value ? word | bits : word & ~bits);
}

void LocalDataUtils::setInt(E_LOCAL_DATA key, int value) {
    Preferences::setInt(keyName(key), value);
}
int LocalDataUtils::getInt(E_LOCAL_DATA key, int fallback) {
    return Preferences::getInt(keyName(key), fallback);
}
void LocalDataUtils::setString(E_LOCAL_DATA key, std::string_view value) {
    Preferences::setText(keyName(key), value);
}
std::string LocalDataUtils::getString(E_LOCAL_DATA key, std::string_view fallback) {
    return Preferences::getText(keyName(key)).value_or(std::string(fallback));
}
void LocalDataUtils::del(E_LOCAL_DATA key) {
    Preferences::remove(keyName(key));
}

OFFER(PlayerPrefsUtil::GetStringPlayerPrefs);
OFFER(PlayerPrefsUtil::SetStringPlayerPrefs);
// Scripts may omit the date, which becomes an empty text and so means today.
OFFER_AS("PlayerPrefsUtil::GetDailyFlag", [](E_DailyFlag flag, const std::optional<std::string>& date) {
    return PlayerPrefsUtil::GetDailyFlag(flag, date.value_or(""));
});
OFFER_AS("PlayerPrefsUtil::SetDailyFlag", [](E_DailyFlag flag, bool value, const std::optional<std::string>& date) {
    PlayerPrefsUtil::SetDailyFlag(flag, value, date.value_or(""));
});
OFFER(LocalDataUtils::setInt);
OFFER(LocalDataUtils::getInt);
OFFER(LocalDataUtils::setString);
OFFER(LocalDataUtils::getString);
OFFER(LocalDataUtils::del);
