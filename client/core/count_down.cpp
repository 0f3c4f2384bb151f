/*
 * Runs three kinds of timers. CountDown is one shared list that tick() goes through about once a
 * second, comparing end times with the server's clock. TimeCoolDown and TimeCounter are behaviours
 * on a node, and their update() measures against the device's clock. A TimeCoolDown started for
 * just a text field gets its node from a pool: Stop() deactivates the node, which makes it
 * available to other fields, and ClearTCDPool() destroys the pooled nodes that aren't marked to
 * stay. The limits of checkTimeSpan() are separate from all of these and are shared by the whole
 * program.
 */
#include "client/core/count_down.h"

#include <algorithm>
#include <array>
#include <stdexcept>

#include "client/core/for_scripts.h"
#include "client/core/helper.h"
#include "client/core/time_utils.h"
#include "engine/base/clock.h"
#include "engine/base/format.h"
#include "engine/base/log.h"

void CountDown::AddCountDown(ui::TextField* field, int time, CallBack callBack) {
    // Cancels a pending removal. Otherwise the next tick() would erase a field that was removed
    // and added again within the same second.
    std::erase(RemoveList, field);
    if (textDic.contains(field)) return SetCountDown(field, time, std::move(callBack));
    // The entry is stored after this call, so if the callback itself calls SetCountDown() or
    // RemoveCountDown() for a new field, they don't find it.
    engine::tryOrLog("countdown", [&] { callBack(field, static_cast<int>(time - TimeUtils::ServerTime())); });
    textDic[field] = {field, time, std::move(callBack)};
}

// Does nothing for an unknown field, and doesn't cancel a pending removal as AddCountDown() does.
void CountDown::SetCountDown(ui::TextField* field, int time, CallBack callBack) {
    if (const auto known = textDic.find(field); known != textDic.end())
        known->second = {field, time, std::move(callBack)};
}

// Only marks the field. tick() erases it after its loop.
void CountDown::RemoveCountDown(ui::TextField* field) {
    if (textDic.contains(field) && std::find(RemoveList.begin(), RemoveList.end(), field) == RemoveList.end())
        RemoveList.push_back(field);
}

void CountDown::StartCountDown() {
    // Stops the pending timer first, so that a second start doesn't leave two chains of ticks
    // running.
    dispose.stop();
    _countDown = true;
    tick();
}

void CountDown::tick() {
    // Use a copy, because callbacks may add fields.
    const std::map<ui::TextField*, countDownPar> now = textDic;
    for (const auto& [field, entry] : now) {
        // The map's key is a plain pointer and serves only to find the entry. The reference in the
        // entry shows whether there is still a field to call back for.
        if (!entry.field) {
            RemoveCountDown(field);
            continue;
        }
        const int left = static_cast<int>(entry.time - TimeUtils::ServerTime());
        engine::tryOrLog("countdown", [&] { entry.callBack(field, left); });
    }
    // Comes after the loop, so it also covers fields that callbacks have removed in this round.
    for (ui::TextField* field : RemoveList) textDic.erase(field);
    RemoveList.clear();
    dispose = engine::runAfter(1, [this] { tick(); });
}

// Keeps the entries, so StartCountDown() continues with them. Their end times are absolute, so the
// time in between counts as elapsed.
void CountDown::StopCountDown() {
    dispose.stop();
    _countDown = false;
}

// A node has one countdown: a second call restarts the existing one and keeps its label, callbacks
// and format.
TimeCoolDown* TimeCoolDown::Begin(engine::Node* go, float leftTime) {
    TimeCoolDown* one = go->getBehaviour<TimeCoolDown>();
    if (!one) one = go->addBehaviour<TimeCoolDown>();
    one->SetFinishTime(leftTime);
    return one;
}

TimeCoolDown* TimeCoolDown::Begin(engine::Node* go, ui::TextField* label, float leftTime) {
    TimeCoolDown* one = Begin(go, leftTime);
    one->mlabel = label;
    return one;
}

