// The tables that the imports of courses and of their distribution lock.
#pragma once

#include "courses/rules/BahnSnapshot.h"
#include "data/schema/FieldNames.h"
#include "imports/ImportTables.h"

struct TVerteilungTables {
    TImportTables& Tables;
    TKarteiTable& KatDB = Tables.Add(Kat::Table, tuLocked);
    TKarteiTable& TeilnDB = Tables.Add(Teiln::Table, tuLocked, Teiln::ByStartNr);
    TKarteiTable& TeilnStDB = Tables.Add(TeilnSt::Table, tuLocked);
    TKarteiTable& BahnenDB = Tables.Add(Bahnen::Table, tuLocked);
    TKarteiTable& BahnTeilDB = Tables.Add(BahnTeil::Table, tuLocked, BahnTeil::ByTbNrVar);

    operator TBahnSnapshot::TDBs() const {
        return {KatDB, TeilnDB, TeilnStDB, BahnenDB, BahnTeilDB};
    }
};

struct TBahnTables : TVerteilungTables {
    TKarteiTable& PosbesDB = Tables.Add(PosBes::Table, tuLocked);
    TKarteiTable& PosReservDB = Tables.Add(PosReserv::Table, tuLocked);
    TKarteiTable& SpKatDB = Tables.Add(SpKat::Table, tuLocked);
};
