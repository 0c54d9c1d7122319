// What lists have as paid of each team's fee. A portal says the same amount again each day, and
// learns only later, or never, what the desk has taken: only the news are booked.
//
// A team is marked as paid when all of its fee is. Until then its money stands in what its club has
// paid beside its teams, and goes from there with the mark, whoever sets it.
#pragma once

#include "entries/rules/Bezahlt.h"
#include "imports/LastLines.h"

struct TZahlung {
    TCents Liste = 0;     // as the last list had it
    TCents Gezahlt = 0;   // all that counts as paid of the fee, with what the desk has taken
    TCents Verein = 0;    // what stands at the club while the team isn't marked
    int ClubNr = 0;       // that club
    bool Bezahlt = false; // the mark, after the last list
    bool Offen = false;   // the last one of our own layout had it as not paid

    // The desk may have set or taken the mark since. It means all of the fee, as it was then.
    void SeeMark(bool isMarked, TCents fee);
    // Both return by how much more is paid. A portal has the amount that it has got so far.
    TCents TakeAmount(TCents liste, TCents fee);
    // A list of our own layout has only the mark, and with it all that was paid until then.
    TCents TakeMark(TCents amount);

    bool operator==(const TZahlung&) const = default;
};

// They lie in the competition's folder with the lines of the lists, by the team's IdNr.
TLastLines ReadZahlungen(const TOLWKDaten& wk);
TZahlung ZahlungOf(const TLastLines& zahlungen, TLastTeam team);
void KeepZahlung(TLastLines& zahlungen, TLastTeam team, const TZahlung& zahlung);

// For OnStore of the team table: with a new mark the money leaves the club, without it comes back.
// True when there was any.
bool StoreMark(const std::function<void()>& store, const TKarteiTable& teilnDB,
               const TKarteiTable& clubDB, const TOLWKDaten& wk);
