// The CSS of published HTML pages: the common style sheet, and rules for the columns of a layout.
#pragma once

#include "framework/formats/RptFontStyle.h"
#include "reports/model/RptLabel.h"

#include <QStringList>

const QStringList& StyleSheetLines();
// Returns rules for phones: tables are as wide as the screen, but at least half of `pageWidth`.
QStringList PhoneStyleLines(int pageWidth);

// Return CSS declarations, each followed by "; ", or an empty string for the default style.
QString FontStyleCSS(TFontStyles styles);
QString AlignmentCSS(int format);

// Returns the id of the style sheet's rule for an alignment; empty for left-aligned columns.
QString AlignmentId(int format);

struct TCellStyle {
    QString Id;   // id of the column's cells; may be empty
    QString Rule; // CSS rule for Id; empty if the style sheet has one
};
// Layout 0 is the layout of the group headers. `position` counts the shown columns.
TCellStyle GetCellStyle(const TRptLabel& column, int layout, int position);
