/*
 * Checks the small helpers for text, numbers, time, paths, files and stored flags against fixed
 * examples. Most tests call static functions directly and compare the result. Those about time set
 * or advance the engine's clock first, and those about files work below the test's own folder. The
 * last test builds a small scene and needs no client, so it doesn't use the fixture.
 */
#include "client/core/helper.h"
#include "engine/scene/node.h"
#include "engine/scene/sprite.h"

#include <gmock/gmock.h>

#include <set>

#include "client/core/file_utils.h"
#include "client/core/player_prefs.h"
#include "client/core/time_utils.h"
#include "tests/client/client_test.h"

using testing::ElementsAre;

namespace {

class Helpers : public ClientTest {};

TEST_F(Helpers, FormatTimeSpans) {
    constexpr double day = 86400, hour = 3600, minute = 60;
    // The formats differ in small ways that the rows pin down. For 26 hours, one drops the full
    // day and writes 02:00, while another lets the hours grow to 26. FormatTimeSpanMS() doesn't
    // pad its minutes, yet writes 00:00 for a negative span. FormatThreeUnit() begins at the
    // largest unit in use and keeps zeros after it, as in 2h0m5s. FormatCountDown() is one step
    // ahead: 0 gives 1, and -0.5 gives 0.
    const struct {
        std::string (*write)(TimeSpan);
        double seconds;
        const char* text;
    } cases[] = {
        {Helper::FormatTimeSpanMS, 5 * minute + 7, "5:07"},
        {Helper::FormatTimeSpanMS, -1, "00:00"},
        {Helper::FormatTimeSpanMSM, 5 * minute + 7.31, "05:07:31"},
        {Helper::FormatTimeSpanHM, 26 * hour, "02:00"},
        {Helper::FormatTimeSpanHMS, 26 * hour, "26:00:00"},
        {Helper::FormatTimeSpanHMS, -1, "00:00:00"},
        {Helper::FormatAllTime, 3 * minute + 4, "03:04"},
        {Helper::FormatAllTime, 2 * hour + 3 * minute + 4, "02:03:04"},
        {Helper::FormatAllTime, day + 2 * hour, "1d 02:00:00"},
        {Helper::FromateTimeSpan_DH_HM_MS_zh, day + 5, "1d5s"},
        {Helper::FromateTimeSpan_DH_HM_MS_zh, 2 * hour + 3 * minute + 4, "2h3m"},
        {Helper::FormatThreeUnit, day + 2 * hour + 5, "1d2h0m"},
        {Helper::FormatThreeUnit, 2 * hour + 5, "2h0m5s"},
        {Helper::FormatThreeUnitDHM, 2 * hour + 5, "2h0m"},
        {Helper::FormatDayORHM, 2 * day + hour, "2d"},
        {Helper::FormatDayORHM, hour, "1h0m"},
        {Helper::FormatDayORHM2, hour + minute, "01:01"},
        {Helper::FormatShortTimeSpan, 90 * minute, "1h"},
        {Helper::FormatShortTimeSpan, 59, "59s"},
        {Helper::FormatShortTimeSpan, -1, "0s"},
        {Helper::FormatCountDown, 0, "1"},
        {Helper::FormatCountDown, -0.5, "0"},
    };
    for (const auto& one : cases) EXPECT_EQ(one.write(TimeSpan::seconds(one.seconds)), one.text) << one.seconds;
}

TEST_F(Helpers, ParseLists) {
    // Leading zeros, spaces and a plus sign are accepted in a number.
    EXPECT_THAT(Helper::StringParseToIntArray("01: +2:-3", ':'), ElementsAre(1, 2, -3));
    EXPECT_THAT(Helper::StringParseToIntArray("", ':'), ElementsAre());
    EXPECT_THAT(Helper::StringParseTofloatArray("1.5,2", ','), ElementsAre(1.5f, 2.f));
    // Empty parts are kept, also the one after the last separator, so this text gives four
    // entries.
    EXPECT_THAT(Helper::StrToStrArray("a,,b,", ','), ElementsAre("a", "", "b", ""));
    // One bad part makes the whole call throw instead of being skipped or read as 0. That includes
    // an empty part, a fraction and a number too large for an int.
    for (const char* broken : {"1::2", "1:", "1:x", "1.5", "99999999999", "--1"})
        EXPECT_THROW(Helper::StringParseToIntArray(broken, ':'), std::invalid_argument) << broken;
    EXPECT_THROW(Helper::StringParseTouintArray("-1", ':'), std::invalid_argument);
}

TEST_F(Helpers, FormatNumbersAndColours) {
    for (const auto& [number, text] : {std::pair(0, "0"), {999, "999"}, {12000, "12,000"}, {-1234567, "-1,234,567"}})
        EXPECT_EQ(Helper::GetMoneyStr(number), text);
    // Places up to 50 are shown exactly. Beyond that only a band is shown, and the pairs 99 and
    // 100, 499 and 500 mark where it changes.
    for (const auto& [place, text] :
         {std::pair(50, "50"), {51, "80+"}, {99, "80+"}, {100, "200+"}, {499, "200+"}, {500, "1000+"}})
        EXPECT_EQ(Helper::GetPlaceStr(place), text) << place;
    const engine::Color orange = Helper::GetColorByColorHex("#FF8000");
    // The input has no alpha digits, so the colour is opaque and FF is added when it is written.
    EXPECT_EQ(Helper::GetHexColorByColor(orange), "FF8000FF");
    EXPECT_EQ(Helper::GetHexColorByColor(Helper::GetColorByColorHex("")), "FFFFFFFF");
    EXPECT_THROW(Helper::GetColorByColorHex("#GG0000"), std::invalid_argument);
}

TEST_F(Helpers, ChooseRandomlyByWeight) {
    EXPECT_EQ(Helper::getRandomValuefromweights({}), -1);
    // Only indices 1 and 3 have a positive weight. Zero and negative weights must never be drawn,
    // and without a positive weight the result is -1.
    const int nothing[] = {0, 0}, some[] = {0, 5, -3, 5};
    EXPECT_EQ(Helper::getRandomValuefromweights(nothing), -1);
    std::set<int> drawn;
    // With two equal weights, a fair draw misses one of them in 200 tries with a chance of only 2
    // * 0.5^200, so the test doesn't fail by accident.
    for (int i = 0; i < 200; ++i) drawn.insert(Helper::getRandomValuefromweights(some));
    EXPECT_THAT(drawn, ElementsAre(1, 3));
}

TEST_F(Helpers, ServerTimeAdvancesInWholeSeconds) {
    while (engine::Clock::sinceStart() - std::floor(engine::Clock::sinceStart()) < 0.85) runFrame(0.1);
    // The loop above stops when at least 0.85 of the current second has passed. From there, 2.3
    // seconds cross three second boundaries: 0.85 + 2.3 = 3.15. The result is therefore 1003,
    // although only two full seconds went by. Without the loop it would depend on the moment the
    // test starts.
    TimeUtils::SetServerTime(1000);
    runFrame(2.3);
    EXPECT_EQ(TimeUtils::ServerTime(), 1003);
    engine::Clock::setUtcMilliseconds(5'000'000);  // changes of the device's clock don't matter
    EXPECT_EQ(TimeUtils::ServerTime(), 1003);
    // A server time of 0 means that none is known, and the device's clock is used.
    TimeUtils::SetServerTime(0);
    EXPECT_EQ(TimeUtils::ServerTime(), TimeUtils::DateTimeToUnixTimestamp(DateTime::Now()));
}

TEST_F(Helpers, ConvertDatesAndTimesOfDay) {
    const std::string clock = "{0:00}:{1:00}:{2:00}";
    EXPECT_EQ(TimeUtils::SecondsToTimeString(-5, clock), "00:00:00");
    // The hours don't wrap at 24: 25 * 3600 + 61 seconds are 25 hours, 1 minute and 1 second.
    EXPECT_EQ(TimeUtils::SecondsToTimeString(25 * 3600 + 61, clock), "25:01:01");
    EXPECT_EQ(TimeUtils::TimeStringToDateTime("9;30").ToString("HH:mm:ss"), "09:30:00");
    EXPECT_EQ(TimeUtils::DateStringToDateTime("20280229").ToString("yyyy-MM-dd"), "2028-02-29");
    // The text must be eight digits that form a real date. 2027 has no 29 February, unlike 2028
    // above, and the last text has eight characters but begins with a sign.
    for (const char* broken : {"20270229", "2027-1-1", "202701010", "", "+2027010"})
        EXPECT_THROW(TimeUtils::DateStringToDateTime(broken), std::invalid_argument) << broken;
    // The end lies before the start, so the span runs over midnight: 23:30 is inside and 21:00
    // outside.
    const DateTime evening = DateTime::Of(2027, 1, 1, 22), night = DateTime::Of(2027, 1, 1, 2);
    EXPECT_TRUE(TimeUtils::CheckCurrentTimeInTime(DateTime::Of(2027, 1, 1, 23, 30), evening, night));
    EXPECT_FALSE(TimeUtils::CheckCurrentTimeInTime(DateTime::Of(2027, 1, 1, 21), evening, night));
    // A span that starts and ends at the same value contains nothing, not even that value.
    EXPECT_FALSE(TimeUtils::CheckCurrentTimeInTime(5, 5, 5));
}

// The server sends the user id, which becomes a part of the path.
TEST_F(Helpers, AnUnsafeUserIdGetsNoMailFile) {
    EXPECT_EQ(PathUtil::MailFilePath("a-B_7"), folder + "/a-B_7_mail.ph");
    EXPECT_EQ(PathUtil::MailFilePath(""), folder + "/_mail.ph");
    // Dots, both kinds of slash, spaces and letters outside ASCII are refused. The caller gets an
    // empty path, which it must check for before using it.
    for (const char* id : {"../x", "a/b", "a\\b", "a.b", "a b", "\xC3\xA4"})
        EXPECT_EQ(PathUtil::MailFilePath(id), "") << id;
}

TEST_F(Helpers, StringAndByteHashesHaveDifferentFormats) {
    EXPECT_EQ(FileUtils::GetStringMD5(""), "d41d8cd98f00b204e9800998ecf8427e");
    // The digest above contains the bytes 00, 04 and 09. Written with one digit instead of two,
    // they leave 32 - 3 = 29 characters, so the two formats can't be compared with each other.
    EXPECT_EQ(FileUtils::GetBytesMD5("").size(), 29u);
    EXPECT_EQ(FileUtils::GetFileHash(folder + "/missing"), "");
    EXPECT_TRUE(hasLogged("missing"));
}

TEST_F(Helpers, CopyAFolderIntoAnother) {
    FileUtils::saveFileCheckDir("new", folder + "/from/deep/a");
    // The old text is longer than the new one, so a copy that failed to shorten the file would
    // leave its end behind.
    FileUtils::saveFileCheckDir("an older, longer text", folder + "/to/deep/a");
    FileUtils::saveFileCheckDir("kept", folder + "/to/b");
    FileUtils::CopyDirectory(folder + "/from", folder + "/to");
    EXPECT_EQ(FileUtils::loadTxtFile(folder + "/to/deep/a"), "new");
    EXPECT_EQ(FileUtils::loadTxtFile(folder + "/to/b"), "kept");
    // A file with only a UTF-8 byte order mark gives an empty text, while a missing file gives no
    // value at all.
    FileUtils::saveFileCheckDir("\xEF\xBB\xBF", folder + "/mark");
    EXPECT_EQ(FileUtils::loadTxtFile(folder + "/mark"), "");
    EXPECT_EQ(FileUtils::loadTxtFile(folder + "/none"), std::nullopt);
}

TEST_F(Helpers, DailyFlagsExpireTheNextDay) {
    using Flag = E_DailyFlag;
    const auto set = [](Flag flag) { return PlayerPrefsUtil::GetDailyFlag(flag); };
    engine::Clock::setUtcMilliseconds(1'700'000'000'000);
    PlayerPrefsUtil::SetDailyFlag(Flag::LackOfPower, true);
    PlayerPrefsUtil::SetDailyFlag(Flag::FightLimit, true);
    // The flag is set first, so that the check below shows it was cleared and not just never set.
    PlayerPrefsUtil::SetDailyFlag(Flag::FightLimit, false);
    EXPECT_TRUE(set(Flag::LackOfPower));
    EXPECT_FALSE(set(Flag::FightLimit));
    // The day is noted before the clock moves on. With it, the old flag can still be read at the
    // end: it expires because the day changes, not because it is deleted.
    const std::string day = DateTime::Now().ToString("yyyyMMdd");
    engine::Clock::setUtcMilliseconds(1'700'000'000'000 + 86'400'000);
    EXPECT_FALSE(set(Flag::LackOfPower));
    EXPECT_TRUE(PlayerPrefsUtil::GetDailyFlag(Flag::LackOfPower, day));
}

TEST(SceneLayers, ApplyOnlyToActiveNodes) {
    engine::Node* top = engine::Node::create("top");
    auto* own = top->addBehaviour<engine::Sprite>();
    auto* hidden = engine::Node::create("hidden", top)->addBehaviour<engine::Sprite>();
    hidden->node()->setActive(false);
    Helper::SetObjectLayermake(top, "Heroes");
    // An unknown layer name changes nothing, so the sprite keeps the layer from the call before.
    Helper::SetObjectLayermake(top, "Nowhere");
    EXPECT_EQ(own->layer, engine::SceneLayer::Heroes);
    EXPECT_EQ(hidden->layer, engine::SceneLayer::Default);
    top->destroy();
}

}  // namespace
