// For changes to teams that touch their runners too. A runner who is deleted takes his address and
// his read cards with him; nobody could find them any more, and the next runner would inherit them.
//
//     TStaffelTables staffeln(*AktWK());
//     const TTableTransaction transaction = staffeln.Begin();
//     if (staffeln.Teiln.Locate("IdNr", team)) staffeln.AdjustLaeufer(katDB);
//     transaction.Commit();
//
// Without Commit nothing has changed. What fails is raised. Datasets that show these records see
// the changes after a refresh. See TableChanges.h for what holds during a transaction.
#pragma once

#include "data/competition/WKDatenAllg.h"
#include "data/rules/TableChanges.h"

class TStaffelTables {
public:
    explicit TStaffelTables(const TUrWKDaten& wk);

    TOwnTable Teiln;
    TOwnTable TeilnSt;
    TOwnTable Adress;
    TOwnTable Chip; // read cards

    TTableTransaction Begin() { return TTableTransaction({&Teiln, &TeilnSt, &Adress, &Chip}); }

    // Goes to the team. False when another PC has deleted it. KARTEI_KEYORRECDELETED is raised when
    // its RecordHash isn't the one the user saw: nobody removes what he doesn't know of, such as a
    // finish that has come in.
    bool LocateSeen(const QVariant& team, const QString& seen);

    // --- Of the team that Teiln stands on ---

    // One runner for each leg of the class that katDB stands on, which may be being edited, and the
    // first extra runner where the class has them; all others go.
    void AdjustLaeufer(TDataSet& katDB);
    void DeleteLaeufer();

    // The same for all teams of the class that katDB stands on.
    void AdjustKategorie(TDataSet& katDB);

private:
    void DeleteAnhang(); // of the runner who is about to be deleted
    void RunKorrnamen(TDataSet& katDB, bool deleteTeiln);
    std::exception_ptr failure_;
};

// Somebody else in the runner's team has the same address.
bool HasOtherAdressat(const TKarteiTable& teilnStDB);
