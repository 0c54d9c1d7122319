#include "results/lists/QVRptErgStatistik.h"

#include "data/competition/QVWKDaten.h"
#include "data/export/CSVWriter.h"
#include "data/rules/times/RaceDay.h"
#include "reports/window/WithoutLabels.h"
#include "results/window/ErgListen.h"

namespace {

struct TSpalte {
    TFeld Feld;
    int TErgStatistik::*Anzahl;
};
constexpr TSpalte Spalten[]{
    {Feld::Anzahl.As("Gemeldet"), &TErgStatistik::Entered},
    {Feld::AnzGestartet.As("Gestartet"), &TErgStatistik::Started},
    {Feld::AnzImZiel.As("Im Ziel"), &TErgStatistik::AtFinish},
    {Feld::AnzGewertet.As("Gewertet"), &TErgStatistik::Classified},
    {Feld::AnzOhneWertung.As("Ohne Wertung"), &TErgStatistik::NotClassified},
    {Feld::AnzUnterwegs.As("Unterwegs"), &TErgStatistik::OnCourse},
};

enum TLayout { lyKat = 1, lySumme };

} // namespace

TQVRptErgStatistikForm::TQVRptErgStatistikForm(QWidget* owner)
    : TListForm(
          owner, "QVRptErgStatistikForm",
          {.Title = "Statistik", .ReportId = 5500041, .LabelId = ErgCode::Kat, .Help = 5500}) {
    CopiesTables = true;
    HideLabels(*this);
    gb_NameLayout->hide();
    miFormate->hide();
}

void TQVRptErgStatistikForm::WriteAll() {
    const TErgebnisse ergebnisse({TeilnDB, TeilnStDB, ClubDB, KatDB}, {});
    zeilen_.clear();
    for (const TRaceKat& kat : ergebnisse.Kategorien()) {
        zeilen_[kat.KatNr] = {kat.KatKurz, kat.KatLang};
    }
    TZeile summe{MLText("Summe"), {}};
    const TRaceDay race(*AktWK());
    const QDateTime now = QDateTime::currentDateTime();
    for (const TErgStaffel* staffel : ergebnisse.Staffeln([](const auto&) { return true; })) {
        const TRaceKat& kat = *staffel->Kat;
        const bool isBeforeStart = kat.HasStart() && now < race.MomentAt(kat.StartZ1);
        zeilen_[kat.KatNr].Anzahl.Add(*staffel, isBeforeStart);
        summe.Anzahl.Add(*staffel, isBeforeStart);
    }
    for (const auto& [katNr, zeile] : zeilen_) WriteZeile(lyKat, katNr, zeile);
    ReportWriter.WriteStrich();
    WriteZeile(lySumme, TReportZeile::KeinSatz, summe);
}

void TQVRptErgStatistikForm::WriteZeile(int layout, int katNr, const TZeile& zeile) {
    TReportFelder felder(ReportWriter, layout);
    felder.WriteFeld(zeile.KatKurz, Feld::KatKurz);
    felder.WriteFeld(zeile.KatLang, Feld::KatLang);
    for (const auto& [feld, anzahl] : Spalten) {
        felder.WriteFeld(QString::number(zeile.Anzahl.*anzahl), feld);
    }
    felder.WriteList(katNr);
}

// --- CSV ---

QString TQVRptErgStatistikForm::GetCSVHeader() {
    QStringList heads{"Katnr", "Kurz", "Lang"};
    for (const TSpalte& spalte : Spalten) heads += spalte.Feld.Caption;
    return AktWK()->InitCSVLabel("0041") + CSVLabels(heads);
}

QString TQVRptErgStatistikForm::GetCSVRecord(int katNr) {
    const TZeile& zeile = zeilen_.at(katNr);
    QStringList counts;
    for (const TSpalte& spalte : Spalten) counts += QString::number(zeile.Anzahl.*spalte.Anzahl);
    return AktWK()->InitCSVLine() + CSVValueColumns({QString::number(katNr)}) +
           CSVTextColumns({zeile.KatKurz, zeile.KatLang}) + CSVValueColumns(counts);
}
