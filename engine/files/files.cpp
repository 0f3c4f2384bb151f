#include "engine/files/files.h"

#include <fcntl.h>
#include <pwd.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cctype>
#include <cstdlib>
#include <filesystem>
#include <fstream>

#include "engine/base/log.h"
#include "engine/files/assets.h"

namespace fs = std::filesystem;

namespace engine {

static std::string& persistent() {
    static std::string path;
    return path;
}
static std::string& content() {
    static std::string path;
    return path;
}

static bool isOurs(const fs::path& place) {
    struct stat there {};
    return ::lstat(place.c_str(), &there) == 0 && there.st_uid == ::geteuid();
}

// Whoever starts the game, as a service does, may name no home. And sudo may hand on the home of him who called it, who
// couldn't read what root writes there.
static std::string playersFolder(const std::string& own) {
    const char* data = std::getenv("XDG_DATA_HOME");
    const char* home = std::getenv("HOME");
    if (!(data && *data) && !(home && *home)) return own;
    const std::string named = (data && *data ? data : std::string(home) + "/.local/share") + "/halfboard";
    fs::path place = named;
    std::error_code error;
    while (!fs::exists(place, error) && place.has_relative_path()) place = place.parent_path();
    return std::getenv("SUDO_UID") && !isOurs(place) ? own : named;
}

const std::string& Files::persistentFolder() {
    if (!persistent().empty()) return persistent();
    const auto isGood = [](const std::string& folder) {
        return createFolders(folder) && ::access(folder.c_str(), W_OK | X_OK) == 0;
    };
    const passwd* account = ::getpwuid(::geteuid());
    const std::string own = std::string(account ? account->pw_dir : "") + "/.local/share/halfboard";
    std::string folder = playersFolder(own);
    if (!isGood(folder)) {
        // A service may have been given root's home. In a container one may have none to write to: the others are
        // everybody's, and a stranger may have come first.
        const std::string name = "/halfboard-" + std::to_string(::geteuid());
        for (const std::string& other : {own, "/var/tmp" + name, "/tmp" + name}) {
            if (!isGood(other) || !isOurs(other)) continue;
            Log::warning("What you win is kept in " + other + ", as " + folder + " can't be written to");
            folder = other;
            break;
        }
    }
    setPersistentFolder(folder);
    return persistent();
}

void Files::setPersistentFolder(std::string path) {
    while (path.size() > 1 && path.ends_with('/')) path.pop_back();
    createFolders(path);
    ::chmod(path.c_str(), 0700);
    persistent() = std::move(path);
}

// Beside the program unless somebody said otherwise.
const std::string& Files::contentFolder() {
    if (content().empty()) {
        std::error_code error;
        fs::path folder = fs::read_symlink("/proc/self/exe", error).parent_path();
        while (!folder.empty() && !fs::exists(folder / "content") && folder != folder.root_path())
            folder = folder.parent_path();
        content() = (folder / "content").string();
    }
    return content();
}

void Files::setContentFolder(std::string path) {
    while (path.size() > 1 && path.ends_with('/')) path.pop_back();
    content() = std::move(path);
}

bool Files::exists(const std::string& path) {
    std::error_code error;
    return fs::is_regular_file(path, error);
}

bool Files::createFolders(const std::string& path) {
    std::error_code error;
    fs::create_directories(path, error);
    if (error) Log::error("can't create the folder " + path + ": " + error.message());
    return !error;
}

std::optional<std::string> Files::read(const std::string& path) {
    if (!exists(path)) return std::nullopt;
    std::ifstream in(path, std::ios::binary | std::ios::ate);
    std::string bytes(in ? static_cast<size_t>(in.tellg()) : 0, '\0');
    in.seekg(0).read(bytes.data(), static_cast<std::streamsize>(bytes.size()));
    if (!in) {
        Log::exception("can't read " + path);
        return std::nullopt;
    }
    return bytes;
}

// An empty file that nobody else writes: another program in the same folder waits until it is renamed or gone.
static int openAlone(const std::string& path, mode_t rights) {
    for (;;) {
        const int file = ::open(path.c_str(), O_WRONLY | O_CREAT | O_CLOEXEC, rights);
        if (file < 0) return file;
        struct stat ours {};
        struct stat there {};
        const bool isOurs =
            ::flock(file, LOCK_EX) != 0 ||  // a file system without locks
            (::fstat(file, &ours) == 0 && ::stat(path.c_str(), &there) == 0 && ours.st_ino == there.st_ino);
        if (isOurs && ::ftruncate(file, 0) == 0) return file;
        ::close(file);
        if (isOurs) return -1;
    }
}

bool Files::write(const std::string& path, std::string_view bytes, bool ownerOnly) {
    const std::string temporary = path + ".new";
    const int file = openAlone(temporary, ownerOnly ? 0600 : 0644);
    bool good = file >= 0;
    while (good && !bytes.empty()) {
        const ssize_t written = ::write(file, bytes.data(), bytes.size());
        if (written <= 0)
            good = false;
        else
            bytes.remove_prefix(static_cast<size_t>(written));
    }
    // What is the player's survives a power cut, too; all else can be made anew.
    if (good && ownerOnly) {
        ::fchmod(file, 0600);
        good = ::fsync(file) == 0;
    }
    good = good && ::rename(temporary.c_str(), path.c_str()) == 0;
    if (file >= 0) {
        if (!good) ::unlink(temporary.c_str());
        ::close(file);
    }
    if (!good) Log::error("can't write " + path);
    return good;
}

bool Files::append(const std::string& path, std::string_view text) {
    std::ofstream out(path, std::ios::binary | std::ios::app);
    out.write(text.data(), static_cast<std::streamsize>(text.size()));
    out.flush();
    return out.good();
}

bool Files::remove(const std::string& path) {
    std::error_code error;
    return fs::remove(path, error) && !error;
}

bool Files::rename(const std::string& from, const std::string& to) {
    std::error_code error;
    fs::rename(from, to, error);
    return !error;
}

bool Files::fits(std::string_view name, std::string_view pattern) {
    if (pattern.empty()) return name.empty();
    if (pattern[0] == '*') return fits(name, pattern.substr(1)) || (!name.empty() && fits(name.substr(1), pattern));
    return !name.empty() && (pattern[0] == '?' || pattern[0] == name[0]) && fits(name.substr(1), pattern.substr(1));
}

std::vector<std::string> Files::list(const std::string& folder, std::string_view pattern) {
    std::vector<std::string> names;
    std::error_code error;
    for (const fs::directory_entry& entry : fs::directory_iterator(folder, error))
        if (entry.is_regular_file() && fits(entry.path().filename().string(), pattern))
            names.push_back(entry.path().filename().string());
    std::sort(names.begin(), names.end());
    return names;
}

bool Files::isSafeName(std::string_view name) {
    if (name.empty() || name.front() == '.' || name.back() == '.' || name.find("..") != std::string_view::npos)
        return false;
    return std::all_of(name.begin(), name.end(), [](unsigned char c) {
        return (c < 128 && std::isalnum(c)) || c == '-' || c == '_' || c == '.';
    });
}

std::optional<std::string> loadTextAsset(const std::string& path) {
    const std::string name = path.starts_with("Config/") ? path.substr(7) : path;
    for (const char* place : {"tables/", "texts/", ""})
        for (const char* ending : {".csv", ".xml", ".txt", ""})
            if (auto text = Assets::read(place + name + ending)) return text;
    return std::nullopt;
}

}  // namespace engine
