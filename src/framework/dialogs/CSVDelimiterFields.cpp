/*
 * Moves the user's choice of CSV delimiters between the controls and AppCfg(). AddTo() must run
 * first, because it creates the controls that the other methods use. InitData() then fills the
 * lists and selects the stored entries, and SaveData() writes their positions back. The edit for a
 * character of the user's own counts only while the last delimiter entry is chosen, so enabling,
 * checking and saving it all depend on that entry.
 */
#include "framework/dialogs/CSVDelimiterFields.h"

#include "framework/basics/ZNML.h"
#include "framework/config/QVAppCfg.h"
#include "framework/dialogs/BaseDlg.h"

#include <algorithm>

namespace {

// Keep the order: the settings contain the index of the chosen entry.
const QStringList Delimiters{"Tab", "Semikolon", "Komma", "Leerzeichen", "Anderes"};
const QStringList StringDelimiters{"\"", "'", "Keins"};
// The index of "Anderes" in Delimiters. Change both together.
constexpr int OtherDelimiter = 4;
constexpr int CharWidth = 30;

// Moves a stored index that is out of range to the nearest entry: with three entries, 7 selects 2
// and -1 selects 0. The list must not be empty, because std::clamp() needs an upper bound of at
// least 0.
void FillCombobox(TZNCombobox* box, const QStringList& entries, int index) {
    box->clear();
    for (const QString& entry : entries) box->addItem(MLText(entry));
    box->setCurrentIndex(std::clamp(index, 0, box->count() - 1));
}

} // namespace

void TCSVDelimiterFields::AddTo(QFormLayout* fields) {
    lbl_CSVDelimiter = Named("lbl_CSVDelimiter", new TZNLabel("Trennzeichen"));
    fld_CSVDelimiter = Named("fld_CSVDelimiter", new TZNCombobox);
    fld_CSVDelimiter->OnChange = [this] { SetEnabled(true); };
    fld_CSVDelimiterChar = Named("fld_CSVDelimiterChar", new TZNTextEdit);
    fld_CSVDelimiterChar->MaxLength = 1;
    fld_CSVDelimiterChar->setFixedWidth(CharWidth);
    lbl_CSVStringDelimiter =
        Named("lbl_CSVStringDelimiter", new TZNLabel("Text-Begrenzungszeichen"));
    fld_CSVStringDelimiter = Named("fld_CSVStringDelimiter", new TZNCombobox);

    const auto addRow = [&](TZNLabel* label, std::initializer_list<QWidget*> controls) {
        auto* row = new QHBoxLayout;
        for (QWidget* control : controls) row->addWidget(control);
        row->addStretch();
        fields->addRow(label, row);
    };
    addRow(lbl_CSVDelimiter, {fld_CSVDelimiter, fld_CSVDelimiterChar});
    addRow(lbl_CSVStringDelimiter, {fld_CSVStringDelimiter});
}

void TCSVDelimiterFields::InitData() {
    const TAppCfg& cfg = AppCfg();
    FillCombobox(fld_CSVDelimiter, Delimiters, cfg.CSVDelimiter);
    FillCombobox(fld_CSVStringDelimiter, StringDelimiters, cfg.CSVStringDelimiter);
    // A null character or a blank leaves the edit empty, so that ValidateData() asks for a
    // character if "Anderes" is chosen.
    fld_CSVDelimiterChar->setText(QString(cfg.CSVDelimiterChar).remove(QChar()).trimmed());
    SetEnabled(true);
}

void TCSVDelimiterFields::SetEnabled(bool enabled) {
    for (QWidget* control : std::initializer_list<QWidget*>{
             lbl_CSVDelimiter, fld_CSVDelimiter, lbl_CSVStringDelimiter, fld_CSVStringDelimiter}) {
        control->setEnabled(enabled);
    }
    fld_CSVDelimiterChar->setEnabled(enabled && IsOtherDelimiter());
}

void TCSVDelimiterFields::ValidateData(TBaseDlgForm& dialog) const {
    // While the edit is disabled, its content doesn't matter and may be empty.
    if (fld_CSVDelimiterChar->isEnabled()) dialog.CheckEingabe(fld_CSVDelimiterChar);
}

void TCSVDelimiterFields::SaveData() const {
    AppCfg().CSVDelimiter = fld_CSVDelimiter->currentIndex();
    // With any other entry, the character stored earlier is kept.
    if (IsOtherDelimiter()) AppCfg().CSVDelimiterChar = Delimiter();
    AppCfg().CSVStringDelimiter = fld_CSVStringDelimiter->currentIndex();
}

QChar TCSVDelimiterFields::Delimiter() const {
    const QString other = fld_CSVDelimiterChar->text();
    // The blank replaces a missing character, because other[0] must not be read from an empty
    // text.
    return GetCSVDelimiter(fld_CSVDelimiter->currentIndex(), other.isEmpty() ? ' ' : other[0]);
}

bool TCSVDelimiterFields::IsOtherDelimiter() const {
    return fld_CSVDelimiter->currentIndex() == OtherDelimiter;
}
