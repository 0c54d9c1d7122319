// Changes courses together with their parts. Each function stores everything or, if it throws,
// nothing. It reads and writes through its own cursors: refresh the tables afterwards to see the
// changes.
#pragma once

#include "tables/engine/KarteiTable.h"

// Shown after courses, their classes or forkings have changed although cards were already read.
// Native text.
inline constexpr auto ChipsAlreadyReadText =
    "Es wurden bereits Chips eingelesen.\\\\nWiederholen Sie daher die Code-Kontrolle in der "
    "Chip-Auswertung!";

// Stores the edited course by calling `store`. Its parts follow a new number, mode, or count of
// parts and variants. Call it from OnStore of the course table.
void StoreBahn(const std::function<void()>& store, const TKarteiTable& bahnenDB,
               const TKarteiTable& bahnTeilDB);

// Gives the legs with the course `from` the course `to`. Call it in the transaction that changes a
// course's number.
void ReplaceBahnInKats(TDataSet& katDB, int from, int to);

// Throws if another PC edits the course.
void DeleteBahn(int bahnNr, const TKarteiTable& bahnenDB, const TKarteiTable& bahnTeilDB);

// Returns the number of the copy, or bahnNr if that course no longer exists.
int DuplicateBahn(int bahnNr, const TKarteiTable& bahnenDB, const TKarteiTable& bahnTeilDB);

QString GetDefaultBahnBez(int bahnNr); // "Bahn 5"

// Copies length, climb, imported name and controls into the part being edited in `target`.
void CopyBahnTeil(TDataSet& source, TDataSet& target);
