#include "client/ui/msg_box_controller.h"

#include "client/ui/check_msg_box_view.h"
#include "client/ui/msg_box_view.h"
#include "client/ui/ui_window_manager.h"

void MsgBoxController::ShowMsgBox(MsgBoxContent content) {
    box = std::move(content);
    isNetWorkErrTips = false;
    if (MsgBoxView* view = uiWindowManager::inst().Showing<MsgBoxView>())
        view->RefreshView();
    else
        uiWindowManager::inst().ShowWindow<MsgBoxView>();
}

void MsgBoxController::ShowCheckMsgBox(MsgBoxContent content) {
    box = std::move(content);
    isNetWorkErrTips = false;
    if (CheckMsgBoxView* view = uiWindowManager::inst().Showing<CheckMsgBoxView>())
        view->RefreshView();
    else
        uiWindowManager::inst().ShowWindow<CheckMsgBoxView>();
}
