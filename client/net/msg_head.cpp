/*
 * Writes and reads binary messages value by value, and computes the MD5 digests for names and
 * passwords. `curBufPos` is the cursor for both directions: SetHead() and HeadFromByte() set it,
 * and each successful read or write moves it on, so the values of a body must be handled in their
 * order in the message. Writers fill `innerBuf`, while readers take their bytes from the caller.
 * The sequence numbers come from one counter that all messages share. The offers at the end give
 * scripts access to both types.
 */
#include "client/net/msg_head.h"

#include <algorithm>

#include "client/core/build_settings.h"
#include "client/core/for_scripts.h"
#include "common/wire/message.h"
#include "engine/base/hash.h"

using engine::ScriptValue;

// Read() relies on this check: a size of 0 would make it shift a 64-bit value by 64 bits, which is
// undefined.
static bool isNumberSize(int size) {
    return size == 1 || size == 2 || size == 4 || size == 8;
}

// The six values fill exactly the 20 bytes of the head. The length is written as given, so the
// caller must know it before writing the body. `keyMsgSeq` is written as it stands, so
// IncKeyMsgSeq() has to come first if the message needs a new one.
bool MsgHead::SetHead(uint16_t inMsgLen, uint16_t inMsgCmd) {
    msgLen = inMsgLen;
    msgCmd = inMsgCmd;
    msgSeq = ++msgSeqBase;
    checkMagicNumber = FIX_CHECK_MAGIC_NUMBER;
    tgtID = 0;
    curBufPos = 0;
    return Write(msgLen, 2) && Write(msgCmd, 2) && Write(msgSeq, 4) && Write(checkMagicNumber, 4) && Write(tgtID, 4) &&
           Write(keyMsgSeq, 4);
}

bool MsgHead::Write(int64_t value, int size) {
    // One byte at the end stays free: a number of 2 bytes can start at 1021 at the latest, and
    // then fills 1021 and 1022 of the bytes 0 to 1023.
    if (!isNumberSize(size) || curBufPos < 0 || curBufPos >= INNER_BUFF_SIZE - size) return false;
    // The lowest byte goes first: 0x1234 with a size of 2 becomes 0x34, 0x12. Higher bytes that
    // don't fit into `size` are lost.
    for (int i = 0; i < size; ++i)
        innerBuf[static_cast<size_t>(curBufPos++)] = static_cast<char>(static_cast<uint64_t>(value) >> (8 * i));
    return true;
}

bool MsgHead::WriteText(int length, std::string_view text) {
    if (length < 0 || curBufPos < 0 || length >= INNER_BUFF_SIZE - curBufPos) return false;
    // A longer text is cut off at `length`. A shorter one still moves the cursor by the whole
    // `length`, because the field has a fixed width.
    std::ranges::copy(text.substr(0, static_cast<size_t>(length)), innerBuf.begin() + curBufPos);
    curBufPos += length;
    return true;
}

// Ends the body with a 0 and moves the cursor to `finalSize`. This needs at least one free byte
// before `finalSize`, which may be the full 1024.
bool MsgHead::FillTail(int finalSize) {
    if (curBufPos < 0 || curBufPos >= finalSize || finalSize > INNER_BUFF_SIZE) return false;
    innerBuf[static_cast<size_t>(curBufPos)] = 0;
    curBufPos = finalSize;
    return true;
}

std::optional<int64_t> MsgHead::Read(std::string_view bytes, int size, bool isSigned) {
    // A failed read leaves the cursor where it was, so it can be repeated when more bytes have
    // arrived.
    if (!isNumberSize(size) || curBufPos < 0 ||
        static_cast<size_t>(curBufPos) + static_cast<size_t>(size) > bytes.size())
        return std::nullopt;
    uint64_t value = 0;
    // Without the cast to unsigned char, a byte from 0x80 on could be negative and would set all
    // the higher bits too.
    for (int i = 0; i < size; ++i)
        value |= uint64_t{static_cast<unsigned char>(bytes[static_cast<size_t>(curBufPos++)])} << (8 * i);
    // Moving the number up to bit 63 and back again copies its sign into the unused bits. The
    // single byte 0xFF is moved by 56 bits and becomes -1 if signed, but stays 255 if not.
    const int unused = 64 - 8 * size;
    return isSigned ? static_cast<int64_t>(value << unused) >> unused : static_cast<int64_t>(value);
}

