// Base of the lists of courses and controls.
#pragma once

#include "reports/window/ListForm.h"

class TBahnListForm : public TListForm {
protected:
    // Turns off the labels, the export and the output formats.
    TBahnListForm(QWidget* owner, const char* name, const QString& title, int reportId);

    void DefineBahnAuswahl();
    // Translates `text`.
    void WriteTotal(const QString& text, const QString& count);
};

void WriteColumnSeries(TReportFelder& zeile, const QStringList& texts, int feldId);
// Removes the captions of the control columns, except those that the user has set.
void ClearPostenHeadersUnlessCustom(TZNReportWriter& report, int line);
