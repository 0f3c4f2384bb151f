/*
 * Turns messages into compact JSON and back, guided by the field table of each record type. A
 * field has no name on the wire: its key follows from its place in the table, so both ends need
 * the same fields in the same order. Nested records make the field helpers and Codec call each
 * other until the whole tree is done. MsgHelper puts a payload into an envelope with its command;
 * on the way back, PeekMsg opens the envelope and DecodeMsg builds the reply from command and
 * content. The Base64 scrambling is a separate step that callers apply themselves.
 */
#include "common/wire/codec.h"

#include <array>
#include <charconv>
#include <stdexcept>

#include "engine/base/hash.h"
#include "engine/base/random.h"
#include "engine/base/utf.h"

using engine::Field;
using engine::MessageType;
using engine::RecordType;

namespace {

// Index of the first key for a message's own fields. The keys before it are used for the fields that all messages have.
constexpr size_t requestKeys = 1, replyKeys = 4;

// Index 0 to 24 gives "b" to "z", 25 gives "a1", 26 gives "a2"; a bare "a" is not used. The table
// is built on the first call and has room for a reply with engine::maxFields fields of its own.
// Beyond that, at() throws.
const std::string& keyAt(size_t place) {
    static const std::array<std::string, replyKeys + engine::maxFields> keys = [] {
        std::array<std::string, replyKeys + engine::maxFields> all;
        for (size_t i = 0; i < all.size(); ++i)
            all[i] = i < 25 ? std::string(1, static_cast<char>('b' + i)) : "a" + std::to_string(i - 24);
        return all;
    }();
    return keys.at(place);
}

void writeInt(std::string& out, int value) {
    // The longest int, -2147483648, takes 11 characters, so to_chars always has enough room.
    char buffer[16];
    out.append(buffer, std::to_chars(buffer, buffer + sizeof buffer, value).ptr);
}

void writeKey(std::string& out, std::string_view key) {
    // Only an object that was just opened ends in "{", since a text value ends in its closing
    // quote. The caller must have written that brace already, because back() needs a non-empty
    // string.
    if (out.back() != '{') out += ',';
    out += '"';
    out += key;
    out += "\":";
}

// Calls write once for each index, and write has to append exactly one JSON value.
template <class Write>
void writeList(std::string& out, size_t count, Write write) {
    out += '[';
    for (size_t i = 0; i < count; ++i) {
        if (i > 0) out += ',';
        write(i);
    }
    out += ']';
}

void writeFields(const RecordType& type, const void* record, size_t firstKey, std::string& out) {
    for (const Field* field = type.fields; field->name; ++field) {
        // The key counts places in the table, not fields written. If the second of a reply's three
        // fields is 0, the other two still get "f" and "h".
        const std::string& key = keyAt(firstKey + static_cast<size_t>(field - type.fields));
        switch (field->kind) {
            case Field::Int:
                // Zero and empty text are left out to save space, and the reader then leaves the
                // member as it was.
                if (const int value = field->number(record)) {
                    writeKey(out, key);
                    writeInt(out, value);
                }
                break;
            case Field::Text:
                if (const auto& text = field->valueIn<std::string>(record); !text.empty()) {
                    writeKey(out, key);
                    engine::appendJsonString(out, text);
                }
                break;
            case Field::IntList: {
                const auto& list = field->valueIn<std::vector<int>>(record);
                // Lists and nested records are written even when they are empty.
                writeKey(out, key);
                writeList(out, list.size(), [&](size_t i) { writeInt(out, list[i]); });
                break;
            }
            case Field::TextList: {
                const auto& list = field->valueIn<std::vector<std::string>>(record);
                writeKey(out, key);
                writeList(out, list.size(), [&](size_t i) { engine::appendJsonString(out, list[i]); });
                break;
            }
            case Field::Record:
                writeKey(out, key);
                Codec::EncodeRecord(field->record(), static_cast<const char*>(record) + field->offset, out);
                break;
            case Field::RecordList: {
                const RecordType& inner = field->record();
                const void* list = static_cast<const char*>(record) + field->offset;
                writeKey(out, key);
                writeList(out, field->list->count(list),
                          [&](size_t i) { Codec::EncodeRecord(inner, field->list->at(list, i), out); });
                break;
            }
        }
    }
}

// Finds the field table for a command. A missing registration is a programming error, hence an
// exception instead of a result to check.
const RecordType& typeOf(int command) {
    const MessageType* entry = MessageType::find(command);
    if (!entry) throw std::logic_error("the class of message " + std::to_string(command) + " has no REGISTER_MESSAGE");
    return entry->type();
}

constexpr size_t noKey = ~size_t{0};

// Returns the index of a key. This is the reverse of keyAt().
size_t keyIndex(std::string_view key) {
    if (key.size() == 1 && key[0] >= 'b' && key[0] <= 'z') return static_cast<size_t>(key[0] - 'b');
    size_t number = 0;
    // A leading zero is refused, so that "a1" is the only spelling of index 25.
    if (key.size() < 2 || key[0] != 'a' || key[1] == '0') return noKey;
    const auto [rest, error] = std::from_chars(key.data() + 1, key.data() + key.size(), number);
    // The digits must reach the end of the key: "a12" gives 36, but "a12x" gives noKey.
    return error == std::errc() && rest == key.data() + key.size() ? number + 24 : noKey;
}

// Returns whether the keys are in the order of the fields, each at most once.
bool isInOrder(const std::vector<JsonData::Member>& members) {
    size_t next = 0;
    for (const JsonData::Member& member : members) {
        const size_t place = keyIndex(member.first);
        // Keys of another form, such as "_2", do not affect the order.
        if (place == noKey) continue;
        // Catches duplicates too: after "b", next is 1, and a second "b" has index 0.
        if (place < next) return false;
        next = place + 1;
    }
    return true;
}

bool isScalar(const JsonData& value) {
    return value.kind() == JsonData::Kind::Number || value.kind() == JsonData::Kind::Text ||
           value.kind() == JsonData::Kind::Bool;
}

// On failure, into keeps its old value.
bool readInt(const JsonData& value, int& into) {
    const auto number = value.toInt();
    if (number) into = *number;
    return number.has_value();
}

// Accepts numbers and booleans as text as well, but no null, list or object.
bool readText(const JsonData& value, std::string& into) {
    if (!isScalar(value)) return false;
    into = value.text();
    return true;
}

// Appends to the list without clearing it. Items read before a wrong one stay in it.
template <class T>
bool readList(const JsonData& value, std::vector<T>& into, bool (*read)(const JsonData&, T&)) {
    if (!value.isArray()) return false;
    for (const JsonData& item : value.items()) {
        T one{};
        if (!read(item, one)) return false;
        into.push_back(std::move(one));
    }
    return true;
}

bool readField(const JsonData& value, const Field& field, void* record) {
    switch (field.kind) {
        case Field::Int:
            if (const auto number = value.toInt()) {
                field.setNumber(record, *number);
                return true;
            }
            return false;
        case Field::Text:
            return readText(value, field.valueIn<std::string>(record));
        case Field::IntList:
            return readList(value, field.valueIn<std::vector<int>>(record), readInt);
        case Field::TextList:
            return readList(value, field.valueIn<std::vector<std::string>>(record), readText);
        case Field::Record:
            // Null counts as a wrong value and stops the caller. The result of DecodeRecord is not
            // passed on, so a fault inside the nested record does not keep the fields after it
            // from being read.
            if (value.isNull()) return false;
            Codec::DecodeRecord(value, field.record(), static_cast<char*>(record) + field.offset);
            return true;
        case Field::RecordList: {
            if (!value.isArray()) return false;
            const RecordType& inner = field.record();
            void* list = static_cast<char*>(record) + field.offset;
            field.list->reserve(list, value.items().size());
            // Appends a record for each item, even if DecodeRecord rejects it, so positions match
            // those in the JSON.
            for (const JsonData& item : value.items()) Codec::DecodeRecord(item, inner, field.list->append(list));
            return true;
        }
    }
    return false;
}

// Reads the fields in their declared order, not in the order of the JSON. If a value is wrong, the fields before it
// have been read, and those after it are unchanged.
bool readFields(const JsonData& json, const RecordType& type, void* record, size_t firstKey) {
    const Field* field = type.fields;
    // With keys out of order or repeated, each field is looked up by its key. Otherwise one pass
    // over the members is enough.
    if (!isInOrder(json.members())) {
        for (size_t place = firstKey; field->name; ++field, ++place) {
            const JsonData* value = json.find(keyAt(place));
            if (value && !readField(*value, *field, record)) return false;
        }
        return true;
    }
    size_t next = firstKey;
    for (const JsonData::Member& member : json.members()) {
        const size_t place = keyIndex(member.first);
        if (place == noKey || place < firstKey) continue;
        // Keeps field and next in step, so that next is the key index of the current field. In a
        // reply with "f" and "h", this skips the field for "g", which keeps its value.
        for (; next < place && field->name; ++next) ++field;
        // Keys past the last field are ignored, so a message with extra fields at the end can
        // still be read.
        if (!field->name) return true;
        if (!readField(member.second, *field, record)) return false;
    }
    return true;
}

}  // namespace

