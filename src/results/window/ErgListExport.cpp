// Result lists as CSV and IOF XML, with the times and places that the list was built from.
#include "data/competition/QVWKDaten.h"
#include "data/export/CSVWriter.h"
#include "data/export/KatExport.h"
#include "data/export/QVExportCSV.h"
#include "data/export/QVExportXMLV3.h"
#include "framework/basics/TextWriter.h"
#include "framework/dialogs/ZNWarteDlg.h"
#include "framework/formats/ReportValues.h"
#include "results/window/ErgFelder.h"
#include "results/window/ErgListForm.h"

// --- CSV ---

static constexpr int CSVPosten = 64; // controls in the header; a line has as many as its course

QString TErgListForm::GetCSVHeader() {
    const bool hasSplits = Liste.Content == eiZwischenzeiten;
    if (!hasSplits && Liste.Content != eiStrecken) {
        return AktWK()->InitCSVLabel("0012_V12") + LoadExportCSVLabelTeiln() + CSVLabels({"Platz"});
    }
    QString header = AktWK()->InitCSVLabel(hasSplits ? "0014_V12" : "0021_V12") +
                     CSVLabels({"Stnr", "Melde Id"}) + LoadExportCSVLabelTeilnSt({}, false) +
                     CSVLabels({"Club-Nr.", "Staffel", "Katnr", "Kurz", "Bahnnummer", "Kombination",
                                "Platz", "Gesamtzeit", "Staffel-Wertung", "Gesamtplatz"});
    for (int i = 1; hasSplits && i <= CSVPosten; ++i) {
        header += CSVLabels({"Posten", "Stempel"}, QString::number(i));
    }
    return header;
}

QString TErgListForm::GetCSVLaeufer(const TErgTeamRunner& teamRunner) {
    const TErgStaffel& staffel = *teamRunner.Staffel;
    const TErgLaeufer& laeufer = *teamRunner.Laeufer;
    const TErgWert& gesamt = staffel.StreckeOf(laeufer).Gesamt;
    const QString person = LoadExportCSVTeilnSt(laeufer.IdNr, ZeitFormat(), ExportDBs(), true);
    if (person.isEmpty()) return "???";
    QString line =
        AktWK()->InitCSVLine() + person + CSVValueColumns({staffel.Club->NrText()}) +
        CSVTextColumns({staffel.Staffel}) + CSVValueColumns({QString::number(staffel.Kat->KatNr)}) +
        CSVTextColumns({staffel.Kat->KatKurz}) +
        CSVValueColumns({IntFeldToRptStr(staffel.BahnOf(laeufer)), laeufer.KombiText(),
                         IntFeldToRptStr(laeufer.Ergebnis.Pl), CSVZeit(gesamt.Wert, ZeitFormat()),
                         QString::number(gesamt.NCKen), IntFeldToRptStr(gesamt.Pl)});
    if (Liste.Content != eiZwischenzeiten) return line;
    const std::vector<TZwischenzeit>& zeiten = Zwischenzeiten().SplitTimesOf(teamRunner);
    for (std::size_t i = 0; i + 1 < zeiten.size(); ++i) { // without the finish
        const bool isMissing = zeiten[i].CodeZeit == Zeit::Keine;
        line += CSVValueColumns({QString::number(zeiten[i].CodeNr),
                                 isMissing ? "-----" : CSVZeit(zeiten[i].Laufzeit, ZeitFormat())});
    }
    return line;
}

QString TErgListForm::GetCSVRecord(int idNr) {
    if (Liste.Content == eiStrecken) {
        const TErgTeamRunner teamRunner = Ergebnisse().FindLaeufer(idNr);
        return teamRunner.Laeufer ? GetCSVLaeufer(teamRunner) : "???";
    }
    const TErgStaffel* const staffel = Ergebnisse().FindStaffel(idNr);
    if (!staffel) return "???";
    if (Liste.Content == eiZwischenzeiten) { // a line for each runner
        QStringList lines;
        for (const TErgLaeufer& laeufer : staffel->Laeufer) {
            lines += GetCSVLaeufer({staffel, &laeufer});
        }
        return lines.join("\r\n");
    }

    const int pl = staffel->Gesamt().Pl;
    const QString line = AktWK()->InitCSVLine() +
                         LoadExportCSVTeiln(idNr, ZeitFormat(), ExportDBs(), pl, &staffel->Legs);
    // Skips the columns of missing runners, so that the place is in the last column.
    const int missing = CSVRunnersPerTeam - int(SortTeilnstDB(TeilnStDB).size());
    return line + CSVEmptyColumns(std::max(0, missing) * CSVColumnsPerRunner) +
           CSVValueColumns({IntFeldToRptStr(pl)});
}

