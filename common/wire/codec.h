#pragma once

#include <string>

#include "common/wire/message.h"
#include "engine/base/fields.h"
#include "engine/base/json.h"

using JsonData = engine::Json;

// Converts records to JSON and back. To keep messages short, keys are letters in the order of the fields: "b" to "z",
// then "a1", "a2" and so on. Numbers that are 0 and empty texts are left out; lists and nested records are always
// written.
//
// When reading, a number may also be written as a text, such as "5". Reading stops at the first value of a wrong type
// and returns false; the fields before that one keep their new values.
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

    // Writes all fields with their full names, for the log and for scripts.
    template <class T>
    static std::string GetJsonData(const T& record) {
        std::string out;
        NameRecord(T::recordType(), &record, out);
        return out;
    }
    static void NameRecord(const engine::RecordType& type, const void* record, std::string& out);
    static std::string GetJsonParams(const HttpMsgRqstBase& request);
};

// The outer layers of a message: Base64 text into which a random letter is inserted twice, and an envelope with the
// command id and the message's JSON text.
struct MsgHelper {
    static std::string EncodeBase64String(std::string_view text);
    // Returns an empty text if `scrambled` can't be decoded.
    static std::string DecodeBase64String(std::string_view scrambled);
    static std::string EncodeMsg(int command, std::string_view payload);
    // Returns false if the envelope has no command id or no content.
    static bool PeekMsg(const JsonData& envelope, int& command, std::string& content);
    // Returns null for an unknown command, or if the content isn't valid JSON. A reply with a wrong value is returned
    // with the fields that were read before.
    static std::unique_ptr<HttpMsgRspdBase> DecodeMsg(int command, const std::string& content);
};
