#pragma once

// A tuning number of worldpar_mobile.csv, by its id. Each has a name where it is used:
//
//     static constexpr Parameter runesToWake{50401};
enum class Parameter : int {};
