// What a change of courses, or of who runs them, means for the maps that were printed before it.
//
//     const TBahnSnapshot before(dbs);
//     … change something
//     FindWrongMaps(before, TBahnSnapshot(dbs));
#pragma once

#include "courses/rules/BahnSnapshot.h"

#include <QStringList>

using TLaeuferByKombi = std::map<QString, QStringList>; // "101/2" and "104/*2" of "Lang #2 B"
int CountLaeufer(const TLaeuferByKombi& runners);
QStringList LaeuferLines(const TLaeuferByKombi& runners); // "Lang #2 B: 101/2, 104/*2"

// Whose printed map is wrong: he has to visit other controls now, and is "Fehlst" when he runs by
// it. Who has a combination that his course no longer has is named where those are.
TLaeuferByKombi FindWrongMaps(const TBahnSnapshot& before, const TBahnSnapshot& now);
// When the distribution goes too: whose printed map is none of his course any more.
TLaeuferByKombi FindObsoleteMaps(const TBahnSnapshot& before, const TBahnSnapshot& now);
// The same as the first for a box, with those whose combination goes: how many they are, and who.
// Empty without any.
QString WrongMapsText(const TBahnSnapshot& before, const TBahnSnapshot& now);

// Of the others: who runs a part that the file's course no longer has. It is still there, as it was
// before. gelesen is what the file had.
TLaeuferByKombi FindObsoleteKombis(const TBahnSnapshot& before, const TBahnSnapshot& now,
                                   const TBahnTeile& gelesen);
// Whose variant has another number than on his map. Those that are only numbered are known by their
// controls: where two have exchanged a control, their numbers have changed instead.
TLaeuferByKombi FindRenumberedVarianten(const TBahnSnapshot& before, const TBahnSnapshot& now);
// Who had another combination before.
TLaeuferByKombi FindChangedKombis(const TBahnSnapshot& before, const TBahnSnapshot& now);
// Legs that had another course before: "H21, Strecke 1: Lang -> Kurz".
QStringList FindChangedBahnen(const TBahnSnapshot& before, const TBahnSnapshot& now);
