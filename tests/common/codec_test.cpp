/*
 * Pins down the text format of requests, replies and round events, mostly by comparing exact JSON.
 * Fields have no names on the wire but keys by position: plain records start at "b", requests at
 * "c" after three header members, and replies at "f" after "c", "d" and "e". A second form with
 * the field names is checked beside it. EveryClass then fills each class in the command table,
 * encodes it, decodes it into a fresh copy and compares the texts. The last tests cover the layers
 * around a message, namely the scrambled base64 text and the envelope with command and payload.
 */
#include "common/wire/codec.h"

#include <gtest/gtest.h>

#include <set>

#include "common/messages/player.h"
#include "common/messages/server.h"
#include "common/messages/shop.h"
#include "common/messages/social.h"
#include "common/messages/tables.h"
#include "common/round/records.h"
#include "tests/common/fill.h"

using engine::RecordType;

// A fault fails the test but does not end it, so the caller goes on with whatever value the parser
// returned.
static JsonData parsed(std::string_view text) {
    std::string fault;
    JsonData value = JsonData::parse(text, fault);
    EXPECT_EQ(fault, "") << text;
    return value;
}

// Returns an encoded request without its number, which depends on the requests before it.
static std::string encodedWithoutNumber(const HttpMsgRqstBase& request) {
    // For request number 12, the text {"_0":12,"_1":10094,"_2":0} is cut to ,"_1":10094,"_2":0}
    // and so starts with a comma.
    const std::string text = Codec::EncodeRequest(request), number = "{\"_0\":" + std::to_string(request.msgSeq);
    EXPECT_TRUE(text.starts_with(number)) << text;
    return text.substr(number.size());
}

TEST(Codec, RequestsOmitZerosAndEmptyTexts) {
    CG_Heartbeat_Rqst heartbeat;
    EXPECT_EQ(encodedWithoutNumber(heartbeat), R"(,"_1":10094,"_2":0})");
    heartbeat.heartbeat = 3;
    EXPECT_EQ(encodedWithoutNumber(heartbeat), R"(,"_1":10094,"_2":0,"c":3})");
    heartbeat.heartbeat = 0;
    heartbeat.friendBattle = -1;
    heartbeat.guideId = "g\"1";
    // Keys belong to positions, not to the fields that are present. The omitted fields leave gaps,
    // so friendBattle keeps "e" and guideId keeps "f". The header is exempt from omission and
    // writes "_2":0.
    EXPECT_EQ(encodedWithoutNumber(heartbeat), R"(,"_1":10094,"_2":0,"e":-1,"f":"g\"1"})");
    // The form with names also lists fields that were not set.
    EXPECT_EQ(parsed(Codec::GetJsonParams(CG_GM_Cmd_Rqst())).members().back().first, "command");
}

TEST(Codec, RequestsAreNumberedWhenCreated) {
    const CG_Ping_Rqst first;
    const auto second = MsgObjectFactory::createRqstMsgObjectByCommand(10080);
    // The number is taken in the constructor, whether the class is named directly or made by the
    // factory. Encoding takes none, so sending the same request again repeats its number.
    EXPECT_EQ(second->msgSeq, first.msgSeq + 1);
    EXPECT_EQ(Codec::EncodeRequest(first), Codec::EncodeRequest(first));
}

TEST(Codec, RecordsAlwaysWriteListsAndRecords) {
    // An empty record or list is written as {} or [], while the zero field between them is left
    // out, which is why "c" is missing.
    EXPECT_EQ(Codec::Encode(RoundEvent_HeroAppear()), R"({"b":{},"d":{}})");
    EXPECT_EQ(Codec::Encode(RoundEvent_SpriteFill()), R"({"b":[]})");
    EXPECT_EQ(Codec::Encode(RoundEvent_Cleavage()), R"({"e":{},"f":[]})");
    RoundData round;
    EXPECT_EQ(Codec::Encode(round), "{}");
    round.roundId = -1;
    EXPECT_EQ(Codec::Encode(round), R"({"b":-1})");
    EXPECT_EQ(Codec::GetJsonData(ChangePosition()), R"({"fromXY":"","toXY":""})");
}

