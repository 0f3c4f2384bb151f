/*
 * Connects the loading screen with the rest of the game. LoadingSys passes calls on to the window
 * while it is showing, and the window passes taps back by raising the events of LoadingSys. Tips
 * and progress also arrive as game events, so code can report them without LoadingSys. Both ways
 * end in the same setters.
 */
#include "client/ui/loading_view.h"

#include "client/core/event_ctrl.h"
#include "client/core/game_config.h"
#include "client/core/game_event_type.h"
#include "client/core/logger.h"
#include "client/ui/loading_sys.h"
#include "client/ui/ui_window_manager.h"
#include "engine/device/device.h"

REGISTER_WINDOW(LoadingView, Layer::Top);

using LoadingContent = LoadingUI::UI_loadingUI;

void LoadingSys::ShowLoadingView() {
    uiWindowManager::inst().ShowWindow<LoadingView>();
}
void LoadingSys::SetLoadingValue(double value, bool isAni) {
    if (LoadingView* view = uiWindowManager::inst().Showing<LoadingView>()) view->SetProgressBarValue(value, isAni);
}
void LoadingSys::SetLoadingTips(const std::string& tips) {
    if (LoadingView* view = uiWindowManager::inst().Showing<LoadingView>()) view->SetTipsText(tips);
}
void LoadingSys::HideLoadingInfo() {
    if (LoadingView* view = uiWindowManager::inst().Showing<LoadingView>()) view->HideInfo();
}
void LoadingSys::SetRightAgeBtnCtrl(bool isShow) {
    if (LoadingView* view = uiWindowManager::inst().Showing<LoadingView>()) view->SetRightAgeBtnCtrl(isShow);
}

void LoadingView::OnInit() {
    mContentPane()->m_rightAgeBtn->onClick.set([] { LoadingSys::inst().RightAgeClick.raise(); });
    mContentPane()->m_bg->onClick.set({this, &LoadingView::OnBgClick});
}

void LoadingView::AddListeners() {
    m_listening.to(GameEventType::CHANGE_HOTUPDATE_VIEW_TIPS, this, &LoadingView::SetTipsText);
    // The cast picks the overload with one argument, which sets the value without animation.
    m_listening.to(GameEventType::CHANGE_HOTUPDATE_VIEW_VALUE, this,
                   static_cast<void (LoadingView::*)(double)>(&LoadingView::SetProgressBarValue));
}

// Sets the bar back to 0 and shows again what HideInfo() hid, in case the window was used before.
void LoadingView::OnShown() {
    LoadingUI::UI_loadingUI& view = *mContentPane();
    SetRightAgeBtnCtrl(true);
    view.m_bar->setValue(0);
    view.m_showinfo.show(true);
    view.m_version->setVar("version", engine::Device::appVersion())->applyVars();
    view.m_language->setSelectedPage(std::to_string(GameConfig::LanguageId));
}

void LoadingView::SetProgressBarValue(double value, bool isAni) {
    // The method is overloaded, so the patch slot needs the exact type.
    PATCHABLE_AS(void(LoadingView::*)(double, bool), LoadingView::SetProgressBarValue, value, isAni);
    if (isAni) {
        // The animation gets ShowPercent() as its callback, so the label is left to it and this
        // branch returns early.
        mContentPane()->m_bar->tweenValue(value, 0.3, {this, &LoadingView::ShowPercent});
        return;
    }
    mContentPane()->m_bar->setValue(value);
    ShowPercent(value);
}

void LoadingView::ShowPercent(double value) {
    PATCHABLE(LoadingView::ShowPercent, value);
    // The format P1 multiplies by 100 itself, hence the division: 45.5 becomes 0.455 and appears
    // as 45.5 with a percent sign.
    mContentPane()->m_title->setText(engine::format("{0:P1}", value / 100));
}

void LoadingView::SetTipsText(const std::string& tips) {
    PATCHABLE(LoadingView::SetTipsText, tips);
    mContentPane()->m_tips->setText(tips);
}

void LoadingView::HideInfo() {
    PATCHABLE(LoadingView::HideInfo);
    mContentPane()->m_showinfo.show(false);
    // From now on, windows with a sorting order above 10 cover the picture.
    setSortingOrder(10);
}

void LoadingView::SetRightAgeBtnCtrl(bool isShow) {
    PATCHABLE(LoadingView::SetRightAgeBtnCtrl, isShow);
    mContentPane()->m_rightAgeBtnCtrl.show(isShow);
}

void LoadingView::OnBgClick() {
    PATCHABLE(LoadingView::OnBgClick);
    Logger::info("OnBgClick");
    LoadingSys::inst().PictureClick.raise();
}

OFFER(LoadingSys::SetLoadingTips);
