// Bold and the like inside the fields of reports and labels: marks in front of a field's text.
#pragma once

#include "framework/basics/FontText.h"

#include <QFlags>

enum TFontStyle : quint8 { fsBold = 1, fsItalic = 2, fsUnderline = 4, fsStrikeOut = 8 };
Q_DECLARE_FLAGS(TFontStyles, TFontStyle)
Q_DECLARE_OPERATORS_FOR_FLAGS(TFontStyles)

// What a list writes in front of a field: RptMark::Bold + text.
namespace RptMark {
inline constexpr QChar Bold{1};
inline constexpr QChar Italic{2};
inline constexpr QChar Underline{3};
inline constexpr QChar StrikeOut{4};
} // namespace RptMark

// Removes the marks from the start of the text and returns what they mean.
TFontStyles ParseRptFontStyle(QString& text);

// The font with these styles besides its own.
TZNFont WithStyles(TZNFont font, TFontStyles styles);
