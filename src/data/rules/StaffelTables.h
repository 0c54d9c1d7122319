// Changes teams together with their runners. Teams and runners are deleted only with this class.
//
//     TStaffelTables staffeln(*AktWK());
//     TTableTransaction transaction = staffeln.Begin();
//     if (staffeln.Teiln.Locate(Teiln::IdNr, team)) staffeln.DeleteStaffel();
//     transaction.Commit();
//
// Deleting a runner also deletes the address, the read cards and the radio punches. The runner's
// times stay in the finish log, without a runner.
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

    // Moves Teiln to the team. Returns false if another PC has deleted the team. Throws
    // KARTEI_KEYORRECDELETED if another PC has changed the team. `seen` is the RecordHash of the
    // record that the user saw.
    bool LocateOrThrowIfChanged(const QVariant& team, const QString& seen);

    // --- Functions for the current team of Teiln ---

    // Creates missing runners: one for each leg of katDB's current class, and one extra runner for
    // each leg that allows extra runners. Deletes runners for whom the class has no place. katDB
    // may be in edit state.
    void AdjustTeamToKat(TDataSet& katDB);
    void DeleteLaeuferOfTeam();
    void DeleteStaffel(); // deletes its runners too

    void AdjustTeamsOfKat(TDataSet& katDB);

    // Changes the LNr in the finish log too.
    void ChangeLNrOfLaeufer(int lNr);

private:
    void DeleteRecordsOfLaeufer(); // call it before the runner is deleted
    void DeleteUnsharedAdresseOfLaeufer();
    void DeletePunchesOfLegOrXtra();
    void ReassignOrUnassignTimesOfLaeufer();
    void ReassignOrUnassignTimes(const QString& filter, const QVariant& newLNr = {});

    bool isDeletingTeam_ = false;
    std::exception_ptr failure_;
};

// After the caller's transaction, changes LNrs of teilnDB's current team in the finish log. `lNrs`
// maps old LNrs to new ones.
void MoveFinishTimesAfterCommit(const TKarteiTable& teilnDB, const std::map<int, int>& lNrs);
// After the caller's transaction, moves the finish times of teilnDB's current team to its new bib
// number.
void MoveFinishTimesAfterCommit(const TKarteiTable& teilnDB, int formerStartNr);

// The tables with race data outside of the teams: read cards, station memories, radio punches and
// the finish log.
extern const QStringList RaceDataTables;

// Deletes all teams with their runners' addresses, and the records of RaceDataTables, in one
// transaction. Only today's times stay in the finish log. Don't empty Teiln and TeilnSt instead:
// new runners would get the old numbers, and card logs, windows and other PCs would take them for
// the old runners.
void DeleteAllStaffelnAndRaceData(const TQVWKDaten& wk);

// Deletes katDB's current class and its radio controls. The class must have no teams. Throws
// KARTEI_KEYORRECDELETED if another PC has changed it.
void DeleteKatAndFunkposten(TKarteiTable& katDB);
// Call this after the number of katDB's current class has changed.
void MoveFunkpostenToKat(const TKarteiTable& katDB, int formerKatNr);

bool IsAdresseSharedInTeam(const TKarteiTable& teilnStDB);
