/*
 * Generates the heroes' layouts and SVG pictures from the drawings, the rigs, the frames and the
 * hero table. makeFigures compares the inputs' times with a stamp file and returns early if none
 * is newer. Otherwise addHeroFiles collects the results of each drawing in memory, in a map from
 * relative path to text. Only when all drawings have succeeded does updateFiles bring the output
 * folder in line with the map. It deletes files that the map lacks, so every output must be
 * entered there.
 */
#include "tools/pack/figures.h"

#include <cctype>
#include <fstream>
#include <map>
#include <sstream>
#include <stdexcept>

#include "tools/pack/atomic_file.h"
#include "tools/pack/drawing.h"
#include "tools/pack/rig.h"

namespace fs = std::filesystem;

namespace {

// Design units per unit of the drawing. At this size a figure nearly fills a cell of the board; 100 design units are
// one unit of the scene.
constexpr float figureScale = 0.75F;

struct Hero {
    std::string id;
    int colour = 0, quality = 0;
};

struct Colours {
    const char *light, *face, *dark, *emblem;
};

// In the order of the tables' colour numbers. The emblem is the SVG path of the board piece, 100 by 100 units.
const Colours colours[] = {
    {"#97e077", "#6cc949", "#3d9130", "M50 2C88 24 96 70 50 98C4 70 12 24 50 2Z"},
    {"#ff9580", "#f26a50", "#b93c2b",
     "M54 0C58 20 90 34 90 64C90 86 72 98 50 98C28 98 10 86 10 62C10 46 20 38 26 26C30 34 34 38 38 40C38 24 42 10 54 "
     "0Z"},
    {"#79b5f5", "#4a8fe0", "#2a5fae", "M50 0C60 24 88 42 88 66C88 86 70 98 50 98C30 98 12 86 12 66C12 42 40 24 50 0Z"},
    {"#ffd75e", "#ffb62b", "#cf7d0d",
     "M50 0L62 20L85 15L80 38L100 50L80 62L85 85L62 80L50 100L38 80L15 85L20 62L0 50L20 38L15 15L38 20Z"}};

using FileContents = std::map<fs::path, std::string>;

std::string readFile(const fs::path& file) {
    std::ifstream stream(file);
    if (!stream) throw std::runtime_error(file.string() + " is missing");
    return {std::istreambuf_iterator<char>(stream), {}};
}

// The file of the hero "Old Yew" is old_yew.txt.
std::string fileName(std::string name) {
    // The cast matters for letters outside ASCII: std::tolower doesn't accept a negative char.
    for (char& letter : name)
        letter = letter == ' ' ? '_' : static_cast<char>(std::tolower(static_cast<unsigned char>(letter)));
    return name;
}

// Reads the first columns: id, name, colour, quality. None of them contains a comma.
std::map<std::string, Hero> readHeroes(const fs::path& table) {
    std::map<std::string, Hero> heroes;
    std::istringstream rows(readFile(table));
    for (std::string row; std::getline(rows, row);) {
        std::istringstream cells(row);
        std::string id, name, colour, quality;
        std::getline(cells, id, ',');
        std::getline(cells, name, ',');
        std::getline(cells, colour, ',');
        std::getline(cells, quality, ',');
        // Skips headings and blank rows. In the remaining rows colour and quality must start with
        // a number, or std::stoi throws.
        if (id.empty() || id.find_first_not_of("0123456789") != std::string::npos) continue;
        // The key equals the stem of the drawing's file name, by which makeFigures looks the hero
        // up. A later row with the same name replaces the earlier one.
        heroes[fileName(name)] = {id, std::stoi(colour), std::stoi(quality)};
    }
    return heroes;
}

// The view box keeps the drawing's coordinates and cuts out the part: x from 100 to 160 and y from
// 50 to 130 give "100 50 60 80". A fixed id prefix is enough, as each picture is a document of its
// own.
std::string partPicture(const drawing::Part& part, drawing::Side side) {
    const drawing::Box box = drawing::bounds(part, side);
    const float width = box.right - box.left, height = box.bottom - box.top;
    std::ostringstream out;
    out << "<svg xmlns=\"http://www.w3.org/2000/svg\" width=\"" << width << "\" height=\"" << height << "\" viewBox=\""
        << box.left << ' ' << box.top << ' ' << width << ' ' << height << "\">" << drawing::svg(part, side, "a")
        << "</svg>\n";
    return out.str();
}

// Replaces placeholders such as {figure} in an SVG of content/figures/frames.
std::string replacePlaceholders(std::string frame, const std::map<std::string, std::string>& placeholders) {
    // The search goes on after the inserted text, so a text that contains its own placeholder
    // can't cause an endless loop.
    for (const auto& [name, text] : placeholders)
        for (size_t at = 0; (at = frame.find("{" + name + "}", at)) != std::string::npos; at += text.size())
            frame.replace(at, name.size() + 2, text);
    return frame;
}

void addHeroFiles(const fs::path& file, const Hero& hero, const fs::path& folder, FileContents& files) {
    const drawing::Figure figure = drawing::read(file);
    rig::Clips clips;
    rig::read(folder / "rigs" / (figure.rig + ".txt"), clips);
    // Rare and legend heroes have an entrance of their own, if the rig has one.
    for (const char* quality : {"standby_2", "standby_3"}) {
        // With quality 3, standby_3 replaces standby. Both numbered clips are erased for every
        // hero, so that the layout doesn't receive them. The digit is at index 8, after
        // "standby_".
        if (const auto entrance = clips.find(quality); entrance != clips.end()) {
            if (quality[8] - '0' == hero.quality) clips["standby"] = entrance->second;
            clips.erase(entrance);
        }
    }
    rig::read(figure.clips, clips);
    files["ui/heroes/" + hero.id + ".xml"] = rig::layout(figure, clips, hero.id, figureScale);
    for (const drawing::Side side : {drawing::Side::Back, drawing::Side::Front})
        for (const drawing::Part* part : figure.visibleParts(side))
            files["pictures/heroes/" + hero.id + (side == drawing::Side::Front ? "_front_" : "_back_") + part->name +
                  ".svg"] = partPicture(*part, side);

    // Colour 1 gives index 0 and colour 4 gives index 3. Adding 3 instead of subtracting 1 keeps
    // the index of colour 0 from being negative.
    const Colours& tones = colours[(hero.colour + 3) % 4];
    std::ostringstream view;
    // A square around the face: the default values give "55 25 190 190".
    view << figure.faceX - figure.faceSize / 2 << ' ' << figure.faceY - figure.faceSize / 2 << ' ' << figure.faceSize
         << ' ' << figure.faceSize;
    const std::map<std::string, std::string> placeholders = {
        {"figure", drawing::svg(figure, drawing::Side::Front, "f")},
        {"face", view.str()},
        {"light", tones.light},
        {"colour", tones.face},
        {"dark", tones.dark},
        {"emblem", tones.emblem}};
    for (const auto& [frame, package] :
         {std::pair{"card", "HeroCard"}, {"banner", "HeroBanner"}, {"portrait", "headicon"}})
        files["pictures/" + std::string(package) + "/hero_" + hero.id + ".svg"] =
            replacePlaceholders(readFile(folder / "frames" / (std::string(frame) + ".svg")), placeholders);
}

// A missing stamp counts as outdated. The list includes the running program (/proc/self/exe), so a
// rebuilt tool makes all figures again. The recursive search also covers the rigs and frames.
bool isOutdated(const fs::path& stamp, const fs::path& content) {
    if (!fs::exists(stamp)) return true;
    const fs::file_time_type made = fs::last_write_time(stamp);
    // Include the folder itself: its time changes when a drawing is deleted.
    for (const fs::path& one : {content / "tables/hero_mobile.csv", content / "figures", fs::path("/proc/self/exe")})
        if (lastChange(one) > made) return true;
    for (const fs::directory_entry& entry : fs::recursive_directory_iterator(content / "figures"))
        if (lastChange(entry.path()) > made) return true;
    return false;
}

void updateFiles(const FileContents& files, const fs::path& made) {
    for (const auto& [name, text] : files) {
        const fs::path file = made / name;
        // Files with unchanged text keep their time.
        if (fs::exists(file) && readFile(file) == text) continue;
        fs::create_directories(file.parent_path());
        // Without the flush, good() could miss an error in writing text that is still buffered.
        writeAtomically(file, [&](const fs::path& to) { return (std::ofstream(to) << text << std::flush).good(); });
    }
    // Collected first and removed afterwards, so that the folder doesn't change during the
    // iteration. The map's keys are relative to the output folder, so the paths must be made
    // relative before the lookup.
    std::vector<fs::path> obsolete;
    for (const fs::directory_entry& entry : fs::recursive_directory_iterator(made))
        if (entry.is_regular_file() && !files.contains(fs::relative(entry.path(), made)))
            obsolete.push_back(entry.path());
    for (const fs::path& one : obsolete) fs::remove(one);
}

}  // namespace

