#pragma once

#include <string>
#include <vector>

#include "client/config/hero_config.h"
#include "client/ui/ui_hepler.h"
#include "common/messages/guild.h"
#include "engine/toolkit/ui.h"

// Functions that several guild windows share.
struct GuildWindowHelpers {
    // Shows the guild's badge, or an empty one if `badge` names none.
    static void ShowBadge(ui::Loader* sign, const std::string& badge);
    // Replaces forbidden words in an input field by asterisks.
    static void MaskWords(ui::InputField* field);
    // Returns false if the text has forbidden words, or asterisks in their place.
    static bool isFriendly(const std::string& text);
    static int CombatOf(const std::vector<OneHero>& heroes);

    // Shows a hero with their power on a small card.
    template <class Card>
    static void ShowHero(Card& card, const OneHero& hero, int index) {
        const Heroconfig* row = HeroconfigManager::Instance().GetConfig(hero.heroId);
        const int combat = HeroconfigManager::Instance().GetHeroCombat(hero.heroId, hero.level);
        card.m_herotype->setSelectedIndex(index % 4);
        card.m_heroquality->setSelectedIndex(row ? static_cast<int>(row->quality) - 1 : 0);
        card.m_name->setText(row ? UIHepler::GetString(row->name) : "");
        card.m_level->setText(std::to_string(combat));
        card.m_levelicon->setUrl(UIHepler::GetPowerIcon(combat));
        card.setIcon(UIHepler::GetItemSmallIcon(hero.heroId));
    }
};

// Sets who may join a guild, and how many cups they need. Each value stands between two arrow buttons.
class GuildRules {
  public:
    template <class Form>
    void Show(Form& form, EGuildEnter type, int cups) {
        m_type = form.m_jointypeCon;
        m_last = form.m_limit_last;
        m_next = form.m_limit_next;
        m_cupsText = form.m_jb_num;
        m_cups = cups;
        m_last->onClick.set([this] { SetType(m_type->selectedIndex() - 1); });
        m_next->onClick.set([this] { SetType(m_type->selectedIndex() + 1); });
        form.m_jb_last->onClick.set([this] { SetCups(m_cups - step); });
        form.m_jb_next->onClick.set([this] { SetCups(m_cups + step); });
        SetType(static_cast<int>(type));
        SetCups(cups);
    }
    EGuildEnter type() const { return static_cast<EGuildEnter>(m_type->selectedIndex()); }
    int cups() const { return m_cups; }

  private:
    static constexpr int step = 100, most = 9900;
    void SetType(int type);
    void SetCups(int cups);
    ui::Controller* m_type = nullptr;
    ui::Button *m_last = nullptr, *m_next = nullptr;
    ui::TextField* m_cupsText = nullptr;
    int m_cups = 0;
};
