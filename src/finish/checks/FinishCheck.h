// What the finish has yet to attend to: who is still out, whose result lacks something, and which
// leg with extra runners doesn't have the right time.
#pragma once

#include "finish/checks/ZielStand.h"

// In the order of the check's sections.
enum class TZielMangel { Keiner, Fehlt, OhneStartzeit, OhneZielzeit, OhneChip };

// Nothing is expected of vacant places, reserve teams and teams that didn't start.
TZielMangel GetZielMangel(const TZielLaeufer& laeufer);

struct TZielCount {
    int Anzahl = 0; // of runners
    int Fehlen = 0;
};
// By KatNr, of each class but the reserve class.
std::map<int, TZielCount> CountMissing(const TZielStand& stand);

// In the order of their precedence.
enum class TXtraVerdict { NichtImZiel, NichtInWertung, NichtSchnellste, OK };

std::vector<const TZielLaeufer*> LaeuferOfLeg(const TZielStaffel& staffel, int leg);
TXtraVerdict GetXtraVerdict(const TZielStaffel& staffel, const TXtraStrecke& strecke);
