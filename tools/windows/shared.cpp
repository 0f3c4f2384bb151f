// What all features open: questions, tips, rewards.
#include "client/config/text_id.h"
#include "client/player/game_data_porx.h"
#include "client/rewards/new_item_tip_view.h"
#include "client/shop/shop_sys.h"
#include "client/ui/float_tips_controller.h"
#include "client/ui/msg_box_controller.h"
#include "client/ui/ui_hepler.h"
#include "common/messages/shop.h"
#include "tools/windows/windows.h"

static constexpr int quince = 20022;

static MsgBoxContent question(int times) {
    static const TextId logOutUnlinked = 11024;
    MsgBoxContent box;
    box.title = UIHepler::GetString("Log out?");
    for (int i = 0; i < times; ++i) box.content += std::string(logOutUnlinked) + " ";
    box.checkBoxTxt = box.title;
    box.btnText = MsgBoxContent::ok;
    box.cancelBtnText = MsgBoxContent::cancel;
    box.okBtnClick = [] {};
    return box;
}

static void lackGold(Practice&) {
    MsgBoxController::inst().ShowGemBuyCoinTips(EGemBuyCoin::HeroLevelUp, gameDataPorx::inst()._data.coin + 20000, {});
}

static std::vector<OneItem> gifts() {
    return {{2, 120}, {pip, 12}, {quince, 1}};
}

static const Windows shared(
    {},
    {
        {"question", [](Practice&) { MsgBoxController::inst().ShowMsgBox(question(1)); }},
        {"question-long", [](Practice&) { MsgBoxController::inst().ShowMsgBox(question(20)); }},
        {"question-check", [](Practice&) { MsgBoxController::inst().ShowCheckMsgBox(question(2)); }},
        {"gold", lackGold},
        {"tip", [](Practice&) { FloatTipsController::inst().ShowTips(question(1).content); }, 0.5},
        {"tip-at-question",
         [](Practice& game) {
             FloatTipsController::inst().ShowTips(question(1).content);
             game.run(0.3);
             MsgBoxController::inst().ShowMsgBox(question(2));
         },
         0.5},
        {"slow", show("NetLongTimeView")},
        {"chest-opens", [](Practice&) { ShopSys::inst().ShowOpenChest(gifts(), goldenChest); }, 2},
        {"chest-cards",
         [](Practice& game) {
             ShopSys::inst().ShowOpenChest({{2, 120}, {3, 5}, {4, 9}, {pip, 12}, {20006, 3}, {quince, 1}}, goldenChest);
             game.run(2);
             for (int card = 0; card < 5; ++card) {
                 game.tap("OpenBoxView/mask");
                 game.run(1.5);
             }
         }},
        {"gifts", [](Practice&) { ShopSys::inst().ShowGotItems(gifts()); }, 4},
        {"gifts-many",
         [](Practice&) {
             std::vector<OneItem> many;
             for (int hero = 20001; hero <= 20024; ++hero) many.push_back({hero, hero % 7 + 1});
             for (int item = 2; item <= 7; ++item) many.push_back({item, 50 * item});
             ShopSys::inst().ShowGotItems(many);
         },
         5},
        {"new-hero", [](Practice&) { NewItemTipView::Announce(quince); }},
        {"new-face", [](Practice&) { NewItemTipView::Announce(50001); }},
        {"new-frame", [](Practice&) { NewItemTipView::Announce(50107); }},
    });
