/*
 * Keeps the content of the message boxes in one record, `box`, which the windows read when they
 * refresh. Showing a box replaces the record first, then refreshes the window if it is showing or
 * opens it. The windows report back through Press() for a button and Dismiss() for closing in
 * another way.
 */
#include "client/ui/msg_box_controller.h"

#include <utility>

#include "client/ui/check_msg_box_view.h"
#include "client/ui/msg_box_view.h"
#include "client/ui/ui_window_manager.h"

void MsgBoxController::ShowMsgBox(MsgBoxContent content) {
    MsgBoxView* view = uiWindowManager::inst().Showing<MsgBoxView>();
    // Keep the text and callback of the check box: a box with a check box may be open at the same time.
    content.checkBoxTxt = box.checkBoxTxt;
    content.checkCallBack = box.checkCallBack;
    box = std::move(content);
    // A caller that shows a network error must set this after the call, as each new box clears it.
    isNetWorkErrTips = false;
    if (view)
        view->RefreshView();
    else
        uiWindowManager::inst().ShowWindow<MsgBoxView>();
}

void MsgBoxController::CloseMsgBox(E_MsgFlag flag) {
    // Leaves the box open if it has meanwhile been replaced by one with another flag.
    if (box.flag == flag) uiWindowManager::inst().HideWindow<MsgBoxView>();
}

bool MsgBoxController::Press(MsgBoxContent::Callback action) const {
    // A button without an action is allowed, and then just closes the box.
    if (action) action();
    return !box.okClose;
}

void MsgBoxController::Dismiss() const {
    // Works on a copy, because the callback may show another box, which replaces `box` while the
    // callback is still running.
    const MsgBoxContent::Callback cancel = box.allCancel ? box.cancelClick : nullptr;
    if (cancel) cancel();
}

void MsgBoxController::ShowCheckMsgBox(MsgBoxContent content) {
    // Keeps the flag for CloseMsgBox(), as a box without a check box may be open at the same time.
    content.flag = box.flag;
    box = std::move(content);
    isNetWorkErrTips = false;
    if (CheckMsgBoxView* view = uiWindowManager::inst().Showing<CheckMsgBoxView>())
        view->RefreshView();
    else
        uiWindowManager::inst().ShowWindow<CheckMsgBoxView>();
}

using ButtonAction = MsgBoxContent::Callback;
OFFER_METHOD("MsgBoxController::ShowMsgBox", [](MsgBoxController& boxes, std::string title, std::string content,
                                                std::string btnText, ButtonAction okClick, std::string cancelBtnText,
                                                ButtonAction cancelClick, bool okClose, bool allCancel) {
    boxes.ShowMsgBox({title, content, btnText, okClick, cancelBtnText, cancelClick, okClose, allCancel});
});
OFFER_METHOD("MsgBoxController::ShowCheckMsgBox",
             [](MsgBoxController& boxes, std::string title, std::string content, std::string checkBoxTxt,
                std::function<void(bool)> checkCallBack, std::string btnText, ButtonAction okClick,
                std::string cancelBtnText, ButtonAction cancelClick, bool okClose, bool allCancel) {
                 // The order follows the fields of MsgBoxContent, not the parameters. The flag
                 // only fills its place, as ShowCheckMsgBox() overwrites it.
                 boxes.ShowCheckMsgBox({title, content, btnText, okClick, cancelBtnText, cancelClick, okClose,
                                        allCancel, E_MsgFlag::NONE, checkBoxTxt, checkCallBack});
             });
