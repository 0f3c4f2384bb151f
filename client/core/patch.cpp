#include "client/core/patch.h"

static std::vector<PatchSlotBase*>& allSlots() {
    static std::vector<PatchSlotBase*> slots;
    return slots;
}

PatchSlotBase::PatchSlotBase(const char* name) : name(name) {
    allSlots().push_back(this);
}

std::vector<PatchSlotBase*> PatchSlotBase::find(std::string_view name) {
    std::vector<PatchSlotBase*> found;
    for (PatchSlotBase* slot : allSlots())
        if (slot->name == name) found.push_back(slot);
    return found;
}

void PatchSlotBase::clearClass(std::string_view className) {
    for (PatchSlotBase* slot : allSlots()) {
        const std::string_view name = slot->name;
        if (name.starts_with(className) && name.substr(className.size()).starts_with("::")) slot->clear();
    }
}
