/*
 * Keeps one lobby page on screen for the selected tab, inside a frame with badges, amounts and
 * gain animations. The selected index of m_mianbottomCon decides the tab: other code changes that
 * index, and TypeChanged() then swaps the page, moves the line and sets up the back key. While the
 * window is hidden only the index changes, and OnShown() catches up. cur_uiType keeps the tab
 * before the change until MarkLine() runs, so ShowPage() has to come first to know which way to
 * slide. RefreshUI() writes the amounts from the player data, while Gain() counts them up for a
 * moment.
 */
#include "client/lobby/main_view.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <map>

#include "client/config/rank_config.h"
#include "client/config/text_id.h"
#include "client/config/world_par_config.h"
#include "client/core/event_ctrl.h"
#include "client/core/game_config.h"
#include "client/core/game_event_type.h"
#include "client/core/helper.h"
#include "client/core/music_manager.h"
#include "client/guide/guide_step.h"
#include "client/guide/guide_sys.h"
#include "client/lobby/base_home_sys.h"
#include "client/lobby/battle_main_proxy.h"
#include "client/lobby/battle_main_sys.h"
#include "client/player/game_data_porx.h"
#include "client/rewards/open_box_proxy.h"
#include "client/shop/shop_proxy.h"
#include "client/shop/shop_sys.h"
#include "client/tasks/task_data_prox.h"
#include "client/ui/float_tips_controller.h"
#include "client/ui/ui_vfx_datas.h"
#include "client/ui/ui_window_manager.h"
#include "common/messages/server.h"
#include "ui_packages/MainUI/UI_line.h"
#include "ui_packages/MainUI/UI_mainBottom.h"

using MainUI::UI_baseBar;
using MainUI::UI_line;
using MainUI::UI_mainBottom;
using MainUI::UI_MainUI;
using Asset = MainUI::UI_AseetAddAni::ASSET;

REGISTER_WINDOW(MainView, Layer::Frame);

// What a tab shows: the picture of its button, and the title of its page.
struct Tab {
    const char* icon;
    TextId title;
};
// The position is the tab number, so the order must match E_MainViewRelevanceView and MainUIType:
// entry 3 is UNION in one and Guild in the other.
static const auto tabs = std::to_array<Tab>({{"ui://common/tab_shop", 50001},
                                             {"ui://common/tab_heroes", 50002},
                                             {"ui://common/tab_battle", 50003},
                                             {"ui://common/tab_guild", 50005},
                                             {"ui://common/tab_tasks", 20004}});
// Must equal the number of entries in tabs. InitMainUI() reads an entry for each number below it,
// and at() throws beyond the end.
static constexpr int tabCount = 5;

// The map lives inside the function so that it exists at the first call. Pages register while
// static variables are initialized, in an order across source files that C++ leaves open, so a
// global map might not be constructed yet.
static std::map<int, std::function<std::string()>>& pageWindowsByTab() {
    static std::map<int, std::function<std::string()>> windows;
    return windows;
}

// The first registration of a tab wins: a second one for SHOP changes nothing and returns false.
bool LobbyPage::Register(E_MainViewRelevanceView tab, std::function<std::string()> window) {
    return pageWindowsByTab().emplace(static_cast<int>(tab), std::move(window)).second;
}

static constexpr const char* slides[] = {"leftin", "leftout", "rightin", "rightout"};  // by MovieType

// For a page that leaves, Hide takes the place of `arrived`, which then doesn't run. All four
// transitions stop first, as one that still runs would move the page at the same time as the new
// one.
void LobbyPage::Slide(ui::Window& page, MovieType movie, const engine::Action<>& arrived) {
    for (const char* slide : slides) page.contentPane()->transition(slide)->stop();
    const bool leaves = movie == MovieType::LEFTOUT || movie == MovieType::RIGHTOUT;
    page.contentPane()
        ->transition(slides[static_cast<int>(movie)])
        ->play(leaves ? engine::Action<>(&page, &ui::Window::Hide) : arrived);
}

