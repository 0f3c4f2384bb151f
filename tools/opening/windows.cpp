// windows <folder> [language] [size] [part of a name]: opens every window that a player meets outside fights, off
// screen, after some play. Leaves a picture of each, and all of them in sheet.jpg.
#include <cstdio>
#include <filesystem>
#include <functional>
#include <string>
#include <vector>

#include "client/account/account_sys.h"
#include "client/heroes/hero_proxy.h"
#include "client/heroes/hero_sys.h"
#include "client/heroes/talent_sys.h"
#include "client/lobby/battle_main_sys.h"
#include "client/rewards/new_item_tip_view.h"
#include "client/shop/shop_sys.h"
#include "client/ui/float_tips_controller.h"
#include "client/ui/msg_box_controller.h"
#include "client/ui/reward_detail_controller.h"
#include "client/ui/ui_hepler.h"
#include "client/ui/ui_window_manager.h"
#include "common/messages/server.h"
#include "engine/toolkit/ui.h"
#include "tests/play/practice.h"
#include "tools/opening/sheet.h"

namespace {

// The commands in main() repeat these ids as text, such as "hero 20022" and "chest 10211". Change
// both together.
constexpr int pip = 20002, quince = 20022, ironChest = 10211, goldenChest = 10221;

// The name selects the window on the command line and becomes part of its picture's file name.
struct Window {
    std::string name;
    std::function<void()> open;
    // The time between opening and the picture. Entries with longer animations or shorter lives
    // can set their own.
    double settles = 1.5;  // seconds
};

class Tour {
  public:
    Tour(Practice& game, std::string wanted) : m_game(game), m_wanted(std::move(wanted)) {}

    // Opens, photographs and closes one window after another, so that each begins without the
    // windows of the one before.
    void visit(const std::vector<Window>& windows) {
        for (const Window& one : windows) {
            // An empty m_wanted is found in every name and so selects all. "chest" selects
            // "chest", "chest-content", "chest-price" and "chest-opens".
            if (one.name.find(m_wanted) == std::string::npos) continue;
            one.open();
            m_game.run(one.settles);
            // Counts the pictures taken, not the entries, so a selection is numbered without
            // holes. The leading zero keeps files sorted by name in this order up to 99.
            const std::string number = std::to_string(pictures.size() + 1);
            pictures.push_back(m_game.picture((number.size() < 2 ? "0" : "") + number + "-" + one.name));
            std::printf("%s\n", pictures.back().c_str());
            std::fflush(stdout);
            closeAll();
        }
    }
    // All that lie above the main frame, or above the login.
    void closeAll() {
        // The main view decides which rule holds. In the lobby, a window's layer tells whether it
        // stays; before that, only the two windows of the start do.
        const auto stays = [this](const ui::Window& window) {
            if (m_game.shows("MainView")) return window.sortingOrder() <= static_cast<int>(Layer::Frame);
            return window.name == "LoadingView" || window.name == "LoginView";
        };
        for (int round = 0; round < 3; ++round) {  // some lead to another one
            // This must be a copy, because hiding a window may change the root's list during the
            // loop.
            const std::vector<ui::Widget*> shown = ui::Root::inst().children();
            // The cast gives null for widgets that aren't windows, and these are skipped.
            for (ui::Widget* one : shown)
                if (auto* window = dynamic_cast<ui::Window*>(one); window && !stays(*window)) window->Hide();
            m_game.run(0.4);
        }
        // This button lies inside BattleMainView and isn't a window, so the loop above can't hide
        // it by itself.
        if (m_game.shows("BattleMainView/settingBtn")) m_game.back();
    }

    // Paths in the order of the visits. main() passes them to writeSheet(), which fills its cells
    // in the same order.
    std::vector<std::string> pictures;

