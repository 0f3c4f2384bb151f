/*
 * Runs Lua scripts inside the client and checks how they replace C++ methods, fail, wait, open
 * windows and receive events. ScriptedView is the class under test: its methods begin with a macro
 * that hands the call to a patch if there is one, and original() in the script leads back to the
 * C++ body. The rule behind many tests is that a call takes effect exactly once, even if its patch
 * fails halfway. The script and window managers are singletons, so the Scripts fixture gives them
 * a content folder of its own and disposes the scripts afterwards.
 */
#include "client/resources/orvel_manager.h"

#include <fstream>

#include "client/config/hero_config.h"
#include "client/core/game_event_type.h"
#include "client/core/logger.h"
#include "client/core/system_registry.h"
#include "client/resources/script_commands.h"
#include "client/resources/ui_package_manager.h"
#include "client/ui/ui_window_base.h"
#include "common/messages/shop.h"
#include "common/wire/codec.h"
#include "tests/client/client_test.h"
#include "ui_packages/MsgBoxUI/UI_MsgBox.h"

// Not in the unnamed namespace, because scripts use the class name.
class ScriptedView : public UIWindowBase<MsgBoxUI::UI_MsgBox> {
  public:
    std::string Price(int count) {
        // The macro has to come before any effect of the method. What follows it is the original,
        // which runs if no patch is installed, if the script calls original(), or if the patch
        // fails before doing so.
        PATCHABLE(ScriptedView::Price, count);
        return std::to_string(count) + " gold";
    }
    // Returns the first price and not a sum, so a patch that adds is easy to tell from the
    // original: {4, 5} gives 4 here. An empty list gives 0.
    int Total(const std::vector<int>& prices) {
        PATCHABLE(ScriptedView::Total, prices);
        return prices.empty() ? 0 : prices[0];
    }
    void Bought(const GC_Shop_Buy_Rspd& reply) {
        PATCHABLE(ScriptedView::Bought, reply);
        error = reply.errorCode;
    }
    // Adds to a running total, so a second run of the body can't go unnoticed: one Sell(3) gives
    // 3, an accidental repetition 6.
    int Sell(int count) {
        PATCHABLE(ScriptedView::Sell, count);
        return sold += count;
    }
    engine::Routine Serve(int guests) {
        PATCHABLE_ROUTINE(ScriptedView::Serve, guests);
        // The guests count after a second and not at once. Tests can thus stop the routine, or
        // destroy its window, before it has had any effect.
        co_await engine::Seconds(1);
        sold += guests;
    }
    void Break() {
        PATCHABLE(ScriptedView::Break);
        // Counts before it throws. So the failure comes when the object has already changed, and
        // running the method again would count twice.
        ++sold;
        throw std::runtime_error("broken");
    }
    // Ends without waiting even once. A script that calls it in a loop never gives the game a
    // chance to go on.
    engine::Routine Rest() {
        PATCHABLE_ROUTINE(ScriptedView::Rest);
        co_return;
    }
    void Mark(const Heroconfig& row) {
        PATCHABLE(ScriptedView::Mark, row);
        // Keeps the address and not a copy, so the row has to stay valid after the call.
        marked = &row;
    }
    const Heroconfig* marked = nullptr;
    int error = 0, sold = 0;
};
// Makes the window known by its name, which is how the tests and scripts ask the window manager
// for it.
REGISTER_WINDOW(ScriptedView, Layer::Dialog);

