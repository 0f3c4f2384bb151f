/*
 * Logs in with a bare user id: the field starts with the id that AccountProx holds, and the button
 * hands its text back to AccountProx as a login request.
 */
#include "client/account/login_server_view.h"

#include "client/account/account_input.h"
#include "client/account/account_prox.h"
#include "client/ui/loading_sys.h"
#include "client/ui/ui_window_manager.h"

REGISTER_WINDOW(LoginServerView, Layer::Login);

void LoginServerView::OnShown() {
    LoadingSys::inst().HideLoadingInfo();
    mContentPane()->m_loginBtn->onClick.set({this, &LoginServerView::loginbtnonclick});
    mContentPane()->m_userId->setText(AccountProx::inst().getUId());
    AccountInput::showNoticeOrPing();
}

void LoginServerView::loginbtnonclick() {
    PATCHABLE(LoginServerView::loginbtnonclick);
    const std::string id = mContentPane()->m_userId->text();
    // An id made only of spaces, tabs or line breaks is sent as an empty string. Any other id is
    // sent exactly as typed.
    const bool blank = id.find_first_not_of(" \t\r\n") == std::string::npos;
    AccountProx::inst().loginServerRqst(blank ? "" : id);
}
