/*
 * Runs the lobby's fight page: shows the player's name, rank, guild and available fights, and
 * turns taps into calls to BattleMainSys and other systems. OnInit wires buttons and animation
 * hooks, and OnShown then refreshes the contents each time the page appears. A new rank is told in
 * two steps: TellRankGold starts an animation, whose hook calls TellNewRank halfway to reveal the
 * rank and its gold. The pending news lives in BattleMainProxy, not in the page, and IsCelebrating
 * tells when further news must wait.
 */
#include "client/lobby/battle_main_view.h"

#include <random>

#include "client/account/sdk_manager.h"
#include "client/battle/board/play_logic.h"
#include "client/config/hero_config.h"
#include "client/config/rank_config.h"
#include "client/config/text_id.h"
#include "client/config/world_par_config.h"
#include "client/core/game_config.h"
#include "client/core/game_event_type.h"
#include "client/core/helper.h"
#include "client/core/music_manager.h"
#include "client/core/player_prefs.h"
#include "client/guide/guide_sys.h"
#include "client/guild/guild_proxy.h"
#include "client/heroes/hero_proxy.h"
#include "client/heroes/hero_sys.h"
#include "client/lobby/battle_main_proxy.h"
#include "client/lobby/battle_main_sys.h"
#include "client/player/game_data_porx.h"
#include "client/shop/shop_sys.h"
#include "client/social/friend_proxy.h"
#include "client/social/friend_sys.h"
#include "client/social/mail_proxy.h"
#include "client/social/mail_sys.h"
#include "client/ui/float_tips_controller.h"
#include "client/ui/ui_hepler.h"
#include "client/ui/ui_vfx_datas.h"
#include "client/ui/ui_window_manager.h"
#include "engine/base/format.h"

using BattleMainUI::UI_BattleMainUI;

REGISTER_WINDOW(BattleMainView, Layer::Page);
// The registration happens while this static is initialised, so the page is known before the lobby
// first opens. MainView::Open(BATTLE_MAIN) can then find the window by the name that the lambda
// returns.
static const bool fightsAreOnTab =
    LobbyPage::Register(E_MainViewRelevanceView::BATTLE_MAIN, [] { return "BattleMainView"; });

static const TextId noGuild = 50007;
// Pass these to valueOf() to get the rank to compare with.
static constexpr Parameter freeFightRank{12005}, warningRank{54};

void BattleMainView::OnInit() {
    isBase = true;
    UI_BattleMainUI& view = *mContentPane();
    // The order is that of the chest positions: n51 belongs to position 0, which GetGObject relies
    // on, too.
    chestItems = {view.m_n51, view.m_n52, view.m_n53, view.m_n54};
    // Must be read before the light first moves, since SetLightNewPos measures every new place
    // from here.
    bgLight1 = view.m_light1->position();
    view.onSwipe.set({this, &BattleMainView::OnSwipeGesture});
    // Each time the glitter animation reaches this label the light jumps, so the next round plays
    // somewhere else.
    view.m_bulingbuling->setHook("endPlay", {this, &BattleMainView::SetLightNewPos});
    // The rank changes in the middle of the animation, at this label, and not when the animation
    // starts.
    view.m_newRank->setHook("turned", {this, &BattleMainView::TellNewRank});
    SetBtnClickEvent();
    FriendProxy::inst().FriendInviteRqst();
}

void BattleMainView::AddListeners() {
    m_listening.to(GameEventType::EVENT_MAIL_RED_POINT, this, &BattleMainView::MailRedPoint);
    m_listening.to(GameEventType::TIME_KEEPING_SECOND_EVENT, this, &BattleMainView::UpdateRemainTime);
}

void BattleMainView::OnShown() {
    LoadVfx();
    PrepareOffers();
    RefreshUserInfo();
    RefreshFeatureButtons();
    RefreshFriendlyBattleState();
    MailRedPoint(MailProxy::inst().UnreadCount());
    BattleMainSys::inst().CelebrateNext();
    // With an interval of 5, leaving the page and returning within five seconds sends no second
    // request.
    BattleMainSys::inst().GetBattleChestInfo(5);
    // Asked for only while there is no data yet. Later openings use what the proxy holds.
    if (!BattleMainProxy::inst().battleMainData.runeBoxData) BattleMainProxy::inst().RuneBoxDataRqst();
    // Picks up runes gained while the page was closed: ShowGetRune leaves them in the proxy as
    // long as this page isn't showing.
    BattleMainSys::inst().ShowGetRune();
    ShowAni();
    if (GameConfig::m_IsAIBattle) AIBattleTest::inst().StartBattleEvent();
}

