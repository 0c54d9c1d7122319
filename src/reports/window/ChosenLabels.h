// Restricts labels to some of a report's records:
//
//     const TChosenLabels chosen(*this, [&](int idNr) { return …; });
//     TListForm::WriteLabels();
#pragma once

#include "reports/window/BaseReport.h"

#include <QScopedValueRollback>

// While this object exists, lines that aren't chosen have no IdNr, and so get no label.
class TChosenLabels {
public:
    TChosenLabels(TBaseReportForm& form, const std::function<bool(int idNr)>& isChosen)
        : lines_(form.ReportWriter.ZeilenListe) {
        for (TReportZeile& zeile : form.ReportWriter.ZeilenListe) {
            const bool isLabel = zeile.zTyp == form.rpt_ztLabel && zeile.IdNr >= 0;
            if (isLabel && !isChosen(zeile.IdNr)) zeile.IdNr = TReportZeile::KeinSatz;
        }
    }

private:
    const QScopedValueRollback<std::vector<TReportZeile>> lines_;
};
