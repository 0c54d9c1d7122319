// Reads and writes cards in the table Chip and in the chip logs. A card has a record for every 64
// punches. Each contains the card's number and its clear, check, start and finish punch.
#include "chips/card/ChipSatz.h"
#include "data/race/ReadCard.h"
#include "data/rules/TableChanges.h"
#include "data/rules/courses/BahnPosten.h"
#include "data/schema/FieldNames.h"
#include "framework/basics/AllgemeinText.h"
#include "framework/tabledb/DBKeys.h"
#include "tables/dataset/RecordReader.h"

#include <span>

namespace {

constexpr int StempelProSatz = 64;
constexpr int MaxChipCnt = 32767;

class TPunchFields {
public:
    TPunchFields(const TDataSet& table, const QString& stem, const QString& number = {})
        : code_(table.FieldByName(stem + "P" + number)),
          tag_(table.FieldByName(stem + "Tag" + number)),
          zeit_(table.FieldByName(stem + number)) {}
    TPunchFields(TField& code, TField& tag, TField& zeit) : code_(code), tag_(tag), zeit_(zeit) {}

    bool IsNull() const { return zeit_.IsNull(); }
    TStempelRec Read() const {
        if (IsNull()) return {};
        return {code_.AsInteger(), VarToInt(tag_.Value()), zeit_.AsInteger()};
    }
    void Write(const TStempelRec& punch) const {
        code_.SetValue(punch.CodeNr);
        tag_.SetValue(punch.CodeTag);
        zeit_.SetValue(punch.CodeZeit);
    }
    void Clear() const {
        for (TField* field : {&code_, &tag_, &zeit_}) field->Clear();
    }

private:
    TField &code_, &tag_, &zeit_;
};

// The fields of the 64 punches. If they are adjacent, finds only the first and the last one by
// name, which is much faster.
class TPunchColumns {
public:
    explicit TPunchColumns(const TDataSet& table) : table_(table) {
        const TField& code = table.FieldByName(Chip::ChipStempelP(1));
        const TField& lastCode = table.FieldByName(Chip::ChipStempelP(StempelProSatz));
        first_ = code.FieldNo() - 1;
        const int last = first_ + 3 * (StempelProSatz - 1);
        isTogether_ = first_ >= 0 && last + 2 < table.FieldCount() &&
                      &table.Fields(first_) == &code && &table.Fields(last) == &lastCode;
    }

    TPunchFields operator[](int index) const {
        if (!isTogether_) return {table_, Chip::ChipStempel.Stem, QString::number(index + 1)};
        const int fieldIndex = first_ + 3 * index;
        return {table_.Fields(fieldIndex), table_.Fields(fieldIndex + 1),
                table_.Fields(fieldIndex + 2)};
    }

private:
    const TDataSet& table_;
    int first_ = 0;
    bool isTogether_ = false;
};

constexpr std::pair<const char*, TStempelRec TChipSatz::*> StationPunches[] = {
    {Chip::ChipClear, &TChipSatz::ClearStempel},
    {Chip::ChipCheck, &TChipSatz::CheckStempel},
    {Chip::ChipStart, &TChipSatz::StartStempel},
    {Chip::ChipZiel, &TChipSatz::ZielStempel},
};

bool LocateChipRecord(TDataSet& table, int key, int cardPartNr) {
    const bool isLog = table.FindField(Chip::RecordIdNr);
    return table.Locate(Keys(isLog ? Chip::RecordIdNr : Chip::IdNr, Chip::TbNr),
                        QVariantList{key, cardPartNr});
}

void WriteCardFields(TDataSet& table, const TChipSatz& chip, int cardPartNr, int chipCnt) {
    table.FieldByName(Chip::IdNr).SetValue(chip.IdNr);
    table.FieldByName(Chip::TbNr).SetValue(cardPartNr);
    table.FieldByName(Chip::ChipCnt).SetValue(chipCnt);
    table.FieldByName(Chip::ChipNr).SetValue(chip.ChipNr);
    table.FieldByName(Chip::ChipVersion).SetValue(chip.ChipVersion);
    table.FieldByName(Chip::DazeProdWeek).SetValue(IntToVar(chip.DazeProdWeek));
    table.FieldByName(Chip::DazeProdYear).SetValue(IntToVar(chip.DazeProdYear));
    table.FieldByName(Chip::ChipLesezeit).SetValue(DateTimeOrNull(chip.LeseZeit));
    table.FieldByName(Chip::ChipManzeit).SetValue(DateTimeOrNull(chip.ManuellZeit));
}

void WritePunches(TDataSet& table, std::span<const TStempelRec> punches) {
    const TPunchColumns columns(table);
    for (int i = 0; i < StempelProSatz; ++i) {
        const TPunchFields fields = columns[i];
        if (i < std::ssize(punches)) {
            fields.Write(punches[i]);
        } else if (fields.IsNull()) {
            break;
        } else {
            fields.Clear();
        }
    }
}

} // namespace

bool TChipSatz::ReadFromDB(TDataSet& chipDB) {
    ClearCard();
    if (!LocateChipRecord(chipDB, IdNr, 1)) return false;
    ReadFromRecords(chipDB);
    return true;
}

