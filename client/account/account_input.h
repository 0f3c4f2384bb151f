#pragma once

#include "engine/toolkit/controller.h"

namespace engine::ui {
class InputField;
class TextField;
}  // namespace engine::ui

// Rules that the login, registration and binding windows share.
struct AccountInput {
    static constexpr int shortest = 6;  // of account names and passwords
    static constexpr int phoneDigits = 11;

    static bool isLongEnough(const engine::ui::InputField* field);
    // Whether another code may be sent to the typed phone number; with the seconds left while one has just been sent.
    template <class Page>
    static void showSendButton(const engine::ui::InputField* phone, engine::ui::Switch<Page> button,
                               engine::ui::TextField* label) {
        button.show(showWait(phone, label) ? Page::ready : Page::waiting);
    }
    // The login notice of the gate once a run; it asks for the version check when it closes. Otherwise that is asked
    // for now.
    static void showNoticeOrPing();

  private:
    static bool showWait(const engine::ui::InputField* phone, engine::ui::TextField* label);
};
