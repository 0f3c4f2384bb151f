/*
 * Shows the guild lists with their search, and the page that stands in for them while guilds are
 * locked. Requests go out through GuildProxy::SearchRqst; when the reply comes, SearchDataRspd
 * redraws both lists from the proxy's mSearchData and mRecruitData. The rows and their click
 * handlers use indices into those two lists, so the lists must be shown again whenever the proxy's
 * data changes. Both pages pass swipes on to the main view, which changes the tab.
 */
#include "client/guild/guild_view.h"

#include "client/config/world_par_config.h"
#include "client/core/event_ctrl.h"
#include "client/core/helper.h"
#include "client/guide/guide_sys.h"
#include "client/guild/guild_create_view.h"
#include "client/guild/guild_proxy.h"
#include "client/guild/guild_sys.h"
#include "client/guild/guild_window_helpers.h"
#include "client/player/game_data_porx.h"
#include "client/ui/ui_vfx_datas.h"
#include "client/ui/ui_window_manager.h"
#include "engine/base/format.h"

REGISTER_WINDOW(GuildView, Layer::Page);
REGISTER_WINDOW(GuildLockView, Layer::Page);

static constexpr Parameter mostMembers{40002}, rankOfGuilds{40004};

void GuildView::OnInit() {
    isBase = true;
    Guild::UI_GuildUI& view = *mContentPane();
    view.onSwipe.set({this, &GuildView::OnSwipeGesture});
    view.m_createType->onClick.set([] { GuildSys::inst().OpenCreateGuildView(); });
    view.m_close->onClick.set([] { GuildSys::inst().ShowGuildMainView(); });
    view.m_recommondBtn->onClick.set([this] { SwitchViewType(0); });
    view.m_recruitBtn->onClick.set([this] { SwitchViewType(1); });
    view.m_searchBtn->onClick.set({this, &GuildView::Search});
    view.m_searchInput->onChanged.set({this, &GuildView::SearchTextChanged});
}

void GuildView::AddListeners() {
    m_listening.to(this, &GuildView::SearchDataRspd);
}

void GuildView::OnShown() {
    Guild::UI_GuildUI& view = *mContentPane();
    // Is on for a player who has a guild, that is, whose guildId isn't empty.
    view.m_cancreate.show(!gameDataPorx::inst()._data.guildId.empty());
    UIVfxDatas::PlaceOnce(view.m_vfx, "ui_flash_gold");
    // Draws what the proxy still holds, so the lists aren't blank while the request sent by
    // SwitchViewType is under way.
    SetSearchResult();
    SwitchViewType(0);
}

void GuildView::OnHide() {
    GuildSys::inst().m_looksOn = false;
    // The window for a new guild is opened from this page and must not outlast it.
    uiWindowManager::inst().HideWindow<GuildCreateView>();
}

void GuildView::SwitchViewType(int index) {
    PATCHABLE(GuildView::SwitchViewType, index);
    mContentPane()->m_typeCon.show(index == 1);
    // Only a switch to the first list sends a request, with whatever text is in the field. The
    // second one shows the data already there, since SetSearchResult fills both lists.
    if (index == 0) GuildProxy::inst().SearchRqst(mContentPane()->m_searchInput->text(), 0);
}

void GuildView::Search() {
    PATCHABLE(GuildView::Search);
    const std::string text = mContentPane()->m_searchInput->text();
    // An empty text sends nothing, because SearchTextChanged has already asked for the full list
    // when the field was emptied.
    if (!text.empty()) GuildProxy::inst().SearchRqst(text, 0);
}

void GuildView::SearchTextChanged() {
    PATCHABLE(GuildView::SearchTextChanged);
    if (mContentPane()->m_searchInput->text().empty()) GuildProxy::inst().SearchRqst("", 0);
}