namespace {

class Scripts : public ClientTest {
  protected:
    Scripts() {
        // The game's content, but with the scripts of the test.
        const std::filesystem::path own = folder + "/content";
        std::filesystem::create_directories(own);
        // Links everything except the game's scripts. If that folder were linked too,
        // writeScript() would write into the real content.
        for (const auto& entry : std::filesystem::directory_iterator(m_content))
            if (entry.path().filename() != "scripts")
                std::filesystem::create_symlink(entry.path(), own / entry.path().filename());
        engine::Files::setContentFolder(own);
        UIPackageManager::inst().AddPackages("MsgBoxUI");
        // The tests look for messages in the log, so logging must be on while they run.
        Logger::ENABLED = true;
    }
    ~Scripts() override {
        Logger::ENABLED = false;
        // Patches and Lua globals live in a singleton. Without this, names such as `steps` and
        // replaced methods would carry over into the next test.
        scripts.Dispose();
        engine::Files::setContentFolder(m_content);
    }
    // Stores a script where the manager looks for the module: "luaHotfix/ui/X" becomes
    // scripts/luaHotfix/ui/X.lua in the test's content folder. An existing file is replaced.
    void writeScript(const std::string& module, const std::string& text) {
        const std::filesystem::path file = folder + "/content/scripts/" + module + ".lua";
        std::filesystem::create_directories(file.parent_path());
        // The stream is a temporary that closes at the end of the statement, so the text is on the
        // disk before a script can be loaded.
        std::ofstream(file) << text;
    }
    std::string globalText(const char* global) { return scripts.GetGlobal(global).as<std::string>(); }

    OrvelManager& scripts = OrvelManager::inst();
    uiWindowManager& windows = uiWindowManager::inst();

  private:
    // Initialised before the constructor's body changes the folder, so it holds the real content
    // folder for the links and for the destructor.
    const std::string m_content = engine::Files::contentFolder();
};

TEST_F(Scripts, CanReplaceMethods) {
    auto* view = static_cast<ScriptedView*>(windows.GetWindow("ScriptedView"));
    scripts.DoString(R"(
        patch('ScriptedView', 'Price', function(self, count)
            return 'only ' .. original(count + 1) .. ' of ' .. self:Total{4, 5}
        end)
        patch('ScriptedView', 'Total', function(self, prices) return prices[1] + prices[2] end)
        patch('ScriptedView', 'Bought', function(self, reply)
            heard = reply.message .. reply.errorCode
            original(reply)
        end))",
                     "test");
    // Price calls original(4), which gives "4 gold", and self:Total{4, 5}, which runs the patch of
    // Total and gives 9. Patches therefore also apply to calls that come from scripts.
    EXPECT_EQ(view->Price(3), "only 4 gold of 9");
    GC_Shop_Buy_Rspd reply;
    reply.errorCode = 7;
    reply.message = "sold out";
    view->Bought(reply);
    EXPECT_EQ(globalText("heard"), "sold out7");
    EXPECT_EQ(view->error, 7);

    // patch() without a function removes the replacement of this one method. A misspelt method
    // name raises an error right there instead of being ignored.
    scripts.DoString("patch('ScriptedView', 'Price')", "test");
    EXPECT_EQ(view->Price(3), "3 gold");
    EXPECT_THROW(scripts.DoString("patch('ScriptedView', 'Pirce', print)", "test"), engine::ScriptError);
}

// If one patch of a class fails, all patches of this class are removed.
class FailingPatch : public Scripts, public testing::WithParamInterface<const char*> {};

TEST_P(FailingPatch, RemovesAllPatchesOfItsClass) {
    auto* view = static_cast<ScriptedView*>(windows.GetWindow("ScriptedView"));
    // The parameter becomes the body of Price. Total gets a harmless patch, which shows whether
    // the failure reaches the other methods of the class.
    scripts.DoString(std::string("patch('ScriptedView', 'Total', function() return 1 end)"
                                 "patch('ScriptedView', 'Price', function(self, count) ") +
                         GetParam() + " end)",
                     "test");
    EXPECT_EQ(view->Total({5}), 1);
    // The caller gets the original's result although the patch has failed. From then on Total is
    // the C++ method again, too, and returns 5 instead of 1.
    EXPECT_EQ(view->Price(3), "3 gold");
    EXPECT_TRUE(hasLogged("ScriptedView::Price failed"));
    EXPECT_EQ(view->Total({5}), 5);
}
// Besides plain errors, these are results that can't become a string, a loop without end, a call
// of the patched method by itself and a member that doesn't exist. Each has to end and count as a
// failure.
INSTANTIATE_TEST_SUITE_P(Scripts, FailingPatch,
                         testing::Values("error('broken')", "return nil", "return {}", "while true do end",
                                         "return self:Price(count)", "return self.nothing"));

