#pragma once

#include <string>
#include <string_view>

namespace engine {

// Signs texts, and checks signatures of texts that come from others. Uses RSA with SHA-256.
struct Signature {
    // Returns the signature in Base64. `privateKey` is a PEM text. Throws std::runtime_error if it is broken.
    static std::string make(std::string_view text, std::string_view privateKey);
    // Returns whether the signature is valid. `publicKey` is a SubjectPublicKeyInfo in Base64.
    static bool verify(std::string_view text, std::string_view signature, std::string_view publicKey);
};

}  // namespace engine
