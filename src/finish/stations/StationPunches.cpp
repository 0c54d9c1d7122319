#include "finish/stations/StationPunches.h"

#include "chips/card/ChipSatz.h"
#include "data/competition/QVWKDaten.h"
#include "data/rules/TableChanges.h"
#include "data/schema/FieldNames.h"
#include "data/schema/OLTables.h"
#include "framework/basics/AllgemeinText.h"
#include "framework/tabledb/DBKeys.h"

namespace {

constexpr int ReadAhead = 500;         // records
constexpr std::size_t BatchSize = 250; // punches in a transaction

using TValues = std::initializer_list<std::pair<const char*, QVariant>>;

void SetValuesAndPost(TDataSet& table, TValues values) {
    for (const auto& [field, value] : values) table.FieldByName(field).SetValue(value);
    table.Post();
}

void AppendStation(TKarteiTable& table, const TPostenDaten& station) {
    const TPostenPeriod& period = station.wPeriod;
    const int idNr = GetNextIdNr(table, {}, 1);
    table.Append();
    InitSIStationRec(table);
    SetValuesAndPost(table, {{SIStation::IdNr, idNr},
                             {SIStation::Boardnumber, station.Boardnumber},
                             {SIStation::SILesezeit, QDateTime::currentDateTime()},
                             {SIStation::MCnumber, station.MCnumber},
                             {SIStation::BoardVersion, station.BoardVersionAlt},
                             {SIStation::HWFunction, station.HWCfg},
                             {SIStation::SoftVersion, station.SoftVersion},
                             {SIStation::ProdDate, DateTimeOrNull(station.ProdDate)},
                             {SIStation::CfgValid, station.CfgValid},
                             {SIStation::ActiveOn, station.ActiveOn},
                             {SIStation::RSPower, station.RSPower},
                             {SIStation::ExtTimer, station.ExtTimer},
                             {SIStation::RFModule, station.RFModule},
                             {SIStation::RTClock, station.RTClock},
                             {SIStation::BMS, station.BMS},
                             {SIStation::Cfg0, station.Cfg0},
                             {SIStation::Cfg1, station.Cfg1},
                             {SIStation::StationStatus, station.StationStatus},
                             {SIStation::SCA, station.SCA},
                             {SIStation::BattKap, station.BattKap},
                             {SIStation::BattVerbrauch, station.BattVerbrauch},
                             {SIStation::BattDatum, DateTimeOrNull(station.BattDatum)},
                             {SIStation::SC, period.SC},
                             {SIStation::SCTraining, period.SCTraining},
                             {SIStation::ModeId, period.ModeId},
                             {SIStation::CodeNr, period.CodeNr},
                             {SIStation::CPCAutosend, period.CPCAutoSend},
                             {SIStation::WeckZeit, DateTimeOrNull(period.Weckzeit)},
                             {SIStation::EndeZeit, DateTimeOrNull(period.EndeZeit)}});
}

// Returns false if the punch was stored already. The table must use the index ByChipNr.
bool StorePunch(TKarteiTable& table, const TPostenDaten& station, const TBaseOnlineStempel& punch,
                int newIdNr) {
    const int codeNr = station.wPeriod.CodeNr;
    const bool isNew = !table.FindKey({punch.ChipNr, punch.CodeZeit, station.Boardnumber, codeNr});
    if (isNew) {
        table.Append();
        InitSIPunchRec(table);
        table.FieldByName(SIPunch::IdNr).SetValue(newIdNr);
    } else {
        table.Edit();
    }
    SetValuesAndPost(table, {{SIPunch::Boardnumber, station.Boardnumber},
                             {SIPunch::ChipStempelP, codeNr},
                             {SIPunch::ModeId, station.wPeriod.ModeId},
                             {SIPunch::ChipStempelTag, punch.CodeTag},
                             {SIPunch::ChipStempel, punch.CodeZeit},
                             {SIPunch::WKZeit, Zeit::Keine},
                             {SIPunch::ChipNr, punch.ChipNr}});
    return isNew;
}

template <class Item>
std::span<Item> SplitOffBatch(std::span<Item>& rest) {
    const std::span<Item> batch = rest.first(std::min(rest.size(), BatchSize));
    rest = rest.subspan(batch.size());
    return batch;
}

} // namespace

