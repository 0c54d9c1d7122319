// What is paid of what a team owes: that which the portal has said, and beside it what the desk has
// taken. A portal says the same amount again each day, and learns only later, or never, what was
// paid here: only the news count.
//
// The mark of a team covers all that it owes. So the club's sum is right when the rest stands in
// what the club has paid beside its teams: a part that is paid without the mark, and with it what
// is too much or still missing. Whoever changes mark, payments or what is owed books the
// difference.
#pragma once

#include "entries/rules/Bezahlt.h"
#include "imports/LastLines.h"

struct TZahlung {
    TCents Portal = 0;            // as the last list had it
    TCents Kasse = 0;             // of which the portal doesn't know; below 0 what the desk denies
    int ClubNr = 0;               // where the rest stands; 0: at the team's own club
    bool Bezahlt = false;         // the mark
    bool Offen = false;           // a list of our own layout has denied that mark since
    std::optional<TCents> Vorher; // paid when the desk took the mark, until the next import

    TCents Summe() const { return Portal + Kasse; }
    TCents Rest(TCents owed) const { return Summe() - (Bezahlt ? owed : 0); }
    int ClubOf(const TStaffelSumme& team) const { return ClubNr == 0 ? team.ClubNr : ClubNr; }

    // The desk has set the mark, and means by it all that is owed; or only what was paid before it
    // took that mark. Without it stays what the portal has said, if that was only a part: else it
    // is denied.
    void SeeMark(bool isMarked, const TStaffelSumme& team);
    // Returns by how much more is paid.
    TCents TakePortal(TCents amount, TCents owed);

    bool operator==(const TZahlung&) const = default;
};

// They lie in the competition's folder with the lines of the lists, by the team's IdNr.
TLastLines ReadZahlungen(const TOLWKDaten& wk);
TZahlung ZahlungOf(const TLastLines& zahlungen, int idNr);
void KeepZahlung(TLastLines& zahlungen, int idNr, const TZahlung& zahlung);
// At once. A failure is no more than logged: the team itself is stored.
void SaveZahlung(const TOLWKDaten& wk, int idNr, const TZahlung& zahlung);

// For OnStore of the team table: with the mark the club's rest changes. True when it did. Whoever
// takes the mark and sets it again may have corrected a mistake, or have got the rest. ToAsk is
// what people are still to be asked about, and stands at no club until then; without it that is
// open.
bool StoreMark(const std::function<void()>& store, const TKarteiTable& teilnDB,
               const TKarteiTable& clubDB, const TOLWKDaten& wk, TCents* toAsk = nullptr);
// When a marked team leaves, its payment goes with the mark, and nothing of it stays with the club.
// A part that is paid without the mark does.
TBuchungen BuchungenOhne(const TOLWKDaten& wk, int idNr, TCents toAsk);
// Marked teams owe more or less than before, and that was paid, or else booked to their clubs.
void NoteUnterschiede(TLastLines& zahlungen, const TUnterschiede& unterschiede, bool isPaid);
