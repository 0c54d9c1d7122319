#include "courses/import/QVRptBahnVerteilungImport.h"

#include "courses/import/XMLCourseDistribution.h"
#include "courses/rules/PrintedMaps.h"
#include "framework/config/QVAppCfg.h"

TQVRptBahnVerteilungImportForm::TQVRptBahnVerteilungImportForm(QWidget* owner)
    : TBahnImportRunForm(owner, "QVRptBahnVerteilungImportForm",
                         {"Bahnverteilung importieren", 3110001, 3110}) {
    txImportResult = "Kombinationen";
}

void TQVRptBahnVerteilungImportForm::InitImportOptions() {
    if (!IsXMLImport()) options_.Read(ImportHandler.IniFilename);
}

std::unique_ptr<TXMLImport> TQVRptBahnVerteilungImportForm::CreateXMLImport() {
    return std::make_unique<TXMLImportCourseDistribution>(XMLTempFileFolder());
}

TKombiFormat TQVRptBahnVerteilungImportForm::KombiFormat() const {
    if (IsXMLImport()) return XMLImport->IsIOFV3 ? kfXMLV3 : kfXMLV2;
    return options_.IsKurzFormat && options_.UseImportiert ? kfName : kfNumber;
}

void TQVRptBahnVerteilungImportForm::BeforeImport() {
    before_.emplace(dbs_);
    import_.emplace(dbs_, KombiFormat());
    if (!IsXMLImport()) return;
    for (const QString& line : Zeilen) import_->CollectVarianteAndFirstRunner(ParseLine(line));
}

void TQVRptBahnVerteilungImportForm::ImportLine(const TImportLine& line) {
    TryLine(line.Raw(), "Laeufer wurde nicht importiert", [&] {
        options_.IsKurzFormat ? import_->ImportStaffel(line) : import_->ImportLaeufer(line);
        ++ImportUpdates;
    });
}

void TQVRptBahnVerteilungImportForm::AfterImport() {
    import_.reset();
    const TImportStaffeln staffeln(dbs_);
    const TBahnSnapshot current(dbs_);
    Findings = PruefeVerteilung(dbs_, staffeln);
    changedKombis_ = FindChangedKombis(*before_, current);
    ImportUpdates = 0; // counts changed forkings instead of accepted lines
    for (const auto& [idNr, kombi] : current.Kombis.asKeyValueRange()) {
        ImportUpdates += before_->Kombis[idNr] != kombi;
    }
}

void TQVRptBahnVerteilungImportForm::WriteWarnings() {
    if (!Findings) return;
    WriteFileWarnings();
    WriteLaeufer("Laeufer, die eine andere Kombination bekommen haben",
                 CountLaeufer(changedKombis_), changedKombis_);
    WriteFindings(true);
    WriteWarningIfChipsRead();
}
