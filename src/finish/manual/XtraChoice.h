// Lets the user choose between the runners of a leg if its class allows extra runners. The panel is
// for report windows without a selection of their own.
//
// An entry is saved in two passes. If the first pass finds several runners, it shows them and
// aborts. When the user has chosen one, OnChosen makes the window save again:
//
//     XtraChoice.OnChosen = [this] { Save(); };
//     … XtraChoice.LocateRunnerOrAbort(TeilnDB, TeilnStDB, KatDB, ClubDB, leg);
#pragma once

#include "reports/window/BaseReport.h"

class TXtraChoice {
public:
    explicit TXtraChoice(TBaseReportForm& form); // call it in the constructor of the form
    TXtraChoice(const TXtraChoice&) = delete;

    TZNGrid* TeilnAuswGrid;
    TZNGridView* tvTeilnAusw;
    TZNMenuItem* btn_SaveXtra;
    TEvent<> OnChosen;

    bool IsShown() const;
    void Hide();

    // Makes the leg's runner the current record of teilnStDB. teilnDB must be on the team, and
    // katDB on its class. Aborts if the user has to choose first or the runner is missing.
    void LocateRunnerOrAbort(TDataSet& teilnDB, TKarteiTable& teilnStDB, TDataSet& katDB,
                             TDataSet& clubDB, int leg);

    void StoreOrgLayout();
    void ReadGridLayout();
    void SaveLayout();

private:
    QVariant ChosenRunnerOrAbort();
    // Finds the chosen runner even if his IdNr has changed. Throws EAbort if he isn't on the leg
    // any more. `runner` is null if his record is gone.
    void LocateChosenRunnerOrAbort(TKarteiTable* runner);
    QVariant FindOnlyRunnerOrAbort(TDataSet& teilnDB, const TKarteiTable& teilnStDB,
                                   TDataSet& katDB, TDataSet& clubDB, int leg);
    void Show();

    TBaseReportForm& form_;
    std::pair<int, int> shownFor_; // IdNr of the team, and leg
};