// Maps each label to the node that last served it. Running and stopped nodes are both in here; a
// node is free when it is inactive.
static std::map<ui::TextField*, engine::Ref<engine::Node>>& cooldownPool() {
    static std::map<ui::TextField*, engine::Ref<engine::Node>> objects;
    return objects;
}

static engine::Node* takeFromPool(ui::TextField* label) {
    auto& objects = cooldownPool();
    // Drops empty references first, because the search below calls active() on each node.
    std::erase_if(objects, [](const auto& entry) { return !entry.second; });
    // Prefers the node that already serves this label, even if it is running, so that two
    // countdowns don't write into the same label. Next comes any inactive node, then a new one.
    auto found = objects.find(label);
    if (found == objects.end())
        found = std::ranges::find_if(objects, [](const auto& entry) { return !entry.second->active(); });
    engine::Ref<engine::Node> object =
        found == objects.end() ? engine::Node::create("TimeCoolDown") : found->second.get();
    // Removes the entry under the old label, so that a node is listed under one label only.
    if (found != objects.end()) objects.erase(found);
    objects[label] = object;
    object->setActive(true);
    return object;
}

TimeCoolDown* TimeCoolDown::Begin(ui::TextField* label, float leftTime) {
    return Begin(takeFromPool(label), label, leftTime);
}

void TimeCoolDown::Stop(bool destoryOnLoad) {
    m_destoryOnLoad = destoryOnLoad;
    node()->setActive(false);
}

// Destroys running nodes, too. A node stays if the last Stop() of its countdown passed true, and
// that mark remains when the node is used again.
void TimeCoolDown::ClearTCDPool() {
    std::erase_if(cooldownPool(), [](const auto& entry) {
        if (!entry.second) return true;
        const TimeCoolDown* one = entry.second->template getBehaviour<TimeCoolDown>();
        if (one && one->m_destoryOnLoad) return false;
        entry.second->destroy();
        return true;
    });
}

void TimeCoolDown::SetFinishTime(float leftTime) {
    FinishTime = DateTime::Now() + TimeSpan::seconds(leftTime);
    // update() disables the behaviour at the end, so a restart must enable it again.
    setEnabled(true);
}

// From now on the pattern replaces coolTimePrefix and postfix, which are then ignored.
void TimeCoolDown::SetLabelInfo(std::string info) {
    s_setLabel = std::move(info);
    b_setLabel = true;
}

void TimeCoolDown::Pause(bool value) {
    // A repeated Pause(true) must not overwrite PauseTime, or part of the pause would be lost.
    if (value == m_pause) return;
    m_pause = value;
    if (value)
        PauseTime = DateTime::Now();
    else
        FinishTime = FinishTime + (DateTime::Now() - PauseTime);
}

// Formats the span of the last update(), so the text stands still during a pause.
std::string TimeCoolDown::GetCoolTime() const {
    switch (mTimeType) {
        case FormatCountDown:
            return Helper::FormatCountDown(m_countTimeSpan);
        case FormatShortTimeSpan:
            return Helper::FormatShortTimeSpan(m_countTimeSpan);
        case FormatTimeSpanMS:
            return Helper::FormatTimeSpanMS(m_countTimeSpan);
        case FormatTimeSpanHM:
            return Helper::FormatTimeSpanHM(m_countTimeSpan);
        case FormatTimeSpanHMS:
            return Helper::FormatTimeSpanHMS(m_countTimeSpan);
        case FormatAllTime:
            return Helper::FormatAllTime(m_countTimeSpan);
        case FromateTimeSpan_DH_HM_MS_zh:
            return Helper::FromateTimeSpan_DH_HM_MS_zh(m_countTimeSpan);
        case FromateTimeSpan_MSM:
            return Helper::FormatTimeSpanMSM(m_countTimeSpan);
        case FormatThreeUnit:
            return Helper::FormatThreeUnit(m_countTimeSpan);
        case FormatDayORHM:
            return Helper::FormatDayORHM(m_countTimeSpan);
        case FormatDayORHM2:
            return Helper::FormatDayORHM2(m_countTimeSpan);
        case FormatDayTimeSpan:
        case FormatDayTimeSpanInt:
        case FormatTimeSpanHMZh:
        case FormatTimeSpanHMZhShort:
            break;
    }
    return {};
}

