#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "engine/base/fields.h"

// What the client asks the game server, with its fields in their order:
//
//     CG_Season_Reward_Rqst{.id = id, .rewardFree = 1}.Send(1);
class HttpMsgRqstBase {
  public:
    int GetCMD() const { return m_command; }
    // Hands it to the request queue; the same command is sent at most once in so many seconds (0: no limit).
    void Send(int sendFrequencyLimit) const;

    int lastTs = 0;
    // Numbers the requests of the process; a request that is sent again keeps its number.
    uint32_t msgSeq;

  protected:
    explicit HttpMsgRqstBase(int command);

  private:
    int m_command;
};

// What the server answers, or says unasked.
class HttpMsgRspdBase {
  public:
    virtual ~HttpMsgRspdBase() = default;
    virtual int GetCMD() const = 0;

    int errorCode = 0;  // 0: success
    int timestamp = 0;  // the server's time in Unix seconds
    std::string message;
    int serverTime() const { return timestamp; }
    // What went wrong, as one of the errors that stand beside the message.
    template <class Error>
    Error error() const {
        return static_cast<Error>(errorCode);
    }

    // Scripts read these of every reply, beside its own.
    FIELDS(HttpMsgRspdBase, errorCode, timestamp, message)
    using CommonFields = HttpMsgRspdBase;
};

// The bases of the message classes; the command id makes a class known to the command table.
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

// The command table: every message class by its id.
struct MsgObjectFactory {
    // Whether a reply class has the id.
    static bool ContainsCMD(int command);
    static std::vector<int> RequestCommands();
    static std::vector<int> ReplyCommands();
    // New objects; std::invalid_argument for an id that no class has.
    static std::unique_ptr<HttpMsgRspdBase> createRspdMsgObjectByCommand(int command);
    static std::shared_ptr<HttpMsgRqstBase> createRqstMsgObjectByCommand(int command);
};
