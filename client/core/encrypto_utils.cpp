/*
 * Enciphers and deciphers byte strings with DES in CBC mode, and offers XOR, MD5 and file access
 * beside it. Both directions go through runCipher() with the same key and start value, so they
 * undo each other. save() and load() don't encipher: callers combine them with the stream methods.
 */
#include "client/core/encrypto_utils.h"

#include <openssl/evp.h>

#include <memory>

#include "client/core/build_settings.h"
#include "client/core/file_utils.h"
#include "engine/base/hash.h"
#include "engine/base/log.h"
#include "engine/files/files.h"

std::string_view EncryptoUtils::des_key_key() {
    return BuildSettings::cipherKey;
}

std::string_view EncryptoUtils::des_key_iv() {
    // CBC needs a start value of one block, which is 8 bytes. It is static because the returned
    // view points into it.
    static const std::string start = engine::md5(des_key_key()).substr(0, 8);
    return start;
}

static std::optional<std::string> runCipher(std::string_view bytes, bool encipher) {
    // Triple DES with three equal keys is the same as simple DES, which libraries no longer have.
    std::string key;
    // Three times 8 letters give the 24 bytes that the cipher reads.
    for (int i = 0; i < 3; ++i) key += EncryptoUtils::des_key_key();
    const auto raw = [](std::string_view text) { return reinterpret_cast<const unsigned char*>(text.data()); };
    // Padding adds 1 to 8 bytes: 8 bytes become 16, and 9 also become 16.
    std::string out(bytes.size() + 8, '\0');
    auto* to = reinterpret_cast<unsigned char*>(out.data());
    int length = 0, rest = 0;
    const std::unique_ptr<EVP_CIPHER_CTX, void (*)(EVP_CIPHER_CTX*)> context(EVP_CIPHER_CTX_new(),
                                                                             &EVP_CIPHER_CTX_free);
    if (EVP_CipherInit(context.get(), EVP_des_ede3_cbc(), raw(key), raw(EncryptoUtils::des_key_iv()), encipher) != 1 ||
        EVP_CipherUpdate(context.get(), to, &length, raw(bytes), static_cast<int>(bytes.size())) != 1 ||
        EVP_CipherFinal_ex(context.get(), to + length, &rest) != 1)
        return std::nullopt;
    out.resize(static_cast<size_t>(length + rest));
    return out;
}

std::string EncryptoUtils::encryptoStream(std::string_view bytes) {
    // Throws std::bad_optional_access if the cipher fails.
    return runCipher(bytes, true).value();
}

std::optional<std::string> EncryptoUtils::decryptoStream(std::string_view bytes) {
    // Even an empty text is enciphered to 8 bytes, so empty input can't be valid.
    std::optional<std::string> text = bytes.empty() ? std::nullopt : runCipher(bytes, false);
    if (!text) engine::Log::error("the data can't be decrypted: it is damaged or has another key");
    return text;
}

// A second call with the same key restores the bytes. An empty key changes nothing.
void EncryptoUtils::XORBytes(std::string& bytes, std::string_view key) {
    for (size_t i = 0; i < bytes.size() && !key.empty(); ++i)
        bytes[i] = static_cast<char>(bytes[i] ^ key[i % key.size()]);
}

std::string EncryptoUtils::MD5Encrypt(std::string_view bytes) {
    return engine::md5(bytes);
}

bool EncryptoUtils::save(std::string_view bytes, const std::string& path) {
    return FileUtils::saveFileCheckDir(bytes, path);
}

std::optional<std::string> EncryptoUtils::load(const std::string& path) {
    return engine::Files::read(path);
}