// --- IOF XML ---

// Extra runners get split times, but no places.
TXMLRunnerResult TErgListForm::XMLRunnerResult(const TErgTeamRunner& teamRunner) {
    const TErgLaeufer& laeufer = *teamRunner.Laeufer;
    TXMLRunnerResult lauf;
    lauf.SplitTimes = Zwischenzeiten().LoadExportXMLV3(teamRunner, XMLZeitFormat(ZeitFormat()));
    if (laeufer.Xtra) return lauf;
    lauf.Platz = laeufer.Ergebnis.Pl;
    const TErgWert& gesamt = teamRunner.Staffel->StreckeOf(laeufer).Gesamt;
    if (!gesamt.IsEmpty()) lauf.Gesamt = gesamt;
    return lauf;
}

QString TErgListForm::WriteXMLRecord(int idNr) {
    if (Liste.Content == eiStrecken) {
        const TErgTeamRunner teamRunner = Ergebnisse().FindLaeufer(idNr);
        if (!teamRunner.Laeufer) return {};
        return LoadExportXMLV3TeilnSt(*AktWK(), idNr, ZeitFormat(), ExportDBs(),
                                      XMLRunnerResult(teamRunner));
    }
    const TErgStaffel* const staffel = Ergebnisse().FindStaffel(idNr);
    if (!staffel) return {};
    if (ReportWriter.ExportTyp != TExportTyp::XML3) {
        return LoadExportXMLTeiln(xlResult, *AktWK(), idNr, ZeitFormat(), ExportDBs(),
                                  staffel->Gesamt().Pl, &staffel->Legs);
    }
    TXMLRunnerResults laeufe;
    for (const TErgLaeufer& laeufer : staffel->Laeufer) {
        laeufe[laeufer.IdNr] = XMLRunnerResult({staffel, &laeufer});
    }
    return LoadExportXMLV3Teiln(xlResult, *AktWK(), idNr, ZeitFormat(), ExportDBs(), laeufe);
}

QString TErgListForm::WriteXMLGroup(int katNr) {
    return ReportWriter.ExportTyp == TExportTyp::XML3
               ? LoadExportXMLV3KatExt(*AktWK(), katNr, KatDB)
               : KatXMLElement(katNr, KatDB, xmlListenTyp);
}

// The XML standard allows only classes or courses as groups, so all other lists are grouped by
// class.
void TErgListForm::WriteXMLBody(TWartebox& box, TTextWriter& file) {
    if (ReportWriter.TeilnReportTyp == trtKategorie || ByBahnen) {
        return TQVRptErgBaseForm::WriteXMLBody(box, file);
    }
    QSet<int> listed;
    for (const TReportZeile& zeile : ReportWriter.ZeilenListe) {
        if (zeile.zTyp == rpt_ztExport) listed += zeile.IdNr;
    }
    InitXMLExport();
    WriteXMLHeader(file);
    const TRaceKat* kat = nullptr;
    for (const TErgStaffel* staffel :
         StaffelnByKat([&](const TErgStaffel& each) { return listed.contains(each.IdNr); })) {
        if (staffel->Kat != kat) {
            if (std::exchange(kat, staffel->Kat)) file.WriteLine(XMLEndTag(xmlxtHeader));
            file.WriteLine(XMLStartTag(xmlxtHeader));
            file.WriteLine(WriteXMLGroup(kat->KatNr));
        }
        box.StepStatus(true);
        file.WriteLine(WriteXMLRecord(staffel->IdNr));
    }
    if (kat) file.WriteLine(XMLEndTag(xmlxtHeader));
    WriteXMLFooter(file);
}
