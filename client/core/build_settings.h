#pragma once

#include <string_view>

// Keys that aren't in the repository. tools/keys generates them, and the build inserts them.
struct BuildSettings {
    static const std::string_view publicKey;  // checks the signatures of scripts; a CryptoAPI public-key blob in Base64
    static const std::string_view publishingKey;  // checks the signatures of updates; a SubjectPublicKeyInfo in Base64
    static const std::string_view cipherKey;      // encrypts scripts and stored data; 8 letters
    static const std::string_view passwordSalt;   // 5 letters
    static const std::string_view passwordKey;    // 7 letters
};
