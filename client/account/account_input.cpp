/*
 * Checks what the player types in the account windows, labels the code button from the countdown
 * in AccountProx, and chooses between the login notice and the ping of GateProxy.
 */
#include "client/account/account_input.h"

#include "client/account/account_prox.h"
#include "client/net/gate_proxy.h"
#include "client/ui/notice_view.h"
#include "client/ui/ui_hepler.h"
#include "client/ui/ui_window_manager.h"
#include "engine/base/format.h"
#include "engine/base/utf.h"
#include "engine/toolkit/ui.h"

bool AccountInput::isLongEnough(const ui::InputField* field) {
    // Counts UTF-16 units, not bytes: a Chinese character usually counts as 1, although it takes 3
    // bytes in UTF-8.
    return engine::utf16Length(field->text()) >= shortest;
}

void AccountInput::showWaitingTime(ui::TextField* label) {
    const int wait = AccountProx::inst().PVCRemainTime;
    // At 42 remaining seconds, the number 42 replaces {0}; at 0 the label offers a new code.
    label->setText(wait < 1 ? UIHepler::GetString("获取验证码")
                            : engine::format(UIHepler::GetString("重新获取({0})"), wait));
}

bool AccountInput::canSendCode(const ui::InputField* phone) {
    return engine::utf16Length(phone->text()) == phoneDigits && AccountProx::inst().PVCRemainTime < 1;
}

void AccountInput::showNoticeOrPing() {
    GateProxy& gate = GateProxy::inst();
    // New players want to play first. Show the notice only to those who have accepted the terms before.
    if (gate.data.noticeData && !gate.firstShownNotice && StoredAccount::agreedPolicy.get())
        uiWindowManager::inst().ShowWindow<NoticeView>();
    else
        gate.PingRqst();
}