// ---- Buttons

void BattleMainView::SetBtnClickEvent() {
    PATCHABLE(BattleMainView::SetBtnClickEvent);
    UI_BattleMainUI& view = *mContentPane();
    // Wraps the action of a button inside the pop-up menu. The menu is open when such a button is
    // tapped, so the toggle in PopupOtherView closes it before the new window opens. Don't use
    // this for buttons outside the menu: there the toggle would open it.
    const auto menuEntry = [this](auto open) {
        return [this, open] {
            PopupOtherView();
            open();
        };
    };
    view.m_otherBtn->onClick.set({this, &BattleMainView::PopupOtherView});
    view.m_mask->onClick.set({this, &BattleMainView::PopupOtherView});
    view.m_settingBtn->onClick.set(menuEntry([] { BattleMainSys::inst().ShowSettingView(); }));
    view.m_historyBtn->onClick.set(menuEntry([] { BattleMainSys::inst().ShowHistoryView(); }));
    view.m_mailBtn->onClick.set(menuEntry([] { MailSys::inst().ShowMailView(); }));
    view.m_achievementBtn->onClick.set(menuEntry([] { BattleMainSys::inst().ShowAchievementView(); }));
    view.m_friendsBtn->onClick.set(menuEntry([] { FriendSys::inst().ShowFriendView(); }));
    // The layout's names are misleading here: rankingBtn, friendBtn and ExpeditionBtn open other features.
    view.m_rankingBtn->onClick.set([] { BattleMainSys::inst().ShowAchievementView(); });
    // Passes the stored type back in, so the rankings open on the tab that was used last.
    view.m_friendBtn->onClick.set([] { BattleMainSys::inst().ShowRankingView(BattleMainSys::inst().rankingType); });
    view.m_invitationBtn->onClick.set([] { FriendSys::inst().ShowFriendView(); });
    view.m_avatarBtn->onClick.set([] { BattleMainSys::inst().ShowHeadView(); });
    view.m_ExpeditionBtn->onClick.set([] { BattleMainSys::inst().ShowRuneBoxView(); });
    view.m_BindCom->onClick.set([] { BattleMainSys::inst().ShowBindView(); });
    // Takes a pointer to a member function of BattleMainSys, so it suits only functions without
    // parameters.
    const auto withSound = [](auto show) {
        return [show] {
            MusicManager::inst().PlaySound("CLICK3newC", 1, false, true);
            (BattleMainSys::inst().*show)();
        };
    };
    view.m_rankIcon->onClick.set(withSound(&BattleMainSys::ShowRankInfoView));
    view.m_gloryRoadCom->onClick.set(withSound(&BattleMainSys::ShowWaitingGifts));
    view.m_piggy->onClick.set([] { ShopSys::inst().ShowPiggyInfoView(); });
    view.m_labyrinth->onClick.set({this, &BattleMainView::ShowMazePassView});
    view.m_weekGift->onClick.set({this, &BattleMainView::ClamWeedDailGift});
    // Both buttons start the same ranked fight and so pass the same checks. Only the free fight
    // below skips them.
    view.m_battleBtn->onClick.set({this, &BattleMainView::ShowMatchingView});
    view.m_rankBattleBtn->onClick.set({this, &BattleMainView::ShowMatchingView});
    view.m_freeBattleBtn->onClick.set({this, &BattleMainView::OnFreeBattleBtnClick});
}

// Toggles the menu, and so serves as the handler for its button, for the mask behind it and for
// the escape key.
void BattleMainView::PopupOtherView() {
    PATCHABLE(BattleMainView::PopupOtherView);
    const ui::Switch<> menu = mContentPane()->m_showOtherBtn;
    menu.show(!menu.isOn());
    // The escape key is listened to only while the menu is open. Stopping first keeps a repeated
    // opening from adding a second listener, which would toggle the menu twice and leave it as it
    // was. After show(), isOn() gives the new state.
    m_menuListens.stop();
    if (menu.isOn()) m_menuListens.to(GameEventType::EVENT_CLICK_ESCAPE, this, &BattleMainView::PopupOtherView);
}

