// Returns the rows of SpPunch as team, leg, code, type and minutes: "1/2 31:0 40".
#pragma once

#include "support/data/Race.h"

inline QStringList StoredPunches(const Competition& wk) {
    QStringList rows;
    TKarteiTable table = wk.Table("SpPunch");
    for (table.Open(); !table.Eof(); table.Next()) {
        QString row = "%1/%2 %3:%4 ";
        for (const char* field : {"StIdNr", "LNr", "CodeNr", "opTyp"}) {
            row = row.arg(table.FieldByName(field).AsInteger());
        }
        rows += row + RaceText(table.FieldByName("WKZeit").AsInteger());
    }
    return rows;
}
