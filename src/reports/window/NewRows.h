// Set this property in a window that updates the rows of its selection itself. Otherwise a
// refreshed list reads them again.
//
//     setProperty(RefreshesRowsItself, true);
#pragma once

inline constexpr char RefreshesRowsItself[] = "RefreshesRowsItself";
