#include "courses/import/BahnImportRun.h"

#include "courses/import/XMLCourseData.h"
#include "courses/rules/BahnChanges.h"
#include "courses/rules/Kombis.h"
#include "courses/rules/TeileWithoutPosten.h"
#include "framework/basics/ZNML.h"
#include "framework/formats/RptFontStyle.h"

void TBahnImportRunForm::InitImport() {
    Findings.reset();
    dayCount_ = 0;
    postenWithoutNumber_.clear();
}

void TBahnImportRunForm::AfterXMLImport() {
    const auto& file = static_cast<const TXMLImportCourseData&>(*XMLImport);
    dayCount_ = file.DayCount();
    postenWithoutNumber_ = file.PostenWithoutNumber;
}

void TBahnImportRunForm::WriteFileWarnings() {
    WriteTitel("Warnungen");
    if (!postenWithoutNumber_.isEmpty()) {
        WriteNumberList("Posten ohne Nummer, die nicht geprueft werden", postenWithoutNumber_);
        ReportWriter.WriteLeer();
    }
    if (dayCount_ < 2) return;
    WriteBold("Die Datei hat Bahnen fuer mehrere Tage. Nur der erste wurde importiert.");
    ReportWriter.WriteLeer();
}

void TBahnImportRunForm::WriteFindings(bool withWrongKombis) {
    WriteNumberList("Fehlende Bahnzuordnungen", Findings->KatBahnFehltList);
    if (withWrongKombis) {
        ReportWriter.WriteLeer();
        WriteNumberList("Fehlerhafte Bahnverteilung", Findings->StartNrFehlerList);
        if (!Findings->WrongForkings.isEmpty())
            WriteNumberList(WrongForking, Findings->WrongForkings);
    }
    if (!Findings->TeileWithoutPosten.isEmpty()) {
        ReportWriter.WriteLeer();
        WriteTextList(TTeileWithoutPosten::WarningText, Findings->TeileWithoutPosten);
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

void TBahnImportRunForm::WriteWarningIfChipsRead() {
    if (ChipDB.IsEmpty()) return;
    ReportWriter.WriteLeer();
    for (const QString& line : MLText(ChipsAlreadyReadText).split('\n')) WriteBold(line);
}
