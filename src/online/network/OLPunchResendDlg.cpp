#include "online/network/OLPunchResendDlg.h"

#include "framework/controls/AddControls.h"

bool TResendChoice::Matches(qint64 sinceMidnight, int codeNr, int chipNr, int nullZeit) const {
    const auto limit = [&](int zeit) { return zeit < nullZeit ? zeit + Zeit::Tag : zeit; };
    return (Von >= Zeit::Keine || sinceMidnight >= limit(Von)) &&
           (Bis >= Zeit::Keine || sinceMidnight <= limit(Bis)) &&
           (CodeNr < 0 || codeNr == CodeNr) && (ChipNr <= 0 || chipNr == ChipNr);
}

// --- The dialog of the clients ---

template <class Edit>
Edit* TOLPunchResendForm::AddValueEdit(const char* name, const QString& caption) {
    auto* const edit = AddRow<Edit>(fields_, name, caption, 120);
    edit->OnEnter = [this] { fld_Auswahl->setChecked(true); };
    return edit;
}

TOLPunchResendForm::TOLPunchResendForm(QWidget* owner, const char* name)
    : TBaseDlgForm(owner, name) {
    setWindowTitle("Stempel neu senden");
    miHilfe->hide();
    fld_Fehlende = AddRadioButton(Items, "fld_Fehlende", "Nur nicht gesendete Stempel");
    fld_Auswahl = AddRadioButton(Items, "fld_Auswahl", "Stempel auswaehlen (Feld leer->Alle)");
    fld_Fehlende->setChecked(true);
    fields_ = AddFormRows();
    fld_StempelVon = AddValueEdit<TZNWKZeitEdit>("fld_StempelVon", "Zeit von");
    fld_StempelBis = AddValueEdit<TZNWKZeitEdit>("fld_StempelBis", "bis");
    for (TZNWKZeitEdit* edit : {fld_StempelVon, fld_StempelBis}) {
        edit->SetWKNullzeit(0);
        edit->SetWKZeitAbs(true);
    }
    fld_CodeNr = AddNumberEdit("fld_CodeNr", "Code-Nr.", 4);
    fld_ChipNr = AddNumberEdit("fld_ChipNr", "Chipnr", 9);
}

TZNIntegerEdit* TOLPunchResendForm::AddNumberEdit(const char* name, const QString& caption,
                                                  int digits) {
    auto* const edit = AddValueEdit<TZNIntegerEdit>(name, caption);
    edit->MaxLength = digits;
    return edit;
}

int TOLPunchResendForm::NumberOrMinusOne(const TZNIntegerEdit* edit) {
    return edit->IsNull() ? -1 : edit->Value().toInt();
}

void TOLPunchResendForm::SaveData() {
    Choice = {fld_Fehlende->isChecked(), fld_StempelVon->Wert(), fld_StempelBis->Wert(),
              NumberOrMinusOne(fld_CodeNr), NumberOrMinusOne(fld_ChipNr)};
}

// --- The dialog of the server ---

TQVPunchResendServerForm::TQVPunchResendServerForm(QWidget* owner)
    : TOLPunchResendForm(owner, "QVPunchResendServerForm") {
    fld_StartNr = AddNumberEdit("fld_StartNr", "Startnr", 6);
    fld_LNr = AddNumberEdit("fld_LNr", "QV_Strecke", 4);
}

void TQVPunchResendServerForm::ValidateData() {
    if (fld_StartNr->IsNull() && fld_LNr->IsNull()) return;
    CheckEingabe(fld_StartNr);
    CheckEingabe(fld_LNr);
}

void TQVPunchResendServerForm::SaveData() {
    TOLPunchResendForm::SaveData();
    Choice.StartNr = NumberOrMinusOne(fld_StartNr);
    Choice.LNr = NumberOrMinusOne(fld_LNr);
}

template <class Dialog>
static std::optional<TResendChoice> AskResendChoice(QWidget* owner) {
    const TFormPtr dialog(CreateForm<Dialog>(owner));
    if (dialog->ShowModal() != mrOk) return {};
    return dialog->Choice;
}

std::optional<TResendChoice> ExecPunchResendDlg(QWidget* owner) {
    return AskResendChoice<TOLPunchResendForm>(owner);
}

std::optional<TResendChoice> ExecPunchResendServerDlg(QWidget* owner) {
    return AskResendChoice<TQVPunchResendServerForm>(owner);
}
