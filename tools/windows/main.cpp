// windows <folder> [language] [size] [name] [rich]: takes screenshots of all windows outside fights, off screen, with
// an advanced player. Also writes sheet.jpg with all of them, and components.txt with the UI components that they show.
// Prints faulty texts and buttons below each screenshot's name. `name` selects screenshots by a part of their name
// (several as "tasks,mail"), or a window by its class. With `rich`, the player has a long name and large numbers.
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <set>
#include <sstream>
#include <string>
#include <vector>

#include "client/account/account_sys.h"
#include "client/lobby/battle_main_sys.h"
#include "client/ui/ui_window_manager.h"
#include "engine/toolkit/ui.h"
#include "tools/opening/sheet.h"
#include "tools/windows/inspect.h"
#include "tools/windows/windows.h"

namespace {

class ScreenshotTour {
  public:
    ScreenshotTour(TestGame& game, std::string wanted) : m_game(game), m_wanted(std::move(wanted)) {}

    void takeAll(const std::vector<FeatureWindows::Window>& windows) {
        for (const FeatureWindows::Window& one : windows) {
            if (!isWanted(one.name)) continue;
            if (!one.name.starts_with("fight-")) leaveFight(m_game);
            one.open(m_game);
            m_game.run(one.settleSeconds);
            const std::string number = std::to_string(pictures.size() + 1);
            pictures.push_back(m_game.saveScreenshot((number.size() < 2 ? "0" : "") + number + "-" + one.name));
            std::printf("%s\n", pictures.back().c_str());
            for (const std::string& fault : faultsOnScreen())
                if (m_faults.insert(fault).second) std::printf("    %s\n", fault.c_str());
            std::fflush(stdout);
            addComponents(ui::Root::inst());
            FeatureWindows::closeAll(m_game);
        }
    }

    std::vector<std::string> pictures;
    std::set<std::string> components;  // components of the UI, as "package/name"

  private:
    void addComponents(const ui::Component& shown) {
        if (shown.packageComponent())
            components.insert(shown.packageComponent()->package + "/" + shown.packageComponent()->name);
        for (const ui::Widget* child : shown.children())
            if (const auto* part = dynamic_cast<const ui::Component*>(child); part && part->shown())
                addComponents(*part);
    }
    bool isWanted(const std::string& name) const {
        std::istringstream parts(m_wanted);
        for (std::string part; std::getline(parts, part, ',');)
            if (name.find(part) != std::string::npos) return true;
        return m_wanted.empty();
    }

    TestGame& m_game;
    std::string m_wanted;
    std::set<std::string> m_faults;  // printed already
};

}  // namespace

static int fail(const std::string& why) {
    std::fprintf(stderr, "%s\n", why.c_str());
    return 1;
}

int main(int count, char** arguments) {
    const std::filesystem::path folder = count > 1 ? arguments[1] : "pictures";
    std::filesystem::create_directories(folder);
    int width = 540, height = 960;
    if (count > 3 && std::sscanf(arguments[3], "%dx%d", &width, &height) != 2)
        return fail("the size must be written like 540x960");
    const std::string wanted = count > 4 ? arguments[4] : "";
    TestGame game({.language = count > 2 ? arguments[2] : "English",
                   .width = width,
                   .height = height,
                   .seed = 1,
                   .residents = 300});
    game.screenshotsFolder = std::filesystem::absolute(folder).string();
    ScreenshotTour screenshots(game, wanted);

    const auto isLoginShown = [&] { return game.shows("LoginView/guestBtn"); };
    if (!game.waitFor([&] { return isLoginShown() || game.shows("NoticeView"); }))
        return fail("the game doesn't start");
    if (game.shows("NoticeView")) screenshots.takeAll({{"notice", doNothing}});
    FeatureWindows::closeAll(game);
    if (!game.waitFor(isLoginShown)) return fail("the login window didn't open");
    screenshots.takeAll({
        {"login", doNothing},
        {"login-phone", tapAll({"LoginView/selectBtn", "LoginView/phoneLogin"})},
        {"login-account", tapAll({"LoginView/accountLoginTitle"})},
        {"register", tapAll({"LoginView/registerBtn"})},
        {"age", tapAll({"LoginView/returnBtn", "LoginView/rightAgeBtn"})},
        {"privacy", showWindow("PrivacyPolicyView")},
        {"consent", showWindow("PolicyLoginView")},
        {"agreement", [](TestGame&) { AccountSys::inst().ShowProtocolView(0); }},
    });
    if (!game.enterGame()) return fail("the lobby didn't open after the login");
    screenshots.takeAll({{"lobby-new", doNothing}});

    std::vector<FeatureWindows::Window> windows = FeatureWindows::prepareAll(game);
    if (uiWindowManager::inst().GetWindow(wanted)) windows = {{wanted, showWindow(wanted.c_str())}};
    if (count > 5) {
        BattleMainSys::inst().UserChangeName("Wowmaximilia");
        game.runDebugCommands({"coin 900000000", "gem 900000000"});
    }
    screenshots.takeAll(windows);
    if (screenshots.pictures.empty()) return fail("no screenshot or window is called " + wanted);
    std::ofstream list(folder / "components.txt");
    for (const std::string& component : screenshots.components) list << component << "\n";
    constexpr int columns = 9;
    return writeSheet(screenshots.pictures, columns, (folder / "sheet.jpg").string())
               ? 0
               : fail("sheet.jpg can't be written");
}
