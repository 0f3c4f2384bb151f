#include "client/net/net_manager.h"

#include <algorithm>
#include <cmath>

#include "client/account/account_prox.h"
#include "client/battle/board/game_play_controller.h"
#include "client/core/event_ctrl.h"
#include "client/core/game_data_porx.h"
#include "client/net/wire/codec.h"
#include "client/social/friend_proxy.h"
#include "client/ui/ui_window_manager.h"
#include "engine/base/clock.h"
#include "engine/base/log.h"
#include "engine/http/http_client.h"

using engine::Clock;
using engine::HttpRequest;

static constexpr int pingCommand = CG_Ping_Rqst::wCmd;
static constexpr int heartbeatCommand = CG_Heartbeat_Rqst::wCmd;
static constexpr int paymentCommand = 11602;  // the player's money is at stake: it waits longer and is never dropped
static constexpr int guideCommand = 10113;    // fails quietly

static constexpr int RESEND_DELAY_TIME = 5;
static constexpr int RESEND_MAX_TIMES = 5;
static constexpr int RESEND_TIP_TIMES = 3;
static constexpr size_t longestQueue = 100;

void HttpMsgRqstBase::Send(int sendFrequencyLimit) const { NetManager::inst().SendMsg(Copy(), sendFrequencyLimit); }

void NetManager::SendMsg(std::unique_ptr<HttpMsgRqstBase> request, int sendFrequencyLimit) {
    if (isStop) return;
    const int command = request->GetCMD();
    const double now = Clock::sinceStart();
    if (sendFrequencyLimit > 0) {
        const auto last = lastRequestMsgList.find(command);
        if (last != lastRequestMsgList.end() && now <= last->second) return;
    }
    for (const Entry& entry : sendMsgQueue)
        if (entry.command == command) return;
    if (sendMsgQueue.size() >= longestQueue) ClearMsgQueue();
    Entry entry;
    entry.message = std::move(request);
    entry.command = command;
    sendMsgQueue.push_back(std::move(entry));
    if (command != heartbeatCommand) lastRequest = now;
    if (sendFrequencyLimit >= 1) lastRequestMsgList[command] = now + sendFrequencyLimit;
}

void NetManager::SleepHttp(int seconds) {
    isSleep = true;
    sleepToTime = Clock::sinceStart() + seconds;
}

void NetManager::NetUpdate() {
    std::erase_if(m_posts, [](const auto& post) { return post->state() != HttpRequest::State::Running; });
    if (isStop) return;
    if (isSleep) {
        if (Clock::sinceStart() - sleepToTime >= 1) ResetQueueMsg();
        return;
    }
    CheckHeartbeat();
    HandleRcvedMsg();
}

void NetManager::ResetQueueMsg() {
    for (Entry& entry : sendMsgQueue)
        if (entry.state == STOP || entry.state == ERROR || entry.state == WAITRECONNECT) entry.state = STOP;
    isSleep = false;
}

std::unique_ptr<HttpRequest> NetManager::StartPost(const HttpMsgRqstBase& request) const {
    const HttpRequest::Pairs form = {{"c", std::to_string(request.GetCMD())},
                                     {"r", MsgHelper::EncodeBase64String(Codec::EncodeRequest(request))}};
    const HttpRequest::Pairs headers(headerList.begin(), headerList.end());
    const std::string url = httpServerURL + "&t=" + std::to_string(Clock::utcMilliseconds());
    return HttpRequest::post(url, form, headers, request.GetCMD() == paymentCommand ? 10 : 3);
}

void NetManager::PostOnce(const HttpMsgRqstBase& request) { m_posts.push_back(StartPost(request)); }

void NetManager::Post(Entry& head) {
    head.time = Clock::sinceStart();
    head.state = SENDING;
    ++head.sendTimes;
    head.www = StartPost(*head.message);
}

// At most once a second.
void NetManager::Notice() {
    const double now = Clock::sinceStart();
    if (now - lastLongTimeHandleTime <= 1) return;
    lastLongTimeHandleTime = now;
    LongTimeMsgHandler.raise();
}

void NetManager::HandleRcvedMsg() {
    if (sendMsgQueue.empty()) return;
    Entry& head = sendMsgQueue.front();
    switch (head.state) {
        case WAITSEND:
        case STOP: Post(head); break;
        case ERROR:
            head.state = STOP;
            SleepHttp(3);
            break;
        case SENDING: HandleSending(head); break;
        case WAITRECONNECT: break;
    }
}