void BattleMainView::OnSwipeGesture(engine::Vec2 way) {
    PATCHABLE(BattleMainView::OnSwipeGesture, way);
    if (MainView* frame = uiWindowManager::inst().Showing<MainView>()) frame->SwipeView(way);
}

// ---- Starting a fight

void BattleMainView::ShowFights() {
    PATCHABLE(BattleMainView::ShowFights);
    UI_BattleMainUI& view = *mContentPane();
    // The free fight appears one rank early, still locked, with the rank it needs. If it opens at
    // rank 10, a player of rank 8 doesn't see it, one of rank 9 sees it locked, and one of rank 10
    // can start it.
    const int opensAt = valueOf(freeFightRank);
    const int rank = gameDataPorx::inst()._data.rank;
    view.m_showNewBattleCtrl.show(rank >= opensAt - 1);
    view.m_unLockFreeFightCtrl.show(rank >= opensAt);
    view.m_n269->setVar("rank", std::to_string(opensAt))->applyVars();
}

// Each check returns after opening its window, so a tap opens one window at most. The warning
// about weak heroes comes before the reminder to upgrade them, and the search starts only if
// neither applies.
void BattleMainView::ShowMatchingView() {
    PATCHABLE(BattleMainView::ShowMatchingView);
    if (CheckLackOfPowerView()) return BattleMainSys::inst().ShowLackOfPowerView();
    if (heroProxy::inst().CheckBattleHeroUpgrade()) return BattleMainSys::inst().ShowHeroUpgradeTips();
    BattleMainSys::inst().ShowBattleMatchingView();
}

// Returns whether to warn the player that their heroes or their level are too low for their rank. They are warned at
// most once a day.
bool BattleMainView::CheckLackOfPowerView() {
    PATCHABLE(BattleMainView::CheckLackOfPowerView);
    const gameData& player = gameDataPorx::inst()._data;
    // The flag is only read here, so calling this function doesn't use up the warning for the day.
    if (PlayerPrefsUtil::GetDailyFlag(E_DailyFlag::LackOfPower)) return false;
    if (player.rank < valueOf(warningRank)) return false;
    const Rankconfig* row = RankconfigManager::Instance().GetConfig(player.rank);
    // A rank without a config row has nothing to compare with, so there is no warning.
    if (!row) return false;
    const int power = HeroSys::inst().GetCurMaxCombat();
    const int expectedPower =
        HeroconfigManager::Instance().GetHeroCombatByQulity(E_HeroQulity::General, row->ai_heroes_floor1);
    // With an expected power of 500, heroes of 450 bring the warning and heroes of 500 don't. A
    // power of 0 is no measurement and skips the first test, but the player's level is still
    // checked.
    return (power > 0 && power < expectedPower) || player.level < row->ai_base_floor;
}

void BattleMainView::OnFreeBattleBtnClick() {
    PATCHABLE(BattleMainView::OnFreeBattleBtnClick);
    BattleMainSys::inst().ShwoFreeBattleMarchingView();
}

// ---- The player

void BattleMainView::RefreshUserInfo() {
    PATCHABLE(BattleMainView::RefreshUserInfo);
    UI_BattleMainUI& view = *mContentPane();
    const gameData& player = gameDataPorx::inst()._data;
    view.m_isBind.show(true);  // hides the button to link an account, which the settings have, too; scripts can show it
    view.m_BindCom->m_BindType->setSelectedIndex(1);
    view.m_userNameText->setText(player.nickName);
    // Without passport data the name keeps the style it has. Once there is data, the name flashes
    // only for an active pass.
    if (const auto& pass = BattleMainProxy::inst().battleMainData.mazeData.passport)
        UIHepler::SetGTextFlash(view.m_userNameText, pass->isActive == 1);
    view.m_rankSoureText->setText(Helper::GetMoneyStr(player.cup));
    ShowRank();
    UIHepler::SetAvatarAndFrame(view.m_avatarBtn, player.avatarIcon, player.avatarFrameIcon);
    RefreshHeadRedPoint();
    RefreshAchieveRedPoint();
    RefreshExpeditionRedPoint();
    ShowGuild();
    ShowFights();
    RefreshGloryRoadTips();
    // The cups are shown against the goal of the next rank, such as 1250 of 1500. The highest rank
    // has no next row, so the cups then stand alone.
    const Rankconfig* next = RankconfigManager::Instance().GetConfig(player.rank + 1);
    view.m_rankBattleCupTxt->setFont("Meltrose");
    view.m_rankBattleCupTxt->setText(next ? engine::format("{0:N0}/{1:N0}", player.cup, next->cup)
                                          : Helper::GetMoneyStr(player.cup));
}

