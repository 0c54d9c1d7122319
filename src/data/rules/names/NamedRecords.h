// Which club or class of a competition or an archive a file or another competition means.
//
// A number from outside isn't an identity, for every source counts from 1: the same number means
// the same record only together with its name. Else the name alone decides, and what isn't there
// yet gets a free number. A line that has a number and no name can mean only the record with that
// number.
#pragma once

#include "tables/engine/KarteiTable.h"

#include <QSet>

#include <optional>

// They return the record's own number, and the table stands on it; none when it isn't there. A
// number below 0 is none.
std::optional<int> FindNamedClub(TDataSet& clubDB, int clubNr, const QString& abk,
                                 const QString& ort);
std::optional<int> FindNamedKat(TDataSet& katDB, int katNr, const QString& katKurz,
                                const QString& katLang);

// For a new record: the wanted number when no other has it, else the next free one. None of the
// reserved ones is given instead of another.
int UnusedClubNr(TKarteiTable& clubDB, int wanted, const QSet<int>& reserved = {});
int UnusedKatNr(TKarteiTable& katDB, int wanted, const QSet<int>& reserved = {});
bool IsKatKurzFree(TDataSet& katDB, const QString& katKurz); // false for an empty one

// The number of the class type with this name, in any letter case; Null for an empty name. A new
// one is made, and its name added to the list.
QVariant FindOrAppendKatTyp(TKarteiTable& katTypDB, const QString& name, QStringList& newNames);

// --- Names ---

// The club that the table stands on may be called so: "OLG Altdorf" is Altdorf with the
// abbreviation OLG, and so is "Altdorf".
bool IsClubCalled(const TDataSet& clubDB, const QString& abk, const QString& ort);
// The same for a class; many files know only one of its names.
bool IsKatCalled(const TDataSet& katDB, const QString& katKurz, const QString& katLang);
