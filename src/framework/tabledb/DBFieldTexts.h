// Values from the texts of import files, for the record being edited.
#pragma once

#include "framework/basics/WKZeit.h"
#include "tables/dataset/Dataset.h"

// An empty text is Null, an unreadable one 0.
void SetIntFeldFromStr(TDataSet& table, const QString& fieldName, const QString& text);
// Read in the format of the given time. An empty or unreadable text is no time.
void SetZeitFeldFromStr(TDataSet& table, const QString& fieldName, const QString& text,
                        const TWKZeit& format);
// "12.50" and "12,50", also in quotes. An empty or unreadable text is Null, or 0 with the flag.
void SetCurrencyFieldFromText(TDataSet& table, const QString& fieldName, const QString& text,
                              bool zero);
