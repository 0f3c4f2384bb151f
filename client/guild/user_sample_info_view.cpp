/*
 * Draws one guild member's heroes as a list of cards with a combat figure for them all, read from
 * GuildProxy's CurMemberInfo, which has to be filled in before RefreshUI() runs.
 */
#include "client/guild/user_sample_info_view.h"

#include "client/core/helper.h"
#include "client/guild/guild_proxy.h"
#include "client/guild/guild_window_helpers.h"
#include "client/ui/ui_window_manager.h"

REGISTER_WINDOW(UserSampleInfoView, Layer::Detail);

void UserSampleInfoView::OnInit() {
    mContentPane()->setPosition(0, 0);
    CloseBy({mContentPane()->m_retipbg});
}

void UserSampleInfoView::RefreshUI() {
    PATCHABLE(UserSampleInfoView::RefreshUI);
    const std::vector<OneHero>& heroes = GuildProxy::inst().CurMemberInfo.heroList;
    mContentPane()->m_herolist->show(heroes.size(), this, &UserSampleInfoView::HeroRender);
    mContentPane()->m_combat->setVar("count", Helper::GetMoneyStr(GuildWindowHelpers::CombatOf(heroes)))->applyVars();
}

void UserSampleInfoView::HeroRender(int index, Guild::UI_littleheroitem& card) {
    PATCHABLE(UserSampleInfoView::HeroRender, index, card);
    // The index comes from the count that RefreshUI() gave the list, and at() throws if heroList
    // has become shorter since.
    GuildWindowHelpers::ShowHero(card, GuildProxy::inst().CurMemberInfo.heroList.at(static_cast<size_t>(index)), index);
}