void LobbyPage::Stand(ui::Window& page) {
    for (const char* slide : slides) page.contentPane()->transition(slide)->stop();
    ui::Transition* arrival = page.contentPane()->transition(slides[0]);
    // Starts the transition at its own end, so that the page takes its final position without a
    // visible slide.
    arrival->play({}, 1, 0, arrival->duration());
}

void MainView::OnInit() {
    // Each flying icon makes the glow beside the amount flash when it arrives.
    for (int i = 1; i <= 5; ++i) {
        const std::string label = "end" + std::to_string(i);
        // The glow is read from the member when the hook runs, not now: LoadVfx() fills it in
        // later, from OnShown().
        mContentPane()->m_goldAni->m_t0->setHook(label, [this] { Flash(goldVfxGo); });
        mContentPane()->m_gemAni->m_t0->setHook(label, [this] { Flash(gemsVfxGo); });
    }
    mContentPane()->m_mianbottomCon->onChanged.set({this, &MainView::TypeChanged});
}

// The player data refreshes the page as well as the amounts, because a tab's callback may name
// another window after progress. The back key is set up here too, since TypeChanged() doesn't do
// it while the window is hidden.
void MainView::AddListeners() {
    m_listening.to(GameEventType::EVENT_SHOWRED, this, &MainView::ShowRedCoin);
    m_listening.to(gameDataPorx::inst().changed, this, &MainView::RefreshUI);
    m_listening.to(gameDataPorx::inst().changed, this, &MainView::RefreshPage);
    ListenForWayBack();
}

// The back key quits the game on the battle tab, and opens the battle tab on all others. BattleMainSys listens for it
// instead of this window, so that every open window gets the key first.
void MainView::ListenForWayBack() {
    PATCHABLE(MainView::ListenForWayBack);
    // Without this, the listener of the tab before would stay active on the battle tab.
    m_wayBack.stop();
    const int home = static_cast<int>(E_MainViewRelevanceView::BATTLE_MAIN);
    if (mContentPane()->m_mianbottomCon->selectedIndex() != home)
        m_wayBack.to(GameEventType::EVENT_CLICK_ESCAPE, &BattleMainSys::inst(), &BattleMainSys::ShowBattleMianView);
}

void MainView::OnShown() {
    gameDataPorx::inst().ContinueRsst();  // must be first: while this request waits, the page shows no news
    UI_MainUI& view = *mContentPane();
    view.m_isShowGm.show(GameConfig::m_OpenGMInput);
    // Open() may have changed the tab while the window was hidden. OnHide() has hidden the last
    // page, so the new one stands in place at once instead of sliding in.
    RefreshPage();
    if (!ShopProxy::inst().shopDatas.severData) ShopProxy::inst().GetShopData();
    ShopProxy::inst().CheckPay(0);
    ShopSys::inst().CheckShopRedPoint();
    EventCtrl::inst().TriggerEvent(GameEventType::EVENT_CHECKHEROLEVELUP);
    // Effects are placed before anything can play them, as Flash() skips those that aren't there.
    // InitMainUI() stops running counts through RefreshUI(), so whatever starts a count has to
    // come after it.
    LoadVfx();
    InitMainUI();
    BattleMainSys::inst().ShowGetAsset();
    view.m_typetitle->setText(tabs.at(static_cast<size_t>(view.m_mianbottomCon->selectedIndex())).title);
    TaskDataProx::inst().TaskRqstEvent();
    MarkLine();
    ShowRedPoints();
    FloatTipsController::inst().ClearTipsItem();
    // At the first step of the guide the battle starts at once, and the lobby music isn't started.
    const bool openingFight = GameConfig::m_IsGuide && GuideSys::inst().isAt(GuideStep::first);
    if (openingFight)
        BattleMainSys::inst().SetBattleStart();
    else
        MusicManager::inst().BGMPlay("EpicMenuFinal", 0.3f);
    ShopSys::inst().CheckPayBalanceRqst();
}

// The page is a window of its own and has to be hidden along with the frame. The back key's
// listener is bound to BattleMainSys, so it is stopped here too, or the key would still switch
// tabs behind a hidden lobby.
void MainView::OnHide() {
    m_wayBack.stop();
    if (m_page) m_page->Hide();
}