void TChipSatz::ReadFromRecords(TDataSet& chipDB) {
    ClearCard();
    ChipNr = chipDB.FieldByName(Chip::ChipNr).AsInteger();
    ChipVersion = chipDB.FieldByName(Chip::ChipVersion).AsInteger();
    DazeProdWeek = chipDB.FieldByName(Chip::DazeProdWeek).AsInteger();
    DazeProdYear = chipDB.FieldByName(Chip::DazeProdYear).AsInteger();
    LeseZeit = chipDB.FieldByName(Chip::ChipLesezeit).AsDateTime();
    ManuellZeit = chipDB.FieldByName(Chip::ChipManzeit).AsDateTime();
    for (const auto& [stem, punch] : StationPunches) {
        this->*punch = ToWKZeit(TPunchFields(chipDB, stem).Read());
    }

    const TPunchColumns columns(chipDB);
    const auto readFullRecord = [&] {
        for (int i = 0; i < StempelProSatz; ++i) {
            const TStempelRec punch = columns[i].Read();
            if (punch.CodeZeit == Zeit::Keine) return false;
            Stempel.push_back({ToWKZeit(punch)});
        }
        return true;
    };
    int cardPartNr = 1;
    while (readFullRecord() && LocateChipRecord(chipDB, IdNr, cardPartNr + 1)) ++cardPartNr;
    if (cardPartNr > 1) LocateChipRecord(chipDB, IdNr, 1);
}

void TChipSatz::WriteToDB(TKarteiTable& chipDB, bool isLogDB) const {
    std::vector<TStempelRec> punches;
    for (const TTeilnStempel& punch : Stempel) {
        if (!punch.IsPlaceholder()) punches.push_back(ToStored(punch));
    }

    TTableTransaction transaction(chipDB);
    const int key = isLogDB ? GetNextIdNr(chipDB, {}, 1) : IdNr;
    const int formerCount =
        LocateChipRecord(chipDB, key, 1) ? chipDB.FieldByName(Chip::ChipCnt).AsInteger() : 0;
    std::span<const TStempelRec> rest = punches;
    int cardPartNr = 1;
    try {
        for (; cardPartNr == 1 || !rest.empty(); ++cardPartNr) {
            LocateChipRecord(chipDB, key, cardPartNr) ? chipDB.Edit() : chipDB.Append();
            if (isLogDB) chipDB.FieldByName(Chip::RecordIdNr).SetValue(key);
            WriteCardFields(chipDB, *this, cardPartNr, std::clamp(formerCount + 1, 1, MaxChipCnt));
            for (const auto& [stem, punch] : StationPunches) {
                TPunchFields(chipDB, stem).Write(ToStored(this->*punch));
            }
            TPunchFields(chipDB, Chip::ChipLastPosten)
                .Write(punches.empty() ? TStempelRec() : punches.back());
            WritePunches(chipDB, rest);
            rest = rest.subspan(std::min<std::size_t>(rest.size(), StempelProSatz));
            chipDB.Post();
        }
    } catch (...) {
        chipDB.Cancel(); // needed if the transaction is the caller's
        throw;
    }
    while (LocateChipRecord(chipDB, key, cardPartNr++)) chipDB.Delete();
    transaction.Commit();
    LocateChipRecord(chipDB, key, 1);
}

bool IsChipRead(int idNr, TDataSet& chipDB) {
    return LocateChipRecord(chipDB, idNr, 1) &&
           WasCardRead(chipDB.FieldByName(Chip::ChipCnt).AsInteger(),
                       chipDB.FieldByName(Chip::ChipNr).AsInteger());
}

void DeleteChipOfLaeufer(int idNr, TDataSet& chipDB) {
    while (chipDB.Locate(Chip::IdNr, idNr)) chipDB.Delete();
}

// --- The course ---

void TChipSatz::BerechneQVSollPosten(int bahnNr, const QString& kombi, int simpleTbNr,
                                     TDataSet& bahnTeilDB) {
    Sollposten = ::BerechneQVSollPosten(bahnNr, kombi, simpleTbNr, bahnTeilDB);
}

void TChipSatz::AddReservePosten(TDataSet& posReservDB) {
    ReservePosten.Clear();
    for (TRecordReader pair(posReservDB); pair.Next();) {
        if (pair[PosReserv::CodeNr].isNull() || pair[PosReserv::ReserveCodeNr].isNull()) continue;
        ReservePosten.AddObject(pair[PosReserv::CodeNr].toInt(),
                                pair[PosReserv::ReserveCodeNr].toInt());
    }
    ReservePosten.SortList();
}

void TChipSatz::ReadQVBahnPostenFromDB(const TDataSet& bahnTeilDB, QList<int>& posten) {
    posten = ::ReadQVBahnPostenFromDB(bahnTeilDB);
}

void TChipSatz::WriteQVBahnPostenToDB(TDataSet& bahnTeilDB, const QList<int>& posten) {
    ::WriteQVBahnPostenToDB(bahnTeilDB, posten);
}
