/*
 * Sends requests to the server over HTTP and hands out the messages that come back. SendMsg()
 * appends to a queue, and NetUpdate(), which has to be called regularly, works on its front entry
 * only, so a request waits until those before it are answered or dropped. A failed entry is posted
 * again, at once or after a pause, until GiveUp() decides about it. A reply passes through
 * ReadBody(), Deliver() and ParseEntry(), which serves the C++ listeners and then the scripts.
 * `isOutdated` records that messages may be lost, and leads to CatchUpHandler after the next good
 * reply.
 */
#include "client/net/net_manager.h"

#include <algorithm>
#include <utility>

#include "client/core/event_ctrl.h"
#include "client/core/time_utils.h"
#include "common/messages/account.h"
#include "common/wire/codec.h"
#include "engine/base/clock.h"
#include "engine/base/log.h"

using engine::Clock;
using engine::HttpRequest;

static constexpr int pingCommand = CG_Ping_Rqst::wCmd;
static constexpr int heartbeatCommand = CG_Heartbeat_Rqst::wCmd;
static constexpr int paymentCommand = 11602;  // has longer time limits and is never dropped
static constexpr int guideCommand = 10113;    // given up without a message to the player

static constexpr int RESEND_DELAY_TIME = 5;  // seconds of pause after giving up
// Both limits are compared with `>`, and the first post counts too: a request is slow from its
// fourth post on, and the sixth is its last.
static constexpr int RESEND_MAX_TIMES = 5;
static constexpr int RESEND_TIP_TIMES = 3;
static constexpr size_t maxQueueLength = 100;

// The value means nothing by itself. NoticeSleep() looks at how much it has grown.
static double secondsWithoutFrames() {
    return Clock::realSeconds() - Clock::sinceStart();
}

// Start all clocks at the present time, so that the first heartbeat and the first notice of a slow
// connection have to wait for their full intervals.
NetManager::NetManager()
    : secondsAtLastSleep(secondsWithoutFrames()),
      lastLongTimeHandleTime(Clock::sinceStart()),
      lastRequest(Clock::sinceStart()),
      heartbeatTime(Clock::sinceStart()) {}

bool HttpMsgRqstBase::Send(int sendFrequencyLimit) const {
    return NetManager::inst().SendMsg(*this, sendFrequencyLimit);
}

// Returns true only if the request has been queued. Its rule decides about a repetition of a
// waiting request: Counted lets it through, Ignored drops it silently, and otherwise
// MustWaitHandler is raised. The frequency limit and a full queue apply to every rule. A stop and
// a double tap return false without the event.
bool NetManager::SendMsg(const HttpMsgRqstBase& request, int sendFrequencyLimit) {
    const int command = request.GetCMD();
    const Repeated rule = request.repeated();
    const std::string content = Codec::EncodeRequest(request);
    // Equal actions differ in the number before the first comma, so only the rest can be compared.
    const std::string action = content.substr(content.find(','));  // without the number of the request
    // The player doesn't mean the second tap of a double tap, even if the first one has been answered in between.
    constexpr double doubleTap = 0.3;
    LastRequest& last = m_lastRequests[command];
    // After a request at 10.0 seconds, the same action is refused at 10.2 and passes this test at
    // 10.4.
    const bool isDoubleTap =
        rule == Repeated::Refused && last.action == action && Clock::sinceStart() - last.time < doubleTap;
    if (isStop || isDoubleTap) return false;
    // The front entry stays in the queue while its post is running, so it counts as waiting as
    // well.
    const bool isWaiting = rule != Repeated::Counted && std::ranges::any_of(sendMsgQueue, [&](const Head& queued) {
                               return queued->content.ends_with(action);
                           });
    if (isWaiting || !Enqueue(command, content, sendFrequencyLimit)) {
        if (rule != Repeated::Ignored) MustWaitHandler.raise();
        return false;
    }
    last.action = action;
    last.time = Clock::sinceStart();
    // CheckHeartbeat() waits for a second without other requests, so a heartbeat must not count as
    // one.
    if (command != heartbeatCommand) lastRequest = last.time;
    return true;
}

// Allows one entry for each command, whatever its content, and drops others without an event.
void NetManager::SendMsg(int command, const std::string& content, int sendFrequencyLimit) {
    if (!isStop && !isQueued(command) && Enqueue(command, content, sendFrequencyLimit) && command != heartbeatCommand)
        lastRequest = Clock::sinceStart();
}

