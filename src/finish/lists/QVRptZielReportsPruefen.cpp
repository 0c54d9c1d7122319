#include "finish/lists/QVRptZielReportsPruefen.h"

#include "data/competition/QVWKDaten.h"
#include "framework/formats/RptFontStyle.h"

static constexpr std::pair<TZielMangel, const char*> Sections[] = {
    {TZielMangel::Fehlt, "Fehlende Teilnehmer"},
    {TZielMangel::OhneStartzeit, "Teilnehmer im Ziel ohne Startzeit"},
    {TZielMangel::OhneZielzeit, "Teilnehmer im Ziel ohne Zielzeit"},
    {TZielMangel::OhneChip, "Teilnehmer im Ziel ohne Chip"},
};

TQVRptZielReportsPruefenForm::TQVRptZielReportsPruefenForm(QWidget* owner)
    : TQVRptZielReportsBaseForm(owner, "QVRptZielReportsPruefenForm",
                                {.Title = "Fehlende Teilnehmer", .ReportId = 5060002}) {}

void TQVRptZielReportsPruefenForm::WriteSelectedRecords() {
    punches_.emplace(*AktWK());
    sections_.clear();
    TQVRptZielReportsBaseForm::WriteSelectedRecords();

    WriteSummary();
    for (const auto& [mangel, title] : Sections) {
        WriteHeading(title);
        for (const TZielLaeufer* laeufer : sections_[mangel]) WriteTeilnZeile(*laeufer);
        WriteBlanks(2);
    }
    if (!TeilnGefunden) ReportWriter.WriteLog(MLText("+++ keine Fehler"));
    ReportWriter.WriteLeer();
}

void TQVRptZielReportsPruefenForm::WriteLaeufer(const TZielLaeufer& laeufer) {
    sections_[GetZielMangel(laeufer)].push_back(&laeufer);
}

// Of all runners, whoever is selected.
void TQVRptZielReportsPruefenForm::WriteSummary() {
    const auto write = [this](const QString& kat, const QString& anzahl, const QString& fehlen) {
        TReportFelder zeile(ReportWriter, 2);
        zeile.WriteFeld(kat, Feld::KatLang);
        zeile.WriteFeld(anzahl, Feld::Anzahl, 1);
        zeile.WriteFeld(fehlen, Feld::Anzahl, 2);
        zeile.WriteList(TReportZeile::KeinSatz);
    };
    ReportWriter.WriteLeer();
    WriteHeading("Zusammenfassung nach Kategorien");
    write(RptMark::Italic + MLText("Kategorie"), RptMark::Italic + MLText("Anzahl"),
          RptMark::Italic + MLText("Fehlen"));
    TZielCount sum;
    for (const auto& [katNr, count] : CountMissing(Stand())) {
        write(Stand().Kategorien().at(katNr).KatLang, QString::number(count.Anzahl),
              QString::number(count.Fehlen));
        sum.Anzahl += count.Anzahl;
        sum.Fehlen += count.Fehlen;
    }
    ReportWriter.WriteLeer();
    write(MLText("Gesamt"), QString::number(sum.Anzahl), QString::number(sum.Fehlen));
    WriteBlanks(2);
}

TReportFelder TQVRptZielReportsPruefenForm::MakeTeilnZeile(const TZielLaeufer& laeufer) {
    TReportFelder zeile = TQVRptZielReportsBaseForm::MakeTeilnZeile(laeufer);
    const TListStyle style = Style();
    const std::optional<int> seenStart = punches_->SubstituteStart(laeufer);
    if (seenStart) zeile.WriteFeld(style.ZeitText(*seenStart) + '#', Feld::Startzeit);
    if (laeufer.Ziel != Zeit::Keine || laeufer.IsChipRead) return zeile;

    const int start = seenStart.value_or(laeufer.Start);
    if (const std::optional<int> seenZiel = punches_->SubstituteZiel(laeufer, start)) {
        zeile.WriteFeld(style.ZeitText(*seenZiel) + '#', Feld::Zielzeit);
        return zeile;
    }
    const TWKZeitFormat format = style.Anzeige.WKZeitFormat;
    const int now = TWKZeit().Init(QTime::currentTime(), format, style.Anzeige.Nullzeit).Wert;
    if (const int running = SubWKZeit(now, start); running > 0 && laeufer.NCKen() == 0) {
        zeile.WriteFeld(TWKZeit().Init(running, format).RptText(), Feld::Zeit);
    }
    return zeile;
}
