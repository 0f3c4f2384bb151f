#pragma once

#include <deque>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "client/core/singleton.h"
#include "common/messages/server.h"
#include "common/wire/codec.h"
#include "engine/base/action.h"
#include "engine/http/http_client.h"

// Whether to send a heartbeat, and what to send.
struct HeartbeatPlan {
    bool isNeeded = false;
    bool isBattleOpening = false;  // an invitation to a friendly battle is open, so heartbeats are more frequent
    std::string guildId;
};

// Raised when the client's data may be out of date, so that listeners request it again: when the server replies again
// after a request was dropped, after the device slept, and when a new day begins.
class CatchUpEvent : public engine::Event<> {
  public:
    // Returns whether to raise the event later. During a fight, the player's own requests would have to wait behind
    // those of the listeners. Null: never.
    bool (*mustWait)() = nullptr;

    // Raises the event now, or once as soon as mustWait() allows it.
    void raise();
    void RaiseIfDue();

  private:
    bool m_isDue = false;
};

// The client's only connection to the game server. Requests wait in a queue. The first one is posted, checked in each
// frame, and posted again after time-outs and errors, until it is answered or given up. All times are measured by a
// clock that is never set back.
class NetManager : public Singleton<NetManager> {
  public:
    NetManager();

    std::string httpServerURL;

    engine::Event<> NetworkErrorHandler;                   // a request was given up
    engine::Event<const HttpMsgRspdBase&> MessageHandler;  // a reply was decoded
    engine::Event<> LongTimeMsgHandler;                    // a request takes long
    engine::Event<> MustWaitHandler;                       // an action must wait for the reply to an earlier one
    CatchUpEvent CatchUpHandler;
    // Returns whether only scripts receive the replies of a command. Null: never.
    static inline bool (*belongsToScripts)(int command) = nullptr;
    engine::Event<HeartbeatPlan&> HeartbeatHandler;  // a heartbeat is due: fill in the plan
    // Raised when the reply to a heartbeat has news.
    engine::Event<> GuildEventHandler, FriendEventHandler, MailEventHandler;

    void NetUpdate();
    // See HttpMsgRqstBase::Send().
    bool SendMsg(const HttpMsgRqstBase& request, int sendFrequencyLimit);
    // For scripts, which write the request's JSON text themselves. Ignores it only if one of the same command is
    // queued. Unlike other requests, such a request doesn't postpone the next heartbeat.
    void SendMsg(int cmd, const std::string& content);
    // Like the function above, but with a frequency limit, and postpones the next heartbeat.
    void SendMsg(int cmd, const std::string& content, int sendFrequencyLimit);
    // Posts a request once, outside the queue, and ignores its reply.
    void CreateRequest(const HttpMsgRqstBase& request);

    void ClearMsgQueue() { sendMsgQueue.clear(); }
    // Also forgets the frequency limits. After a log-out, the data must be requested again, however recent it is.
    void ResetQueue() {
        sendMsgQueue.clear();
        m_withdrawn.clear();
        m_lastRequests.clear();
    }
    // Ends the pause that SleepHttp() or a failed request has begun, so that requests are posted again.
    void ResetQueueMsg();
    void SleepHttp(int seconds);
    void StopHttp() { isStop = true; }
    void StartHttp() { isStop = false; }
    void AddHeader(const std::string& key, const std::string& value) { headerList[key] = value; }
    void RemoveHeader(const std::string& key) { headerList.erase(key); }
    // Handles the body of a reply, which has one message or several.
    void ParseMsg(std::string_view body);
    // Removes a request that the player no longer wants. Another one of this command may be queued immediately. Returns
    // whether the request was already posted, so that the server may have carried it out.
    bool Withdraw(int command);
    // Like the function above, but removes only the requests for which the condition returns true.
    template <class Request>
    void Withdraw(const std::function<bool(const Request&)>& isUnwanted) {
        Withdraw(Request::wCmd, [&](const Entry& queued) {
            Request request;
            return ReadRequest(queued, request) && isUnwanted(request);
        });
    }
    size_t queueLength() const { return sendMsgQueue.size(); }
    bool isQueued(int command) const;
    // Returns whether a request of this command waits for its reply, and asks the player to wait if so. For actions
    // that need this reply first.
    bool MustWaitFor(int command);
    bool isHandlingReplies() const { return m_isHandlingReplies; }
    // Returns the time at which the request was queued whose reply is being handled. Returns the present time while no
    // reply is being handled, and during pushes of the server.
    double RequestTime() const;
    // Returns whether the reply that is being handled answers an action of the player, and not a request that the game
    // has sent by itself.
    bool AnswersAction() const;
    // Returns the request whose reply is being handled, or nullopt if that is a request of another class. A listener
    // finds here what the player had chosen, because a member may hold the player's next choice by then.
    template <class Request>
    std::optional<Request> AnsweredRequest() const {
        Request request;
        return m_answered && ReadRequest(*m_answered, request) ? std::optional(request) : std::nullopt;
    }

