// Windows that all features share: questions, tips, rewards.
#include "client/config/hero_config.h"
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

static MsgBoxContent makeQuestion(int times) {
    // Converted to a string at each use below, so the text is looked up when the question is made.
    static const TextId logOutUnlinked = 11024;
    MsgBoxContent box;
    box.title = UIHepler::GetString("Log out?");
    // The number of copies sets the length of the text: 1 for a short box, 20 for a long one. Each
    // copy ends with a space, which keeps the sentences apart.
    for (int i = 0; i < times; ++i) box.content += std::string(logOutUnlinked) + " ";
    // Filled for plain boxes too, so that the same content also suits ShowCheckMsgBox.
    box.checkBoxTxt = box.title;
    box.btnText = MsgBoxContent::ok;
    box.cancelBtnText = MsgBoxContent::cancel;
    box.okBtnClick = [] {};
    return box;
}

static void offerGold(TestGame&) {
    // Asks for 20000 more than the player owns, so the gold falls short whatever the balance is. A
    // player with 500 coins is asked for 20500.
    MsgBoxController::inst().ShowGemBuyCoinTips(EGemBuyCoin::HeroLevelUp, gameDataPorx::inst()._data.coin + 20000, {});
}

// Each pair is an id and a count. Heroes and other items share the same list.
static std::vector<OneItem> someItems() {
    return {{2, 120}, {pip, 12}, {quince, 1}};
}

static const FeatureWindows shared(
    {},
    {
        {"message-box", [](TestGame&) { MsgBoxController::inst().ShowMsgBox(makeQuestion(1)); }},
        {"message-box-long", [](TestGame&) { MsgBoxController::inst().ShowMsgBox(makeQuestion(20)); }},
        {"message-box-check", [](TestGame&) { MsgBoxController::inst().ShowCheckMsgBox(makeQuestion(2)); }},
        {"gold-for-gems", offerGold},
        {"tip", [](TestGame&) { FloatTipsController::inst().ShowTips(makeQuestion(1).content); }, 0.5},
        {"tip-above-message-box",
         [](TestGame& game) {
             // The tip has to come first, with the box following while it is still up, to show
             // which of the two lies in front.
             FloatTipsController::inst().ShowTips(makeQuestion(1).content);
             game.run(0.3);
             MsgBoxController::inst().ShowMsgBox(makeQuestion(2));
         },
         0.5},
        {"slow-connection", showWindow("NetLongTimeView")},
        {"chest-opens", [](TestGame&) { ShopSys::inst().ShowOpenChest(someItems(), goldenChest); }, 2},
        {"chest-cards",
         [](TestGame& game) {
             ShopSys::inst().ShowOpenChest({{2, 120}, {3, 5}, {4, 9}, {pip, 12}, {20006, 3}, {quince, 1}}, goldenChest);
             game.run(2);
             // Taps five times for six items, so change this count together with the list above.
             // The pause lets the chest react before the next tap.
             for (int card = 0; card < 5; ++card) {
                 game.tap("OpenBoxView/mask");
                 game.run(1.5);
             }
         }},
        {"gifts", [](TestGame&) { ShopSys::inst().ShowGotItems(someItems()); }, 4},
        {"gifts-many",
         [](TestGame&) {
             std::vector<OneItem> many;
             // Adds one entry for each hero in the config. The remainder plus one keeps the counts
             // between 1 and 7, never 0: hero 20022 gets 2 + 1 = 3.
             for (const Heroconfig* hero : HeroconfigManager::Instance().GetAllConfig())
                 many.push_back({hero->ID, hero->ID % 7 + 1});
             // Appends six more items after the heroes, with counts from 100 for item 2 to 350 for
             // item 7.
             for (int item = 2; item <= 7; ++item) many.push_back({item, 50 * item});
             ShopSys::inst().ShowGotItems(many);
         },
         5},
        {"new-hero", [](TestGame&) { NewItemTipView::Announce(quince); }},
        {"new-avatar", [](TestGame&) { NewItemTipView::Announce(50001); }},
        {"new-frame", [](TestGame&) { NewItemTipView::Announce(50107); }},
    });
