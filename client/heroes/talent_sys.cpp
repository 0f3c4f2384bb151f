#include "client/heroes/talent_sys.h"

#include "client/heroes/talent_proxy.h"
#include "client/heroes/talent_view.h"
#include "client/ui/float_tips_controller.h"
#include "client/ui/ui_window_manager.h"
#include "common/messages/heroes.h"

void TalentSys::OnEnter() {
    m_listening.to(this, &TalentSys::Refused<GC_Talent_LevelUp_Rspd>);
    m_listening.to(this, &TalentSys::Refused<GC_Talent_Reset_Rspd>);
}

template <class Reply>
void TalentSys::Refused(const Reply& reply) {
    if (reply.errorCode != 0) FloatTipsController::inst().ShowRefusal(reply.message);
}

void TalentSys::ShowTalentView() {
    if (uiWindowManager::inst().IsAlreadyShowed<TalentView>()) return;
    if (TalentView* view = uiWindowManager::inst().ShowWindow<TalentView>()) view->CrossMovie(MovieType::RIGHTIN);
    TalentProxy::inst().GetTalentData();
}

OFFER(TalentSys::ShowTalentView);
