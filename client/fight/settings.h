#pragma once

#include "engine/files/preference.h"

// The player wants to see no emotes.
constexpr engine::Preference<bool> rivalIsMuted{"showemo"};