void TimeCoolDown::update() {
    if (m_pause) return;
    m_countTimeSpan = FinishTime - DateTime::Now();
    if (m_countTimeSpan.negative()) {
        // Disable before the callbacks, so that one of them can start again with SetFinishTime().
        setEnabled(false);
        if (eventReceiver) eventReceiver->sendMessage(callWhenFinished);
        // The finished countdown lets go of its label, which keeps its last text.
        mlabel = nullptr;
        if (OnFinish) OnFinish();
    }
    // Also runs in the frame in which the countdown ends, after OnFinish. OnUpdateTime, in
    // contrast, needs a label.
    if (OnUpdate) OnUpdate();
    if (!mlabel) return;
    mlabel->setText(b_setLabel ? engine::format(s_setLabel, GetCoolTime()) : coolTimePrefix + GetCoolTime() + postfix);
    if (OnUpdateTime) OnUpdateTime(static_cast<float>(m_countTimeSpan.milliseconds) / 1000);
}

// The end of the waiting time for each type, or 0 if none was started. at() throws for a type
// outside the array.
static std::array<int, TimeCoolDown::NUM + 1> blockedUntil{};

// With a span of 5, a call at 100 is allowed and sets the deadline to 105. A call at 103 is
// refused. One at 107 is allowed and resets the deadline to 0, so the next one at 108 is allowed
// and sets 113.
bool TimeCoolDown::checkTimeSpan(ETimeSpanCheckType type, int span) {
    const int now = GameInfo::GetNowTimeSpan();
    int& deadline = blockedUntil.at(type);
    if (deadline != 0 && now < deadline) return false;
    // The first call after a time span doesn't start another one.
    deadline = deadline == 0 ? now + span : 0;
    return true;
}

// Limits the span to 1 to 5 seconds: 0 becomes 1, and 60 becomes 5. checkTimeSpanLong() bypasses
// this limit.
bool TimeCoolDown::checkTimeSpanExceeded(ETimeSpanCheckType type, int defaultTimeSpan) {
    return checkTimeSpan(type, std::clamp(defaultTimeSpan, TIME_SPAN_MIN, TIME_SPAN_MAX));
}

void TimeCoolDown::cancelCheckTimeSpan(ETimeSpanCheckType type) {
    blockedUntil.at(type) = 0;
}

TimeCounter* TimeCounter::Begin(engine::Node* go, ui::TextField* label) {
    TimeCounter* one = go->getBehaviour<TimeCounter>();
    if (!one) one = go->addBehaviour<TimeCounter>();
    one->ResetStarTime();
    one->setEnabled(true);
    // Without a label, the counter keeps the one it had.
    if (label) one->mlabel = label;
    return one;
}

void TimeCounter::Stop() {
    isStop = true;
    setEnabled(false);
}

// The start time is unchanged, so the time since Stop() is counted, too, unless ResetStarTime() is
// called.
void TimeCounter::Resume() {
    isStop = false;
    setEnabled(true);
}

std::string TimeCounter::GetCoolTime() const {
    return Helper::FormatTimeSpanMS(m_countTimeSpan);
}

void TimeCounter::update() {
    // Updates in every 20th frame only, which is three times a second at 60 frames per second.
    if (isStop || engine::Clock::frame() % 20 != 0) return;
    m_countTimeSpan = DateTime::Now() - m_startTime;
    if (OnUpdate) OnUpdate();
    if (mlabel) mlabel->setText(coolTimePrefix + GetCoolTime());
}

