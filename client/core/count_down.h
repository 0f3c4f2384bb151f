#pragma once

#include <functional>
#include <map>
#include <string>
#include <vector>

#include "client/core/date_time.h"
#include "client/core/singleton.h"
#include "engine/toolkit/text_field.h"

// Calls back once a second for each registered text field, with the seconds until its countdown ends by the server's
// clock. After the end, the seconds are negative.
class CountDown : public Singleton<CountDown> {
  public:
    using CallBack = std::function<void(ui::TextField*, int secondsLeft)>;

    // Registers a field for a countdown to `time`, in Unix seconds, and calls back immediately. If the field is already
    // registered, only replaces its time and callback.
    void AddCountDown(ui::TextField* field, int time, CallBack callBack);
    void SetCountDown(ui::TextField* field, int time, CallBack callBack);
    // Takes effect after the next callbacks.
    void RemoveCountDown(ui::TextField* field);
    void StartCountDown();
    void StopCountDown();
    bool _countDown = false;

  protected:
    void init() override { StartCountDown(); }

  private:
    struct countDownPar {
        engine::Ref<ui::TextField> field;
        int time;
        CallBack callBack;
    };
    void tick();
    std::map<ui::TextField*, countDownPar> textDic;
    std::vector<ui::TextField*> RemoveList;
    engine::RoutineHandle dispose;
};

// Counts down by the device's clock, and writes the remaining time into a text field.
class TimeCoolDown : public engine::Behaviour {
  public:
    enum TimeType : int {
        FormatCountDown,
        FormatShortTimeSpan,
        FormatDayTimeSpan,
        FormatDayTimeSpanInt,
        FormatTimeSpanMS,
        FormatTimeSpanHM,
        FormatTimeSpanHMZh,
        FormatTimeSpanHMS,
        FormatAllTime,
        FromateTimeSpan_DH_HM_MS_zh,
        FromateTimeSpan_MSM,
        FormatTimeSpanHMZhShort,
        FormatThreeUnit,
        FormatDayORHM,
        FormatDayORHM2
    };
    // Actions that checkTimeSpan() limits to one in a certain time.
    enum ETimeSpanCheckType : int {
        NONE,
        ABYSS,
        DAILY_MISSION,
        SWITCH_LEVEL,
        GUEST_LOGIN_IOS,
        GAMECENTER_LOGIN_IOS,
        NUM
    };
    static constexpr int TIME_SPAN_MIN = 1, TIME_SPAN_MAX = 5, TIME_SPAN_LONG = 180;  // seconds

    std::function<void()> OnUpdate;
    std::function<void(float secondsLeft)> OnUpdateTime;
    std::function<void()> OnFinish;
    engine::Ref<engine::Node> eventReceiver;  // receives the message callWhenFinished
    std::string callWhenFinished;
    TimeType mTimeType = FormatShortTimeSpan;
    std::string coolTimePrefix, postfix;
    bool b_setLabel = false;  // shows the time with the pattern s_setLabel, which contains {0}
    std::string s_setLabel;
    engine::Ref<ui::TextField> mlabel;
    DateTime FinishTime;

    static TimeCoolDown* Begin(engine::Node* go, float leftTime);
    static TimeCoolDown* Begin(engine::Node* go, ui::TextField* label, float leftTime);
    // Uses a node from a pool. The countdown keeps the settings of its last user.
    static TimeCoolDown* Begin(ui::TextField* label, float leftTime);
    // Returns the node to the pool. Contrary to its name, `destoryOnLoad` keeps the node there when the pool is
    // cleared.
    void Stop(bool destoryOnLoad);
    static void ClearTCDPool();
    void SetFinishTime(float leftTime);
    void SetLabelInfo(std::string info);
    void Pause(bool value);
    bool isPause() const { return m_pause; }
    std::string GetCoolTime() const;
    TimeSpan CountTimeSpan() const { return m_countTimeSpan; }

    // Returns whether an action is allowed now. It is then refused for `span` seconds. The first call after that time
    // is allowed, too, but doesn't start a new time.
    static bool checkTimeSpan(ETimeSpanCheckType type, int span);
    static bool checkTimeSpanExceeded(ETimeSpanCheckType type, int defaultTimeSpan);
    static bool checkTimeSpanLong(ETimeSpanCheckType type) { return checkTimeSpan(type, TIME_SPAN_LONG); }
    static void cancelCheckTimeSpan(ETimeSpanCheckType type);

  protected:
    void update() override;

  private:
    TimeSpan m_countTimeSpan;
    DateTime PauseTime;
    bool m_pause = false;
    bool m_destoryOnLoad = false;
};

// Counts up, and writes minutes and seconds into a text field.
class TimeCounter : public engine::Behaviour {
  public:
    std::function<void()> OnUpdate;
    std::string coolTimePrefix;
    engine::Ref<ui::TextField> mlabel;
    bool isStop = false;

    static TimeCounter* Begin(engine::Node* go, ui::TextField* label = nullptr);
    void Stop();
    void Resume();
    void ResetStarTime() { m_startTime = DateTime::Now(); }
    std::string GetCoolTime() const;
    TimeSpan CountTimeSpan() const { return m_countTimeSpan; }

  protected:
    void update() override;

  private:
    TimeSpan m_countTimeSpan;
    DateTime m_startTime;
};
