#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

// A whole binary message, not only its head. The protocol is an older one, which scripts may still use. The head has 20
// bytes, the message 1024 at most. Numbers are little-endian.
class MsgHead {
  public:
    static constexpr int MSG_HEAD_SIZE = 20, INNER_BUFF_SIZE = 1024;
    static constexpr uint32_t FIX_CHECK_MAGIC_NUMBER = 0x6666EEEE;

    uint16_t msgLen = 0, msgCmd = 0;
    uint32_t msgSeq = 0, checkMagicNumber = 0, tgtID = 0, keyMsgSeq = 0;
    int curBufPos = 0;  // where the next value is written or read
    std::string innerBuf = std::string(INNER_BUFF_SIZE, '\0');

    // Starts a new message by writing its head, with the next sequence number.
    bool SetHead(uint16_t inMsgLen, uint16_t inMsgCmd);
    // Return false and write nothing if there isn't enough room. `size` is 1, 2, 4 or 8 bytes.
    bool Write(int64_t value, int size);
    bool WriteText(int length, std::string_view text);
    bool FillTail(int finalSize);

    bool HeadFromByte(std::string_view bytes, int offset);
    // Return nullopt if there aren't enough bytes.
    std::optional<int64_t> Read(std::string_view bytes, int size, bool isSigned);
    std::optional<std::string> ReadText(std::string_view bytes, int length);

    static bool ResetMseSeq();
    bool PrepareResendSeqID();
    // Sets keyMsgSeq to the next sequence number of the client's own requests.
    void IncKeyMsgSeq();

    // A packet from a stream. The functions below return the next one, or nullopt if it isn't complete yet.
    struct Packet {
        int msgLen = 0, msgCmd = 0;
        uint32_t msgSeq = 0;
        std::string message;
        bool isEncryptSt = false;
    };
    static std::optional<Packet> TryGetMsgHeadDecrypt(std::string_view bytes);
    // Also recognises the encryption status (StEncDec), and marks the packet as one. If `isEncryptSt` is set, it needs
    // at least 20 bytes for that.
    static std::optional<Packet> TryGetMsgHead(std::string_view bytes, bool isEncryptSt);

    // Returns the MD5 of the three texts together, as 16 bytes. Returns nullopt if they are longer than 255 bytes.
    static std::optional<std::string> build_md5(std::string_view id, std::string_view passwrd, std::string_view random);
    static std::string md5_trans_unchar(std::string_view md5Rst);  // the first 10 hexadecimal digits of an MD5
    static std::string hash_passwd(std::string_view inAccountName, std::string_view inPasswd);
    static std::optional<std::string> SimpleCrypt(std::string_view inPwd, std::string_view inRand1);

  private:
    static inline uint32_t msgSeqBase = 0;
};

// Announces that the following messages are encrypted.
struct StEncDec {
    static constexpr uint16_t THIS_PKG_LEN = 6;
    uint16_t pkgLen = THIS_PKG_LEN;
    uint8_t checkbt1 = 17, checkbt2 = 91, checkbt3 = 27, checkbt4 = 237;

    void SetToValidStruct() { *this = {}; }
    void SetToInvalidStruct() { *this = {0, 0, 0, 0, 0}; }
    bool IsValidStEncDec() const;
    std::string GetBytes() const;  // followed by ten bytes of 0
};
