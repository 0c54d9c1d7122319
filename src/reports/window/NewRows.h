// A refreshed list normally reads the rows of its selection again. Set this property in a window
// that updates the rows itself:
//
//     setProperty(RefreshesRowsItself, true);
#pragma once

inline constexpr char RefreshesRowsItself[] = "RefreshesRowsItself";
