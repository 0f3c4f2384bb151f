#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "engine/base/fields.h"

// A request of the client to the game server:
//
//     CG_Season_Reward_Rqst{.id = id, .rewardFree = 1}.Send(1);
class HttpMsgRqstBase {
  public:
    int GetCMD() const { return m_command; }
    // Adds the request to the queue. Ignores it if the same command was sent less than `sendFrequencyLimit` seconds
    // ago.
    void Send(int sendFrequencyLimit) const;
    // Adds the request to the queue even if others of the same command are waiting. For actions that players quickly
    // repeat with another thing, such as the next row of a list. Ignores a double tap, which is an equal request while
    // the first is waiting or for `pause` seconds. If `pause` is 0, ignores nothing.
    void SendEach(int pause) const;

    int lastTs = 0;  // version of the list that the player has chosen from, in a few requests; else 0
    // The request's number. It stays the same when the request is sent again, so the server recognizes repetitions.
    uint32_t msgSeq;

  protected:
    explicit HttpMsgRqstBase(int command);

  private:
    int m_command;
};

// A reply to a request, or a push: a message that the server sends without a request.
class HttpMsgRspdBase {
  public:
    virtual ~HttpMsgRspdBase() = default;
    virtual int GetCMD() const = 0;

    int errorCode = 0;  // 0: success; see error()
    int timestamp = 0;  // the server's clock, in Unix seconds
    std::string message;
    int serverTime() const { return timestamp; }
    // Returns the error code as an enum that is declared next to the message, such as EFightError.
    template <class Error>
    Error error() const {
        return static_cast<Error>(errorCode);
    }

    // Scripts can read these fields in every reply.
    FIELDS(HttpMsgRspdBase, errorCode, timestamp, message)
    using CommonFields = HttpMsgRspdBase;
};

// Base classes of all messages. `Command` is the message's id on the wire.
template <int Command>
class Request : public HttpMsgRqstBase {
  public:
    static constexpr int wCmd = Command;
    Request() : HttpMsgRqstBase(Command) {}
};
template <int Command>
class Reply : public HttpMsgRspdBase {
  public:
    static constexpr int wCmd = Command;
    int GetCMD() const override { return Command; }
};

// Finds message classes by their command ids.
struct MsgObjectFactory {
    // Returns whether a reply class has this id.
    static bool ContainsCMD(int command);
    static std::vector<int> RequestCommands();
    static std::vector<int> ReplyCommands();
    // Both functions create an empty message. They throw std::invalid_argument if no class has this id.
    static std::unique_ptr<HttpMsgRspdBase> createRspdMsgObjectByCommand(int command);
    static std::shared_ptr<HttpMsgRqstBase> createRqstMsgObjectByCommand(int command);
};
