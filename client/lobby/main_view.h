#pragma once

#include <functional>
#include <string>

#include "client/guide/guide_sys.h"
#include "client/ui/ui_window_base.h"
#include "ui_packages/MainUI/UI_MainUI.h"

enum class MainUIType { ShopUI = 0, HeroUI = 1, FightUI = 2, Guild = 3, Task = 4 };
enum class E_MainViewRelevanceView { SHOP = 0, HERO = 1, BATTLE_MAIN = 2, UNION = 3, TASK = 4 };

// How a page of the lobby comes and goes.
enum class MovieType { LEFTIN = 0, LEFTOUT = 1, RIGHTIN = 2, RIGHTOUT = 3 };

// What the page windows of the tabs share. Their layouts have the transitions leftin, leftout, rightin and rightout.
// Only the main frame shows and hides them.
class LobbyPage {
  public:
    // A feature says for its tab which window belongs there now, by its class:
    // static const bool isOnTab = LobbyPage::Register(E_MainViewRelevanceView::SHOP, [] { return "ShopView"; });
    static bool Register(E_MainViewRelevanceView tab, std::function<std::string()> window);

    virtual ~LobbyPage() = default;
    virtual void CrossMovie(MovieType movie) = 0;
    // In its place at once, whatever moved it.
    static void Stand(ui::Window& page);

  protected:
    // Who leaves is hidden at the end of the slide; `arrived` runs for who comes.
    static void Slide(ui::Window& page, MovieType movie, const engine::Action<>& arrived = {});
};

// The frame around every lobby page: five tabs with red points, gold and gems, level and experience, and the animations
// of what the player gains. The page that shows is always that of the lit tab.
class MainView : public UIWindowBase<MainUI::UI_MainUI>, public GuideTargets {
  public:
    // The lobby at this tab, wherever the player comes from.
    static void Open(E_MainViewRelevanceView view);
    void ChangeUIView(E_MainViewRelevanceView view);
    // For a tab with several windows: another one may belong there now.
    void RefreshPage();
    // A finished stroke over a page: to the side it changes the tab.
    void SwipeView(engine::Vec2 way);
    void RefreshUI();
    void GoldChange(int oldNum, int newNum);
    void GemChange(int oldNum, int newNum);
    void ExpChange(int changeExp);
    void StoneAdd(int greenNum, int redNum, int blueNum, int yellowNum);
    ui::Widget* GetBottomButton(int index);
    // A part by its name, or a tab by its number.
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
    engine::Ref<ui::Window> m_page;  // of the lit tab
    Listening m_wayBack;             // to the back key, on other tabs than the fight's
    engine::Ref<engine::Node> goldVfxGo, gemsVfxGo, expStatr;
};
