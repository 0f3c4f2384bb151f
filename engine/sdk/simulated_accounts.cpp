#include "engine/sdk/simulated_accounts.h"

#include <openssl/crypto.h>
#include <openssl/evp.h>
#include <sys/random.h>

#include <algorithm>
#include <optional>
#include <stdexcept>

#include "engine/base/hash.h"
#include "engine/files/files.h"

namespace engine {

static constexpr size_t idLength = 32;
static constexpr const char* diskFull = "Not enough storage to save the account";

std::string SimulatedAccounts::randomId() {
    unsigned char bytes[16];
    // Without random bytes, all players would get the same account.
    if (getrandom(bytes, sizeof bytes, 0) != sizeof bytes)
        throw std::runtime_error("the system returned no random bytes");
    return md5(std::string_view(reinterpret_cast<char*>(bytes), sizeof bytes));
}

// Hashes slowly on purpose, so that somebody who finds the file can't try many passwords.
static std::string hashPassword(const std::string& password, const std::string& salt) {
    constexpr int iterations = 50'000;
    unsigned char hash[32];
    PKCS5_PBKDF2_HMAC(password.data(), static_cast<int>(password.size()),
                      reinterpret_cast<const unsigned char*>(salt.data()), static_cast<int>(salt.size()), iterations,
                      EVP_sha256(), sizeof hash, hash);
    return toBase64(std::string_view(reinterpret_cast<char*>(hash), sizeof hash));
}

// Ignores upper and lower case. Hashes the name, so that typed characters can't become part of a path.
static std::string accountPath(const char* kind, std::string name) {
    std::ranges::transform(name, name.begin(), [](unsigned char c) { return c < 128 ? std::tolower(c) : c; });
    return Files::persistentFolder() + "/native_" + kind + "_" + md5(name);
}

// Returns an account's file: the login, the salt and the password's hash, without separators. Accounts of phone numbers
// have only the login. Returns nothing if there is no account.
static std::optional<std::string> readAccount(const std::string& file) {
    std::optional<std::string> account = Files::read(file);
    if (account && account->size() < idLength) account.reset();
    return account;
}

SimulatedAccounts::Result SimulatedAccounts::signUp(const std::string& name, const std::string& password) {
    const std::string file = accountPath("name", name);
    if (readAccount(file)) return {"", "This name is already taken"};
    const std::string login = randomId(), salt = randomId();
    if (!Files::write(file, login + salt + hashPassword(password, salt), true)) return {"", diskFull};
    return {login};
}

SimulatedAccounts::Result SimulatedAccounts::logInByName(const std::string& name, const std::string& password) {
    const std::optional<std::string> account = readAccount(accountPath("name", name));
    if (account && account->size() > 2 * idLength) {
        const std::string hash = hashPassword(password, account->substr(idLength, idLength));
        const std::string_view storedHash = std::string_view(*account).substr(2 * idLength);
        if (storedHash.size() == hash.size() && CRYPTO_memcmp(storedHash.data(), hash.data(), hash.size()) == 0)
            return {account->substr(0, idLength)};
    }
    return {"", "Wrong name or password"};
}

SimulatedAccounts::Result SimulatedAccounts::logInByPhone(const std::string& number) {
    const std::string file = accountPath("phone", number);
    if (const std::optional<std::string> account = readAccount(file)) return {account->substr(0, idLength)};
    const std::string login = randomId();
    if (!Files::write(file, login, true)) return {"", diskFull};
    return {login};
}

}  // namespace engine
