// windows <folder> [language] [size] [name] [rich]: opens every window that a player meets outside fights, off screen,
// after some play. Leaves a picture of each, all of them in sheet.jpg, and the components that they show in
// components.txt. With a name only those that have it in theirs (several as "tasks,mail"); or the window class that is
// called so. Below each picture's name stands what is wrong with its texts and buttons. A rich player has a long name
// and long numbers.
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

class Tour {
  public:
    Tour(Practice& game, std::string wanted) : m_game(game), m_wanted(std::move(wanted)) {}

    void context(const std::vector<Windows::Window>& windows) {
        for (const Windows::Window& one : windows) {
            if (!isWanted(one.name)) continue;
            one.open(m_game);
            m_game.run(one.settles);
            const std::string number = std::to_string(pictures.size() + 1);
            pictures.push_back(m_game.picture((number.size() < 2 ? "0" : "") + number + "-" + one.name));
            std::printf("%s\n", pictures.back().c_str());
            for (const std::string& fault : faultsOnScreen())
                if (m_faults.insert(fault).second) std::printf("    %s\n", fault.c_str());
            std::fflush(stdout);
            note(ui::Root::inst());
            Windows::closeAll(m_game);
        }
    }

    std::vector<std::string> pictures;
    std::set<std::string> seen;  // components

  private:
    void note(const ui::Component& shown) {
        if (shown.item()) seen.insert(shown.item()->package->name() + "/" + shown.item()->name);
        for (const ui::Widget* child : shown.children())
            if (const auto* part = dynamic_cast<const ui::Component*>(child); part && part->shown()) note(*part);
    }
    bool isWanted(const std::string& name) const {
        std::istringstream parts(m_wanted);
        for (std::string part; std::getline(parts, part, ',');)
            if (name.find(part) != std::string::npos) return true;
        return m_wanted.empty();
    }

    Practice& m_game;
    std::string m_wanted;
    std::set<std::string> m_faults;  // each is told once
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
        return fail("the size reads like 540x960");
    const std::string wanted = count > 4 ? arguments[4] : "";
    Practice game({.language = count > 2 ? arguments[2] : "English",
                   .width = width,
                   .height = height,
                   .server = [](server::Options& options) { options.seed = 1, options.residents = 300; }});
    game.picturesFolder = std::filesystem::absolute(folder).string();
    Tour tour(game, wanted);

    const auto atTheDoor = [&] { return game.shows("LoginView/guestBtn"); };
    if (!game.waitFor([&] { return atTheDoor() || game.shows("NoticeView"); })) return fail("the game doesn't start");
    if (game.shows("NoticeView")) tour.context({{"notice", nothing}});
    Windows::closeAll(game);
    if (!game.waitFor(atTheDoor)) return fail("no login shows");
    tour.context({
        {"login", nothing},
        {"login-phone", tap({"LoginView/selectBtn", "LoginView/phoneLogin"})},
        {"login-account", tap({"LoginView/accountLoginTitle"})},
        {"register", tap({"LoginView/registerBtn"})},
        {"age", tap({"LoginView/returnBtn", "LoginView/rightAgeBtn"})},
        {"privacy", show("PrivacyPolicyView")},
        {"consent", show("PolicyLoginView")},
        {"agreement", [](Practice&) { AccountSys::inst().ShowProtocolView(0); }},
    });
    if (!game.enterGame()) return fail("the login leads nowhere");
    tour.context({{"lobby-new", nothing}});

    std::vector<Windows::Window> windows = Windows::prepare(game);
    if (uiWindowManager::inst().GetWindow(wanted)) windows = {{wanted, show(wanted.c_str())}};
    if (count > 5) {
        BattleMainSys::inst().UserChangeName("Wowmaximilia");
        game.debug({"coin 900000000", "gem 900000000"});
    }
    tour.context(windows);
    if (tour.pictures.empty()) return fail("no window is called " + wanted);
    std::ofstream list(folder / "components.txt");
    for (const std::string& component : tour.seen) list << component << "\n";
    constexpr int columns = 9;
    return writeSheet(tour.pictures, columns, (folder / "sheet.jpg").string()) ? 0 : fail("the sheet can't be written");
}
