// The intermediate results as CSV and IOF XML 3.0.
#include "data/competition/QVWKDaten.h"
#include "data/export/CSVWriter.h"
#include "data/export/QVExportCSV.h"
#include "data/export/QVExportXMLV3.h"
#include "data/rules/courses/BahnKombi.h"
#include "data/rules/names/StaffelTexte.h"
#include "framework/formats/ReportValues.h"
#include "results/window/ErgFelder.h"
#include "speaker/intermediate/QVRptErgSpKategorien.h"

// --- CSV ---

static const QStringList StartHeads{"Stnr", "Melde Id"};
static const QStringList TeamHeads{"Club-Nr.",     "Staffel",    "Katnr",    "Kurz",
                                   "Gutschrift -", "Zuschlag +", "Kommentar"};
static const QStringList BahnHeads{"Bahnnummer",    "Bahn",        "km_Kilometer",
                                   "Hm_Climbmeter", "Bahn Posten", "Kombination"};
static const QStringList ResultHeads{"Gesamtzeit", "Staffel-Wertung", "Platz"};
static const QStringList ControlHeads{"NrHead", "Posten", "Stempel", "Pl_Place"};

QString TQVRptErgSpKategorienForm::GetCSVHeader() {
    QString header = AktWK()->InitCSVLabel("0016") + CSVLabels(StartHeads) +
                     LoadExportCSVLabelTeilnSt({}, false) +
                     CSVLabels(TeamHeads + BahnHeads + ResultHeads);
    for (int column = 1; column <= MaxRadioColumns; ++column) {
        header += CSVLabels(ControlHeads, QString::number(column));
    }
    return header;
}

QString TQVRptErgSpKategorienForm::GetCSVBahn(const TRaceTeam& staffel,
                                              const TRaceRunner& laeufer) {
    const int bahnNr = ValueOfLeg(staffel.Kat->BahnNr, laeufer.Leg());
    if (bahnNr <= 0 || !BahnenDB.Locate(Bahnen::BahnNr, bahnNr)) {
        return CSVEmptyColumns(int(BahnHeads.size()));
    }
    const TKombiLaenge laenge = CalcKombiLaenge(bahnNr, BahnTeilDB, laeufer.Var, laeufer.TbNr);
    return CSVValueColumns({QString::number(bahnNr)}) +
           CSVTextColumns(
               {BahnenDB.FieldByName(Bahnen::Bez).AsString(), FloatFeldToRptStr(laenge.Km, 1)}) +
           CSVValueColumns(
               {IntFeldToRptStr(laenge.Hm), IntFeldToRptStr(laenge.AnzPosten), laenge.Kombi});
}

QString TQVRptErgSpKategorienForm::GetCSVRecord(int idNr) {
    const TWKZeitFormat format = ZeitFormat();
    const auto [result, row] = listedRunners_.value(idNr);
    const QString person = row ? LoadExportCSVTeilnSt(idNr, format, ExportDBs(), true) : QString();
    if (person.isEmpty()) { // the runner was deleted since the list was built
        return AktWK()->InitCSVLine() +
               CSVEmptyColumns(int((StartHeads + TeamHeads + BahnHeads + ResultHeads).size() +
                                   CSVColumnsPerRunner + MaxRadioColumns * ControlHeads.size()));
    }
    const TRaceTeam& staffel = *race_.Team(row->StIdNr);
    const TErgWert& gesamt = row->Gesamt;
    QString line =
        AktWK()->InitCSVLine() + person + CSVValueColumns({staffel.Club->NrText()}) +
        CSVTextColumns({staffel.Staffel}) + CSVValueColumns({QString::number(staffel.Kat->KatNr)}) +
        CSVTextColumns({staffel.Kat->KatKurz}) +
        CSVValueColumns({CSVZeit(staffel.GutZeit, format), CSVZeit(staffel.StrafZeit, format)}) +
        CSVTextColumns({staffel.NCKommentar}) + GetCSVBahn(staffel, *staffel.RunnerById(idNr)) +
        CSVValueColumns({CSVZeit(gesamt.Wert, format),
                         QString::number(gesamt.HasNCKen() ? gesamt.NCKen : 0),
                         IntFeldToRptStr(gesamt.Pl)});
    for (int i = 0; i < std::ssize(row->Controls); ++i) {
        int pos, code;
        ParseZielstempelText(result->Columns.Labels[i], pos, code);
        const TErgWert& zeit = row->Controls[i].KatZeit;
        line += CSVValueColumns({IntFeldToRptStr(pos), IntFeldToRptStr(code),
                                 CSVZeit(zeit.Wert, format), IntFeldToRptStr(zeit.Pl)});
    }
    return line;
}

// --- IOF XML ---

QString TQVRptErgSpKategorienForm::WriteXMLGroup(int groupId) {
    TXMLFunkposten funkposten;
    if (const auto result = results_.find(groupId); result != results_.end()) {
        const QList<int> codes = result->second.Columns.Codes();
        if (!codes.isEmpty()) funkposten[result->second.LNr] = codes;
    }
    return LoadExportXMLV3KatExt(*AktWK(), groupId / LegsInGroupId, KatDB, funkposten);
}

QString TQVRptErgSpKategorienForm::WriteXMLRecord(int idNr) {
    const auto [result, row] = listedRunners_.value(idNr);
    if (!row) return {};
    TXMLRunnerResult lauf;
    if (!row->Gesamt.IsEmpty()) {
        lauf.Gesamt = {{row->Gesamt.Wert, row->AK ? Wertung::AK : row->Gesamt.NCKen},
                       row->Gesamt.Pl};
    }

    // Split times count from the runner's own start, not from the start of his class.
    ChipTeilnRpt.Clear();
    ChipTeilnRpt.RptZeitFormat = XMLZeitFormat(ZeitFormat());
    const QList<int> codes = result->Columns.Codes();
    for (int i = 0; i < codes.size(); ++i) {
        const int punch = row->Controls[i].Punch;
        const int zeit = SubWKZeit(punch, row->Start);
        const bool isTimeless = punch < Zeit::Keine && (zeit < 0 || zeit >= Zeit::Keine);
        ChipTeilnRpt.Stempel.Add(0, codes[i], isTimeless ? Zeit::NotRecorded : zeit);
    }
    lauf.SplitTimes = ChipTeilnRpt.LoadExportXMLV3();
    return LoadExportXMLV3TeilnSt(*AktWK(), idNr, ZeitFormat(), ExportDBs(), lauf);
}
