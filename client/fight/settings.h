#pragma once

#include "engine/files/preference.h"

// Whether the player has hidden the rival's emotes.
constexpr engine::Preference<bool> rivalIsMuted{"showemo"};