// Shows the player's league and the number of their rank. A new rank shows only after its celebration.
void BattleMainView::ShowRank() {
    PATCHABLE(BattleMainView::ShowRank);
    static const TextId leagueAndRank = 50015;
    const BattleMainProxy& model = BattleMainProxy::inst();
    // Either sign is enough to keep the old rank on display. If the player rose from 7 to 8 and
    // the gold for it hasn't been announced, the page still shows 7, even when RefreshUserInfo
    // runs in between.
    const bool isRankUnseen = model.rankChange || model.rankGold > 0;
    const int rank = isRankUnseen ? model.oldLevel : gameDataPorx::inst()._data.rank;
    mContentPane()->m_rankIcon->setUrl(UIHepler::GetMainRankIcon(rank));
    const Rankconfig* row = RankconfigManager::Instance().GetConfig(rank);
    // A rank without a config row gets an empty name rather than the last one shown.
    mContentPane()->m_rankName->setText(row ? leagueAndRank(UIHepler::GetString(row->group_name), rank) : "");
}

// Announces free fights once. Checks the rank, not whether it is new: the player may have closed the game before the
// announcement.
bool BattleMainView::AnnounceFreeFights() {
    PATCHABLE(BattleMainView::AnnounceFreeFights);
    const bool isOpen = gameDataPorx::inst()._data.rank >= valueOf(freeFightRank);
    // Any stored FreeBattleTips value counts as announced. The result of ShowUnlockNewModeView is
    // handed back, so the caller learns whether a window really opened.
    if (!isOpen || PlayerPrefsUtil::GetStringPlayerPrefs(E_PlayerPrefs::FreeBattleTips)) return false;
    return BattleMainSys::inst().ShowUnlockNewModeView();
}

bool BattleMainView::IsCelebrating() const {
    PATCHABLE(BattleMainView::IsCelebrating);
    const BattleMainUI::UI_BattleMainUI& view = *mContentPane();
    // While this page slides out, news must wait until the player returns.
    const bool isLeaving = view.m_leftout->playing() || view.m_rightout->playing();
    // Keys still flying count as a celebration, too, so m_flyingKeys must come back to 0 before
    // other news can follow.
    return isLeaving || view.m_newRank->playing() || m_flyingKeys > 0;
}

// Returns whether there is rank news, even if it can't start yet. The gold stays in the proxy
// until TellNewRank takes it, so calling this again during the animation would play it again.
// IsCelebrating shows whether it is running.
bool BattleMainView::TellRankGold() {
    PATCHABLE(BattleMainView::TellRankGold);
    if (BattleMainProxy::inst().rankGold == 0) return false;
    // The page's entrance is still playing. Returning true keeps the turn for the new rank, and
    // ShowAni asks for news again when the entrance ends.
    if (mContentPane()->m_born->playing()) return true;
    MusicManager::inst().PlaySound("Upgrade1");
    mContentPane()->m_newRank->play();
    return true;
}

void BattleMainView::TellNewRank() {
    PATCHABLE(BattleMainView::TellNewRank);
    static const TextId newRankAndGold = 50016;
    BattleMainProxy& model = BattleMainProxy::inst();
    // The gold must be cleared before ShowRank runs, which would otherwise take the rank as unseen
    // and draw the old one again. The amount is kept for the tip below.
    const int gold = std::exchange(model.rankGold, 0);
    ShowRank();
    UIVfxDatas::Place(mContentPane()->m_rankIconVfx, "ui_base_lvup", {});
    const Rankconfig* row = RankconfigManager::Instance().GetConfig(model.newLevel);
    // A missing row drops only the tip. The chests below are still revealed.
    if (row)
        FloatTipsController::inst().ShowTips(newRankAndGold(UIHepler::GetString(row->name), Helper::GetMoneyStr(gold)));
    PlayOpenAllChestAni();  // new chests stay hidden until this has run
}