TStationPunch ReadStationPunch(const TDataSet& siPunchDB, const TChipSatz& timeConverter) {
    const auto number = [&](const char* field) { return siPunchDB.FieldByName(field).AsInteger(); };
    const int tag = VarToInt(siPunchDB.FieldByName(SIPunch::ChipStempelTag).Value());
    const int zeit = number(SIPunch::ChipStempel);
    return {.IdNr = number(SIPunch::IdNr),
            .Boardnumber = number(SIPunch::Boardnumber),
            .CodeNr = number(SIPunch::ChipStempelP),
            .ModeId = number(SIPunch::ModeId),
            .ChipNr = number(SIPunch::ChipNr),
            .WKZeit = timeConverter.GetWKZeitsc6(tag, zeit),
            .CodeTag = tag,
            .CodeZeit = zeit};
}

TStationPunches ReadStationPunches(const TQVWKDaten& wk) {
    const TChipSatz timeConverter(wk);
    TTableCursor table(wk.CreateWKTable(SIPunch::Table));
    table.SetLocalReadSize(ReadAhead);
    TStationPunches punches;
    for (table.First(); !table.Eof(); table.Next()) {
        punches.push_back(ReadStationPunch(table, timeConverter));
    }
    return punches;
}

TStoredPunches StoreStationAndPunches(const TKarteiTable& siPunchDB,
                                      const TKarteiTable& siStationDB, const TPostenDaten& station,
                                      std::span<const TBaseOnlineStempel> punches,
                                      const std::function<void(int done)>& onStep) {
    TTableCursor punchTable(siPunchDB), stationTable(siStationDB);
    punchTable.SetIndexName(SIPunch::ByChipNr);
    TStoredPunches stored;
    while (!punches.empty()) {
        TTableTransaction transaction(punchTable);
        punchTable.Refresh();
        int nextIdNr = GetNextIdNr(punchTable, {}, 1);
        for (const TBaseOnlineStempel& punch : SplitOffBatch(punches)) {
            const bool isNew = StorePunch(punchTable, station, punch, nextIdNr);
            ++(isNew ? stored.Inserted : stored.Updated);
            if (isNew) ++nextIdNr;
        }
        transaction.Commit();
        onStep(stored.Inserted + stored.Updated);
    }
    TTableTransaction transaction(stationTable);
    stationTable.Refresh();
    AppendStation(stationTable, station);
    transaction.Commit();
    return stored;
}

void UpdateWKZeiten(const TQVWKDaten& wk) {
    const TChipSatz timeConverter(wk);
    TTableCursor table(wk.CreateWKTable(SIPunch::Table));
    table.SetLocalReadSize(ReadAhead);
    TField& wkZeit = table.FieldByName(SIPunch::WKZeit);
    TStationPunches changed;
    for (table.First(); !table.Eof(); table.Next()) {
        const TStationPunch punch = ReadStationPunch(table, timeConverter);
        if (punch.WKZeit != wkZeit.AsInteger()) changed.push_back(punch);
    }
    table.SetLocalReadSize(1);
    for (std::span<TStationPunch> rest = changed; !rest.empty();) {
        TTableTransaction transaction(table);
        table.Refresh();
        for (const TStationPunch& punch : SplitOffBatch(rest)) {
            if (table.FindKey({punch.IdNr})) table.StoreValues({&wkZeit}, {punch.WKZeit});
        }
        transaction.Commit();
    }
}

void DeleteStationPunches(const TQVWKDaten& wk, const std::vector<int>& idNrs) {
    TTableCursor table(wk.CreateWKTable(SIPunch::Table));
    TTableTransaction transaction(table);
    table.Refresh();
    for (const int idNr : idNrs) {
        if (table.FindKey({idNr})) table.Delete();
    }
    transaction.Commit();
}
