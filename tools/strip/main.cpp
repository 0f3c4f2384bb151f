// strip <effect>... [options]: draws effects as strips of pictures, a row an effect, straight from the content folder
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

const char* const usage =
    "usage: strip <effect>... [options]\n"
    "  -o file.png    where the picture goes (strip.png)\n"
    "  --seconds 1    how much of each effect is shown\n"
    "  --frames 8     in so many pictures\n"
    "  --fly 5        units that the effect has flown to the right at the end\n"
    "  --scale 1      what code scales it by\n"
    "  --on heroes/20004  a figure stands there; effects named buff_ begin at its feet, as in a battle\n"
    "  --night        on a dark board\n";

struct Options {
    std::vector<std::string> effects;
    std::string out = "strip.png", figure;
    float seconds = 1, fly = 0, scale = 1;
    int frames = 8;
    bool night = false;
};

Options read(int count, char** arguments) {
    Options options;
    for (int i = 1; i < count; ++i) {
        const std::string one = arguments[i];
        if (one[0] != '-') {
            options.effects.push_back(one);
            continue;
        }
        if (one == "--night") {
            options.night = true;
            continue;
        }
        if (i + 1 == count) throw std::runtime_error(usage);
        const char* value = arguments[++i];
        if (one == "-o")
            options.out = value;
        else if (one == "--on")
            options.figure = value;
        else if (one == "--seconds")
            options.seconds = std::strtof(value, nullptr);
        else if (one == "--frames")
            options.frames = std::atoi(value);
        else if (one == "--fly")
            options.fly = std::strtof(value, nullptr);
        else if (one == "--scale")
            options.scale = std::strtof(value, nullptr);
        else
            throw std::runtime_error(usage);
    }
    if (options.effects.empty() || options.frames < 1 || !(options.seconds > 0)) throw std::runtime_error(usage);
    return options;
}

// Atlases and effect files as they are now.
void pack(const std::string& content) {
    const fs::path program = fs::read_symlink("/proc/self/exe").parent_path() / "pack";
    const pid_t child = fork();
    if (child == 0) {
        execl(program.c_str(), program.c_str(), (sourceDir() + "/content").c_str(), content.c_str(), nullptr);
        _exit(127);
    }
    int status = 0;
    if (child < 0 || waitpid(child, &status, 0) != child || status != 0)
        throw std::runtime_error("the content can't be packed");
}

int particlesBelow(Node* node) {
    int count = 0;
    for (Behaviour* one : node->behaviours())
        if (auto* particles = dynamic_cast<ParticleSystem*>(one)) count += particles->particleCount();
    for (Node* child : node->children()) count += particlesBelow(child);
    return count;
}

constexpr float unit = 65, cellWidth = 3.6f * unit, cellHeight = 3.6f * unit, label = 26;

void write(const std::string& text, Vec2 at, Color color) {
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
    if (!Device::open({"strip", 1080, 1920, true})) throw std::runtime_error("nothing can be drawn here");
    Fonts::define("face", {"Quicksand-Bold.ttf"});
    Fonts::setDefault("face");
    ui::Root::start();
    // Where the feet of a figure stand in its cell.
    constexpr Vec3 feet{0, -0.75f, 0};
    Node* figure = options.figure.empty() ? nullptr : Templates::make(options.figure);
    if (figure) figure->setLocalPosition(feet);

    // Each picture is an effect of its own, begun so much earlier than the next one.
    std::vector<std::vector<Node*>> rows;
    for (const std::string& name : options.effects) {
        rows.emplace_back();
        for (int i = 0; i < options.frames; ++i) {
            Node* effect = Effects::create(name);
            effect->setLocalScale({options.scale, options.scale, options.scale});
            if (options.fly > 0) effect->setLocalEuler({0, 90, 0});
            effect->setActive(false);
            rows.back().push_back(effect);
        }
    }
    const double start = Clock::sinceStart(), step = options.seconds / static_cast<float>(options.frames);
    std::vector<int> most(rows.size());
    for (double now = 0; now < options.seconds; now = Clock::sinceStart() - start) {
        for (size_t row = 0; row < rows.size(); ++row) {
            for (int i = 0; i < options.frames; ++i) {
                Node* effect = rows[row][static_cast<size_t>(i)];
                const double age = now - (options.seconds - step * (i + 1));
                if (age < 0) continue;
                effect->setActive(true);
                effect->setLocalPosition({options.fly * static_cast<float>(age / options.seconds), 0, 0});
            }
            most[row] = std::max(most[row], particlesBelow(rows[row].back()));
        }
        Clock::nextFrame();
        for (const Phase phase : {Phase::Behaviours, Phase::Tweens, Phase::Layout}) Loop::at(phase).raise();
    }

    Canvas& canvas = Canvas::inst();
    canvas.begin(static_cast<int>(cellWidth * static_cast<float>(options.frames)),
                 static_cast<int>((cellHeight + label) * static_cast<float>(rows.size())),
                 Color::rgb(options.night ? 0x565689 : 0xd9e6ab));
    for (size_t row = 0; row < rows.size(); ++row) {
        const float y = (cellHeight + label) * static_cast<float>(row);
        for (size_t i = 0; i < rows[row].size(); ++i) {
            const float x = cellWidth * static_cast<float>(i);
            canvas.setTransform({});
            // A cell of the board.
            canvas.rectangle({x + 0.6f * unit, y + label + 0.75f * unit, 2.4f * unit, 2.1f * unit},
                             Color::rgb(options.night ? 0x65669a : 0xebf3cb), 20);
            canvas.pushClip({x + 2, y, cellWidth - 4, cellHeight + label});
            const Affine cell =
                Affine::translation(x + cellWidth / 2, y + label + cellHeight / 2) * Affine::scaling(unit, -unit);
            drawNode(figure, canvas, cell);
            const Vec3 start = options.effects[row].starts_with("buff_") && figure ? feet : Vec3{};
            drawNode(rows[row][i], canvas,
                     cell * Affine::translation(start.x - rows[row][i]->localPosition().x, start.y));
            canvas.setTransform({});
            canvas.popClip();
        }
        write(options.effects[row] + "  (up to " + std::to_string(most[row]) + " particles)", {8, y + 2},
              Color::rgb(options.night ? 0xffffff : 0x3b2b52));
    }
    canvas.end();
    if (!canvas.save(options.out)) throw std::runtime_error(options.out + " can't be written");
    Node::destroyAll();
    ui::Root::end();
    Object::releaseDestroyed();
    Device::close();
}

}  // namespace

int main(int count, char** arguments) {
    try {
        run(read(count, arguments));
    } catch (const std::exception& error) {
        std::fprintf(stderr, "%s\n", error.what());
        return 1;
    }
    return 0;
}
