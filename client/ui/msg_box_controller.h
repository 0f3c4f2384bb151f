#pragma once

#include <functional>
#include <optional>
#include <string>

#include "client/config/text_id.h"
#include "client/core/singleton.h"

enum class E_MsgFlag { NONE = 0, GiveUp = 1, AddictedPreventionTips = 10001 };

enum class EGemBuyCoin;

// What a message box says and does. Without an OK action it has no button, without a cancel text only one.
struct MsgBoxContent {
    using Callback = std::function<void()>;
    static inline const TextId ok = 92004, cancel = 92003;  // what most buttons say

    std::string title;
    std::string content;
    std::string btnText;
    Callback okBtnClick;
    std::string cancelBtnText;
    Callback cancelClick;
    bool okClose = false;    // the buttons only run their actions: code closes the box
    bool allCancel = false;  // every close but the OK button's counts as cancel
    E_MsgFlag flag = E_MsgFlag::NONE;
    // Boxes with a check box.
    std::string checkBoxTxt;
    std::function<void(bool)> checkCallBack;  // gets its state at every close
};

// Opens the one message box with a question or notice; a box that shows already takes over the new content in place.
class MsgBoxController : public Singleton<MsgBoxController> {
  public:
    MsgBoxContent box;
    bool isNetWorkErrTips = false;  // the network-error box: the next reply closes it

    // Over a box that only code closes, another one shows for a while: then the first comes back.
    void ShowMsgBox(MsgBoxContent content);
    void CloseMsgBox(E_MsgFlag flag);
    // Runs a button's action; true when the box closes with it. By value: the action may put another box in its place.
    bool Press(MsgBoxContent::Callback action) const;
    // The box was closed without a button.
    void Dismiss() const;
    void MsgBoxHidden();
    void ShowCheckMsgBox(MsgBoxContent content);
    // Offers gems for the gold or runes that the player lacks; callBack runs once the purchase succeeds.
    void ShowGemBuyCoinTips(EGemBuyCoin type, int coinCount, std::function<void()> callBack);
    void ShowGemBuyRuneTips(int red, int yellow, int blue, int green, std::function<void()> callBack,
                            std::function<void()> hideCallBack);

  private:
    std::optional<MsgBoxContent> m_covered;
};
