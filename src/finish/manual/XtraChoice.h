// Who of the runners of a leg is meant, when its class allows extra runners: the panel in which the
// user picks one, for report windows without a selection of their own.
//
// An entry is saved in two passes. The first finds several runners, shows them and aborts; when the
// user has picked one, OnChosen has the window save again, and the second pass goes to him:
//
//     XtraChoice.OnChosen = [this] { Save(); };
//     … XtraChoice.LocateRunner(TeilnDB, TeilnStDB, KatDB, ClubDB, leg);
//
// It is a member of the window, which passes on the reading and saving of its grid layout, and
// hides it when the user goes back to the entry.
#pragma once

#include "reports/window/BaseReport.h"

class TXtraChoice {
public:
    explicit TXtraChoice(TBaseReportForm& form); // while that is constructed
    TXtraChoice(const TXtraChoice&) = delete;

    TZNGrid* TeilnAuswGrid;
    TZNGridView* tvTeilnAusw;
    TZNMenuItem* btn_SaveXtra;
    TEvent<> OnChosen;

    bool IsShown() const;
    void Hide();

    // teilnDB stands on the team and katDB on its class. Moves teilnStDB to the runner of the leg,
    // or aborts: the user has to choose first, or was told that the runner is missing.
    void LocateRunner(TDataSet& teilnDB, TKarteiTable& teilnStDB, TDataSet& katDB, TDataSet& clubDB,
                      int leg);

    void StoreOrgLayout();
    void ReadLayout();
    void SaveLayout();

private:
    QVariant ChosenRunner();
    void CheckChosenRunner(TKarteiTable* runner); // goes to the chosen one as he is now, or aborts
    QVariant FindOnlyRunnerOrAsk(TDataSet& teilnDB, const TKarteiTable& teilnStDB, TDataSet& katDB,
                                 TDataSet& clubDB, int leg);
    void Show();

    TBaseReportForm& form_;
    std::pair<int, int> shownFor_; // IdNr of the team, and leg
};
