// When a list is refreshed, it normally reads the rows of its selection again. Set this property in
// a window that updates its rows itself in each build:
//
//     setProperty(RefreshesRowsItself, true);
#pragma once

inline constexpr char RefreshesRowsItself[] = "RefreshesRowsItself";