// Also accepts a request during a stop. It stays in the queue until NetUpdate() may send again.
void NetManager::SendMsg(int cmd, const std::string& content) {
    if (!isQueued(cmd)) Enqueue(cmd, content, 0);
}

bool NetManager::Enqueue(int command, const std::string& content, int sendFrequencyLimit) {
    LastRequest& last = m_lastRequests[command];
    const double now = Clock::sinceStart();
    // A limit of 0 neither checks the block nor sets one. A request with a limit of 1 at second 20
    // blocks others of its command that have a limit up to second 21.
    const bool isTooEarly = sendFrequencyLimit > 0 && now <= last.blockedUntil;
    if (isTooEarly || sendMsgQueue.size() >= maxQueueLength) return false;
    const Head entry = std::make_shared<Entry>();
    entry->command = command;
    entry->content = content;
    entry->queuedAt = now;
    sendMsgQueue.push_back(entry);
    if (sendFrequencyLimit > 0) last.blockedUntil = now + sendFrequencyLimit;
    return true;
}

bool NetManager::isQueued(int command) const {
    return std::any_of(sendMsgQueue.begin(), sendMsgQueue.end(),
                       [command](const Head& queued) { return queued->command == command; });
}

bool NetManager::MustWaitFor(int command) {
    if (!isQueued(command)) return false;
    MustWaitHandler.raise();
    return true;
}

// While an answer is being handled, this is the time when its request was queued, not when it was
// last posted. For pushes it is the present time.
double NetManager::RequestTime() const {
    return m_answered ? m_answered->queuedAt : Clock::sinceStart();
}

// An entry keeps only its command, so a new request object is created to ask for the rule.
bool NetManager::AnswersAction() const {
    return m_answered &&
           MsgObjectFactory::createRqstMsgObjectByCommand(m_answered->command)->repeated() != Repeated::Ignored;
}

bool NetManager::ReadRequest(const Entry& queued, HttpMsgRqstBase& request) {
    if (queued.command != request.GetCMD()) return false;
    std::string fault;
    return Codec::DecodeRequest(JsonData::parse(queued.content, fault), request);
}

bool NetManager::Withdraw(int command) {
    return Withdraw(command, [](const Entry&) { return true; });
}

// Returns true if a removed request had already been posted, which means that the server may have
// carried it out.
bool NetManager::Withdraw(int command, const std::function<bool(const Entry&)>& isUnwanted) {
    bool wasPosted = false;
    std::erase_if(sendMsgQueue, [&](const Head& queued) {
        if (queued->command != command || !isUnwanted(*queued)) return false;
        // An entry leaves WAITSEND with its first post and doesn't return to it. So all other
        // states, even STOP and ERROR, mean that the server may know the request.
        if (queued->state == WAITSEND) return true;
        wasPosted = true;
        // Ignore the pushes of a login: they are about its player, but another one logs in instead.
        if (command != CG_User_Login_Rqst::wCmd) m_withdrawn.push_back(queued);
        return true;
    });
    // Forget the last action and the frequency limit too, so that the command can be sent again at
    // once.
    m_lastRequests.erase(command);
    return wasPosted;
}

void NetManager::HandleWithdrawn() {
    // Empty the list first: running requests are put back into it, and listeners called by
    // Deliver() may withdraw more.
    const std::vector<Head> withdrawn = std::exchange(m_withdrawn, {});
    for (const Head& request : withdrawn) {
        const HttpRequest::State state = request->www->state();
        if (state == HttpRequest::State::Running) {
            m_withdrawn.push_back(request);
            continue;
        }
        // ParseEntry() then skips the answer itself, but still handles the pushes that came with
        // it.
        request->isWithdrawn = true;
        const bool hasReply = state == HttpRequest::State::Done;
        if (const std::optional<JsonData> messages = hasReply ? ReadBody(request->www->body()) : std::nullopt)
            Deliver(*messages, request);
        else
            isOutdated = true;  // the pushes are lost, because nobody repeats the request
    }
}

