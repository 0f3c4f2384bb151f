#pragma once

#include <string>
#include <string_view>

namespace engine {

// An encrypted text with a signature. The first 128 bytes are the signature of the plain text (RSA with SHA-1), the
// rest is the text, encrypted with XXTEA. The encryption only hides the text from casual readers. The signature proves
// that the owner of the private key has written it.
struct SignedText {
    // Returns the plain text. Throws std::runtime_error with the reason if the bytes are cut off, damaged or signed
    // with another key. `publicKey` is a CryptoAPI public-key blob in Base64.
    static std::string open(std::string_view bytes, std::string_view cipherKey, std::string_view publicKey);
    // `signingKey` is a PEM text. Throws std::runtime_error if the text is empty or the key is unusable.
    static std::string make(std::string_view text, std::string_view cipherKey, std::string_view signingKey);
};

}  // namespace engine
