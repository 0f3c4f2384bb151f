/*
 * Declares the donation window, the form for asking for cards and a window with the rules. The
 * first two keep a vector that matches their list row by row, and the render and tap methods use a
 * row's index to look things up in it. The vector therefore has to be filled before the list is
 * shown.
 */
#pragma once

#include <string>
#include <vector>

#include "client/ui/ui_window_base.h"
#include "common/messages/guild.h"
#include "ui_packages/Guild/UI_donateItem.h"
#include "ui_packages/Guild/UI_donationRqstItem.h"
#include "ui_packages/Guild/UI_Guild_DonateRqstUI.h"
#include "ui_packages/Guild/UI_Guild_DonateTipUI.h"
#include "ui_packages/Guild/UI_Guild_DonationUI.h"

struct Heroconfig;

// Lists the members who need hero cards, and the week's rewards for giving some.
class GuildDonationView : public UIWindowBase<Guild::UI_Guild_DonationUI> {
  public:
    // Draws from the data GuildProxy already holds and sends no request.
    void RefreshUI();

  protected:
    void OnInit() override;
    void AddListeners() override;

  private:
    void SetInfo();
    void UpdateTime();
    // Call this before drawing; it is the only method that changes m_rows.
    void KeepPlaces();
    void ShowWeek();
    void DonationRender(int index, Guild::UI_donationRqstItem& row);
    std::string ChangeTimeTo(int secondes);
    void Donate(const GuildDonateData& request, Guild::UI_donationRqstItem& row);
    void AskForCards();
    void OnTierClick(int tier);

    struct Row {
        GuildDonateData request;
        int madeAt = 0;  // by the server's clock
        bool isOver = false;
    };
    std::vector<Row> m_rows;
    std::vector<DonationActivityConfigItem> configList;  // the week's rewards
};

// Lets the player ask the guild for cards of one hero.
class GuildDonateRqstView : public UIWindowBase<Guild::UI_Guild_DonateRqstUI> {
  public:
    void RefreshUI();

  protected:
    void OnInit() override;
    void OnShown() override;

  private:
    void SortHeroConfigs();
    void HeroListRender(int index, Guild::UI_donateItem& row);
    void ChooseHero(int index);

    // In the order of the list's rows. The pointers come from HeroconfigManager and aren't owned
    // here.
    std::vector<const Heroconfig*> hConfig;
};

class GuildDonateTipView : public UIWindowBase<Guild::UI_Guild_DonateTipUI> {
  protected:
    void OnInit() override;
    void OnShown() override;
};
