#pragma once

#include <string>

#include "common/wire/message.h"
#include "engine/base/fields.h"
#include "engine/base/json.h"

using JsonData = engine::Json;

// How records travel: short keys in the order of the fields, "b" to "z", then "a1", "a2"...; numbers that are 0 and
// empty texts are left out, lists and nested records are always there. Reading accepts numbers as texts; the first
// value that can't be read ends it with false, and what was read until then stays.
struct Codec {
    static std::string EncodeRequest(const HttpMsgRqstBase& request);
    static std::string EncodeReply(const HttpMsgRspdBase& reply);
    static bool DecodeRequest(const JsonData& json, HttpMsgRqstBase& request);
    static bool DecodeReply(const JsonData& json, HttpMsgRspdBase& reply);

    template <class T>
    static std::string Encode(const T& record) {
        std::string out;
        EncodeRecord(T::recordType(), &record, out);
        return out;
    }
    template <class T>
    static bool Decode(const JsonData& json, T& record) {
        return DecodeRecord(json, T::recordType(), &record);
    }
    static void EncodeRecord(const engine::RecordType& type, const void* record, std::string& out);
    static bool DecodeRecord(const JsonData& json, const engine::RecordType& type, void* record);

    // Every field under its own name, for the log and for scripts.
    template <class T>
    static std::string GetJsonData(const T& record) {
        std::string out;
        NameRecord(T::recordType(), &record, out);
        return out;
    }
    static void NameRecord(const engine::RecordType& type, const void* record, std::string& out);
    static std::string GetJsonParams(const HttpMsgRqstBase& request);
};

// The texts around them: Base64 with two marker letters in it, and envelopes of a command id and the payload's text.
struct MsgHelper {
    static std::string EncodeBase64String(std::string_view text);
    // Empty for a text that isn't of this form.
    static std::string DecodeBase64String(std::string_view scrambled);
    static std::string EncodeMsg(int command, std::string_view payload);
    // False unless both parts are there.
    static bool PeekMsg(const JsonData& envelope, int& command, std::string& content);
    // Null for an unknown command or a payload that is no JSON; a reply that couldn't be read to its end is returned.
    static std::unique_ptr<HttpMsgRspdBase> DecodeMsg(int command, const std::string& content);
};
