#pragma once

#include <functional>
#include <string>

#include "client/config/text_id.h"
#include "client/core/singleton.h"

enum class E_MsgFlag { NONE = 0, GiveUp = 1, NextAdvert = 2, AddictedPreventionTips = 10001 };

enum class EGemBuyCoin;

// The content of a message box. Without okBtnClick the box has no button, without cancelBtnText only one.
struct MsgBoxContent {
    using Callback = std::function<void()>;
    static inline const TextId ok = 92004, cancel = 92003;  // the texts of most buttons

    std::string title;
    std::string content;
    std::string btnText;
    Callback okBtnClick;
    std::string cancelBtnText;
    Callback cancelClick;
    bool okClose = false;    // the buttons only run their actions, and code closes the box
    bool allCancel = false;  // closing the box without a button runs cancelClick
    E_MsgFlag flag = E_MsgFlag::NONE;
    // Used only by ShowCheckMsgBox().
    std::string checkBoxTxt;
    std::function<void(bool)> checkCallBack;  // receives the state of the check box when the box closes
};

// Opens the message box. There is only one: if it is open, it shows the new content instead.
class MsgBoxController : public Singleton<MsgBoxController> {
  public:
    MsgBoxContent box;
    bool isNetWorkErrTips = false;  // the box shows a network error, and the next reply closes it

    void ShowMsgBox(MsgBoxContent content);
    void CloseMsgBox(E_MsgFlag flag);
    // Runs a button's action, and returns whether the box closes. Takes a copy, as the action may replace `box`.
    bool Press(MsgBoxContent::Callback action) const;
    // Runs when the box is closed without a button.
    void Dismiss() const;
    void ShowCheckMsgBox(MsgBoxContent content);
    // Offers gems for the gold or runes that the player lacks. `callBack` runs after the purchase.
    void ShowGemBuyCoinTips(EGemBuyCoin type, int coinCount, std::function<void()> callBack);
    void ShowGemBuyRuneTips(int red, int yellow, int blue, int green, std::function<void()> callBack,
                            std::function<void()> hideCallBack);
};
