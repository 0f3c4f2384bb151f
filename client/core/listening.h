#pragma once

#include <functional>
#include <utility>
#include <vector>

#include "client/core/event_ctrl.h"

// Registers an object's methods as listeners. They are removed when the object is destroyed, or all together by stop():
//
//     m_listening.to(this, &ShopSys::ShopBuyRspd);  // takes a const GC_Shop_Buy_Rspd&
//     m_listening.to(GameEventType::EVENT_SHOWRED, this, &MainView::ShowRedCoin);
//     m_listening.to(gameDataPorx::inst().changed, this, &MainView::RefreshUI);
//
// All models, controllers and windows have a Listening. Windows stop theirs each time they hide.
class Listening {
  public:
    Listening() = default;
    // Copying or assigning the owner never copies listeners: a copy has none, and the target of an assignment keeps its
    // own.
    Listening(const Listening&) {}
    Listening& operator=(const Listening&) { return *this; }
    ~Listening() { stop(); }

    template <class T, class C, class R, class Reply>
    void to(T* target, R (C::*method)(const Reply&)) {
        EventCtrl::inst().AddReplyListener(target, method);
        m_removers.push_back([=] { EventCtrl::inst().RemoveReplyListener(target, method); });
    }
    template <class... Args, class T, class C, class R, class... P>
    void to(const GameEvent<Args...>& event, T* target, R (C::*method)(P...)) {
        EventCtrl::inst().AddEventListener(event, target, method);
        m_removers.push_back([=] { EventCtrl::inst().RemoveEventListener(event, target, method); });
    }
    // The event must outlive this object.
    template <class... Args, class T, class C, class R, class... P>
    void to(engine::Event<Args...>& event, T* target, R (C::*method)(P...)) {
        event.add({target, method});
        m_removers.push_back([=, &event] { event.remove({target, method}); });
    }
    void stop() {
        for (const std::function<void()>& end : std::exchange(m_removers, {})) end();
    }

  private:
    std::vector<std::function<void()>> m_removers;
};
