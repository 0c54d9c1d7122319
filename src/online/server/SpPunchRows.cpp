#include "online/server/SpPunchRows.h"

#include "data/schema/FieldNames.h"
#include "data/schema/QVTables.h"
#include "framework/basics/WKZeit.h"
#include "tables/dataset/DatasetGuards.h"
#include "tables/dataset/RecordReader.h"

std::optional<int> LastSpPunchZeit(TKarteiTable& spPunchDB, const TSpPunch& punch,
                                   bool onlyThisCard) {
    const QVariantList key{punch.StIdNr, punch.LNr, punch.opTyp, punch.CodeNr};
    const TIndexGuard order(spPunchDB);
    spPunchDB.SetIndexName(SpPunch::ByStLNr);
    spPunchDB.SetRange(key, key);
    std::optional<int> last;
    for (TRecordReader row(spPunchDB); row.Next();) {
        if (onlyThisCard && row[SpPunch::ChipNr] != QVariant(punch.ChipNr)) continue;
        const int zeit = row[SpPunch::WKZeit].isNull() ? Zeit::Keine : row[SpPunch::WKZeit].toInt();
        last = std::max(last.value_or(zeit), zeit);
    }
    return last;
}

void AppendUnpostedSpPunch(TKarteiTable& spPunchDB, const TSpPunch& punch) {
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