TEST(Codec, ListsOfTextsAreSupported) {
    // The order in FIELDS decides the keys: friends becomes "b" and day becomes "c". Reordering
    // them would change the format.
    struct Book {
        std::vector<std::string> friends;
        int day = 0;
        FIELDS(Book, friends, day)
    };
    Book book{{"Ann", "", "\"B\""}, 3}, copy;
    // An empty text is kept inside a list, because leaving it out would move the elements behind
    // it.
    EXPECT_EQ(Codec::Encode(book), R"({"b":["Ann","","\"B\""],"c":3})");
    EXPECT_TRUE(Codec::Decode(parsed(Codec::Encode(book)), copy));
    EXPECT_EQ(copy.friends, book.friends);
    EXPECT_EQ(copy.day, 3);
    EXPECT_EQ(Codec::GetJsonData(book), R"({"friends":["Ann","","\"B\""],"day":3})");
    // Neither a single text in place of the list nor an object as an element is converted. Both
    // make decoding fail.
    EXPECT_FALSE(Codec::Decode(parsed(R"({"b":"Ann"})"), copy));
    EXPECT_FALSE(Codec::Decode(parsed(R"({"b":[{}]})"), copy));
}

// Enums are sent as numbers. A number without a name is kept, too.
TEST(Codec, EnumsAreSentAsNumbers) {
    struct Typed {
        EMailStatus status = EMailStatus::Unread;
        int next = 0;
        FIELDS(Typed, status, next)
    };
    // Has the same fields as Typed but with a plain int, so its text is the reference for how the
    // enum must be written.
    struct Plain {
        int status = 0, next = 0;
        FIELDS(Plain, status, next)
    };
    // Zero is not written at all, so that case also proves that the default value Unread is 0. The
    // largest int must pass through unchanged.
    for (const int number : {0, 3, 99, 77, -1, 2147483647}) {
        const Plain plain{number, 5};
        const std::string text = Codec::Encode(plain);
        Typed typed;
        ASSERT_TRUE(Codec::Decode(parsed(text), typed)) << text;
        EXPECT_EQ(typed.status, EMailStatus{number});
        EXPECT_EQ(typed.next, 5);
        EXPECT_EQ(Codec::Encode(typed), text);
        EXPECT_EQ(Codec::GetJsonData(typed), Codec::GetJsonData(plain));
    }
}

TEST(Codec, DecodingStopsAtTheFirstInvalidValue) {
    // What the record holds after decoding, including after a failure: fields read before the
    // invalid value keep what they got, and later ones keep their defaults. "Before" means the
    // order of the fields. In {"e":"me","b":2147483648} the number does not fit into an int, and
    // "e" is not read although it comes first in the text. Numbers in quotes and texts given as
    // numbers are converted, and unknown keys are ignored.
    const struct {
        const char* json;
        bool isValid;
        int roundId;
        ERoundState roundState;
        const char* userId;
    } cases[] = {{R"({})", true, 0, {}, ""},
                 {R"({"b":"7","e":12,"zz":null})", true, 7, {}, "12"},
                 {R"({"b":7,"c":1.5,"e":"me"})", false, 7, {}, ""},
                 {R"({"e":"me","b":2147483648})", false, 0, {}, ""},
                 {R"({"b":7,"c":2,"e":null})", false, 7, ERoundState::RoundEnd, ""},
                 {R"([7])", false, 0, {}, ""},
                 {"null", false, 0, {}, ""}};
    for (const auto& one : cases) {
        RoundData round;
        EXPECT_EQ(Codec::Decode(parsed(one.json), round), one.isValid) << one.json;
        EXPECT_EQ(round.roundId, one.roundId) << one.json;
        EXPECT_EQ(round.roundState, one.roundState) << one.json;
        EXPECT_EQ(round.roundUserId, one.userId) << one.json;
    }
}