// Posts at once, past the queue. `m_posts` only keeps the request until it has finished: its reply
// isn't read, and a failure isn't repeated.
void NetManager::CreateRequest(const HttpMsgRqstBase& request) {
    m_posts.push_back(StartPost(request.GetCMD(), Codec::EncodeRequest(request)));
}

std::unique_ptr<HttpRequest> NetManager::StartPost(int command, const std::string& content) const {
    const HttpRequest::Pairs form = {{"c", std::to_string(command)}, {"r", MsgHelper::EncodeBase64String(content)}};
    const HttpRequest::Pairs headers(headerList.begin(), headerList.end());
    // `httpServerURL` must already contain a "?", because "&" only continues a query.
    const std::string url = httpServerURL + "&t=" + std::to_string(Clock::utcMilliseconds());
    return HttpRequest::post(url, form, headers, command == paymentCommand ? 10 : 3);
}

void NetManager::SleepHttp(int seconds) {
    isSleep = true;
    sleepToTime = Clock::sinceStart() + seconds;
}

// Ends a pause. An entry left in ERROR would start another one, while STOP lets the next update
// post it.
void NetManager::ResetQueueMsg() {
    for (const Head& queued : sendMsgQueue)
        if (queued->state == ERROR) queued->state = STOP;
    isSleep = false;
}

// Several calls during a wait lead to a single event.
void CatchUpEvent::raise() {
    m_isDue = true;
    RaiseIfDue();
}

void CatchUpEvent::RaiseIfDue() {
    if (!m_isDue || (mustWait && mustWait())) return;
    // Clear the mark before the listeners run. If one of them calls raise() and the event has to
    // wait, clearing it afterwards would lose that call.
    m_isDue = false;
    Event::raise();
}

void NetManager::NoticeSleep() {
    constexpr double shortestSleep = 2;
    const double now = secondsWithoutFrames();
    // The stored value stays as it is here, so shorter gaps add up: four of half a second count as
    // a sleep of two.
    if (now - secondsAtLastSleep < shortestSleep) return;
    secondsAtLastSleep = now;
    CatchUpHandler.raise();
}

// Much of the player's data changes when a new day begins. The server's days begin at midnight UTC.
void NetManager::NoticeMidnight() {
    constexpr int aDay = 86400, clockTolerance = 2;
    // The day changes two seconds late, so that a clock slightly ahead doesn't announce it too
    // early. At 86401 seconds the result is still 0, and at 86402 it is 1.
    const int64_t day = (TimeUtils::ServerTime() - clockTolerance) / aDay;
    const int64_t before = std::exchange(lastDay, day);
    // The first call only stores the day, since `before` is still 0.
    if (before != 0 && before != day) CatchUpHandler.raise();
}

// The checks for lost time and the cleaning of `m_posts` go on during a stop or a pause, but
// nothing is sent or delivered. The heartbeat comes before the queue, so it can be posted in the
// same update if nothing else is waiting.
void NetManager::NetUpdate() {
    NoticeSleep();
    NoticeMidnight();
    CatchUpHandler.RaiseIfDue();
    std::erase_if(m_posts, [](const auto& post) { return post->state() != HttpRequest::State::Running; });
    if (isStop) return;
    if (isSleep) {
        // A pause lasts a second longer than requested.
        if (Clock::sinceStart() - sleepToTime >= 1) ResetQueueMsg();
        return;
    }
    CheckHeartbeat();
    HandleWithdrawn();
    HandleRcvedMsg();
}

void NetManager::HandleRcvedMsg() {
    if (sendMsgQueue.empty()) return;
    // Keep a shared pointer, because the entry may be dropped from the queue while it is still
    // being handled.
    const Head head = sendMsgQueue.front();
    switch (head->state) {
        case WAITSEND:
        case STOP:
            Post(*head);
            break;
        case ERROR:
            head->state = STOP;
            SleepHttp(3);
            break;
        case SENDING:
            HandleSending(head);
            break;
    }
}

// Replaces the previous post, whose reply is no longer read. The content still has the number from
// when it was queued, so the server receives the identical request again.
void NetManager::Post(Entry& head) {
    head.time = Clock::sinceStart();
    head.state = SENDING;
    ++head.sendTimes;
    head.www = StartPost(head.command, head.content);
}

// A listener may have withdrawn the entry in the meantime. Without the comparison, the request
// behind it would be lost.
void NetManager::Drop(const Head& head) {
    if (!sendMsgQueue.empty() && sendMsgQueue.front() == head) sendMsgQueue.pop_front();
}