std::optional<std::string> MsgHead::ReadText(std::string_view bytes, int length) {
    if (length < 0 || curBufPos < 0 || static_cast<size_t>(curBufPos) + static_cast<size_t>(length) > bytes.size())
        return std::nullopt;
    std::string text(bytes.substr(static_cast<size_t>(curBufPos), static_cast<size_t>(length)));
    curBufPos += length;
    // Remove the zeros that pad the field. If there is nothing else, find_last_not_of() returns
    // npos, and npos + 1 is 0, so the whole text is erased.
    text.erase(text.find_last_not_of('\0') + 1);
    return text;
}

bool MsgHead::HeadFromByte(std::string_view bytes, int offset) {
    if (offset < 0 || bytes.size() < static_cast<size_t>(offset) + MSG_HEAD_SIZE) return false;
    curBufPos = offset;
    // The check above has made sure of 20 bytes, so Read() has a value for each of these calls.
    // Afterwards, the cursor is at the first byte of the body.
    const auto next = [&](int size) { return *Read(bytes, size, false); };
    msgLen = static_cast<uint16_t>(next(2));
    msgCmd = static_cast<uint16_t>(next(2));
    for (uint32_t* field : {&msgSeq, &checkMagicNumber, &tgtID, &keyMsgSeq}) *field = static_cast<uint32_t>(next(4));
    return true;
}

// Applies to all messages, as the counter is static. The next one gets the number 1.
bool MsgHead::ResetMseSeq() {
    msgSeqBase = 0;
    return true;
}

bool MsgHead::PrepareResendSeqID() {
    msgSeq = ++msgSeqBase;
    return true;
}

void MsgHead::IncKeyMsgSeq() {
    keyMsgSeq = Request<0>().msgSeq;
}

// Decrypts nothing: `message` is a copy of the first `msgLen` bytes, including the head. The next
// packet of the stream begins right behind them.
std::optional<MsgHead::Packet> MsgHead::TryGetMsgHeadDecrypt(std::string_view bytes) {
    MsgHead head;
    if (!head.HeadFromByte(bytes, 0) || bytes.size() < head.msgLen) return std::nullopt;
    return Packet{head.msgLen, head.msgCmd, head.msgSeq, std::string(bytes.substr(0, head.msgLen))};
}

std::optional<MsgHead::Packet> MsgHead::TryGetMsgHead(std::string_view bytes, bool isEncryptSt) {
    // Only the first 6 of the 16 bytes identify a status. The view points into a temporary string
    // that ends with this statement, so it can't be kept in a variable.
    const bool isStatus = bytes.starts_with(std::string_view(StEncDec().GetBytes()).substr(0, StEncDec::THIS_PKG_LEN));
    // If `isEncryptSt` is set and fewer than 20 bytes have arrived, the function below returns
    // nullopt, and the caller has to wait for more.
    if (isStatus && (bytes.size() >= MSG_HEAD_SIZE || !isEncryptSt))
        return Packet{StEncDec::THIS_PKG_LEN, 0, 0, {}, true};
    return TryGetMsgHeadDecrypt(bytes);
}

// Compares with the default values of the struct, so that they are defined in one place. The
// length isn't part of the test.
bool StEncDec::IsValidStEncDec() const {
    const StEncDec valid;
    return checkbt1 == valid.checkbt1 && checkbt2 == valid.checkbt2 && checkbt3 == valid.checkbt3 &&
           checkbt4 == valid.checkbt4;
}

std::string StEncDec::GetBytes() const {
    std::string bytes(16, '\0');
    const int all[] = {pkgLen & 255, pkgLen >> 8, checkbt1, checkbt2, checkbt3, checkbt4};
    std::ranges::transform(all, bytes.begin(), [](int one) { return static_cast<char>(one); });
    return bytes;
}

