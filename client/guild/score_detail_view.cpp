/*
 * Shows a reward's items in a bubble; the controller keeps the items, and the window reads them
 * from there when it is shown.
 */
#include "client/guild/score_detail_view.h"

#include "client/core/helper.h"
#include "client/ui/ui_hepler.h"
#include "client/ui/ui_window_manager.h"
#include "ui_packages/Guild/UI_ScoreDetailItem.h"

REGISTER_WINDOW(ScoreDetailView, Layer::Tips);

void ScoreDetailController::ShowRewardDetail(std::vector<OneItem> itemsList, engine::ui::Widget* GO) {
    // Must be set before ShowWindow, because SetItemData reads it.
    items = std::move(itemsList);
    ScoreDetailView* view = uiWindowManager::inst().ShowWindow<ScoreDetailView>();
    if (!view) return;
    Guild::UI_ScoreDetailView& content = *view->mContentPane();
    // Takes the middle of the widget's lower edge in the window's coordinates. If that is (300,
    // 500) and the bubble is 200 wide, the bubble's left edge goes to x = 200 and its top to y =
    // 500.
    const engine::Vec2 point = GO->localToWidget(&content, {GO->width() / 2, GO->height()});
    content.m_nitice->setPosition(point.x - content.m_nitice->width() / 2, point.y);
}

void ScoreDetailView::OnInit() {
    CloseBy({mContentPane()->m_cover});
}

void ScoreDetailView::OnShown() {
    SetItemData();
}

void ScoreDetailView::SetItemData() {
    PATCHABLE(ScoreDetailView::SetItemData);
    ui::List& list = *mContentPane()->m_list;
    list.show<Guild::UI_ScoreDetailItem>(ScoreDetailController::inst().items,
                                         [](Guild::UI_ScoreDetailItem& row, const OneItem& item) {
                                             row.m_icon->setUrl(UIHepler::GetItemSmallIcon(item.itemId));
                                             row.m_title->setText("+" + Helper::GetMoneyStr(item.count));
                                         });
    list.resizeToFit();
}