  private:
    // Returns false if the queue is full, or if the command was queued less than `sendFrequencyLimit` seconds ago.
    bool Enqueue(int command, const std::string& content, int sendFrequencyLimit);
    enum HTTPMSGSTATE { WAITSEND, SENDING, STOP, ERROR };
    struct Entry {
        int command = 0;
        std::string content;  // the encoded request
        double queuedAt = 0;
        HTTPMSGSTATE state = WAITSEND;
        std::unique_ptr<engine::HttpRequest> www;
        double time = 0;  // when the current post began
        int sendTimes = 0;
        bool isWithdrawn = false;
        bool responseError = false;  // the server has replied with an error status or damaged data
    };
    // The last request of a command.
    struct LastRequest {
        std::string action;        // its content without the request's number
        double time = -1;          // when it was queued
        double blockedUntil = -1;  // until when the command has a frequency limit
    };
    // Decodes a queued request into `request`. Returns false if it is of another class.
    static bool ReadRequest(const Entry& queued, HttpMsgRqstBase& request);
    // Shared, because listeners may clear the queue while its first request is being handled.
    using Head = std::shared_ptr<Entry>;

    bool Withdraw(int command, const std::function<bool(const Entry&)>& isUnwanted);
    // Handles the pushes that arrive with the replies to withdrawn requests, but not the replies.
    void HandleWithdrawn();
    void NoticeSleep();
    void NoticeMidnight();
    void HandleRcvedMsg();
    void HandleSending(const Head& head);
    void Post(Entry& head);
    void Drop(const Head& head);
    void GiveUp(const Head& head);
    void NoticeLongTime();
    std::unique_ptr<engine::HttpRequest> StartPost(int command, const std::string& content) const;
    static std::optional<JsonData> ReadBody(std::string_view body);
    // `request`: the one that was answered, or null.
    void Deliver(const JsonData& messages, const Head& request);
    void ParseEntry(int command, const std::string& content, const Head& request);

    void CheckHeartbeat();
    void SendHeartbeat(const HeartbeatPlan& plan);
    void OnHeartbeat(const GC_Heartbeat_Rspd& reply);

    std::deque<Head> sendMsgQueue;
    std::vector<std::unique_ptr<engine::HttpRequest>> m_posts;  // requests outside the queue
    bool isStop = false;
    bool isSleep = false;
    bool isOutdated = false;  // a reply was lost for good, and no other has come since
    double sleepToTime = 0;
    double secondsAtLastSleep;  // secondsWithoutFrames() when the last sleep was noticed
    int64_t lastDay = 0;
    std::map<std::string, std::string> headerList;
    double lastLongTimeHandleTime;
    std::vector<Head> m_withdrawn;              // requests that were already posted
    std::map<int, LastRequest> m_lastRequests;  // by command
    bool m_isHandlingReplies = false;
    Head m_answered;     // the request whose reply is being handled, or null
    double lastRequest;  // time of the last request that postpones heartbeats
    double heartbeatTime;
    int heartbeat = 0, onlineTime = 0, mailTime = 0;  // from the last heartbeat's reply; sent back with the next one
};
