// Sets fields of the record being edited from the texts of import files.
#pragma once

#include "framework/basics/WKZeit.h"
#include "tables/dataset/Dataset.h"

// An empty text becomes Null, an unreadable one 0.
void SetIntFeldFromStr(TDataSet& table, const QString& fieldName, const QString& text);
// An empty or unreadable text becomes Zeit::Keine.
void SetZeitFeldFromStr(TDataSet& table, const QString& fieldName, const QString& text,
                        const TWKZeit& format);
// Accepts "12.50" and "12,50", also in quotes. An empty or unreadable text becomes Null, or 0 if
// `zero` is set.
void SetCurrencyFieldFromText(TDataSet& table, const QString& fieldName, const QString& text,
                              bool zero);
