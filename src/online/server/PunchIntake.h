// Radio punches become rows of SpPunch, each for a team and leg, and finish punches the official
// finish where the competition says so. A finish that is there is never overwritten.
//
//     TPunchIntake intake(*AktWK());
//     for (const TPunchResult& result : intake.Store(punches)) …
//
// A punch counts only if it can be of this race (RaceDay.h) and, when a team uses a chip on several
// legs, for the one that was under way. So it doesn't matter when and by which way it comes.
// At a control the first punch of the leg's run counts (FirstPunch.h). What may be it gets a row.
//
// A punch gets a row without a team if nobody is entered with its card, or if it is a finish before
// the start, which may be mistyped. The punch is tried again when the card is read or assigned.
//
// Nothing is shown or asked, and no events are let through. After a failure the tables are opened
// anew with the next call.
#pragma once

#include "chips/punches/OnlineStempel.h"
#include "chips/punches/OnlineStempelRec.h"
#include "data/competition/QVWKDaten.h"
#include "data/export/QVExport.h"
#include "data/rules/XtraWertung.h"
#include "finish/cards/CardCorrections.h"

#include <optional>
#include <span>

// Clear and check punches are of no interest to a second receiver.
inline bool IsForwardedOpTyp(int opTyp) {
    return opTyp != OpTyp::Clear && opTyp != OpTyp::Check;
}

struct TPunchResult {
    enum TOutcome {
        Ignored, // a mark instead of a time, the same punch again, or nothing to delete
        UnknownChip,
        UnknownTeam,
        UnknownKat,
        OtherRace,   // see Taken
        HasPunch,    // at this control, at altZeit, and that one counts
        HasFinish,   // refused, as is the next
        BeforeStart, // a finish; it waits for its card
        Stored,
    };
    enum TControl { Defined, NotDefined, NoneInKat };

    TOutcome Outcome = Ignored;
    QDateTime Taken; // when it was punched, if it is of another race

    // From HasPunch on
    int WKZeit = Zeit::Keine;
    int TeamStart = Zeit::Keine;
    bool IsNotstart = false; // he started in the mass start of his leg
    bool IsRestart = false;  // this leg or one before it is a restart
    bool IsEarly = false;    // from before his start

    int altZeit = Zeit::Keine; // that its row had

    // When it is stored
    int IdNr = -1; // of its row
    // The next runner had this finish, though he was still waiting then; it is taken back.
    int NextZiel = Zeit::Keine;
    TControl Control = Defined;
    TXtraStatus Xtra = TXtraStatus::NoXtra; // after his finish
    bool IsToForward = false;
};

class TPunchIntake {
public:
    explicit TPunchIntake(TQVWKDaten& wk);

    // Without a second receiver the rows that it would get count as transferred.
    bool HasReceiver = false;

    // Called for each punch whose runner is known and that isn't ignored, while the tables stand on
    // him. That is within the transaction: note what is needed, and use it when Store has returned.
    using TOnRunnerLocated = std::function<void(
        const TOnlineStempelRec& punch, const TPunchResult& result, const TQVExportDBs& runner)>;
    // All of them in one transaction, with a result for each. When it raises, none is stored.
    std::vector<TPunchResult> Store(std::span<const TOnlineStempelRec> punches,
                                    const TOnRunnerLocated& atRunner = {});

    // Gives these cards to others, and their punches go along as if they came now. It is one
    // transaction.
    void MoveRadioPunches(const std::vector<TListedCard>& cards, const std::function<void()>& move);

    void ReadAdditionalChips(); // again; they are read once by themselves
    void Close() noexcept;

private:
    struct TPunch;
    std::array<TKarteiTable*, 8> Tables();
    void Open();
    bool TryInTransaction(const std::function<bool()>& changesTeams,
                          const std::function<void()>& change);
    bool IsOfficialFinish(const TOnlineStempelRec& punch) const;

    TPunchResult StorePunch(const TOnlineStempelRec& received, const TOnRunnerLocated& atRunner);
    TPunchResult StoreForRunner(const TOnlineStempelRec& received,
                                const TOnRunnerLocated& atRunner);
    void StoreUnassigned(const TOnlineStempelRec& punch);
    void UnassignRowOfOtherCard(TPunch& punch);
    void RemovePunchesOfCard(const TListedCard& card, std::vector<TOnlineStempelRec>& taken);
    bool LocateRunnerByChip(int& chipNr);
    void AddRunnerState(TPunchResult& result);
    struct TRun;
    TRun BuildRun(const TPunch& punch);
    int FindRowAndTime(TPunch& punch);
    int LastKnownStart(int leg);
    enum TSecondPunch { Refused, Replaces, MayBeFirst };
    TSecondPunch CompareWithStored(int stored, int wkZeit);
    bool LocateRunner(int idNr);
    void LocateRunnerOfPunch(TPunch& punch);
    int LegStart(int leg);
    bool IsBeforeStart(int ziel); // of the runner that teilnStDB_ stands on
    int FinishOfLeg(int leg);
    bool WriteFinish(const TPunch& punch);
    void DeleteFinishOfPunch(int wkZeit);
    int DeleteFinishOfNextRunner();
    void WritePunchRow(const TPunch& punch, TPunchResult& result);
    TPunchResult::TControl CheckControl(const TOnlineStempelRec& punch);

    TQVWKDaten& wk_;
    TKarteiTable spPunchDB_, spKatDB_, teilnDB_, teilnStDB_, refTeilnStDB_, katDB_, clubDB_,
        chipDB_;
    std::optional<QHash<int, int>> mainChips_; // by additional chip
};
