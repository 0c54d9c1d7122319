// Writes the runners of an imported team line into the team's records.
//
//     TRunnerWriter writer(katDB, teilnDB, teilnStDB, staffeln, protokoll, team, runners);
//     writer.SetFormerRunners(former); // of the last import: writes only what has changed since
//     writer.AdjustTeamToKatAndListOrder();
//     for (const TRunnerFields& runner : runners) writer.Write(runner);
//
// If a runner has another leg in the list than before, he changes places with the runner on that
// leg and keeps his card. A new runner replaces one who is no longer in the list. All others keep
// the order that users have entered in this program.
#pragma once

#include "data/rules/StaffelTables.h"
#include "entries/import/TeamImport.h"
#include "entries/rules/Runners.h"

#include <span>

// Converts the name to the form in which teilnStDB stores it.
TRunnerIdentity IdentityInStoredForm(const TRunnerFields& runner, const TDataSet& teilnStDB);

class TRunnerWriter {
public:
    // Writes into teilnDB's current team, whose class must be katDB's current record. teilnStDB
    // must use the index TeilnSt::ByStLNr, and shows only this team while the writer exists.
    // `runners` are all runners of the line, and must outlive the writer. `team` is the team's name
    // in the protocol. For a new team it is empty, and no changes are logged.
    TRunnerWriter(TDataSet& katDB, TDataSet& teilnDB, TKarteiTable& teilnStDB,
                  TStaffelTables& staffeln, IImportProtokoll& protokoll, const QString& team,
                  std::span<const TRunnerFields> runners);
    ~TRunnerWriter();
    TRunnerWriter(const TRunnerWriter&) = delete;

    void SetFormerRunners(std::vector<TRunnerFields> former);
    // Call it first. Creates and deletes runners so that the team has the legs of its class.
    void AdjustTeamToKatAndListOrder();
    // Stores the runner, and makes him teilnStDB's current record. If nothing has changed since the
    // last import, or users have replaced or deleted him since, stores nothing and returns false.
    bool Write(const TRunnerFields& runner);

private:
    using TRunners = std::vector<TRunnerIdentity>;

    TRunners ReadStoredRunners();
    int Find(const TRunnerIdentity& runner, const TRunners& others) const;
    int FindInFormerList(const TRunnerIdentity& runner) const;
    int FindReplacedRunner(const TRunnerIdentity& runner, const TRunners& stored) const;
    bool NeedsReordering(const TRunners& stored) const;
    void ApplyListOrder();
    void AdjustTeamToKatAndLogLosses();
    int LastLeg() const;
    bool AllowsXtras(int leg) const;
    // Returns why the class has no place for the runner, or nullptr if it has one.
    const char* RejectionReason(const TRunnerFields& runner) const;
    // Returns whether the line has another runner on the same leg, before this one. If the team has
    // a place for only one of them, the other one is rejected.
    bool IsSecondOnLeg(const TRunnerIdentity& runner) const;

    void StoreRunnerOrReject(const TRunnerFields& runner);
    void SetFields(const TRunnerFields& runner, bool isSameRunner);
    void SetOrKeepChip(const TRunnerFields& runner, bool isSameRunner);
    bool IsCurrentRunner(const TRunnerFields& runner) const;
    void LogChange(int lNr, const char* kind, const char* what, const QString& item);

    TDataSet& katDB_;
    TKarteiTable& teilnStDB_;
    TStaffelTables& staffeln_;
    IImportProtokoll& protokoll_;
    const int teamIdNr_;
    const QString teamText_;
    const std::span<const TRunnerFields> runners_;
    TRunners listedRunners_; // runners_ for whom the class has a leg
    std::vector<TRunnerFields> formerRunners_;
    TRunners formerIdentities_; // of formerRunners_
    bool hasFormer_ = false;
};
