/*
 * Checks the helpers that format texts and find picture addresses, and the windows and countdowns
 * built on them. The formatting cases are a plain table of results, while the other tests drive
 * singletons: they load a price table or pass a reward text, then read the state of the controller
 * or the widgets. Time doesn't pass by itself here, since the tests call the update for each
 * second directly.
 */
#include "client/ui/ui_hepler.h"
#include "client/shop/shop_proxy.h"

#include "client/config/world_par_config.h"
#include "client/core/game_event_type.h"
#include "client/player/game_data_porx.h"
#include "client/resources/ui_package_manager.h"
#include "client/shop/shop_proxy.h"
#include "client/ui/msg_box_controller.h"
#include "client/ui/msg_box_view.h"
#include "client/ui/reward_detail_controller.h"
#include "client/ui/reward_detail_view.h"
#include "common/messages/shop.h"
#include "engine/base/format.h"
#include "tests/client/client_test.h"

namespace {

class UiHelpers : public ClientTest {
  protected:
    void runOneSecond() { UIHepler::OneSecondUpdate(); }
};

// Sizes move to the next unit above 1000 but are divided by 1024. So 1000 stays in bytes, while
// 1001 / 1024 gives 0.98KB.
TEST_F(UiHelpers, FormatSizesTimesAndAddresses) {
    using Help = UIHepler;
    // For times, the second argument limits the number of units: 90061 s is 1d 1h 1m 1s, and 3
    // units leave "1d1h1m". Zero hours are shown after a day ("1d0h"), but zero minutes are left
    // out ("1h" for 3601). Times of zero or less give an empty text.
    const std::pair<std::string, std::string> cases[] = {
        {Help::GetUnitSizeByByte(0), "0.00B"},
        {Help::GetUnitSizeByByte(-5000), "-5000.00B"},
        {Help::GetUnitSizeByByte(1000), "1000.00B"},
        {Help::GetUnitSizeByByte(1001), "0.98KB"},
        {Help::GetUnitSizeByByte(1000 * 1024), "1000.00KB"},
        {Help::GetUnitSizeByByte(1000 * 1024 + 1), "0.98MB"},
        {Help::GetUnitSizeByByte(INT32_MAX), "2.00GB"},
        {Help::GetTimeStr(0, 2), ""},
        {Help::GetTimeStr(-7, 2), ""},
        {Help::GetTimeStr(90061, 1), "1d"},
        {Help::GetTimeStr(90061, 3), "1d1h1m"},
        {Help::GetTimeStr(90061, 9), "1d1h1m1s"},
        {Help::GetTimeStr(3601, 2), "1h"},
        {Help::GetTimeStr(3660, 2), "1h1m"},
        {Help::GetTimeStr(86401, 3), "1d0h"},
        {Help::GetPowerIcon(5), "ui://common/level_03"},
        {Help::GetPowerIcon(22), "ui://common/level_07"},
        {Help::GetPowerIcon(0), "ui://common/level_08"},
        {Help::GetSkillIconPath(2), "Textures/SkillPieces/ClasicRedChip"},
        {Help::GetSkillIconPath(5), ""},
        {Help::GetSkillIconPath(-1), ""},
        {Help::GetGuildBadgePath("3"), "GuildBadge/ico_flag_3"},
        {Help::GetGuildBadgePath(""), ""},
        {Help::GetRnakIcon(1), "RankIcon/rank_01"},
        {Help::GetRnakIcon(-1), ""},
        {Help::GetItemSmallIcon(-1), ""},
        {Help::GetChestModelPath(-1), "Box/Chest_Golden"},
        {Help::GetString(-1), "-1"},
        {Help::GetString("no such text"), "no such text"},
    };
    // Invalid ids mostly give an empty path, but a chest falls back to the golden one, and an
    // unknown text id comes back as the text itself.
    for (const auto& [text, expected] : cases) EXPECT_EQ(text, expected);
}

TEST_F(UiHelpers, RewardDetailsSkipMalformedEntries) {
    UIPackageManager::inst().AddPackages("common");
    auto* tapped = new ui::Component;
    ui::Root::inst().addChild(tapped);
    // Well-formed entries are two numbers joined by "_": 1_0, 4_30 and 64_5. A count of zero is
    // kept. Letters, missing parts, a third number and empty entries are dropped without losing
    // the entries after them.
    RewardDetailController::inst().ShowRewardDetail(2, 0, "1_0,2_x,4_30,32,_,1_2_3,,64_5", tapped);
    const std::vector<DetailItem>& items = RewardDetailController::inst().items;
    ASSERT_EQ(items.size(), 3u);
    EXPECT_EQ(items[1].source, ECoinSource::Talent);
    EXPECT_EQ(items[1].count, 30);
    const RewardDetailView* view = uiWindowManager::inst().Showing<RewardDetailView>();
    ASSERT_TRUE(view && view->mContentPane());
    // The list must show as many rows as the controller kept.
    EXPECT_EQ(view->mContentPane()->m_list->numItems(), 3);
}

TEST_F(UiHelpers, GemsAreOfferedOnlyIfTheirPriceIsKnown) {
    UIPackageManager::inst().AddPackages("MsgBoxUI");
    WorldParconfigManager& prices = WorldParconfigManager::Instance();
    gameData& player = gameDataPorx::inst()._data;
    player = {};
    // Enough for both offers below, which cost 10 and 12 gems.
    player.gems = 100;
    const auto offer = [] {
        // Cleared before each call, so an offer that isn't made leaves an empty text and not that
        // of the box before.
        MsgBoxController::inst().box = {};
        MsgBoxController::inst().ShowGemBuyCoinTips(EGemBuyCoin::HeroLevelUp, 95, {});
        const std::string gold = MsgBoxController::inst().box.content;
        uiWindowManager::inst().HideWindow<MsgBoxView>();
        MsgBoxController::inst().box = {};
        MsgBoxController::inst().ShowGemBuyRuneTips(1, 2, 0, 0, {}, {});
        const std::string runes = MsgBoxController::inst().box.content;
        uiWindowManager::inst().HideWindow<MsgBoxView>();
        return std::pair(gold, runes);
    };
    // The gold price is 0 and the table has no row 30001 for the runes. Neither may lead to an
    // offer.
    prices.InitConfigByStr("id(k:u),val(v:u)\n,\n10043,0\n");
    EXPECT_EQ(offer(), std::pair(std::string(), std::string()));
    prices.InitConfigByStr("id(k:u),val(v:u)\n,\n10043,10\n30001,4\n");
    const auto price = [](int gems) { return ShopProxy::inst().PriceText(E_CurrencyType::GEMS, gems); };
    // At 10 coins per gem, 95 coins need 9.5 gems, which is rounded up to 10 and buys 100 coins.
    // The 1 + 2 = 3 runes cost 4 gems each, so 12.
    EXPECT_EQ(offer(), std::pair(engine::format(UIHepler::GetString(95022), price(10), 100),
                                 engine::format(UIHepler::GetString(95024), price(12), 3)));
    // The price table outlives this test, so the gold price is set back to 0.
    prices.InitConfigByStr("id(k:u),val(v:u)\n,\n10043,0\n");
}

TEST_F(UiHelpers, AButtonIsDisabledUntilItsCountdownEnds) {
    auto* button = new ui::Button;
    auto* text = new ui::TextField;
    ui::Root::inst().addChild(button);
    ui::Root::inst().addChild(text);
    text->setText("Delete");
    int done = 0;
    UIHepler::SetBtnClickRemainTime(button, text, 60, {});
    // A second countdown on the same button replaces the first one of 60 s. It must still bring
    // back "Delete", although the first has already changed the text.
    UIHepler::SetBtnClickRemainTime(button, text, 2, [&] { ++done; });
    EXPECT_EQ(text->text(), "2s");
    EXPECT_FALSE(button->enabled());
    // A countdown of 2 s takes three updates: two show the remaining time, and the third restores
    // the text and enables the button.
    for (const char* shown : {"00:00:01", "00:00:00", "Delete"}) {
        runOneSecond();
        EXPECT_EQ(text->text(), shown);
    }
    EXPECT_TRUE(button->enabled());
    // One more update shows that the callback ran once and the countdown is gone.
    runOneSecond();
    EXPECT_EQ(done, 1);
    // The button's window may be closed before the countdown ends.
    UIHepler::SetBtnClickRemainTime(button, text, 5, [&] { ++done; });
    button->dispose();
    // This update meets a countdown whose button is gone. It must neither touch the button nor run
    // the callback.
    runOneSecond();
    EXPECT_EQ(done, 1);
}

}  // namespace
