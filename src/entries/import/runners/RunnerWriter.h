// Writes the runners of a team's line into the team that is here.
//
//     TRunnerWriter writer(katDB, teilnDB, teilnStDB, staffeln, protokoll, team, runners);
//     writer.SetFormerRunners(former); // only what is new since then
//     writer.PrepareTeam();
//     for (const TRunnerFields& runner : runners) writer.Write(runner);
//
// Whoever has another leg in the list than before changes places with the one there, and takes his
// card along. Somebody new runs for whom the list doesn't have any more. All others keep the order
// of the desk.
#pragma once

#include "data/rules/StaffelTables.h"
#include "entries/import/TeamImport.h"
#include "entries/rules/Runners.h"

#include <span>

// With his name as the table would store it.
TRunnerIdentity RunnerIdentityOf(const TRunnerFields& runner, const TDataSet& teilnStDB);

class TRunnerWriter {
public:
    // Of the team that teilnDB stands on; katDB stands on its class. teilnStDB is in the order
    // TeilnSt::ByStLNr, and shows only this team as long as the writer exists. runners are all of
    // the team's line; they outlive the writer. The protocol names the changes in a team that was
    // there: team is what people call it. Empty: a new one.
    TRunnerWriter(TDataSet& katDB, TDataSet& teilnDB, TKarteiTable& teilnStDB,
                  TStaffelTables& staffeln, IImportProtokoll& protokoll, const QString& team,
                  std::span<const TRunnerFields> runners);
    ~TRunnerWriter();
    TRunnerWriter(const TRunnerWriter&) = delete;

    void SetFormerRunners(std::vector<TRunnerFields> former);
    // Comes before the first of them is written. The team gets the runner records that its class
    // asks for; those who are one too many go with all that hangs on them.
    void PrepareTeam();
    // The table stands on him afterwards. False when nothing is new, or somebody else runs for him
    // by now; then the protocol says so.
    bool Write(const TRunnerFields& runner);

private:
    using TRunners = std::vector<TRunnerIdentity>;

    TRunners StoredRunners();
    int Find(const TRunnerIdentity& he, const TRunners& others) const;
    int FindInFormerList(const TRunnerIdentity& he) const;
    int FindReplacedRunner(const TRunnerIdentity& he, const TRunners& here) const;
    bool NeedsReordering(const TRunners& here) const;
    void ApplyListOrder();
    void MatchTeamToKat();
    int LastLeg() const;
    bool HasXtras(int leg) const;
    // Of the class: a substitute has none. Null: it has one.
    const char* RejectionReason(const TRunnerFields& runner) const;

    void WriteFields(const TRunnerFields& runner);
    void SetFields(const TRunnerFields& runner, bool isHe);
    void SetChip(const TRunnerFields& runner, bool isHe);
    bool IsCurrentRunner(const TRunnerFields& runner) const; // he, where the table stands
    void LogChange(int lNr, const char* kind, const char* what, const QString& item);

    TDataSet& katDB_;
    TKarteiTable& teilnStDB_;
    TStaffelTables& staffeln_;
    IImportProtokoll& protokoll_;
    const int teamIdNr_;
    const QString teamText_;
    const std::span<const TRunnerFields> runners_;
    TRunners listedRunners_; // those of them who have a place
    std::vector<TRunnerFields> formerRunners_;
    TRunners formerIdentities_; // theirs
    bool hasFormer_ = false;
};
