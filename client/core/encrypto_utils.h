#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "common/wire/codec.h"

// Encryption of stored data (DES in CBC mode). It only keeps players from reading the data. Data that must be authentic
// is signed instead.
struct EncryptoUtils {
    static std::string_view des_key_key();  // both have 8 letters
    static std::string_view des_key_iv();

    // decryptoStream() returns nullopt and logs an error if the data wasn't encrypted with this key.
    static std::string encryptoStream(std::string_view bytes);
    static std::optional<std::string> decryptoStream(std::string_view bytes);
    static void XORBytes(std::string& bytes, std::string_view key);
    static std::string MD5Encrypt(std::string_view bytes);  // 32 lower-case digits
    static bool IsMD5Match(std::string_view bytes, std::string_view expected) { return MD5Encrypt(bytes) == expected; }

    // serializeData() writes a record with FIELDS, or any JSON, to a file, and deserializeData() reads the file. The
    // functions with Crypto in their names encrypt it. Reading returns nullopt if the file is missing or invalid.
    template <class T>
    static bool serializeData(const T& object, const std::string& path) {
        return save(textOf(object), path);
    }
    template <class T>
    static std::optional<T> deserializeData(const std::string& path) {
        const std::optional<std::string> text = load(path);
        return text ? deserializeDataBytes<T>(*text) : std::nullopt;
    }
    template <class T>
    static std::optional<T> deserializeDataBytes(std::string_view bytes) {
        std::string fault;
        T object;
        JsonData json = JsonData::parse(bytes, fault);
        if (!fault.empty()) return {};
        if constexpr (std::is_same_v<T, JsonData>)
            object = std::move(json);
        else if (!Codec::Decode(json, object))
            return {};
        return object;
    }
    template <class T>
    static bool serializeDataCrypto(const T& object, const std::string& path) {
        return save(encryptoStream(textOf(object)), path);
    }
    template <class T>
    static std::optional<T> deserializeDataCrypto(const std::string& path) {
        const std::optional<std::string> bytes = load(path);
        const std::optional<std::string> text = bytes ? decryptoStream(*bytes) : std::nullopt;
        return text ? deserializeDataBytes<T>(*text) : std::nullopt;
    }

  private:
    template <class T>
    static std::string textOf(const T& object) {
        if constexpr (std::is_same_v<T, JsonData>)
            return object.dump();
        else
            return Codec::Encode(object);
    }
    static bool save(std::string_view bytes, const std::string& path);
    static std::optional<std::string> load(const std::string& path);
};
