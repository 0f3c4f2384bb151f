/*
 * Fills a lobby page with the player's name and avatar, and writes them again whenever the player
 * data changes. It doesn't choose tabs itself: swipes go on to MainView, which tells the page
 * through CrossMovie() how to move.
 */
#include "client/lobby/quiet_page_view.h"

#include "client/lobby/battle_main_sys.h"
#include "client/player/game_data_porx.h"
#include "client/ui/ui_hepler.h"
#include "client/ui/ui_window_manager.h"

REGISTER_WINDOW(QuietPageView, Layer::Page);

void QuietPageView::OnInit() {
    PATCHABLE(QuietPageView::OnInit);
    mContentPane()->m_settingBtn->onClick.set([] { BattleMainSys::inst().ShowSettingView(); });
    mContentPane()->onSwipe.set({this, &QuietPageView::OnSwipe});
}

void QuietPageView::AddListeners() {
    PATCHABLE(QuietPageView::AddListeners);
    m_listening.to(gameDataPorx::inst().changed, this, &QuietPageView::ShowPlayer);
}

void QuietPageView::OnShown() {
    PATCHABLE(QuietPageView::OnShown);
    // The listener only hears of later changes, so the present data is written here.
    ShowPlayer();
}

void QuietPageView::ShowPlayer() {
    PATCHABLE(QuietPageView::ShowPlayer);
    const gameData& player = gameDataPorx::inst()._data;
    mContentPane()->m_nameTxt->setText(player.nickName);
    UIHepler::SetAvatarAndFrame(mContentPane()->m_avatar, player.avatarIcon, player.avatarFrameIcon);
}

// Selects a page of this layout's own controller; the tab of the lobby stays the same.
void QuietPageView::SetTab(int tab) {
    PATCHABLE(QuietPageView::SetTab, tab);
    mContentPane()->m_tab->setSelectedIndex(tab);
}

void QuietPageView::CrossMovie(MovieType movie) {
    PATCHABLE(QuietPageView::CrossMovie, movie);
    Slide(*this, movie);
}

void QuietPageView::OnSwipe(engine::Vec2 way) {
    PATCHABLE(QuietPageView::OnSwipe, way);
    // Without a showing lobby frame, the swipe has no effect.
    if (MainView* frame = uiWindowManager::inst().Showing<MainView>()) frame->SwipeView(way);
}
