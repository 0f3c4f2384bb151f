#pragma once

#include <algorithm>

#include "client/shop/shop_proxy.h"
#include "client/shop/shop_sys.h"
#include "engine/base/format.h"

// Fills in the piggy bank's contents, progress and price, both on its shop tab and in its window.
struct PiggyContents {
    template <class View>
    static void Show(const View& view, const PiggyChestData& bank) {
        const auto number = [](int count) { return engine::format("{0:N0}", count); };
        view.m_levelText->setVar("level", std::to_string(bank.level))->applyVars();
        view.m_cardNum->setText(number(bank.cardCount));
        view.m_rareNum->setText(number(bank.cardCountQ2));
        view.m_legendNum->setText(number(bank.cardCountQ3));
        view.m_rareCardGroup->setVisible(bank.cardCountQ2 > 0);
        view.m_lengedCardGroup->setVisible(bank.cardCountQ3 > 0);
        view.m_coinNum->setText(number(bank.coinCountMin));
        using Tickets = typename View::LotteryType;
        view.m_lotteryType.show(bank.lotteryCount1 != 0   ? Tickets::copper
                                : bank.lotteryCount2 != 0 ? Tickets::golden
                                                          : Tickets::none);
        view.m_lotteryNum->setText(number(bank.lotteryCount1 != 0 ? bank.lotteryCount1 : bank.lotteryCount2));

        constexpr float minVisiblePercent = 5;
        const float percent = bank.progress < bank.progressMax
                                  ? 100.f * static_cast<float>(bank.progress) / static_cast<float>(bank.progressMax)
                                  : 100;
        view.m_barTxt->setText(engine::format("{0:0.00}%", percent));
        view.m_bar->setValue(std::max(percent, minVisiblePercent));
        view.m_buyBtn->setTitle(ShopProxy::inst().PriceText(bank.currencyType, bank.currencyValue));
        // Capture a copy: the player must get the piggy bank that is shown, even if newer data has arrived since.
        view.m_buyBtn->onClick.set([bank] {
            ShopSys::inst().BuyCommodity(bank.shopId, E_ShopBuyType::PIG_BOX, 0, bank.currencyType, bank.currencyValue);
        });
    }
};
