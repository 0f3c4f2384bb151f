/*
 * Turns a text of sources and counts into a list, and shows it in a tip whose arrow points at the
 * tapped widget. ShowRewardDetail() fills `items` before it opens the window, because OnShown()
 * reads them. It places the tip afterwards, when the window's content exists to convert
 * coordinates.
 */
#include "client/ui/reward_detail_view.h"

#include "client/config/text_id.h"
#include "client/core/helper.h"
#include "client/ui/reward_detail_controller.h"
#include "client/ui/ui_hepler.h"
#include "client/ui/ui_window_manager.h"
#include "engine/base/format.h"
#include "engine/base/log.h"
#include "ui_packages/common/UI_RewardDetailItem.h"

REGISTER_WINDOW(RewardDetailView, Layer::Tips);

static const TextId notEarnedYet = 100300;

// Distance from the tip's left edge to its arrow, which is near the left or the right end.
static constexpr float leftArrowX = 36, rightArrowX = 532;

void RewardDetailController::ShowRewardDetail(int rewardId, int, std::string_view detail, ui::Widget* tapped) {
    if (detail.empty()) return;
    _rewardId = rewardId;
    items.clear();
    for (const std::string& part : Helper::StrToStrArray(detail, ',')) {
        try {
            const std::vector<int> numbers = Helper::StringParseToIntArray(part, '_');
            // "1_50" becomes source 1 with count 50. "1_50_2" has three numbers and is skipped
            // without a warning.
            if (numbers.size() == 2) items.push_back({static_cast<ECoinSource>(numbers[0]), numbers[1]});
        } catch (const std::invalid_argument&) {
            engine::Log::warning("skipped an invalid part of a reward's details: " + part);
        }
    }
    RewardDetailView* view = uiWindowManager::inst().ShowWindow<RewardDetailView>();
    if (!view) return;
    common::UI_RewardDetailView& content = *view->mContentPane();
    // The middle of the widget's lower edge, in the coordinates of the window's content.
    const engine::Vec2 point = tapped->localToWidget(&content, {tapped->width() / 2, tapped->height()});
    const bool right = point.x > rightArrowX;
    content.m_leftOrRight.show(right);
    // Moves the tip so that the arrow meets the point: x 300 puts the left edge at 264 with the
    // left arrow, x 600 puts it at 68 with the right one.
    content.m_nitice->setPosition(point.x - (right ? rightArrowX : leftArrowX), point.y);
}

void RewardDetailView::OnShown() {
    SetItemData();
}

void RewardDetailView::SetItemData() {
    PATCHABLE(RewardDetailView::SetItemData);
    using Cell = common::UI_RewardDetailItem;
    ui::List* list = mContentPane()->m_list;
    list->show<Cell>(RewardDetailController::inst().items, [](Cell& cell, const DetailItem& item) {
        cell.m_icon->setUrl(UIHepler::CoinSourceIcon(item.source));
        // A count of 0 reads as not earned yet, except for won fights, which show "+0".
        const bool named = item.count != 0 || item.source == ECoinSource::FightWin;
        cell.m_title->setText(
            named ? engine::format(UIHepler::CoinSourceText(item.source), "+" + std::to_string(item.count))
                  : std::string(notEarnedYet));
    });
    list->resizeToFit();
}
