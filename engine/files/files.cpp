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

static std::string& persistentFolderPath() {
    static std::string path;
    return path;
}
static std::string& contentFolderPath() {
    static std::string path;
    return path;
}

static bool isOwnedByUser(const fs::path& path) {
    struct stat info {};
    return ::lstat(path.c_str(), &info) == 0 && info.st_uid == ::geteuid();
}

// Returns the data folder from XDG_DATA_HOME or HOME. Returns `accountFolder` if neither is set, as for some services.
// Also does so if sudo has kept the caller's HOME, because the caller couldn't read files that root writes there.
static std::string defaultPersistentFolder(const std::string& accountFolder) {
    const char* data = std::getenv("XDG_DATA_HOME");
    const char* home = std::getenv("HOME");
    if (!(data && *data) && !(home && *home)) return accountFolder;
    const std::string folder = (data && *data ? data : std::string(home) + "/.local/share") + "/halfboard";
    fs::path existing = folder;
    std::error_code error;
    while (!fs::exists(existing, error) && existing.has_relative_path()) existing = existing.parent_path();
    return std::getenv("SUDO_UID") && !isOwnedByUser(existing) ? accountFolder : folder;
}

const std::string& Files::persistentFolder() {
    if (!persistentFolderPath().empty()) return persistentFolderPath();
    const auto canWriteTo = [](const std::string& folder) {
        return createFolders(folder) && ::access(folder.c_str(), W_OK | X_OK) == 0;
    };
    const passwd* account = ::getpwuid(::geteuid());
    const std::string accountFolder = std::string(account ? account->pw_dir : "") + "/.local/share/halfboard";
    std::string folder = defaultPersistentFolder(accountFolder);
    // Stay with a folder that holds a game, even if it isn't writable at the moment. In another one, the game would
    // begin anew.
    std::error_code error;
    const bool hasGame = !fs::is_empty(folder, error) && !error;
    if (!hasGame && !canWriteTo(folder)) {
        // A service may have root's HOME, and a container may have no writable home at all. Everybody can write to the
        // temporary folders, so make sure that nobody else has created our folder there.
        const std::string name = "/halfboard-" + std::to_string(::geteuid());
        for (const std::string& other : {accountFolder, "/var/tmp" + name, "/tmp" + name}) {
            if (!canWriteTo(other) || !isOwnedByUser(other)) continue;
            Log::warning("Your progress is saved in " + other + ", because " + folder + " isn't writable");
            folder = other;
            break;
        }
    }
    setPersistentFolder(folder);
    return persistentFolderPath();
}

void Files::setPersistentFolder(std::string path) {
    while (path.size() > 1 && path.ends_with('/')) path.pop_back();
    createFolders(path);
    ::chmod(path.c_str(), 0700);
    persistentFolderPath() = std::move(path);
}

// The default is the nearest folder named "content" in the program's folder or above it.
const std::string& Files::contentFolder() {
    if (contentFolderPath().empty()) {
        std::error_code error;
        fs::path folder = fs::read_symlink("/proc/self/exe", error).parent_path();
        while (!folder.empty() && !fs::exists(folder / "content") && folder != folder.root_path())
            folder = folder.parent_path();
        contentFolderPath() = (folder / "content").string();
    }
    return contentFolderPath();
}

void Files::setContentFolder(std::string path) {
    while (path.size() > 1 && path.ends_with('/')) path.pop_back();
    contentFolderPath() = std::move(path);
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

// Opens an empty file that no other process can write at the same time. Waits while another process holds it, and tries
// again if that process has renamed or deleted the file.
static int openExclusively(const std::string& path, mode_t mode) {
    for (;;) {
        const int file = ::open(path.c_str(), O_WRONLY | O_CREAT | O_CLOEXEC, mode);
        if (file < 0) return file;
        struct stat opened {};
        struct stat atPath {};
        const bool isAtPath =
            ::flock(file, LOCK_EX) != 0 ||  // the file system has no locks
            (::fstat(file, &opened) == 0 && ::stat(path.c_str(), &atPath) == 0 && opened.st_ino == atPath.st_ino);
        if (isAtPath && ::ftruncate(file, 0) == 0) return file;
        ::close(file);
        if (isAtPath) return -1;
    }
}

bool Files::write(const std::string& path, std::string_view bytes, bool ownerOnly) {
    const std::string temporary = path + ".new";
    const int file = openExclusively(temporary, ownerOnly ? 0600 : 0644);
    bool isWritten = file >= 0;
    while (isWritten && !bytes.empty()) {
        const ssize_t written = ::write(file, bytes.data(), bytes.size());
        if (written <= 0)
            isWritten = false;
        else
            bytes.remove_prefix(static_cast<size_t>(written));
    }
    // Only the player's data must survive a power cut. Everything else can be created again.
    if (isWritten && ownerOnly) {
        ::fchmod(file, 0600);
        isWritten = ::fsync(file) == 0;
    }
    isWritten = isWritten && ::rename(temporary.c_str(), path.c_str()) == 0;
    if (file >= 0) {
        if (!isWritten) ::unlink(temporary.c_str());
        ::close(file);
    }
    if (!isWritten) Log::error("can't write " + path);
    return isWritten;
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

bool Files::matchesPattern(std::string_view name, std::string_view pattern) {
    if (pattern.empty()) return name.empty();
    if (pattern[0] == '*')
        return matchesPattern(name, pattern.substr(1)) || (!name.empty() && matchesPattern(name.substr(1), pattern));
    return !name.empty() && (pattern[0] == '?' || pattern[0] == name[0]) &&
           matchesPattern(name.substr(1), pattern.substr(1));
}

std::vector<std::string> Files::list(const std::string& folder, std::string_view pattern) {
    std::vector<std::string> names;
    std::error_code error;
    for (const fs::directory_entry& entry : fs::directory_iterator(folder, error))
        if (entry.is_regular_file() && matchesPattern(entry.path().filename().string(), pattern))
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
    for (const char* folder : {"tables/", "texts/", ""})
        for (const char* extension : {".csv", ".xml", ".txt", ""})
            if (auto text = Assets::read(folder + name + extension)) return text;
    return std::nullopt;
}

}  // namespace engine
