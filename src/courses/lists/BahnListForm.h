// What the lists of courses and controls share.
#pragma once

#include "reports/window/ListForm.h"

class TBahnListForm : public TListForm {
protected:
    // It offers neither labels, nor an export, nor formats.
    TBahnListForm(QWidget* owner, const char* name, const QString& title, int reportId);

    void DefineBahnAuswahl();
    void WriteTotal(const QString& text, const QString& count); // a line of its own; native
};

// Into the columns of a series, from its first one on.
void WriteColumnSeries(TReportFelder& zeile, const QStringList& texts, int feldId);
// The columns of controls have no captions, unless the user has given them one.
void ClearPostenCaptions(TZNReportWriter& report, int layout);
