// pack <content folder> <output folder>: converts the files that designers edit to those that the game reads. The
// drawings of each folder become one atlas, sound recipes are rendered, and the rest is copied. Only files that have
// changed are updated.
#include <SDL.h>
#include <SDL_image.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>
#include <algorithm>
#include <atomic>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <functional>
#include <map>
#include <pugixml.hpp>
#include <set>
#include <sstream>
#include <string>
#include <thread>
#include <vector>

#include "tools/pack/atomic_file.h"
#include "tools/pack/figures.h"
#include "tools/pack/page.h"
#include "tools/pack/synth.h"

namespace fs = std::filesystem;

namespace {

// The game loads whole pages, so they are small. A larger picture gets its own page.
constexpr int pageSize = 1024, largestPage = 2048;
// Pixels around each picture that repeat its edge, so that scaling doesn't mix in colours of its neighbours.
constexpr int border = 2;

struct Drawing {
    fs::path source, image;
    std::string name;
    float width = 0, height = 0;  // design units
    std::string borders;  // left, top, right, bottom: margins that keep their size when the picture is stretched
    SDL_Surface* pixels = nullptr;
    int page = 0, x = 0, y = 0;
};

std::atomic<bool> failed = false;

void reportFault(const fs::path& file, const std::string& text) {
    std::fprintf(stderr, "%s: %s\n", file.c_str(), text.c_str());
    failed = true;
}

bool isNewer(const fs::path& source, const fs::path& made) {
    return !fs::exists(made) || lastChange(source) > fs::last_write_time(made);
}

void copyAtomically(const fs::path& from, const fs::path& to) {
    writeAtomically(
        to, [&](const fs::path& aside) { return fs::copy_file(from, aside, fs::copy_options::overwrite_existing); });
}

bool run(const std::vector<std::string>& command) {
    std::vector<char*> arguments;
    for (const std::string& one : command) arguments.push_back(const_cast<char*>(one.c_str()));
    arguments.push_back(nullptr);
    pid_t child = 0;
    int status = 0;
    return posix_spawnp(&child, arguments[0], nullptr, nullptr, arguments.data(), environ) == 0 &&
           waitpid(child, &status, 0) == child && status == 0;
}

// The renderer gives no error for SVG features that it doesn't know, but an empty picture.
bool isEmpty(SDL_Surface* pixels) {
    for (int y = 0; y < pixels->h; ++y) {
        const auto* row = static_cast<const Uint8*>(pixels->pixels) + y * pixels->pitch;
        for (int x = 0; x < pixels->w; ++x)
            if (row[x * 4 + 3] > 0) return false;
    }
    return true;
}

SDL_Surface* load(const fs::path& file) {
    SDL_Surface* read = IMG_Load(file.c_str());
    if (!read) return nullptr;
    SDL_Surface* converted = SDL_ConvertSurfaceFormat(read, SDL_PIXELFORMAT_RGBA32, 0);
    SDL_FreeSurface(read);
    return converted;
}

// Reports a faulty drawing and deletes its image, so that the next build tries it again.
void rejectDrawing(Drawing& one, const std::string& text) {
    reportFault(one.source, text);
    fs::remove(one.image);
    SDL_FreeSurface(one.pixels);
    one.pixels = nullptr;
}

void renderDrawing(Drawing& one) {
    if (one.source.extension() == ".svg") {
        pugi::xml_document document;
        if (!document.load_file(one.source.c_str())) return rejectDrawing(one, "is not valid XML");
        const pugi::xml_node root = document.document_element();
        one.width = root.attribute("width").as_float();
        one.height = root.attribute("height").as_float();
        one.borders = root.attribute("data-borders").value();
        if (one.width <= 0 || one.height <= 0) return rejectDrawing(one, "needs a width and a height");
        // Blurred backgrounds can be rendered smaller than they are shown.
        const std::string scale = root.attribute("data-scale").as_string("1");
        const auto render = [&](const fs::path& to) {
            return run({"rsvg-convert", "-z", scale, "-o", to.string(), one.source.string()});
        };
        if (isNewer(one.source, one.image) && !writeAtomically(one.image, render))
            return rejectDrawing(one, "can't be rendered by rsvg-convert");
    } else if (isNewer(one.source, one.image)) {
        copyAtomically(one.source, one.image);
    }
    one.pixels = load(one.image);
    if (!one.pixels || isEmpty(one.pixels))
        return rejectDrawing(one, "is empty, or uses SVG features that rsvg-convert doesn't know");
    if (std::max(one.pixels->w, one.pixels->h) + 2 * border > largestPage)
        return rejectDrawing(one, "is larger than the largest page of an atlas");
    if (one.width == 0) {
        one.width = static_cast<float>(one.pixels->w);
        one.height = static_cast<float>(one.pixels->h);
    }
}

// Calls `work` for all items, on all cores.
template <class T>
void runInParallel(std::vector<T>& items, void (*work)(T&)) {
    std::atomic<size_t> next = 0;
    std::vector<std::thread> workers;
    for (unsigned i = 0; i < std::max(2u, std::thread::hardware_concurrency()); ++i)
        workers.emplace_back([&] {
            for (size_t at = next++; at < items.size(); at = next++) work(items[at]);
        });
    for (std::thread& one : workers) one.join();
}

struct Recipe {
    fs::path source, wav;
};

void renderRecipe(Recipe& one) {
    try {
        const auto render = [&](const fs::path& to) { return renderSound(one.source, to); };
        if (!writeAtomically(one.wav, render)) reportFault(one.wav, "can't be written");
    } catch (const std::exception& error) {
        reportFault(one.source, error.what());
    }
}

void renderSounds(const fs::path& from, const fs::path& to) {
    if (!fs::exists(from)) return;
    fs::create_directories(to);
    const fs::path synthesizer =
        fs::read_symlink("/proc/self/exe");  // A new version of this program may render sounds differently.
    std::vector<Recipe> recipes;
    for (const fs::directory_entry& entry : fs::directory_iterator(from)) {
        const fs::path wav = to / (entry.path().stem().string() + ".wav");
        const bool isOld = isNewer(entry.path(), wav) || isNewer(synthesizer, wav);
        if (entry.path().extension() == ".txt" && isOld) recipes.push_back({entry.path(), wav});
    }
    std::vector<fs::path> obsolete;
    for (const fs::directory_entry& entry : fs::directory_iterator(to))
        if (!fs::exists(from / (entry.path().stem().string() + ".txt"))) obsolete.push_back(entry.path());
    for (const fs::path& one : obsolete) fs::remove(one);
    // Start with the longest recipes, so that no core works alone at the end.
    std::ranges::sort(recipes, std::greater{}, [](const Recipe& one) { return fs::file_size(one.source); });
    runInParallel(recipes, renderRecipe);
}

// Returns the name of a group of pictures that are shown together and so share pages: the parts of a figure, whose
// names begin with its number; large pictures with the same first word in their name, but numbered ones alone; and all
// small pictures.
std::string groupOf(const Drawing& one) {
    constexpr int large = 100'000;
    const auto isNumber = [](const std::string& text) {
        return !text.empty() && text.find_first_not_of("0123456789") == std::string::npos;
    };
    const std::string first = one.name.substr(0, one.name.find('_'));
    if (isNumber(first)) return first;
    if (one.pixels->w * one.pixels->h < large) return "";
    return isNumber(one.name.substr(std::min(first.size() + 1, one.name.size()))) ? one.name : first;
}

struct Page {
    int width = 0, height = 0;
};

// Packs drawings in rows, and begins a new page when one is full. The drawings are sorted by height.
std::vector<Page> packRows(const std::vector<Drawing*>& drawings, int width, int firstPage) {
    std::vector<Page> pages(1);
    int x = 0, y = 0, rowHeight = 0;
    for (Drawing* one : drawings) {
        const int fullWidth = one->pixels->w + 2 * border, fullHeight = one->pixels->h + 2 * border;
        if (x > 0 && x + fullWidth > width) {
            x = 0;
            y += rowHeight;
            rowHeight = 0;
        }
        if (y > 0 && y + fullHeight > pageSize) {
            pages.emplace_back();
            x = y = rowHeight = 0;
        }
        one->page = firstPage + static_cast<int>(pages.size()) - 1;
        one->x = x + border;
        one->y = y + border;
        x += fullWidth;
        rowHeight = std::max(rowHeight, fullHeight);
        pages.back().width = std::max(pages.back().width, x);
        pages.back().height = std::max(pages.back().height, y + rowHeight);
    }
    return pages;
}

// Tries several page widths and takes the one that leaves the least empty space.
void packGroup(std::vector<Drawing*>& drawings, std::vector<Page>& all) {
    std::ranges::sort(drawings, [](const Drawing* a, const Drawing* b) {
        return a->pixels->h != b->pixels->h ? a->pixels->h > b->pixels->h : a->name < b->name;
    });
    const int first = static_cast<int>(all.size());
    const auto cost = [&](int width) {
        const std::vector<Page> pages = packRows(drawings, width, first);
        int area = 0;
        for (const Page& one : pages) area += one.width * one.height;
        return std::pair(pages.size(), area);
    };
    int best = pageSize;
    for (int width = pageSize; width > 0; width -= 32)
        if (cost(width) < cost(best)) best = width;
    for (const Page& one : packRows(drawings, best, first)) all.push_back(one);
}

std::vector<Page> packPages(const std::vector<Drawing*>& drawings) {
    std::map<std::string, std::vector<Drawing*>> groups;
    for (Drawing* one : drawings) groups[groupOf(*one)].push_back(one);
    std::vector<Page> pages;
    for (auto& [name, group] : groups) packGroup(group, pages);
    return pages;
}

void copyWithEdges(const Drawing& one, SDL_Surface* page) {
    for (int y = -border; y < one.pixels->h + border; ++y) {
        const int fromY = std::clamp(y, 0, one.pixels->h - 1);
        const auto* from =
            reinterpret_cast<const Uint32*>(static_cast<const Uint8*>(one.pixels->pixels) + fromY * one.pixels->pitch);
        auto* to = reinterpret_cast<Uint32*>(static_cast<Uint8*>(page->pixels) + (one.y + y) * page->pitch);
        for (int x = -border; x < one.pixels->w + border; ++x)
            to[one.x + x] = from[std::clamp(x, 0, one.pixels->w - 1)];
    }
}

// The first line of an atlas. If it differs, the atlas has an older format and is packed again.
constexpr const char* atlasHead = "# name page x y width height, size in design units, borders; pages by company";

void writeAtlas(const fs::path& base, std::vector<Drawing*>& drawings) {
    const std::vector<Page> pages = packPages(drawings);
    const auto file = [&](size_t page) { return fs::path(base.string() + "_" + std::to_string(page) + ".page"); };
    for (size_t number = 0; number < pages.size(); ++number) {
        SDL_Surface* page =
            SDL_CreateRGBSurfaceWithFormat(0, pages[number].width, pages[number].height, 32, SDL_PIXELFORMAT_RGBA32);
        SDL_FillRect(page, nullptr, 0);
        for (const Drawing* one : drawings)
            if (one->page == static_cast<int>(number)) copyWithEdges(*one, page);
        if (!writeAtomically(file(number), [&](const fs::path& to) { return savePage(page, to); }))
            reportFault(file(number), "can't be written");
        SDL_FreeSurface(page);
    }
    for (size_t obsolete = pages.size(); fs::remove(file(obsolete));) ++obsolete;
    std::ranges::sort(drawings, {}, &Drawing::name);
    std::ostringstream list;
    list << atlasHead << '\n';
    for (const Drawing* one : drawings) {
        std::string borders = one->borders;
        std::ranges::replace(borders, ',', ' ');
        list << one->name << ' ' << one->page << ' ' << one->x << ' ' << one->y << ' ' << one->pixels->w << ' '
             << one->pixels->h << ' ' << one->width << ' ' << one->height << ' ' << borders << '\n';
    }
    const fs::path atlas = base.string() + ".atlas";
    const auto write = [&](const fs::path& to) { return (std::ofstream(to) << list.str() << std::flush).good(); };
    if (!writeAtomically(atlas, write)) reportFault(atlas, "can't be written");
}

// Copies changed files, and deletes those that no source folder has any more.
void syncFolder(const std::vector<fs::path>& sources, const fs::path& to) {
    for (const fs::path& from : sources) {
        if (!fs::exists(from)) continue;
        fs::create_directories(to);
        for (const fs::directory_entry& entry : fs::recursive_directory_iterator(from)) {
            const fs::path target = to / fs::relative(entry.path(), from);
            if (entry.is_directory())
                fs::create_directories(target);
            else if (isNewer(entry.path(), target))
                copyAtomically(entry.path(), target);
        }
    }
    if (!fs::exists(to)) return;
    std::vector<fs::path> obsolete;
    for (const fs::directory_entry& entry : fs::recursive_directory_iterator(to)) {
        const fs::path name = fs::relative(entry.path(), to);
        if (std::ranges::none_of(sources, [&](const fs::path& from) { return fs::exists(from / name); }))
            obsolete.push_back(entry.path());
    }
    for (const fs::path& one : obsolete) fs::remove_all(one);
}

bool isDrawing(const fs::path& file) {
    return file.extension() == ".svg" || file.extension() == ".png";
}

// Adds the drawings of a folder. Returns true if the atlas must be packed again.
bool addDrawings(const fs::path& folder, const fs::path& images, const fs::path& made, std::vector<Drawing>& drawings) {
    if (!fs::exists(folder)) return false;
    const fs::path page = made.parent_path() / (made.stem().string() + "_0.page");
    std::string head;
    std::getline(std::ifstream(made), head);
    bool changed = head != atlasHead || !fs::exists(page);
    for (const fs::directory_entry& entry : fs::recursive_directory_iterator(folder)) {
        if (!isDrawing(entry.path())) continue;
        Drawing one;
        one.source = entry.path();
        one.name = fs::relative(entry.path(), folder).replace_extension().string();
        one.image = images / (one.name + ".png");
        if (std::ranges::find(drawings, one.name, &Drawing::name) != drawings.end()) {
            reportFault(one.source, "has the same name as another drawing");
            continue;
        }
        fs::create_directories(one.image.parent_path());
        changed = changed || lastChange(one.source) > fs::last_write_time(made);
        drawings.push_back(std::move(one));
    }
    return changed;
}

// Returns rendered images whose drawings were deleted.
std::vector<fs::path> obsoleteImages(const fs::path& images, const std::vector<Drawing>& drawings) {
    std::set<fs::path> known;
    for (const Drawing& one : drawings) known.insert(one.image);
    std::vector<fs::path> obsolete;
    for (const fs::directory_entry& entry : fs::recursive_directory_iterator(images))
        if (entry.path().extension() == ".png" && !known.contains(entry.path())) obsolete.push_back(entry.path());
    return obsolete;
}

// Packs the folders of this name from all sources into one atlas.
void makeAtlas(const std::string& name, const std::vector<fs::path>& sources, const fs::path& out) {
    const fs::path atlas = out / "atlas" / (name + ".atlas"), images = out / ".drawn" / name;
    fs::create_directories(images);
    std::vector<Drawing> drawings;
    bool changed = false;
    for (const fs::path& source : sources) changed = addDrawings(source / name, images, atlas, drawings) || changed;
    const std::vector<fs::path> obsolete = obsoleteImages(images, drawings);
    // Drawings that failed in the last build have no image.
    changed = changed || !obsolete.empty() ||
              std::ranges::any_of(drawings, [](const Drawing& one) { return !fs::exists(one.image); });
    if (!changed) return;
    for (const fs::path& one : obsolete) fs::remove(one);
    runInParallel(drawings, renderDrawing);
    std::vector<Drawing*> drawn;
    for (Drawing& one : drawings)
        if (one.pixels) drawn.push_back(&one);
    writeAtlas(out / "atlas" / name, drawn);
    for (const Drawing& one : drawings) SDL_FreeSurface(one.pixels);
}

}  // namespace

int main(int count, char** arguments) {
    if (count != 3) {
        std::fprintf(stderr, "usage: pack <content folder> <output folder>\n");
        return 2;
    }
    const fs::path content = arguments[1], out = arguments[2], made = out / ".made";
    try {
        makeFigures(content, made);
    } catch (const std::exception& error) {
        std::fprintf(stderr, "%s\n", error.what());
        failed = true;
    }
    for (const char* folder : {"tables", "texts", "effects", "info", "scripts"})
        syncFolder({content / folder}, out / folder);
    syncFolder({content / "ui", made / "ui"}, out / "ui");

    renderSounds(content / "sounds", out / "sounds");

    fs::create_directories(out / "atlas");
    const std::vector<fs::path> sources = {content / "pictures", made / "pictures"};
    std::set<std::string> names;
    for (const fs::path& source : sources)
        if (fs::exists(source))
            for (const fs::directory_entry& entry : fs::directory_iterator(source))
                if (entry.is_directory()) names.insert(entry.path().filename().string());
    for (const std::string& name : names) makeAtlas(name, sources, out);
    return failed ? 1 : 0;
}
