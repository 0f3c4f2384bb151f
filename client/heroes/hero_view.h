#pragma once

#include <vector>

#include "client/heroes/hero_data.h"
#include "client/lobby/main_view.h"
#include "client/ui/ui_window_base.h"
#include "ui_packages/HeroUI/UI_heroitem.h"
#include "ui_packages/HeroUI/UI_HeroUI.h"
#include "ui_packages/HeroUI/UI_HeroUI_Content.h"

// The lobby's hero page: the player's team at the top, and below it all heroes, in a column for each colour.
class HeroView : public UIWindowBase<HeroUI::UI_HeroUI>, public LobbyPage, public GuideTargets {
  public:
    void RefreshUI();
    void CrossMovie(MovieType type) override;
    // Returns a widget by its name, or the card of a team's hero by its position.
    ui::Widget* GetGObject(const std::string& name) override;

  protected:
    void OnInit() override;
    void AddListeners() override;
    void OnShown() override;
    void OnHide() override;

  private:
    ui::Widget* GuideTarget(bool outside);
    enum class Order { Rank, Quality, Combat };
    void SortHeroConfigs();
    void SortBy(Order order);
    void InitTopHerolist();
    void InitAllHeroList();
    void TopRender(int index, HeroUI::UI_heroitem& card);
    void HeroListRender(int index, HeroUI::UI_heroitem& card);
    void HeroItemClick(const HeroRef& hero);
    void Joined(int heroId);
    void ShowTalentPoints();
    void Traing_Event();
    void OnSwipeGesture(engine::Vec2 way);

    HeroUI::UI_HeroUI_Content* hero_Pane = nullptr;
    Order curSortType = Order::Rank;
    std::vector<HeroRef> hConfig;  // the cells of the grid; null where a colour has fewer heroes than another
};
