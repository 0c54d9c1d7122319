#include "courses/import/BahnImportRun.h"

#include "courses/import/XMLCourseData.h"
#include "courses/rules/BahnChanges.h"
#include "courses/rules/Kombis.h"
#include "courses/rules/LeereTeile.h"
#include "framework/basics/ZNML.h"
#include "framework/formats/RptFontStyle.h"

void TBahnImportRunForm::InitImport() {
    Findings.reset();
    tage_ = 0;
    ohneNummer_.clear();
}

void TBahnImportRunForm::AfterXMLImport() {
    const auto& file = static_cast<const TXMLImportCourseData&>(*XMLImport);
    tage_ = file.Tage();
    ohneNummer_ = file.OhneNummer;
}

void TBahnImportRunForm::BeginWarnings() {
    WriteTitel("Warnungen");
    if (!ohneNummer_.isEmpty()) {
        WriteNumberList("Posten ohne Nummer, die nicht geprueft werden", ohneNummer_);
        ReportWriter.WriteLeer();
    }
    if (tage_ < 2) return;
    WriteBold("Die Datei hat Bahnen fuer mehrere Tage. Nur der erste wurde importiert.");
    ReportWriter.WriteLeer();
}

void TBahnImportRunForm::WriteFindings(bool withStartNrs) {
    WriteNumberList("Fehlende Bahnzuordnungen", Findings->KatBahnFehltList);
    if (withStartNrs) {
        ReportWriter.WriteLeer();
        WriteNumberList("Fehlerhafte Bahnverteilung", Findings->StartNrFehlerList);
        if (!Findings->WrongForkings.isEmpty())
            WriteNumberList(WrongForking, Findings->WrongForkings);
    }
    if (!Findings->LeereTeile.isEmpty()) {
        ReportWriter.WriteLeer();
        WriteTextList(TLeereTeile::Warnung, Findings->LeereTeile);
    }
    for (int i = 0; i < 3; ++i) ReportWriter.WriteLeer();
    WriteBold(
        "Bitte ueberpruefen Sie die Bahnverteilung und die Zuordnung der Bahnen zu Kategorien!");
}

void TBahnImportRunForm::WriteLaeufer(const QString& label, int count,
                                      const TLaeuferByKombi& runners) {
    if (runners.empty()) return;
    WriteCountLine(label, count);
    for (const QString& line : LaeuferLines(runners)) ReportWriter.WriteLog(QString(5, ' ') + line);
    ReportWriter.WriteLeer();
}

void TBahnImportRunForm::WriteBold(const QString& text) {
    ReportWriter.WriteLog(RptMark::Bold + MLText(text));
}

void TBahnImportRunForm::WriteChipsDa() {
    if (ChipDB.IsEmpty()) return;
    ReportWriter.WriteLeer();
    for (const QString& line : MLText(ChipsDaText).split('\n')) WriteBold(line);
}
