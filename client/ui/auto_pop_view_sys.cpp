#include "client/ui/auto_pop_view_sys.h"

#include <algorithm>

#include "client/ui/ui_window_manager.h"

bool AutoPopViewData::PopView() const {
    if (popView) return popView();
    uiWindowManager::inst().AutoPopWindow(type);
    return true;
}

void AutoPopViewSys::Add(Order order, AutoPopViewData data) {
    PATCHABLE(AutoPopViewSys::Add, order, data);
    const auto position = std::upper_bound(autoViewQueue.begin(), autoViewQueue.end(), order,
                                           [](Order one, const auto& entry) { return one < entry.first; });
    autoViewQueue.emplace(position, order, std::move(data));
}

void AutoPopViewSys::CheckPopView() {
    PATCHABLE(AutoPopViewSys::CheckPopView);
    // Every closing window calls this function. Open nothing while a fight closes all windows.
    if (uiWindowManager::inst().isHideAllWindow || (MayPop && !MayPop())) return;
    const bool mayOffer = !MayOffer || MayOffer();
    for (size_t i = 0; i < autoViewQueue.size(); ++i) {
        const auto entry = autoViewQueue[i];
        if (entry.first > SeasonEnd && !mayOffer) return;
        if (!entry.second.CheckPopView()) continue;
        // Remove the entry first, because a window with nothing to show closes immediately and calls this function
        // again.
        autoViewQueue.erase(autoViewQueue.begin() + static_cast<std::ptrdiff_t>(i));
        if (entry.second.PopView()) return;
        const size_t position = std::min(i, autoViewQueue.size());
        autoViewQueue.insert(autoViewQueue.begin() + static_cast<std::ptrdiff_t>(position), entry);
    }
}
