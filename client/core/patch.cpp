/*
 * Keeps a list of patch slots and runs the replacements they hold. Slots join the list when they
 * are constructed, and find() and clearClass() search it by name. run() and play() need a filled
 * slot, which the PATCHABLE macros test first.
 */
#include "client/core/patch.h"

// A static inside a function is created at its first use, so slots can register before main() in
// whatever order they are constructed.
static std::vector<PatchSlotBase*>& allSlots() {
    static std::vector<PatchSlotBase*> slots;
    return slots;
}

PatchSlotBase::PatchSlotBase(const char* name, const Signature& signature) : ScriptOperation(name, signature) {
    allSlots().push_back(this);
}

void PatchSlotBase::fill(std::shared_ptr<const PatchBody> body) {
    m_body = std::move(body);
    filled = m_body != nullptr;
    m_skipsReplacement = false;
}

bool PatchSlotBase::run(const void* const* values, void (*take)(void* from, void* to), void* result) {
    // Skips one call only: the method runs its own body, and the next call uses the replacement
    // again.
    if (std::exchange(m_skipsReplacement, false)) return false;
    const std::shared_ptr<const PatchBody> body = m_body;  // keeps the body alive if it empties its own slot
    return body->run(*this, values, take, result);
}

engine::Routine PatchSlotBase::play(std::vector<const void*> values, bool& done) {
    if (std::exchange(m_skipsReplacement, false)) co_return;
    const std::shared_ptr<const PatchBody> body = m_body;
    co_await body->play(*this, values.data(), done);
}

std::vector<PatchSlotBase*> PatchSlotBase::find(std::string_view name) {
    std::vector<PatchSlotBase*> found;
    for (PatchSlotBase* slot : allSlots())
        if (slot->name == name) found.push_back(slot);
    return found;
}

void PatchSlotBase::clearClass(std::string_view className) {
    for (PatchSlotBase* slot : allSlots())
        if (slot->className() == className) slot->clear();
}
