// Caches the names with which variants of courses in simple mode were imported.
#pragma once

#include "tables/dataset/Dataset.h"

class TTeilNamen {
public:
    void Read(TDataSet& bahnTeilDB);
    QString Of(int bahnNr, int tbNr) const { return names_.value({bahnNr, tbNr}); }

private:
    QHash<std::pair<int, int>, QString> names_;
};
