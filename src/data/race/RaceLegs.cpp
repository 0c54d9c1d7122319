#include "data/race/RaceLegs.h"

int TRaceZeit::SortWert() const {
    constexpr int behindAllCodes = 100;
    if (NCKen == 0) return Wert;
    return Zeit::Keine + NCKen + (NCKen == Wertung::NichtAngetreten ? behindAllCodes : 0);
}

TRaceZeit Laufzeit(int start, const TRaceZeit& ziel) {
    const int zeit = SubWKZeit(ziel.Wert, start);
    return {zeit > 0 ? zeit : Zeit::Keine, ziel.NCKen};
}

bool IsWithoutHandover(const TRaceZeit& ziel) {
    const bool hasDroppedOut =
        ziel.NCKen == Wertung::NichtAngetreten || ziel.NCKen == Wertung::Aufgegeben;
    return hasDroppedOut && ziel.Wert >= Zeit::Keine;
}

// Returns whether an earlier runner has dropped out, and no runner after him can hand over to leg
// lNr.
static bool IsHandoverLostByDropout(const TRaceKat& kat, const TStoredTeam& team, int lNr) {
    for (int before = lNr - 1; before >= 1; --before) {
        const TStoredLeg& leg = team.Legs[before];
        if (IsWithoutHandover({leg.Ziel, leg.NCKen})) return true;
        const bool hasStart = leg.Start < Zeit::Keine || leg.Start == Zeit::Notstart ||
                              kat.Notstart[before] < Zeit::Keine || kat.IsRestartLeg(before);
        if (hasStart || leg.Ziel < Zeit::Keine || leg.NCKen != Wertung::OK) return false;
    }
    return false;
}

static int StartOf(const TRaceKat& kat, const TStoredTeam& team, int lNr) {
    if (lNr == 1) return kat.StartZ1;
    const TStoredLeg& leg = team.Legs[lNr];
    if (leg.Start >= Zeit::Keine && leg.Start != Zeit::Notstart) {
        const bool waitsInVain = leg.NCKen != Wertung::NichtAngetreten && !kat.IsRestartLeg(lNr) &&
                                 IsHandoverLostByDropout(kat, team, lNr);
        return waitsInVain ? kat.Notstart[lNr] : Zeit::Keine;
    }
    // If leg.Start is Zeit::Notstart (greater than all times), returns the leg's mass restart.
    return std::min(leg.Start, kat.Notstart[lNr]);
}

// Returns the team's first result code that isn't OK. After leg 1, "didn't start" becomes "gave
// up".
static int TeamNCKen(const TStoredTeam& team, int legCount) {
    for (int lNr = 1; lNr <= legCount; ++lNr) {
        const int nc = team.Legs[lNr].NCKen;
        if (nc != 0) return nc == Wertung::NichtAngetreten && lNr > 1 ? Wertung::Aufgegeben : nc;
    }
    return 0;
}

// Returns whether all legs have a finish, up to the first leg that started in its mass restart. If
// there is such a leg, sets `usedNotstart`.
static bool HasZieleUntilNotstart(const TRaceKat& kat, const TStoredTeam& team, int legCount,
                                  bool& usedNotstart) {
    for (int lNr = 1; lNr <= legCount && !usedNotstart; ++lNr) {
        const TStoredLeg& leg = team.Legs[lNr];
        if (leg.Ziel == Zeit::Keine || (lNr > 1 && leg.Start == TStoredLeg::NoStart)) return false;
        usedNotstart = lNr > 1 && leg.Start > kat.Notstart[lNr];
    }
    return true;
}

// The total may be negative because of a credit.
static int WithPenaltyAndCredit(int zeit, const TStoredTeam& team) {
    if (team.StrafZeit < Zeit::Keine) zeit = AddWKZeit(zeit, team.StrafZeit);
    if (team.GutZeit < Zeit::Keine) zeit = SubWKZeit(zeit, team.GutZeit);
    return zeit;
}

