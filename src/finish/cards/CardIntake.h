// Stores a read card as the result of a leg.
//
//     TCardTables db(*AktWK());
//     const TStoredCard stored = ProcessReadCard(db, card, {});
//     for (const QString& remark : stored.Remarks()) …
//
// The card gives the result code (NCKenFromCard), unless people have set one (ManualDecision.h). A
// typed finish stays. If the same run is read again (IsRepeat), the stored card stays with all its
// corrections. A card without a finish punch never deletes a measured time.
//
// Write the card to a chip log first (CardQueue.h).
#pragma once

#include "data/rules/Strecken.h"
#include "data/rules/XtraWertung.h"
#include "finish/cards/CardTables.h"
#include "finish/cards/ClockCheck.h"

struct TStoredCard {
    int IdNr = -1;                 // of the runner who has the card now
    TPersonKey Laeufer{{}, {}, 0}; // the same runner; his IdNr may change
    int ChipNr = 0;
    QDateTime LeseZeit;
    int NCKen = Wertung::OK;
    TTeilnStempelList Missing;
    std::optional<bool> IsPCClockRight;
    bool HasCourse = false;
    bool LacksZielStempel = false; // there is no finish, although finish punches count
    bool IsZielBeforeStart = false;
    int ZielStempel = Zeit::Keine; // finish punch of this run, even if finish punches don't count

    bool IsReserve = false;      // no runner is entered with the card
    bool IsUncleared = false;    // all punches are of former days
    int OtherRunnerIdNr = -1;    // if IsReserve: a runner who has another run with this card
    int LoggedRunnerIdNr = -1;   // if another runner got the card: the one whom the chip log names
    bool HadRun = false;         // the runner had a stored run before
    bool HasOldZiel = false;     // the finish is from before the runner went back for a control
    bool IsTrialReading = false; // the card was read before the run, so it gives no result
    bool IsRepeat = false;
    bool IsOutdated = false;      // a newer reading was stored already, so nothing was changed
    bool IsReusedInTeam = false;  // a teammate on an earlier leg has the same card
    bool IsRunnerGuessed = false; // see TInsertOptions::GuessesRunner
    bool IsSecondCard = false;    // merged into the runner's first card
    TXtraStatus Xtra = TXtraStatus::NoXtra; // whether an extra runner counts for his team

    QString Text() const;        // for the card's line in a protocol; not translated yet
    QStringList Remarks() const; // the lines below Text(), translated and marked as good or bad
};

QString PostenText(const TTeilnStempelList& controls); // "2(32) 5(35)"

struct TReadCardOptions {
    bool IsDazetag = false;   // the card is a Dazetag, whose number may be in the field Num2
    bool OnlyIfNewer = false; // changes nothing if a newer reading of the card is stored
};

// Stores the card and its result for its runner (CardOwner.h) or a new reserve team, in one
// transaction.
TStoredCard ProcessReadCard(TCardTables& db, const TChipSatz& card,
                            const TReadCardOptions& options);

// --- Steps of ProcessReadCard, for callers who choose the runner. Call them in a transaction ---

int CreateReserveRunner(TCardTables& db); // returns the runner's IdNr

// Replaces the runner's card, its number and the leg's result. On a leg with extra runners, the
// best runner then counts for the team. `manualNCKen` is the result code that people have set for
// this card.
TStoredCard StoreCard(TCardTables& db, int idNr, TChipSatz card,
                      std::optional<int> manualNCKen = {});
// Stores a card that the runner has read. If the same run is stored already, keeps it with its
// corrections. If the stored run belongs to somebody who had borrowed the card, moves that run to a
// reserve team.
TStoredCard StoreReading(TCardTables& db, int idNr, const TChipSatz& card, bool onlyIfNewer);

// Copies missing punches from the runner's second card to his first one. Stores the second card in
// a team for additional cards (ReserveTeiln.h) or, if the runner's team has no bib number, in a
// reserve team. If the second card is already stored, second.IdNr must be the IdNr under which it
// is stored.
TStoredCard MergeSecondCard(TCardTables& db, int idNr, TChipSatz second);

// Also deletes the runner's team if it was created only for this card.
void DeleteCardAndReserveTeam(TCardTables& db, int idNr);
