// Background colours of the time-taking windows.
#pragma once

#include <QColor>

namespace ZeitnahmeColor {
constexpr QColor Bad{255, 221, 221};
constexpr QColor Good{221, 255, 221};
constexpr QColor Warning{255, 221, 128};
} // namespace ZeitnahmeColor
