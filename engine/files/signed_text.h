#pragma once

#include <string>
#include <string_view>

namespace engine {

// A text that only the owner of a key pair can have written: 128 bytes of signature (RSA with SHA-1) over the plain
// text, then the text enciphered with XXTEA. The cipher only keeps it from curious eyes; the signature alone is
// trusted.
struct SignedText {
    // Throws std::runtime_error with the reason when the bytes are cut, garbled or signed by somebody else. `publicKey`
    // is a CryptoAPI public-key blob in Base64.
    static std::string open(std::string_view bytes, std::string_view cipherKey, std::string_view publicKey);
    // `signingKey` is the text of a PEM file. The text isn't empty.
    static std::string make(std::string_view text, std::string_view cipherKey, std::string_view signingKey);
};

}  // namespace engine
