/*
 * Plays the celebration after a hero has risen a level, using heroProxy's LvUpData, which must be
 * set before the window is shown. The level-up is already done by then, so SetInfo() works
 * backwards to the old state and draws it. Marks in the transition m_Show then switch the card to
 * the new level, drain the bar and start the counting, where each step starts the next:
 * InfoUpShow(), CountPower(), CountExperience(). OnHide() passes the experience on to the lobby.
 */
#include "client/heroes/hero_level_up_view.h"

#include <algorithm>

#include "client/config/hero_config.h"
#include "client/core/music_manager.h"
#include "client/guide/guide_sys.h"
#include "client/heroes/hero_proxy.h"
#include "client/lobby/base_level_views.h"
#include "client/lobby/main_view.h"
#include "client/ui/ui_hepler.h"
#include "client/ui/ui_vfx_datas.h"
#include "client/ui/ui_window_manager.h"
#include "engine/base/clock.h"
#include "engine/base/format.h"

using engine::Tween;
using HeroUI::UI_HeroLevelUp;
using PowerLine = HeroUI::UI_hero_lvup_atk;
using ExperienceLine = HeroUI::UI_hero_lvup_exp;
using Card = HeroUI::UI_heroUp_herocom;

REGISTER_WINDOW(HeroLevelUpView, Layer::Top);

static constexpr double countSeconds = 0.3, pulseSeconds = 0.133;  // numbers count up, and pulse in the meantime

void HeroLevelUpView::OnInit() {
    UI_HeroLevelUp& view = *mContentPane();
    CloseOnEscape();
    view.onClick.set({this, &HeroLevelUpView::Tapped});
    // The names have to match marks in the transition m_Show; the window has no timer of its own
    // for these steps.
    view.m_Show->setHook("brightest", {this, &HeroLevelUpView::SetNewLevelInfo});
    view.m_Show->setHook("BarPosEnd", {this, &HeroLevelUpView::BarStartSub});
    view.m_Show->setHook("end", {this, &HeroLevelUpView::InfoUpShow});
}

void HeroLevelUpView::OnShown() {
    m_since = engine::Clock::sinceStart();
    SetInfo();
    MusicManager::inst().PlaySound("Upgrade1");
}

// Closes the window, but ignores a tap in the first moment: it was meant for the button that opened the window.
void HeroLevelUpView::Tapped() {
    PATCHABLE(HeroLevelUpView::Tapped);
    constexpr double quick = 0.8;
    // For a window shown at second 10, a tap at 10.5 is ignored and one at 10.9 closes it.
    if (engine::Clock::sinceStart() > m_since + quick) Hide();
}

int HeroLevelUpView::Power(int level) const {
    PATCHABLE(HeroLevelUpView::Power, level);
    return HeroconfigManager::Instance().GetHeroCombat(m_hero.itemId, level);
}

// Shows the state before the level-up, then starts the animation.
void HeroLevelUpView::SetInfo() {
    PATCHABLE(HeroLevelUpView::SetInfo);
    m_hero = heroProxy::inst().LvUpData;
    // The data describes the hero after the rise, so for level 5 the cards spent and the
    // experience gained are those of level 4.
    const int before = m_hero.level - 1;
    m_cards = LevelUpconfigManager::Instance().GetCost(m_hero.itemId, before).cards;
    m_experience = HeroInfoData::ExperienceOfRise(m_hero.itemId, before);
    const Heroconfig* row = HeroconfigManager::Instance().GetConfig(m_hero.itemId);
    // m_experience is already set at this point, so OnHide() has the right amount even on this
    // early exit.
    if (!row) return Hide();

    UI_HeroLevelUp& view = *mContentPane();
    view.m_Name->setText(UIHepler::GetString(row->name));
    Card& card = *view.m_heroIcon;
    card.m_QualityCtrl->setSelectedIndex(row->quality - 1);
    card.m_lvUpLastCtrl.show(Card::LvUpLastCtrl::before);
    card.m_heroIcon->setUrl(UIHepler::GetItemBigIcon(m_hero.itemId));
    if (row->quality == static_cast<int>(E_HeroQulity::Legend)) UIVfxDatas::Place(card.m_vfx, "ui_epicshine", {}, 100);
    card.m_levelIcon->setUrl(UIHepler::GetPowerIcon(Power(before)));
    card.m_tip_powerTxt->setVar("lv", std::to_string(before))->applyVars();
    // The count no longer includes the spent cards, so they are added back: with 30 left and 20
    // spent, the bar starts at "50/20".
    const int owned = m_hero.count + m_cards;
    view.m_barText->setText(engine::format("{0:N0}/{1:N0}", owned, m_cards));
    view.m_bar->setMax(m_cards);
    view.m_bar->setValue(owned);
    // Plain digits without separators, because countUp() reads its starting number from this text.
    // The "0" for the experience below serves the same purpose.
    view.m_hero_lvup_atk->m_atkLastText->setText(std::to_string(Power(before)));
    // The gain is the difference between the two levels: from 120 to 150 it reads "+30".
    view.m_hero_lvup_atk->m_atkAddText->setText(engine::format("+{0}", Power(m_hero.level) - Power(before)));
    view.m_hero_lvup_exp->m_expAddText->setText("0");
    view.m_Show->play([&view] { view.m_iconScale->play({}, -1); });
}

