// Texts for durations, with units in the player's language.
#include "client/config/text_id.h"
#include "client/core/helper.h"
#include "engine/base/format.h"

using engine::format;

static const TextId dayUnit = 10010, hourUnit = 10007, minuteUnit = 10008, secondUnit = 10009;  // "{0}h"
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
    if (span.TotalHours() >= 1) text = format("{0:D2}:", span.Hours()) + text;
    if (span.Days() >= 1) text = daysText(span) + " " + text;
    return text;
}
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