// Runs at each OnShown(), not just once. The click handlers are therefore set rather than added,
// so that a click doesn't run them several times.
void MainView::InitMainUI() {
    PATCHABLE(MainView::InitMainUI);
    UI_MainUI& view = *mContentPane();
    for (int i = 0; i < tabCount; ++i)
        if (auto* button = dynamic_cast<UI_mainBottom*>(GetBottomButton(i)))
            button->m_icon->setUrl(tabs.at(static_cast<size_t>(i)).icon);
    RefreshUI();
    view.m_gold_add->onClick.set({this, &MainView::GoldBuyEvent});
    view.m_n93->onClick.set({this, &MainView::GoldBuyEvent});
    view.m_diamond_add->onClick.set({this, &MainView::DiamondBuyEvent});
    view.m_n94->onClick.set({this, &MainView::DiamondBuyEvent});
    view.m_baseItem->m_expIcon->onClick.set({this, &MainView::ShowBaseHomeView});
    view.m_basebar->onClick.set({this, &MainView::ShowBaseHomeView});
}

void MainView::RefreshUI() {
    PATCHABLE(MainView::RefreshUI);
    UI_MainUI& view = *mContentPane();
    const gameData& player = gameDataPorx::inst()._data;
    // Stop amounts that still count up, as they would end at an old value.
    engine::Tween::killAll(view.m_goldnum);
    engine::Tween::killAll(view.m_diamondnum);
    // Show gold and gems from chests only after the player has seen the contents. Until the window of the open chest
    // closes, also leave out its gains: the amounts count up then.
    const auto seenAmount = [](int owned, E_CurrencyType currency, EUserDataChangeType type) {
        // Unseen amounts are counted by shop item, so the currency is first turned into its item.
        int unseen = OpenBoxProxy::inst().Unseen(ShopProxy::ItemOf(currency));
        const auto& gains = BattleMainProxy::inst().battleMainData.changeDataDict;
        const auto gain = gains.find(type);
        if (gain != gains.end() && uiWindowManager::inst().IsAlreadyShowed("OpenBoxView"))
            unseen = std::max(unseen, gain->second.newValue - gain->second.oldValue);
        // Takes off the larger of the two amounts, not their sum. With 1200 owned, 300 unseen and
        // a gain from 1000 to 1200 in the open chest, it takes off max(300, 200) and shows 900.
        // The result doesn't go below 0.
        return Helper::GetMoneyStr(std::max(owned - unseen, 0));
    };
    view.m_goldnum->setText(seenAmount(player.coin, E_CurrencyType::GOLD, EUserDataChangeType::Coin));
    view.m_diamondnum->setText(seenAmount(player.gems, E_CurrencyType::GEMS, EUserDataChangeType::Gem));
    view.m_baseItem->m_baselevel->setText(std::to_string(player.level));
    const Baseconfig* level = BaseconfigManager::Instance().GetLevelConfig(player.level);
    // The maximum is at least 1, also for a level without a config or with exp 0, so that the bar
    // never has an empty range.
    view.m_basebar->setMax(level ? std::max(level->exp, 1) : 1);
    view.m_basebar->setValue(player.exp);
}

// Init() comes first because ChangeUIView() needs the layout; if it fails, nothing opens. The tab
// is chosen before the window is shown, so that OnShown() starts with the right page. If the lobby
// is already showing, the change of tab slides the page instead.
void MainView::Open(E_MainViewRelevanceView view) {
    MainView* frame = uiWindowManager::inst().GetWindow<MainView>();
    if (!frame || !frame->Init()) return;
    frame->ChangeUIView(view);
    uiWindowManager::inst().ShowWindow<MainView>();
}

void MainView::ChangeUIView(E_MainViewRelevanceView view) {
    PATCHABLE(MainView::ChangeUIView, view);
    mContentPane()->m_mianbottomCon->setSelectedIndex(static_cast<int>(view));
}

