#include "online/server/SpPunchRows.h"

#include "data/schema/FieldNames.h"
#include "data/schema/QVTables.h"

bool LocateSpPunch(TKarteiTable& spPunchDB, const TSpPunch& punch, bool byChip) {
    QString fields = Keys(SpPunch::StIdNr, SpPunch::LNr, SpPunch::opTyp, SpPunch::CodeNr);
    QVariantList values{punch.StIdNr, punch.LNr, punch.opTyp, punch.CodeNr};
    if (byChip) {
        fields += QString(';') + SpPunch::ChipNr;
        values += punch.ChipNr;
    }
    return spPunchDB.Locate(fields, values);
}

void AppendSpPunch(TKarteiTable& spPunchDB, const TSpPunch& punch) {
    spPunchDB.Append();
    InitSpPunchRec(spPunchDB);
    for (const auto& [field, value] : {std::pair(SpPunch::StIdNr, punch.StIdNr),
                                       {SpPunch::LNr, punch.LNr},
                                       {SpPunch::opTyp, punch.opTyp},
                                       {SpPunch::CodeNr, punch.CodeNr},
                                       {SpPunch::ChipNr, punch.ChipNr},
                                       {SpPunch::WKZeit, punch.WKZeit}}) {
        spPunchDB.FieldByName(field).SetValue(value);
    }
}
