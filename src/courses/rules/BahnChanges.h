// Changes of a course together with its parts: each is stored as a whole, or raises and has changed
// nothing. The tables say where the records are; they see the changes after a refresh.
#pragma once

#include "tables/engine/KarteiTable.h"

// Wherever courses, their classes or forks change after cards were read; native.
inline constexpr auto ChipsAlreadyReadText =
    "Es wurden bereits Chips eingelesen.\\\\nWiederholen Sie daher die Code-Kontrolle in der "
    "Chip-Auswertung!";

// For OnStore of the course table: the parts follow its number, mode, parts and variants.
void StoreBahn(const std::function<void()>& store, const TKarteiTable& bahnenDB,
               const TKarteiTable& bahnTeilDB);

// After a course has got another number, in the same transaction: the legs that had it keep it.
void ReplaceBahnInKats(TDataSet& katDB, int from, int to);

// Raises while another PC edits it.
void DeleteBahn(int bahnNr, const TKarteiTable& bahnenDB, const TKarteiTable& bahnTeilDB);

// Returns the number of the copy, or that of the course when it is gone.
int DuplicateBahn(int bahnNr, const TKarteiTable& bahnenDB, const TKarteiTable& bahnTeilDB);

QString GetDefaultBahnBez(int bahnNr); // "Bahn 5"

// Length, climb, imported name and controls into the part that the target edits.
void CopyBahnTeil(TDataSet& source, TDataSet& target);
