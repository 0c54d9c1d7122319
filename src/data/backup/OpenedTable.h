// A table that is open as long as the object lives.
#pragma once

#include "tables/engine/KarteiTable.h"

class TOpenedTable : public TKarteiTable {
public:
    TOpenedTable(const QString& verz, const QString& name, bool exclusive = false)
        : TKarteiTable(verz, name) {
        SetExclusive(exclusive);
        Open();
    }
    int Int(const QString& field) const { return FieldByName(field).AsInteger(); }
    QString Text(const QString& field) const { return FieldByName(field).AsString(); }
};
