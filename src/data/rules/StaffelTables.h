// For changes to teams that touch their runners too, and the one way to delete teams and runners.
//
//     TStaffelTables staffeln(*AktWK());
//     TTableTransaction transaction = staffeln.Begin();
//     if (staffeln.Teiln.Locate(Teiln::IdNr, team)) staffeln.DeleteStaffel();
//     transaction.Commit();
//
// What hangs on a runner goes with him, however he is deleted here: his address, his read cards and
// his radio punches. Nobody could find them any more. His times in the finish log were really
// taken: they stay, with the card's number, and are nobody's.
//
// Without Commit nothing has changed. What fails is raised. Datasets that show these records see
// the changes after a refresh. See TableChanges.h for what holds during a transaction.
#pragma once

#include "data/competition/WKDatenAllg.h"
#include "data/rules/TableChanges.h"

#include <map>

class TQVWKDaten;

class TStaffelTables {
public:
    explicit TStaffelTables(const TUrWKDaten& wk) : TStaffelTables(wk.aktWKVerz) {}
    explicit TStaffelTables(const QString& wkVerz);

    TTableCursor Teiln;
    TTableCursor TeilnSt;
    TTableCursor Adress;
    TTableCursor Chip;      // read cards
    TTableCursor SpPunch;   // radio punches
    TTableCursor FinishLog; // taken times

    TTableTransaction Begin() {
        return TTableTransaction({&Teiln, &TeilnSt, &Adress, &Chip, &SpPunch, &FinishLog});
    }

    // Goes to the team. False when another PC has deleted it. KARTEI_KEYORRECDELETED is raised when
    // its RecordHash isn't the one the user saw: nobody removes what he doesn't know of, such as a
    // finish that has come in.
    bool LocateUnchanged(const QVariant& team, const QString& seen);

    // --- Of the team that Teiln stands on ---

    // One runner for each leg of the class that katDB stands on, which may be being edited, and the
    // first extra runner where the class has them; all others go.
    void MatchTeamToKat(TDataSet& katDB);
    void DeleteLaeufer();
    void DeleteStaffel(); // with its runners

    // The same for all teams of the class that katDB stands on.
    void MatchAllTeamsToKat(TDataSet& katDB);

    // The runner that TeilnSt stands on gets another LNr in his team, and keeps his taken times.
    void MoveLaeufer(int lNr);

private:
    void DeleteDependentRecords(); // of the runner who is about to be deleted
    void DeleteAdresse();
    void DeletePunches();
    void ReassignFinishTimes(const QString& filter, const QVariant& newLNr = {});

    bool isDeletingTeam_ = false;
    std::exception_ptr failure_;
};

// Runners of that team have other LNrs now, and their taken times know them by these. It is done
// once the caller's transaction is on the disk, since card readers don't lock the finish log.
void MoveFinishTimes(const TKarteiTable& teilnDB, const std::map<int, int>& lNrs);
// The same once the active team has another start number: they go with it.
void MoveFinishTimes(const TKarteiTable& teilnDB, int formerStartNr);

// What a race leaves behind beside the teams' own results: read cards, station memories, radio
// punches and taken times.
extern const QStringList RaceDataTables;

// All teams go, with the addresses of their runners and with RaceDataTables; only times that were
// taken today stay in the finish log, and are nobody's. It all happens in one transaction, or
// nothing. Never empty Teiln and TeilnSt instead: their numbers would begin anew, and whatever
// still knows an old one (a card log, a window, another PC) would take a new runner for the old.
void DeleteAllStaffeln(const TQVWKDaten& wk);

// The class that katDB stands on goes, with its radio controls. It has no teams any more. Raised as
// by LocateUnchanged when another PC has changed it.
void DeleteKategorie(TKarteiTable& katDB);
// It has got another number, and takes its radio controls along.
void MoveFunkpostenToKat(const TKarteiTable& katDB, int formerKatNr);

// Somebody else in the runner's team has the same address.
bool IsAdresseShared(const TKarteiTable& teilnStDB);