std::optional<std::string> MsgHead::build_md5(std::string_view id, std::string_view passwrd, std::string_view random) {
    constexpr size_t maxLength = 255;
    if (id.size() + passwrd.size() + random.size() > maxLength) return std::nullopt;
    const std::string digits = engine::md5(std::string(id).append(passwrd).append(random));
    std::string digest;
    // engine::md5() returns hexadecimal digits. Each pair becomes one byte, "ff" for example 255,
    // so 32 digits give 16 bytes.
    for (size_t i = 0; i < digits.size(); i += 2)
        digest += static_cast<char>(std::stoi(digits.substr(i, 2), nullptr, 16));
    return digest;
}

std::string MsgHead::md5_trans_unchar(std::string_view md5Rst) {
    constexpr std::string_view letters = "0123456789abcdef";
    std::string digits;
    for (const char one : md5Rst.substr(0, 5)) {
        // The cast keeps the index between 0 and 15. The byte 0xAF gives 10 and 15, which are "a"
        // and "f".
        digits += letters[static_cast<unsigned char>(one) >> 4];
        digits += letters[static_cast<unsigned char>(one) & 15];
    }
    return digits;
}

// Replaces each character outside ASCII by a question mark, or by two if it needs two units in UTF-16.
static std::string toAscii(std::string_view text) {
    std::string plain;
    for (const char one : text) {
        const auto byte = static_cast<unsigned char>(one);
        // Only the first byte of a UTF-8 character adds a question mark, and the bytes from 0x80
        // to 0xBF that follow it add nothing. "é" is 0xC3 0xA9 and gives one, while an emoji that
        // begins with 0xF0 gives two.
        if (byte < 0x80)
            plain += one;
        else if (byte >= 0xC0)
            plain += byte >= 0xF0 ? "??" : "?";
    }
    return plain;
}

// The order of the three texts and the replacement by toAscii() are part of the result: a change
// to either gives other hashes for the same passwords.
std::string MsgHead::hash_passwd(std::string_view inAccountName, std::string_view inPasswd) {
    return md5_trans_unchar(build_md5(toAscii(inAccountName), toAscii(inPasswd), BuildSettings::passwordSalt)
                                .value_or(std::string(16, '\0')));
}

// Despite the name, the result is a digest. The password goes in as it is, without toAscii().
std::optional<std::string> MsgHead::SimpleCrypt(std::string_view inPwd, std::string_view inRand1) {
    return build_md5(BuildSettings::passwordKey, inPwd, inRand1);
}

// Scripts pass a number and its size, or a length and a text. They can also pass a list of numbers, which is written up
// to the first number without room.
static bool writeAny(MsgHead& head, const ScriptValue& first, const ScriptValue& second) {
    // The type of the second argument tells the forms apart: a number is a size, and anything else
    // is taken as the text.
    const auto size = second.asOptional<int>();
    if (!size) return head.WriteText(first.as<int>(), second.as<std::string>());
    const auto list = first.asOptional<std::vector<int64_t>>();
    if (!list) return head.Write(first.asOptional<bool>() ? first.as<bool>() : first.as<int64_t>(), *size);
    return std::ranges::all_of(*list, [&](int64_t one) { return head.Write(one, *size); });
}
// If a number is incomplete, the cursor stays behind the last one that was read, not at the start
// of the list.
static std::optional<std::vector<int64_t>> readList(MsgHead& head, std::string_view bytes, int size, bool isSigned,
                                                    int count) {
    std::vector<int64_t> list;
    // ssize() is signed, so a negative count gives an empty list.
    while (std::ssize(list) < count) {
        const auto one = head.Read(bytes, size, isSigned);
        if (!one) return std::nullopt;
        list.push_back(*one);
    }
    return list;
}
// A length beyond the end isn't an error, because substr() shortens it. The packet functions then
// see an incomplete packet.
static std::string_view subrange(std::string_view bytes, int offset, int length) {
    if (offset < 0 || length < 0 || static_cast<size_t>(offset) > bytes.size())
        throw std::out_of_range("the offset or length is outside the given data");
    return bytes.substr(static_cast<size_t>(offset), static_cast<size_t>(length));
}

