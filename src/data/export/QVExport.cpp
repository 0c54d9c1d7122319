#include "data/export/QVExport.h"

#include "data/race/RaceReader.h"
#include "data/rules/XtraLNr.h"
#include "data/rules/names/LookupTexts.h"
#include "data/rules/names/StaffelTexte.h"
#include "data/schema/FieldNames.h"
#include "data/schema/QVTables.h"
#include "framework/basics/AllgemeinText.h"
#include "framework/config/QVAppCfg.h"
#include "framework/formats/ReportValues.h"
#include "tables/dataset/FilterText.h"

// --- Times ---

static QString ZeitText(int wert, TWKZeit anzeige) {
    anzeige.Wert = wert;
    anzeige.ncKen = 0; // the result code has its own column
    return AppCfg().ExcelFormat ? anzeige.RptExcelText() : anzeige.RptText();
}

static QString LaufzeitText(int wert, const TWKZeit& anzeige) {
    return ZeitText(wert, TWKZeit().Init(wert, anzeige.WKZeitFormat));
}

static int ZeitOrKeine(const QVariant& value) {
    return value.isNull() ? Zeit::Keine : value.toInt();
}

// --- Teams ---

static void FillTeamZeiten(TQVTeilnExport& t, const TWKZeit& anzeige, const TQVExportDBs& dbs,
                           const TRaceLegs& legs) {
    const auto value = [&](const char* field) { return dbs.TeilnDB.FieldByName(field).Value(); };
    const TRaceZeit& gesamt = legs.Last().Gesamt;
    t.XMLStart = legs[1].Start;
    t.Start = ZeitText(t.XMLStart, anzeige);
    t.Ziel = ZeitText(legs.Last().Ziel, anzeige);
    t.Zeit = LaufzeitText(gesamt.Wert, anzeige);
    t.NCKen = QString::number(gesamt.NCKen);
    t.GutZeit = LaufzeitText(ZeitOrKeine(value(Teiln::GutZeit)), anzeige);
    t.StrafZeit = LaufzeitText(ZeitOrKeine(value(Teiln::StrafZeit)), anzeige);
}

TQVTeilnExport FillTeilnExport(int idNr, const TWKZeit& anzeige, const TQVExportDBs& dbs,
                               const TRaceLegs* reckoned) {
    TQVTeilnExport t;
    if (!dbs.TeilnDB.Locate(Teiln::IdNr, idNr)) return t;
    const auto value = [&](const char* field) { return dbs.TeilnDB.FieldByName(field).Value(); };
    t.TeilnOK = true;
    t.StartNr = IntFeldToRptStr(value(Teiln::StartNr));
    t.EntryIdNr = IntFeldToRptStr(value(Teiln::EntryIdNr));
    t.StBez = value(Teiln::StBez).toString();
    t.StBlock = IntFeldToRptStr(value(Teiln::StBlock));
    t.AKKen = BoolFeldTo0X(value(Teiln::AKKen));
    t.ClubNr = IntFeldToRptStrNull(value(Teiln::ClubNr));
    t.KatNr = IntFeldToRptStr(value(Teiln::KatNr));
    t.ncKommentar = value(Teiln::NCKommentar).toString();
    ReadExtraFelderOfRecord(t, dbs.TeilnDB);
    t.IstStartgeld = ZahlFeldToRptStr(value(Teiln::IstStartgeld), true, false);
    t.Bezahlt = BoolFeldTo0X(value(Teiln::Bezahlt));

    const QVariant katNr = value(Teiln::KatNr);
    t.KatKurz = GetKatKurz(katNr, dbs.KatDB);
    t.KatLang = GetKatLang(katNr, dbs.KatDB);
    t.KatOK = !katNr.isNull() && dbs.KatDB.FieldByName(Kat::KatNr).Value() == katNr;
    if (t.KatOK) t.AnzL = IntFeldToRptStrNull(dbs.KatDB.FieldByName(Kat::AnzL).Value());
    FillTeamZeiten(t, anzeige, dbs, reckoned ? *reckoned : ReadLegsOfTeam(dbs.TeilnDB, dbs.KatDB));
    return t;
}

// --- Runners ---

static void FillLNr(TQVTeilnStExport& r, TDataSet& teilnStDB) {
    const int lNr = teilnStDB.FieldByName(TeilnSt::LNr).AsInteger();
    const bool isXtra = teilnStDB.FieldByName(TeilnSt::Xtra).AsBoolean();
    r.xmlOrgLNr = GetTeilnStLNr(teilnStDB);
    r.Xtra = BoolFeldTo0X(isXtra);
    r.OrgLNr = QString::number(r.xmlOrgLNr);
    r.LNr = isXtra ? '*' + r.OrgLNr : r.OrgLNr;
    r.XLNr = QString::number(isXtra ? SplitLNr(lNr).XtraNr + 1 : 1);
}

