#pragma once

#include "client/lobby/main_view.h"
#include "client/ui/ui_window_base.h"
#include "ui_packages/MainUI/UI_QuietPage.h"

// Stands in for the lobby pages that aren't built yet. It leads to the settings, so that nobody misses them.
class QuietPageView : public UIWindowBase<MainUI::UI_QuietPage>, public LobbyPage {
  public:
    void SetTab(int tab);
    void CrossMovie(MovieType movie) override;

  protected:
    void OnInit() override;
    void AddListeners() override;
    void OnShown() override;

  private:
    void OnSwipe(engine::Vec2 way);
    void ShowPlayer();
};
