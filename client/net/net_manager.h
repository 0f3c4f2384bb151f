#pragma once

#include <deque>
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

// Whether the heartbeat beats, and what it tells the server.
struct HeartbeatPlan {
    bool beats = false;
    bool isBattleOpening = false;  // an invitation to a friendly battle is open: it beats faster
    std::string guildId;
};

// Ask how things stand: the server answers again after a request was dropped, which it may have carried out; the device
// has slept, and what counts down with the frames stood still; or a new day has begun.
class CatchUpEvent : public engine::Event<> {
  public:
    // Whether the player has better to do: his own requests would stand behind all that is asked now. None: never.
    bool (*mustWait)() = nullptr;

    // What has to wait is raised once, as soon as it may be.
    void raise();
    void RaiseWhatWaited();

  private:
    bool m_isDue = false;
};

// The client's only channel to the game server. Requests wait in a queue, and the one at its head is posted, looked at
// every frame, sent again after time-outs and errors, and in the end answered or given up. All times run on a clock
// that is never set back.
class NetManager : public Singleton<NetManager> {
  public:
    NetManager();

    std::string httpServerURL;

    engine::Event<> NetworkErrorHandler;                   // a request was given up
    engine::Event<const HttpMsgRspdBase&> MessageHandler;  // a reply was read
    engine::Event<> LongTimeMsgHandler;                    // a request takes long
    CatchUpEvent CatchUpHandler;
    // Whether a reply is for scripts alone; none: for nobody.
    static inline bool (*belongsToScripts)(int command) = nullptr;
    engine::Event<HeartbeatPlan&> HeartbeatHandler;  // a heartbeat is due: fill in the plan
    // News that came with the heartbeat.
    engine::Event<> GuildEventHandler, FriendEventHandler, MailEventHandler;

    // Once a frame.
    void NetUpdate();
    // Dropped, without a word, while a request of the same command is queued or was sent less than its limit ago.
    void SendMsg(const HttpMsgRqstBase& request, int sendFrequencyLimit);
    // For scripts, which write the request's JSON text themselves.
    void SendMsg(int cmd, const std::string& content);
    // The same with the limits of the game's own requests.
    void SendMsg(int cmd, const std::string& content, int sendFrequencyLimit);
    // Posts it at once beside the queue and never again; its reply isn't read.
    void CreateRequest(const HttpMsgRqstBase& request);

    void ClearMsgQueue() { sendMsgQueue.clear(); }
    void ResetQueue() { sendMsgQueue.clear(); }
    // Ends a pause; requests that failed are sent again.
    void ResetQueueMsg();
    void SleepHttp(int seconds);
    void StopHttp() { isStop = true; }
    void StartHttp() { isStop = false; }
    void AddHeader(const std::string& key, const std::string& value) { headerList[key] = value; }
    void RemoveHeader(const std::string& key) { headerList.erase(key); }
    // One reply body: one message or several.
    void ParseMsg(std::string_view body);
    // The player wants something else now: its answer isn't waited for, and another one may follow at once.
    void Withdraw(int command);
    size_t queueLength() const { return sendMsgQueue.size(); }
    bool isQueued(int command) const;

  private:
    void Queue(int command, std::string content);
    enum HTTPMSGSTATE { WAITSEND, SENDING, STOP, ERROR };
    struct Entry {
        int command = 0;
        std::string content;  // as it travels; the sender's object isn't needed any more
        HTTPMSGSTATE state = WAITSEND;
        std::unique_ptr<engine::HttpRequest> www;
        double time = 0;  // when the current post began
        int sendTimes = 0;
        bool responseError = false;  // a post ended with an HTTP error status once
    };
    // Listeners may clear the queue while its head is being looked at.
    using Head = std::shared_ptr<Entry>;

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
    void Deliver(const JsonData& messages);
    void ParseEntry(int command, const std::string& content);

    void CheckHeartbeat();
    void SendHeartbeat(const HeartbeatPlan& plan);
    void OnHeartbeat(const GC_Heartbeat_Rspd& reply);

    std::deque<Head> sendMsgQueue;
    std::vector<std::unique_ptr<engine::HttpRequest>> m_posts;  // those beside the queue
    bool isStop = false;
    bool isSleep = false;
    bool isBehind = false;  // a request was dropped, and no reply has come since
    double sleepToTime = 0;
    double asleep;  // seconds without frames, as far as everybody has caught up with them
    int64_t today = 0;
    std::map<std::string, std::string> headerList;
    double lastLongTimeHandleTime;
    std::map<int, double> lastRequestMsgList;  // when a limited command may be queued again
    double lastRequest;                        // when the last one but the heartbeat was queued
    double heartbeatTime;
    int heartbeat = 0, onlineTime = 0, mailTime = 0;  // handed back to the server
};
