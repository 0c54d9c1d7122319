#include "finish/lists/QVRptZielChipsDaze99.h"

#include "framework/formats/RptFontStyle.h"

TQVRptZielChipsDaze99Form::TQVRptZielChipsDaze99Form(QWidget* owner)
    : TQVRptZielChipsBaseForm(owner, "QVRptZielChipsDaze99Form",
                              {.Title = "Daze Code 99", .ReportId = ChipReport::Daze99}) {}

void TQVRptZielChipsDaze99Form::WriteAll() {
    TDaze99Liste findings;
    QHash<int, int> punchesByCode;
    for (const TZielStaffel& staffel : Snapshot().Staffeln()) {
        for (const TZielLaeufer& laeufer : staffel.Laeufer) {
            if (!LoadChipTeilnRpt(laeufer)) continue;
            for (const TTeilnStempel& punch : ChipTeilnRpt->Stempel) ++punchesByCode[punch.CodeNr];
            ChipTeilnRpt->CheckDaze99(false);
            for (const TTeilnStempel& punch : ChipTeilnRpt->Stempel99) {
                findings.push_back({punch.CodeNr, punch.CodeZeit, laeufer.IdNr});
            }
        }
    }
    std::ranges::sort(findings);

    ReportWriter.WriteLeer();
    if (findings.empty()) {
        WriteHeading("Keine Code 99 aufgetreten");
        return ReportWriter.WriteLeer();
    }
    WriteSummary(findings, punchesByCode);
    WriteBlankLines(3);
    ReportWriter.WriteCondFF(4);
    WriteHeading("Liste der Code 99 Stempel");
    for (std::size_t i = 0; i < findings.size(); ++i) {
        if (i > 0 && findings[i].CodeNr != findings[i - 1].CodeNr) ReportWriter.WriteLeer();
        WriteDaze99Zeile(findings[i]);
    }
}

void TQVRptZielChipsDaze99Form::WriteSummary(const TDaze99Liste& findings,
                                             const QHash<int, int>& punchesByCode) {
    const auto write = [this](const QString& posten, const QString& marked, const QString& all) {
        TReportFelder zeile(ReportWriter, 2);
        zeile.WriteFeld(posten, Feld::Posten);
        zeile.WriteFeld(marked, Feld::Anzahl);
        zeile.WriteFeld(all, Feld::Summe);
        zeile.WriteList(TReportZeile::KeinSatz);
    };
    std::map<int, int> marked;
    for (const TDaze99ListeItem& finding : findings) ++marked[finding.CodeNr];

    ReportWriter.WriteLeer();
    WriteHeading("Zusammenfassung nach Codenummern");
    write(RptMark::Italic + MLText("Posten"), RptMark::Italic + MLText("Code 99"),
          RptMark::Italic + MLText("Gesamt"));
    for (const auto& [codeNr, count] : marked) {
        write(QString::number(codeNr), QString::number(count),
              QString::number(punchesByCode[codeNr]));
    }
}

void TQVRptZielChipsDaze99Form::WriteDaze99Zeile(const TDaze99ListeItem& finding) {
    TReportFelder zeile = BuildLaeuferZeile(*Snapshot().FindLaeufer(finding.IdNr));
    zeile.WriteFeld(Formats().ZeitText(finding.CodeZeit), Feld::Stempel);
    zeile.WriteFeld(QString::number(finding.CodeNr), Feld::CodeNr);
    zeile.WriteList(finding.IdNr);
}
