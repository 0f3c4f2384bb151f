#include "engine/files/signed_text.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <stdexcept>

#include "engine/base/hash.h"

using engine::SignedText;

namespace {

constexpr const char* cipherKey = "bramble7";
// This key is used only by this test.
constexpr const char* signingKey =
    "-----BEGIN PRIVATE KEY-----\n"
    "MIICdQIBADANBgkqhkiG9w0BAQEFAASCAl8wggJbAgEAAoGBAK/GNTEFEYTgh2GM\n"
    "aRmW/FaPmJFkaZsTMBHaW4ZCVzbWa3RDvxFU29NkIxP+NAMzzcYozCoeYPABCLpt\n"
    "5wba7ySlGPaTmi1NFs2Mgt+4ejTVfL+bplycwwHp78GBwyClIFwSKNOTUPMKHtFf\n"
    "JWQ339rhisSAANG/oWCG+deUtGUVAgMBAAECgYBT0zyOshIWwlUNyj5c+8o/JZ/m\n"
    "xnIuiEoGWZIIRx78gekguyYlh8iF2V15LWN0m4HonJAxDefAzV1yOvNQK5ybnGan\n"
    "s8tIY+W0F/tDDvibaYb0jIdWJgkGa5UlLpLp7+wSOyw8X0XW9nClG4WxAFlxniPU\n"
    "wgYfuPJ0dbqAAYzbAQJBAON1wVgLBnlA+mogS++3LSTu8+cHG2mS5Pp3K15aLPDW\n"
    "Fqh/SYN9KKP2a/5dRqWd+kuezV3vOYYdb5L64EJtO/UCQQDF1EEnrgvizrtAiHXJ\n"
    "fEHPwibTb/iRV20Fhk7pf8i+esbWAiLotKFcLzbvGePCXgm9iaZ0Eb6AGoMcZvob\n"
    "HPChAj9qnsgCfSiLremz1W/C7ho7NccehDZVRoYO4c1ybNKkEbaNRR0whXqHYPs+\n"
    "QHrdJzAsQkQBxCEyvJmQTAjTGmECQQCnXln5TiC0NJ7rjAfK/RtYwDPE8phjromI\n"
    "AQdGOVwG+yy55njOU/OoYDGjvE2bJaAsAQcYb+Kx0rxWDTFQOv3BAkB3uXQmFoNT\n"
    "f/YL0P2cjxGWY4s63w6igy3LFrsL56IGFjHxq7R7irUM9KmNF2/EenwJg7GeVrjv\n"
    "unDJITOr81Wg\n"
    "-----END PRIVATE KEY-----\n";
constexpr const char* publicKey =
    "BgIAAACkAABSU0ExAAQAAAEAAQAVZbSU1/mGYKG/0QCAxIrh2t83ZCVf0R4K81CT0ygSXCClIMOBwe/pAcOcXKabv3zVNHq434KM"
    "zRZNLZqT9hilJO/aBudtuggB8GAeKswoxs0zAzT+EyNk09tUEb9DdGvWNldChlvaETATm2lkkZiPVvyWGWmMYYfghBEFMTXGrw==";

std::string openError(const std::string& bytes, const char* key = cipherKey) {
    try {
        SignedText::open(bytes, key, publicKey);
        return "";
    } catch (const std::runtime_error& fault) {
        return fault.what();
    }
}

TEST(SignedText, UsesTheSameFormatAsOtherPrograms) {
    const std::string sealed = SignedText::make("return 'Hello'\n", cipherKey, signingKey);
    EXPECT_EQ(engine::md5(sealed), "bf9a31547f19789db6d6b7ea8c9758da")
        << "the result must equal that of another program";
    for (const std::string text : {"x", "four", "fives", "中文\0 and more"})
        EXPECT_EQ(SignedText::open(SignedText::make(text, cipherKey, signingKey), cipherKey, publicKey), text);
    EXPECT_THROW(SignedText::make("", cipherKey, signingKey), std::runtime_error);
}

TEST(SignedText, RefusesTruncatedDamagedAndForgedTexts) {
    const std::string sealed = SignedText::make("return 1 + 1", cipherKey, signingKey);
    EXPECT_EQ(openError(sealed), "");
    for (size_t length = 0; length < sealed.size(); ++length)
        EXPECT_NE(openError(sealed.substr(0, length)), "") << length << " bytes";
    for (size_t bit = 0; bit < sealed.size() * 8; ++bit) {
        std::string garbled = sealed;
        garbled[bit / 8] = static_cast<char>(garbled[bit / 8] ^ 1 << bit % 8);
        EXPECT_NE(openError(garbled), "") << "bit " << bit;
    }
    const std::string another = SignedText::make("return 1 + 2", cipherKey, signingKey);
    EXPECT_EQ(openError(another.substr(0, 128) + sealed.substr(128)), "the file's signature is invalid");
    EXPECT_NE(openError(std::string(128, '\0') + sealed.substr(128)), "")
        << "a text without a signature must be refused";
    EXPECT_NE(openError(sealed, "another1"), "");
}

}  // namespace
