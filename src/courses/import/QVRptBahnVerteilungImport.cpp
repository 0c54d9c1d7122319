#include "courses/import/QVRptBahnVerteilungImport.h"

#include "courses/import/XMLCourseDistribution.h"

using TRun = TQVRptBahnVerteilungImportForm;

QStringList FindNeueKombis(const TImportStaffeln&, const TBahnStand& before, const TBahnStand& now);
static std::optional<TBahnStand> before_; // makeshift: members
static QStringList neueKombis_;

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
    before_.emplace(dbs_);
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
    const TImportStaffeln staffeln(dbs_);
    Findings = PruefeVerteilung(dbs_, staffeln);
    neueKombis_ = FindNeueKombis(staffeln, *before_, TBahnStand(dbs_));
}

void TRun::WriteWarnings() {
    if (!Findings) return;
    WriteTitel("Warnungen");
    if (!neueKombis_.isEmpty()) {
        WriteTextList("Laeufer, die eine andere Kombination bekommen haben", neueKombis_, AllItems);
        ReportWriter.WriteLeer();
    }
    WriteFindings(true);
    WriteChipsDa();
}
