#pragma once

#include "client/ui/msg_box_controller.h"
#include "engine/toolkit/button.h"
#include "engine/toolkit/text_field.h"

// Fills in the parts that message boxes with and without a check box have in common. `close` runs at a tap beside the
// box, unless only code may close it.
template <class Layout>
void fillMessageBox(Layout& view, engine::Action<engine::ui::TouchEvent&> close) {
    using Buttons = typename Layout::ShowBtn;
    const MsgBoxContent& box = MsgBoxController::inst().box;
    if (box.okClose) close = nullptr;
    view.m_closeBtn->onClick.set(close);
    view.m_closeBtn->setVisible(!box.okClose);
    view.m_cover->onClick.set(close);
    view.m_showBtn.show(!box.okBtnClick ? Buttons::none : box.cancelBtnText.empty() ? Buttons::one : Buttons::two);
    view.m_title->setText(box.title);
    view.m_contentText->setText(box.content);
    view.m_okBtn->setTitle(box.btnText);
}
