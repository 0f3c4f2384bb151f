#pragma once

#include <compare>
#include <cstdint>
#include <string>

// A span of time in milliseconds with its parts; all of them are zero or negative in a negative span.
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

// A date and time of the calendar without a time zone: milliseconds since 1970-01-01 00:00 of the same clock.
struct DateTime {
    int64_t milliseconds = 0;

    // The device's own clock.
    static DateTime Now();
    static DateTime Today();
    // Months and days count from 1. Throws std::invalid_argument for a day that doesn't exist.
    static DateTime Of(int year, int month, int day, int hour = 0, int minute = 0, int second = 0);
    static DateTime FromUnix(int64_t seconds);  // on the device's clock

    void parts(int& year, int& month, int& day, int& hour, int& minute, int& second) const;
    // By letters: yyyy MM dd HH mm ss; anything else stands as it is.
    std::string ToString(const char* pattern) const;

    friend TimeSpan operator-(DateTime a, DateTime b) { return {a.milliseconds - b.milliseconds}; }
    friend DateTime operator+(DateTime a, TimeSpan b) { return {a.milliseconds + b.milliseconds}; }
    friend auto operator<=>(DateTime a, DateTime b) = default;
};
