#pragma once

#include "client/core/singleton.h"

// A patchable class that is made while scripts run already says so, and a script can take part under the class's own
// name: patch('HeroBase', 'HeroBase', function(hero) ... end). All windows do.
template <class T>
struct Constructor {
    static void nothing(T&) {}  // to call it later has no sense
    static const char* name() {
        static const auto& whole = *new std::string(className(typeid(T)) + "::" + className(typeid(T)));
        return whole.c_str();
    }
    static inline PatchSlot<T, void> slot{name(), engine::scriptMethod<&nothing>};
};
template <class T>
T* constructed(T* made) {
    if (Constructor<T>::slot.filled) Constructor<T>::slot.call(*made);
    return made;
}
