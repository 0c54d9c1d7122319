// Numbers and names that only one record may have.
//
// They look at all records, also those that range or filter hide, and the table stays on its active
// record, which may be being edited. Of an exclusively opened table only the records that it shows
// count.
#pragma once

#include "tables/engine/KarteiTable.h"

// The highest number in the field and 1, at least the start value. The index bears the field's
// name; without one it is the primary index and the table's first field. Nothing is reserved: of
// two PCs that ask together the second one can't post.
int GetNextIdNr(TKarteiTable& table, const QString& fieldName, int startValue);
// For a new record's first field: the next number that no record has or ever had, from 1. So what
// still knows a deleted record by its number can't take the new one for it.
int GetNewIdNr(TKarteiTable& table);
// From now on it gives none up to that one: other tables have records that would be taken for the
// new one's.
void SkipIdNrs(const TKarteiTable& table, int last);
// Gives the record that is being inserted such a number; without an insertion nothing happens. An
// engine error is told and aborts.
void SetNextIdOnInsert(TKarteiTable& table);

// No other record has the field's value, whatever the case. The field is one of a TKarteiTable.
bool IsFieldUnique(const TField& field);
bool IsFieldUnique(const TField& field, const QString& fieldName, const QVariant& value);
// The same, but false for Null. With mustBeAbsent the active record counts too.
bool IsValueUnique(TKarteiTable& table, const QString& fieldName, const QVariant& value,
                   bool mustBeAbsent);
