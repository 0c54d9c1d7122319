// The look of HTML pages: the style sheet that all have, and the rules that come from a layout.
#pragma once

#include "framework/formats/RptFontStyle.h"
#include "reports/model/RptLabel.h"

#include <QStringList>

const QStringList& StyleSheetLines();
// On a phone the tables are as wide as the screen, but no less than half of the page.
QStringList PhoneStyleLines(int pageWidth);

// Declarations, each with "; " at its end; empty for what is usual.
QString FontStyleCSS(TFontStyles styles);
QString AlignmentCSS(int format);

// The id of the style sheet's rule for a column's alignment; empty on the left.
QString AlignmentId(int format);

struct TCellStyle {
    QString Id;   // of the column's cells; may be empty
    QString Rule; // for that id, unless the style sheet has it
};
// Layout 0 is that of the headers; the position counts the shown columns from 0.
TCellStyle GetCellStyle(const TRptLabel& column, int layout, int position);
