/*
 * Turns texts into numbers and colours, and numbers, colours and times into texts for display; it
 * also has a few helpers for scene nodes and a weighted random choice. The functions keep no state
 * between calls. The three number parsers share parseAll(), which splits its text with
 * StrToStrArray(). The formats for time spans answer a negative span with a fixed zero text, so
 * callers needn't check for a time that has run out. The OFFER lines at the end make functions
 * available to scripts.
 */
#include "client/core/helper.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <stdexcept>

#include "engine/base/format.h"
#include "engine/base/random.h"
#include "engine/scene/node.h"
#include "engine/scene/sprite.h"
#include "engine/script/operation.h"

using engine::format;

// Empty pieces are kept, so positions stay right: "a,,b" gives "a", "" and "b".
std::vector<std::string> Helper::StrToStrArray(std::string_view text, char separator) {
    std::vector<std::string> pieces;
    while (!text.empty()) {
        const size_t end = text.find(separator);
        pieces.emplace_back(text.substr(0, end));
        if (end == std::string_view::npos) break;
        text.remove_prefix(end + 1);
        // The loop stops at an empty rest, so the empty piece after a final separator is added
        // here: "a," gives "a" and "".
        if (text.empty()) pieces.emplace_back();
    }
    return pieces;
}

// Each piece must be a number from end to end, apart from blanks around it. An empty piece, as at
// the end of "1,2,", throws, and so does a number outside the range of the type or "1.5" for an
// int. The caller then gets no partial list.
template <class Number>
static std::vector<Number> parseAll(std::string_view text, char separator) {
    std::vector<Number> numbers;
    for (const std::string& piece : Helper::StrToStrArray(text, separator)) {
        const size_t first = piece.find_first_not_of(" \t\r\n"), last = piece.find_last_not_of(" \t\r\n");
        const char* begin = piece.data() + (first == std::string::npos ? piece.size() : first);
        const char* end = piece.data() + (last == std::string::npos ? piece.size() : last + 1);
        // from_chars() skips no blanks and takes no plus sign, so both are removed by hand: " +7 "
        // gives 7. A lone "+" is left in place and then refused.
        if (end - begin > 1 && *begin == '+') ++begin;
        Number number{};
        const auto [rest, error] = std::from_chars(begin, end, number);
        if (error != std::errc() || rest != end) throw std::invalid_argument("\"" + piece + "\" is not a number");
        numbers.push_back(number);
    }
    return numbers;
}

std::vector<int> Helper::StringParseToIntArray(std::string_view text, char separator) {
    return parseAll<int>(text, separator);
}
std::vector<uint32_t> Helper::StringParseTouintArray(std::string_view text, char separator) {
    return parseAll<uint32_t>(text, separator);
}
std::vector<float> Helper::StringParseTofloatArray(std::string_view text, char separator) {
    return parseAll<float>(text, separator);
}

std::string Helper::GetMoneyStr(int money) {
    return format("{0:N0}", money);
}

// Places up to 50 are exact. From 100 to 499 the label is "200+", and from 500 on "1000+".
std::string Helper::GetPlaceStr(int place) {
    if (place <= 50) return std::to_string(place);
    // These labels are rough: 80+ stands for all places from 51 to 99.
    return place < 100 ? "80+" : place < 500 ? "200+" : "1000+";
}

std::string Helper::GetUnitSizeByByte(int64_t size) {
    static const char* const units[] = {"B", "KB", "MB", "GB"};
    double value = static_cast<double>(size);
    int unit = 0;
    // Moves to the next unit above 1000, not 1024, so that four digits before the point stay rare:
    // 1010 bytes give 0.99KB, while 1000 bytes give 1000.00B. The limit of 3 keeps the index
    // inside `units`, so large sizes stay in GB.
    for (; value > 1000 && unit < 3; ++unit) value /= 1024;
    return engine::format("{0:0.00}", value) + units[unit];
}

std::string Helper::GetHexColorByColor(engine::Color color) {
    std::string hex;
    // Clamping keeps each part at two digits: 1.2 would otherwise become 306, which is 132 in hex.
    // A part of 0.5 is 127.5, rounded to 128 and written as 80.
    for (const float part : {color.r, color.g, color.b, color.a})
        hex += format("{0:X2}", std::clamp(static_cast<int>(std::nearbyint(part * 255)), 0, 255));
    return hex;
}

engine::Color Helper::GetColorByColorHex(std::string_view hex) {
    std::string digits;
    for (const char c : hex)
        if (c != '#') digits += c;
    float parts[4] = {1, 1, 1, 1};
    // Reads only full pairs, at most four. "#ff8800" gives 1, 0.53 and 0, and alpha keeps its 1. A
    // single digit left at the end is ignored.
    for (size_t i = 0; i < 4 && i * 2 + 2 <= digits.size(); ++i) {
        int byte = 0;
        const char* begin = digits.data() + i * 2;
        const auto [rest, error] = std::from_chars(begin, begin + 2, byte, 16);
        if (error != std::errc() || rest != begin + 2)
            throw std::invalid_argument("\"" + digits + "\" is not a colour; write it like #ff8800");
        parts[i] = static_cast<float>(byte) / 255;
    }
    return {parts[0], parts[1], parts[2], parts[3]};
}

// `hexColor` comes without a #, because the tag adds it.
std::string Helper::SetColorString(std::string_view text, std::string_view hexColor) {
    return "<font color=#" + std::string(hexColor) + ">" + std::string(text) + "</font>";
}

