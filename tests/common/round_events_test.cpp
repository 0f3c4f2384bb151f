/*
 * Checks how cells and records of round events are read and which ones are refused. A table drives
 * ReadRoundEvent with records made by the message type that belongs to the event's number, and the
 * result must agree with the reason: it is empty exactly when the event plays. Further tests cover
 * the log line of a refusal and the names of event numbers.
 */
#include "common/round/round_events.h"

#include <gtest/gtest.h>

#include "engine/base/log.h"

TEST(RoundEvents, CellsOutsideTheBoardAreRefused) {
    // The first number goes from 0 to 4 and the second from 0 to 9, so mirroring the last cell
    // gives the first one.
    EXPECT_EQ(BoardCell::Parse("3_7"), (BoardCell{3, 7}));
    EXPECT_EQ(BoardCell::Parse("4_9")->mirrored(), (BoardCell{0, 0}));
    for (const char* text : {"", "5_0", "0_10", "-1_3", "3", "3_", "_3", "3_7 ", "3_7_1", "a_b", "99999999999_0"})
        EXPECT_FALSE(BoardCell::Parse(text)) << text;
    EXPECT_EQ(BoardCell::ParseList("0_0,1_1,2_2")->size(), 3u);
    // An empty text is a valid list without cells, but an empty or invalid entry refuses the whole
    // list.
    EXPECT_TRUE(BoardCell::ParseList("")->empty());
    for (const char* text : {",", "0_0,", "0_0,,1_1", "0_0,5_5"}) EXPECT_FALSE(BoardCell::ParseList(text)) << text;
}

TEST(RoundEvents, InvalidEventsAreSkipped) {
    // A single bad entry refuses the whole event: in the second AddBuffList, 1 needs no cell, but
    // 4 does.
    const struct {
        ERoundEventType type;
        const char* record;
        bool plays;
    } cases[] = {
        {ERoundEventType::MoveList, R"({"d":"0_0,1_1,2_2"})", true},
        {ERoundEventType::MoveList, R"({"d":"0_0,1_1,2_12"})", false},
        {ERoundEventType::MoveList, "0_0,1_1", false},
        {ERoundEventType::MoveList, "", false},
        {ERoundEventType::MoveList, R"({"b":"x"})", false},
        {ERoundEventType::HeroAppear, R"({"b":{"b":"5_5"}})", false},
        {ERoundEventType::SpriteFill, R"({"b":[{"b":"2_12","d":1}]})", true},  // the cells of SpriteFill aren't used
        {ERoundEventType::DestroySprite, R"({"b":5})", false},
        {ERoundEventType::Destruction, R"({"e":[{"b":"1_1","c":[{"b":"1_1"},{"b":"1_-1"}]}]})", false},
        {ERoundEventType::AddBuff, R"({"e":2,"f":"base"})", true},  // on a base
        {ERoundEventType::AddBuff, R"({"e":3})", true},
        {ERoundEventType::AddBuffList, R"({"e":[{"b":1},{"b":7},{"b":4,"c":"1_1"}]})", true},
        {ERoundEventType::AddBuffList, R"({"e":[{"b":1},{"b":4}]})", false},
        {ERoundEventType::AddBuff, R"({"f":"base"})", false},
        {ERoundEventType::AddBuff, R"({"e":0})", false},
        {ERoundEventType::NormalAtk, R"({"c":"1_1"})", false},  // there is no attacker
        {ERoundEventType::NormalAtk, R"({"b":"1_1"})", true},
        {ERoundEventType::HeroAppear, R"({"b":{"b":"1_1"}})", true},
        {ERoundEventType::HeroAppear, "{}", false},
        {ERoundEventType::HeroDisappear, R"({"d":"nowhere","e":"1_1"})", true},  // the attacker's cell isn't checked
        {ERoundEventType::HeroDisappear, "{}", true},                            // no hero disappears
        {ERoundEventType::AtkRandom, R"({"e":[]})", false},
        {ERoundEventType::AtkRandom, R"({"e":[{"b":"1_1","c":"2_8","d":7}]})", true},
    };
    for (const auto& one : cases) {
        const engine::MessageType* entry = engine::MessageType::find(static_cast<int>(one.type));
        // The memory has no static type, so entry->type() must go with it into ReadRoundEvent, and
        // the same entry must free it.
        void* record = entry->make();
        std::string why;
        EXPECT_EQ(ReadRoundEvent({one.type, one.record}, entry->type(), record, why), one.plays) << one.record;
        EXPECT_EQ(why.empty(), one.plays) << one.record;
        entry->free(record);
    }

    struct Lines {
        void add(const engine::LogLine& line) { texts.push_back(line.text); }
        std::vector<std::string> texts;
    } lines;
    engine::Log::lines().add({&lines, &Lines::add});
    RoundEvent_AtkRandom attack;
    // This overload returns no reason but logs it, with the number of the event type.
    EXPECT_FALSE(ReadRoundEvent({ERoundEventType::AtkRandom, "{}"}, attack));
    // The listener is a local variable, so the log must forget it before the test ends. The action
    // is found again because it has the same object and method.
    engine::Log::lines().remove({&lines, &Lines::add});
    EXPECT_EQ(lines.texts, std::vector<std::string>{"round event 23 is skipped: the attacker's cell is missing"});
}

TEST(RoundEvents, TypesHaveTheNamesThatScriptsUse) {
    // Numbers instead of enumerators tie each name to its value. The digits in a name needn't
    // match: 22 is Event19. A number without a name gives an empty text.
    EXPECT_EQ(RoundEventName(ERoundEventType{1}), "MoveList");
    EXPECT_EQ(RoundEventName(ERoundEventType{22}), "Event19");
    EXPECT_EQ(RoundEventName(ERoundEventType{99}), "GameOver");
    EXPECT_EQ(RoundEventName(ERoundEventType{42}), "");
    EXPECT_EQ(RoundEventName(ERoundEventType{10081}), "");
}
