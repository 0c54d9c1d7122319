// Reads the teams for the finish log, and writes finishes to them. Keeps the teams that were read,
// in case the tables can't be reached later.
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

    bool HasTeamAndLegOf(const TLogRow& row) const;
};
// Returns the runner who was on the course at this competition time. Returns nullptr if there was
// none, or if there were runners of two teams.
const TChipOwner* FindOwnerAt(std::span<const TChipOwner> owners, int zeit);

// A runner to whom a time may belong, on a leg with extra runners.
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
    // Returns the error code (LogFehler) for a row with a bib number and a time.
    int ComputeLogFehler(const TLogRow& row) const;
    int StoredZielOf(const TLogRow& row) const;
    bool MatchesStoredZiel(const TLogRow& row) const;
    QStringList StartNrsOf(int chipNr) const; // of the teams with this card
    // Returns whether the time doesn't fit the last control on the card of the row's runner.
    bool IsZielFarFromLastPosten(const TLogRow& row) const;

    // --- These functions need the tables ---

    void Open(); // refreshes tables that are already open
    void Close() noexcept;
    using TMarks = std::array<TChangeMark, 3>;
    // Opens the tables of teams, runners and cards. Returns a mark for each, which changes with the
    // table.
    TMarks OpenAndReadChangeMarks();
    const TKarteiTable& Teams() const { return teilnDB_; }
    const TKarteiTable& Runners() const { return teilnStDB_; }
    const TKarteiTable& Cards() const { return chipDB_; }

    void ReadAll();
    void Read(int startNr);

    // Makes the row's time the finish of its runner, even if he has another finish. Sets the row's
    // FCode, ChipNr and LNr, and stores nothing if FCode is an error.
    //
    // If the leg has extra runners and the row's LNr is only the leg's number, any runner of the
    // leg may have finished. Then stores the finish only if `isRunnerChosen` is true: a person or
    // the card has chosen the leg's regular runner.
    void ApplyLegResult(TLogRow& row, bool isRunnerChosen = false);
    // Checks and completes the row as ApplyLegResult() does, but stores no finish.
    void CheckAndCompleteRow(TLogRow& row, bool isRunnerChosen = false);
    // Deletes the runner's finish if it is the time of this row, and restores "N Ang" (not started)
    // if he had it before. Returns true if the deleted finish had counted for his result.
    bool ClearLegResult(const TLogRow& row);
    bool HasChipOfRunner(const TLogRow& row);
    // Returns whether the row's punch is on the card that was read for its runner.
    bool IsPunchOnCard(const TLogRow& row);
    // Returns when the runner's card was read, or std::nullopt if that wasn't after his finish.
    std::optional<int> FindLesezeitAfterFinish(const TChipOwner& owner);
    bool HasResultOK(const TChipOwner& owner) const;
    // On a leg with extra runners, the row's LNr may be only the leg's number, such as 2. Such an
    // LNr means the runner who counts for the team at the moment. Replaces it by this runner's own
    // LNr, such as 201.
    void EnsureXtraLNrInRow(TLogRow& row);

    // Returns all runners with this card, by leg. If there are none and elseByDazetag is true,
    // returns the runners who have the number in the field Num2.
    std::vector<TChipOwner> FindChipOwners(int chipNr, bool elseByDazetag = false);
    // Returns all runners of a leg that has extra runners. If a runner has no extra LNr (such as
    // 201) yet, gives him one first.
    std::vector<TXtraCandidate> EnsureXtraLNrOfRunners(int startNr, int leg);

private:
    std::array<TKarteiTable*, 6> Tables();
    bool LocateRunner(int lNr); // in the current team of teilnDB_; makes him the current record
    void FilterRunnersByTeam(); // limits refTeilnStDB_ to the current team
    int EnsureXtraLNrOfCountingRunner();

    const TQVWKDaten& wk_;
    TKarteiTable teilnDB_, teilnStDB_, refTeilnStDB_, katDB_, clubDB_, chipDB_;
    TRace race_;
    QHash<int, int> idNrs_;        // of teams, by bib number
    QHash<int, int> lastControls_; // times on the read cards, by IdNr of the runner
};