OFFER_AS("MsgHead::new", [] { return std::make_shared<MsgHead>(); });
OFFER_FIELD(MsgHead::msgLen);
OFFER_FIELD(MsgHead::msgCmd);
OFFER_FIELD(MsgHead::msgSeq);
OFFER_FIELD(MsgHead::checkMagicNumber);
OFFER_FIELD(MsgHead::tgtID);
OFFER_FIELD(MsgHead::keyMsgSeq);
OFFER_FIELD(MsgHead::curBufPos);
OFFER_READER("MsgHead::innerBuf", [](const MsgHead& head) { return std::string_view(head.innerBuf); });
OFFER(MsgHead::SetHead);
OFFER_METHOD("MsgHead::Write", &writeAny);
OFFER(MsgHead::FillTail);
OFFER_METHOD("MsgHead::HeadFromByte", [](MsgHead& head, std::string_view bytes, int arrOffset, int inLen) {
    return inLen >= MsgHead::MSG_HEAD_SIZE && head.HeadFromByte(bytes, arrOffset);
});
OFFER(MsgHead::Read);
// Shares its name with the offer above. The additional count selects the list.
OFFER_METHOD("MsgHead::Read", &readList);
OFFER(MsgHead::ReadText);
OFFER(MsgHead::ResetMseSeq);
OFFER(MsgHead::PrepareResendSeqID);
OFFER(MsgHead::IncKeyMsgSeq);
OFFER_METHOD("MsgHead::GetKeyMsgSeq", [](const MsgHead& head) { return head.keyMsgSeq; });
OFFER_AS("MsgHead::TryGetMsgHead", [](std::string_view bytes, int arrOffset, int inLen, bool isEncryptSt) {
    return MsgHead::TryGetMsgHead(subrange(bytes, arrOffset, inLen), isEncryptSt);
});
OFFER_AS("MsgHead::TryGetMsgHeadDecrypt", [](std::string_view bytes, int arrOffset, int inLen) {
    return MsgHead::TryGetMsgHeadDecrypt(subrange(bytes, arrOffset, inLen));
});
OFFER_FIELD(MsgHead::Packet::msgLen);
OFFER_FIELD(MsgHead::Packet::msgCmd);
OFFER_FIELD(MsgHead::Packet::msgSeq);
OFFER_FIELD(MsgHead::Packet::message);
OFFER_FIELD(MsgHead::Packet::isEncryptSt);
OFFER(MsgHead::build_md5);
OFFER(MsgHead::md5_trans_unchar);
OFFER(MsgHead::hash_passwd);
// The third argument is accepted but has no effect.
OFFER_AS("MsgHead::SimpleCrypt", [](std::string_view inPwd, std::string_view inRand1, std::optional<std::string>) {
    return MsgHead::SimpleCrypt(inPwd, inRand1);
});

OFFER_AS("StEncDec::new", [] { return std::make_shared<StEncDec>(); });
OFFER_FIELD(StEncDec::pkgLen);
OFFER_FIELD(StEncDec::checkbt1);
OFFER_FIELD(StEncDec::checkbt2);
OFFER_FIELD(StEncDec::checkbt3);
OFFER_FIELD(StEncDec::checkbt4);
OFFER(StEncDec::SetToValidStruct);
OFFER(StEncDec::SetToInvalidStruct);
OFFER(StEncDec::IsValidStEncDec);
OFFER_AS("StEncDec::ValidPkgLen", [] { return StEncDec::THIS_PKG_LEN; });
OFFER_METHOD("StEncDec::GetMsgLen", [](const StEncDec&) { return StEncDec::THIS_PKG_LEN; });
OFFER_METHOD("StEncDec::IsTcp", [](const StEncDec&) { return true; });
OFFER(StEncDec::GetBytes);
// A status can't be read through this method. TryGetMsgHead() recognises one in a stream.
OFFER_METHOD("StEncDec::FromByteArray", [](const StEncDec&, std::string_view, int, int) {
    throw std::logic_error("error call StEncDec.FromByteArray");
});
// A status has no sequence number that would have to be renewed.
OFFER_METHOD("StEncDec::PrepareForResend", [](const StEncDec&) {});
