#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "client/core/date_time.h"
#include "engine/base/math.h"

namespace engine {
class Node;
}

// Small conversions that windows and models share. Parsing throws std::invalid_argument if a part isn't a number. An
// empty text gives an empty list.
struct Helper {
    static std::vector<int> StringParseToIntArray(std::string_view text, char separator);
    static std::vector<uint32_t> StringParseTouintArray(std::string_view text, char separator);
    static std::vector<float> StringParseTofloatArray(std::string_view text, char separator);
    static std::vector<std::string> StrToStrArray(std::string_view text, char separator);

    static std::string GetMoneyStr(int money);                      // 12,000
    static std::string GetPlaceStr(int place);                      // place in a ranking: 7, 80+, 200+ or 1000+
    static std::string GetUnitSizeByByte(int64_t size);             // 1.50KB
    static std::string GetHexColorByColor(engine::Color color);     // RRGGBBAA
    static engine::Color GetColorByColorHex(std::string_view hex);  // missing digits count as FF
    static std::string SetColorString(std::string_view text, std::string_view hexColor);

    static std::string FormatTimeSpanMS(TimeSpan span);             // 5:07
    static std::string FormatTimeSpanMSM(TimeSpan span);            // 05:07:31, with hundredths of a second at the end
    static std::string FormatTimeSpanHM(TimeSpan span);             // 02:05
    static std::string FormatTimeSpanHMS(TimeSpan span);            // 26:03:04
    static std::string FormatAllTime(TimeSpan span);                // 1 02:03:04, 02:03:04 or 03:04
    static std::string FromateTimeSpan_DH_HM_MS_zh(TimeSpan span);  // the two largest parts that aren't 0, with units
    static std::string FormatThreeUnit(TimeSpan span);
    static std::string FormatThreeUnitDHM(TimeSpan span);
    static std::string FormatDayORHM(TimeSpan span);
    static std::string FormatDayORHM2(TimeSpan span);
    static std::string FormatShortTimeSpan(TimeSpan span);  // 2d, 3h, 4m or 5s
    static std::string FormatCountDown(TimeSpan span);
    static std::string FormatTimeAgo(int64_t serverTime);   // 3d ago, 4h ago, 5m ago or 6s ago
    static std::string FormatTimeLeft(int64_t seconds);     // 3d left, 4h left or 5m left
    static std::string FormatHoursAndMinutes(int seconds);  // 05h07m; below a minute 09s
    static TimeSpan ConvertTimeToTS(uint32_t seconds) { return {int64_t{seconds} * 1000}; }
    static std::string ConvertTimeToString(uint32_t seconds) { return FormatTimeSpanMS(ConvertTimeToTS(seconds)); }
    static int64_t FormatTimeToLong(DateTime dateTime);  // yyyyMMddHHmmss as a number

    // Darkens the sprites of a node, but not those of its children.
    static void GrayBuilding(engine::Node* node, bool gray);
    static void ResetTransform(engine::Node* node);
    // Moves a node and its active descendants to a layer of the scene. `maskname` is "Default" or "Heroes"; battles
    // draw an outline around the heroes' layer.
    static void SetObjectLayermake(engine::Node* tager, std::string_view maskname);
    // Returns a random index, the likelier the higher its weight is. Returns -1 if no weight is above 0.
    static int getRandomValuefromweights(std::span<const int> weights);
};
