// Lengths in layouts and outputs become whole numbers here: the nearest, and of a half the even
// one.
#pragma once

#include <cmath>

inline int Rounded(double value) {
    return static_cast<int>(std::lrint(value));
}
