#include "engine/files/archive.h"

#include <zip.h>

#include <algorithm>
#include <filesystem>
#include <stdexcept>

#include "engine/base/log.h"

namespace engine {

std::shared_ptr<Archive> Archive::make(zip* opened) {
    std::shared_ptr<Archive> archive(new Archive);
    archive->m_zip = opened;
    const zip_int64_t count = zip_get_num_entries(opened, 0);
    for (zip_int64_t i = 0; i < count; ++i) {
        const char* name = zip_get_name(opened, static_cast<zip_uint64_t>(i), 0);
        if (!name || !archive->m_indexByName.emplace(name, static_cast<uint64_t>(i)).second) continue;
        archive->m_names.emplace_back(name);
    }
    return archive;
}

static std::string takeErrorText(zip_error_t& error) {
    std::string text = zip_error_strerror(&error);
    zip_error_fini(&error);
    return text;
}

std::shared_ptr<Archive> Archive::open(const std::string& path, std::string& fault) {
    std::error_code error;
    // zip_open() would accept an empty file as an empty archive.
    const bool isEmpty = std::filesystem::file_size(path, error) == 0;
    int code = ZIP_ER_NOZIP;
    zip* opened = isEmpty ? nullptr : zip_open(path.c_str(), ZIP_RDONLY, &code);
    if (!opened) {
        zip_error_t reason;
        zip_error_init_with_code(&reason, code);
        fault = takeErrorText(reason);
        return nullptr;
    }
    std::shared_ptr<Archive> archive = make(opened);
    archive->m_label = path;
    return archive;
}

std::shared_ptr<Archive> Archive::fromBytes(std::string bytes, std::string& fault) {
    if (bytes.empty()) {
        fault = "the archive is empty";
        return nullptr;
    }
    auto storedBytes = std::make_unique<std::string>(std::move(bytes));
    zip_error_t error;
    zip_error_init(&error);
    zip_source_t* source = zip_source_buffer_create(storedBytes->data(), storedBytes->size(), 0, &error);
    zip* opened = source ? zip_open_from_source(source, ZIP_RDONLY | ZIP_CHECKCONS, &error) : nullptr;
    if (!opened) {
        zip_source_free(source);
        fault = takeErrorText(error);
        return nullptr;
    }
    std::shared_ptr<Archive> archive = make(opened);
    archive->m_label = "an archive in memory";
    archive->m_bytes = std::move(storedBytes);
    return archive;
}

Archive::~Archive() {
    zip_discard(m_zip);
}

std::optional<std::string> Archive::read(std::string_view name, uint64_t maxBytes) const {
    const auto found = m_indexByName.find(name);
    if (found == m_indexByName.end()) return std::nullopt;
    std::unique_lock lock(m_mutex);
    zip_stat_t info;
    zip_file_t* file = nullptr;
    std::string bytes;
    bool isValid = zip_stat_index(m_zip, found->second, 0, &info) == 0 && info.size <= maxBytes;
    if (isValid) file = zip_fopen_index(m_zip, found->second, 0);
    if (file) {
        // Try to read one more byte, because libzip verifies the checksum only at the end of the entry.
        bytes.resize(info.size + 1);
        isValid = zip_fread(file, bytes.data(), bytes.size()) == static_cast<zip_int64_t>(info.size) &&
                  zip_fread(file, bytes.data() + info.size, 1) == 0;
        bytes.resize(info.size);
        isValid = zip_fclose(file) == 0 && isValid;
    }
    if (file && isValid) return bytes;
    lock.unlock();  // a listener of the log may read from this archive, too
    Log::error(std::string(name) + " in " + m_label + " is broken or too large");
    if (onBroken) onBroken();
    return std::nullopt;
}

void Archive::write(const std::string& path, const std::vector<Entry>& entries) {
    int code = 0;
    zip* output = zip_open(path.c_str(), ZIP_CREATE | ZIP_TRUNCATE, &code);
    if (!output) throw std::runtime_error("can't write " + path);
    for (const Entry& entry : entries) {
        zip_source_t* source = zip_source_buffer(output, entry.bytes.data(), entry.bytes.size(), 0);
        const zip_int64_t at = zip_file_add(output, entry.name.c_str(), source, ZIP_FL_ENC_UTF_8);
        if (at < 0) {
            const std::string fault = zip_strerror(output);
            zip_source_free(source);
            zip_discard(output);
            throw std::runtime_error("can't put " + entry.name + " into " + path + ": " + fault);
        }
        const auto index = static_cast<zip_uint64_t>(at);
        constexpr zip_uint16_t firstOfJanuary1980 = 1 << 5 | 1;
        zip_file_set_dostime(output, index, 0, firstOfJanuary1980, 0);
        zip_set_file_compression(output, index, entry.compressed ? ZIP_CM_DEFLATE : ZIP_CM_STORE,
                                 entry.compressed ? 9 : 0);
    }
    if (zip_close(output) == 0) return;
    const std::string fault = zip_strerror(output);
    zip_discard(output);
    throw std::runtime_error("can't write " + path + ": " + fault);
}

bool isSafeRelativePath(std::string_view path) {
    if (path.empty() || path.front() == '/' || path.find('\\') != std::string_view::npos ||
        path.find('\0') != std::string_view::npos)
        return false;
    for (size_t at = 0; at <= path.size();) {
        const size_t end = std::min(path.find('/', at), path.size());
        if (path.substr(at, end - at) == "..") return false;
        at = end + 1;
    }
    return true;
}

}  // namespace engine