// Otherwise a purchase could be sent twice, because the script failed after sending it.
TEST_F(Scripts, AMethodRunsOnceIfItsPatchFailsAfterwards) {
    auto* view = static_cast<ScriptedView*>(windows.GetWindow("ScriptedView"));
    const char* const failing =
        "patch('ScriptedView', 'Sell', function(self, count) original(count) error('late') end)";
    scripts.DoString(failing, "test");
    // The script ran original(3) and then failed. The result 3 comes from that run; running the
    // method once more would give 6. The next call finds no patch and adds another 3.
    EXPECT_EQ(view->Sell(3), 3);
    EXPECT_TRUE(hasLogged("ScriptedView::Sell failed"));
    EXPECT_EQ(view->Sell(3), 6);
    // The script keeps original() in a function for later use. It is valid just during the call it
    // belongs to, so later() must raise an error and not sell again.
    scripts.DoString(
        "patch('ScriptedView', 'Sell', function(self, count) later = function() original(count) end"
        " return original(count) end)",
        "test");
    EXPECT_EQ(view->Sell(1), 7);
    EXPECT_THROW(scripts.DoString("later()", "test"), engine::ScriptError);
    scripts.DoString("patch('ScriptedView', 'Break', function() original() end)", "test");
    // The original raises `sold` from 7 to 8 and throws inside the script. The caller sees no
    // exception here, and the method isn't repeated as a fallback.
    view->Break();
    EXPECT_EQ(view->sold, 8) << "a method that fails in original() must not run again";
}

// A script function that replaces a routine can wait for a time or for other routines.
class Routines : public Scripts {
  protected:
    // Initialised after the base class, whose constructor adds the UI package that the window
    // needs.
    ScriptedView& view = *static_cast<ScriptedView*>(windows.GetWindow("ScriptedView"));
};

TEST_F(Routines, CanBeReplacedByFunctionsThatWait) {
    scripts.DoString(R"(
        patch('ScriptedView', 'Serve', function(self, guests)
            wait(1)
            original(guests + 1)
            served = self:Sell(0)
        end))",
                     "test");
    // The script waits 1 second, and original(3) takes another one. So nothing is sold after 1.5
    // seconds, and 3 after 2.5. Sell(0) then reads the total without changing it, which proves
    // that original() held the script until the routine had ended.
    const engine::RoutineHandle served = engine::startRoutine(view.Serve(2));
    runFor(1.5);
    EXPECT_EQ(view.sold, 0);
    EXPECT_TRUE(served.isRunning());
    runFor(1);
    EXPECT_EQ(view.sold, 3);
    EXPECT_FALSE(served.isRunning());
    EXPECT_EQ(scripts.GetGlobal("served").as<int>(), 3);

    // Stopping a routine also stops the routine that it waits for.
    scripts.DoString(
        "patch('ScriptedView', 'Sell', function(self) self:Serve(5) return 0 end)"
        "patch('ScriptedView', 'Serve', function(self, guests) original(guests) after = true end)",
        "test");
    // Stopped at 0.5 seconds, while the script waits for the original, which would add its guests
    // at 1 second. `sold` stays at 3, and the line after original() isn't reached.
    engine::RoutineHandle stopped = engine::startRoutine(view.Serve(2));
    runFor(0.5);
    stopped.stop();
    runFor(2);
    EXPECT_EQ(view.sold, 3);
    EXPECT_FALSE(scripts.GetGlobal("after"));

    // Sell() isn't a routine, so its script can't wait. The routine that it calls runs on by itself.
    EXPECT_EQ(view.Sell(0), 0);
    // Sell() has returned, but the routine it started has yet to add its 5 guests. They bring the
    // total from 3 to 8 once its second has passed.
    EXPECT_EQ(view.sold, 3);
    runFor(1.5);
    EXPECT_EQ(view.sold, 8);
}

