// Texts for durations, with units in the player's language.
#include <algorithm>

#include "client/config/text_id.h"
#include "client/core/helper.h"
#include "client/core/time_utils.h"
#include "engine/base/format.h"

using engine::format;

static const TextId dayUnit = 10010, hourUnit = 10007, minuteUnit = 10008, secondUnit = 10009;  // "{0}h"
// Days() is the whole number of days, while the other three helpers use what is left of the next
// larger unit: 25 hours give 1 day and 1 hour.
static std::string daysText(TimeSpan span) {
    return dayUnit(span.Days());
}
static std::string hoursText(TimeSpan span) {
    return hourUnit(span.Hours());
}
static std::string minutesText(TimeSpan span) {
    return minuteUnit(span.Minutes());
}
static std::string secondsText(TimeSpan span) {
    return secondUnit(span.Seconds());
}
std::string Helper::FormatAllTime(TimeSpan span) {
    if (span.negative()) return "00:00:00";
    std::string text = format("{0:D2}:{1:D2}", span.Minutes(), span.Seconds());
    // Tests TotalHours(), because Hours() is 0 after exactly 24 hours. Such a span must still get
    // its "00:" before the days are added.
    if (span.TotalHours() >= 1) text = format("{0:D2}:", span.Hours()) + text;
    if (span.Days() >= 1) text = daysText(span) + " " + text;
    return text;
}
// Joins the two largest units that aren't 0, even if they aren't neighbours: 3605 seconds give 1
// hour and 5 seconds. A span below one second, or a negative one, gives an empty text.
std::string Helper::FromateTimeSpan_DH_HM_MS_zh(TimeSpan span) {
    std::string text;
    int shown = 0;
    for (const auto& [part, unit] : {std::pair(span.Days(), dayUnit),
                                     {span.Hours(), hourUnit},
                                     {span.Minutes(), minuteUnit},
                                     {span.Seconds(), secondUnit}}) {
        if (part <= 0 || shown == 2) continue;
        text += unit(part);
        ++shown;
    }
    return text;
}
// Units that are 0 are shown, too. From one day on, the seconds are dropped to keep three units.
std::string Helper::FormatThreeUnit(TimeSpan span) {
    if (span.Days() >= 1) return daysText(span) + hoursText(span) + minutesText(span);
    return hoursText(span) + minutesText(span) + secondsText(span);
}
std::string Helper::FormatThreeUnitDHM(TimeSpan span) {
    return (span.Days() >= 1 ? daysText(span) : "") + hoursText(span) + minutesText(span);
}
std::string Helper::FormatDayORHM(TimeSpan span) {
    return span.Days() >= 1 ? daysText(span) : hoursText(span) + minutesText(span);
}
std::string Helper::FormatDayORHM2(TimeSpan span) {
    return span.Days() >= 1 ? daysText(span) : format("{0:00}:{1:00}", span.Hours(), span.Minutes());
}
std::string Helper::FormatTimeAgo(int64_t serverTime) {
    static const TextId daysAgo = 12001, hoursAgo = 12002, minutesAgo = 12003, secondsAgo = 12004;
    // The age is at least 1 second, so a time that is equal to the server's or later reads as 1
    // second ago.
    const TimeSpan age{std::max<int64_t>(TimeUtils::ServerTime() - serverTime, 1) * 1000};
    if (age.Days() > 0) return daysAgo(age.Days());
    if (age.Hours() > 0) return hoursAgo(age.Hours());
    return age.Minutes() > 0 ? minutesAgo(age.Minutes()) : secondsAgo(age.Seconds());
}
// Shows only the largest unit, rounded down: 7300 seconds give 2 hours, and 59 seconds give 0
// minutes.
std::string Helper::FormatTimeLeft(int64_t seconds) {
    static const TextId daysLeft = 14001, hoursLeft = 14002, minutesLeft = 14003;
    const TimeSpan left{std::max<int64_t>(seconds, 0) * 1000};
    if (left.Days() > 0) return daysLeft(left.Days());
    return left.Hours() > 0 ? hoursLeft(left.Hours()) : minutesLeft(left.Minutes());
}
// Hours aren't split into days: 90000 seconds give 25 hours and 00 minutes. Below a minute, only
// the seconds are shown, so 5 gives "05" with its unit.
std::string Helper::FormatHoursAndMinutes(int seconds) {
    const auto twoDigits = [](int number) { return format("{0:00}", number); };
    if (seconds < 60) return secondUnit(twoDigits(seconds));
    return hourUnit(twoDigits(seconds / 3600)) + minuteUnit(twoDigits(seconds / 60 % 60));
}