OFFER(CountDown::AddCountDown);
OFFER(CountDown::SetCountDown);
OFFER(CountDown::RemoveCountDown);
OFFER(CountDown::StartCountDown);
OFFER(CountDown::StopCountDown);

// Takes a node or a text field under one name, and the type of the object decides which overload
// runs.
OFFER_AS("TimeCoolDown::Begin", [](engine::Object& on, float leftTime) {
    if (auto* go = dynamic_cast<engine::Node*>(&on)) return TimeCoolDown::Begin(go, leftTime);
    if (auto* label = dynamic_cast<ui::TextField*>(&on)) return TimeCoolDown::Begin(label, leftTime);
    throw std::invalid_argument("a countdown needs a text field or a scene object");
});
OFFER_AS("TimeCoolDown::Begin", [](engine::Node& go, ui::TextField& label, float leftTime) {
    return TimeCoolDown::Begin(&go, &label, leftTime);
});
// Destroys the behaviour, while Stop() only deactivates its node for later use.
OFFER_AS("TimeCoolDown::StopTimeCoolDown", [](TimeCoolDown& one) { one.destroy(); });
OFFER(TimeCoolDown::Stop);
OFFER(TimeCoolDown::Pause);
OFFER(TimeCoolDown::isPause);
OFFER(TimeCoolDown::SetFinishTime);
OFFER(TimeCoolDown::SetLabelInfo);
OFFER(TimeCoolDown::GetCoolTime);
OFFER(TimeCoolDown::ClearTCDPool);
OFFER(TimeCoolDown::checkTimeSpan);
OFFER(TimeCoolDown::checkTimeSpanExceeded);
OFFER(TimeCoolDown::checkTimeSpanLong);
OFFER(TimeCoolDown::cancelCheckTimeSpan);
OFFER_VALUE(TimeCoolDown::TIME_SPAN_MIN);
OFFER_VALUE(TimeCoolDown::TIME_SPAN_MAX);
OFFER_VALUE(TimeCoolDown::TIME_SPAN_LONG);
OFFER(TimeCoolDown::CountTimeSpan);
// Despite the name, this is the device's time.
OFFER_AS("TimeCoolDown::ServerNow", &DateTime::Now);
OFFER_FIELD(TimeCoolDown::OnUpdate);
OFFER_FIELD(TimeCoolDown::OnUpdateTime);
OFFER_FIELD(TimeCoolDown::OnFinish);
OFFER_FIELD(TimeCoolDown::eventReceiver);
OFFER_FIELD(TimeCoolDown::callWhenFinished);
OFFER_FIELD(TimeCoolDown::mTimeType);
OFFER_FIELD(TimeCoolDown::coolTimePrefix);
OFFER_FIELD(TimeCoolDown::postfix);
OFFER_FIELD(TimeCoolDown::b_setLabel);
OFFER_FIELD(TimeCoolDown::s_setLabel);
OFFER_FIELD(TimeCoolDown::mlabel);
OFFER_FIELD(TimeCoolDown::FinishTime);

OFFER_AS("TimeCounter::Begin", [](engine::Node& go, std::optional<ui::TextField*> label) {
    return TimeCounter::Begin(&go, label.value_or(nullptr));
});
OFFER(TimeCounter::Stop);
OFFER(TimeCounter::Resume);
OFFER(TimeCounter::ResetStarTime);
OFFER(TimeCounter::GetCoolTime);
OFFER(TimeCounter::CountTimeSpan);
OFFER_AS("TimeCounter::ServerNow", &DateTime::Now);
OFFER_FIELD(TimeCounter::OnUpdate);
OFFER_FIELD(TimeCounter::coolTimePrefix);
OFFER_FIELD(TimeCounter::mlabel);
OFFER_FIELD(TimeCounter::isStop);
