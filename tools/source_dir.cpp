#include "tools/source_dir.h"

const std::string& sourceDir() {
    static const std::string folder = SOURCE_DIR;
    return folder;
}

const std::string& keysDir() {
    static const std::string folder = KEYS_DIR;
    return folder;
}
