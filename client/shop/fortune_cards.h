#pragma once

#include <vector>

#include "client/config/hero_config.h"
#include "client/ui/ui_hepler.h"
#include "client/ui/ui_vfx_datas.h"
#include "common/messages/rewards.h"
#include "engine/base/format.h"
#include "engine/scene/node.h"
#include "engine/toolkit/graph.h"
#include "engine/toolkit/transition.h"
#include "ui_packages/ShopUI/UI_dailyCardCom.h"

// Shows the fortune chest's four hero cards, both on the shop's banner and in the chest's window. The cards flip every
// few seconds.
template <class View>
struct FortuneCards {
    static void Show(const View& view, const std::vector<OneItem>& heroes) {
        ShopUI::UI_dailyCardCom* const cards[] = {view.m_hero1, view.m_hero2, view.m_hero3, view.m_hero4};
        for (size_t i = 0; i < std::size(cards) && i < heroes.size(); ++i) {
            const Heroconfig* hero = HeroconfigManager::Instance().GetConfig(heroes[i].itemId);
            if (!hero) continue;
            cards[i]->m_hero1->setUrl(UIHepler::GetItemSmallIcon(hero->ID));
            cards[i]->m_card1Count->setText(engine::format("x{0:N0}", heroes[i].count));
            cards[i]->m_Quality->setSelectedIndex(hero->quality - 1);
        }
    }
    static void Turn(const View& view) {
        ui::Graph* const holders[] = {view.m_vfx01, view.m_vfx02, view.m_vfx03, view.m_vfx04};
        for (size_t i = 0; i < std::size(holders); ++i)
            view.m_HideCard->setHook(std::to_string(i + 1), [holder = holders[i]] { shine(holder); });
        turnOver(&view);
    }
    static void Rest(const View& view) {
        view.m_HideCard->stop();
        view.m_ShowCard->stop();
    }

  private:
    // Flips the cards again and again. `view` stays valid in the callbacks, because it owns both transitions.
    static void turnOver(const View* view) {
        constexpr double frontSeconds = 2, backSeconds = 0.5;
        view->m_HideCard->play([view] { view->m_ShowCard->play([view] { turnOver(view); }, 1, backSeconds); }, 1,
                               frontSeconds);
    }
    // Plays an effect on a card. If the effect is already there, switching it off and on restarts it.
    static void shine(ui::Graph* holder) {
        if (!holder->hasSceneObject()) return UIVfxDatas::PlaceOnce(holder, "ui_block_shine_0003", 168);
        holder->sceneObject()->setActive(false);
        holder->sceneObject()->setActive(true);
    }
};
