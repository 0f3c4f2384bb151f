/*
 * Opens the talent window with a slide from the right and asks the server for fresh talents, but
 * does nothing if the window is already open.
 */
#include "client/heroes/talent_sys.h"

#include "client/heroes/talent_proxy.h"
#include "client/heroes/talent_view.h"
#include "client/ui/ui_window_manager.h"

void TalentSys::ShowTalentView() {
    if (uiWindowManager::inst().IsAlreadyShowed<TalentView>()) return;
    if (TalentView* view = uiWindowManager::inst().ShowWindow<TalentView>()) view->CrossMovie(MovieType::RIGHTIN);
    TalentProxy::inst().GetTalentData();
}

OFFER(TalentSys::ShowTalentView);
