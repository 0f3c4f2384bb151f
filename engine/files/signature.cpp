/*
 * Signs a text with a private key through OpenSSL's EVP functions, and checks such signatures
 * against a public key. Both directions exchange Base64 and share no state, so they can be called
 * in any order. Signing reports trouble by an exception, whereas checking answers false for
 * whatever can't be decoded, parsed or matched.
 */
#include "engine/files/signature.h"

#include <openssl/evp.h>
#include <openssl/pem.h>
#include <openssl/x509.h>

#include <memory>
#include <stdexcept>

#include "engine/base/hash.h"

namespace engine {

using OwnedKey = std::unique_ptr<EVP_PKEY, void (*)(EVP_PKEY*)>;
using DigestContext = std::unique_ptr<EVP_MD_CTX, void (*)(EVP_MD_CTX*)>;

static const unsigned char* bytesOf(std::string_view text) {
    return reinterpret_cast<const unsigned char*>(text.data());
}

std::string Signature::make(std::string_view text, std::string_view privateKey) {
    const std::unique_ptr<BIO, int (*)(BIO*)> pem(
        BIO_new_mem_buf(privateKey.data(), static_cast<int>(privateKey.size())), &BIO_free);
    const OwnedKey key(PEM_read_bio_PrivateKey(pem.get(), nullptr, nullptr, nullptr), &EVP_PKEY_free);
    if (!key) throw std::runtime_error("the signing key can't be read");
    // This is the largest size a signature of the key can have, 256 bytes for RSA with 2048 bits.
    // EVP_DigestSign() replaces `size` by the length it wrote, and only that part is encoded.
    std::string signature(static_cast<size_t>(EVP_PKEY_get_size(key.get())), '\0');
    size_t size = signature.size();
    const DigestContext digest(EVP_MD_CTX_new(), &EVP_MD_CTX_free);
    if (EVP_DigestSignInit(digest.get(), nullptr, EVP_sha256(), nullptr, key.get()) != 1 ||
        EVP_DigestSign(digest.get(), reinterpret_cast<unsigned char*>(signature.data()), &size, bytesOf(text),
                       text.size()) != 1)
        throw std::runtime_error("signing failed: the signing key may have the wrong type");
    return toBase64(std::string_view(signature).substr(0, size));
}

bool Signature::verify(std::string_view text, std::string_view signature, std::string_view publicKey) {
    const std::string info = fromBase64(publicKey).value_or(""), proof = fromBase64(signature).value_or("");
    // d2i_PUBKEY() moves the pointer it gets, hence a separate variable.
    const unsigned char* at = bytesOf(info);
    const OwnedKey key(d2i_PUBKEY(nullptr, &at, static_cast<long>(info.size())), &EVP_PKEY_free);
    // Broken Base64 has become an empty string by now.
    if (!key || proof.empty()) return false;
    const DigestContext digest(EVP_MD_CTX_new(), &EVP_MD_CTX_free);
    return EVP_DigestVerifyInit(digest.get(), nullptr, EVP_sha256(), nullptr, key.get()) == 1 &&
           EVP_DigestVerify(digest.get(), bytesOf(proof), proof.size(), bytesOf(text), text.size()) == 1;
}

}  // namespace engine
