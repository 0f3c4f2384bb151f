/*
 * Keeps the compiled-in SOURCE_DIR as one string, built on the first call.
 */
#include "tools/source_dir.h"

const std::string& sourceDir() {
    static const std::string folder = SOURCE_DIR;
    return folder;
}
