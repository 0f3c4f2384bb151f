#pragma once

#include "client/core/singleton.h"

// Lets scripts run a function when an object is created: patch('HeroBase', 'HeroBase', function(hero) ... end). The
// class must be patchable. Call constructed() as soon as scripts can use the object: usually in its constructor.
template <class T>
struct Constructor {
    static void doNothing(T&) {}
    static const char* name() {
        static const auto& whole = *new std::string(className(typeid(T)) + "::" + className(typeid(T)));
        return whole.c_str();
    }
    static inline PatchSlot<T, void> slot{name(), engine::scriptMethod<&doNothing>};
};
template <class T>
T* constructed(T* made) {
    if (Constructor<T>::slot.filled) Constructor<T>::slot.call(*made);
    return made;
}