void GuildView::SearchDataRspd(const GC_Guild_List_Rspd& reply) {
    PATCHABLE(GuildView::SearchDataRspd, reply);
    if (reply.errorCode != 0) return;
    // The rows come from GuildProxy and not from the reply, so the proxy must have stored the new
    // data by now.
    SetSearchResult();
    mContentPane()->m_recommondlist->scrollToView(0);
    mContentPane()->m_recruitlist->scrollToView(0);
}

void GuildView::SetSearchResult() {
    PATCHABLE(GuildView::SetSearchResult);
    const GuildProxy& model = GuildProxy::inst();
    const auto open = [](const std::string& id) {
        // The ids are text, but the call takes a number. atoi returns 0 for text that doesn't
        // start with one.
        GuildSys::inst().ShowGuildInfoViewByGuildId(std::atoi(id.c_str()), false);
    };
    mContentPane()->m_recommondlist->show(model.mSearchData.size(), this, &GuildView::searchRender, [=](int index) {
        // The index is looked up at the time of the click, in the list as it is then. If that has
        // become shorter, at() throws.
        open(GuildProxy::inst().mSearchData.at(static_cast<size_t>(index)).guildId);
    });
    mContentPane()->m_recruitlist->show(model.mRecruitData.size(), this, &GuildView::RecruitRender, [=](int index) {
        open(GuildProxy::inst().mRecruitData.at(static_cast<size_t>(index)).guildId);
    });
}

// Works for any pair of types with these fields, so that both lists show a guild in the same way.
template <class Summary, class Row>
static void showGuildRow(const Summary& guild, Row& row) {
    row.m_name->setText(guild.guildName);
    row.m_jb_num->setText(Helper::GetMoneyStr(guild.guildCup));
    row.m_mem_num->setText(engine::format("{0}/{1}", guild.memberNum, valueOf(mostMembers)));
    GuildWindowHelpers::ShowBadge(row.m_badge, guild.guildBadge);
}

void GuildView::searchRender(int index, Guild::UI_searchGuildItem& row) {
    PATCHABLE(GuildView::searchRender, index, row);
    showGuildRow(GuildProxy::inst().mSearchData.at(static_cast<size_t>(index)), row);
}

void GuildView::RecruitRender(int index, Guild::UI_recruitItem& row) {
    PATCHABLE(GuildView::RecruitRender, index, row);
    const GuildRecruitData& guild = GuildProxy::inst().mRecruitData.at(static_cast<size_t>(index));
    showGuildRow(guild, row);
    row.m_desc->setText(guild.recruitContent);
}

void GuildView::CrossMovie(MovieType type) {
    PATCHABLE(GuildView::CrossMovie, type);
    Slide(*this, type, [] { GuideSys::inst().OfferStep(); });
}

void GuildView::OnSwipeGesture(engine::Vec2 way) {
    PATCHABLE(GuildView::OnSwipeGesture, way);
    // Showing returns null if the main view isn't open; the swipe then does nothing.
    if (MainView* frame = uiWindowManager::inst().Showing<MainView>()) frame->SwipeView(way);
}

// ---- Locked

void GuildLockView::OnInit() {
    isBase = true;
    mContentPane()->onSwipe.set({this, &GuildLockView::OnSwipeGesture});
}

void GuildLockView::OnShown() {
    UIVfxDatas::PlaceOnce(mContentPane()->m_vfx, "ui_flash_gold");
    mContentPane()->m_topTxt->setVar("number", std::to_string(valueOf(rankOfGuilds)))->applyVars();
}

void GuildLockView::CrossMovie(MovieType type) {
    PATCHABLE(GuildLockView::CrossMovie, type);
    Slide(*this, type, [] { GuideSys::inst().OfferStep(); });
}

void GuildLockView::OnSwipeGesture(engine::Vec2 way) {
    PATCHABLE(GuildLockView::OnSwipeGesture, way);
    if (MainView* frame = uiWindowManager::inst().Showing<MainView>()) frame->SwipeView(way);
}
