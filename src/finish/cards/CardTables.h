// The tables that match a read card to its runner, his team and his course.
//
//     TCardTables db(*AktWK());
//     if (const std::optional<TChipSatz> card = db.LocateAndLoadCard(teilnSt)) …
//
// The tables stay open as long as the object exists. After an exception create a new object, since
// they may be closed.
#pragma once

#include "chips/card/ChipSatz.h"
#include "data/competition/QVWKDaten.h"
#include "data/rules/TableChanges.h"
#include "framework/basics/Wertung.h"

QString WertungText(int ncKen); // translated

class TCardTables {
public:
    explicit TCardTables(const TQVWKDaten& wk);

    const TQVWKDaten& WK;
    TTableCursor Teiln, TeilnSt, Chip, Kat, Club, BahnTeil, PosReserv;
    TTableCursor Bahnen; // stays open, since the rules for controls read it

    void Refresh();
    bool HasNoCourses() const { return Bahnen.IsEmpty() && BahnTeil.IsEmpty(); }
    // A transaction over teams, runners and cards. Refreshes them first, and creates the reserve
    // class if it is missing.
    class TTransaction : public TTableTransaction {
    public:
        explicit TTransaction(TCardTables& db);
    };

    // Makes the runner, his team and its class the current records. Returns false if the runner or
    // his team is gone.
    bool Locate(int idNr);
    void LocateOrThrow(int idNr);

    // Makes the runner the current record. Returns his stored card, after calling Check() for it.
    std::optional<TChipSatz> LocateAndLoadCard(int idNr);

    // --- For the current runner ---

    int IdNr() const;
    bool IsReserve() const; // his team is in the reserve class
    // Returns the stored finish and result code, even if "N Ang" (not started) keeps the finish
    // from counting.
    TWKZeit Ziel() const;
    // Writes the runner's IdNr, course, start and finish to the card, and checks it.
    void Check(TChipSatz& card);

private:
    bool IsAtKatOfTeam() const;
};

TChipSatz ToChipSatz(const TQVWKDaten& wk, const TBaseControlCard& card); // without a runner

// Returns whether finish times come from the finish punches of the cards.
bool UsesZielStempel(const TChipOptions& options);
// Returns the result code that the card gives after Check(). Even if many controls are missing, it
// isn't "given up", since the course may still be corrected. A typed finish counts like a finish
// punch.
int NCKenFromCard(const TChipSatz& card, int typedZiel = Zeit::Keine);
// Returns whether the code is "OK" or "Fehlst". Most others are set by people (ManualDecision.h).
bool IsOKOrFehlstempel(int ncKen);
