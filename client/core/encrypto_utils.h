#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "common/wire/codec.h"

// A light cipher (DES in CBC mode) that keeps stored data from curious eyes. It proves nothing: what must be trusted is
// signed.
struct EncryptoUtils {
    static std::string_view des_key_key();  // 8 letters each
    static std::string_view des_key_iv();

    // None, with a line in the log, for what wasn't enciphered with this key.
    static std::string encryptoStream(std::string_view bytes);
    static std::optional<std::string> decryptoStream(std::string_view bytes);
    static void XORBytes(std::string& bytes, std::string_view key);
    static std::string MD5Encrypt(std::string_view bytes);  // 32 lower-case digits
    static bool IsMD5Match(std::string_view bytes, std::string_view expected) { return MD5Encrypt(bytes) == expected; }

    // A record with FIELDS as a file that only this client reads.
    template <class T>
    static bool serializeDataCrypto(const T& record, const std::string& path) {
        return save(encryptoStream(Codec::Encode(record)), path);
    }
    template <class T>
    static std::optional<T> deserializeDataCrypto(const std::string& path) {
        const std::optional<std::string> text = load(path);
        std::string fault;
        T record;
        if (!text || !Codec::Decode(JsonData::parse(*text, fault), record)) return {};
        return record;
    }

  private:
    static bool save(std::string_view bytes, const std::string& path);
    static std::optional<std::string> load(const std::string& path);
};
