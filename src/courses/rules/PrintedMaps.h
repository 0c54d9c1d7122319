// Finds the printed maps that a change of courses or forkings makes wrong.
//
//     const TBahnSnapshot former(dbs);
//     … change something
//     FindWrongMaps(former, TBahnSnapshot(dbs));
#pragma once

#include "courses/rules/BahnSnapshot.h"

#include <QStringList>

// Runners by map. "Lang #2 B" is the course "Lang" with variant 2, imported as "B". The runner
// "101/2" has bib number 101 and leg 2, "104/*2" is an extra runner.
using TLaeuferByKombi = std::map<QString, QStringList>;
int CountLaeufer(const TLaeuferByKombi& runners);
QStringList LaeuferLines(const TLaeuferByKombi& runners); // "Lang #2 B: 101/2, 104/*2"

// Returns the runners whose printed map doesn't show the controls that they must visit now. Leaves
// out runners whose course no longer has their forking.
TLaeuferByKombi FindWrongMaps(const TBahnSnapshot& previous, const TBahnSnapshot& current);
// Returns the runners whose printed map matches no variant of their course. Use this for changes
// that also delete the runners' forkings.
TLaeuferByKombi FindMapsMatchingNoVariant(const TBahnSnapshot& previous,
                                          const TBahnSnapshot& current);
// Returns a message with the runners of FindWrongMaps() and those whose course no longer has their
// forking, or an empty text.
QString WrongMapsText(const TBahnSnapshot& previous, const TBahnSnapshot& current);

// Returns the runners whose forking contains a stored part that the imported file lacks.
// `gelesen` has the file's parts. Leaves out the runners of FindWrongMaps().
TLaeuferByKombi FindKombisMissingInFile(const TBahnSnapshot& previous, const TBahnSnapshot& current,
                                        const TBahnTeile& gelesen);
// Returns the runners whose variant now has another number than on their printed map. An import may
// renumber variants without a name.
TLaeuferByKombi FindRenumberedVarianten(const TBahnSnapshot& previous,
                                        const TBahnSnapshot& current);
// Returns the runners who had another forking before, but not those who had none.
TLaeuferByKombi FindChangedKombis(const TBahnSnapshot& previous, const TBahnSnapshot& current);
// Returns the legs that had another course before: "H21, Strecke 1: Lang -> Kurz".
QStringList FormatLegsWithOtherBahn(const TBahnSnapshot& previous, const TBahnSnapshot& current);
