#pragma once

#include <compare>
#include <cstdint>
#include <string>

// A time span. In a negative span, all parts are negative or 0.
struct TimeSpan {
    int64_t milliseconds = 0;

    static TimeSpan seconds(double seconds) { return {static_cast<int64_t>(seconds * 1000)}; }
    int Days() const { return static_cast<int>(milliseconds / 86400000); }
    int Hours() const { return static_cast<int>(milliseconds / 3600000 % 24); }
    int Minutes() const { return static_cast<int>(milliseconds / 60000 % 60); }
    int Seconds() const { return static_cast<int>(milliseconds / 1000 % 60); }
    int Milliseconds() const { return static_cast<int>(milliseconds % 1000); }
    int64_t TotalHours() const { return milliseconds / 3600000; }
    int64_t TotalSeconds() const { return milliseconds / 1000; }
    bool negative() const { return milliseconds < 0; }
};

// A date and time without a time zone: milliseconds since 1970-01-01 00:00 in whatever time zone it is meant.
struct DateTime {
    int64_t milliseconds = 0;

    // The date and time of the device, in its own time zone.
    static DateTime Now();
    static DateTime Today();
    // Months and days begin at 1. Throws std::invalid_argument if the day doesn't exist.
    static DateTime Of(int year, int month, int day, int hour = 0, int minute = 0, int second = 0);
    static DateTime FromUnix(int64_t seconds);  // in the device's time zone

    void parts(int& year, int& month, int& day, int& hour, int& minute, int& second) const;
    // Replaces yyyy, MM, dd, HH, mm and ss in the pattern, and keeps everything else.
    std::string ToString(const char* pattern) const;

    friend TimeSpan operator-(DateTime a, DateTime b) { return {a.milliseconds - b.milliseconds}; }
    friend DateTime operator+(DateTime a, TimeSpan b) { return {a.milliseconds + b.milliseconds}; }
    friend auto operator<=>(DateTime a, DateTime b) = default;
};