TEST_F(Routines, KeepTheirPatchesIfTheWindowCloses) {
    // The script destroys its own window and then calls a method of it. This call has to fail, but
    // the object's end is no defect of the patch, so the patches of the class remain.
    scripts.DoString(
        "patch('ScriptedView', 'Total', function() return 1 end)"
        "patch('ScriptedView', 'Serve', function(self) wait(0.5) self:dispose() self:Total{5} end)",
        "test");
    engine::startRoutine(view.Serve(2));
    runFor(1);
    EXPECT_TRUE(hasLogged("ScriptedView::Serve failed, because its object was destroyed"));
    // Asks the manager again instead of using `view`, whose window was disposed by the script. The
    // new window must have the patch of Total.
    EXPECT_EQ(static_cast<ScriptedView*>(windows.GetWindow("ScriptedView"))->Total({5}), 1);
}

TEST_F(Routines, EndWithTheirObject) {
    // The window goes after 0.5 seconds, in the middle of wait(1). The routine must end with it,
    // quietly: original() isn't called, and nothing is logged as a failure.
    scripts.DoString("patch('ScriptedView', 'Serve', function(self, guests) wait(1) original(guests) end)", "test");
    const engine::RoutineHandle served = engine::startRoutine(view.Serve(2));
    runFor(0.5);
    view.dispose();
    runFor(1);
    EXPECT_FALSE(served.isRunning());
    EXPECT_FALSE(hasLogged("failed"));
}

class FailingRoutines : public Routines, public testing::WithParamInterface<const char*> {};

// Wherever the script fails, the two guests must be counted exactly once: by the script if its
// original() ran, otherwise by the original that runs in its place.
TEST_P(FailingRoutines, RunTheOriginalOnce) {
    scripts.DoString(std::string("patch('ScriptedView', 'Total', function() return 1 end)"
                                 "patch('ScriptedView', 'Serve', function(self, guests) ") +
                         GetParam() + " end)",
                     "test");
    const engine::RoutineHandle served = engine::startRoutine(view.Serve(2));
    // Long enough for the slowest case, which waits 1 second before it fails and then needs
    // another second for the original.
    runFor(4);
    EXPECT_FALSE(served.isRunning());
    EXPECT_EQ(view.sold, 2);
    EXPECT_TRUE(hasLogged("ScriptedView::Serve failed"));
    EXPECT_EQ(view.Total({5}), 5);
}
// The cases fail before, during and after the original, before and after a wait, and without
// giving the game any time. In "original('many')" the argument can't become a number, so the
// original hasn't run yet; in "original(guests) error('late')" it has. The last case calls
// original() from a coroutine that the script made itself.
INSTANTIATE_TEST_SUITE_P(Scripts, FailingRoutines,
                         testing::Values("error('broken')", "wait(1) error('broken')", "original('many')",
                                         "original(guests) error('late')", "while true do end",
                                         "wait(1) self.nothing()", "while true do self:Rest() end",
                                         "self:Serve(guests)", "coroutine.wrap(function() original(guests) end)()"));

TEST_F(Scripts, PatchesApplyWhileTheirWindowExists) {
    // `loads` counts how often the file runs. Showing the window twice must switch the same
    // patches on again and not run the script a second time.
    writeScript("luaHotfix/ui/ScriptedView", R"(
        loads = (loads or 0) + 1
        patch('ScriptedView', 'Price', function() return 'free' end))");
    scripts.SetHotfixList({{"luaHotfix/ui/ScriptedView", ""}});
    for (int round = 0; round < 2; ++round) {
        auto* view = static_cast<ScriptedView*>(windows.ShowWindow("ScriptedView"));
        ASSERT_TRUE(view);
        EXPECT_EQ(view->Price(3), "free");
        // The second argument destroys the window instead of just hiding it, and freeDestroyed()
        // releases it. The next round then has to create a new window, which must be patched as
        // well.
        windows.HideWindow("ScriptedView", true);
        engine::Object::freeDestroyed();
    }
    EXPECT_EQ(scripts.GetGlobal("loads").as<int>(), 1);
    EXPECT_TRUE(hasLogged("Hotfix applied :luaHotfix/ui/ScriptedView"));
    EXPECT_TRUE(hasLogged("Hotfix disabled :luaHotfix/ui/ScriptedView"));
}