void HeroLevelUpView::SetNewLevelInfo() {
    PATCHABLE(HeroLevelUpView::SetNewLevelInfo);
    Card& card = *mContentPane()->m_heroIcon;
    card.m_lvUpLastCtrl.show(Card::LvUpLastCtrl::after);
    card.m_levelIcon->setUrl(UIHepler::GetPowerIcon(Power(m_hero.level)));
    card.m_tip_powerTxt->setVar("lv", std::to_string(m_hero.level))->applyVars();
    UIVfxDatas::Place(mContentPane()->m_parVfx, "ui_hero_lvup_01", {}, 1.6f);
}

void HeroLevelUpView::BarStartSub() {
    PATCHABLE(HeroLevelUpView::BarStartSub);
    ui::TextField* text = mContentPane()->m_barText;
    ui::ProgressBar* bar = mContentPane()->m_bar;
    const int kept = m_hero.count;
    // The cost at the new level, for the bar's next goal; m_cards still holds the old one.
    const int next = LevelUpconfigManager::Instance().GetCost(m_hero.itemId, m_hero.level).cards;
    // Falls on the old scale first, from "50/20" to "30/20", and changes to the next goal when it
    // arrives, say "30/40". At the top level there is no goal, so the text is just the count, and
    // the maximum is kept at 1 or more.
    bar->tweenValue(
        kept, 0.5,
        [text, cards = m_cards](double value) {
            text->setText(engine::format("{0:N0}/{1:N0}", static_cast<int>(value), cards));
        },
        [text, bar, kept, next] {
            bar->setMax(std::max(next, 1));
            bar->setValue(kept);
            text->setText(next > 0 ? engine::format("{0:N0}/{1:N0}", kept, next) : std::to_string(kept));
        });
}

void HeroLevelUpView::InfoUpShow() {
    PATCHABLE(HeroLevelUpView::InfoUpShow);
    UI_HeroLevelUp& view = *mContentPane();
    // This sound repeats until OnHide() stops it.
    MusicManager::inst().PlaySound("Particle_Loop", 1, true);
    UIVfxDatas::Place(view.m_heroVfx, "ui_hero_lvup_loop", {}, 2.4f);
    UIVfxDatas::Place(view.m_herobgVfx, "ui_hero_lvup_star", {}, 1.6f);
    view.m_atkShow->play({this, &HeroLevelUpView::CountPower});
}

// Counts the number in a text up to `to`, while the transition `pulse` repeats.
static void countUp(ui::TextField* text, int to, ui::Transition* pulse, const engine::Action<>& done) {
    MusicManager::inst().PlaySound("HeroLevelUp");
    // The pulse repeats without end, so the completion handler below has to stop it.
    pulse->play({}, -1, 0, 0, pulseSeconds);
    // atoi() stops at the first character that isn't a digit, so "1,200" would start the count at
    // 1.
    const int from = std::atoi(text->text().c_str());
    Tween::value(text, static_cast<float>(from), static_cast<float>(to), countSeconds, [text](float value) {
        // Adding 0.5 before the cut rounds to the nearest number: 119.6 shows as 120.
        text->setText(std::to_string(static_cast<int>(value + 0.5f)));
    })->onComplete([pulse = engine::Ref<ui::Transition>(pulse), done] {
        // The reference is checked because the transition may be gone when the count ends.
        if (pulse) pulse->stop();
        done();
    });
}

void HeroLevelUpView::CountPower() {
    PATCHABLE(HeroLevelUpView::CountPower);
    PowerLine* line = mContentPane()->m_hero_lvup_atk;
    line->m_ShowNum.show(true);
    countUp(line->m_atkLastText, Power(m_hero.level), line->m_t0,
            {this, [this, line] {
                 // The gain appears once the total has been reached, and the experience line
                 // follows when its own transition is through.
                 line->m_ShowAddNum.show(true);
                 mContentPane()->m_expShow->play({this, &HeroLevelUpView::CountExperience});
             }});
}

void HeroLevelUpView::CountExperience() {
    PATCHABLE(HeroLevelUpView::CountExperience);
    ExperienceLine* line = mContentPane()->m_hero_lvup_exp;
    line->m_ShowNum.show(true);
    // The last step: nothing follows it, and the window stays until the player taps.
    countUp(line->m_expAddText, m_experience, line->m_t0, {});
}

// The lobby now shows the experience, which the player has already received.
void HeroLevelUpView::OnHide() {
    MusicManager::inst().StopSound("Particle_Loop");
    uiWindowManager& windows = uiWindowManager::inst();
    // Either lobby window may not be showing, hence the checks. The full experience is passed on
    // even if the player closed this window before the count was finished.
    if (BaseBaseCarView* level = windows.Showing<BaseBaseCarView>()) level->ShowVfx();
    if (MainView* frame = windows.Showing<MainView>()) frame->ExpChange(m_experience);
    GuideSys::inst().OfferStep();
}