void NetManager::HandleSending(const Head& head) {
    const bool isPayment = head->command == paymentCommand, isHeartbeat = head->command == heartbeatCommand;
    const int softLimit = isPayment ? 9 : 3, hardLimit = isPayment ? 10 : 5;
    // Whole seconds, rounded down: a soft limit of 3 is exceeded only after 4 seconds, and a hard
    // limit of 5 after 6.
    const int elapsed = static_cast<int>(Clock::sinceStart() - head->time);
    const bool isSlow = head->sendTimes > RESEND_TIP_TIMES, isLast = head->sendTimes > RESEND_MAX_TIMES;

    // The first three posts are simply replaced when the soft limit is exceeded. Later ones raise
    // LongTimeMsgHandler and may run on to the hard limit. A heartbeat is dropped on any failure,
    // as CheckHeartbeat() creates a new one.
    if (elapsed > softLimit) {
        if (isHeartbeat) return Drop(head);
        if (!isSlow) return Post(*head);
        NoticeLongTime();
    }
    switch (head->www->state()) {
        case HttpRequest::State::HttpError:
            if (isHeartbeat) return Drop(head);
            if (isSlow) NoticeLongTime();
            // An HTTP error leads to a pause before the next post, whereas a network error below
            // is followed by a post at once.
            head->state = ERROR;
            head->responseError = true;
            return;
        case HttpRequest::State::Done:
            if (const std::optional<JsonData> messages = ReadBody(head->www->body())) {
                // Drop the request before its listeners run. Otherwise, a listener that sends the
                // same action again would be refused, because the old one still counts as waiting.
                Drop(head);
                Deliver(*messages, head);
                if (std::exchange(isOutdated, false)) CatchUpHandler.raise();
                return;
            }
            // Treat an empty or damaged reply like none. A damaged one counts as an error, so that the request is
            // dropped in the end.
            head->responseError |= !head->www->body().empty();
            [[fallthrough]];
        case HttpRequest::State::NetworkError:
            if (isHeartbeat) return Drop(head);
            if (isLast) return GiveUp(head);
            if (isSlow) NoticeLongTime();
            return Post(*head);
        case HttpRequest::State::Running:
            break;
    }
    if (elapsed > hardLimit) {
        if (isHeartbeat) return Drop(head);
        // After the pause, STOP makes HandleRcvedMsg() post the request again.
        head->state = STOP;
        engine::Log::info("消息超时:" + std::to_string(elapsed));
        return SleepHttp(1);
    }
    if (isLast) return GiveUp(head);
    if (isSlow) NoticeLongTime();
}

// Raises LongTimeMsgHandler, at most once a second.
void NetManager::NoticeLongTime() {
    const double now = Clock::sinceStart();
    if (now - lastLongTimeHandleTime <= 1) return;
    lastLongTimeHandleTime = now;
    LongTimeMsgHandler.raise();
}

void NetManager::GiveUp(const Head& head) {
    head->state = STOP;
    head->sendTimes = 0;
    // A request that has had an HTTP error or a damaged reply on one of its posts is dropped, and
    // the queue moves on. One that merely got no reply stays in front and holds up the others. It
    // has up to six new posts after the pause, as `sendTimes` is 0 again. A ping or a payment
    // stays in both cases.
    if (head->responseError && head->command != pingCommand && head->command != paymentCommand) {
        Drop(head);
        isOutdated = true;
    } else {
        SleepHttp(RESEND_DELAY_TIME);
    }
    if (head->command != guideCommand) NetworkErrorHandler.raise();
}

// Without a request there is no answer, so all messages are handled as pushes.
void NetManager::ParseMsg(std::string_view body) {
    if (const std::optional<JsonData> messages = ReadBody(body)) Deliver(*messages, nullptr);
}

std::optional<JsonData> NetManager::ReadBody(std::string_view body) {
    if (body.empty()) return std::nullopt;
    std::string fault;
    JsonData messages = JsonData::parse(MsgHelper::DecodeBase64String(body), fault);
    if (fault.empty()) return messages;
    engine::Log::warning("a reply of the server isn't valid JSON: " + fault);
    return std::nullopt;
}

