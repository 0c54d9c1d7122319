// Base of report windows in which the user selects start times, classes or legs. A window defines
// its selection in the constructor. WriteRecord() is called with the key of each selected row.
#pragma once

#include "data/race/RaceKat.h"
#include "reports/window/ListForm.h"

class TStartAuswahlForm : public TListForm {
protected:
    TStartAuswahlForm(QWidget* owner, const char* name, const TListInfo& info = {});

    // Selection of start times. The key is the time.
    void DefineZeitAuswahl(std::function<std::set<int>(const TRaceKats& kats)> zeiten);
    void DefineZeitAuswahl(TZeitByLeg TRaceKat::*zeiten);
    // Selection of classes. The key is the class number.
    void DefineKatAuswahl();
    // Selection of legs with a restart. RestartLegOf() returns a row's class and leg.
    void DefineRestartLegAuswahl();
    struct TKatLeg {
        int KatNr, LNr;
    };
    TKatLeg RestartLegOf(TGridRecord row) const;

    // For DefineMemAuswahl(): the function that adds the rows, and the column with times.
    std::function<void()> OnFillMemAuswahl;
    QString ZeitColumn;

    void FillMemAuswahl() override { OnFillMemAuswahl(); }
    TZNGridColumn* GetZeitColumn() override;

    TKarteiTable& KatDB = AddTable(Kat::Table);

private:
    void DefineKatOrRestartLegAuswahl(const QString& zeitField, bool byRestartLeg);
};