// LoginView, for example, has no OnHide() of its own.
TEST_F(Scripts, CanReplaceTheHooksOfAllWindows) {
    UIPackageManager::inst().AddPackages("AccountUI");
    // Each of the five hooks calls the original and then notes its own name, so `steps` shows the
    // order of the calls as well as that none is missing.
    writeScript("luaHotfix/ui/LoginView", R"(
        steps = ''
        for _, hook in ipairs{'OnInit', 'AddListeners', 'OnShown', 'RemoveListeners', 'OnHide'} do
            patch('LoginView', hook, function(self)
                original()
                steps = steps .. hook .. ' '
            end)
        end)");
    scripts.SetHotfixList({{"luaHotfix/ui/LoginView", ""}});
    const auto openAndClose = [&] {
        ASSERT_TRUE(windows.ShowWindow("LoginView"));
        EXPECT_TRUE(EventCtrl::inst().ContainsEvent(GameEventType::VantrelSDKEvent::TOKEN_LOGIN_ERROR))
            << "original() must run the window's own AddListeners()";
        windows.HideWindow("LoginView");
    };
    openAndClose();
    EXPECT_EQ(globalText("steps"), "OnInit AddListeners OnShown RemoveListeners OnHide ");
    // Empties the record and removes one of the five patches. The other four must go on working
    // when the window is opened again.
    scripts.DoString("steps = '' patch('LoginView', 'OnHide')", "test");
    openAndClose();
    EXPECT_EQ(globalText("steps"), "OnInit AddListeners OnShown RemoveListeners ");
}

TEST_F(Scripts, PatchesStayIfTheirWindowClosesDuringTheCall) {
    // Hide() ends the window in the middle of its own method, and the next use of self fails.
    // Falling back to the original would now run it on a destroyed object, so `error` must stay 0.
    scripts.DoString(R"(
        patch('ScriptedView', 'Price', function() return 'free' end)
        patch('ScriptedView', 'Bought', function(self)
            self:Hide()
            self:contentPane()
        end))",
                     "test");
    auto* view = static_cast<ScriptedView*>(windows.ShowWindow("ScriptedView"));
    GC_Shop_Buy_Rspd reply;
    reply.errorCode = 7;
    view->Bought(reply);
    EXPECT_TRUE(hasLogged("ScriptedView::Bought failed, because its object was destroyed"));
    EXPECT_EQ(view->error, 0) << "the method must not run after its replacement";
    // The window is created anew and still has its patch: a failure caused by the object's end
    // doesn't remove the patches of the class.
    EXPECT_EQ(static_cast<ScriptedView*>(windows.ShowWindow("ScriptedView"))->Price(3), "free");
}

TEST_F(Scripts, OriginalRunsOnceEvenIfItsArgumentCallsOtherPatches) {
    auto* view = static_cast<ScriptedView*>(windows.GetWindow("ScriptedView"));
    // original() reads the fields of the reply from this table, and the __index function answers
    // by calling another patched method. So a second patched call starts and ends while the first
    // is still preparing its original, and must not make it forget that original() was used.
    scripts.DoString(R"(
        patch('ScriptedView', 'Price', function() return 'free' end)
        patch('ScriptedView', 'Bought', function(self)
            original(setmetatable({}, {__index = function() self:Price(1) end}))
            error('late')
        end))",
                     "test");
    // This 7 would appear in view->error if the method ran a second time with the caller's own
    // reply.
    GC_Shop_Buy_Rspd reply;
    reply.errorCode = 7;
    view->Bought(reply);
    EXPECT_EQ(view->error, 0) << "the method must not run again";
}