void Codec::EncodeRecord(const RecordType& type, const void* record, std::string& out) {
    out += '{';
    writeFields(type, record, 0, out);
    out += '}';
}

// False means that json is no object or that a value was wrong; in the second case the record may
// be partly filled.
bool Codec::DecodeRecord(const JsonData& json, const RecordType& type, void* record) {
    if (!json.isObject()) return false;
    return readFields(json, type, record, 0);
}

// The three common values are written even if they are 0. Sequence 7, command 100, time 0 and a
// first field of 5 give {"_0":7,"_1":100,"_2":0,"c":5}.
std::string Codec::EncodeRequest(const HttpMsgRqstBase& request) {
    std::string out = "{\"_0\":" + std::to_string(request.msgSeq) + ",\"_1\":" + std::to_string(request.GetCMD()) +
                      ",\"_2\":" + std::to_string(request.lastTs);
    writeFields(typeOf(request.GetCMD()), &request, requestKeys, out);
    return out + "}";
}

// The caller must already have created the class that fits the command, because GetCMD() selects
// the field table. "_0" and "_1" are not read here.
bool Codec::DecodeRequest(const JsonData& json, HttpMsgRqstBase& request) {
    if (!json.isObject()) return false;
    if (const JsonData* value = json.find("_2"); value && !readInt(*value, request.lastTs)) return false;
    return readFields(json, typeOf(request.GetCMD()), &request, requestKeys);
}

