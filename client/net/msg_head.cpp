#include "client/net/msg_head.h"

#include <algorithm>

#include "client/core/build_settings.h"
#include "engine/base/hash.h"
#include "engine/script/operation.h"

static bool isSize(int size) {
    return size == 1 || size == 2 || size == 4 || size == 8;
}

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
    if (!isSize(size) || curBufPos < 0 || curBufPos + size >= INNER_BUFF_SIZE) return false;
    for (int i = 0; i < size; ++i)
        innerBuf[static_cast<size_t>(curBufPos++)] = static_cast<char>(static_cast<uint64_t>(value) >> (8 * i));
    return true;
}

bool MsgHead::WriteText(int length, std::string_view text) {
    if (length < 0 || curBufPos < 0 || length >= INNER_BUFF_SIZE - curBufPos) return false;
    std::ranges::copy(text.substr(0, static_cast<size_t>(length)), innerBuf.begin() + curBufPos);
    curBufPos += length;
    return true;
}

bool MsgHead::FillTail(int finalSize) {
    if (curBufPos < 0 || curBufPos >= finalSize || finalSize > INNER_BUFF_SIZE) return false;
    innerBuf[static_cast<size_t>(curBufPos)] = 0;
    curBufPos = finalSize;
    return true;
}

std::optional<int64_t> MsgHead::Read(std::string_view bytes, int size, bool isSigned) {
    if (!isSize(size) || curBufPos < 0 || static_cast<size_t>(curBufPos) + static_cast<size_t>(size) > bytes.size())
        return std::nullopt;
    uint64_t value = 0;
    for (int i = 0; i < size; ++i)
        value |= uint64_t{static_cast<unsigned char>(bytes[static_cast<size_t>(curBufPos++)])} << (8 * i);
    const int unused = 64 - 8 * size;
    return isSigned ? static_cast<int64_t>(value << unused) >> unused : static_cast<int64_t>(value);
}

std::optional<std::string> MsgHead::ReadText(std::string_view bytes, int length) {
    if (length < 0 || curBufPos < 0 || static_cast<size_t>(curBufPos) + static_cast<size_t>(length) > bytes.size())
        return std::nullopt;
    std::string text(bytes.substr(static_cast<size_t>(curBufPos), static_cast<size_t>(length)));
    curBufPos += length;
    text.erase(text.find_last_not_of('\0') + 1);
    return text;
}

bool MsgHead::HeadFromByte(std::string_view bytes, int offset) {
    if (offset < 0 || bytes.size() < static_cast<size_t>(offset) + MSG_HEAD_SIZE) return false;
    curBufPos = offset;
    const auto next = [&](int size) { return *Read(bytes, size, false); };
    msgLen = static_cast<uint16_t>(next(2));
    msgCmd = static_cast<uint16_t>(next(2));
    for (uint32_t* field : {&msgSeq, &checkMagicNumber, &tgtID, &keyMsgSeq}) *field = static_cast<uint32_t>(next(4));
    return true;
}

bool MsgHead::ResetMseSeq() {
    msgSeqBase = 0;
    return true;
}

bool MsgHead::PrepareResendSeqID() {
    msgSeq = ++msgSeqBase;
    return true;
}

std::optional<MsgHead::Packet> MsgHead::TryGetMsgHead(std::string_view bytes, bool& isEncryptSt) {
    MsgHead head;
    const auto length = head.Read(bytes, 2, false);
    if (!length || bytes.size() < static_cast<size_t>(*length)) return std::nullopt;
    const bool isStatus = static_cast<size_t>(*length) == StEncDec::valid.size() && StEncDec::IsValid(bytes);
    if (isStatus && (bytes.size() >= MSG_HEAD_SIZE || !isEncryptSt)) {
        isEncryptSt = true;
        return Packet{static_cast<int>(*length), 0, 0, {}};
    }
    if (!head.HeadFromByte(bytes, 0)) return std::nullopt;
    return Packet{head.msgLen, head.msgCmd, head.msgSeq, std::string(bytes.substr(0, head.msgLen))};
}

std::optional<std::string> MsgHead::build_md5(std::string_view id, std::string_view passwrd, std::string_view random) {
    constexpr size_t most = 255;
    if (id.size() + passwrd.size() + random.size() > most) return std::nullopt;
    const std::string digits = engine::md5(std::string(id).append(passwrd).append(random));
    std::string digest;
    for (size_t i = 0; i < digits.size(); i += 2)
        digest += static_cast<char>(std::stoi(digits.substr(i, 2), nullptr, 16));
    return digest;
}

std::string MsgHead::md5_trans_unchar(std::string_view md5Rst) {
    constexpr std::string_view letters = "0123456789abcdef";
    std::string digits;
    for (const char one : md5Rst.substr(0, 5)) {
        digits += letters[static_cast<unsigned char>(one) >> 4];
        digits += letters[static_cast<unsigned char>(one) & 15];
    }
    return digits;
}

// Letters outside ASCII count as one question mark each.
static std::string ascii(std::string_view text) {
    std::string plain;
    for (const char one : text) {
        const auto byte = static_cast<unsigned char>(one);
        if (byte < 0x80)
            plain += one;
        else if (byte >= 0xC0)
            plain += byte >= 0xF0 ? "??" : "?";  // one of two UTF-16 units counts twice
    }
    return plain;
}

std::string MsgHead::hash_passwd(std::string_view inAccountName, std::string_view inPasswd) {
    return md5_trans_unchar(
        build_md5(ascii(inAccountName), ascii(inPasswd), BuildSettings::passwordSalt).value_or(std::string(16, '\0')));
}

std::optional<std::string> MsgHead::SimpleCrypt(std::string_view inPwd, std::string_view inRand1) {
    return build_md5(BuildSettings::passwordKey, inPwd, inRand1);
}

OFFER_AS("MsgHead::new", [] { return std::make_shared<MsgHead>(); });
OFFER(MsgHead::SetHead);
OFFER(MsgHead::Write);
OFFER(MsgHead::WriteText);
OFFER(MsgHead::FillTail);
OFFER(MsgHead::HeadFromByte);
OFFER(MsgHead::Read);
OFFER(MsgHead::ReadText);
OFFER(MsgHead::ResetMseSeq);
OFFER(MsgHead::PrepareResendSeqID);
OFFER(MsgHead::build_md5);
OFFER(MsgHead::md5_trans_unchar);
OFFER(MsgHead::hash_passwd);
OFFER(MsgHead::SimpleCrypt);
OFFER_METHOD("MsgHead::GetBytes", [](const MsgHead& head) {
    return head.innerBuf.substr(0, static_cast<size_t>(std::clamp(head.curBufPos, 0, MsgHead::INNER_BUFF_SIZE)));
});
OFFER_METHOD("MsgHead::GetHead", [](const MsgHead& head) {
    return std::vector<int64_t>{head.msgLen,           head.msgCmd, head.msgSeq,
                                head.checkMagicNumber, head.tgtID,  head.keyMsgSeq};
});
