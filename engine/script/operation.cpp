/*
 * Collects the operations that register themselves on construction, and splits their names at the
 * last "::" into class and function.
 */
#include "engine/script/operation.h"

namespace engine {

// The local static is ready even if constructors of static objects in other files run first.
static std::vector<ScriptOperation*>& registeredOperations() {
    static std::vector<ScriptOperation*> all;
    return all;
}

ScriptOperation::ScriptOperation(const char* name, const Signature& signature) : name(name), signature(signature) {
    registeredOperations().push_back(this);
}

const std::vector<ScriptOperation*>& ScriptOperation::all() {
    return registeredOperations();
}

std::string_view ScriptOperation::className() const {
    const std::string_view whole = name;
    const size_t end = whole.rfind("::");
    // "Json::decode" gives "Json", and a name without "::" gives an empty text.
    return end == std::string_view::npos ? std::string_view() : whole.substr(0, end);
}

std::string_view ScriptOperation::nameInClass() const {
    const std::string_view whole = name;
    const size_t end = whole.rfind("::");
    return end == std::string_view::npos ? whole : whole.substr(end + 2);
}

}  // namespace engine
