/*
 * Packs a text into a signed and encrypted block of bytes, and unpacks it again. Packing signs the
 * plain text, appends its length after zero padding and encrypts both; the signature itself stays
 * unencrypted in front. Unpacking runs the other way: it decrypts first, checks the stored length,
 * and only then checks the signature, because that covers the plain text. The helpers keep no
 * state between calls.
 */
#include "engine/files/signed_text.h"

#include <openssl/core_names.h>
#include <openssl/evp.h>
#include <openssl/param_build.h>
#include <openssl/pem.h>

#include <algorithm>
#include <array>
#include <cstdint>
#include <cstring>
#include <memory>
#include <stdexcept>
#include <vector>

#include "engine/base/hash.h"

namespace engine {

namespace {

// In bytes, so 1024 bits. The modulus in the key blob has the same length as a signature.
constexpr size_t signatureSize = 128;

// The function to call is part of the type, so an Owned pointer stores no function pointer and is
// created from the raw pointer alone. std::unique_ptr doesn't call it for null.
template <auto Free>
struct FreeWith {
    template <class T>
    void operator()(T* one) const {
        Free(one);
    }
};
template <class T, auto Free>
using Owned = std::unique_ptr<T, FreeWith<Free>>;
using SigningKey = Owned<EVP_PKEY, &EVP_PKEY_free>;
using Digest = Owned<EVP_MD_CTX, &EVP_MD_CTX_free>;

// Reads a key blob: a header of 8 bytes, "RSA1", the number of bits, the exponent and the modulus, all little-endian.
SigningKey readPublicKey(std::string_view base64) {
    // 8 bytes of general header, 4 for "RSA1", 4 for the number of bits and 4 for the exponent.
    // The modulus follows at byte 20.
    constexpr size_t headerSize = 20;
    std::string blob = fromBase64(base64).value_or("");
    // The size is compared first, because substr(8, 4) would throw std::out_of_range for a blob of
    // less than 8 bytes. Broken Base64 gives an empty blob and ends here, too.
    if (blob.size() != headerSize + signatureSize || blob.substr(8, 4) != "RSA1")
        throw std::runtime_error("the public key of this build is invalid; build the app again with a valid key");
    auto* bytes = reinterpret_cast<unsigned char*>(blob.data());
    // The exponent is at bytes 16 to 19. The number of bits before it isn't read, as the size
    // check has already fixed the length of the modulus.
    Owned<BIGNUM, &BN_free> exponent(BN_lebin2bn(bytes + 16, 4, nullptr));
    Owned<BIGNUM, &BN_free> modulus(BN_lebin2bn(bytes + headerSize, signatureSize, nullptr));
    Owned<OSSL_PARAM_BLD, &OSSL_PARAM_BLD_free> build(OSSL_PARAM_BLD_new());
    OSSL_PARAM_BLD_push_BN(build.get(), OSSL_PKEY_PARAM_RSA_N, modulus.get());
    OSSL_PARAM_BLD_push_BN(build.get(), OSSL_PKEY_PARAM_RSA_E, exponent.get());
    Owned<OSSL_PARAM, &OSSL_PARAM_free> parameters(OSSL_PARAM_BLD_to_param(build.get()));
    Owned<EVP_PKEY_CTX, &EVP_PKEY_CTX_free> context(EVP_PKEY_CTX_new_from_name(nullptr, "RSA", nullptr));
    EVP_PKEY* key = nullptr;
    EVP_PKEY_fromdata_init(context.get());
    if (EVP_PKEY_fromdata(context.get(), &key, EVP_PKEY_PUBLIC_KEY, parameters.get()) != 1)
        throw std::runtime_error("the public key of this build is invalid; build the app again with a valid key");
    return SigningKey(key);
}

bool hasValidSignature(std::string_view text, std::string_view signature, std::string_view publicKey) {
    const SigningKey key = readPublicKey(publicKey);
    const Digest digest(EVP_MD_CTX_new());
    return EVP_DigestVerifyInit(digest.get(), nullptr, EVP_sha1(), nullptr, key.get()) == 1 &&
           EVP_DigestVerify(digest.get(), reinterpret_cast<const unsigned char*>(signature.data()), signature.size(),
                            reinterpret_cast<const unsigned char*>(text.data()), text.size()) == 1;
}

// The texts are encrypted with the XXTEA cipher, on little-endian words.
using Words = std::vector<uint32_t>;
constexpr uint32_t delta = 0x9E3779B9;

// The cipher needs 16 bytes. A shorter key is filled up with zeros, and of a longer one only the
// first 16 bytes count.
std::array<uint32_t, 4> keyWords(std::string_view key) {
    std::array<uint32_t, 4> words{};
    std::memcpy(words.data(), key.data(), std::min(key.size(), sizeof words));
    return words;
}

// Shifts bind tighter than ^ here. Both directions must compute the same value for a word, or
// decrypt() can't undo encrypt().
uint32_t mix(uint32_t before, uint32_t after, uint32_t sum, uint32_t key) {
    return ((before >> 5 ^ after << 2) + (after >> 3 ^ before << 4)) ^ ((sum ^ after) + (key ^ before));
}

// Needs at least one word, or the division fails; make() passes two or more. Short texts get more
// rounds: 32 for 2 words, but 6 for 53 or more.
void encrypt(Words& words, std::string_view keyText) {
    const std::array<uint32_t, 4> key = keyWords(keyText);
    const size_t count = words.size();
    uint32_t sum = 0, before = words.back();
    for (size_t round = 6 + 52 / count; round > 0; --round) {
        sum += delta;
        // The words form a ring: the last one is the neighbour before the first. Each word is
        // changed in place, and its new value goes into the next one.
        for (size_t i = 0; i < count; ++i)
            before = words[i] += mix(before, words[(i + 1) % count], sum, key[(i ^ (sum >> 2)) & 3]);
    }
}

void decrypt(Words& words, std::string_view keyText) {
    const std::array<uint32_t, 4> key = keyWords(keyText);
    const size_t count = words.size();
    // Starts with the sum that encrypt() ended with and walks back through rounds and words.
    // Unsigned arithmetic wraps around the same way in both directions, so the sum reaches 0 after
    // exactly as many rounds.
    uint32_t sum = static_cast<uint32_t>(6 + 52 / count) * delta, after = words[0];
    for (; sum != 0; sum -= delta)
        for (size_t i = count; i-- > 0;)
            after = words[i] -= mix(words[(i + count - 1) % count], after, sum, key[(i ^ (sum >> 2)) & 3]);
}

}  // namespace

std::string SignedText::open(std::string_view bytes, std::string_view cipherKey, std::string_view publicKey) {
    // The least is a signature and two words, one of text and one for the length.
    if (bytes.size() < signatureSize + 2 * sizeof(uint32_t)) throw std::runtime_error("the file is incomplete");
    const std::string_view signature = bytes.substr(0, signatureSize), body = bytes.substr(signatureSize);
    if (body.size() % sizeof(uint32_t) != 0) throw std::runtime_error("the file is incomplete");
    Words words(body.size() / sizeof(uint32_t));
    std::memcpy(words.data(), body.data(), body.size());
    decrypt(words, cipherKey);
    const size_t length = words.back();
    // The last word holds the length, and up to 3 bytes of padding lie before it. A body of 12
    // bytes thus allows lengths from 5 to 8. A wrong key nearly always gives a number outside this
    // range.
    if (length + 7 < body.size() || length + 4 > body.size())
        throw std::runtime_error("the file is damaged, or was encrypted with another key");
    std::string text(reinterpret_cast<const char*>(words.data()), length);
    if (!hasValidSignature(text, signature, publicKey)) throw std::runtime_error("the file's signature is invalid");
    return text;
}

std::string SignedText::make(std::string_view text, std::string_view cipherKey, std::string_view signingKey) {
    const Owned<BIO, &BIO_free> pem(BIO_new_mem_buf(signingKey.data(), static_cast<int>(signingKey.size())));
    const SigningKey key(PEM_read_bio_PrivateKey(pem.get(), nullptr, nullptr, nullptr));
    if (!key || text.empty())
        throw std::runtime_error(key ? "the text to sign is empty" : "the signing key can't be read");
    std::string signedText(signatureSize, '\0');
    size_t size = signedText.size();
    const Digest digest(EVP_MD_CTX_new());
    if (EVP_DigestSignInit(digest.get(), nullptr, EVP_sha1(), nullptr, key.get()) != 1 ||
        EVP_DigestSign(digest.get(), reinterpret_cast<unsigned char*>(signedText.data()), &size,
                       reinterpret_cast<const unsigned char*>(text.data()), text.size()) != 1 ||
        size != signatureSize)
        throw std::runtime_error("signing failed: the signing key must be an RSA key with 1024 bits");
    // Rounds up to whole words and adds one for the length: 5 bytes take 2 + 1 words. The vector
    // starts with zeros, so the padding is zero.
    Words words((text.size() + 3) / sizeof(uint32_t) + 1);
    std::memcpy(words.data(), text.data(), text.size());
    words.back() = static_cast<uint32_t>(text.size());
    encrypt(words, cipherKey);
    return signedText.append(reinterpret_cast<const char*>(words.data()), words.size() * sizeof(uint32_t));
}

}  // namespace engine
