#pragma once

#include <string>

namespace engine::ui {
class Controller;
class InputField;
class TextField;
}  // namespace engine::ui

// Rules that the login, registration and binding windows share.
struct AccountInput {
    static constexpr int shortest = 6;  // of account names and passwords
    static constexpr int phoneDigits = 11;

    static bool isLongEnough(const engine::ui::InputField* field);
    // Whether another code may be sent to the typed phone number; with the seconds left while one has just been sent.
    static void showSendButton(const engine::ui::InputField* phone, engine::ui::Controller* usable,
                               engine::ui::TextField* label);
    // The login notice of the gate once a run; it asks for the version check when it closes. Otherwise that is asked
    // for now.
    static void showNoticeOrPing();
};
