/*
 * Draws a pass window twice: at once from the data that the model already holds, and again when
 * the requested reply arrives. Derived classes decide in setData() what to draw, and ShowPass()
 * does the common part from an offer and the state of its pass. ShowPass() in turn uses ShowWins()
 * for the line about today's wins and setContent() for the numbers in each benefit.
 */
#pragma once

#include <algorithm>
#include <string>

#include "client/activities/activity_proxy.h"
#include "client/config/item_config.h"
#include "client/config/text_id.h"
#include "client/config/world_par_config.h"
#include "client/core/helper.h"
#include "client/payment/paying.h"
#include "client/player/game_data_porx.h"
#include "client/shop/shop_sys.h"
#include "client/ui/ui_hepler.h"
#include "client/ui/ui_window_base.h"
#include "common/messages/activities.h"
#include "common/messages/payment.h"
#include "engine/base/format.h"
#include "ui_packages/ShopUI/UI_vipItem.h"

// Base class of the windows that sell the subscription and the month card. Shows the benefits, the price, and what the
// benefits have added to the rewards of today's wins.
template <class T>
class PassWindow : public UIWindowBase<T> {
  public:
    E_OrderFrom orderFrom = E_OrderFrom::NONE;  // where the player opened the window

    virtual void setData() = 0;

  protected:
    void OnInit() override { this->CloseBy({this->mContentPane()->m_cover, this->mContentPane()->m_closeBtn}); }
    void AddListeners() override { this->m_listening.to(this, &PassWindow::ActivityDataRspd); }
    void OnShown() override {
        // Must come before setData(), because PayButton() copies the value into the button's
        // handler.
        orderFrom = ShopSys::inst().orderFrom;
        setData();
        ActivityProxy::inst().ActivityDataRqst();  // includes the latest wins
    }
    // Other parts of the client request this data too, so setData() can run at any time while the
    // window listens, and must cope with being repeated.
    void ActivityDataRspd(const GC_Activity_Data_Rspd& reply) {
        PATCHABLE(PassWindow::ActivityDataRspd, reply);
        setData();
    }

    template <class Offer>
    void ShowPass(const std::optional<Offer>& offer, const VipPassData& pass) {
        T& view = *this->mContentPane();
        // Without an offer there is nothing to sell, so the button disappears, but the benefits
        // and wins below are still drawn.
        view.m_okBtn->setVisible(offer.has_value());
        if (offer) {
            // The button is passed twice because it also carries the price as its own text.
            PayButton(view.m_okBtn, view.m_okBtn, offer->shopId, offer->currencyValue, orderFrom);
            constexpr Parameter benefitDays{11008};
            const ShopConfig* row = ShopConfigManager::Instance().GetConfig(offer->shopId);
            view.m_greeting->setVar("gems", Helper::GetMoneyStr(row ? row->item_sum : 0))
                ->setVar("days", std::to_string(valueOf(benefitDays)))
                ->applyVars();
        }
        view.m_activate->setSelectedIndex(pass.opening ? 1 : 0);
        // Both passes have the same benefits, and their days add up. Tell players who have the other pass.
        const bool hasOtherPass = ActivityProxy::inst().IsActivatePrivilege();
        // At most one of the two texts is visible, and neither once this pass is active.
        view.m_followsTxt->setVisible(!pass.opening && hasOtherPass);
        view.m_differsTxt->setVisible(!pass.opening && !hasOtherPass);
        view.m_winsCtrl->setSelectedIndex(pass.winsCount > 0 ? 1 : 0);
        if (pass.winsCount > 0) {
            ShowWins(*view.m_winsTips, pass);
            view.m_runeCount->setText(engine::format("{0:N0}", pass.runeCount));
            view.m_goldCount->setText(engine::format("{0:N0}", pass.goldCount));
        }
        // Rows count from 0, but the numbers shown and setContent() count from 1. Row 0 gets
        // number 1 and text 100201, row 7 gets number 8 and text 100208. The texts therefore need
        // consecutive ids in the order of the list.
        for (int row = 0; row < view.m_list->numChildren(); ++row)
            if (auto* benefit = view.m_list->template row<ShopUI::UI_vipItem>(row)) {
                benefit->m_activate->setSelectedIndex(pass.opening ? 1 : 0);
                benefit->m_no->setText(std::to_string(row + 1));
                constexpr int firstBenefitText = 100201;
                benefit->m_content->setText(UIHepler::GetString(firstBenefitText + row));
                setContent(*benefit->m_content, row + 1);
            }
    }
    static void ShowWins(ui::TextField& text, const VipPassData& pass) {
        constexpr Parameter winsWithMoreReward{11011};
        int limit = valueOf(winsWithMoreReward);
        // After the day's last win with a reward, wins bring no extra rewards either.
        const gameData& player = gameDataPorx::inst()._data;
        const int winsLeft = std::max(player.fightRewardCountLimit - player.fightRewardCount, 0);
        // If the config allows 20 wins, and the player has 5 wins with the pass and 3 rewarded
        // fights left, the limit shown is 8. A fightRewardCountLimit of 0 leaves the config's
        // value as it is, and std::max above keeps winsLeft from going negative.
        if (player.fightRewardCountLimit > 0) limit = std::min(limit, pass.winsCount + winsLeft);
        text.setVar("wins", std::to_string(pass.winsCount))->setVar("limit", std::to_string(limit))->applyVars();
    }

  private:
    // Fills in the numbers in the text of a benefit. `index` counts from 1.
    static void setContent(ui::TextField& text, int index) {
        static const TextId hoursText = 10007;
        constexpr Parameter hoursPerChest{11001}, moreGold{11002}, winsWithMoreReward{11011}, rewardFactor{11012},
            moreTasks{11009}, moreRunes{11005}, moreExpeditions{11006}, moreSpins{11007};
        constexpr int freeChestId = 10101;
        const auto set = [&text](const char* name, Parameter number) {
            text.setVar(name, std::to_string(valueOf(number)));
        };
        const Itemconfig* chest = ItemconfigManager::Instance().GetConfig(freeChestId);
        // The cases follow the position in the list, so moving or inserting a benefit means
        // renumbering them. Benefit 2 has no case because no number is filled in for it.
        switch (index) {
            case 1:
                text.setVar("time", hoursText(valueOf(hoursPerChest)));
                text.setVar("chestName", chest ? UIHepler::GetString(chest->name) : "");
                break;
            case 3:
                set("num", moreGold);
                break;
            case 4:
                set("num", winsWithMoreReward);
                set("limit", rewardFactor);
                break;
            case 5:
                set("num", moreTasks);
                break;
            case 6:
                set("num", moreRunes);
                break;
            case 7:
                set("num", moreExpeditions);
                break;
            case 8:
                set("num", moreSpins);
                break;
            default:
                break;
        }
        text.applyVars();
    }
};
