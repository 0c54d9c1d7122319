// Stores radio punches in SpPunch, with the runner's team and leg. If the competition's settings
// say so, a finish punch also becomes the official finish, but never overwrites one.
//
//     TPunchIntake intake(*AktWK());
//     for (const TPunchResult& result : intake.Store(punches)) …
//
// Ignores punches that can't belong to this race (RaceDay.h). If a team uses a card on several
// legs, a punch belongs to the leg that was being run, in whatever order punches arrive. At a
// control, only the first punch of the run counts (FirstPunch.h).
//
// Punches of unknown cards are stored without a team. A finish before the runner's start time is
// also stored without a team, since the start time may be mistyped. When the card is read or
// assigned, these punches get their team.
//
// No function shows a message or processes events.
#pragma once

#include "chips/punches/OnlineStempel.h"
#include "chips/punches/OnlineStempelRec.h"
#include "data/competition/QVWKDaten.h"
#include "data/export/QVExport.h"
#include "data/rules/XtraWertung.h"
#include "finish/cards/CardCorrections.h"

#include <optional>
#include <span>

inline bool IsForwardedOpTyp(int opTyp) {
    return opTyp != OpTyp::Clear && opTyp != OpTyp::Check;
}

struct TPunchResult {
    enum TOutcome {
        Ignored, // an error value instead of a time, a repeated punch, or nothing to delete
        UnknownChip,
        UnknownTeam,
        UnknownKat,
        OtherRace,   // punched at `Taken`, outside this race
        HasPunch,    // not stored: the runner has an earlier punch there, at altZeit
        HasFinish,   // not stored: the runner has a finish
        BeforeStart, // a finish before the start; stored again when the card is read
        Stored,
    };
    enum TControl { Defined, NotDefined, NoneInKat };

    TOutcome Outcome = Ignored;
    QDateTime Taken; // when it was punched, for OtherRace

    // Only set if Outcome >= HasPunch.
    int WKZeit = Zeit::Keine;
    int TeamStart = Zeit::Keine;
    bool IsNotstart = false; // the runner started in the mass restart of his leg
    bool IsRestart = false;  // this leg or one before it is a restart
    bool IsEarly = false;    // before the runner's start

    int altZeit = Zeit::Keine; // the replaced time, or the one that was kept

    // Only set if Outcome is Stored.
    int IdNr = -1; // of the punch's row
    // The next runner's finish time, if it was deleted because it was earlier than his start.
    int NextZiel = Zeit::Keine;
    TControl Control = Defined;
    TXtraStatus Xtra = TXtraStatus::NoXtra; // state after the runner's finish
    bool IsToForward = false;
};

class TPunchIntake {
public:
    explicit TPunchIntake(TQVWKDaten& wk);

    // Whether the punches are forwarded to another program. If not, they are at once marked as
    // transferred.
    bool HasReceiver = false;

    // Called for each punch that isn't ignored and has a known runner, who is the current record.
    // Only collect data here, since the transaction isn't finished.
    using TOnRunnerLocated = std::function<void(
        const TOnlineStempelRec& punch, const TPunchResult& result, const TQVExportDBs& runner)>;
    // Stores all punches, or none if it throws. Returns a result for each.
    std::vector<TPunchResult> Store(std::span<const TOnlineStempelRec> punches,
                                    const TOnRunnerLocated& atRunner = {});

    // Runs `move`, which gives cards to other runners, and then gives these runners the cards'
    // radio punches, in one transaction.
    void RunAndReassignRadioPunches(const std::vector<TListedCard>& cards,
                                    const std::function<void()>& move);

    void ReadAdditionalChips(); // call it after changes; they are read once automatically
    void Close() noexcept;

private:
    struct TPunch;
    std::array<TKarteiTable*, 8> Tables();
    void Open();
    bool StoreUnlessSettingsChanged(const std::function<bool()>& changesTeams,
                                    const std::function<void()>& change);
    bool IsOfficialFinish(const TOnlineStempelRec& punch) const;

    TPunchResult StorePunch(const TOnlineStempelRec& received, const TOnRunnerLocated& atRunner);
    TPunchResult StoreForRunner(const TOnlineStempelRec& received,
                                const TOnRunnerLocated& atRunner);
    void StoreUnassigned(const TOnlineStempelRec& punch);
    void UnassignRunnerFromOtherCardsRow(TPunch& punch);
    void DeletePunchesAndFinishOfCard(const TListedCard& card,
                                      std::vector<TOnlineStempelRec>& deletedPunches);
    bool LocateRunnerByChip(int& chipNr);
    void AddStartFlags(TPunchResult& result);
    struct TRun;
    TRun BuildRun(const TPunch& punch);
    int LinkToStoredPunch(TPunch& punch);
    int LastKnownStartUpTo(int leg);
    enum TSecondPunch { Refused, Replaces, MayBeFirst };
    TSecondPunch DecideOnSecondPunch(int stored, int wkZeit);
    bool LocateRunnerTeamAndKat(int idNr);
    void LocateRunnerAndFillPunch(TPunch& punch);
    int StartTimeOfLeg(int leg);
    bool IsBeforeStart(int ziel); // the start of teilnStDB_'s current runner
    int FinishTimeOfLeg(int leg);
    bool StoreFinishAsResult(const TPunch& punch);
    void DeleteFinishOfPunch(int wkZeit);
    int DeleteAndGetEarlyZielOfNextLeg();
    void WritePunchRow(const TPunch& punch, TPunchResult& result);
    TPunchResult::TControl ControlDefinitionStatusOf(const TOnlineStempelRec& punch);

    TQVWKDaten& wk_;
    TKarteiTable spPunchDB_, spKatDB_, teilnDB_, teilnStDB_, refTeilnStDB_, katDB_, clubDB_,
        chipDB_;
    std::optional<QHash<int, int>> mainChips_; // main card by additional card
};
