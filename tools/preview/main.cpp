// preview <package>[/<component>[:<controller>=<page>,<transition>@<second>,...]]... [options]: renders components of
// the UI into a PNG, from the content folder and without the game (docs/ui-packages.md).
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstring>
#include <filesystem>
#include <set>
#include <stdexcept>
#include <string>
#include <vector>

#include "engine/base/clock.h"
#include "engine/base/log.h"
#include "engine/base/loop.h"
#include "engine/device/device.h"
#include "engine/files/files.h"
#include "engine/render/canvas.h"
#include "engine/render/picture.h"
#include "engine/render/text.h"
#include "engine/toolkit/layout.h"
#include "engine/toolkit/ui.h"
#include "tools/source_dir.h"
#include "tools/uigen/layouts.h"

using namespace engine;
namespace fs = std::filesystem;

namespace {

// Draws the asked components onto one canvas and saves it. `run` parses the options, starts the
// packer in a child process and opens the device meanwhile, then waits for the packer, since
// texts, packages and pictures are read from the folder it fills. `createAll` builds the widgets
// and applies the options to them, `play` lets time pass, `layOut` gives each widget its place and
// `draw` paints them in that order. A fault that rules out a picture is thrown through `fail` and
// ends the program; a lesser one sets `failed`, so that the picture is still written but the exit
// status is 1.
const char* const usage =
    "usage: preview <package>[/<component>[:<controller>=<page>,<transition>@<second>,...]]... [options]\n"
    "  <package> alone shows all its components; <package>/<picture> shows a picture.\n"
    "  -o file.png              output file (default: preview.png)\n"
    "  --size 1080x2400         size of the components, to see them on another screen\n"
    "  --language CN            CN or TW (default: English)\n"
    "  --page controller=page   page by index or name; child/controller for a controller of a child\n"
    "  --text child=text        --icon child=ui://package/picture   --rows list=count   --value bar=percent\n"
    "                           to change only one of several components, write component:child\n"
    "  --names                  fill empty text fields with their names\n"
    "  --after 1.5              seconds that transitions play before the picture is taken (default: 1)\n"
    "  --scale 0.5              pixels per design unit (default: 1)\n"
    "  --columns 4              components in a row (default: up to 5)\n";

// One --page, --text, --icon, --rows or --value option. `kind` is the option with its dashes, and
// `target` and `value` are what stands before and after the first equals sign. `wasApplied` turns
// true once at least one component has accepted the change.
struct Change {
    std::string kind, target, value;
    bool wasApplied = false;
};

// Some values mean "not given": an empty language is English, a width of 0 keeps the components'
// own sizes, and 0 columns lets `layOut` choose.
struct Options {
    std::vector<std::string> components;
    std::vector<Change> changes;
    std::string out = "preview.png", language;
    Vec2 size;
    double after = 1;
    float scale = 1;
    int columns = 0;
    bool showsNames = false;
};

// One widget on the picture. `scale` turns its design units into pixels, and the size in `place`
// already includes it. `run` disposes of the widget after drawing.
struct PreviewItem {
    std::string name;
    ui::Widget* widget = nullptr;
    Rect place;  // on the picture, in pixels
    float scale = 1;
};

// Set by faults that still allow a picture: a failed packer, faulty layouts, or a log line that is
// more than plain output. It is never set back to false.
bool failed = false;

[[noreturn]] void fail(const std::string& text) {
    throw std::runtime_error(text);
}

// Trailing characters leave `end` before the terminator, so "12px" is refused. The test is written
// as `!(value > 0)` because NaN fails it too, along with 0 and negative numbers.
float number(const std::string& text, const std::string& option) {
    char* end = nullptr;
    const float value = std::strtof(text.c_str(), &end);
    if (text.empty() || *end || !(value > 0)) fail(option + " needs a number above 0, not \"" + text + "\"");
    return value;
}

// An argument without a leading dash is a component; an option takes the argument after it as its
// value, even if that begins with a dash. Flags without a value, such as --names, must therefore
// be handled before the value is read.
Options parseOptions(int count, char** arguments) {
    Options options;
    for (int i = 1; i < count; ++i) {
        const std::string one = arguments[i];
        if (one[0] != '-') {
            options.components.push_back(one);
            continue;
        }
        if (one == "--names") {
            options.showsNames = true;
            continue;
        }
        if (i + 1 == count) fail(one + " is unknown, or its value is missing\n" + usage);
        const std::string value = arguments[++i];
        if (one == "-o") {
            options.out = value;
        } else if (one == "--language") {
            // English has no code of its own further on: EN becomes the empty string, the same as
            // no option at all.
            options.language = value == "EN" ? "" : value;
        } else if (one == "--size") {
            // "1080x2400" is cut at index 4 into "1080" and "2400". Both halves go through
            // `number`, so "1080x" fails on its empty half.
            const size_t cross = value.find('x');
            if (cross == std::string::npos) fail("--size needs a width and a height, such as 1080x1920");
            options.size = {number(value.substr(0, cross), one), number(value.substr(cross + 1), one)};
        } else if (one == "--after") {
            options.after = number(value, one);
        } else if (one == "--scale") {
            options.scale = number(value, one);
        } else if (one == "--columns") {
            // The fraction is cut off: 4.7 gives 4 columns, and 0.5 gives 0, which leaves the
            // choice to `layOut`.
            options.columns = static_cast<int>(number(value, one));
        } else if (one == "--page" || one == "--text" || one == "--icon" || one == "--rows" || one == "--value") {
            // Only the first equals sign splits, so a text may contain more of them: "title=a=b"
            // sets the child title to "a=b".
            const size_t equals = value.find('=');
            if (equals == std::string::npos) fail(one + " needs a name and a value, such as title=Hello");
            options.changes.push_back({one, value.substr(0, equals), value.substr(equals + 1)});
        } else {
            fail("unknown option " + one + "\n" + usage);
        }
    }
    if (options.components.empty()) fail(usage);
    return options;
}

// Starts `pack`, which updates the atlases and copies layouts and texts.
pid_t startPacking(const fs::path& program, const std::string& content) {
    // Returns at once with the child's id, or with -1 if no process could be made; `finishPacking`
    // handles both. If `execl` returns, it has failed, and the child must leave through `_exit`: a
    // normal exit would run the parent's exit handlers and flush its copied buffers a second time.
    const pid_t child = fork();
    if (child == 0) {
        execl(program.c_str(), program.c_str(), (sourceDir() + "/content").c_str(), content.c_str(), nullptr);
        std::perror(program.c_str());
        _exit(127);
    }
    return child;
}

// A nonzero status covers an error code as well as an end by a signal. Neither stops the preview,
// which goes on with what the content folder holds.
void finishPacking(pid_t child) {
    int status = 0;
    if (child < 0 || waitpid(child, &status, 0) != child || status != 0) failed = true;
}

// Reports the faults in layouts that would stop the build.
void checkLayouts(const std::vector<std::string>& shown) {
    // Reads and checks the layouts of the source folder, not the packed ones, so it can run while
    // the packer is still working. All are read, but only the packages on the command line are
    // reported.
    Layouts layouts;
    layouts.read(sourceDir() + "/content/ui");
    check(layouts, sourceDir() + "/content/pictures");
    std::set<std::string> packages;
    // "Shop/Box:state=1" and "Shop:state=1" both give "Shop", and the set keeps it once.
    for (const std::string& one : shown) packages.insert(one.substr(0, one.find_first_of("/:")));
    // `report` stands on the left of `||` so that it is called for each package, even after one
    // has failed.
    for (const std::string& package : packages) failed = !layouts.report(package) || failed;
}

// Both languages with a table use the same face name, so only its definition differs. Any other
// code gets the English font first and then fails unless a table of texts exists for it. The table
// lies in the content folder, so the packer must have finished.
void setLanguage(const std::string& language) {
    // The fonts that the game uses.
    Fonts::define("face", {language == "CN"   ? "NotoSansCJK-Bold.ttc#2"
                           : language == "TW" ? "NotoSansCJK-Bold.ttc#3"
                                              : "Quicksand-Bold.ttf"});
    Fonts::setDefault("face");
    Fonts::setLanguage(language == "CN" ? "zh-Hans" : language == "TW" ? "zh-Hant" : "en");
    if (language.empty()) return;
    const auto texts = loadTextAsset("Config/" + language + "_ui_string");
    if (!texts) fail("there are no texts for the language " + language);
    ui::Package::setStrings(*texts);
}

// Shows the names of text fields that are empty in the layout, because the game fills them in.
void showNames(ui::Component* component) {
    // Goes down through nested components. `createAll` calls it after the changes, so a text set
    // with --text is kept and only fields that are still empty get their names. Input fields are
    // left out.
    for (ui::Widget* child : component->children()) {
        auto* text = dynamic_cast<ui::TextField*>(child);
        if (text && text->text().empty() && !dynamic_cast<ui::InputField*>(child))
            text->setText(text->name);
        else if (auto* inner = dynamic_cast<ui::Component*>(child))
            showNames(inner);
    }
}

// Freezes a transition at a moment. "attack@0.24" is the transition "attack" after 0.24 seconds. Returns false if there
// is no such transition.
bool freezeTransition(ui::Component* component, const std::string& moment) {
    const size_t at = moment.find('@');
    ui::Transition* transition = component->transition(moment.substr(0, at));
    if (!transition) return false;
    const double second = std::strtod(moment.c_str() + at + 1, nullptr);
    // The same second is passed as start and end, so the transition stands at that moment while
    // `play` moves the clock on.
    transition->play({}, 1, 0, second, second);
    return true;
}

// Returns false if the component lacks the child, controller or page that the change names.
bool apply(ui::Component* component, const Change& change) {
    // False means "not found here", which the caller may accept, since another component can still
    // take the change. A malformed number for --value or --rows is thrown by `number` instead and
    // ends the program.
    if (change.kind == "--page") {
        // The last slash splits the path from the controller: "list/item/state" means the
        // controller "state" of the child "list/item". If that child is missing or is no
        // component, `owner` is null and the change is refused.
        const size_t slash = change.target.rfind('/');
        auto* owner = slash == std::string::npos
                          ? component
                          : dynamic_cast<ui::Component*>(component->childByPath(change.target.substr(0, slash)));
        ui::Controller* controller =
            owner ? owner->controller(change.target.substr(slash == std::string::npos ? 0 : slash + 1)) : nullptr;
        if (!controller) return false;
        // Names go before indexes, so a page named "1" is chosen over the page at index 1.
        if (controller->hasPage(change.value)) {
            controller->setSelectedPage(change.value);
            return true;
        }
        char* end = nullptr;
        // An index must be a whole number within range: with three pages, "0" to "2" are accepted,
        // while "3", "-1" and "2a" are not.
        const long page = std::strtol(change.value.c_str(), &end, 10);
        if (change.value.empty() || *end || page < 0 || page >= controller->pageCount()) return false;
        controller->setSelectedIndex(static_cast<int>(page));
        return true;
    }
    ui::Widget* child = component->childByPath(change.target);
    if (!child) return false;
    if (change.kind == "--text") {
        child->setText(change.value);
    } else if (change.kind == "--icon") {
        child->setIcon(change.value);
    } else if (change.kind == "--value") {
        auto* bar = dynamic_cast<ui::ProgressBar*>(child);
        if (!bar) return false;
        bar->setValue(number(change.value, change.kind));
    } else {
        // What remains is --rows, since `parseOptions` lets no other kind through.
        auto* list = dynamic_cast<ui::List*>(child);
        if (!list) return false;
        list->setNumItems(static_cast<int>(number(change.value, change.kind)));
    }
    return true;
}

// Turns each argument into one item, or into one for each component if only a package is given. It
// takes the options as mutable because it marks which changes were applied.
std::vector<PreviewItem> createAll(Options& options) {
    std::vector<PreviewItem> all;
    for (const std::string& given : options.components) {
        const std::string path = given.substr(0, given.find(':'));
        const std::string packageName = path.substr(0, path.find('/'));
        // Some folders, such as those of the battle, hold only pictures and no package.
        if (path != packageName && !Files::exists(Files::contentFolder() + "/ui/" + packageName + "/package.xml") &&
            Pictures::has(packageName, path.substr(packageName.size() + 1))) {
            auto* image = new ui::Image;
            image->setPicture(path);
            all.push_back({path.substr(packageName.size() + 1), image});
            continue;
        }
        const ui::Package* package = ui::Package::add(packageName);
        if (!package) fail("there is no package " + packageName);
        std::vector<std::string> names;
        if (path.find('/') != std::string::npos) {
            names.push_back(path.substr(path.find('/') + 1));
            // Components go before pictures of the same name. A picture skips the rest of the
            // loop, so the size, the states and the changes don't touch it.
            if (!package->component(names[0])) {
                if (!Pictures::has(packageName, names[0])) fail("there is no component or picture " + path);
                all.push_back({names[0], ui::Package::createObjectFromUrl(path)});
                continue;
            }
        } else {
            for (const auto& item : package->components()) names.push_back(item->name);
        }
        for (const std::string& name : names) {
            ui::Component* component = ui::Package::createObject(packageName, name);
            ui::Root::inst().addChild(component);
            if (options.size.x > 0) component->setSize(options.size.x, options.size.y);
            for (size_t at = path.size(); at < given.size();) {
                const size_t end = std::min(given.find(',', at + 1), given.size());
                const std::string page = given.substr(at + 1, end - at - 1);
                // Without an equals sign the split falls on the last character. That keeps `equals
                // + 1` within the text, where `substr` would otherwise throw, and leaves the value
                // empty.
                const size_t equals = std::min(page.find('='), page.size() - 1);
                if (page.find('@') != std::string::npos
                        ? !freezeTransition(component, page)
                        : !apply(component, {"--page", page.substr(0, equals), page.substr(equals + 1)}))
                    fail(path + " has no page " + page);
                at = end;
            }
            for (Change& change : options.changes) {
                // In "MsgBox:title", only the component MsgBox is changed.
                Change childChange = change;
                if (const size_t colon = childChange.target.find(':'); colon != std::string::npos) {
                    if (childChange.target.substr(0, colon) != name) continue;
                    childChange.target.erase(0, colon + 1);
                }
                // `apply` stands first so that it runs for each component, even when an earlier
                // one has already taken the change. One that accepts it is enough.
                change.wasApplied = apply(component, childChange) || change.wasApplied;
            }
            if (options.showsNames) showNames(component);
            // The states are part of the label, which tells several views of one component apart.
            all.push_back({name + given.substr(path.size()), component});
        }
    }
    // This can be judged only after all components are made. It catches misspelt names, which
    // would otherwise give an unchanged picture without a word.
    for (const Change& change : options.changes)
        if (!change.wasApplied)
            fail(change.kind == "--page" ? "there is no controller " + change.target + " with a page " + change.value
                                         : "there is no child " + change.target);
    return all;
}

// `run` has set the clock to steps of 1/30 second, so the default of one second takes about 30
// rounds, however long each takes to compute. Layout is raised last, after the phases that may
// move or resize widgets, and destroyed objects are freed once no phase is running.
void play(double seconds) {
    for (const double end = Clock::sinceStart() + seconds; Clock::sinceStart() < end;) {
        Clock::nextFrame();
        for (const Phase phase : {Phase::Behaviours, Phase::Routines, Phase::Tweens, Phase::Layout})
            Loop::at(phase).raise();
        Object::freeDestroyed();
    }
}

// In pixels at a scale of 1: the width of a column, the space between cells, and the height kept
// for a name below each.
constexpr float cell = 340, gap = 24, label = 40;

// Sets where each component is drawn, and returns the size of the picture. One component fills it; several stand in
// rows and are scaled down if they are large.
Vec2 layOut(std::vector<PreviewItem>& all, const Options& options) {
    if (all.size() == 1) {
        const ui::Widget* only = all[0].widget;
        // A margin, since small components may draw beyond their edges.
        const float margin = only->width() >= 1080 ? 0 : gap;
        all[0].scale = options.scale;
        all[0].place = {margin, margin, only->width() * options.scale, only->height() * options.scale};
        return {all[0].place.width + 2 * margin, all[0].place.height + 2 * margin};
    }
    // Sort by height, so that components in a row are about equally high.
    for (PreviewItem& one : all) {
        // At least 1, because a component may have no size and the next line divides by it.
        const float width = std::max(1.f, one.widget->width()), height = std::max(1.f, one.widget->height());
        // Fits the item into 340 by 612 without enlarging it. At 1080x1920 the factors are 0.315
        // and 0.319; the smaller one wins and gives about 340 by 604.
        one.scale = std::min({1.f, cell / width, 1.8f * cell / height});
        one.place = {0, 0, width * one.scale, height * one.scale};
    }
    // Components of equal height keep the order in which they were made. The vector itself is
    // reordered, and `draw` follows it.
    std::ranges::stable_sort(all, {}, [](const PreviewItem& one) { return one.place.height; });
    const int columns = options.columns ? options.columns : std::min(5, static_cast<int>(all.size()));
    float y = gap, rowHeight = 0;
    for (size_t i = 0; i < all.size(); ++i) {
        const auto column = static_cast<float>(i % static_cast<size_t>(columns));
        // A new row starts below the tallest item of the last one: after a first row of height
        // 604, `y` goes from 24 to 24 + 604 + 40 + 24 = 692.
        if (column == 0 && i > 0) {
            y += rowHeight + label + gap;
            rowHeight = 0;
        }
        // Centres the item in its column: with a width of 200 in column 1, x is 24 + 364 + 70 =
        // 458.
        all[i].place.x = gap + column * (cell + gap) + (cell - all[i].place.width) / 2;
        all[i].place.y = y;
        rowHeight = std::max(rowHeight, all[i].place.height);
    }
    // The rows were computed at a scale of 1. Multiplying everything here, and the returned size
    // below, keeps the gaps in proportion.
    for (PreviewItem& one : all) {
        one.place = {one.place.x * options.scale, one.place.y * options.scale, one.place.width * options.scale,
                     one.place.height * options.scale};
        one.scale *= options.scale;
    }
    return Vec2{gap + static_cast<float>(columns) * (cell + gap), y + rowHeight + label + gap} * options.scale;
}

void draw(const std::vector<PreviewItem>& all, Vec2 size, const Options& options) {
    Canvas& canvas = Canvas::inst();
    // Rounded up, so that a fraction of a pixel at the edge isn't cut off.
    canvas.begin(static_cast<int>(std::ceil(size.x)), static_cast<int>(std::ceil(size.y)), Color::rgb(0x9cc4d8));
    for (const PreviewItem& one : all) {
        const Affine place = Affine::translation(one.place.x, one.place.y) * Affine::scaling(one.scale, one.scale);
        // Full-width components are clipped to their place, so that what they keep outside the
        // screen doesn't cover their neighbours. Smaller ones may draw past their edges.
        const bool wholeScreen = one.widget->width() >= 1080;
        canvas.setTransform({});
        if (all.size() > 1) canvas.rectangle(one.place, Color::rgb(0x8ab6cc), 8);
        if (wholeScreen) canvas.pushClip(one.place);
        ui::Root::drawWidget(one.widget, canvas, place);
        // The clip and the label are given in pixels of the picture, so the transform is reset
        // after the widget is drawn.
        canvas.setTransform({});
        if (wholeScreen) canvas.popClip();
        if (all.size() == 1) break;
        TextStyle style;
        style.size = 22 * options.scale;
        style.color = Color::rgb(0x1f3263);
        TextBlock name;
        name.set({{one.name, style}}, 0, TextAlign::Left);
        // A name wider than its column is set again in a smaller size: 400 pixels where 364 fit
        // turn size 22 into about 20.
        if (const float maxWidth = (cell + gap) * options.scale; name.width() > maxWidth) {
            style.size *= maxWidth / name.width();
            name.set({{one.name, style}}, 0, TextAlign::Left);
        }
        canvas.setMaterial({});
        canvas.text(name, {one.place.x + (one.place.width - name.width()) / 2, one.place.y + one.place.height + 6});
    }
    canvas.end();
    if (!canvas.save(options.out)) fail(options.out + " can't be written");
}

void run(int count, char** arguments) {
    Options options = parseOptions(count, arguments);
    // Taken from the program's own place, so it works from any current folder: `pack` lies beside
    // it, and the content folder beside the folder of both.
    const fs::path build = fs::read_symlink("/proc/self/exe").parent_path();
    const std::string content = (build.parent_path() / "content").string();
    const pid_t packing = startPacking(build / "pack", content);

    Log::setQuiet(true);
    // Listens before anything is loaded, so that warnings and errors from loading count as well.
    Action<const LogLine&> listen([](const LogLine& line) {
        if (line.type != LogType::Log) failed = true;
    });
    Log::lines().add(listen);
    Files::setContentFolder(content);
    Clock::stepByHand(1.0 / 30);
    if (!Device::open({"preview", 1080, 1920, true})) fail("no OpenGL ES context could be created");
    checkLayouts(options.components);
    finishPacking(packing);
    setLanguage(options.language);
    ui::Root::start();

    std::vector<PreviewItem> all = createAll(options);
    play(options.after);
    // The arguments are evaluated before `draw` begins, and `all` is passed by reference, so it
    // sees the order and places that `layOut` has set.
    draw(all, layOut(all, options), options);
    // Widgets go before the root, and what they leave behind is freed while the device is still
    // open.
    for (const PreviewItem& one : all) one.widget->dispose();
    ui::Root::end();
    Object::freeDestroyed();
    Device::close();
}

}  // namespace

// After an exception, widgets and the device may still exist, so `_exit` leaves without running
// static destructors. It flushes nothing either, hence the explicit flush.
int main(int count, char** arguments) {
    try {
        run(count, arguments);
    } catch (const std::exception& error) {
        std::fprintf(stderr, "%s\n", error.what());
        std::fflush(stderr);
        _exit(1);
    }
    return failed ? 1 : 0;
}
