// Font styles for single fields of reports and labels.
#pragma once

#include "framework/basics/FontText.h"

#include <QFlags>

enum TFontStyle : quint8 { fsBold = 1, fsItalic = 2, fsUnderline = 4, fsStrikeOut = 8 };
Q_DECLARE_FLAGS(TFontStyles, TFontStyle)
Q_DECLARE_OPERATORS_FOR_FLAGS(TFontStyles)

// A list puts these characters in front of a field's text: RptMark::Bold + text.
namespace RptMark {
inline constexpr QChar Bold{1};
inline constexpr QChar Italic{2};
inline constexpr QChar Underline{3};
inline constexpr QChar StrikeOut{4};
} // namespace RptMark

// Removes the control characters from the start of the text and returns their styles.
TFontStyles ParseRptFontStyle(QString& text);

TZNFont WithAddedStyles(TZNFont font, TFontStyles styles);