// On a slow network, patches may arrive after the first windows were created.
TEST_F(Scripts, PatchesAlsoApplyToExistingWindows) {
    writeScript("luaHotfix/ui/ScriptedView", "patch('ScriptedView', 'Price', function() return 'free' end)");
    auto* view = static_cast<ScriptedView*>(windows.ShowWindow("ScriptedView"));
    ASSERT_TRUE(view);
    EXPECT_EQ(view->Price(3), "3 gold");
    scripts.SetHotfixList({{"luaHotfix/ui/ScriptedView", ""}});
    // The window was created before the list arrived. InstallPatches() brings the patches to the
    // windows that already exist.
    windows.InstallPatches();
    EXPECT_EQ(view->Price(3), "free");
}

TEST_F(Scripts, APatchScriptThatFailsReplacesNothing) {
    // The replacement of Price succeeds before the next statement fails. It must be undone,
    // because a script counts as a whole or not at all.
    writeScript("luaHotfix/ui/ScriptedView",
                "patch('ScriptedView', 'Price', function() return 'free' end) nothing.here()");
    // The second module has no file. This is reported when the systems ask for their patches, with
    // a message that differs from the one for HeroSys, which simply isn't in the list.
    scripts.SetHotfixList({{"luaHotfix/ui/ScriptedView", ""}, {"luaHotfix/controler/ShopProxy", ""}});
    auto* view = static_cast<ScriptedView*>(windows.ShowWindow("ScriptedView"));
    ASSERT_TRUE(view);
    EXPECT_EQ(view->Price(3), "3 gold");
    EXPECT_TRUE(hasLogged("ScriptedView:1:"));
    SystemRegistry::inst().RegistryTSingleHotFix();
    EXPECT_TRUE(hasLogged("there is no module luaHotfix/controler/ShopProxy"));
    EXPECT_TRUE(hasLogged("Hotfix not found :luaHotfix/controler/HeroSys"));
    EXPECT_FALSE(hasLogged("no patchable class"));
    // The misspelt name matches no patchable class. This is logged as soon as the list is set,
    // since no window would ever ask for such a patch.
    scripts.SetHotfixList({{"luaHotfix/ui/ScriptedVeiw", ""}});
    EXPECT_TRUE(hasLogged("there is no patchable class with the name of the patch luaHotfix/ui/ScriptedVeiw"));
}

TEST_F(Scripts, RunTheEntryModuleAndTheHooksOfAWindow) {
    // A global table with the name of a window class supplies hooks without any patch(). OnInit
    // writes the title and OnShown records it, so "hello" in the result proves that OnInit ran
    // first.
    writeScript("Manager/GameStart", R"(
        GameStart = {}
        steps = ''
        local function step(name) steps = steps .. name .. ' ' end
        function GameStart.Init() step 'init' end
        function GameStart.Run() step 'run' end
        ScriptedView = {OnShown = function(self) step(self.mContentPane.title:text()) end}
        for _, hook in ipairs{'AddListeners', 'RemoveListeners', 'OnHide'} do
            ScriptedView[hook] = function() step(hook) end
        end
        function ScriptedView:OnInit() self.mContentPane.title:setText('hello') end)");
    // Start() loads Manager/GameStart and calls Init() before Run().
    scripts.Start();
    windows.ShowWindow("ScriptedView");
    windows.HideWindow("ScriptedView");
    EXPECT_EQ(globalText("steps"), "init run AddListeners hello RemoveListeners OnHide ");
}

// The game keeps pointers to rows of tables. So rows that scripts make must stay valid, too.
TEST_F(Scripts, RowsMadeByScriptsAreNeverFreed) {
    auto* view = static_cast<ScriptedView*>(windows.ShowWindow("ScriptedView"));
    // The script's table becomes a row of the C++ type. The name has 4 * 9 = 36 characters, too
    // many for the buffer inside a std::string in the usual libraries, so it lies on the heap,
    // where reading it after a release would go wrong.
    scripts.DoString("uiWindowManager:GetWindow('ScriptedView'):Mark{ID = 5, name = ('long'):rep(9)}", "test");
    // Another call into the script comes between storing the row and reading it, so memory that is
    // merely temporary has a chance to be released or used again.
    scripts.DoString("uiWindowManager:GetWindow('ScriptedView'):Price(1)", "test");
    EXPECT_EQ(view->marked->name.size(), 36u);
}

