#include "courses/import/QVRptBahnVerteilungImport.h"

#include "courses/import/XMLCourseDistribution.h"

using TRun = TQVRptBahnVerteilungImportForm;

TRun::TQVRptBahnVerteilungImportForm(QWidget* owner)
    : TBahnImportRunForm(owner, "QVRptBahnVerteilungImportForm",
                         {"Bahnverteilung importieren", 3110001, 3110}) {
    txImportResult = "Kombinationen";
}

void TRun::InitImportOptions() {
    if (!IsXMLImport()) options_.Read(ImportHandler.IniFilename);
}

std::unique_ptr<TXMLImport> TRun::CreateXMLImport() {
    return std::make_unique<TXMLImportCourseDistribution>(XMLFolder());
}

TKombiForm TRun::KombiForm() const {
    if (IsXMLImport()) return XMLImport->IsIOFV3 ? kfXMLV3 : kfXMLV2;
    return options_.IsKurzFormat && options_.UseImportiert ? kfName : kfNumber;
}

void TRun::BeforeImport() {
    import_.emplace(dbs_, KombiForm());
}

void TRun::ImportLine(const TImportLine& line) {
    TryLine(line.Raw(), "Laeufer wurde nicht importiert", [&] {
        options_.IsKurzFormat ? import_->ImportStaffel(line) : import_->ImportLaeufer(line);
        ++ImportUpdates;
    });
}

void TRun::AfterImport() {
    import_.reset();
    Findings = PruefeVerteilung(dbs_, TImportStaffeln(dbs_));
}

void TRun::WriteWarnings() {
    if (!Findings) return;
    WriteTitel("Warnungen");
    WriteFindings(true);
    WriteChipsDa();
}