void MainView::SwipeView(engine::Vec2 way) {
    PATCHABLE(MainView::SwipeView, way);
    // The angle to the right in degrees, from 0 to 180, with up and down alike. A swipe of (100,
    // 10) gives about 6 and opens the tab before; (-100, 10) gives about 174 and opens the tab
    // after; (50, 50) gives 45 and does nothing. The first and last tabs don't wrap around.
    const float angle = std::abs(std::atan2(way.y, way.x)) * 57.29578f;
    ui::Controller* tab = mContentPane()->m_mianbottomCon;
    if (angle < 15 && tab->selectedIndex() > 0) tab->setSelectedIndex(tab->selectedIndex() - 1);
    if (angle > 165 && tab->selectedIndex() < tabCount - 1) tab->setSelectedIndex(tab->selectedIndex() + 1);
}

void MainView::TypeChanged() {
    PATCHABLE(MainView::TypeChanged);
    // A hidden lobby makes no sound and shows no page. OnShown() does the rest of this work later.
    if (!isShowing()) return;
    MusicManager::inst().PlaySound("click_bottom");
    const int next = mContentPane()->m_mianbottomCon->selectedIndex();
    mContentPane()->m_typetitle->setText(tabs.at(static_cast<size_t>(next)).title);
    // Must run before MarkLine(), which overwrites cur_uiType: ShowPage() compares the new tab
    // with it to choose whether and where to slide.
    ShowPage(next);
    MarkLine();
    ListenForWayBack();
}

// Runs at each change of the player data. Mostly the callback names the page that already shows,
// and ShowPage() leaves it as it is.
void MainView::RefreshPage() {
    PATCHABLE(MainView::RefreshPage);
    ShowPage(mContentPane()->m_mianbottomCon->selectedIndex());
}

// Shows the page of a tab. If another tab was open, its page slides out and the new one slides in.
void MainView::ShowPage(int tab) {
    PATCHABLE(MainView::ShowPage, tab);
    // Asks the callback anew each time, as its answer can change. A tab that nobody registered
    // makes at() throw.
    const engine::Ref<ui::Window> next = uiWindowManager::inst().GetWindow(pageWindowsByTab().at(tab)());
    const engine::Ref<ui::Window> last = std::exchange(m_page, next);
    if (!next) return;
    // Both answers are needed from before ShowWindow(), which makes the next page a showing one.
    const bool stays = next == last && next->isShowing();
    // A page replaced by another within the same tab doesn't slide, since there is no direction to
    // move in.
    const bool slides = last && next != last && last->isShowing() && tab != cur_uiType;
    uiWindowManager::inst().ShowWindow(next->name);
    if (!next || !next->contentPane()) return;  // the page couldn't be made
    // Leaves a page alone that is already there. Otherwise a change of the player data during a
    // slide would make it jump to its end through Stand().
    if (stays) return;
    auto* in = dynamic_cast<LobbyPage*>(next.get());
    auto* out = dynamic_cast<LobbyPage*>(last.get());
    // Without a slide nothing else hides the last page, so it is hidden here. In a slide,
    // LobbyPage::Slide() can do so once the page is out.
    if (!slides || !in || !out) {
        if (in) LobbyPage::Stand(*next);
        if (last && last != next) last->Hide();
        return;
    }
    // From tab 2 to tab 4 the new page comes in from the right and the old one leaves to the left.
    // From tab 2 to tab 0 both move the other way.
    const bool forward = cur_uiType < tab;
    in->CrossMovie(forward ? MovieType::RIGHTIN : MovieType::LEFTIN);
    out->CrossMovie(forward ? MovieType::LEFTOUT : MovieType::RIGHTOUT);
}

void MainView::MarkLine() {
    PATCHABLE(MainView::MarkLine);
    const auto mark = [this](int tab, UI_line::Button page) {
        if (auto* line = mContentPane()->m_lineist->row<UI_line>(tab)) line->m_button.show(page);
    };
    // Switches off the old line before cur_uiType changes. If the tab is still the same, its line
    // goes off and on again and ends up on.
    mark(cur_uiType, UI_line::Button::off);
    cur_uiType = mContentPane()->m_mianbottomCon->selectedIndex();
    mark(cur_uiType, UI_line::Button::on);
}