void BattleMainView::ShowGuild() {
    PATCHABLE(BattleMainView::ShowGuild);
    // Membership comes from the player's data, while name and badge come from GuildProxy. Both
    // texts are filled in either case, and m_HasGuild picks the part that fits.
    const bool isMember = !gameDataPorx::inst()._data.guildId.empty();
    mContentPane()->m_HasGuild.show(isMember);
    mContentPane()->m_guildName_none->setText(noGuild);
    const GuildData& guild = GuildProxy::inst().mData;
    mContentPane()->m_guildName->setText(guild.guildName);
    // An empty badge gives no usable path, so the icon is left as it is.
    if (!guild.guildBadge.empty())
        mContentPane()->m_guild_badgeicon->setUrl(UIHepler::GetGuildBadgePath(guild.guildBadge));
}

// ---- Animations

void BattleMainView::CrossMovie(MovieType movie) {
    PATCHABLE(BattleMainView::CrossMovie, movie);
    // The callback captures only the movie, by value, and reaches everything else through
    // singletons, so it doesn't depend on this page. Each slide offers the guide's step, but the
    // window for the name opens only when the page slides in with RIGHTIN and the guide has
    // reached chooseName.
    Slide(*this, movie, [movie] {
        GuideSys& guide = GuideSys::inst();
        guide.OfferStep(GuideStep::openHeroes);
        if (movie != MovieType::RIGHTIN || !guide.isAt(GuideStep::chooseName)) return;
        BattleMainSys::inst().OpenChangeName();
        SDKManager::inst().AppsFlyerEvent(GameEventType::SDKEvent::af_input_name, "");
    });
}

ui::Widget* BattleMainView::GetGObject(const std::string& name) {
    PATCHABLE(BattleMainView::GetGObject, name);
    constexpr const char* firstChest = "n51";
    // Returns null for the first chest while it exists but isn't ready, so the caller can't point
    // at it too early. With no chest at position 0, or for another name such as "n52", the child
    // is looked up as usual.
    const BattleChest* chest = BattleMainProxy::inst().GetBattleChestByPosition(0);
    return name == firstChest && chest && !chest->isReady() ? nullptr : mContentPane()->child(name);
}

void BattleMainView::ShowAni() {
    PATCHABLE(BattleMainView::ShowAni);
    // TellRankGold holds its animation back during the entrance, so news is asked for again as
    // soon as that ends instead of at the next second.
    mContentPane()->m_born->play([] { BattleMainSys::inst().CelebrateNext(); });
}

// Plays the light on the battle button for a moment when the page opens. A permanent effect would keep the device busy
// while the player does nothing.
void BattleMainView::LoadVfx() {
    PATCHABLE(BattleMainView::LoadVfx);
    constexpr double secondsOfShine = 1.5;
    ui::Graph* button = mContentPane()->m_battleBtnvfx;
    UIVfxDatas::PlaceOnce(button, "ui_battlebottom");
    // Clearing the scene object takes the effect off the button, whether or not it has finished
    // playing.
    engine::runAfter(button, secondsOfShine, [button] { button->setSceneObject(nullptr); });
}

// Moves the background's light to another crossing of its grid. The two random steps must both be even or both be odd.
void BattleMainView::SetLightNewPos() {
    PATCHABLE(BattleMainView::SetLightNewPos);
    // Static, so the sequence goes on from call to call. A local generator would start with the
    // same seed and draw the same steps each time.
    static std::minstd_rand generator;
    std::uniform_int_distribution steps(-4, 4);
    constexpr float step = 86;
    engine::Vec2 crossing = mContentPane()->m_light1->position();
    // A pair of steps that doesn't fit leaves crossing unchanged, and so does one that leads back
    // to the current place. Both cases draw again, so the light really moves.
    while (crossing == mContentPane()->m_light1->position()) {
        const int across = steps(generator), down = steps(generator);
        // Steps count from the starting place, not from the current one, so the light can't drift
        // away: it stays within 4 * 86 = 344 each way. Steps of 2 and -4, for example, put it 172
        // across and -344 down from bgLight1.
        if (across % 2 == down % 2)
            crossing = bgLight1 + engine::Vec2{static_cast<float>(across), static_cast<float>(down)} * step;
    }
    mContentPane()->m_light1->setPosition(crossing.x, crossing.y);
}
