#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

// The binary messages of an older protocol, which scripts may still speak: a head of 20 bytes, numbers with the lowest
// byte first, at most 1024 bytes. Nothing is read or written beyond the bytes that there are.
class MsgHead {
  public:
    static constexpr int MSG_HEAD_SIZE = 20, INNER_BUFF_SIZE = 1024;
    static constexpr uint32_t FIX_CHECK_MAGIC_NUMBER = 0x6666EEEE;

    uint16_t msgLen = 0, msgCmd = 0;
    uint32_t msgSeq = 0, checkMagicNumber = 0, tgtID = 0, keyMsgSeq = 0;
    int curBufPos = 0;  // where the next value is written or read
    std::string innerBuf = std::string(INNER_BUFF_SIZE, '\0');

    // Begins a message with its head and the next sequence number.
    bool SetHead(uint16_t inMsgLen, uint16_t inMsgCmd);
    // False, with nothing written, when it would reach the buffer's end. A number has 1, 2, 4 or 8 bytes.
    bool Write(int64_t value, int size);
    bool WriteText(int length, std::string_view text);
    bool FillTail(int finalSize);

    bool HeadFromByte(std::string_view bytes, int offset);
    // None behind the end of the bytes.
    std::optional<int64_t> Read(std::string_view bytes, int size, bool isSigned);
    std::optional<std::string> ReadText(std::string_view bytes, int length);

    static bool ResetMseSeq();
    bool PrepareResendSeqID();
    // Takes the next number of the requests that the client sends.
    void IncKeyMsgSeq();

    // The next packet of a stream, none when it isn't whole.
    struct Packet {
        int msgLen = 0, msgCmd = 0;
        uint32_t msgSeq = 0;
        std::string message;
        bool isEncryptSt = false;
    };
    static std::optional<Packet> TryGetMsgHeadDecrypt(std::string_view bytes);
    // The same; once in a stream it may also be the encryption status, which the packet then says.
    static std::optional<Packet> TryGetMsgHead(std::string_view bytes, bool isEncryptSt);

    // MD5 of the three together, 16 bytes; none when they are longer than 255 bytes.
    static std::optional<std::string> build_md5(std::string_view id, std::string_view passwrd, std::string_view random);
    static std::string md5_trans_unchar(std::string_view md5Rst);  // its first 10 digits
    static std::string hash_passwd(std::string_view inAccountName, std::string_view inPasswd);
    static std::optional<std::string> SimpleCrypt(std::string_view inPwd, std::string_view inRand1);

  private:
    static inline uint32_t msgSeqBase = 0;
};

// Tells the other side that what follows is enciphered.
struct StEncDec {
    static constexpr uint16_t THIS_PKG_LEN = 6;
    uint16_t pkgLen = THIS_PKG_LEN;
    uint8_t checkbt1 = 17, checkbt2 = 91, checkbt3 = 27, checkbt4 = 237;

    void SetToValidStruct() { *this = {}; }
    void SetToInvalidStruct() { *this = {0, 0, 0, 0, 0}; }
    bool IsValidStEncDec() const;
    std::string GetBytes() const;  // with ten more, all 0
};