// The value of uitype is also the position of the button. A badge with num 0 shows without a
// number.
void MainView::ShowRedCoin(MainUIType uitype, bool isShow, int num) {
    PATCHABLE(MainView::ShowRedCoin, uitype, isShow, num);
    auto* button = dynamic_cast<UI_mainBottom*>(GetBottomButton(static_cast<int>(uitype)));
    if (!button) return;
    button->m_herocountCon.show(isShow);
    button->m_redPoint->m_count->setText(num > 0 ? std::to_string(num) : "");
}

// ShowRedCoin() only changes the buttons and keeps nothing, so the stored badges are applied again
// whenever the lobby is shown.
void MainView::ShowRedPoints() {
    PATCHABLE(MainView::ShowRedPoints);
    for (const auto& [tab, news] : BattleMainProxy::inst().battleMainData.tabBadges)
        ShowRedCoin(tab, news.isShow, news.num);
}

void MainView::Gain(int oldNum, int newNum, const char* sound, Asset asset, ui::Controller* shown,
                    MainUI::UI_AseetAddAni* icons, ui::Transition* frame, ui::TextField* number) {
    PATCHABLE(MainView::Gain, oldNum, newNum, sound, asset, shown, icons, frame, number);
    // A loss or an unchanged amount has no animation. RefreshUI() is what writes such a value.
    if (newNum <= oldNum) return;
    MusicManager::inst().PlaySound(sound);
    shown->setSelectedIndex(1);
    icons->m_ASSET.show(asset);
    frame->play();
    // Page 1 of the controller shows the icons until their flight ends. The Ref is checked at that
    // time because the controller may be gone by then.
    icons->m_t0->play([shown = engine::Ref<ui::Controller>(shown)] {
        if (shown) shown->setSelectedIndex(0);
    });
    // The tween belongs to the text field, which lets RefreshUI() stop it with killAll().
    engine::Tween::run(number, 0.6, [=](float progress) {
        // Counting from 100 to 300 gives 200 at half time. The sum uses double, because a float
        // can't hold each whole number above 16,777,216 and the difference of two ints could
        // overflow.
        const double value = oldNum + (static_cast<double>(newNum) - oldNum) * progress;
        number->setText(Helper::GetMoneyStr(static_cast<int>(std::lrint(value))));
    });
}

void MainView::GoldChange(int oldNum, int newNum) {
    PATCHABLE(MainView::GoldChange, oldNum, newNum);
    UI_MainUI& view = *mContentPane();
    Gain(oldNum, newNum, "Coin2", Asset::gold, view.m_ShowAddGoldAni, view.m_goldAni, view.m_goldAniT, view.m_goldnum);
}

void MainView::GemChange(int oldNum, int newNum) {
    PATCHABLE(MainView::GemChange, oldNum, newNum);
    UI_MainUI& view = *mContentPane();
    Gain(oldNum, newNum, "Gems2", Asset::gems, view.m_ShowAddGemAni, view.m_gemAni, view.m_gemAniT, view.m_diamondnum);
}

void MainView::ExpChange(int changeExp) {
    PATCHABLE(MainView::ExpChange, changeExp);
    if (changeExp <= 0) return;
    UI_MainUI& view = *mContentPane();
    view.m_ShowExp.show(true);
    view.m_expAni->m_ASSET.show(Asset::exp);
    // A second gain during the animation starts it again from the beginning.
    view.m_expAniT->stop();
    view.m_expAniT->play();
    view.m_expAni->m_t0->play([shown = engine::Ref<ui::Controller>(view.m_ShowExp)] {
        if (shown) shown->setSelectedIndex(0);
    });
    MusicManager::inst().PlaySound("BaseExpGet");
    // The gain may have led to a new level. The bar then starts at 0.
    const int exp = gameDataPorx::inst()._data.exp;
    // The player data already contains the gain, so the start is found backwards: exp 80 after a
    // gain of 50 starts at 30. With exp 30 after the same gain it would be -20, which means a new
    // level, and the bar starts at 0. Its maximum stays as RefreshUI() set it.
    view.m_basebar->setValue(exp < changeExp ? 0 : exp - changeExp);
    view.m_basebar->tweenValue(exp, 0.6, {}, [this] { Flash(expStatr); });
}

