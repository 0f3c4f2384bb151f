/*
 * Keeps an estimate of the server's time and converts between Unix seconds, dates and texts.
 * SetServerTime() stores the server's time together with the program's running time, and
 * ServerTime() adds the seconds that have passed since then. The time zone is separate state,
 * which UpdateTimeZone() sets and ConvertClientTime_GMT() applies. The last part offers most of
 * these functions to scripts.
 */
#include "client/core/time_utils.h"

#include <algorithm>
#include <cctype>
#include <stdexcept>

#include "client/core/helper.h"
#include "engine/base/clock.h"
#include "engine/base/format.h"
#include "engine/script/operation.h"

// 0 means that no time has been set yet.
static int64_t lastServerTime = 0;
// The running time, in whole seconds, when lastServerTime was set. Both must change together.
static int64_t lastReplyAt = 0;

static int64_t wholeSecondsSinceStart() {
    return static_cast<int64_t>(engine::Clock::realSeconds());
}

void TimeUtils::SetServerTime(int64_t time) {
    lastServerTime = time;
    lastReplyAt = wholeSecondsSinceStart();
}

int64_t TimeUtils::ServerTime() {
    if (lastServerTime == 0) return DateTimeToUnixTimestamp(DateTime::Now());
    // If 1000 was set at second 50, the result at second 65 is 1015.
    return lastServerTime + wholeSecondsSinceStart() - lastReplyAt;
}

int64_t TimeUtils::GetNowMillisecs() {
    return engine::Clock::utcMilliseconds();
}

int64_t TimeUtils::DateTimeToUnixTimestamp(DateTime dateTime) {
    int64_t seconds = dateTime.milliseconds / 1000, rest = dateTime.milliseconds % 1000;
    // Division rounds towards zero, so times before 1970 leave a negative rest. -1300 ms becomes
    // -2 seconds and 700 ms, which is then rounded to -1.
    if (rest < 0) {
        rest += 1000;
        --seconds;
    }
    // Round half a second to the even second.
    return rest > 500 || (rest == 500 && seconds % 2 != 0) ? seconds + 1 : seconds;
}

DateTime TimeUtils::UnixTimestampToDateTime(int64_t timestamp) {
    return DateTime::FromUnix(timestamp);
}

std::string TimeUtils::SecondsToTimeString(int seconds, std::string_view type) {
    seconds = std::max(0, seconds);
    // Hours aren't reduced to days: 90061 seconds give 25, 1 and 1.
    return engine::format(type, seconds / 3600, seconds % 3600 / 60, seconds % 60);
}

DateTime TimeUtils::DateStringToDateTime(std::string_view date) {
    const bool digits = std::all_of(date.begin(), date.end(), [](unsigned char c) { return std::isdigit(c); });
    // Eight digits also guarantee that the number fits into an int below.
    if (date.size() != 8 || !digits) throw std::invalid_argument("a date must be written like 20240131");
    const int number = std::stoi(std::string(date));
    // 20240131 is split into 2024, 1 and 31.
    return DateTime::Of(number / 10000, number / 100 % 100, number % 100);
}

DateTime TimeUtils::TimeStringToDateTime(std::string_view date) {
    const std::vector<int> numbers = Helper::StringParseToIntArray(date, ';');
    if (numbers.size() < 2) throw std::invalid_argument("a time must be written like 18;30");
    // "18;30" gives 66600 seconds after the start of today. Further numbers are ignored.
    return DateTime::Today() + TimeSpan::seconds((numbers[0] * 60 + numbers[1]) * 60);
}

bool TimeUtils::CheckCurrentTimeInTime(DateTime cur, DateTime start, DateTime end) {
    // An end before the start is taken as a time on the following day, so 22:00 to 02:00 spans
    // midnight.
    if (start > end) end = end + TimeSpan::seconds(86400);
    return start <= cur && cur <= end;
}

bool TimeUtils::CheckCurrentTimeInTime(int64_t cur, int64_t start, int64_t end) {
    // Unlike the version for dates, this one treats a range whose end isn't after its start as
    // empty.
    return start < end && start <= cur && cur <= end;
}

DateTime TimeUtils::ConvertClientTime_GMT(uint64_t serverTime) {
    // CurTimeZone holds an offset in milliseconds rather than a date, so it can be added directly.
    return {GameInfo::CurTimeZone.milliseconds + static_cast<int64_t>(serverTime) * 1000};
}

std::string TimeUtils::getDateTimeStr() {
    return DateTime::Now().ToString("yyyy-MM-dd HH:mm:ss");
}
std::string TimeUtils::getDateTimeStr2() {
    return DateTime::Now().ToString("yyyyMMdd_HHmm");
}

int GameInfo::GetNowTimeSpan() {
    return static_cast<int>(engine::Clock::utcMilliseconds() / 1000);
}

void GameInfo::UpdateTimeZone(int srvTimeZone) {
    // A zone of 8 is stored as 28800000 ms. Values beyond 12 hours are limited to 12.
    CurTimeZone = {std::clamp(srvTimeZone, -12, 12) * int64_t{3600000}};
}

OFFER(TimeUtils::ServerTime);
OFFER(TimeUtils::GetNowMillisecs);
OFFER(TimeUtils::DateTimeToUnixTimestamp);
OFFER(TimeUtils::UnixTimestampToDateTime);
OFFER(TimeUtils::SecondsToTimeString);
OFFER(TimeUtils::getDateTimeStr);
OFFER(TimeUtils::DateStringToDateTime);
OFFER(TimeUtils::TimeStringToDateTime);
OFFER(TimeUtils::ConvertClientTime_GMT);
// Scripts pass either three numbers of seconds or three dates.
OFFER_AS("TimeUtils::CheckCurrentTimeInTime",
         [](const engine::ScriptValue& cur, const engine::ScriptValue& start, const engine::ScriptValue& end) {
             // The first argument decides which version is called, so the other two must be of the
             // same kind.
             if (const auto seconds = cur.asOptional<int64_t>())
                 return TimeUtils::CheckCurrentTimeInTime(*seconds, start.as<int64_t>(), end.as<int64_t>());
             return TimeUtils::CheckCurrentTimeInTime(cur.as<DateTime>(), start.as<DateTime>(), end.as<DateTime>());
         });
OFFER(GameInfo::UpdateTimeZone);
OFFER(GameInfo::CurrentTime);
OFFER(TimeSpan::Days);
OFFER(TimeSpan::Hours);
OFFER(TimeSpan::Minutes);
OFFER(TimeSpan::Seconds);
OFFER(TimeSpan::TotalHours);
OFFER(TimeSpan::TotalSeconds);
OFFER(DateTime::Now);
OFFER(DateTime::ToString);
