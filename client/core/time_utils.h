#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "client/core/date_time.h"

// The server's time, calculated from the last reply, and conversions of dates and times.
struct TimeUtils {
    static void SetServerTime(int64_t time);
    // In Unix seconds. Changes of the device's clock don't affect it. Before the first reply, returns the device's
    // time.
    static int64_t ServerTime();
    static int64_t GetNowMillisecs();

    static int64_t DateTimeToUnixTimestamp(DateTime dateTime);
    static DateTime UnixTimestampToDateTime(int64_t timestamp);
    // `type` is a pattern for the hours (also more than 24), minutes and seconds.
    static std::string SecondsToTimeString(int seconds, std::string_view type = "{0:00}:{1:00}:{2:00}");
    // Parses a date such as "20260131". Throws std::invalid_argument for any other form.
    static DateTime DateStringToDateTime(std::string_view date);
    // Parses a time of today: "9;30" is half past nine.
    static DateTime TimeStringToDateTime(std::string_view date);
    static bool CheckCurrentTimeInTime(DateTime cur, DateTime start, DateTime end);
    static bool CheckCurrentTimeInTime(int64_t cur, int64_t start, int64_t end);
    // Converts Unix seconds to the server's time zone.
    static DateTime ConvertClientTime_GMT(uint64_t serverTime);
    static std::string getDateTimeStr();
    static std::string getDateTimeStr2();
};

// The device's clock and the server's time zone.
struct GameInfo {
    static DateTime CurrentTime() { return DateTime::Now(); }
    static int GetNowTimeSpan();  // Unix seconds
    static void UpdateTimeZone(int srvTimeZone);
    static inline DateTime CurTimeZone;
};
