#include "finish/timing/log/LogRow.h"

#include "data/schema/FieldNames.h"
#include "finish/timing/log/PunchMatcher.h"
#include "framework/basics/AllgemeinText.h"
#include "tables/dataset/RecordReader.h"

static const QStringList Fields{
    FinishLog::IdNr,        FinishLog::Zeit,           FinishLog::ZTyp,
    FinishLog::ChipCnt,     FinishLog::FCode,          FinishLog::StartNr,
    FinishLog::LNr,         FinishLog::ChipNr,         FinishLog::CodeNr,
    FinishLog::ChipStempel, FinishLog::ChipStempelTag, FinishLog::ChipManzeit,
    FinishLog::ChipLesezeit};

// value(i) returns the value of Fields[i].
static TLogRow BuildRow(const std::function<QVariant(int field)>& value) {
    int field = 0;
    const auto number = [&]() -> std::optional<int> {
        const QVariant stored = value(field++);
        return stored.isNull() ? std::nullopt : std::optional(stored.toInt());
    };
    TLogRow row;
    row.IdNr = number().value_or(0);
    row.Zeit = number().value_or(Zeit::Keine);
    row.ZTyp = number().value_or(LogTyp::Ziel);
    row.ChipCnt = number().value_or(0);
    row.FCode = number().value_or(LogFehler::Unchecked);
    row.StartNr = number().value_or(-1);
    row.LNr = number().value_or(-1);
    row.ChipNr = number().value_or(-1);
    row.CodeNr = number().value_or(-1);
    row.ChipStempel = number().value_or(Zeit::Keine);
    row.ChipStempelTag = number();
    row.StempelLesezeit = value(field++).toDateTime();
    row.Lesezeit = value(field).toDateTime();
    return row;
}

TLogRow TLogRow::ReadFrom(const TDataSet& finishLogDB) {
    return BuildRow([&](int field) { return finishLogDB.FieldByName(Fields[field]).Value(); });
}

std::vector<TLogRow> TLogRow::ReadAll(TDataSet& finishLogDB) {
    std::vector<TLogRow> rows;
    for (TRecordReader reader(finishLogDB, Fields); reader.Next();) {
        rows.push_back(BuildRow([&](int field) { return reader.Value(field); }));
    }
    return rows;
}

bool IsZielFarFromLastPosten(int ziel, int lastPostenZeit) {
    constexpr int longestRunIn = 15 * Zeit::Minute;
    const int runIn = lastPostenZeit < Zeit::Keine ? TimeOfDayDifference(lastPostenZeit, ziel) : 0;
    return runIn < 0 || runIn > longestRunIn;
}

TAssignedBy TLogRow::AssignedBy() const {
    if (!HasZeit()) return TAssignedBy::Nobody;
    if (ChipCnt & (LogFlag::Numbered | LogFlag::Corrected)) return TAssignedBy::Person;
    return ChipCnt & LogFlag::Guessed ? TAssignedBy::Guess : TAssignedBy::Device;
}

bool TLogRow::HasSameTimeAndRunner(const TLogRow& other) const {
    return Zeit == other.Zeit && ZTyp == other.ZTyp && StartNr == other.StartNr &&
           LNr == other.LNr && ChipNr == other.ChipNr;
}

bool TLogRow::MayHaveSwappedRunnersWith(const TLogRow& other) const {
    const auto isPair = [](const TLogRow& row) {
        return row.IsMeasured() && row.ChipCnt & LogFlag::Merged &&
               row.AssignedBy() == TAssignedBy::Device;
    };
    return isPair(*this) && isPair(other) && std::abs(Zeit - other.Zeit) <= Near;
}

// Returns Null for a number that doesn't fit into its field, since an error would lose the whole
// row.
static QVariant PositiveOrNull(int number, int maximum = INT_MAX) {
    return number > 0 && number <= maximum ? QVariant(number) : QVariant();
}

void TLogRow::WriteTo(TDataSet& finishLogDB) const {
    const auto set = [&](const char* field, const QVariant& value) {
        finishLogDB.FieldByName(field).SetValue(value);
    };
    set(FinishLog::Zeit, Zeit);
    set(FinishLog::ZTyp, ZTyp);
    set(FinishLog::ChipCnt, ChipCnt);
    set(FinishLog::FCode, FCode);
    set(FinishLog::StartNr, PositiveOrNull(StartNr));
    set(FinishLog::LNr, PositiveOrNull(LNr, SHRT_MAX));
    set(FinishLog::ChipNr, PositiveOrNull(ChipNr));
    set(FinishLog::CodeNr, PositiveOrNull(CodeNr, SHRT_MAX));
    set(FinishLog::ChipStempel, ChipStempel);
    set(FinishLog::ChipStempelTag, ChipStempelTag ? QVariant(*ChipStempelTag) : QVariant());
    set(FinishLog::ChipManzeit, DateTimeOrNull(StempelLesezeit));
    if (Lesezeit.isValid()) set(FinishLog::ChipLesezeit, Lesezeit);
}
