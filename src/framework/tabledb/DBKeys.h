// Finds new numbers for records, and checks whether values are unique.
//
// These functions also consider records hidden by a range or filter, unless the table is opened
// exclusively. The current record stays the same, and may be in edit state.
#pragma once

#include "tables/engine/KarteiTable.h"

// Returns the highest number in the field + 1, but at least startValue. The table needs an index
// with the field's name. An empty fieldName stands for the first field and the primary index. If
// two PCs get the same number, the second can't post its record.
int GetNextIdNr(TKarteiTable& table, const QString& fieldName, int startValue);
// Returns a number for the first field of a new record. Avoids the numbers of deleted records,
// because other data may still refer to them.
int GetNewIdNr(TKarteiTable& table);
// Makes GetNewIdNr() return only numbers above `last`, the highest number in other tables.
void SkipIdNrs(const TKarteiTable& table, int last);
// If a record is being inserted, sets its first field to GetNewIdNr(). If the engine fails, shows a
// message and throws EAbort.
void SetNextIdOnInsert(TKarteiTable& table);

// Returns whether no other record has the field's value in any letter case. The field must belong
// to a TKarteiTable.
bool IsFieldUnique(const TField& field);
bool IsFieldUnique(const TField& field, const QString& fieldName, const QVariant& value);
// Like IsFieldUnique(), but returns false if the value is Null. If mustBeAbsent is true, the
// current record must not have the value either.
bool IsValueUnique(TKarteiTable& table, const QString& fieldName, const QVariant& value,
                   bool mustBeAbsent);
