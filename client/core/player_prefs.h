/*
 * Declares static access to small values stored on the device, each addressed by an enum member
 * instead of a free text key.
 */
#pragma once

#include <optional>
#include <string>
#include <string_view>

enum class E_PlayerPrefs { SV = 10001, FreeBattleTips = 10002 };
enum class E_LOCAL_DATA {
    Account,
    Password,
    GameVersion,
    NewInstalled,
    ConfigVersion,
    ServerVersion,
    RoleProtocol,
    // Must stay last: its value, 7 here, is then the number of keys before it.
    Num
};
enum class E_DailyFlag { LackOfPower = 1, FightLimit = 2 };

struct PlayerPrefsUtil {
    // An empty optional stands for a missing value, whereas the getters of LocalDataUtils take a
    // fallback from the caller.
    static std::optional<std::string> GetStringPlayerPrefs(E_PlayerPrefs key);
    static void SetStringPlayerPrefs(E_PlayerPrefs key, std::string_view value);
    // Flags for a single day. `date` is yyyyMMdd, or empty for today by the device's calendar.
    static bool GetDailyFlag(E_DailyFlag flag, std::string_view date = {});
    static void SetDailyFlag(E_DailyFlag flag, bool value, std::string_view date = {});
};

struct LocalDataUtils {
    static void setInt(E_LOCAL_DATA key, int value);
    static int getInt(E_LOCAL_DATA key, int fallback);
    static void setString(E_LOCAL_DATA key, std::string_view value);
    static std::string getString(E_LOCAL_DATA key, std::string_view fallback);
    static void del(E_LOCAL_DATA key);
};
