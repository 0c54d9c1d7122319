// The tables in which a read card meets its runner, his team and his course.
//
//     TCardTables db(*AktWK());
//     if (const std::optional<TChipSatz> card = db.LoadCard(teilnSt)) …
//
// They are open as long as the object lives. Failures are raised, and no box is shown; make a new
// one after a failure, since that may have closed them.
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
    TTableCursor Bahnen; // open, as the rules for controls ask it

    void Refresh();
    bool HasNoCourses() const { return Bahnen.IsEmpty() && BahnTeil.IsEmpty(); }
    // Over teams, runners and cards, which are refreshed. The reserve class is there by then.
    class TTransaction : public TTableTransaction {
    public:
        explicit TTransaction(TCardTables& db);
    };

    // To the runner, his team and its class. False when runner or team is gone.
    bool Locate(int idNr);
    void LocateOrThrow(int idNr); // raises then

    // His stored card, checked; the tables stand on him.
    std::optional<TChipSatz> LoadCard(int idNr);

    // --- Of the runner whom the tables stand on ---

    int IdNr() const;
    bool IsReserve() const; // his team is in the reserve class
    // With his result code. It is the stored one: beside "N Ang" lists show none (RaceLegs.h).
    TWKZeit Ziel() const;
    // The card gets his number, course, start and finish, and is checked.
    void Check(TChipSatz& card);

private:
    bool HasKat() const;
};

TChipSatz ToChipSatz(const TQVWKDaten& wk, const TBaseControlCard& card); // of nobody yet

// Finishes are those of the cards, and not taken otherwise.
bool UsesZielStempel(const TChipOptions& options);
// What a checked card deserves, whoever asks. Nobody has given up by missing many controls: the
// course may be wrong, and be mended yet. A finish that was typed in is as good as a punched one.
int NCKenFromCard(const TChipSatz& card, int typedZiel = Zeit::Keine);
// "OK" or "Fehlst": cards give them, others are mostly set by hand (ManualDecision.h).
bool CanComeFromCard(int ncKen);
