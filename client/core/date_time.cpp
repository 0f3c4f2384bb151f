/*
 * Converts between calendar dates and a plain count of milliseconds. Local time is counted as if
 * it were UTC, so the calendar functions of std::chrono work on it without a time zone. Now() and
 * FromUnix() get the local date and time from the engine's clock and build the result with Of().
 */
#include "client/core/date_time.h"

#include <chrono>
#include <cstring>
#include <stdexcept>

#include "engine/base/clock.h"

using namespace std::chrono;

DateTime DateTime::Of(int year, int month, int day, int hour, int minute, int second) {
    const year_month_day date{std::chrono::year(year), std::chrono::month(static_cast<unsigned>(month)),
                              std::chrono::day(static_cast<unsigned>(day))};
    if (!date.ok()) throw std::invalid_argument("the calendar has no such date");
    const int64_t days = sys_days(date).time_since_epoch().count();
    // Only the date is checked, so an hour of 24 gives midnight of the next day. Example:
    // 1970-01-02 01:00:00 is 1 day and 1 hour, so 25 hours or 90000000.
    return {(((days * 24 + hour) * 60 + minute) * 60 + second) * 1000};
}

static DateTime toLocalTime(int64_t utcMilliseconds) {
    const std::tm t = engine::Clock::localTime(utcMilliseconds);
    DateTime result = DateTime::Of(t.tm_year + 1900, t.tm_mon + 1, t.tm_mday, t.tm_hour, t.tm_min, t.tm_sec);
    // std::tm ends at whole seconds, so the milliseconds are added here. The second modulo keeps
    // them positive before 1970: -1 gives 999.
    result.milliseconds += (utcMilliseconds % 1000 + 1000) % 1000;
    return result;
}

DateTime DateTime::Now() {
    return toLocalTime(engine::Clock::utcMilliseconds());
}

DateTime DateTime::Today() {
    const DateTime now = Now();
    return {now.milliseconds - now.milliseconds % 86400000};
}

DateTime DateTime::FromUnix(int64_t seconds) {
    return toLocalTime(seconds * 1000);
}

void DateTime::parts(int& year, int& month, int& day, int& hour, int& minute, int& second) const {
    const sys_time<std::chrono::milliseconds> time{std::chrono::milliseconds(milliseconds)};
    // floor rounds down before 1970, too: -1 millisecond belongs to 1969-12-31, 23:59:59.
    const sys_days midnight = floor<days>(time);
    const year_month_day date{midnight};
    const auto rest = duration_cast<seconds>(time - midnight).count();
    year = static_cast<int>(date.year());
    month = static_cast<int>(static_cast<unsigned>(date.month()));
    day = static_cast<int>(static_cast<unsigned>(date.day()));
    hour = static_cast<int>(rest / 3600);
    minute = static_cast<int>(rest / 60 % 60);
    second = static_cast<int>(rest % 60);
}

std::string DateTime::ToString(const char* pattern) const {
    int year, month, day, hour, minute, second;
    parts(year, month, day, hour, minute, second);
    const struct {
        const char* letters;
        int value;
    } fields[] = {{"yyyy", year}, {"MM", month}, {"dd", day}, {"HH", hour}, {"mm", minute}, {"ss", second}};
    std::string result;
    while (*pattern) {
        bool found = false;
        // Compares all fields at the current position and respects case, so MM is the month and mm
        // the minute. A single M matches nothing and is copied.
        for (const auto& field : fields) {
            const size_t length = std::strlen(field.letters);
            if (std::strncmp(pattern, field.letters, length) != 0) continue;
            std::string digits = std::to_string(field.value);
            // Pads to the length of the letters, so month 7 becomes "07". Longer numbers aren't
            // cut.
            if (digits.size() < length) digits.insert(0, length - digits.size(), '0');
            result += digits;
            pattern += length;
            found = true;
            break;
        }
        if (!found) result += *pattern++;
    }
    return result;
}
