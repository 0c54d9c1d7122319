// A read card becomes the result of a leg.
//
//     TCardTables db(*AktWK());
//     const TStoredCard stored = ProcessReadCard(db, card, {});
//     for (const QString& remark : stored.Remarks()) …
//
// The result code is NCKenFromCard, unless people have decided otherwise (ManualDecision.h), and a
// finish that they have typed stays. When the same card is read once more (IsRepeat), corrected,
// credited or merged punches stay too. Nor does a card without a finish punch delete a time that
// was taken.
//
// The card must be in a chip log before: see CardQueue.h.
#pragma once

#include "data/rules/Strecken.h"
#include "finish/cards/CardTables.h"
#include "finish/cards/ClockCheck.h"

// What has become of a card.
struct TStoredCard {
    enum TXtra { xtNone, xtCounts, xtDoesNotCount }; // an extra runner, for his team

    int IdNr = -1;               // of the runner who has it now
    TPersonKey Laeufer{{}, {}, 0}; // he, since another one of the leg may get that record
    int ChipNr = 0;
    QDateTime LeseZeit;
    int NCKen = Wertung::OK;
    TTeilnStempelList Missing;
    std::optional<bool> IsPCClockRight; // see ClockCheck.h
    bool HasCourse = false;
    bool LacksZielStempel = false;  // the finish punch, where that counts and nothing stands for it
    bool IsZielBeforeStart = false; // the finish
    int ZielStempel = Zeit::Keine; // the finish punch of this run, whatever counts

    bool IsReserve = false;   // nobody is entered with it
    bool IsUncleared = false; // or it has nothing of today: HasOnlyOldPunches
    int OtherRunnerIdNr = -1; // but this runner has another run of that card
    int LoggedRunnerIdNr = -1; // whom the log names, though somebody else is entered with it
    bool HadRun = false;       // he had a run
    bool HasOldZiel = false;  // from before he went back for a control
    bool IsTrialReading = false; // read before the run, so it gives no result
    bool IsRepeat = false;
    bool IsOutdated = false;   // see OnlyIfNewer; nothing was changed
    bool IsReusedInTeam = false;  // see TCardOwner
    bool IsRunnerGuessed = false; // see TInsertOptions
    bool IsSecondCard = false; // it was merged into his first
    TXtra Xtra = xtNone;

    QString Text() const;        // for its line in a protocol; native
    QStringList Remarks() const; // the lines below that; translated, with their marks
};

QString PostenText(const TTeilnStempelList& controls); // "2(32) 5(35)"

struct TReadCardOptions {
    bool IsDazetag = false;   // the number may be a runner's Num2
    bool OnlyIfNewer = false; // for a card that has waited: it may have been read again since
};

// Finds the runner (CardOwner.h) or makes a reserve team, and stores card and result. It is one
// transaction: when it raises, nothing has changed.
TStoredCard ProcessReadCard(TCardTables& db, const TChipSatz& card,
                            const TReadCardOptions& options);

// --- Its steps, for those who choose the runner otherwise. They need the caller's transaction ---

int CreateReserveRunner(TCardTables& db); // his IdNr

// The card replaces the one he has; the leg gets its result, and he the chip number. An extra
// runner who is the first in the finish takes the leg over. said is the result code that people
// have given its punches.
TStoredCard StoreCard(TCardTables& db, int idNr, TChipSatz card, std::optional<int> said = {});
// The same, but what a second reading leaves alone stays, and so does the run of somebody who had
// borrowed the card before its owner ran.
TStoredCard StoreReading(TCardTables& db, int idNr, const TChipSatz& card, bool onlyIfNewer);

// The second card fills the gaps of the one he has, also a missing finish, and goes to the team's
// additional-chip team, or to a reserve team where there is no start number. Its IdNr is that of
// whom it is taken from, if it is stored. A disqualification and the like stay.
TStoredCard MergeSecondCard(TCardTables& db, int idNr, TChipSatz second);

// The card of somebody in the reserve class goes, and with it a team that was only there for it.
void DeleteReserveCard(TCardTables& db, int idNr);
