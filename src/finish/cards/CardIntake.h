// Stores a read card as the result of a leg.
//
//     TCardTables db(*AktWK());
//     const TStoredCard stored = ProcessReadCard(db, card, {});
//     for (const QString& remark : stored.Remarks()) …
//
// The result code is that of NCKenFromCard, unless people have set another one (ManualDecision.h).
// A finish that they have typed stays. If the same card is read again (IsRepeat), punches that were
// corrected, credited or merged stay too. A card without a finish punch never deletes a time that
// was taken at the finish.
//
// Write the card to a chip log first: see CardQueue.h.
#pragma once

#include "data/rules/Strecken.h"
#include "finish/cards/CardTables.h"
#include "finish/cards/ClockCheck.h"

// The result of storing a read card.
struct TStoredCard {
    enum TXtra { xtNone, xtCounts, xtDoesNotCount }; // whether an extra runner counts for his team

    int IdNr = -1;                 // of the runner who has the card now
    TPersonKey Laeufer{{}, {}, 0}; // the same runner, as his IdNr may change
    int ChipNr = 0;
    QDateTime LeseZeit;
    int NCKen = Wertung::OK;
    TTeilnStempelList Missing;
    std::optional<bool> IsPCClockRight; // see ClockCheck.h
    bool HasCourse = false;
    bool LacksZielStempel = false; // there is no finish, although finish punches count
    bool IsZielBeforeStart = false;
    int ZielStempel = Zeit::Keine; // finish punch of this run, even if finish punches don't count

    bool IsReserve = false;      // no runner is entered with the card
    bool IsUncleared = false;    // all punches are of former days, see HasOnlyOldPunches
    int OtherRunnerIdNr = -1;    // if IsReserve: a runner who has another run with this card
    int LoggedRunnerIdNr = -1;   // runner named by the chip log, if another one got the card
    bool HadRun = false;         // the runner had a stored run before
    bool HasOldZiel = false;     // the finish is from before the runner went back for a control
    bool IsTrialReading = false; // the card was read before the run, so it gives no result
    bool IsRepeat = false;
    bool IsOutdated = false;      // a newer reading was stored already, so nothing was changed
    bool IsReusedInTeam = false;  // a teammate on an earlier leg has the same card
    bool IsRunnerGuessed = false; // see TInsertOptions::GuessesRunner
    bool IsSecondCard = false;    // merged into the runner's first card
    TXtra Xtra = xtNone;

    QString Text() const;        // for the card's line in a protocol; native
    QStringList Remarks() const; // the lines below Text(), translated and marked as good or bad
};

QString PostenText(const TTeilnStempelList& controls); // "2(32) 5(35)"

struct TReadCardOptions {
    bool IsDazetag = false;   // the number may be a runner's Num2
    bool OnlyIfNewer = false; // changes nothing if a newer reading of the card is stored
};

// Finds the card's runner (CardOwner.h) or creates a reserve team, and stores the card and its
// result. This is one transaction: if it throws, nothing has changed.
TStoredCard ProcessReadCard(TCardTables& db, const TChipSatz& card,
                            const TReadCardOptions& options);

// --- Steps of ProcessReadCard, for callers who choose the runner. Call them in a transaction ---

int CreateReserveRunner(TCardTables& db); // returns the runner's IdNr

// Replaces the runner's card. The leg gets the card's result, and the runner its number. If he is
// now the best extra runner of his leg, he counts for the team. `manualNCKen` is the result code
// that people have set for the card's punches.
TStoredCard StoreCard(TCardTables& db, int idNr, TChipSatz card,
                      std::optional<int> manualNCKen = {});
// Stores a card that its runner has read. Keeps corrections if the same run is read again. If a
// borrower ran with the card before its owner, the borrower's run moves to a reserve team.
TStoredCard StoreReading(TCardTables& db, int idNr, const TChipSatz& card, bool onlyIfNewer);

// Fills the gaps of the runner's card from his second card, also a missing finish. The second card
// is stored in the team's additional-chip team or, if the team has no start number, in a reserve
// team. If it is stored already, second.IdNr must be the runner who has it. Result codes that
// people have set stay.
TStoredCard MergeSecondCard(TCardTables& db, int idNr, TChipSatz second);

// Deletes the card of a runner in the reserve class. Also deletes his team if it was created only
// for this card.
void DeleteReserveCard(TCardTables& db, int idNr);
