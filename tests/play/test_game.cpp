/*
 * Drives a whole client, and in most tests its server, from one thread. The constructor prepares
 * the player's folder and the device, starts the server and then the client that connects to it.
 * From there on time passes in waitFor(), which steps the loop, hands the game's time to the
 * server and lets replies arrive between frames. Taps, keys, lines and debug commands go in as a
 * player's input or messages would, and then call waitFor() or run() so that the game reacts.
 * Widgets are looked up anew by their path for each action, so no pointer has to outlive a frame.
 */
#include "tests/play/test_game.h"

#include <sys/mman.h>
#include <sys/wait.h>
#include <time.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <new>
#include <stdexcept>
#include <thread>

#include "client/account/account_prox.h"
#include "client/battle/board/game_board_service.h"
#include "client/battle/board/piecesprite.h"
#include "client/lobby/battle_main_sys.h"
#include "client/net/net_manager.h"
#include "client/rewards/open_box_proxy.h"
#include "client/ui/ui_window_manager.h"
#include "common/messages/server.h"
#include "common/round/round_events.h"
#include "engine/audio/audio.h"
#include "engine/base/clock.h"
#include "engine/base/log.h"
#include "engine/base/loop.h"
#include "engine/device/device.h"
#include "engine/files/files.h"
#include "engine/http/http_client.h"
#include "engine/render/canvas.h"
#include "engine/scene/camera.h"
#include "engine/scene/node.h"
#include "engine/sdk/store_ledger.h"
#include "engine/toolkit/ui.h"
#include "tests/play/shown_prices.h"
#include "tools/source_dir.h"

using namespace engine;

// Draw only every third frame: drawing takes half of the time, and few frames are looked at.
static constexpr int drawInterval = 3;

// The clock of a game in another process, in memory that both share. Null outside of runInOtherProcess().
static int64_t* otherProcessTime = nullptr;

// Copies the server's data folder by links, but with the tests' own notices.csv.
static std::string linkServerData(const std::string& folder) {
    namespace fs = std::filesystem;
    // The source must be absolute: a relative target of a link would be looked up from the link's
    // own folder.
    const fs::path data = folder + "/data", source = fs::absolute(sourceDir());
    if (!fs::create_directories(data)) return data.string();  // an earlier start has made the links
    for (const fs::directory_entry& entry : fs::directory_iterator(source / "server/data"))
        if (entry.path().filename() != "notices.csv") fs::create_symlink(entry, data / entry.path().filename());
    fs::create_symlink(source / "tests/play/notices.csv", data / "notices.csv");
    return data.string();
}

// Used for the first start and for restarts. Both pass the same folder, so the database and the
// data links are found again.
static std::unique_ptr<server::Server> startServer(const TestGame::Options& options, const std::string& folder,
                                                   int port = 0) {
    server::Options settings;
    settings.port = port;
    settings.quiet = !std::getenv("SERVER_LOG");
    settings.debug = true;
    settings.content = sourceDir() + "/content";
    settings.data = linkServerData(folder);
    settings.database = folder + "/server.db";
    settings.ledger = StoreLedger().file();
    // PlayTest begins at the same time in each run, so the random numbers are the same, too. A restart gets new ones.
    settings.seed = options.seed ? options.seed : static_cast<unsigned>(Clock::utcMilliseconds());
    settings.residents = options.residents;
    if (!options.isNewPlayer) settings.guideStep = 34;
    if (!options.publishedFolder.empty()) settings.resources = options.publishedFolder + "/served";
    // Comes after the other settings, so that a test can override what is set above.
    if (options.configureServer) options.configureServer(settings);
    auto server = std::make_unique<server::Server>(settings);
    server->setTime(Clock::utcMilliseconds());  // stored fights continue from this time
    server->start();
    return server;
}

