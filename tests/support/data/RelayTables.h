// The open tables of a competition, as report windows pass them to exports and labels.
//
//     RelayTables tables(wk);
//     LoadExportCSVTeiln(altdorf, SSMMSS, tables.DBs);
#pragma once

#include "data/export/QVExport.h"
#include "support/data/Competition.h"

class RelayTables {
public:
    explicit RelayTables(const Competition& wk)
        : Teiln(wk.Table("Teiln")),
          TeilnSt(wk.Table("TeilnSt")),
          Club(wk.Table("Club")),
          Kat(wk.Table("Kat")),
          BahnTeil(wk.Table("BahnTeil")),
          Adress(wk.Table("Adress")) {
        for (TKarteiTable* table : {&Teiln, &TeilnSt, &Club, &Kat, &BahnTeil, &Adress}) {
            table->Open();
        }
    }

    TKarteiTable Teiln, TeilnSt, Club, Kat, BahnTeil, Adress;
    TQVExportDBs DBs{Teiln, TeilnSt, Club, Kat, &BahnTeil, &Adress};
};
