#pragma once

#include <functional>
#include <string>

#include "client/guide/guide_sys.h"
#include "client/ui/ui_window_base.h"
#include "ui_packages/MainUI/UI_MainUI.h"

enum class MainUIType { ShopUI = 0, HeroUI = 1, FightUI = 2, Guild = 3, Task = 4 };
enum class E_MainViewRelevanceView { SHOP = 0, HERO = 1, BATTLE_MAIN = 2, UNION = 3, TASK = 4 };

// How a page of the lobby moves: LEFTIN comes in from the left, LEFTOUT leaves to the left.
enum class MovieType { LEFTIN = 0, LEFTOUT = 1, RIGHTIN = 2, RIGHTOUT = 3 };

// Base of all windows that are pages of the lobby. Their layouts need the transitions leftin, leftout, rightin and
// rightout. Only MainView shows and hides these windows.
class LobbyPage {
  public:
    // Registers the page of a tab. The callback returns its window's class, which may change with the player's
    // progress:
    //     static const bool isOnTab = LobbyPage::Register(E_MainViewRelevanceView::SHOP, [] { return "ShopView"; });
    static bool Register(E_MainViewRelevanceView tab, std::function<std::string()> window);

    virtual ~LobbyPage() = default;
    virtual void CrossMovie(MovieType movie) = 0;
    // Stops all movement and puts the page into its final position.
    static void Stand(ui::Window& page);

  protected:
    // Moves a page in or out. At the end, a page that leaves is hidden; for one that comes in, `arrived` runs.
    static void Slide(ui::Window& page, MovieType movie, const engine::Action<>& arrived = {});
};

// The frame around each page of the lobby: five tabs with badges, the player's gold, gems and level, and animations of
// what they gain. The page always belongs to the selected tab.
class MainView : public UIWindowBase<MainUI::UI_MainUI>, public GuideTargets {
  public:
    static void Open(E_MainViewRelevanceView view);
    void ChangeUIView(E_MainViewRelevanceView view);
    // Shows the right page again if the tab has several, such as after the player has joined a guild.
    void RefreshPage();
    // Runs after a swipe over a page. A horizontal one opens the next tab.
    void SwipeView(engine::Vec2 way);
    void RefreshUI();
    void GoldChange(int oldNum, int newNum);
    void GemChange(int oldNum, int newNum);
    void ExpChange(int changeExp);
    void StoneAdd(int greenNum, int redNum, int blueNum, int yellowNum);
    ui::Widget* GetBottomButton(int index);
    // Returns a widget by its name, or the button of a tab by its number; null for the open tab.
    ui::Widget* GetGObject(const std::string& name) override;
    engine::Vec2 GetHeroesPos();

  protected:
    void OnInit() override;
    void AddListeners() override;
    void OnShown() override;
    void OnHide() override;

  private:
    void ShowRedCoin(MainUIType uitype, bool isShow, int num);
    void TypeChanged();
    void InitMainUI();
    void ShowPage(int tab);
    void ListenForWayBack();
    void ShowRedPoints();
    void MarkLine();
    void LoadVfx();
    void Gain(int oldNum, int newNum, const char* sound, MainUI::UI_AseetAddAni::ASSET asset, ui::Controller* shown,
              MainUI::UI_AseetAddAni* icons, ui::Transition* frame, ui::TextField* number);
    void Flash(const engine::Ref<engine::Node>& glow);
    void GoldBuyEvent();
    void DiamondBuyEvent();
    void ShowBaseHomeView();

    int cur_uiType = 2;
    engine::Ref<ui::Window> m_page;  // the page that shows
    Listening m_wayBack;             // for the back key, on all tabs except the battle tab
    engine::Ref<engine::Node> goldVfxGo, gemsVfxGo, expStatr;
};
