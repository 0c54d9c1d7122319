// Font styles for single fields of reports and labels. Control characters in front of a field's
// text make it bold, italic, underlined or struck out.
#pragma once

#include "framework/basics/FontText.h"

#include <QFlags>

enum TFontStyle : quint8 { fsBold = 1, fsItalic = 2, fsUnderline = 4, fsStrikeOut = 8 };
Q_DECLARE_FLAGS(TFontStyles, TFontStyle)
Q_DECLARE_OPERATORS_FOR_FLAGS(TFontStyles)

// A list puts these control characters in front of a field's text: RptMark::Bold + text.
namespace RptMark {
inline constexpr QChar Bold{1};
inline constexpr QChar Italic{2};
inline constexpr QChar Underline{3};
inline constexpr QChar StrikeOut{4};
} // namespace RptMark

// Removes the control characters from the start of the text and returns the styles that they stand
// for.
TFontStyles ParseRptFontStyle(QString& text);

// Returns the font with these styles added to its own.
TZNFont WithStyles(TZNFont font, TFontStyles styles);
