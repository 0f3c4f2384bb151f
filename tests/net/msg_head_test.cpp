/*
 * Checks the byte layout, the buffer limits, the stream search and the password hash of MsgHead.
 * The tests write into innerBuf and read the same bytes back, and curBufPos is the position for
 * both directions. The sequence counter outlives a single head, so the layout test resets it
 * before it compares bytes.
 */
#include "client/net/msg_head.h"

#include <gtest/gtest.h>

namespace {

TEST(BinaryMessages, BeginWithTheirHeader) {
    MsgHead::ResetMseSeq();
    MsgHead head;
    head.keyMsgSeq = 5;
    ASSERT_TRUE(head.SetHead(30, 10094));
    // Numbers are little-endian: 30 becomes 1E 00, and 10094 is 0x276E, so 6E 27. The explicit
    // length 20 is needed because the text contains zero bytes.
    const std::string expected{"\x1E\x00\x6E\x27\x01\x00\x00\x00\xEE\xEE\x66\x66\x00\x00\x00\x00\x05\x00\x00\x00", 20};
    EXPECT_EQ(head.innerBuf.substr(0, 20), expected);
    MsgHead read;
    ASSERT_TRUE(read.HeadFromByte("xx" + head.innerBuf, 2));
    EXPECT_EQ(read.msgCmd, 10094);
    EXPECT_EQ(read.keyMsgSeq, 5u);
    EXPECT_FALSE(read.HeadFromByte(expected, 1));
}

TEST(BinaryMessages, AreNeverWrittenBeyondTheirBuffer) {
    MsgHead head;
    head.curBufPos = 1020;
    // 1020 + 4 = 1024 is refused, while 1019 + 4 = 1023 below still fits.
    EXPECT_FALSE(head.Write(1, 4));
    head.curBufPos = 1019;
    EXPECT_TRUE(head.Write(-2, 4));
    EXPECT_EQ(head.curBufPos, 1023);
    EXPECT_FALSE(head.WriteText(1, "a"));
    EXPECT_FALSE(head.FillTail(1 << 20));
    head.curBufPos = 1019;
    EXPECT_EQ(head.Read(head.innerBuf, 4, true), -2);
    head.curBufPos = 1022;
    EXPECT_FALSE(head.Read(head.innerBuf, 4, true));
    EXPECT_FALSE(head.ReadText(head.innerBuf, 3));
    head.curBufPos = -1;
    EXPECT_FALSE(head.Write(1, 1));
}

TEST(BinaryMessages, AreFoundInAStream) {
    const std::string status = StEncDec().GetBytes().substr(0, 6);
    EXPECT_EQ(status, std::string("\x06\x00\x11\x5B\x1B\xED", 6));
    EXPECT_TRUE(MsgHead::TryGetMsgHead(status, false)->isEncryptSt);
    EXPECT_FALSE(MsgHead::TryGetMsgHead(status, true));
    MsgHead head;
    head.SetHead(24, 77);
    const auto packet = MsgHead::TryGetMsgHead(head.innerBuf, true);
    ASSERT_TRUE(packet);
    EXPECT_EQ(packet->msgCmd, 77);
    EXPECT_EQ(packet->message.size(), 24u);
    EXPECT_FALSE(MsgHead::TryGetMsgHead(head.innerBuf.substr(0, 23), true));
}

TEST(BinaryMessages, HashPasswords) {
    EXPECT_EQ(MsgHead::hash_passwd("wren", "secret").size(), 10u);
    EXPECT_NE(MsgHead::hash_passwd("wren", "secret"), MsgHead::hash_passwd("wren", "Secret"));
    EXPECT_EQ(MsgHead::hash_passwd(std::string(250, 'a'), "secret"), "0000000000");
    // The three parts hash like the joined text "abc", whose MD5 begins with these ten digits.
    EXPECT_EQ(MsgHead::md5_trans_unchar(*MsgHead::build_md5("a", "b", "c")), "900150983c");
}

}  // namespace
