// A panel in which the user chooses between the runners of a leg, if its class allows extra
// runners. It replaces the selection of the report window.
//
// Input is saved in two passes. If the first pass finds several runners, it shows them and aborts.
// When the user has chosen one, OnChosen makes the window save again:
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
    // katDB on its class. Aborts if there is no runner, or if there are several and none is chosen.
    void LocateRunnerOrAbort(TDataSet& teilnDB, TKarteiTable& teilnStDB, TDataSet& katDB,
                             TDataSet& clubDB, int leg);

    void StoreOrgLayout();
    void ReadGridLayout();
    void SaveLayout();

private:
    QVariant ChosenRunnerOrAbort();
    // Finds the chosen runner even if his IdNr has changed. Aborts if he isn't on the leg any more.
    // Pass null as `runner` if his record is gone.
    void LocateChosenRunnerOrAbort(TKarteiTable* runner);
    QVariant FindRunnerOrAbortIfSeveral(TDataSet& teilnDB, const TKarteiTable& teilnStDB,
                                        TDataSet& katDB, TDataSet& clubDB, int leg);
    void Show();

    TBaseReportForm& form_;
    std::pair<int, int> shownFor_; // IdNr of the team, and leg
};
