#include "entries/import/runners/QVRptMldImportChipnr.h"

#include "data/rules/Strecken.h"
#include "entries/import/QVMldImport.h"
#include "entries/import/TeamImport.h"
#include "platform/files/IniFile.h"
#include "tables/dataset/RecordReader.h"

namespace {

enum TChipFeld { fIOFIdNr = 2, fDBIdNr, fChipNr = 6, fChipNrBck };

// The star marks an error. Other protocol lines are only information.
QString WithErrorStar(const QString& reason) {
    return "* " + MLText(reason);
}

} // namespace

TQVRptMldImportChipnrForm::TQVRptMldImportChipnrForm(QWidget* owner)
    : TOLRptImportBaseForm(owner, "QVRptMldImportChipnrForm",
                           {"Chipnummern importieren", 2220001, 2220}) {
    txImportResult = "Teilnehmers";
    HasFixedColumns = true;
}

void TQVRptMldImportChipnrForm::ReadSettings() {
    TOLRptImportBaseForm::ReadSettings();
    const IniFile ini(GetReportIniDateiName());
    OverwriteChipNr = ini.ReadBool(MldImportKey::Section, MldImportKey::OverwriteChipnr, true);
}

// Reads the ids of all runners in advance: the table has no index for them, and the file may
// contain all runners of a federation.
void TQVRptMldImportChipnrForm::BeforeImport() {
    runners_.clear();
    for (TRecordReader runner(TeilnStDB); runner.Next();) {
        runners_[runner[IdField()].toString()] += runner[TeilnSt::IdNr].toInt();
    }
}

void TQVRptMldImportChipnrForm::ImportLine(const TImportLine& line) {
    const QString id = line.Text(IsByDBIdNr() ? fDBIdNr : fIOFIdNr);
    if (id.isEmpty()) {
        ++ImportFehler;
        return WriteErrorLine(line.Raw(),
                              WithErrorStar(IsByDBIdNr() ? "Datenbank Id fehlt" : "IOF-Id fehlt"));
    }
    int count = 0;
    for (const int idNr : runners_.value(id)) {
        // Skips a runner whom another PC has replaced since the import began.
        if (!TeilnStDB.Locate(TeilnSt::IdNr, idNr) ||
            TeilnStDB.FieldByName(IdField()).AsString() != id)
            continue;
        // On a leg with extra runners, the runner who counts has a second record. Skips it.
        const bool isXtra = TeilnStDB.FieldByName(TeilnSt::Xtra).AsBoolean();
        if (isXtra && LocateDuplicateRecord(TeilnStDB)) continue;
        TeilnStDB.Locate(TeilnSt::IdNr, idNr);
        ++count;
        TryLine(line.Raw(), WithErrorStar("Teilnehmer wurde nicht importiert"),
                [&] { ImportChipNrs(line); });
    }
    if (count < 2) return;
    WriteErrorLine(line.Raw(),
                   MLText(IsByDBIdNr() ? "Mehrfache Datenbank Id" : "Mehrfache IOF-Id") + ": " +
                       QString::number(count));
}

void TQVRptMldImportChipnrForm::ImportChipNrs(const TImportLine& line) {
    TChipCounts chips = chips_, bckChips = bckChips_; // copies, so that a failure isn't counted
    const TPersonKey former(TeilnStDB);
    TeilnStDB.Edit();
    SetOrKeepChip(TeilnSt::ChipNr, line.WholeNumber(fChipNr), chips);
    SetOrKeepChip(TeilnSt::ChipNrBck, line.WholeNumber(fChipNrBck), bckChips);
    TeilnStDB.Post();
    if (UpdateDuplicateRecord(former, TeilnStDB, nullptr)) TeilnStDB.Refresh();
    chips_ = chips;
    bckChips_ = bckChips;
    if (line.Text(fChipNrBck).isEmpty()) WriteErrorLine(line.Raw(), "Kein Zusatz-Chip angegeben");
    ++ImportUpdates;
}

// Returns nullptr if the card may be replaced.
const char* TQVRptMldImportChipnrForm::ReasonToKeepChip(const char* field) {
    if (field != QString(TeilnSt::ChipNr) || TeilnStDB.FieldByName(field).AsInteger() <= 0) {
        return nullptr;
    }
    if (TeilnStDB.FieldByName(TeilnSt::MietChip).AsBoolean()) return KeptRentedChipText;
    const bool isRead = ChipDB.Locate(Chip::IdNr, TeilnStDB.FieldByName(TeilnSt::IdNr).Value());
    return isRead ? KeptReadChipText : nullptr;
}

// A line without a number removes no card. A card that is rented or was read out isn't replaced.
void TQVRptMldImportChipnrForm::SetOrKeepChip(const char* field, std::optional<int> chipNr,
                                              TChipCounts& counts) {
    const bool hadChip = !TeilnStDB.FieldByName(field).Value().isNull();
    if (!chipNr && !hadChip) ++counts.None;
    if (!chipNr || (hadChip && !OverwriteChipNr)) return;
    if (const char* const reason = ReasonToKeepChip(field)) {
        if (TeilnStDB.FieldByName(field).AsInteger() != chipNr) {
            LogKeptChip(TeilnStDB, *chipNr, reason, *this);
        }
        return;
    }
    const QString former = hadChip ? TeilnStDB.FieldByName(field).AsString() : "-";
    TeilnStDB.FieldByName(field).SetValue(*chipNr);
    ++(hadChip ? counts.Update : counts.Neu);
    const QString newText = TeilnStDB.FieldByName(field).AsString();
    if (newText == former) return;
    LogChange(field == QString(TeilnSt::ChipNr) ? "Chips" : "Zusatz-Chips", "Geaendert",
              LastAndFirstName(TeilnStDB) + ": " + former + " -> " + newText);
}

void TQVRptMldImportChipnrForm::WriteTotals() {
    ReportWriter.WriteLeer();
    WriteCaptionLine("Eingefuegt", "Geaendert", "Keine");
    WriteCountLine("Chips", chips_.Neu, chips_.Update, chips_.None);
    WriteCountLine("Zusatz-Chips", bckChips_.Neu, bckChips_.Update, bckChips_.None);
    ReportWriter.WriteLeer();
}
