// Rounds lengths in layouts and outputs to the nearest whole number, and halves to the even one.
#pragma once

#include <cmath>

inline int Rounded(double value) {
    return static_cast<int>(std::lrint(value));
}
