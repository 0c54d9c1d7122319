// Groups of fields that many lists share, for TListFields::Add.
#pragma once

#include "reports/window/ListFields.h"

// --- Fields of a class, club or address ---

// These fields show the record with the given key, or are empty if there is none. When the list
// outputs them, the table moves to this record.

TListField KatFelder(TDataSet& katDB, TListKey katNr, bool isArchiv = false);
TListField ClubFelder(TDataSet& clubDB, TListKey clubNr);
TListField AdressFelder(TDataSet& adressDB, TListKey idNr);

// --- Fields of the table's current record ---

// Names, year of birth, sex, ids and card of a runner. The table may be the archive's.
std::vector<TListField> PersonFelder(TDataSet& teilnStDB);
// The fields of PersonFelder, and the runner's leg, additional card and rented card.
std::vector<TListField> LaeuferFelder(TDataSet& teilnStDB);
TListValue Leg(TDataSet& teilnStDB); // "2", or "*2" for an extra runner
