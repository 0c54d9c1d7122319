// Storing combinations. Extra runners get that of their leg, unless they have one of their own.
#pragma once

#include "courses/rules/StaffelKombis.h"
#include "data/rules/Verluste.h"
#include "tables/engine/KarteiTable.h"

// Of that one record, unless it has this combination already.
void WriteKombi(TDataSet& teilnStDB, const TLaeuferKombi& runner, const TKombi& kombi);
// A text for each leg from the first on; runners of further legs get none. The table shows only the
// team's runners afterwards. It raises half way: call it inside a transaction.
void WriteKombis(TDataSet& teilnStDB, int stIdNr, const QStringList& texts);

// The teams of a class, in the order of their start numbers.
struct TKatStaffeln {
    QList<int> IdNrs;
    bool HasZielzeit = false; // any of them, on any leg
};
TKatStaffeln ReadKatStaffeln(const TKarteiTable& teilnDB, int katNr);

// So many of the first ones have combinations, until those of the first one come again. 0 when it
// has none itself.
int AnzVorlagen(const TKarteiTable& teilnStDB, const QList<int>& staffeln);

// The first teams are templates, at least one; the others copy them in turn, unchecked. All are
// stored or, when it raises, none.
TVerluste KombisVorVerteilung(const TKarteiTable& teilnStDB, const QList<int>& staffeln,
                              int anzVorlagen); // those that would get another one
void VerteileKombis(const TKarteiTable& teilnStDB, const QList<int>& staffeln, int anzVorlagen);
