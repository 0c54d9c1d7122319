#include "finish/timing/log/LogRow.h"

#include "data/schema/FieldNames.h"
#include "tables/dataset/Dataset.h"

TLogRow TLogRow::Of(const TDataSet& finishLogDB) {
    const auto number = [&](const char* field) -> std::optional<int> {
        const QVariant value = finishLogDB.FieldByName(field).Value();
        return value.isNull() ? std::nullopt : std::optional(value.toInt());
    };
    TLogRow row;
    row.IdNr = number(FinishLog::IdNr).value_or(0);
    row.Zeit = number(FinishLog::Zeit).value_or(Zeit::Keine);
    row.ZTyp = number(FinishLog::ZTyp).value_or(LogTyp::Ziel);
    row.ChipCnt = number(FinishLog::ChipCnt).value_or(0);
    row.FCode = number(FinishLog::FCode).value_or(LogFehler::Unchecked);
    row.StartNr = number(FinishLog::StartNr).value_or(-1);
    row.LNr = number(FinishLog::LNr).value_or(-1);
    row.ChipNr = number(FinishLog::ChipNr).value_or(-1);
    row.CodeNr = number(FinishLog::CodeNr).value_or(-1);
    row.ChipStempel = number(FinishLog::ChipStempel).value_or(Zeit::Keine);
    row.ChipStempelTag = number(FinishLog::ChipStempelTag);
    row.Lesezeit = finishLogDB.FieldByName(FinishLog::ChipLesezeit).AsDateTime();
    return row;
}

// What a device sends may not fit into a field of 16 bits, and must not keep its time out.
static QVariant NumberOrNull(int number, int most = INT_MAX) {
    return number > 0 && number <= most ? QVariant(number) : QVariant();
}

void TLogRow::Put(TDataSet& finishLogDB) const {
    const auto set = [&](const char* field, const QVariant& value) {
        finishLogDB.FieldByName(field).SetValue(value);
    };
    set(FinishLog::Zeit, Zeit);
    set(FinishLog::ZTyp, ZTyp);
    set(FinishLog::ChipCnt, ChipCnt);
    set(FinishLog::FCode, FCode);
    set(FinishLog::StartNr, NumberOrNull(StartNr));
    set(FinishLog::LNr, NumberOrNull(LNr, SHRT_MAX));
    set(FinishLog::ChipNr, NumberOrNull(ChipNr));
    set(FinishLog::CodeNr, NumberOrNull(CodeNr, SHRT_MAX));
    set(FinishLog::ChipStempel, ChipStempel);
    set(FinishLog::ChipStempelTag, ChipStempelTag ? QVariant(*ChipStempelTag) : QVariant());
}
