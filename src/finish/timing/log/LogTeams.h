// Reads the teams for the finish log, and writes finishes to them.
//
// Keeps the teams that were read, in case the tables can't be reached later. Failures are thrown.
#pragma once

#include "data/competition/QVWKDaten.h"
#include "data/race/Race.h"
#include "data/rules/cards/CardHolder.h"
#include "data/schema/FieldNames.h"
#include "finish/timing/log/LogRow.h"
#include "tables/engine/ChangeMark.h"

#include <QHash>

// A runner who is entered with a card.
struct TChipOwner {
    int StartNr = -1;
    int ChipNr = -1; // as in his entry
    int LNr = -1;
    TCardHolder Run = {};

    bool HasTeamAndLegOf(const TLogRow& row) const; // the row is of his team and leg
};
// Returns the runner who was on the course at this competition time. Returns nullptr if there was
// none, or if there were runners of two teams.
const TChipOwner* FindOwnerAt(std::span<const TChipOwner> owners, int zeit);

// A runner who may have run a leg with extra runners.
struct TXtraCandidate {
    int LNr;
    QString Name, Vorname;
    QVariant ChipNr;
    int Ziel;
};

class TLogTeams {
public:
    explicit TLogTeams(const TQVWKDaten& wk);

    int NameLayout = 0; // applies to names that are read later

    // --- These functions don't open the tables ---

    const TRaceTeam* Find(int startNr) const;
    // Returns the FCode for a row with a start number and a time.
    int ComputeFCode(const TLogRow& row) const;
    int LegFinish(const TLogRow& row) const;
    bool MatchesLegFinish(const TLogRow& row) const;
    QStringList StartNrsOf(int chipNr) const; // of the teams with this card
    // Returns whether the time doesn't fit the last control on the card of the row's runner.
    bool IsFarFromLastPosten(const TLogRow& row) const;

    // --- These functions need the tables ---

    void Open(); // refreshes tables that are already open
    void Close() noexcept;
    using TMarks = std::array<TChangeMark, 3>;
    // Opens the tables of teams, runners and cards, and returns their change marks.
    TMarks OpenAndReadChangeMarks();
    const TKarteiTable& Teams() const { return teilnDB_; }
    const TKarteiTable& Runners() const { return teilnStDB_; }
    const TKarteiTable& Cards() const { return chipDB_; }

    void ReadAll();
    void Read(int startNr);

    // Makes the row's time the finish of its runner, even if he has another finish. Sets the row's
    // FCode, ChipNr and LNr, and stores nothing if FCode is an error. On a leg with extra runners,
    // the best one counts for the team. On such a leg, set `isRunnerChosen` if a person or the card
    // number has chosen the leg's own runner.
    void ApplyLegResult(TLogRow& row, bool isRunnerChosen = false);
    // Checks the row as ApplyLegResult() does, but stores no finish. Returns whether the time would
    // count.
    bool CheckAndCompleteRow(TLogRow& row, bool isRunnerChosen = false);
    // If the time of this row is the runner's finish, deletes the finish. Returns whether it
    // counted. Restores "N Ang" if the runner had this result code before.
    bool ClearLegResult(const TLogRow& row);
    bool HasChipOfRunner(const TLogRow& row);
    // Returns whether the row's punch is on the card that was read for its runner.
    bool IsPunchOnCard(const TLogRow& row);
    // Returns when the runner's card was read, or std::nullopt if that wasn't after his finish.
    std::optional<int> FindLesezeitAfterFinish(const TChipOwner& owner);
    bool HasResultOK(const TChipOwner& owner) const;
    // On a leg with extra runners, the runner who counts for the team also has the LNr of an extra
    // runner. Writes this LNr into the row, since the runner keeps it if an extra runner takes his
    // place.
    void EnsureXtraLNrInRow(TLogRow& row);

    // Returns all runners with this card, by leg. If there are none and elseByDazetag is true,
    // returns the runners who have the number in the field Num2.
    std::vector<TChipOwner> FindChipOwners(int chipNr, bool elseByDazetag = false);
    // Returns the leg's own runner and its extra runners. The own runner's LNr is the one that he
    // keeps if an extra runner takes his place.
    std::vector<TXtraCandidate> EnsureXtraLNrOfCandidates(int startNr, int leg);

private:
    std::array<TKarteiTable*, 6> Tables();
    bool LocateRunner(int lNr); // in the current team of teilnDB_; makes him the current record
    void FilterRunnersByTeam(); // limits refTeilnStDB_ to the current team
    int EnsureXtraLNrOfOwnRunner();

    const TQVWKDaten& wk_;
    TKarteiTable teilnDB_, teilnStDB_, refTeilnStDB_, katDB_, clubDB_, chipDB_;
    TRace race_;
    QHash<int, int> idNrs_;        // of teams, by start number
    QHash<int, int> lastControls_; // times on the read cards, by IdNr of the runner
};