static void FillRunnerZeiten(TQVTeilnStExport& r, const TWKZeit& anzeige, const TQVExportDBs& dbs) {
    const TRaceLauf lauf = ReadLauf(dbs.TeilnStDB, dbs.TeilnDB, dbs.KatDB);
    r.XMLStart = lauf.Start;
    r.xmlZiel = lauf.Ziel.Wert;
    r.xmlZeit = lauf.Einzel.Wert;
    const bool isDecided =
        dbs.TeilnStDB.FieldByName(TeilnSt::Gesagt).AsString() == QString::number(lauf.Ziel.NCKen);
    const bool isOpen = dbs.IsProvisional && IsDisquForMissingFinish(lauf.Ziel, isDecided);
    r.xmlncKen = isOpen ? Wertung::OK : lauf.Einzel.NCKen;
    r.Start = ZeitText(r.XMLStart, anzeige);
    r.Ziel = ZeitText(r.xmlZiel, anzeige);
    r.Zeit = LaufzeitText(r.xmlZeit, anzeige);
    r.NCKen = QString::number(r.xmlncKen);
}

TQVTeilnStExport FillTeilnStExport(int idNr, const TWKZeit& anzeige, const TQVExportDBs& dbs) {
    TQVTeilnStExport r;
    TDataSet& teilnStDB = dbs.TeilnStDB;
    if (idNr < 0 ? teilnStDB.IsEmpty() : !teilnStDB.Locate(TeilnSt::IdNr, idNr)) return r;
    const auto value = [&](const char* field) { return teilnStDB.FieldByName(field).Value(); };
    r.TeilnStOK = true;
    FillPersonExport(r, teilnStDB);
    FillLNr(r, teilnStDB);
    r.ChipNr = IntFeldToRptStr(value(TeilnSt::ChipNr));
    r.ChipNrBck = IntFeldToRptStr(value(TeilnSt::ChipNrBck));
    r.MietChip = BoolFeldTo0X(value(TeilnSt::MietChip));
    r.Kombi = value(TeilnSt::Var).toString();
    r.SimpleTbNr = VarToInt(value(TeilnSt::TbNr));
    if (!dbs.TeilnDB.Locate(Teiln::IdNr, value(TeilnSt::StIdNr))) return r;

    r.StartNr = IntFeldToRptStr(dbs.TeilnDB.FieldByName(Teiln::StartNr).Value());
    r.EntryIdNr = IntFeldToRptStr(dbs.TeilnDB.FieldByName(Teiln::EntryIdNr).Value());
    FillRunnerZeiten(r, anzeige, dbs);
    return r;
}

TQVBahnExport FillBahnExport(const TQVTeilnStExport& runner, const TQVExportDBs& dbs) {
    const QVariant katNr = dbs.TeilnDB.FieldByName(Teiln::KatNr).Value();
    if (!dbs.BahnTeilDB || !dbs.KatDB.Locate(Kat::KatNr, katNr)) return {};
    const TField* const bahn = dbs.KatDB.FindField(Kat::BahnNr(runner.xmlOrgLNr));
    const int bahnNr = bahn ? VarToInt(bahn->Value()) : -1;
    if (bahnNr <= 0) return {};
    const TKombiLaenge laenge =
        dbs.ShowsForks ? CalcKombiLaenge(bahnNr, *dbs.BahnTeilDB, runner.Kombi, runner.SimpleTbNr)
                       : CalcKombiLaenge(bahnNr, *dbs.BahnTeilDB, {}, -1);
    return laenge.Kombi.isEmpty() ? TQVBahnExport() : TQVBahnExport{bahnNr, laenge};
}

int ForEachListedTeilnSt(int stIdNr, TDataSet& teilnStDB,
                         const std::function<void(const TTeilnStZeile& runner)>& work,
                         bool listsEmptyXtraPlaces) {
    teilnStDB.SetFilter(FilterText(TeilnSt::StIdNr, stIdNr));
    if (!teilnStDB.Filtered()) teilnStDB.SetFiltered(true);
    teilnStDB.Refresh();
    const TTeilnStListe runners = SortTeilnstDB(teilnStDB, listsEmptyXtraPlaces);
    for (const TTeilnStZeile& runner : runners) {
        if (teilnStDB.Locate(TeilnSt::IdNr, runner.IdNr)) work(runner);
    }
    return static_cast<int>(runners.size());
}