TestGame::TestGame(const Options& options) : m_options(options), m_folder(options.folder) {
    // The client and the engine keep their state in static objects, which a second TestGame in the
    // same process would find already used.
    static bool started = false;
    if (started)
        throw std::logic_error("a client starts once in a process: run the tests by ctest, or one by its filter");
    started = true;
    if (m_folder.empty()) {
        // mkdtemp() writes the final name over the six X, so it needs a string that can be
        // changed.
        std::string name = (std::filesystem::temp_directory_path() / "halfboard-XXXXXX").string();
        m_folder = mkdtemp(name.data());
        m_ownsFolder = true;
    }
    Files::setPersistentFolder(m_folder + "/player");
    // The preferences belong to the folder set just before. Both must be in place before the
    // client starts and reads them.
    Preferences::reload();
    Device::setSystemLanguage(options.language);
    SimulatedSdk::reset();

    if (!options.isNewPlayer) StoredAccount::agreedPolicy.set(true);
    if (!options.publishedFolder.empty()) Files::setContentFolder(options.publishedFolder + "/app");
    if (options.gateUrl.empty()) m_server = startServer(options, m_folder);

    // A drawn game advances by 1/60 second per frame, others by 1/30, so that they need half as
    // many frames for the same game time.
    Clock::stepByHand(options.isDrawn ? 1.0 / 60 : frameTime);
    m_client = std::make_unique<Client>();
    ClientOptions client;
    client.gate = m_server ? m_server->gateUrl() : options.gateUrl;
    client.width = options.width;
    client.height = options.height;
    client.offScreen = true;
    client.isAssetBundle = client.isHotFixLua = !options.publishedFolder.empty();
    client.readsAhead = options.isDrawn || options.preloads || options.isNewPlayer || !options.publishedFolder.empty();
    m_client->start(client);
    Loop::setDrawInterval(options.isDrawn ? 1 : drawInterval);
    if (options.isDrawn) Loop::at(Phase::Present).add([] { Canvas::inst().show(); });
}

// The client goes first, while the server it talks to still exists. The folder goes last, as both
// keep files in it, and a folder given by the caller remains.
TestGame::~TestGame() {
    m_client.reset();
    m_server.reset();
    if (m_ownsFolder) std::filesystem::remove_all(m_folder);
}

// The client keeps running and knows the old address, so the new server takes the same port. The
// old one must be gone before that, as the port and the database can't serve both. Needs a server
// started here, not one given by gateUrl.
void TestGame::restartServer() {
    const int port = m_server->port();
    m_server.reset();
    m_server = startServer(m_options, m_folder, port);
}

// CPU time of the calling thread alone, so neither waiting nor the work of other threads counts as
// a frame's cost. 2 s and 500,000,000 ns give 2.5.
static double threadTime() {
    timespec now;
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &now);
    return static_cast<double>(now.tv_sec) + static_cast<double>(now.tv_nsec) * 1e-9;
}

void TestGame::FrameCosts::add(double frame) {
    all += frame;
    longestFrame = std::max(longestFrame, frame);
    ++frames;
    // The comparison adds 1 or 0. A frame of exactly 0.008 seconds isn't a long one.
    longFrames += frame > limit;
}

bool TestGame::waitFor(const std::function<bool()>& condition, double seconds) {
    // The limit is in game time, which moves by a fixed step per frame: one second takes about 30
    // frames of 1/30, however long they really last.
    for (const double end = Clock::sinceStart() + seconds; Clock::sinceStart() < end;) {
        if (condition()) return true;
        const auto next = std::chrono::steady_clock::now() + std::chrono::milliseconds(16);
        const double begin = threadTime();
        Loop::frame();
        frameCosts.add(threadTime() - begin);
        // The server has no clock of its own here. It follows the game's, so that both agree after
        // a jump in time, too.
        if (m_server) m_server->setTime(Clock::utcMilliseconds());
        if (otherProcessTime) *otherProcessTime = Clock::utcMilliseconds();
        if (m_options.onFrame) m_options.onFrame();
        // Each reply arrives before the next frame, however busy the machine is. Late ones wait for the game's clock.
        if (m_server)
            HttpRequest::waitForAll([this](int port) { return m_server->isDelaying(port); });
        else
            HttpRequest::waitForAny(10);
        // Loading goes on in real time, while the frames could rush ahead of it. A shown game
        // therefore keeps to one frame in 16 ms until the content is there.
        if (m_options.isDrawn && (Canvas::inst().isLoading() || AudioClip::isPreloading()))
            std::this_thread::sleep_until(next);
    }
    // The last frame may have fulfilled the condition. This also answers a call with 0 seconds,
    // which runs no frame.
    return condition();
}