std::string Helper::FormatTimeSpanMS(TimeSpan span) {
    return span.negative() ? "00:00" : format("{0}:{1:D2}", span.Minutes(), span.Seconds());
}
std::string Helper::FormatTimeSpanMSM(TimeSpan span) {
    if (span.negative()) return "00:00：00";
    return format("{0:D2}:{1:D2}:{2:D2}", span.Minutes(), span.Seconds(), span.Milliseconds() / 10);
}
std::string Helper::FormatTimeSpanHM(TimeSpan span) {
    return span.negative() ? "00:00" : format("{0:D2}:{1:D2}", span.Hours(), span.Minutes());
}
std::string Helper::FormatTimeSpanHMS(TimeSpan span) {
    if (span.negative()) return "00:00:00";
    // Uses the total hours, so that days count as hours: a day and two hours start with 26.
    return format("{0:D2}:{1:D2}:{2:D2}", static_cast<int>(span.TotalHours()), span.Minutes(), span.Seconds());
}
// Shows only the largest part and drops the rest, so the checks must go from days down to seconds:
// 2 days and 3 hours give "2d".
std::string Helper::FormatShortTimeSpan(TimeSpan span) {
    if (span.negative()) return "0s";
    if (span.Days() >= 1) return std::to_string(span.Days()) + "d";
    if (span.TotalHours() >= 1) return std::to_string(span.TotalHours()) + "h";
    if (span.Minutes() >= 1) return std::to_string(span.Minutes()) + "m";
    return std::to_string(span.Seconds()) + "s";
}
// Because of the added 1, a span of exactly 0 still shows "1"; "0" appears only when the span is
// negative.
std::string Helper::FormatCountDown(TimeSpan span) {
    return span.negative() ? "0" : std::to_string(span.TotalSeconds() + 1);
}

// The 14 digits need 64 bits. As they run from the year down to the second at fixed widths,
// comparing two results compares the times.
int64_t Helper::FormatTimeToLong(DateTime dateTime) {
    return std::stoll(dateTime.ToString("yyyyMMddHHmmss"));
}

// Overwrites the tint: turning gray off sets the default colour, not the tint that a sprite had
// before.
void Helper::GrayBuilding(engine::Node* node, bool gray) {
    constexpr float dim = 75 / 255.f;
    for (engine::Behaviour* one : node->behaviours())
        if (auto* sprite = dynamic_cast<engine::Sprite*>(one))
            sprite->tint = gray ? engine::Color{dim, dim, dim} : engine::Color{};
}

// The rotation stays as it is.
void Helper::ResetTransform(engine::Node* node) {
    node->setLocalPosition({0, 0, 0});
    node->setLocalScale({1, 1, 1});
}

void Helper::SetObjectLayermake(engine::Node* tager, std::string_view maskname) {
    using engine::SceneLayer;
    // Any other name changes nothing, without an error.
    if (maskname != "Default" && maskname != "Heroes") return;
    const SceneLayer layer = maskname == "Heroes" ? SceneLayer::Heroes : SceneLayer::Default;
    // The node itself is moved even while it is inactive; descendants that are inactive at this
    // moment keep their old layer.
    for (const engine::Node* one : tager->withDescendants())
        if (one == tager || one->isActiveInScene())
            for (engine::Behaviour* behaviour : one->behaviours())
                if (auto* renderer = dynamic_cast<engine::Renderer*>(behaviour)) renderer->layer = layer;
}

// Lays the positive weights end to end and finds the stretch that the drawn number falls into.
// Weights 1, 0, 3 have the sum 4: a draw of 0 gives index 0, and a draw of 2 becomes 1 after the
// first weight, which is below 3 and gives index 2. Weights of 0 or less are skipped in the sum
// and in the search alike, so both must treat them the same way. The sum has to fit an int.
int Helper::getRandomValuefromweights(std::span<const int> weights) {
    int sum = 0;
    for (const int weight : weights) sum += std::max(0, weight);
    if (sum == 0) return -1;
    int drawn = engine::randomInt(0, sum);
    for (size_t i = 0; i < weights.size(); ++i) {
        if (weights[i] <= 0) continue;
        if (drawn < weights[i]) return static_cast<int>(i);
        drawn -= weights[i];
    }
    return -1;
}

OFFER(Helper::StringParseToIntArray);
OFFER(Helper::StringParseTouintArray);
OFFER(Helper::StringParseTofloatArray);
OFFER(Helper::StrToStrArray);
OFFER(Helper::GetMoneyStr);
OFFER(Helper::GetPlaceStr);
OFFER(Helper::GetUnitSizeByByte);
OFFER(Helper::GetHexColorByColor);
OFFER(Helper::GetColorByColorHex);
OFFER(Helper::SetColorString);
OFFER(Helper::FormatTimeSpanMS);
OFFER(Helper::FormatTimeSpanMSM);
OFFER(Helper::FormatTimeSpanHM);
OFFER(Helper::FormatTimeSpanHMS);
OFFER(Helper::FormatAllTime);
OFFER(Helper::FromateTimeSpan_DH_HM_MS_zh);
OFFER(Helper::FormatThreeUnit);
OFFER(Helper::FormatThreeUnitDHM);
OFFER(Helper::FormatDayORHM);
OFFER(Helper::FormatDayORHM2);
OFFER(Helper::FormatShortTimeSpan);
OFFER(Helper::FormatCountDown);
OFFER(Helper::ConvertTimeToTS);
OFFER(Helper::ConvertTimeToString);
OFFER(Helper::FormatTimeToLong);
OFFER(Helper::GrayBuilding);
OFFER(Helper::ResetTransform);
OFFER(Helper::SetObjectLayermake);
// Takes a vector in place of the span, which only refers to numbers that someone else must hold;
// the vector holds them during the call.
OFFER_AS("Helper::getRandomValuefromweights",
         [](const std::vector<int>& weights) { return Helper::getRandomValuefromweights(weights); });