// The window's code relies on every part of its layout.
TEST_F(Scripts, CannotDisposePartsOfALayout) {
    windows.ShowWindow("ScriptedView");
    // The title and the pane itself belong to the layout, so dispose() must raise an error for
    // both. An object that the script created may be disposed, and using it afterwards raises an
    // error instead of reaching freed memory.
    scripts.DoString(R"(
        local pane = uiWindowManager:GetWindow('ScriptedView'):contentPane()
        kept = not pcall(function() pane.title:dispose() end) and not pcall(function() pane:dispose() end)
        local own = UIPackage.CreateObject('MsgBoxUI', 'MsgBox')
        pane:addChild(own)
        own:dispose()
        gone = not pcall(function() own:x() end))",
                     "test");
    EXPECT_TRUE(scripts.GetGlobal("kept").as<bool>());
    EXPECT_TRUE(scripts.GetGlobal("gone").as<bool>());
}

TEST_F(Scripts, CanOpenTheirOwnWindows) {
    // The window is a plain Lua table that names its package and component. WindowBase() turns it
    // into a real window and calls the table's OnInit and OnHide.
    scripts.DoString(R"(
        steps = ''
        GameCtrlManager = {}
        function GameCtrlManager:EnterMediator(name, number)
            own = {package = 'UIRes/MsgBoxUI', uiname = name}
            function own:OnInit() self.contentPane.title:setText('number ' .. number) end
            function own:OnHide() steps = steps .. 'hidden' end
            WindowBase(own):Show()
        end)",
                     "test");
    // The call reaches GameCtrlManager:EnterMediator with the name and the number. The script
    // decides what to show, and the C++ side knows no class for this window.
    windows.ShowLuaWindowView("MsgBox", 3);
    const auto shows = [] { return ui::Root::inst().numChildren() > 0; };
    ASSERT_TRUE(shows());
    EXPECT_EQ(static_cast<ui::Window*>(ui::Root::inst().childAt(0))->contentPane()->child("title")->text(), "number 3");
    windows.HideAllWindow(true);
    EXPECT_FALSE(shows()) << "a log-out must close the window, too";
    EXPECT_EQ(globalText("steps"), "hidden");
    // The package has no such component, so the script can't build its window. The caller must
    // neither get an exception nor find a half-made window on the screen.
    windows.ShowLuaWindowView("NoSuchComponent", 3);
    EXPECT_FALSE(shows());
}

TEST_F(Scripts, CanShowTheProgressOfAnUpdate) {
    // The script owns the window and lends its pane to HotUpdateView. After AddListeners(), the
    // events sent below from C++ must change the bar and the text of this pane.
    scripts.DoString(R"(
        local own = {package = 'UIRes/HotUpdata', uiname = 'HotUpdateUI'}
        function own:OnInit()
            view = HotUpdateView.new(self.contentPane)
            view:init()
            view:AddListeners()
        end
        WindowBase(own):Show())",
                     "test");
    EventCtrl::inst().TriggerEvent(GameEventType::CHANGE_HOTUPDATE_VIEW_VALUE, 40.0);
    EventCtrl::inst().TriggerEach(GameEventType::CHANGE_HOTUPDATE_VIEW_TIPS, "almost there");
    const ui::Component* pane = static_cast<ui::Window*>(ui::Root::inst().childAt(0))->contentPane();
    EXPECT_EQ(pane->child<ui::ProgressBar>("bar")->value(), 40);
    EXPECT_EQ(pane->child("n3")->text(), "almost there");
}