TEST(Codec, ErrorsInNestedRecordsDoNotAffectOthers) {
    DestructionSkill skill;
    // The null becomes a record with default values. The second element keeps "2_2" and stops at
    // the invalid "c", so its "d" is not read. Neither makes the outer record fail.
    const JsonData json = parsed(R"({"b":"1_1","c":[null,{"b":"2_2","c":"x","d":1}]})");
    EXPECT_TRUE(Codec::Decode(json, skill));
    // Decoding adds to lists and does not clear them, so reading the same text twice gives four
    // elements. Use a new object for each message.
    EXPECT_TRUE(Codec::Decode(json, skill));
    ASSERT_EQ(skill.atkList.size(), 4u) << "lists grow with each reading";
    EXPECT_EQ(skill.atkList[0].atkHeroXy, "");
    EXPECT_EQ(skill.atkList[1].atkHeroXy, "2_2");
    EXPECT_EQ(skill.atkList[1].atkHeroIsDie, 0);
    // A list field that holds no list is an error of the outer record itself, unlike a bad
    // element.
    EXPECT_FALSE(Codec::Decode(parsed(R"({"c":{}})"), skill));
}

TEST(Codec, ReplyFieldsFollowTheHeader) {
    GC_User_Data_Rspd reply;
    // The letters from "f" to "z" cover 21 fields. The 22nd has the key "a1", so "a6" is the 26th.
    EXPECT_TRUE(Codec::DecodeReply(
        parsed(R"({"c":2,"d":1600000000,"e":"no","f":"Ann","z":5,"a1":6,"a5":[{"b":1}],"a6":"9"})"), reply));
    EXPECT_EQ(reply.errorCode, 2);
    EXPECT_EQ(reply.serverTime(), 1600000000);
    EXPECT_EQ(reply.message, "no");
    EXPECT_EQ(reply.nickName, "Ann");
    EXPECT_EQ(reply.adLotteryRefreshCommonCount, 5);
    EXPECT_EQ(reply.adLotteryRefreshHighCount, 6);
    EXPECT_EQ(reply.guideList.size(), 1u);
    EXPECT_EQ(reply.guildCoin, 9);
}

// Encodes and decodes every class of the command table, with all its fields filled.
class EveryClass : public testing::Test {
  protected:
    // Encodes a record, decodes the copy and compares both. The keys must be those of the fields, in their order.
    void roundTrip(const RecordType& type, const void* record, void* copy) {
        std::string text, again, named, namedAgain;
        Codec::EncodeRecord(type, record, text);
        const JsonData json = parsed(text);
        // The copy has to be newly made, because leftover list elements would make the second text
        // longer.
        EXPECT_TRUE(Codec::DecodeRecord(json, type, copy)) << type.name;
        Codec::EncodeRecord(type, copy, again);
        EXPECT_EQ(text, again) << type.name;
        Codec::NameRecord(type, record, named);
        Codec::NameRecord(type, copy, namedAgain);
        EXPECT_EQ(named, namedAgain) << type.name;
        // Passes the letters that are free for this kind of record. Requests and replies start
        // later in the alphabet because of their headers.
        checkKeys(json.members(), type, "bcdefghijklmnopqrstuvwxyz");
    }
    void checkKeys(std::vector<JsonData::Member> members, const RecordType& type, std::string letters) {
        size_t index = 0;
        // The table of fields ends with an entry whose name is null.
        for (const engine::Field* field = type.fields; field->name; ++field, ++index) {
            // With the 25 letters from "b" on, index 24 gives "z" and index 25 gives "a1".
            const std::string key =
                index < letters.size() ? letters.substr(index, 1) : "a" + std::to_string(index - letters.size() + 1);
            // Stops before reading past the end. It also fails if a field was left out as zero, so
            // the record must have been filled.
            ASSERT_LT(index, members.size()) << type.name;
            EXPECT_EQ(members[index].first, key) << type.name << "." << field->name;
            if (field->record) classes.insert(field->record().name);
        }
        // The other direction: the text may not have more members than the record has fields.
        EXPECT_EQ(index, members.size()) << type.name;
        classes.insert(type.name);
    }
    // Names of all classes seen so far, collected by checkKeys and counted at the end of the test.
    std::set<std::string> classes;
    int next = 1;
};

