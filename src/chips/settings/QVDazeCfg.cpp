/*
 * Adds three codes of finish controls to the common chip settings, for Daze. InitData fills the
 * fields from the competition, ValidateData checks them and CopyOptionsTo writes them to the
 * options. Each of these calls the base first, so the common fields are handled along with them.
 */
#include "chips/settings/QVDazeCfg.h"

#include "chips/card/ControlCard.h"
#include "data/competition/QVWKDaten.h"
#include "framework/basics/AllgemeinText.h"

static constexpr int CodeLength = 3;
static constexpr int CodeWidth = 60;

TQVDazeCfgForm::TQVDazeCfgForm(QWidget* owner) : TChipCfgBaseForm(owner, "QVDazeCfgForm") {
    setWindowTitle("Einstellungen fuer Daze");
    auto* row = new QHBoxLayout;
    gb_Ziel->Items->addLayout(row);
    row->addWidget(new TZNLabel("Codenummern der Zielposten"), 1);
    int number = 0;
    // The loop variable is a reference to the pointer, so each new edit lands in the array itself.
    // The names run from fld_ZielCodeNr1 to fld_ZielCodeNr3.
    for (TZNIntegerEdit*& code : fld_ZielCodeNr) {
        const QByteArray name = "fld_ZielCodeNr" + QByteArray::number(++number);
        code = AddControl<TZNIntegerEdit>(row, name.constData());
        code->MaxLength = CodeLength;
        code->setFixedWidth(CodeWidth);
    }
}

void TQVDazeCfgForm::InitForm() {
    HelpContext = 10220;
}

void TQVDazeCfgForm::InitData() {
    TChipCfgBaseForm::InitData();
    for (std::size_t i = 0; i < fld_ZielCodeNr.size(); ++i) {
        fld_ZielCodeNr[i]->SetValue(IntToVar(AktWK()->ChipOptions.DazeZielCodeNr[i]));
    }
}

void TQVDazeCfgForm::EnableControls() {
    TChipCfgBaseForm::EnableControls();
    for (TZNIntegerEdit* code : fld_ZielCodeNr) code->setEnabled(fld_PunchZielzeit->isChecked());
}

void TQVDazeCfgForm::ValidateData() {
    TChipCfgBaseForm::ValidateData();
    for (TZNIntegerEdit* code : fld_ZielCodeNr) {
        // Empty codes are allowed. A disabled field gets no error, since the user could not
        // correct it there.
        if (!code->isEnabled() || code->IsNull() || code->CheckBereich(1, DazeCode::Max)) continue;
        SetFehler(code, GetErlaubteWerteText(1, DazeCode::Max));
    }
}

// Stores the codes without gaps, since an empty first code means that there are none.
void TQVDazeCfgForm::CopyOptionsTo(TChipOptions& options) const {
    TChipCfgBaseForm::CopyOptionsTo(options);
    // Unused places stay at -1. If the fields are empty, 31 and 32, the result is 31, 32, -1.
    options.DazeZielCodeNr.fill(-1);
    auto next = options.DazeZielCodeNr.begin();
    for (const TZNIntegerEdit* code : fld_ZielCodeNr) {
        if (!code->IsNull()) *next++ = code->Value().toInt();
    }
}