// The common values take "c", "d" and "e" and are omitted when zero or empty, so the reply's own
// fields start at "f".
std::string Codec::EncodeReply(const HttpMsgRspdBase& reply) {
    std::string out = "{";
    if (reply.errorCode != 0) {
        writeKey(out, "c");
        writeInt(out, reply.errorCode);
    }
    if (reply.timestamp != 0) {
        writeKey(out, "d");
        writeInt(out, reply.timestamp);
    }
    if (!reply.message.empty()) {
        writeKey(out, "e");
        engine::appendJsonString(out, reply.message);
    }
    writeFields(typeOf(reply.GetCMD()), &reply, replyKeys, out);
    return out + "}";
}

// Reads the common values first, so the error code is available even if one of the reply's own
// fields turns out wrong.
bool Codec::DecodeReply(const JsonData& json, HttpMsgRspdBase& reply) {
    if (!json.isObject()) return false;
    if (const JsonData* value = json.find("c"); value && !readInt(*value, reply.errorCode)) return false;
    if (const JsonData* value = json.find("d"); value && !readInt(*value, reply.timestamp)) return false;
    if (const JsonData* value = json.find("e"); value && !readText(*value, reply.message)) return false;
    return readFields(json, typeOf(reply.GetCMD()), &reply, replyKeys);
}

// Works like writeFields(), but uses the real field names and also writes zeros and empty texts,
// so the result shows the complete record. The decoders here cannot read it back.
static void nameFields(const RecordType& type, const void* record, std::string& out) {
    for (const Field* field = type.fields; field->name; ++field) {
        writeKey(out, field->name);
        switch (field->kind) {
            case Field::Int:
                writeInt(out, field->number(record));
                break;
            case Field::Text:
                engine::appendJsonString(out, field->valueIn<std::string>(record));
                break;
            case Field::IntList: {
                const auto& list = field->valueIn<std::vector<int>>(record);
                writeList(out, list.size(), [&](size_t i) { writeInt(out, list[i]); });
                break;
            }
            case Field::TextList: {
                const auto& list = field->valueIn<std::vector<std::string>>(record);
                writeList(out, list.size(), [&](size_t i) { engine::appendJsonString(out, list[i]); });
                break;
            }
            case Field::Record:
                Codec::NameRecord(field->record(), static_cast<const char*>(record) + field->offset, out);
                break;
            case Field::RecordList: {
                const RecordType& inner = field->record();
                const void* list = static_cast<const char*>(record) + field->offset;
                writeList(out, field->list->count(list),
                          [&](size_t i) { Codec::NameRecord(inner, field->list->at(list, i), out); });
                break;
            }
        }
    }
}

