#pragma once

#include <string>
#include <string_view>

namespace engine {

// Proof of who wrote a text that others pass on: RSA with SHA-256.
struct Signature {
    // In Base64. `privateKey` is the text of a PEM file; throws std::runtime_error when it is none.
    static std::string make(std::string_view text, std::string_view privateKey);
    // `publicKey` is a SubjectPublicKeyInfo in Base64. Whatever is broken is no signature.
    static bool fits(std::string_view text, std::string_view signature, std::string_view publicKey);
};

}  // namespace engine
