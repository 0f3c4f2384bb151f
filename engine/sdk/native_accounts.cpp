/*
 * Keeps each login account as a small file in the persistent folder. Signing up by name writes a
 * login, a salt and a password hash; logging in by name reads them back and hashes the typed
 * password with the stored salt. A phone number's file holds its login alone and is written at
 * first use. No account stays in memory, so each call reads the file again. A refusal is an answer
 * with an empty login and an English reason.
 */
#include "engine/sdk/native_accounts.h"

#include <openssl/crypto.h>
#include <openssl/evp.h>
#include <sys/random.h>

#include <algorithm>
#include <optional>
#include <stdexcept>

#include "engine/base/hash.h"
#include "engine/files/files.h"

namespace engine {

// The number of digits that randomId() returns. Login and salt are cut out of the file by this
// length, so accounts already stored depend on it.
static constexpr size_t idLength = 32;
static constexpr const char* noRoom = "This device has no room to keep an account";

std::string NativeAccounts::randomId() {
    unsigned char bytes[16];
    // Without chance everybody would get the same account.
    if (getrandom(bytes, sizeof bytes, 0) != sizeof bytes) throw std::runtime_error("the system gives no random bytes");
    return md5(std::string_view(reinterpret_cast<char*>(bytes), sizeof bytes));
}

// Slow on purpose: whoever finds the file can't try many.
static std::string hashOf(const std::string& password, const std::string& salt) {
    constexpr int rounds = 50'000;
    unsigned char hash[32];
    PKCS5_PBKDF2_HMAC(password.data(), static_cast<int>(password.size()),
                      reinterpret_cast<const unsigned char*>(salt.data()), static_cast<int>(salt.size()), rounds,
                      EVP_sha256(), sizeof hash, hash);
    return toBase64(std::string_view(reinterpret_cast<char*>(hash), sizeof hash));
}

// Capital letters make no other account, and what is typed never becomes a path.
static std::string fileOf(const char* kind, std::string name) {
    // Bytes from 128 on, as in UTF-8 letters, stay as they are: "ANNA" and "anna" share a file,
    // "Ä" and "ä" don't.
    std::ranges::transform(name, name.begin(), [](unsigned char c) { return c < 128 ? std::tolower(c) : c; });
    return Files::persistentFolder() + "/native_" + kind + "_" + md5(name);
}

// Login, salt and hash of the password, one behind the other; a phone number has the login alone.
static std::optional<std::string> read(const std::string& file) {
    std::optional<std::string> account = Files::read(file);
    // With less than a whole login the file counts as no account, so signUp() and byPhone() take
    // the name or number as free.
    if (account && account->size() < idLength) account.reset();
    return account;
}

NativeAccounts::Answer NativeAccounts::signUp(const std::string& name, const std::string& password) {
    const std::string file = fileOf("name", name);
    if (read(file)) return {"", "Somebody has this name already"};
    const std::string login = randomId(), salt = randomId();
    if (!Files::write(file, login + salt + hashOf(password, salt), true)) return {"", noRoom};
    return {login};
}

NativeAccounts::Answer NativeAccounts::byName(const std::string& name, const std::string& password) {
    const std::optional<std::string> account = read(fileOf("name", name));
    // The login is at 0 to 31, the salt at 32 to 63 and the hash from 64 on.
    if (account && account->size() > 2 * idLength) {
        const std::string hash = hashOf(password, account->substr(idLength, idLength));
        const std::string_view kept = std::string_view(*account).substr(2 * idLength);
        // CRYPTO_memcmp takes equally long wherever the first difference is, but needs equal
        // lengths, hence the size check before it.
        if (kept.size() == hash.size() && CRYPTO_memcmp(kept.data(), hash.data(), hash.size()) == 0)
            return {account->substr(0, idLength)};
    }
    return {"", "Name and password don't fit"};
}

NativeAccounts::Answer NativeAccounts::byPhone(const std::string& number) {
    const std::string file = fileOf("phone", number);
    if (const std::optional<std::string> account = read(file)) return {account->substr(0, idLength)};
    const std::string login = randomId();
    if (!Files::write(file, login, true)) return {"", noRoom};
    return {login};
}

}  // namespace engine