TRaceLegs::TRaceLegs(const TRaceKat& kat, const TStoredTeam& team)
    : stored_(team), anzL_(kat.AnzL) {
    int sum = 0;
    for (int lNr = 1; lNr <= MaxLegs; ++lNr) {
        const TStoredLeg& stored = team.Legs[lNr];
        TRaceLeg& leg = legs_[lNr];
        leg.Ziel = stored.Ziel;
        leg.Einzel.NCKen = stored.NCKen;
        if (lNr > anzL_) continue;
        leg.Start = StartOf(kat, team, lNr);
        leg.Einzel = Laufzeit(leg.Start, {leg.Ziel, stored.NCKen});
        leg.NotstartZeit = kat.Notstart[lNr];
        leg.IsFixedToNotstart = stored.Start == Zeit::Notstart;
        leg.ImNotstart = leg.Start < Zeit::Keine && leg.Start == leg.NotstartZeit;
        leg.IsRestartUncalculated =
            kat.IsRestartLeg(lNr) && !leg.IsFixedToNotstart && leg.Start == Zeit::Keine;
        leg.StartedAtRestart = kat.IsRestartLeg(lNr) && stored.Start == kat.RestartZ[lNr];
        sum = AddWKZeit(sum, leg.Einzel.Wert);

        if (kat.IsReserve()) continue;
        leg.Gesamt.NCKen = TeamNCKen(team, lNr);
        if (leg.Gesamt.NCKen != 0 || !HasZieleUntilNotstart(kat, team, lNr, leg.UsedNotstart))
            continue;
        // After a restart or mass restart, the total is the sum of the leg times, without waiting
        // times.
        const bool isSum = kat.HatRestart() || leg.UsedNotstart;
        // If an earlier leg has a later finish, the runners ran in another order, and there is no
        // total.
        const auto isLater = [&](const TStoredLeg& other) { return other.Ziel >= leg.Ziel; };
        if (!isSum && std::any_of(&team.Legs[1], &team.Legs[lNr], isLater)) continue;
        const int zeit = isSum ? sum : SubWKZeit(leg.Ziel, kat.StartZ1);
        if (zeit <= 0 || zeit >= Zeit::Keine) continue;
        leg.Gesamt.Wert = lNr == anzL_ ? WithPenaltyAndCredit(zeit, team) : zeit;
    }
}

TRaceLegs TRaceLegs::WithZielAndNCKenOK(const TRaceKat& kat, int lNr, int ziel) const {
    TStoredTeam team = stored_;
    TStoredLeg& leg = team.Legs.at(lNr);
    if (lNr < kat.AnzL && !kat.IsRestartLeg(lNr + 1)) {
        TStoredLeg& next = team.Legs[lNr + 1];
        if (next.Start == leg.Ziel) next.Start = ziel; // the next leg started at the handover
    }
    leg.Ziel = ziel;
    leg.NCKen = Wertung::OK;
    return {kat, team};
}

TRaceLegs TRaceLegs::WithStart(const TRaceKat& kat, int lNr, int start) const {
    TStoredTeam team = stored_;
    team.Legs.at(lNr).Start = start;
    return {kat, team};
}

bool TRaceLegs::HasAnyZiel() const {
    return std::ranges::any_of(legs_, [](const auto& leg) { return leg.Ziel < Zeit::Keine; });
}

bool TRaceLegs::HasErgebnis() const {
    return std::any_of(legs_.begin() + 1, legs_.begin() + 1 + anzL_, [](const TRaceLeg& leg) {
        return leg.Ziel < Zeit::Keine || leg.Einzel.NCKen != 0;
    });
}

bool TRaceLegs::IsOutBefore(int lNr) const {
    for (int leg = 1; leg < lNr; ++leg) {
        if ((*this)[leg].Einzel.NCKen != 0) return true;
    }
    return false;
}

const TRaceLeg& TRaceLegs::operator[](int lNr) const {
    static const TRaceLeg none;
    return lNr >= 1 && lNr <= MaxLegs ? legs_[lNr] : none;
}
