#pragma once

#include <array>
#include <vector>

#include "client/lobby/main_view.h"
#include "client/ui/ui_window_base.h"
#include "ui_packages/BattleMainUI/UI_BattleMainUI.h"

struct BattleChest;

// The page between two fights: who the player is, how far he has come, what waits to be opened, and the way into the
// next fight. It shows what the models hold.
class BattleMainView : public UIWindowBase<BattleMainUI::UI_BattleMainUI>, public LobbyPage, public GuideTargets {
  public:
    void CrossMovie(MovieType movie) override;
    ui::Widget* GetGObject(const std::string& name) override;
    void RefreshUserInfo();
    // False when there is nothing to tell. The emblem turns over for the gold that a new rank brought.
    bool TellRankGold();
    bool AnnounceFreeFights();
    bool IsCelebrating() const;
    // Or all offers.
    bool IsMenuOpen() const;

    // Chests (lobby_chests.cpp).
    void RefreshChest();
    // Keys fly from the rank to the chests that it unlocked.
    void PlayOpenAllChestAni();

    // Entries of other features and their red points (lobby_icons.cpp).
    void RefreshActivity();
    void RefreshFristRecharge();
    void RefreshVip();
    void RefreshMonthCard();
    void RefreshRemainRecharge();
    void RefreshExtraGem();
    void RefreshGloryRoadTips();
    void RefreshWeekDailyGift();
    void RefreshWeekDailyGiftTime();
    void RefreshPiggy(bool ani);
    void RefreshMaze();
    void RefreshFriendlyBattleState();
    void RefreshHeadRedPoint();
    void RefreshAchieveRedPoint();
    void RefreshExpeditionRedPoint();
    // Runes fly from the fight into their box.
    void PlayGetRuneAni(int green, int red, int blue, int yellow);

  protected:
    void OnInit() override;
    void AddListeners() override;
    void OnShown() override;
    void OnHide() override;

  private:
    // lobby_offers.cpp
    void PrepareOffers();
    void PlaceOffers();
    void SpreadOffers(const std::vector<ui::Component*>& there);
    void ShowAllOffers();
    void CloseOffers();

    void SetBtnClickEvent();
    void TellNewRank();
    void PopupOtherView();
    void ShowFights();
    void LoadVfx();
    void SetLightNewPos();
    void OnSwipeGesture(engine::Vec2 way);
    void ShowAni();
    void ShowGuild();
    void ShowRank();

    void ShowMatchingView();
    bool CheckLackOfPowerView();
    void OnFreeBattleBtnClick();

    void SetBattleBoxItem(BattleMainUI::UI_battleBoxItem& slot, const BattleChest& chest);
    void ShakeReadyChests();
    void SendKey(int number, int place);

    void RefreshFreeChest();
    void RefreshLimitedRecharge();
    void RefreshHeroFreshUpgrad();
    void RefreshChallenge();
    void ClamWeedDailGift();
    void ShowMazePassView();
    void MailRedPoint(int redPointNum);
    void UpdateRemainTime();
    void SendRune(int colour, int number);

    std::array<BattleMainUI::UI_battleBoxItem*, 4> chestItems{};
    engine::RoutineHandle m_shine;
    Listening m_menuListens;                     // to the back key, while the menu or all offers are open
    std::vector<ui::Component*> m_offers;        // the most important first
    std::vector<ui::Component*> m_placedOffers;  // by place; null where nobody stands
    engine::Vec2 bgLight1;
    int m_seconds = 0;  // since it showed
    int m_flyingKeys = 0;
};
