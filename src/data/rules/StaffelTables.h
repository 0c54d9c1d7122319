// Changes teams together with their runners. Teams and runners are deleted only with this class.
//
//     TStaffelTables staffeln(*AktWK());
//     TTableTransaction transaction = staffeln.Begin();
//     if (staffeln.Teiln.Locate(Teiln::IdNr, team)) staffeln.DeleteStaffel();
//     transaction.Commit();
//
// Deleting a runner also deletes the address, the read cards and the radio punches, since nobody
// could find them any more. The runner's times in the finish log were really taken, so they stay
// with the card's number, but belong to no runner.
//
// Without Commit() nothing is changed. The functions throw if they fail. Datasets that show these
// records see the changes after a refresh. TableChanges.h has the rules for transactions.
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
    // KARTEI_KEYORRECDELETED if another PC has changed it, so that its RecordHash isn't `seen` any
    // more: the user shall not delete data without knowing of it, such as a new finish.
    bool LocateUnchanged(const QVariant& team, const QString& seen);

    // --- Functions for the current team of Teiln ---

    // Creates one runner for each leg of katDB's current class, and the first extra runner where
    // the class allows extra runners. Deletes runners of other legs, and extra runners where the
    // class allows none. katDB may be in edit state.
    void MatchTeamToKat(TDataSet& katDB);
    void DeleteLaeufer();
    void DeleteStaffel(); // deletes its runners too

    // Creates and deletes runners so that all teams of katDB's current class match it.
    void MatchAllTeamsToKat(TDataSet& katDB);

    // Gives the current runner of TeilnSt another LNr in the team. The runner's times in the finish
    // log get the new LNr too.
    void MoveLaeufer(int lNr);

private:
    void DeleteDependentRecords(); // call it before the runner is deleted
    void DeleteAdresse();
    void DeletePunches();
    void ReassignFinishTimes(const QString& filter, const QVariant& newLNr = {});

    bool isDeletingTeam_ = false;
    std::exception_ptr failure_;
};

// Call this after runners of the active team have got other LNrs. `lNrs` maps the old numbers to
// the new ones. Their times in the finish log get the new LNrs once the caller's transaction is
// committed, since card readers don't lock the finish log.
void MoveFinishTimes(const TKarteiTable& teilnDB, const std::map<int, int>& lNrs);
// Call this after the active team has got another start number. Its times in the finish log get the
// new number.
void MoveFinishTimes(const TKarteiTable& teilnDB, int formerStartNr);

// The tables with the data of a race that isn't stored in the teams: read cards, station memories,
// radio punches and the finish log.
extern const QStringList RaceDataTables;

// Deletes all teams with the addresses of their runners, and the records of RaceDataTables, in one
// transaction. Only times that were taken today stay in the finish log, and belong to no runner.
// Don't empty Teiln and TeilnSt instead: new records would get the old numbers again, and a card
// log, window or other PC that remembers a number would take a new runner for the old one.
void DeleteAllStaffeln(const TQVWKDaten& wk);

// Deletes katDB's current class with its radio controls. The class must have no teams any more.
// Throws like LocateUnchanged() if another PC has changed the class.
void DeleteKategorie(TKarteiTable& katDB);
// Call this after the class has got another number. Its radio controls get the new number.
void MoveFunkpostenToKat(const TKarteiTable& katDB, int formerKatNr);

// Returns whether another runner of the team has the same address.
bool IsAdresseShared(const TKarteiTable& teilnStDB);