TEST_F(EveryClass, CanBeEncodedAndDecoded) {
    for (const int command : MsgObjectFactory::RequestCommands()) {
        const auto request = MsgObjectFactory::createRqstMsgObjectByCommand(command);
        const auto copy = MsgObjectFactory::createRqstMsgObjectByCommand(command);
        const RecordType& type = engine::MessageType::find(command)->type();
        EXPECT_EQ(request->GetCMD(), command);
        fill(type, request.get(), next);
        request->lastTs = next++;
        const JsonData json = parsed(Codec::EncodeRequest(*request));
        EXPECT_TRUE(Codec::DecodeRequest(json, *copy)) << type.name;
        // Each request gets its own number when it is created, so the copy takes over the first
        // one's before the texts are compared.
        copy->msgSeq = request->msgSeq;
        EXPECT_EQ(Codec::EncodeRequest(*request), Codec::EncodeRequest(*copy)) << type.name;
        EXPECT_EQ(Codec::GetJsonParams(*request), Codec::GetJsonParams(*copy)) << type.name;
        checkKeys({json.members().begin() + 3, json.members().end()}, type, "cdefghijklmnopqrstuvwxyz");
    }
    for (const int command : MsgObjectFactory::ReplyCommands()) {
        const auto reply = MsgObjectFactory::createRspdMsgObjectByCommand(command);
        const RecordType& type = engine::MessageType::find(command)->type();
        EXPECT_EQ(reply->GetCMD(), command);
        fill(type, reply.get(), next);
        // The header needs values other than zero, as the check below skips exactly three members.
        reply->errorCode = reply->timestamp = next++;
        reply->message = "m";
        const std::string text = Codec::EncodeReply(*reply);
        const auto copy = MsgHelper::DecodeMsg(command, text);
        ASSERT_TRUE(copy) << type.name;
        EXPECT_EQ(Codec::EncodeReply(*copy), text) << type.name;
        const JsonData json = parsed(text);
        checkKeys({json.members().begin() + 3, json.members().end()}, type, "fghijklmnopqrstuvwxyz");
    }
    // Types below 100 are round events. Not every number is in use.
    for (int eventType = 1; eventType < 100; ++eventType) {
        const engine::MessageType* entry = engine::MessageType::find(eventType);
        if (!entry) continue;
        // make() hands over an untyped object, which must be given back to free() of the same
        // entry.
        void* record = entry->make();
        void* copy = entry->make();
        fill(entry->type(), record, next);
        roundTrip(entry->type(), record, copy);
        entry->free(record);
        entry->free(copy);
    }
    // Classes that are in no message.
    RoundEvent_RemoveVertical removed, removedCopy;
    fill(removed.recordType(), &removed, next);
    roundTrip(removed.recordType(), &removed, &removedCopy);
    WorldParItem item, itemCopy;
    fill(item.recordType(), &item, next);
    roundTrip(item.recordType(), &item, &itemCopy);

    // The loops above can't notice a class that is missing from the table. These lower limits do.
    EXPECT_GE(MsgObjectFactory::RequestCommands().size(), 158u);
    EXPECT_GE(MsgObjectFactory::ReplyCommands().size(), 176u);
    EXPECT_GE(classes.size(), 400u);
}

TEST(CommandTable, DistinguishesRequestsAndReplies) {
    EXPECT_TRUE(MsgObjectFactory::ContainsCMD(10081));
    EXPECT_FALSE(MsgObjectFactory::ContainsCMD(10080)) << "a request";
    // The table also holds requests and round events, but ContainsCMD() accepts only replies.
    EXPECT_FALSE(MsgObjectFactory::ContainsCMD(7)) << "a round event";
    try {
        MsgObjectFactory::createRspdMsgObjectByCommand(10609);
        FAIL();
    } catch (const std::invalid_argument& fault) {
        EXPECT_STREQ(fault.what(), "count not find msg object for 10609");
    }
    EXPECT_THROW(MsgObjectFactory::createRqstMsgObjectByCommand(10081), std::invalid_argument);
}

