#pragma once

#include <string>

#include "client/activities/activity_proxy.h"
#include "client/config/item_config.h"
#include "client/config/text_id.h"
#include "client/config/world_par_config.h"
#include "client/core/helper.h"
#include "client/shop/shop_proxy.h"
#include "client/shop/shop_sys.h"
#include "client/ui/ui_hepler.h"
#include "client/ui/ui_window_base.h"
#include "common/messages/activities.h"
#include "common/messages/payment.h"
#include "engine/base/format.h"
#include "ui_packages/ShopUI/UI_vipItem.h"

// What the windows of the subscription and of the month card have in common: the list of favours, what the extra wins
// have brought today, and the price while he doesn't have it.
template <class T>
class PassWindow : public UIWindowBase<T> {
  public:
    E_OrderFrom orderFrom = E_OrderFrom::NONE;  // where the player came from

    virtual void setData() = 0;

  protected:
    void OnInit() override {
        PATCHABLE(PassWindow::OnInit);
        this->mContentPane()->m_cover->onClick.set({this, &PassWindow::Hide});
        this->mContentPane()->m_closeBtn->onClick.set({this, &PassWindow::Hide});
    }
    void AddListeners() override {
        PATCHABLE(PassWindow::AddListeners);
        this->CloseOnEscape();
        this->m_listening.to(this, &PassWindow::ActivityDataRspd);
    }
    void OnShown() override {
        PATCHABLE(PassWindow::OnShown);
        orderFrom = ShopSys::inst().orderFrom;
        this->mContentPane()->m_platformCtrl->setSelectedIndex(0);
        setData();
    }
    void ActivityDataRspd(const GC_Activity_Data_Rspd& reply) {
        PATCHABLE(PassWindow::ActivityDataRspd, reply);
        setData();
    }

    template <class Offer>
    void ShowPass(const std::optional<Offer>& offer, const VipPassData& pass) {
        T& view = *this->mContentPane();
        view.m_okBtn->setVisible(offer.has_value());
        view.m_okBtn->onClick.clear();
        if (offer) {
            view.m_okBtn->setTitle(ShopProxy::inst().GetProductPriceStr(offer->shopId, offer->currencyValue));
            view.m_okBtn->onClick.set(
                [this, shopId = offer->shopId] { ShopSys::inst().RechargeBuy(shopId, orderFrom); });
            constexpr Parameter daysOfFavours{11008};
            const ShopConfig* row = ShopConfigManager::Instance().GetConfig(offer->shopId);
            view.m_greeting->setVar("gems", Helper::GetMoneyStr(row ? row->item_sum : 0))
                ->setVar("days", std::to_string(valueOf(daysOfFavours)))
                ->applyVars();
        }
        view.m_activate->setSelectedIndex(pass.opening ? 1 : 0);
        // Both do the same favours; their days add up.
        const ActivityModel& town = ActivityProxy::inst().data;
        const bool hasOther =
            (town.vipPassData && town.vipPassData->opening) || (town.monthCardData && town.monthCardData->opening);
        view.m_followsTxt->setVisible(!pass.opening && hasOther);
        view.m_differsTxt->setVisible(!pass.opening && !hasOther);
        view.m_winsCtrl->setSelectedIndex(pass.winsCount > 0 ? 1 : 0);
        if (pass.winsCount > 0) {
            ShowWins(*view.m_winsTips, pass);
            view.m_runeCount->setText(engine::format("{0:N0}", pass.runeCount));
            view.m_goldCount->setText(engine::format("{0:N0}", pass.goldCount));
        }
        for (int row = 0; row < view.m_list->numChildren(); ++row)
            if (auto* favour = view.m_list->template row<ShopUI::UI_vipItem>(row)) {
                favour->m_activate->setSelectedIndex(pass.opening ? 1 : 0);
                favour->m_no->setText(std::to_string(row + 1));
                constexpr int firstFavour = 100201;
                favour->m_content->setText(UIHepler::GetString(firstFavour + row));
                setContent(*favour->m_content, row + 1);
            }
    }
    static void ShowWins(ui::TextField& text, const VipPassData& pass) {
        constexpr Parameter largerRewards{11011};
        text.setVar("wins", std::to_string(pass.winsCount))
            ->setVar("limit", std::to_string(valueOf(largerRewards)))
            ->applyVars();
    }

  private:
    // The numbers in the line of one favour, from 1.
    static void setContent(ui::TextField& text, int index) {
        static const TextId inHours = 10007;
        constexpr Parameter hoursOfAChest{11001}, moreGold{11002}, largerRewards{11011}, timesPaid{11012},
            moreTasks{11009}, moreRunes{11005}, moreExpeditions{11006}, moreSpins{11007};
        constexpr int picnicBasket = 10101;
        const auto set = [&text](const char* name, Parameter number) {
            text.setVar(name, std::to_string(valueOf(number)));
        };
        const Itemconfig* basket = ItemconfigManager::Instance().GetConfig(picnicBasket);
        switch (index) {
            case 1:
                text.setVar("time", inHours(valueOf(hoursOfAChest)));
                text.setVar("chestName", basket ? UIHepler::GetString(basket->name) : "");
                break;
            case 3:
                set("num", moreGold);
                break;
            case 4:
                set("num", largerRewards);
                set("limit", timesPaid);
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
