// Filter texts of tables in memory: comparisons of fields with values, joined by AND, OR, NOT and
// brackets. The table engine's filters can do more.
#pragma once

#include "tables/dataset/RecordStore.h"

using TRowCondition = std::function<bool(const QVariantList& row)>;

// A text that can't be read raises EDatabaseError. An empty one gives an empty condition.
TRowCondition ReadMemFilter(const QString& text, TFilterOptions options,
                            const std::vector<TFieldDef>& fields, int localeID);