void NetManager::HandleSending(Entry& head) {
    const bool payment = head.command == paymentCommand, isHeartbeat = head.command == heartbeatCommand;
    const int soft = payment ? 9 : 3, hard = payment ? 10 : 5;
    const int elapsed = static_cast<int>(Clock::sinceStart() - head.time);
    const HttpRequest::State state = head.www->state();
    const bool slow = head.sendTimes > RESEND_TIP_TIMES;

    if (elapsed > soft) {
        if (isHeartbeat) return sendMsgQueue.pop_front();
        if (!slow) return Post(head);
        Notice();
    }
    if (state == HttpRequest::State::Done) {
        if (head.www->body().empty()) return Post(head);
        const std::string body = head.www->body();
        sendMsgQueue.pop_front();
        return ParseMsg(body);
    }
    if (state != HttpRequest::State::Running) {
        if (isHeartbeat) return sendMsgQueue.pop_front();
        head.state = ERROR;
        if (state == HttpRequest::State::HttpError) {
            head.responseError = true;
            return;
        }
        if (head.sendTimes > RESEND_MAX_TIMES) return GiveUp(head);
        if (slow) Notice();
        return Post(head);
    }
    if (elapsed <= hard) {
        if (head.sendTimes > RESEND_MAX_TIMES) return GiveUp(head);
        if (slow) Notice();
        return;
    }
    if (isHeartbeat) return sendMsgQueue.pop_front();
    head.state = STOP;
    engine::Log::info("消息超时:" + std::to_string(elapsed));
    SleepHttp(1);
}

void NetManager::GiveUp(Entry& head) {
    const int command = head.command;
    head.state = STOP;
    head.sendTimes = 0;
    if (head.responseError && command != pingCommand && command != paymentCommand)
        sendMsgQueue.pop_front();
    else
        SleepHttp(RESEND_DELAY_TIME);
    if (command != guideCommand) NetworkErrorHandler.raise();
}

void NetManager::ParseMsg(std::string_view body) {
    std::string fault;
    const JsonData value = JsonData::parse(MsgHelper::DecodeBase64String(body), fault);
    if (!fault.empty()) return engine::Log::warning("a reply can't be read: " + fault);
    int command = 0;
    std::string content;
    if (!value.isArray()) {
        if (MsgHelper::PeekMsg(value, command, content)) ParseEntry(command, content);
        return;
    }
    for (const JsonData& entry : value.items()) {
        if (!MsgHelper::PeekMsg(entry, command, content)) return;
        ParseEntry(command, content);
    }
}

void NetManager::ParseEntry(int command, const std::string& content) {
    // What a listener throws costs only this message.
    engine::guarded("reply " + std::to_string(command), [&] {
        if (const std::unique_ptr<HttpMsgRspdBase> reply = MsgHelper::DecodeMsg(command, content)) {
            if (command == GC_Heartbeat_Rspd::wCmd)
                OnHeartbeat(static_cast<const GC_Heartbeat_Rspd&>(*reply));
            else
                MessageHandler.raise(*reply);
        }
        EventCtrl::inst().TriggerEvent(command, content);
    });
}

void NetManager::CheckHeartbeat() {
    if (!AccountProx::inst().haveplayerAccount() || GamePlayController::isInBattle) return;
    if (uiWindowManager::inst().IsAlreadyShowed("MatchingBattleView")) return;
    const double now = Clock::sinceStart();
    const double interval = FriendProxy::inst().isBattleOpening() ? 2.5 : 5;
    if (now - heartbeatTime < interval || now - lastRequest < 1) return;
    SendHeartbeat();
    heartbeatTime = now;
}

void NetManager::SendHeartbeat() {
    CG_Heartbeat_Rqst request;
    request.heartbeat = heartbeat;
    request.onlineTime = onlineTime;
    request.mailTime = mailTime;
    request.friendBattle = FriendProxy::inst().isBattleOpening() ? 1 : 0;
    request.guideId = gameDataPorx::inst()._data.guildId;
    request.Send(1);
}

void NetManager::OnHeartbeat(const GC_Heartbeat_Rspd& reply) {
    heartbeat = reply.heartbeat;
    onlineTime = reply.onlineTime;
    mailTime = reply.mailTime;
    if (reply.guildEvent > 0) GuildEventHandler.raise();
    if (reply.friendEvent > 0) FriendEventHandler.raise();
    if (reply.mailEvent >= 1) MailEventHandler.raise();
}