bool TestGame::waitFor(const std::string& path, double seconds) {
    return waitFor([&] { return shows(path); }, seconds);
}

void TestGame::run(double seconds) {
    waitFor([] { return false; }, seconds);
}

// "MsgBoxView/okBtn" is split at position 10 into the window and the path within it. A name
// without a slash gives the window's whole content. The result is null if the window isn't open,
// has no content or lacks the widget.
ui::Widget* TestGame::find(const std::string& path) const {
    const size_t slash = path.find('/');
    const std::string window = path.substr(0, slash);
    if (!uiWindowManager::inst().IsAlreadyShowed(window)) return nullptr;
    ui::Component* content = uiWindowManager::inst().GetWindow(window)->contentPane();
    return slash == std::string::npos || !content ? content : content->childByPath(path.substr(slash + 1));
}

bool TestGame::shows(const std::string& path) const {
    const ui::Widget* widget = find(path);
    return widget && widget->onScreen();
}

std::string TestGame::text(const std::string& path) const {
    const ui::Widget* widget = find(path);
    return widget ? shownText(*widget) : "";
}

bool TestGame::tap(const std::string& path) {
    ui::Widget* widget = find(path);
    // The tap goes through the root of the UI, so a widget that exists but can't be reached fails
    // here. The short run afterwards lets the game react before the caller looks.
    if (widget && ui::Root::inst().tap(widget)) {
        run(0.1);
        return true;
    }
    Log::error(path + (widget ? " can't be reached by a tap" : " isn't there to be tapped"));
    return false;
}

bool TestGame::type(const std::string& path, const std::string& text) {
    if (!tap(path)) return false;
    Device::sendText({text});
    run(0.1);
    return true;
}

void TestGame::drawLine(const std::string& cells, const std::function<void()>& afterEach) {
    const auto finger = [](PointerEvent::Type kind, const Vec2& at) { Device::sendPointer({kind, at}); };
    Vec2 at;
    bool down = false;
    // A list that can't be parsed counts as empty: nothing is touched, and just the final run
    // takes place.
    for (const BoardCell& cell : BoardCell::ParseList(cells).value_or(std::vector<BoardCell>())) {
        const piecesprite* view = GameBoardService::inst().GetPiecespriteByPos(cell.x, cell.y);
        const Camera* camera = Camera::main();
        // A cell without a piece is left out, and the line goes on from the last one reached.
        if (!view || !camera) continue;
        const Vec3 point = camera->worldToScreen(view->node()->position());
        // The camera counts y from the bottom, the pointer from the top: on a screen 960 high, 200
        // becomes 760.
        at = {point.x, static_cast<float>(Device::screenHeight()) - point.y};
        finger(down ? PointerEvent::Move : PointerEvent::Down, at);
        down = true;
        run(0.07);
        if (afterEach) afterEach();
    }
    // The finger lifts where it last was, and only if it ever touched the board.
    if (down) finger(PointerEvent::Up, at);
    run(0.1);
}

void TestGame::pressBack() {
    Device::sendKey({Key::Escape});
    run(0.1);
}

bool TestGame::runInOtherProcess(const std::function<bool()>& play) {
    // Text still in the buffers would be copied by fork() and printed by both processes.
    std::fflush(nullptr);
    void* shared = mmap(nullptr, sizeof(int64_t), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0);
    if (shared == MAP_FAILED) return false;
    otherProcessTime = new (shared) int64_t(Clock::utcMilliseconds());
    // The child inherits the static state, including the mark that a client has started. The
    // parent must therefore not have made its own TestGame yet if `play` makes one.
    const pid_t child = fork();
    if (child == 0) {
        const bool good = play();
        std::fflush(nullptr);
        // _exit() skips the exit handlers and static destructors, which belong to the parent.
        _exit(good ? 0 : 1);
    }
    int status = 0;
    // A status of 0 means that the child ended by itself with code 0, so a crash counts as a
    // failure, as does a failed fork.
    const bool hasSucceeded = child > 0 && waitpid(child, &status, 0) == child && status == 0;
    // Continues from the time the child reached, so that the next start of the game doesn't happen
    // before the things its files tell of.
    if (Clock::isSteppedByHand()) Clock::setUtcMilliseconds(*otherProcessTime);
    otherProcessTime = nullptr;
    munmap(shared, sizeof(int64_t));
    return hasSucceeded;
}

