#pragma once

#include <deque>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "client/core/singleton.h"
#include "client/net/messages.h"
#include "engine/http/http_client.h"
#include "engine/base/action.h"

// The client's only channel to the game server. Requests wait in a queue, and the one at its head is posted, looked at every
// frame, sent again after time-outs and errors, and in the end answered or given up. All times run on a clock that is never
// set back.
class NetManager : public Singleton<NetManager> {
  public:
    std::string httpServerURL;

    engine::Event<> NetworkErrorHandler;                       // a request was given up
    engine::Event<const HttpMsgRspdBase&> MessageHandler;      // a reply was read
    engine::Event<> LongTimeMsgHandler;                        // a request takes long
    engine::Event<> GuildEventHandler, FriendEventHandler, MailEventHandler;  // news that came with the heartbeat

    // Once a frame.
    void NetUpdate();
    // Dropped, without a word, while a request of the same command is queued or was sent less than its limit ago.
    void SendMsg(std::unique_ptr<HttpMsgRqstBase> request, int sendFrequencyLimit);
    // Beside the queue: posted once, its reply is never read.
    void PostOnce(const HttpMsgRqstBase& request);

    void ClearMsgQueue() { sendMsgQueue.clear(); }
    void ResetQueue() { sendMsgQueue.clear(); }
    void SleepHttp(int seconds);
    void StopHttp() { isStop = true; }
    void StartHttp() { isStop = false; }
    void AddHeader(const std::string& key, const std::string& value) { headerList[key] = value; }
    void RemoveHeader(const std::string& key) { headerList.erase(key); }
    // One reply body: one message or several.
    void ParseMsg(std::string_view body);
    size_t queueLength() const { return sendMsgQueue.size(); }

  private:
    enum HTTPMSGSTATE { WAITSEND, SENDING, STOP, ERROR, WAITRECONNECT };
    struct Entry {
        std::unique_ptr<HttpMsgRqstBase> message;
        int command = 0;
        HTTPMSGSTATE state = WAITSEND;
        std::unique_ptr<engine::HttpRequest> www;
        double time = 0;  // when the current post began
        int sendTimes = 0;
        bool responseError = false;  // a post ended with an HTTP error status once
    };

    void HandleRcvedMsg();
    void HandleSending(Entry& head);
    void Post(Entry& head);
    void Notice();
    void GiveUp(Entry& head);
    void ResetQueueMsg();
    void ParseEntry(int command, const std::string& content);
    void CheckHeartbeat();
    void SendHeartbeat();
    void OnHeartbeat(const GC_Heartbeat_Rspd& reply);
    std::unique_ptr<engine::HttpRequest> StartPost(const HttpMsgRqstBase& request) const;

    std::deque<Entry> sendMsgQueue;
    bool isStop = false;
    bool isSleep = false;
    double sleepToTime = 0;
    std::map<std::string, std::string> headerList;
    double lastLongTimeHandleTime = 0;
    std::map<int, double> lastRequestMsgList;  // when a limited command may be queued again
    double lastRequest = 0;                    // when the last one but the heartbeat was queued
    std::vector<std::unique_ptr<engine::HttpRequest>> m_posts;
    double heartbeatTime = 0;
    int heartbeat = 0, onlineTime = 0, mailTime = 0;  // handed back to the server
};
