/*
 * Turns the encoded name of a type into its readable form, or keeps it if decoding fails.
 */
#include "client/core/singleton.h"

#include <cxxabi.h>

#include <cstdlib>

std::string className(const std::type_info& type) {
    int status = 0;
    char* readable = abi::__cxa_demangle(type.name(), nullptr, nullptr, &status);
    const std::string name = status == 0 ? readable : type.name();
    std::free(readable);
    return name;
}
