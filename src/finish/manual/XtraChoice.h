// A panel in which the user chooses between the runners of a leg, if its class allows extra
// runners. It takes the place of the window's selection panel.
//
// Input is saved in two passes. If the first pass finds several runners, it shows the panel and
// aborts. When the user has chosen a runner, OnChosen makes the window save again:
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
    // katDB on its class. Aborts if the leg has no runner, or if it has several and none is chosen.
    void LocateRunnerOrAbort(TDataSet& teilnDB, TKarteiTable& teilnStDB, TDataSet& katDB,
                             TDataSet& clubDB, int leg);

    void StoreOrgLayout();
    void ReadGridLayout();
    void SaveLayout();

private:
    QVariant ChosenIdNrOrAbort();
    // Makes the chosen runner the current record of `teilnStDB`, even if his IdNr has changed.
    // Aborts if he is now on another leg. If he was deleted, pass nullptr: the function then tells
    // the user and aborts.
    void LocateChosenRunnerOrAbort(TKarteiTable* teilnStDB);
    QVariant FindRunnerOrAbortIfSeveral(TDataSet& teilnDB, const TKarteiTable& teilnStDB,
                                        TDataSet& katDB, TDataSet& clubDB, int leg);
    void Show();

    TBaseReportForm& form_;
    std::pair<int, int> shownFor_; // IdNr of the team, and leg
};
