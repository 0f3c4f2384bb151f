// A window that the player opens again must look as it did before they used it.
#include <cmath>
#include <map>
#include <regex>
#include <set>

#include "client/ui/ui_window_manager.h"
#include "engine/toolkit/property.h"
#include "engine/toolkit/ui.h"
#include "tests/play/play_test.h"
#include "tools/windows/windows.h"

namespace {

// Everything that the open windows show: the values of all properties, by the widget's path.
using Look = std::map<std::string, std::string>;

// A Look also contains the text in each input field, by the path of the field and this suffix.
const std::string inputSuffix = " written";

using Moving = std::set<std::pair<ui::Widget*, ui::Property>>;

void addProperties(ui::Widget& widget, const Moving& moving, const std::string& path, Look& look) {
    for (int index = 0; index < static_cast<int>(ui::Property::Count); ++index) {
        const auto property = static_cast<ui::Property>(index);
        if (moving.contains({&widget, property})) continue;
        const ui::PropertyValue value = ui::readProperty(&widget, property);
        static const std::regex countdown("[0-9][dhms:]");
        if (std::regex_search(value.text, countdown)) continue;
        std::string& shown = look[path + " " + std::to_string(index)] = value.text;
        for (const float number : value.n) shown += " " + std::to_string(std::lround(number * 10));
    }
}

// `moving`: what the playing animations of the parents change.
void addLook(const ui::Component& parent, const std::string& path, Look& look, Moving moving = {}) {
    if (const ui::ScrollPane* pane = parent.scrollPane())
        look[path + " scrolled"] = std::to_string(std::lround(pane->position().x + pane->position().y));
    for (int index = 0; const ui::Transition* one = parent.transitionAt(index); ++index)
        if (one->playing())
            for (const auto& property : one->changedProperties()) moving.insert(property);
    look[path + " children"] = std::to_string(parent.numChildren());
    for (int index = 0; ui::Widget * child : parent.children()) {
        const std::string childPath = path + "/" + std::to_string(index++) + child->name;
        look[childPath] = child->shown() ? "shown" : "hidden";
        if (!child->shown()) continue;
        if (dynamic_cast<const ui::InputField*>(child)) look[childPath + inputSuffix] = child->text();
        addProperties(*child, moving, childPath, look);
        if (const auto* part = dynamic_cast<const ui::Component*>(child)) addLook(*part, childPath, look, moving);
    }
}

// Scrolls to the end, writes into all text fields, and taps all check boxes and tabs.
void use(TestGame& game, ui::Component& parent) {
    if (ui::ScrollPane* pane = parent.scrollPane()) pane->setPos(pane->contentWidth(), pane->contentHeight());
    const std::vector<engine::Ref<ui::Widget>> children(parent.children().begin(), parent.children().end());
    for (const engine::Ref<ui::Widget>& child : children) {
        if (!child || !child->onScreen()) continue;
        if (auto* field = dynamic_cast<ui::InputField*>(child.get()); field && ui::Root::inst().tap(field)) {
            engine::Device::sendText({"7"});
            game.run(0.1);
        }
        if (auto* button = dynamic_cast<ui::Button*>(child.get()); button && button->mode != ui::Button::Mode::Tap)
            ui::Root::inst().tap(button);
        if (auto* part = dynamic_cast<ui::Component*>(child.get())) use(game, *part);
    }
}

class ReopenedWindows : public PlayTest, public testing::WithParamInterface<size_t> {
  protected:
    // Returns the open windows and pages, but not the frame around them, the tips and the notices.
    static std::vector<engine::Ref<ui::Window>> openWindows() {
        std::vector<engine::Ref<ui::Window>> all;
        for (ui::Widget* one : ui::Root::inst().children())
            if (auto* window = dynamic_cast<ui::Window*>(one);
                window && window->name != "MainView" && window->sortingOrder() < static_cast<int>(Layer::Tips))
                all.push_back(window);
        return all;
    }
    static Look open(TestGame& game, const FeatureWindows::Window& window) {
        window.open(game);
        game.run(window.settleSeconds);
        Look look;
        for (const engine::Ref<ui::Window>& one : openWindows())
            if (one->contentPane()) addLook(*one->contentPane(), one->name, look);
        return look;
    }
};

constexpr size_t parts = 4;  // run in parallel, each with a part of the windows

TEST_P(ReopenedWindows, LookLikeNewOnes) {
    TestGame& game = start({.seed = 1, .residents = 300});
    ASSERT_TRUE(game.enterGame());
    const std::vector<FeatureWindows::Window> windows = FeatureWindows::prepareAll(game);
    for (size_t i = GetParam(); i < windows.size(); i += parts) {
        const FeatureWindows::Window& window = windows[i];
        // Opening these changes the player's data.
        static const std::set<std::string> actions{"tasks-change",        "lobby-new-rank", "wheel-spins",
                                                   "wheel-prize",         "wheel-ten",      "wheel-ten-prizes",
                                                   "expedition-hero-away"};
        if (window.name.starts_with("fight-") || actions.contains(window.name)) continue;
        const Look first = open(game, window);
        FeatureWindows::closeAll(game);
        const Look second = open(game, window);
        for (const engine::Ref<ui::Window>& one : openWindows())
            if (one && one->contentPane()) use(game, *one->contentPane());
        FeatureWindows::closeAll(game);
        const Look afterUse = open(game, window);
        FeatureWindows::closeAll(game);
        for (const auto& [path, value] : first) {
            const auto unused = second.find(path), reopened = afterUse.find(path);
            if (unused == second.end() || reopened == afterUse.end() || reopened->second == value) continue;
            // Skip properties that differed before the player used the window, because they depend on the time. But
            // compare what is written in input fields: if open() writes a text, and the window remembers it, the second
            // look already differs.
            if (unused->second != value && !path.ends_with(inputSuffix)) continue;
            // The simulated players go on talking, ask to join the guild, and send invitations, which take the place of
            // the lobby's rankings. Chests and prizes are random.
            static const std::regex changing(
                "GuildHallView/[0-9]*chatlist|GuildReviewView/[0-9]*up_List|UserSampleInfoView/|OpenBoxView/|"
                "BattleMainView/[0-9]*(ranking|invitation|achievementRedPoint|friendRedPoint)");
            // These windows remember a tab, a check box, a text or how far they were scrolled.
            static const std::regex remembered(
                "BattleLimitView/|BindView/|GuildDonateRqstView/|HeadView/|RegisterView/|"
                "FeedbackView/[0-9]*inputContent|GuildCreateView/[0-9]*desc_input|GuildReviewView/[0-9]*recruitInput|"
                "LuckyWheelView/[0-9]*skipBtn|ShopView/[0-9]*content scrolled");
            if (std::regex_search(path, changing) || std::regex_search(path, remembered)) continue;
            EXPECT_EQ(reopened->second, value) << window.name << ": " << path;
        }
    }
}
INSTANTIATE_TEST_SUITE_P(Parts, ReopenedWindows, testing::Range(size_t{0}, parts));

TEST_F(PlayTest, SomeWindowsKeepWhatThePlayerEntered) {
    TestGame& game = start();
    ASSERT_TRUE(game.enterGame());
    uiWindowManager& windows = uiWindowManager::inst();
    const auto open = [&](const char* window) {
        windows.ShowWindow(window);
        game.run(0.5);
    };
    for (const bool isReopened : {false, true}) {
        open("GuildCreateView");
        if (!isReopened) {
            EXPECT_TRUE(game.type("GuildCreateView/desc_input", "Geese") && game.tap("GuildCreateView/limit_next"));
        }
        const auto& form = *windows.GetWindow("GuildCreateView")->contentPane();
        EXPECT_EQ(form.child("desc_input")->text(), "Geese");
        EXPECT_EQ(form.controller("jointypeCon")->selectedIndex(), 1);
        windows.ForceClose("GuildCreateView");

        open("GuildDonateRqstView");
        if (!isReopened) {
            EXPECT_TRUE(game.tap("GuildDonateRqstView/up_List/2"));
        }
        EXPECT_EQ(dynamic_cast<ui::List*>(game.find("GuildDonateRqstView/up_List"))->selectedIndex(), 2);
        windows.ForceClose("GuildDonateRqstView");

        open("BindView");
        if (!isReopened) {
            EXPECT_TRUE(game.type("BindView/phoneInput", "555"));
        }
        EXPECT_EQ(game.text("BindView/phoneInput"), "555");
        windows.ForceClose("BindView");
    }
}

}  // namespace
