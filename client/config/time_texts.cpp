// Durations as the player reads them, with their units.
#include "client/config/text_id.h"
#include "client/core/helper.h"
#include "engine/base/format.h"

using engine::format;

static const TextId dayUnit = 10010, hourUnit = 10007, minuteUnit = 10008, secondUnit = 10009;  // "{0}h"
static std::string inDays(TimeSpan span) {
    return dayUnit(span.Days());
}
static std::string inHours(TimeSpan span) {
    return hourUnit(span.Hours());
}
static std::string inMinutes(TimeSpan span) {
    return minuteUnit(span.Minutes());
}
static std::string inSeconds(TimeSpan span) {
    return secondUnit(span.Seconds());
}
std::string Helper::FormatAllTime(TimeSpan span) {
    if (span.negative()) return "00:00:00";
    std::string text = format("{0:D2}:{1:D2}", span.Minutes(), span.Seconds());
    if (span.TotalHours() >= 1) text = format("{0:D2}:", span.Hours()) + text;
    if (span.Days() >= 1) text = inDays(span) + " " + text;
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
    if (span.Days() >= 1) return inDays(span) + inHours(span) + inMinutes(span);
    return inHours(span) + inMinutes(span) + inSeconds(span);
}
std::string Helper::FormatThreeUnitDHM(TimeSpan span) {
    return (span.Days() >= 1 ? inDays(span) : "") + inHours(span) + inMinutes(span);
}
std::string Helper::FormatDayORHM(TimeSpan span) {
    return span.Days() >= 1 ? inDays(span) : inHours(span) + inMinutes(span);
}
std::string Helper::FormatDayORHM2(TimeSpan span) {
    return span.Days() >= 1 ? inDays(span) : format("{0:00}:{1:00}", span.Hours(), span.Minutes());
}
