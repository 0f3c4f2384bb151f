#pragma once

#include <string>
#include <string_view>

#include "engine/files/files.h"

namespace engine {

// The key and default value of one setting in Preferences:
//
//     static constexpr Preference<bool> music{"bgm", true};
//
//     if (music.get()) ...
//     music.set(false);
template <class T>
struct Preference {
    std::string_view key;
    T fallback{};

    T get() const { return static_cast<T>(Preferences::getInt(key, static_cast<int>(fallback))); }
    void set(T value) const { Preferences::setInt(key, static_cast<int>(value)); }
};

template <>
struct Preference<std::string> {
    std::string_view key;

    std::string get() const { return Preferences::getText(key).value_or(""); }
    void set(std::string_view value) const { Preferences::setText(key, value); }
    void remove() const { Preferences::remove(key); }
};

}  // namespace engine
