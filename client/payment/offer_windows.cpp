// Offers with a window of their own, each with its moment: never two at once, never over a fight.
#include "client/activities/activity_sys.h"

void ActivitySys::ListenForOffers() {}
void ActivitySys::ForgetOffers() {}

bool ActivitySys::ShowFirstChargeView(bool isAutoPop) {
    PATCHABLE(ActivitySys::ShowFirstChargeView, isAutoPop);
    return false;
}
bool ActivitySys::ShowLimitedChargeView(bool isAutoPop) {
    PATCHABLE(ActivitySys::ShowLimitedChargeView, isAutoPop);
    return false;
}
bool ActivitySys::ShowRemainChargeView(bool isAutoPop) {
    PATCHABLE(ActivitySys::ShowRemainChargeView, isAutoPop);
    return false;
}
bool ActivitySys::ShowExtraGemView(bool isAutoPop) {
    PATCHABLE(ActivitySys::ShowExtraGemView, isAutoPop);
    return false;
}
void ActivitySys::ShowDailyOfferView() {}
void ActivitySys::RefreshRemainChargeView() {}
bool ActivitySys::CheckAutoShowFirstChargeView() {
    PATCHABLE(ActivitySys::CheckAutoShowFirstChargeView);
    return false;
}
bool ActivitySys::CheckAutoShowExtraGemView() {
    PATCHABLE(ActivitySys::CheckAutoShowExtraGemView);
    return false;
}
bool ActivitySys::CheckAutoShowLimitedCharge() {
    PATCHABLE(ActivitySys::CheckAutoShowLimitedCharge);
    return false;
}
bool ActivitySys::CheckAutoShowRemainCharge() {
    PATCHABLE(ActivitySys::CheckAutoShowRemainCharge);
    return false;
}
void ActivitySys::SetShowFirstView(bool isShow) {}
void ActivitySys::SetShowExtraGemView(bool isShow) {}