void NetManager::Deliver(const JsonData& messages, const Head& request) {
    int command = 0;
    std::string content;
    if (!messages.isArray()) {
        if (MsgHelper::PeekMsg(messages, command, content)) ParseEntry(command, content, request);
        return;
    }
    // Collect all messages before handling the first, because a repetition shows only in the
    // complete list.
    std::vector<std::pair<int, std::string>> all;
    for (const JsonData& message : messages.items()) {
        // An element that can't be read ends the list, but those before it are still handled.
        if (!MsgHelper::PeekMsg(message, command, content)) break;
        all.emplace_back(command, content);
    }
    // A response may contain all its messages twice. Handle them once.
    const auto middle = all.begin() + static_cast<std::ptrdiff_t>(all.size() / 2);
    // A, B, A, B is cut to A, B. With an odd number, the halves differ in length, so equal()
    // returns false and nothing is erased.
    if (std::equal(all.begin(), middle, middle, all.end())) all.erase(middle, all.end());
    for (const auto& [oneCommand, oneContent] : all) ParseEntry(oneCommand, oneContent, request);
}

// Handles one message. Catches exceptions of its listeners, so that the messages after it are still handled.
void NetManager::ParseEntry(int command, const std::string& content, const Head& request) {
    // A reply has the command of its request plus 1, or is a server error. All other messages are pushes.
    const bool isAnswer = request && (command == request->command + 1 || command == GC_Server_Error_Rspd::wCmd);
    if (isAnswer && request->isWithdrawn) return;
    // RequestTime() and AnswersAction() refer to this request while the listeners run.
    m_answered = isAnswer ? request : nullptr;
    m_isHandlingReplies = true;
    const std::string place = "reply " + std::to_string(command);
    if (!belongsToScripts || !belongsToScripts(command))
        engine::tryOrLog(place, [&] {
            const std::unique_ptr<HttpMsgRspdBase> reply = MsgHelper::DecodeMsg(command, content);
            // Ends only this step. The scripts still get the message below.
            if (!reply) return;
            // A heartbeat with an error has no news to take over, and goes to the listeners like
            // other replies.
            if (command == GC_Heartbeat_Rspd::wCmd && reply->errorCode == 0)
                OnHeartbeat(static_cast<const GC_Heartbeat_Rspd&>(*reply));
            else
                MessageHandler.raise(*reply);
        });
    engine::tryOrLog(place, [&] { EventCtrl::inst().TriggerEvent(command, content); });
    // This is reached even after an exception in a listener, because tryOrLog() catches it.
    // Otherwise, RequestTime() would go on returning the time of an old request.
    m_answered = nullptr;
    m_isHandlingReplies = false;
}

// Scripts get the form without a frequency limit here. LuaHttpMsgRqstBase::Send offers the one
// with a limit.
OFFER_METHOD("NetManager::SendMsg",
             [](NetManager& net, int cmd, const std::string& content) { net.SendMsg(cmd, content); });
OFFER(NetManager::SleepHttp);
OFFER(NetManager::StopHttp);
OFFER(NetManager::StartHttp);

// A request whose command and content come from a script.
struct LuaHttpMsgRqstBase {
    int msgCmd;
    std::string msgContent;
};
OFFER_AS("LuaHttpMsgRqstBase::new", [](int cmd, std::string content) {
    return std::make_shared<LuaHttpMsgRqstBase>(LuaHttpMsgRqstBase{cmd, std::move(content)});
});
OFFER_METHOD("LuaHttpMsgRqstBase::GetCMD", [](const LuaHttpMsgRqstBase& request) { return request.msgCmd; });
OFFER_METHOD("LuaHttpMsgRqstBase::GetJsonParams", [](const LuaHttpMsgRqstBase& request) { return request.msgContent; });
// The content comes from the script already encoded, so it is returned unchanged.
OFFER_METHOD("LuaHttpMsgRqstBase::Encode", [](const LuaHttpMsgRqstBase& request) { return request.msgContent; });
// Returns nothing, so a script doesn't learn whether the request was queued.
OFFER_METHOD("LuaHttpMsgRqstBase::Send", [](const LuaHttpMsgRqstBase& request, int sendFrequencyLimit) {
    NetManager::inst().SendMsg(request.msgCmd, request.msgContent, sendFrequencyLimit);
});
