#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "client/core/date_time.h"

// The server's clock, kept from the last reply, and conversions of dates and times.
struct TimeUtils {
    static void SetServerTime(int64_t time);
    // Unix seconds; runs on in whole seconds, whatever the device's clock does. Before any reply: the device's clock.
    static int64_t ServerTime();
    static int64_t GetNowMillisecs();

    static int64_t DateTimeToUnixTimestamp(DateTime dateTime);
    static DateTime UnixTimestampToDateTime(int64_t timestamp);
    // `type` takes hours (beyond 24 too), minutes and seconds: "{0:00}:{1:00}:{2:00}".
    static std::string SecondsToTimeString(int seconds, std::string_view type);
    // "20260131"; throws std::invalid_argument for another form.
    static DateTime DateStringToDateTime(std::string_view date);
    // "9;30" is half past nine today.
    static DateTime TimeStringToDateTime(std::string_view date);
    static bool CheckCurrentTimeInTime(DateTime cur, DateTime start, DateTime end);
    static bool CheckCurrentTimeInTime(int64_t cur, int64_t start, int64_t end);
    // On the server's wall clock.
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
