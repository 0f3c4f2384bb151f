// strip <effect>... [options]: renders effects as rows of frames, one row for each effect, from the content folder
// (docs/effects.md).
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <stdexcept>
#include <string>
#include <vector>

#include "engine/base/clock.h"
#include "engine/base/log.h"
#include "engine/base/loop.h"
#include "engine/device/device.h"
#include "engine/files/files.h"
#include "engine/render/canvas.h"
#include "engine/render/text.h"
#include "engine/scene/node.h"
#include "engine/scene/particles.h"
#include "engine/scene/renderer.h"
#include "engine/scene/templates.h"
#include "engine/toolkit/root.h"
#include "tools/source_dir.h"

using namespace engine;
namespace fs = std::filesystem;

namespace {

// Shows how effects develop over time in a single picture. `run` packs the content and makes one
// copy of the effect for each frame, then starts the copies one after another while it steps the
// clock. When the time is over, each copy has reached a different age, and all are drawn once, the
// youngest at the left. Errors are thrown and end the program with status 1.
const char* const usage =
    "usage: strip <effect>... [options]\n"
    "  -o file.png        output file (default: strip.png)\n"
    "  --seconds 1        how many seconds of each effect are shown\n"
    "  --frames 8         number of frames in a row\n"
    "  --fly 5            the effect moves so many units to the right, as a missile does\n"
    "  --scale 1          scale of the effect, if the game's code sets one\n"
    "  --on heroes/20004  also draws this figure; effects named buff_ begin at its feet, as in a battle\n"
    "  --night            uses a dark board\n";

// An empty `figure` means that none is drawn, and a `fly` of 0 keeps the effects in place.
struct Options {
    std::vector<std::string> effects;
    std::string out = "strip.png", figure;
    float seconds = 1, fly = 0, scale = 1;
    int frames = 8;
    bool isDark = false;
};

// Text that isn't a number is read as 0, which the check at the end refuses for --frames and
// --seconds. --night takes no value, so it is handled before the next argument is read.
Options parseOptions(int count, char** arguments) {
    Options options;
    for (int i = 1; i < count; ++i) {
        const std::string option = arguments[i];
        if (option[0] != '-') {
            options.effects.push_back(option);
            continue;
        }
        if (option == "--night") {
            options.isDark = true;
            continue;
        }
        if (i + 1 == count) throw std::runtime_error(usage);
        const char* value = arguments[++i];
        if (option == "-o")
            options.out = value;
        else if (option == "--on")
            options.figure = value;
        else if (option == "--seconds")
            options.seconds = std::strtof(value, nullptr);
        else if (option == "--frames")
            options.frames = std::atoi(value);
        else if (option == "--fly")
            options.fly = std::strtof(value, nullptr);
        else if (option == "--scale")
            options.scale = std::strtof(value, nullptr);
        else
            throw std::runtime_error(usage);
    }
    if (options.effects.empty() || options.frames < 1 || !(options.seconds > 0)) throw std::runtime_error(usage);
    return options;
}

// Updates the packed atlases and effect files.
void pack(const std::string& content) {
    // Waits for the packer to end, because effects and fonts are loaded from its output next.
    // Unlike in the preview, a failure here stops the program.
    const fs::path program = fs::read_symlink("/proc/self/exe").parent_path() / "pack";
    const pid_t child = fork();
    if (child == 0) {
        execl(program.c_str(), program.c_str(), (sourceDir() + "/content").c_str(), content.c_str(), nullptr);
        _exit(127);
    }
    int status = 0;
    if (child < 0 || waitpid(child, &status, 0) != child || status != 0)
        throw std::runtime_error("packing the content failed");
}

// Counts the particles of the node and of all nodes below it, since one effect may consist of
// several systems.
int countParticles(Node* node) {
    int count = 0;
    for (Behaviour* option : node->behaviours())
        if (auto* particles = dynamic_cast<ParticleSystem*>(option)) count += particles->particleCount();
    for (Node* child : node->children()) count += countParticles(child);
    return count;
}

// `unit` is the number of pixels for one unit of the scene, so a cell is 234 pixels wide and high,
// with 26 more above it for the label.
constexpr float unit = 65, cellWidth = 3.6f * unit, cellHeight = 3.6f * unit, label = 26;

void drawLabel(const std::string& text, Vec2 at, Color color) {
    TextStyle style;
    style.size = 18;
    style.color = color;
    TextBlock block;
    block.set({{text, style}}, 0, TextAlign::Left);
    Canvas::inst().setTransform({});
    Canvas::inst().text(block, at);
}

void run(const Options& options) {
    const std::string content = (fs::read_symlink("/proc/self/exe").parent_path().parent_path() / "content").string();
    pack(content);
    Files::setContentFolder(content);
    Clock::stepByHand(1.0 / 60);
    if (!Device::open({"strip", 1080, 1920, true})) throw std::runtime_error("no OpenGL ES context could be created");
    Fonts::define("face", {"Quicksand-Bold.ttf"});
    Fonts::setDefault("face");
    ui::Root::start();
    // Where a figure's feet are in its cell.
    constexpr Vec3 feet{0, -0.75f, 0};
    // A single figure serves all cells: the same node is drawn again in each.
    Node* figure = options.figure.empty() ? nullptr : Templates::make(options.figure);
    if (figure) figure->setLocalPosition(feet);

    // Each frame shows its own copy of the effect. The copies start one after another, so that at the end each has
    // another age.
    std::vector<std::vector<Node*>> rows;
    for (const std::string& name : options.effects) {
        rows.emplace_back();
        for (int i = 0; i < options.frames; ++i) {
            Node* effect = Effects::create(name);
            effect->setLocalScale({options.scale, options.scale, options.scale});
            // Turned about the vertical axis, since a flying effect moves along x.
            if (options.fly > 0) effect->setLocalEuler({0, 90, 0});
            // Asleep until its turn in the loop below, so that its age counts from there.
            effect->setActive(false);
            rows.back().push_back(effect);
        }
    }
    const double start = Clock::sinceStart(), step = options.seconds / static_cast<float>(options.frames);
    std::vector<int> most(rows.size());
    // The time is read from the stepped clock, so each round adds 1/60 second, whatever the speed
    // of the machine.
    for (double now = 0; now < options.seconds; now = Clock::sinceStart() - start) {
        for (size_t row = 0; row < rows.size(); ++row) {
            for (int i = 0; i < options.frames; ++i) {
                Node* effect = rows[row][static_cast<size_t>(i)];
                // Copy i starts at `seconds - step * (i + 1)`. With 1 second and 8 frames, copy 0
                // starts at 0.875 and ends at an age of about 0.125, while copy 7 starts at 0 and
                // lives through the whole second. A negative age means that its turn hasn't come.
                const double age = now - (options.seconds - step * (i + 1));
                if (age < 0) continue;
                effect->setActive(true);
                // Set before the frame is advanced, so particles are emitted from the new place.
                // With --fly 5 and 1 second, the effect is at 2.5 after half a second.
                effect->setLocalPosition({options.fly * static_cast<float>(age / options.seconds), 0, 0});
            }
            // The last copy is the oldest and runs the whole time, so its peak is the peak of the
            // row.
            most[row] = std::max(most[row], countParticles(rows[row].back()));
        }
        Clock::nextFrame();
        for (const Phase phase : {Phase::Behaviours, Phase::Tweens, Phase::Layout}) Loop::at(phase).raise();
    }

    Canvas& canvas = Canvas::inst();
    // Eight frames make 1872 pixels in width, and each row takes 260 in height.
    canvas.begin(static_cast<int>(cellWidth * static_cast<float>(options.frames)),
                 static_cast<int>((cellHeight + label) * static_cast<float>(rows.size())),
                 Color::rgb(options.isDark ? 0x565689 : 0xd9e6ab));
    for (size_t row = 0; row < rows.size(); ++row) {
        const float y = (cellHeight + label) * static_cast<float>(row);
        for (size_t i = 0; i < rows[row].size(); ++i) {
            const float x = cellWidth * static_cast<float>(i);
            canvas.setTransform({});
            // The background looks like a cell of the board.
            canvas.rectangle({x + 0.6f * unit, y + label + 0.75f * unit, 2.4f * unit, 2.1f * unit},
                             Color::rgb(options.isDark ? 0x65669a : 0xebf3cb), 20);
            // Keeps wide effects out of the neighbouring cells, with 2 pixels to spare on each
            // side.
            canvas.pushClip({x + 2, y, cellWidth - 4, cellHeight + label});
            // Puts the origin in the middle of the cell. The negative scale turns y upwards, as
            // the scene has it, while the canvas counts downwards.
            const Affine cell =
                Affine::translation(x + cellWidth / 2, y + label + cellHeight / 2) * Affine::scaling(unit, -unit);
            drawNode(figure, canvas, cell);
            const Vec3 start = options.effects[row].starts_with("buff_") && figure ? feet : Vec3{};
            // Takes the distance flown back out, so that the effect stays in the middle of its
            // cell: 5 units are 325 pixels, more than a cell is wide.
            drawNode(rows[row][i], canvas,
                     cell * Affine::translation(start.x - rows[row][i]->localPosition().x, start.y));
            canvas.setTransform({});
            canvas.popClip();
        }
        drawLabel(options.effects[row] + "  (up to " + std::to_string(most[row]) + " particles)", {8, y + 2},
                  Color::rgb(options.isDark ? 0xffffff : 0x3b2b52));
    }
    canvas.end();
    if (!canvas.save(options.out)) throw std::runtime_error(options.out + " can't be written");
    // Nodes and the root are destroyed first, and their objects freed while the device is still
    // open.
    Node::destroyAll();
    ui::Root::end();
    Object::freeDestroyed();
    Device::close();
}

}  // namespace

int main(int count, char** arguments) {
    try {
        run(parseOptions(count, arguments));
    } catch (const std::exception& error) {
        std::fprintf(stderr, "%s\n", error.what());
        return 1;
    }
    return 0;
}
