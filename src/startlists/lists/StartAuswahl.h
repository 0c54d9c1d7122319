// The selections that several report windows of the start have. A window declares one of them in
// its constructor.
#pragma once

#include "data/race/RaceKat.h"
#include "reports/window/ListForm.h"

class TStartAuswahlForm : public TListForm {
protected:
    TStartAuswahlForm(QWidget* owner, const char* name, const TListInfo& info = {});

    // WriteRecord gets the time,
    void DefineZeitAuswahl(std::function<std::set<int>(const TRaceKats& kats)> zeiten);
    void DefineZeitAuswahl(TZeitByLeg TRaceKat::*zeiten);
    // the class,
    void DefineKatAuswahl();
    // or a number that only tells the rows apart.
    void DefineRestartLegAuswahl();
    struct TKatLeg {
        int KatNr, LNr;
    };
    TKatLeg RestartLegOf(TGridRecord row) const;

    // For selections of a window's own: makes the rows of its DefineMemAuswahl; and the column of
    // times.
    std::function<void()> OnAppendAuswahlRows;
    QString ZeitColumn;

    void AppendAuswahlRows() override { OnAppendAuswahlRows(); }
    TZNGridColumn* GetZeitColumn() override;

    TKarteiTable& KatDB = AddTable(Kat::Table);

private:
    // With or without a row for each leg.
    void DefineKatOrLegAuswahl(const QString& zeitField, bool byLeg);
};