void makeFigures(const fs::path& content, const fs::path& made) {
    const fs::path folder = content / "figures", stamp = made / "stamp";
    if (!fs::exists(folder) || !isOutdated(stamp, content)) return;
    const std::map<std::string, Hero> heroes = readHeroes(content / "tables/hero_mobile.csv");
    // The stamp is entered as well, or updateFiles would delete it as obsolete.
    FileContents files = {{"ui/heroes/package.xml", "<package id=\"heroes01\" name=\"heroes\"/>\n"}, {"stamp", ""}};
    // Not recursive, so the .txt files in rigs aren't taken for drawings.
    for (const fs::directory_entry& entry : fs::directory_iterator(folder)) {
        if (entry.path().extension() != ".txt") continue;
        try {
            const auto hero = heroes.find(entry.path().stem().string());
            if (hero == heroes.end()) throw std::runtime_error("no hero in hero_mobile.csv has this name");
            addHeroFiles(entry.path(), hero->second, folder, files);
        } catch (const std::exception& error) {
            // Without a stamp the next run tries again and reports the error again, even if no
            // input has changed.
            fs::remove(stamp);
            throw std::runtime_error(entry.path().string() + ": " + error.what());
        }
    }
    fs::create_directories(made);
    updateFiles(files, made);
    // Needed because updateFiles doesn't rewrite an existing stamp, whose text is the same each
    // time.
    fs::last_write_time(stamp, fs::file_time_type::clock::now());
}
