// The fields that many lists have, for TListFields::Add.
#pragma once

#include "reports/window/ListFields.h"

// --- Of the record with that key, to which the table goes; without one they stay empty. The tables
// may be the archive's ---

TListField KatFelder(TDataSet& katDB, TListKey katNr, bool isArchiv = false);
TListField ClubFelder(TDataSet& clubDB, TListKey clubNr);
TListField AdressFelder(TDataSet& adressDB, TListKey idNr);

// --- Of the record that the table stands on ---

// Names, year of birth, sex, ids and chip of a runner, also of one in the archive.
std::vector<TListField> PersonFelder(TDataSet& teilnStDB);
// The same with his leg and the other chips that he has in a competition.
std::vector<TListField> LaeuferFelder(TDataSet& teilnStDB);
TListValue Leg(TDataSet& teilnStDB); // "2", and "*2" for an extra runner