TEST(ScrambledTexts, AreBase64WithTwoMarkers) {
    // The first marker tells where the second one stands: "d" is three letters after "a", so index
    // 4 holds another "d". Without both, the base64 text eyJfMCI6MX0= is left.
    EXPECT_EQ(MsgHelper::DecodeBase64String("deyJdfMCI6MX0="), R"({"_0":1})");
    std::set<char> markers;
    // The marker is chosen at random. With 300 tries, all seven letters are practically certain to
    // turn up.
    for (int i = 0; i < 300; ++i) {
        const std::string text = MsgHelper::EncodeBase64String(R"({"_0":1})");
        ASSERT_EQ(text.size(), 14u);
        ASSERT_EQ(text[static_cast<size_t>(text[0] - 'a' + 1)], text[0]) << text;
        ASSERT_EQ(MsgHelper::DecodeBase64String(text), R"({"_0":1})");
        markers.insert(text[0]);
        // A short text has no second marker if the marker's position would be behind the end.
        const std::string brief = MsgHelper::EncodeBase64String("ab");
        // "ab" is YWI= in base64, five characters with the first marker. For "d" the second one
        // goes to index 4, before the "=". For "e" it would go to index 5, which is the end, so it
        // is left out.
        ASSERT_EQ(brief.size(), brief[0] >= 'e' ? 5u : 6u) << brief;
        ASSERT_EQ(MsgHelper::DecodeBase64String(brief), "ab");
    }
    EXPECT_EQ(std::string(markers.begin(), markers.end()), "bcdefgh");
}

TEST(ScrambledTexts, AreEmptyIfInvalid) {
    // Built by count, because a literal passed as a C string would end at its zero byte.
    const std::string zero(1, '\0');
    // Among them are plain JSON, base64 without markers (its first "e" would need another at index
    // 5, where "C" stands), and b/b/8=, whose markers fit but whose content is the bytes FF FF,
    // which are not UTF-8.
    for (const std::string& text : {std::string(), zero + "abcd", std::string("b"), std::string("{\"c\":1}"),
                                    std::string("eyJfMCI6MX0="), std::string("b/b/8="), std::string("b???b?")})
        EXPECT_EQ(MsgHelper::DecodeBase64String(text), "") << text;
}

TEST(Envelope, ContainsCommandAndPayload) {
    // The command may be a number or a number in quotes. A missing payload is an error, but one of
    // the wrong type only gives an empty content.
    const struct {
        const char* json;
        bool isValid;
        int command;
        const char* content;
    } cases[] = {{R"({"c":10603,"r":"{\"c\":0}"})", true, 10603, R"({"c":0})"},
                 {R"({"c":"10603","r":"{}"})", true, 10603, "{}"},
                 {R"({"c":10603,"r":{"c":0}})", true, 10603, ""},  // an object is no payload
                 {R"({"c":10603})", false, 0, ""},
                 {R"({"c":"x","r":"{}"})", false, 0, ""},
                 {R"([1])", false, 0, ""}};
    for (const auto& one : cases) {
        int command = 0;
        std::string content;
        EXPECT_EQ(MsgHelper::PeekMsg(parsed(one.json), command, content), one.isValid) << one.json;
        if (!one.isValid) continue;
        EXPECT_EQ(command, one.command);
        EXPECT_EQ(content, one.content);
    }
    // An empty text and an unknown command give no reply at all, so callers must check for null.
    EXPECT_EQ(MsgHelper::DecodeMsg(10603, ""), nullptr);
    EXPECT_EQ(MsgHelper::DecodeMsg(10609, "{}"), nullptr);
    const auto reply = MsgHelper::DecodeMsg(10603, "[]");
    ASSERT_TRUE(reply) << "delivered with what could be read";
    EXPECT_EQ(reply->errorCode, 0);
}
