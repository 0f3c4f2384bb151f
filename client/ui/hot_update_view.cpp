/*
 * Shows the progress of an update that a script runs itself. The script creates the object around
 * a component and calls init() to find the children. AddListeners() then lets two game events
 * drive the text and the bar, until RemoveListeners() ends this. Scripts can also call both
 * setters directly.
 */
#include "client/ui/hot_update_view.h"

#include "client/core/event_ctrl.h"
#include "client/core/game_event_type.h"
#include "engine/script/operation.h"

void HotUpdateView::init() {
    m_bg = view->child("bg");
    m_n1 = view->child("n1");
    m_n3 = view->child("n3");
    m_loading = view->child("loading");
    m_bar = view->child<ui::ProgressBar>("bar");
    // The bar may be missing. The setters check their child again for this reason.
    if (!m_bar) return;
    m_bar->setMax(100);
    m_bar->setValue(0);
}

void HotUpdateView::AddListeners() {
    m_listening.to(GameEventType::CHANGE_HOTUPDATE_VIEW_TIPS, this, &HotUpdateView::SetTipsText);
    m_listening.to(GameEventType::CHANGE_HOTUPDATE_VIEW_VALUE, this, &HotUpdateView::SetProgressBarValue);
}

void HotUpdateView::SetTipsText(const std::string& text) {
    if (m_n3) m_n3->setText(text);
}

void HotUpdateView::SetProgressBarValue(double value) {
    if (m_bar) m_bar->setValue(value);
}

OFFER_AS("HotUpdateView::new", [](ui::Component* component) { return std::make_shared<HotUpdateView>(component); });
OFFER_FIELD(HotUpdateView::view);
OFFER_FIELD(HotUpdateView::m_bg);
OFFER_FIELD(HotUpdateView::m_n1);
OFFER_FIELD(HotUpdateView::m_n3);
OFFER_FIELD(HotUpdateView::m_loading);
OFFER_FIELD(HotUpdateView::m_bar);
OFFER(HotUpdateView::init);
OFFER(HotUpdateView::AddListeners);
OFFER(HotUpdateView::RemoveListeners);
OFFER(HotUpdateView::SetTipsText);
OFFER(HotUpdateView::SetProgressBarValue);