  private:
    Practice& m_game;
    std::string m_wanted;
};

// Builds a message box whose text repeats one sentence, so that the same box can be shown with
// short and very long content.
MsgBoxContent question(int times) {
    MsgBoxContent box;
    box.title = UIHepler::GetString("Log out?");
    for (int i = 0; i < times; ++i)
        box.content +=
            UIHepler::GetString("Your game isn't linked to an account yet. Only this device knows it.") + " ";
    box.checkBoxTxt = box.title;
    box.btnText = MsgBoxContent::ok;
    box.cancelBtnText = MsgBoxContent::cancel;
    // An empty function makes the button do nothing, so the tour stays logged in.
    box.okBtnClick = [] {};
    return box;
}

}  // namespace

int main(int count, char** arguments) {
    const std::filesystem::path folder = count > 1 ? arguments[1] : "pictures";
    std::filesystem::create_directories(folder);
    int width = 540, height = 960;
    if (count > 3 && std::sscanf(arguments[3], "%dx%d", &width, &height) != 2) return 2;
    // The server's fixed seed lets its random results repeat from run to run.
    Practice game({.language = count > 2 ? arguments[2] : "English",
                   .width = width,
                   .height = height,
                   .server = [](server::Options& options) { options.debug = true, options.seed = 1; }});
    game.picturesFolder = std::filesystem::absolute(folder).string();
    Tour tour(game, count > 4 ? arguments[4] : "");

    // These helpers return functions that visit() calls later. They copy the names of windows and
    // places, because the helper's own parameters are gone by then, but refer to `game`, which
    // lives until main() ends.
    const auto show = [](const char* window) { return [=] { uiWindowManager::inst().ShowWindow(window); }; };
    const auto tap = [&](std::vector<const char*> places) {
        return [&game, places] {
            for (const char* place : places) game.tap(place);
        };
    };
    const auto settings = [&](const char* place) {
        // The button exists only in the open window, so the tap must wait until the window has
        // appeared.
        return [&game, place] {
            uiWindowManager::inst().ShowWindow("SettingView");
            game.run(0.5);
            game.tap(place);
        };
    };
    // For entries whose window is on the screen already.
    const auto nothing = [] {};

    const auto atTheDoor = [&] { return game.shows("LoginView/guestBtn"); };
    // The notice may or may not come before the login, so either one ends this wait. If it came,
    // visit() closes it, and the next wait finds the login.
    if (!game.waitFor([&] { return atTheDoor() || game.shows("NoticeView"); })) return 1;
    if (game.shows("NoticeView")) tour.visit({{"notice", nothing}});
    if (!game.waitFor(atTheDoor)) return 1;
    // closeAll() spares LoginView, so each entry starts where the one before left it. The order
    // matters: "age" first taps returnBtn, after "register".
    tour.visit({
        {"login", nothing},
        {"login-phone", tap({"LoginView/selectBtn", "LoginView/phoneLogin"})},
        {"login-account", tap({"LoginView/accountLoginTitle"})},
        {"register", tap({"LoginView/registerBtn"})},
        {"age", tap({"LoginView/returnBtn", "LoginView/rightAgeBtn"})},
        {"privacy", show("PrivacyPolicyView")},
        {"agreement", [] { AccountSys::inst().ShowProtocolView(0); }},
    });
    if (!game.enterGame()) return 1;
    // Must come before the commands below, which give the player coins, heroes and chests.
    tour.visit({{"lobby-new", nothing}});

    for (const char* command : {"coin 123456", "gem 5000", "exp 400", "cup 640", "key 7", "runes 500", "hero 20022",
                                "hero 20006", "hero 20002", "hero 20002", "hero 20002", "cards 20002", "cards 20003",
                                "chest 10211", "chest 10221", "chest 10201"}) {
        // Sends the commands one at a time and runs the game in between, so that each can take
        // effect before the next.
        CG_GM_Cmd_Rqst request;
        request.command = command;
        request.Send(0);
        game.run(0.5);
    }
    BattleMainSys::inst().GetBattleChestInfo(0);
    // The commands may bring up windows, and closing one may bring up another. Two rounds clear
    // them away before "lobby" is photographed.
    for (int news = 0; news < 2; ++news) {
        game.run(4);
        tour.closeAll();
    }

    // Pairs of an item and its number. The entries refer to this list instead of copying it, so it
    // must outlive visit().
    const std::vector<OneItem> gifts = {{2, 120}, {pip, 12}, {quince, 1}};
    MsgBoxController& boxes = MsgBoxController::inst();
    tour.visit({
        {"lobby", nothing},
        {"lobby-menu", tap({"BattleMainView/otherBtn"})},
        {"settings", show("SettingView")},
        {"settings-language", settings("SettingView/language/btn")},
        {"settings-name", settings("SettingView/changeNameBtn")},
        {"settings-code", settings("SettingView/codeRewardBtn")},
        {"bind", show("BindView")},
        {"bind-account", show("BindAccountView")},
        {"looks", show("HeadView")},
        {"chest", [] { BattleMainSys::inst().ShowBattleInfoView(1); }},
        {"chest-content", [] { ShopSys::inst().ShowBoxInfoView(ironChest, false, E_CurrencyType::NONE, 0, {}); }},
        {"chest-price", [] { ShopSys::inst().ShowBoxInfoView(goldenChest, true, E_CurrencyType::GEMS, 250, {}); }},
        {"chest-opens", [&] { ShopSys::inst().ShowOpenChest(gifts, goldenChest); }, 2},
        {"gifts", [&] { ShopSys::inst().ShowGotItems(gifts); }, 4},
        {"new-hero", [] { NewItemTipView::Announce(quince); }},
        {"runes", show("RuneBoxView")},
        {"runes-wake", [] { BattleMainSys::inst().ShowRuneBoxTipeView(E_RuneBoxTipsType::Active); }},
        {"level", show("BaseBaseCarView")},
        {"levels", show("BaseLevelDeatilTipView")},
        {"grow", show("HeroUpTipsView")},
        {"rivals", show("LackOfPowerView")},
        {"limit", show("BattleLimitView")},
        {"free-fights", show("UnlockNewModeView")},
        {"question", [&] { boxes.ShowMsgBox(question(1)); }},
        {"question-long", [&] { boxes.ShowMsgBox(question(20)); }},
        {"question-check", [&] { boxes.ShowCheckMsgBox(question(2)); }},
        {"gold", [&] { boxes.ShowGemBuyCoinTips(EGemBuyCoin::HeroLevelUp, 200000, {}); }},
        {"tip", [] { FloatTipsController::inst().ShowTips(question(1).content); }, 0.5},
        {"slow", show("NetLongTimeView")},
        {"sources",
         [&] {
             // The widget is looked up when the entry opens, not when the table is built. It
             // belongs to BattleMainView, so this entry comes before those that tap botomlist.
             RewardDetailController::inst().ShowRewardDetail(2, 0, "1_120,2_10,4_5,32_15,64_7",
                                                             game.find("BattleMainView/userNameText"));
         }},
        {"shop", tap({"MainView/botomlist/0"})},
        {"heroes", tap({"MainView/botomlist/1"})},
        {"hero", [] { HeroSys::inst().ShowHeroInfo(heroProxy::inst().GetHeroById(pip)); }, 2},
        {"hero-trials", [] { HeroSys::inst().ShowHeroTrialView(pip); }, 2},
        {"hero-level",
         [] {
             // ShowWindow() gets only a name, so the level's data must be in the proxy before the
             // window opens.
             heroProxy::inst().LvUpData = {.itemId = pip, .level = 5};
             uiWindowManager::inst().ShowWindow("HeroLevelUpView");
         },
         4},
        {"talents", [] { TalentSys::inst().ShowTalentView(); }, 2},
    });
    constexpr int columns = 9;
    // If no name matched the selection, there are no pictures, writeSheet() returns false and the
    // tool ends with 1.
    return writeSheet(tour.pictures, columns, (folder / "sheet.jpg").string()) ? 0 : 1;
}