void Codec::NameRecord(const RecordType& type, const void* record, std::string& out) {
    out += '{';
    nameFields(type, record, out);
    out += '}';
}

std::string Codec::GetJsonParams(const HttpMsgRqstBase& request) {
    std::string out = "{\"msgSeq\":" + std::to_string(request.msgSeq) +
                      ",\"wCmd\":" + std::to_string(request.GetCMD()) + ",\"lastTs\":" + std::to_string(request.lastTs);
    nameFields(typeOf(request.GetCMD()), &request, out);
    return out + "}";
}

// Puts a marker letter in front of the Base64 text and again after as many characters as the
// letter says. "Hi" is "SGk=" in Base64; with before at 2 the marker is "c" and the result
// "cSGck=".
std::string MsgHelper::EncodeBase64String(std::string_view text) {
    const std::string plain = engine::toBase64(text);
    const auto before = static_cast<size_t>(engine::randomInt(1, 8));
    const char marker = static_cast<char>('a' + before);
    // The text is too short for a second marker. The decoder notices this from the length.
    if (plain.size() <= before) return marker + plain;
    return marker + plain.substr(0, before) + marker + plain.substr(before);
}

static bool isUtf8(std::string_view text) {
    for (size_t at = 0; at < text.size();) {
        if (static_cast<unsigned char>(text[at]) < 0x80) {
            ++at;
            continue;
        }
        const size_t begin = at;
        // 0xFFFD is both the sign of a malformed sequence and a character that a text may really
        // contain. Only the bytes EF BF BD are the real character.
        if (engine::nextCharacter(text, at) == 0xFFFD && text.substr(begin, at - begin) != "\xEF\xBF\xBD") return false;
    }
    return true;
}

// Returns empty text for malformed Base64 and for bytes that are not UTF-8, so callers cannot tell
// these from an empty message.
std::string MsgHelper::DecodeBase64String(std::string_view scrambled) {
    if (scrambled.empty()) return {};
    const int second = static_cast<unsigned char>(scrambled[0]) - 96;
    std::string plain(scrambled.substr(1));
    // The first letter gives the place of the second marker, counted from 1: "c" gives 3, so
    // "SGck=" loses its third character. In "eSGk=" the place is 5, past the 4 characters left,
    // and nothing is removed.
    if (second >= 1 && static_cast<size_t>(second) <= plain.size()) plain.erase(static_cast<size_t>(second) - 1, 1);
    std::string text = engine::fromBase64(plain).value_or("");
    return isUtf8(text) ? text : "";
}

// The payload goes in as a JSON string, not as an object, so its quotes are escaped and the
// receiver parses twice.
std::string MsgHelper::EncodeMsg(int command, std::string_view payload) {
    std::string out = "{\"c\":" + std::to_string(command) + ",\"r\":";
    engine::appendJsonString(out, payload);
    return out + "}";
}

bool MsgHelper::PeekMsg(const JsonData& envelope, int& command, std::string& content) {
    const JsonData* c = envelope.find("c");
    const JsonData* r = envelope.find("r");
    // On failure, command and content are both unchanged.
    if (!c || !r || !readInt(*c, command)) return false;
    content = r->text();  // empty for a JSON object, because the content must be a text
    return true;
}

// Returns null for a command that the factory does not know and for content that is not valid
// JSON.
std::unique_ptr<HttpMsgRspdBase> MsgHelper::DecodeMsg(int command, const std::string& content) {
    if (!MsgObjectFactory::ContainsCMD(command)) return nullptr;
    std::string fault;
    const JsonData payload = JsonData::parse(content, fault);
    if (!fault.empty()) return nullptr;
    std::unique_ptr<HttpMsgRspdBase> reply = MsgObjectFactory::createRspdMsgObjectByCommand(command);
    // The result is not checked: a reply with a wrong value is still returned, filled up to that
    // value.
    Codec::DecodeReply(payload, *reply);
    return reply;
}
