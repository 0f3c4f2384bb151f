/*
 * Holds the text and the two button callbacks of an advert offer in AdBoxController, and the
 * window that displays them. ShowAdBox() fills the controller first and then opens AdBoxView,
 * whose OnShown() copies the texts through RefreshView(). The callbacks are not copied into the
 * window: Pay() and Watch() fetch them from the controller at the click.
 */
#include "client/account/ad_box_view.h"

#include "client/account/game_ad_manager.h"
#include "client/core/event_ctrl.h"
#include "client/ui/ui_window_manager.h"

REGISTER_WINDOW(AdBoxView, Layer::Box);

void AdBoxController::ShowAdBox(const std::string& title, const std::string& content, const std::string& price,
                                std::function<void()> okBtnClick, std::function<void()> adBtnClick) {
    _title = title;
    _content = content;
    _price = price;
    _okBtnClick = std::move(okBtnClick);
    _adBtnClick = std::move(adBtnClick);
    uiWindowManager::inst().ShowWindow<AdBoxView>();
}

void AdBoxView::AddListeners() {
    CloseBy({mContentPane()->m_closeBtn, mContentPane()->m_cover});
    m_listening.to(this, &AdBoxView::AdEndRspd);
}

void AdBoxView::OnShown() {
    RefreshView();
}

void AdBoxView::RefreshView() {
    PATCHABLE(AdBoxView::RefreshView);
    MsgBoxUI::UI_AdBox& view = *mContentPane();
    const AdBoxController& box = AdBoxController::inst();
    view.m_title->setText(box._title);
    view.m_contentText->setText(box._content);
    view.m_priceTxt->setText(box._price);
    view.m_double_okBtn->onClick.set({this, &AdBoxView::Pay});
    view.m_double_cancelBtn->onClick.set({this, &AdBoxView::Watch});
}

void AdBoxView::Pay() {
    PATCHABLE(AdBoxView::Pay);
    const std::function<void()> action = AdBoxController::inst()._okBtnClick;
    // The local copy stays valid if the callback opens another box and so replaces the stored one.
    // An empty callback is skipped, since calling it would throw.
    if (action) action();
    Hide();
}

void AdBoxView::Watch() {
    PATCHABLE(AdBoxView::Watch);
    const std::function<void()> action = AdBoxController::inst()._adBtnClick;
    // Unlike Pay(), this leaves the box open, and AdEndRspd() hides it when the server confirms
    // the advert. After a refusal, the player can still choose either button.
    if (action) action();
}

void AdBoxView::AdEndRspd(const GC_Ad_End_Rspd& reply) {
    PATCHABLE(AdBoxView::AdEndRspd, reply);
    // Otherwise, the player has opened this box for another advert since.
    if (reply.errorCode == 0 && !uiWindowManager::inst().IsNewerThanRequest(name)) Hide();
}
