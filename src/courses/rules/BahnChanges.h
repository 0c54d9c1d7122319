// Changes courses together with their parts. If a function throws, it has stored nothing. Refresh
// the tables afterwards to see the changes.
#pragma once

#include "tables/engine/KarteiTable.h"

// German, not translated. Shown if courses, their classes or forkings change after cards were read.
inline constexpr auto ChipsAlreadyReadText =
    "Es wurden bereits Chips eingelesen.\\\\nWiederholen Sie daher die Code-Kontrolle in der "
    "Chip-Auswertung!";

// Stores the edited course with `store`, and adapts its parts. Call it from OnStore of the course
// table.
void StoreBahnAndTeile(const std::function<void()>& store, const TKarteiTable& bahnenDB,
                       const TKarteiTable& bahnTeilDB);

// Call it in the transaction that changes the course's number.
void ReplaceBahnInKats(TDataSet& katDB, int from, int to);

// Throws if another PC edits the course.
void DeleteBahn(int bahnNr, const TKarteiTable& bahnenDB, const TKarteiTable& bahnTeilDB);

// Returns the number of the copy, or bahnNr if that course no longer exists.
int DuplicateBahn(int bahnNr, const TKarteiTable& bahnenDB, const TKarteiTable& bahnTeilDB);

QString GetDefaultBahnBez(int bahnNr); // "Bahn 5"

// Copies length, climb, imported name and controls into the part being edited in `target`.
void CopyBahnTeilValues(TDataSet& source, TDataSet& target);
