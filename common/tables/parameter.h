#pragma once

// The id of a number in worldpar_mobile.csv, with which designers tune the game. Each file that uses one gives it a
// name:
//
//     static constexpr Parameter runesToWake{50401};
enum class Parameter : int {};