// One sound stands for the whole gain, however many colours it has. No amount changes here.
void MainView::StoneAdd(int greenNum, int redNum, int blueNum, int yellowNum) {
    PATCHABLE(MainView::StoneAdd, greenNum, redNum, blueNum, yellowNum);
    if (greenNum > 0 || redNum > 0 || blueNum > 0 || yellowNum > 0) MusicManager::inst().PlaySound("chips_counter");
}

ui::Widget* MainView::GetBottomButton(int index) {
    PATCHABLE(MainView::GetBottomButton, index);
    return mContentPane()->m_botomlist->childAt(index);
}

ui::Widget* MainView::GetGObject(const std::string& name) {
    PATCHABLE(MainView::GetGObject, name);
    // A widget of the layout with this name goes before a tab number.
    if (ui::Widget* part = mContentPane()->child(name)) return part;
    // Only one digit from 0 to 4 counts as a tab. While tab 2 is open, "1" gives the button of the
    // heroes and "2" gives null, as do "7" and "12" unless the layout has a widget of that name.
    const bool isTab = name.size() == 1 && name[0] >= '0' && name[0] < '0' + tabCount;
    const bool isThere = isTab && mContentPane()->m_mianbottomCon->selectedIndex() == name[0] - '0';
    return isTab && !isThere ? GetBottomButton(name[0] - '0') : nullptr;
}

engine::Vec2 MainView::GetHeroesPos() {
    PATCHABLE(MainView::GetHeroesPos);
    const ui::Widget* heroes = GetBottomButton(1);
    // Converts a point 70 to the right of the button's origin into the coordinates of this window.
    // Without the button the result is (0, 0).
    return heroes ? heroes->localToWidget(mContentPane(), {70, 0}) : engine::Vec2{};
}

void MainView::LoadVfx() {
    PATCHABLE(MainView::LoadVfx);
    UI_MainUI& view = *mContentPane();
    UIVfxDatas::PlaceOnce(view.m_goldVfx, "ui_trail_yellow");
    UIVfxDatas::PlaceOnce(view.m_gemVfx, "ui_trail_purple");
    UIVfxDatas::PlaceOnce(view.m_expVfx, "ui_glow_exp");
    // These effects stay hidden until Flash() plays them.
    const auto placeHidden = [](ui::Graph* holder, const char* effect) {
        UIVfxDatas::PlaceOnce(holder, effect);
        // An effect without a scene object gives an empty Ref, which Flash() ignores.
        if (holder->sceneObject()) holder->sceneObject()->setActive(false);
        return engine::Ref<engine::Node>(holder->sceneObject());
    };
    goldVfxGo = placeHidden(view.m_goldVfx2, "ui_glow_jingbi");
    gemsVfxGo = placeHidden(view.m_gemVfx2, "ui_glow_baoshi");
    expStatr = placeHidden(view.m_basebar->m_startVfx, "ui_start");
}

// Plays an effect from its start, by switching it off and on.
void MainView::Flash(const engine::Ref<engine::Node>& glow) {
    PATCHABLE(MainView::Flash, glow);
    if (!glow) return;
    glow->setActive(false);
    glow->setActive(true);
}

void MainView::GoldBuyEvent() {
    PATCHABLE(MainView::GoldBuyEvent);
    ShopSys::inst().ShopSkipToView(E_ShopOrderType::GOLD, E_ShopSkipFrom::NONE);
    // With the GM input on, a click opens the shop and also sends the text of the input field as a
    // command.
    if (!GameConfig::m_OpenGMInput) return;
    CG_GM_Cmd_Rqst{.command = mContentPane()->m_gminput->text()}.Send(0);
}

void MainView::DiamondBuyEvent() {
    PATCHABLE(MainView::DiamondBuyEvent);
    ShopSys::inst().ShopSkipToView(E_ShopOrderType::GEMS, E_ShopSkipFrom::NONE);
}

void MainView::ShowBaseHomeView() {
    PATCHABLE(MainView::ShowBaseHomeView);
    BaseHomeSys::inst().ShowBaseHomeView();
}
