#pragma once

#include "engine/toolkit/controller.h"

namespace engine::ui {
class InputField;
class TextField;
}  // namespace engine::ui

// Input checks and other functions that the login, registration and binding windows share.
struct AccountInput {
    static constexpr int shortest = 6;  // minimum length of account names and passwords
    static constexpr int phoneDigits = 11;

    static bool isLongEnough(const engine::ui::InputField* field);
    // Enables the button that sends a code, if the phone number is complete. For a minute after each code, the button
    // stays disabled and the label counts down.
    template <class Page>
    static void showSendButton(const engine::ui::InputField* phone, engine::ui::Switch<Page> button,
                               engine::ui::TextField* label) {
        showWaitingTime(label);
        button.show(canSendCode(phone) ? Page::ready : Page::waiting);
    }
    // Shows the login notice, which starts the version check when it closes. If there is nothing to show, starts the
    // check now.
    static void showNoticeOrPing();

  private:
    static void showWaitingTime(engine::ui::TextField* label);
    static bool canSendCode(const engine::ui::InputField* phone);
};
