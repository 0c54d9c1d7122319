// A window sets this property if it updates the rows of its panel "Auswahl" itself. A refresh then
// doesn't read the rows.
//
//     setProperty(RefreshesRowsItself, true);
#pragma once

inline constexpr char RefreshesRowsItself[] = "RefreshesRowsItself";
