// The teams as the finish log needs them: it writes times to them, and shows their names and times.
//
// What was read stays known when the tables can't be reached any more. Failures are raised, and no
// box is shown.
#pragma once

#include "data/competition/QVWKDaten.h"
#include "data/race/Race.h"
#include "data/rules/cards/CardHolder.h"
#include "data/schema/FieldNames.h"
#include "finish/timing/log/LogRow.h"
#include "tables/engine/ChangeMark.h"

#include <QHash>

// Somebody who is entered with a chip.
struct TChipOwner {
    int StartNr = -1;
    int ChipNr = -1; // as he is entered with it
    int LNr = -1;
    TCardHolder Run = {};

    bool Has(const TLogRow& row) const; // it is his, or of an extra runner of his leg
};
// Who was running at that competition time; null when there is nobody, or when runners of two teams
// were out with that number, since one of them has another card.
const TChipOwner* OwnerAt(std::span<const TChipOwner> owners, int zeit);

// One of those who may have run a leg that has extra runners.
struct TXtraCandidate {
    int LNr;
    QString Name, Vorname;
    QVariant ChipNr;
    int Ziel;
};

class TLogTeams {
public:
    explicit TLogTeams(const TQVWKDaten& wk);

    int NameLayout = 0; // of names that are read from now on

    // --- What is known ---

    const TRaceTeam* Find(int startNr) const;
    // The FCode that a row with a start number and a time deserves.
    int Check(const TLogRow& row) const;
    int LegFinish(const TLogRow& row) const; // that its runner has
    bool MatchesLegFinish(const TLogRow& row) const;
    QStringList StartNrsOf(int chipNr) const; // of all who are entered with it
    // The row's time can't be the finish of the card that was read for its runner.
    bool IsBesideCard(const TLogRow& row) const;

    // --- With the tables open ---

    void Open(); // open ones are refreshed
    void Close() noexcept;
    using TMarks = std::array<TChangeMark, 3>;
    TMarks Marks(); // of teams, runners and cards; three short file calls, and they needn't be open
    const TKarteiTable& Teams() const { return teilnDB_; }
    const TKarteiTable& Runners() const { return teilnStDB_; }
    const TKarteiTable& Cards() const { return chipDB_; }

    void ReadAll();
    void Read(int startNr);

    // The row's time becomes the finish of its runner, whatever he had, unless FCode tells why not;
    // the row gets that, and his chip number. On a leg with extra runners the leg's own runner gets
    // it only when he was chosen, or his card says so. Whoever is the best of them counts then, and
    // the row has the LNr by which its runner is known now.
    void ApplyLegResult(TLogRow& row, bool isChosen = false);
    // The same without a finish being stored; false when there would be none.
    bool CheckRunner(TLogRow& row, bool isChosen = false);
    // Takes the finish of the row's runner back if it is the row's time; false when it isn't. Who
    // had it by a mistyped number hasn't started after all.
    bool ClearLegResult(const TLogRow& row);
    // It has the number of its runner's card, and so nobody need say which of the leg's runners it
    // was.
    bool IsByCard(const TLogRow& row);
    // Its finish punch is on the card that has been read for its runner.
    bool HasRun(const TLogRow& row);
    // When his card was read, if he had finished before that.
    std::optional<int> ReadAfterFinish(const TChipOwner& owner);
    bool IsOK(const TChipOwner& owner) const;
    // The leg's own runner gives way when another one counts. On a leg with extra runners his row
    // gets the LNr that stays his.
    void SettleLNr(TLogRow& row);

    // All who are entered with it, by their legs. With byDazetag it may also be their Num2.
    std::vector<TChipOwner> FindChip(int chipNr, bool byDazetag = false);
    // The leg's own runner gets an extra runner's record here, and is offered under its LNr.
    std::vector<TXtraCandidate> XtraCandidates(int startNr, int leg);

private:
    std::array<TKarteiTable*, 6> Tables();
    bool LocateRunner(int lNr); // of the team that teilnDB_ stands on, as the next
    void ShowRunnersOfTeam();   // in refTeilnStDB_
    int LastingLNr();

    const TQVWKDaten& wk_;
    TKarteiTable teilnDB_, teilnStDB_, refTeilnStDB_, katDB_, clubDB_, chipDB_;
    TRace race_;
    QHash<int, int> idNrs_;        // of teams, by start number
    QHash<int, int> lastControls_; // of the read cards, by the runners' IdNrs
};
