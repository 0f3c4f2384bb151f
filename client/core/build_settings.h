#pragma once

#include <string_view>

// Keys that stay out of the repository: tools/keys makes them, and the build puts them in.
struct BuildSettings {
    static const std::string_view publicKey;      // of what signs scripts: a CryptoAPI public-key blob in Base64
    static const std::string_view publishingKey;  // of what signs updates: a SubjectPublicKeyInfo in Base64
    static const std::string_view cipherKey;      // 8 letters that scripts are enciphered with
    static const std::string_view passwordSalt;   // 5 letters
    static const std::string_view passwordKey;    // 7 letters
};