bool TestGame::enterGame() {
    const auto canGoOn = [this] {
        return shows("NoticeView") || shows("LoginView/guestBtn") || shows("PolicyLoginView");
    };
    if (!waitFor(canGoOn)) return false;
    // The notice lies over the login and has to be closed first. Then the same wait runs again,
    // for the screen behind it.
    if (shows("NoticeView") && !(tap("NoticeView/cover") && waitFor(canGoOn))) return false;
    if (shows("LoginView/guestBtn")) {
        if (!tap("LoginView/guestBtn") || (shows("LoginView/tips") && !tap("LoginView/selectBtn"))) return false;
        if (!waitFor("PolicyLoginView")) return false;
    }
    const auto* consent = dynamic_cast<ui::Button*>(find("PolicyLoginView/checkBoxBtn"));
    // The box may be ticked already, and another tap would clear it.
    if (!consent || (!consent->selected() && !tap("PolicyLoginView/checkBoxBtn"))) return false;
    return tap("PolicyLoginView/loginBtn") && waitFor("MainView");
}

bool TestGame::closePopup() {
    if (uiWindowManager::inst().IsOnTop("MainView")) return false;
    // The window of an opened chest is left by its own buttons: skip while it still plays, ok once
    // that button shows.
    if (shows("OpenBoxView"))
        tap(shows("OpenBoxView/okBtn") ? "OpenBoxView/okBtn" : "OpenBoxView/skipBtn");
    else
        pressBack();
    run(0.5);
    return true;
}

void TestGame::closePopups() {
    // Four quiet rounds of 0.7 seconds end the loop. After a popup, `quiet` goes to 0 and the loop
    // makes it 1, so three more quiet rounds must follow, about 2.1 seconds.
    for (int quiet = 0; quiet < 4; ++quiet) {
        run(0.7);
        if (closePopup() || !BattleMainSys::inst().MayCelebrate()) quiet = 0;
    }
}

void TestGame::closeWindows() {
    for (int quietRounds = 0; quietRounds < 2; ++quietRounds) {
        // Repeated in each round, as boxes that wait for their turn would otherwise open after the
        // windows are hidden.
        OpenBoxProxy::inst().Forget();
        // A copy, because hiding a window may change the list of children during the loop.
        const std::vector<ui::Widget*> shown = ui::Root::inst().children();
        for (ui::Widget* one : shown) {
            auto* window = dynamic_cast<ui::Window*>(one);
            // Windows up to the layer of the main frame stay open.
            if (!window || window->sortingOrder() <= static_cast<int>(Layer::Frame)) continue;
            window->Hide();
            quietRounds = 0;
        }
        run(0.3);
    }
}

void TestGame::openChests() {
    for (const std::string place :
         {"BattleMainView/n51", "BattleMainView/n52", "BattleMainView/n53", "BattleMainView/n54"}) {
        if (!shows(place + "/openBox") || !tap(place)) continue;
        waitFor("OpenBoxView", 5);
        while (shows("OpenBoxView")) closePopup();
    }
}

bool TestGame::openSettings() {
    return tap("BattleMainView/otherBtn") && tap("BattleMainView/settingBtn") && shows("SettingView");
}

void TestGame::runDebugCommands(std::initializer_list<std::string> commands) {
    for (const std::string& command : commands) {
        CG_GM_Cmd_Rqst request;
        request.command = command;
        request.Send(0);
        // Waits for the answer before the next command goes out, so they take effect in the given
        // order.
        waitFor([] { return !NetManager::inst().isQueued(CG_GM_Cmd_Rqst::wCmd); });
    }
}

std::string TestGame::saveScreenshot(const std::string& name) {
    const std::string file = std::filesystem::absolute(screenshotsFolder + "/" + name + ".png").string();
    Files::createFolders(std::filesystem::path(file).parent_path().string());
    // Normally two of three frames aren't drawn. This makes sure that the next one is, so the
    // picture shows the current state. The usual interval returns afterwards.
    Loop::setDrawInterval(1);
    Loop::frame();
    Canvas::inst().save(file);
    if (!m_options.isDrawn) Loop::setDrawInterval(drawInterval);
    return file;
}