TEST_F(Scripts, ReceiveRepliesAndEvents) {
    // There are three kinds of listeners: for the text of a message, for an event given by its
    // name, and for tables that scripts send to each other. `hear` and `shown` are globals,
    // because they are needed again to remove them.
    scripts.DoString(R"(
        heard = ''
        function hear(text) heard = heard .. Json.decode(text).b .. ' ' end
        function shown(won) heard = heard .. tostring(won) .. ' ' end
        EventCtrl:AddMsgEventListener(10603, hear)
        EventCtrl:AddEventListener('EVENT_BATTLEOVER', shown)
        EventCtrl:AddTableEventListener(5, function(t) heard = heard .. t.name .. ' ' end))",
                     "test");
    EventCtrl& bus = EventCtrl::inst();
    bus.TriggerEvent(10603, std::string("{\"b\":12}"));
    bus.TriggerEvent(GameEventType::EVENT_BATTLEOVER, true);
    bus.TriggerEvent(5, std::string("a reply"));  // not for listeners that take a table
    scripts.DoString("EventCtrl:TriggerEvent(5, {name = 'table'})", "test");
    EXPECT_THROW(scripts.DoString("EventCtrl:AddMsgEventListener(5, hear)", "test"), engine::ScriptError);
    EXPECT_EQ(globalText("heard"), "12 true table ");
    // Removal takes the same functions that were added. Both events are then sent once more, and
    // the record must not grow.
    scripts.DoString(
        "EventCtrl:RemoveMsgEventListener(10603, hear) EventCtrl:RemoveEventListener('EVENT_BATTLEOVER', shown)",
        "test");
    bus.TriggerEvent(10603, std::string("{\"b\":12}"));
    bus.TriggerEvent(GameEventType::EVENT_BATTLEOVER, true);
    EXPECT_EQ(globalText("heard"), "12 true table ");
}

TEST_F(Scripts, SendRequestsAndReadTables) {
    // Number 10602 is sent twice, and the queue keeps one request. An ID without a row gives nil,
    // which scripts can test for, and a value set by UpdateWorldValue can be read back at once.
    scripts.DoString(R"(
        NetManager:SendMsg(10602, Json.encode{b = 1})
        NetManager:SendMsg(10602, '')
        local hero = HeroconfigManager:GetConfig(20001)
        name = hero.name .. #HeroconfigManager:GetAllConfig()
        none = HeroconfigManager:GetConfig(1) == nil
        WorldParconfigManager:UpdateWorldValue{{id = 77, value = 5}}
        value = WorldParconfigManager:GetValue(77))",
                     "test");
    EXPECT_EQ(NetManager::inst().queueLength(), 1u) << "a second request of the same kind must be dropped";
    EXPECT_GT(globalText("name").size(), 2u);
    EXPECT_TRUE(scripts.GetGlobal("none").as<bool>());
    EXPECT_EQ(scripts.GetGlobal("value").as<int>(), 5);
}

TEST_F(Scripts, ShowWindowsAndFillEmptyOnes) {
    // The callback sets `steps` when the window is shown. After DestroyWindow() the script still
    // holds the window, and hiding it once more must be harmless. The second window starts without
    // any table and gets its contents from CreatObject().
    scripts.DoString(R"(
        local shown = uiWindowManager:ShowWindow('ScriptedView', true, function() steps = 'shown ' end)
        assert(shown.isAutoPop and shown:packagename() == 'MsgBoxUI')
        shown.isBase = true
        uiWindowManager:DestroyWindow('ScriptedView')
        assert(not uiWindowManager:IsAlreadyShowed('ScriptedView'))
        shown:Hide()
        own = WindowBase()
        own:CreatObject('UIRes/MsgBoxUI', 'MsgBox')
        own:Show()
        steps = steps .. tostring(own:isShowing()) .. own:contentPane().title:width())",
                     "test");
    // Compares just the beginning, because the width of the title follows and depends on the
    // layout.
    EXPECT_TRUE(globalText("steps").starts_with("shown true")) << globalText("steps");
    // One child is left on the screen, the window filled by the script. The first one must be
    // gone.
    EXPECT_EQ(ui::Root::inst().numChildren(), 1);
}

}  // namespace
