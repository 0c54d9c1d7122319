// The filters of tables in memory: comparisons of fields with values, joined by AND, OR, NOT and
// brackets. Engine tables can do more.
#pragma once

#include "tables/dataset/RecordStore.h"

using TRowCondition = std::function<bool(const QVariantList& row)>;

// Throws EDatabaseError if the text is invalid. Returns an empty condition for an empty text.
TRowCondition ParseMemFilter(const QString& text, TFilterOptions options,
                             const std::vector<TFieldDef>& fields, int localeID);
