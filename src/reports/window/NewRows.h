// Lists show their selection as it is now when they are refreshed. A window that brings its rows up
// to date by itself, whenever it is built, says so by this property:
//
//     setProperty(RefreshesRowsItself, true);
#pragma once

inline constexpr char RefreshesRowsItself[] = "RefreshesRowsItself";
