#pragma once

#include <array>
#include <vector>

#include "client/lobby/main_view.h"
#include "client/ui/ui_window_base.h"
#include "ui_packages/BattleMainUI/UI_BattleMainUI.h"

struct BattleChest;

// The lobby's main page: the player's profile and progress, chests and offers, and the buttons that start a fight.
class BattleMainView : public UIWindowBase<BattleMainUI::UI_BattleMainUI>, public LobbyPage, public GuideTargets {
  public:
    void CrossMovie(MovieType movie) override;
    ui::Widget* GetGObject(const std::string& name) override;
    void RefreshUserInfo();
    // Turns over the rank's emblem and shows the gold that a new rank has given. Returns false if there is none.
    bool TellRankGold();
    bool AnnounceFreeFights();
    bool IsCelebrating() const;
    // Returns whether the menu or the panel with all offers is open.
    bool IsMenuOpen() const;

    // Chests (lobby_chests.cpp).
    void RefreshChest();
    // Lets keys fly from the rank's emblem to the chests that a new rank has unlocked.
    void PlayOpenAllChestAni();

    // Buttons of other features and their badges (lobby_icons.cpp).
    // RefreshActivity() updates offers, rewards and events. RefreshFeatureButtons() also updates the piggy bank, the
    // achievements, the season pass and all countdowns.
    void RefreshActivity();
    void RefreshFeatureButtons();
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
    // Lets new runes fly from the battle button into the rune box.
    void PlayGetRuneAni(int green, int red, int blue, int yellow);

  protected:
    void OnInit() override;
    void AddListeners() override;
    void OnShown() override;

  private:
    // Buttons of offers and events beside the battle button (lobby_offers.cpp).
    void PrepareOffers();
    void PlaceOffers();
    void SpreadOffers(const std::vector<ui::Component*>& visibleOffers);
    void ShowAllOffers();
    void CloseOffers();

    void SetBtnClickEvent();
    void TellNewRank();
    void PopupOtherView();  // opens or closes the menu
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
    void SendRune(int colour);

    std::array<BattleMainUI::UI_battleBoxItem*, 4> chestItems{};
    Listening m_menuListens;               // for the back key, while the menu or the panel with all offers is open
    std::vector<ui::Component*> m_offers;  // all offers, the most important first
    std::vector<ui::Component*> m_placedOffers;  // by position beside the battle button; null where it is free
    engine::Vec2 bgLight1;
    int m_chestChecks = 0;  // calls of ShakeReadyChests(), about one a second; selects the slot whose chest shakes
    int m_flyingKeys = 0;   // keys on their way to a chest slot, with those that start in a moment
};
