#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "engine/base/fields.h"

// Tells what the queue does with a request while an equal one waits for its reply. Different requests are all sent.
enum class Repeated {
    Refused,  // asks the player to wait, but ignores the second tap of a double tap: for most actions of the player
    Ignored,  // does nothing, because the first reply is enough: for requests that the game sends by itself. Refusals
              // are shown only if a listener does it.
    Counted,  // sends it as well: for orders that the player confirms one by one
};

// A request of the client to the game server:
//
//     CG_Season_Reward_Rqst{.id = id, .rewardFree = 1}.Send(1);
class HttpMsgRqstBase {
  public:
    int GetCMD() const { return m_command; }
    Repeated repeated() const { return m_repeated; }
    // Adds the request to the queue, unless it is repeated too early: see `Repeated`. It is also too early if the same
    // command was sent less than `sendFrequencyLimit` seconds ago. Returns whether the request will be sent.
    bool Send(int sendFrequencyLimit) const;

    int lastTs = 0;  // time of the data that the player saw, in Unix seconds; 0 in requests that don't depend on it
    // The request's number. It stays the same when the request is sent again, so the server recognizes repetitions.
    uint32_t msgSeq;

  protected:
    HttpMsgRqstBase(int command, Repeated repeated);

  private:
    int m_command;
    Repeated m_repeated;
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
template <int Command, Repeated WhenRepeated = Repeated::Refused>
class Request : public HttpMsgRqstBase {
  public:
    static constexpr int wCmd = Command;
    Request() : HttpMsgRqstBase(Command, WhenRepeated) {}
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
