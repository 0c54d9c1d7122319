// Set this property in a window that updates the rows of its selection itself, so that a refresh
// doesn't read them again.
//
//     setProperty(RefreshesRowsItself, true);
#pragma once

inline constexpr char RefreshesRowsItself[] = "RefreshesRowsItself";
