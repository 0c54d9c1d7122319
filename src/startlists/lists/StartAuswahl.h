// The selections that several report windows of the start have. A window declares one of them in
// its constructor.
#pragma once

#include "data/race/RaceKat.h"
#include "reports/window/ListForm.h"

class TStartAuswahlForm : public TListForm {
protected:
    TStartAuswahlForm(QWidget* owner, const char* name, const TListInfo& info = {});

    // WriteRecord gets the time,
    void AuswahlZeiten(std::function<std::set<int>(const TRaceKats& kats)> zeiten);
    void AuswahlZeiten(TZeitByLeg TRaceKat::*zeiten);
    // the class,
    void AuswahlKategorien();
    // or a number that only tells the rows apart.
    void AuswahlRestartLegs();
    struct TKatLeg {
        int KatNr, LNr;
    };
    TKatLeg RestartLegOf(TGridRecord row) const;

    // For selections of a window's own: makes the rows of its MemAuswahl; and the column of times.
    std::function<void()> OnAppendAuswahlRows;
    QString ZeitColumn;

    void AppendAuswahlRows() override { OnAppendAuswahlRows(); }
    TZNGridColumn* GetZeitColumn() override;

    TKarteiTable& KatDB = Table(Kat::Table);

private:
    // With or without a row for each leg.
    void AuswahlOfKats(const QString& zeitField, bool byLeg);
};
