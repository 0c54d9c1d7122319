#include "finish/protocol/RunnerColumns.h"

#include "data/export/ClubExport.h"
#include "data/race/RaceReader.h"
#include "data/rules/XtraLNr.h"
#include "data/rules/names/LookupTexts.h"
#include "data/rules/names/StaffelTexte.h"
#include "data/schema/FieldNames.h"
#include "data/schema/QVTables.h"
#include "framework/basics/DatasetTexts.h"
#include "framework/formats/ReportValues.h"

void WriteTeamColumns(ILabelFields& zeile, const TQVExportDBs& dbs) {
    const auto value = [&](const char* field) { return dbs.TeilnDB.FieldByName(field).Value(); };
    zeile.WriteFeld(IntFeldToRptStrNull(value(Teiln::StartNr)), Feld::StartNr);
    zeile.WriteFeld(GetKatKurz(value(Teiln::KatNr), dbs.KatDB), Feld::KatKurz);
    zeile.WriteFeld(GetKatLang(value(Teiln::KatNr), dbs.KatDB), Feld::KatLang);
    zeile.WriteFeld(GetTeamBezText(dbs.TeilnDB, dbs.ClubDB), Feld::Staffel);
    zeile.WriteFeld(value(Teiln::StBez).toString(), Feld::StBez);
    ClubLabelLoad(zeile, value(Teiln::ClubNr), dbs.ClubDB);
    for (const auto& [feld, field] : {std::pair(Feld::Num1, Teiln::Num1),
                                      {Feld::Num2, Teiln::Num2},
                                      {Feld::Num3, Teiln::Num3},
                                      {Feld::Text1, Teiln::Text1},
                                      {Feld::Text2, Teiln::Text2},
                                      {Feld::Text3, Teiln::Text3}}) {
        zeile.WriteFeld(value(field).toString(), feld);
    }
}

TRunnerTimes ReadRunnerTimes(const TQVExportDBs& dbs, const TListFormats& formats) {
    const TRaceLauf lauf = ReadLauf(dbs.TeilnStDB, dbs.TeilnDB, dbs.KatDB);
    return {lauf.Start, lauf.Ziel.Wert, lauf.Einzel.ToWKZeit(formats.Anzeige.WKZeitFormat)};
}

static QString LegColumnText(const TQVExportDBs& dbs, TLegColumn kind) {
    const int lNr = dbs.TeilnStDB.FieldByName(TeilnSt::LNr).AsInteger();
    const bool isReserve = dbs.TeilnDB.FieldByName(Teiln::KatNr).AsInteger() == ReserveKatNr;
    if (kind == TLegColumn::PlainNoReserve && isReserve) return {};
    return LegText(kind == TLegColumn::Starred ? lNr : SplitLNr(lNr).Leg);
}

TRunnerTimes WriteRunnerColumns(ILabelFields& zeile, const TQVExportDBs& dbs,
                                const TListFormats& formats, const TRunnerColumnOptions& options) {
    const TDataSet& runner = dbs.TeilnStDB;
    WriteTeamColumns(zeile, dbs);
    zeile.WriteFeld(GetNameStr(dbs.TeilnStDB, formats.NameLayout), Feld::Name);
    zeile.WriteFeld(runner.FieldByName(TeilnSt::Name).AsString(), Feld::Nachname);
    zeile.WriteFeld(runner.FieldByName(TeilnSt::Vorname).AsString(), Feld::Vorname);
    zeile.WriteFeld(IntFeldToRptStr(runner.FieldByName(TeilnSt::ChipNr).Value()), Feld::ChipNr);
    zeile.WriteFeld(LegColumnText(dbs, options.Leg), Feld::LNr);

    TRunnerTimes times = ReadRunnerTimes(dbs, formats);
    if (options.Start || options.Ziel) {
        times.Start = options.Start.value_or(times.Start);
        times.Ziel = options.Ziel.value_or(times.Ziel);
        const int zeit = SubWKZeit(times.Ziel, times.Start);
        times.Einzelzeit.Wert = zeit > 0 ? zeit : Zeit::Keine;
    }
    zeile.WriteFeld(formats.ZeitText(times.Start), Feld::Startzeit);
    zeile.WriteFeld(formats.ZeitText(times.Ziel), Feld::Zielzeit);
    zeile.WriteFeld(times.Einzelzeit.RptText(), Feld::Zeit);
    return times;
}
