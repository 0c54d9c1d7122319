#include "shell/OLWKNeuBearbeitenBase.h"

#include "base/Abort.h"
#include "framework/basics/AllgemeinFiles.h"
#include "framework/config/QVAppCfg.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "platform/Files.h"

namespace {

constexpr int TextLength = 60; // as the settings table has it
constexpr int ZeitLength = 10;
constexpr int EditWidth = 360;
constexpr int ShortWidth = 120;

} // namespace

TOLWKNeuBearbeitenBaseForm::TOLWKNeuBearbeitenBaseForm(QWidget* owner, const char* name)
    : TBaseDlgForm(owner, name) {
    QFormLayout* fields = AddFields();
    const auto add = [&](const char* caption, auto* control, int width) {
        control->setMinimumWidth(width);
        if (width == ShortWidth) control->setMaximumWidth(width);
        fields->addRow(new TZNLabel(caption), control);
        return control;
    };
    fld_aktDatenVerz = add("Stamm-Ordner", Named("fld_aktDatenVerz", new TZNTextEdit), EditWidth);
    fld_aktDatenVerz->setReadOnly(true);
    fld_aktWKVerz = add("Wettkampf-Ordner", Named("fld_aktWKVerz", new TZNTextEdit), EditWidth);
    fld_WKBez = add("Bezeichnung", Named("fld_WKBez", new TZNTextEdit), EditWidth);
    fld_nzDatum = add("Datum", Named("fld_nzDatum", new TZNDateEdit), ShortWidth);
    fld_Nullzeit = add("Nullzeit", Named("fld_Nullzeit", new TZNWKZeitEdit), ShortWidth);
    fld_Nullzeit->SetWKZeitAbs(true);
    fld_Nullzeit->SetWKNullzeit(0);
    fld_Nullzeit->MaxLength = ZeitLength;
    fld_ChipSystem = add("Chip-System", Named("fld_ChipSystem", new TZNCombobox), ShortWidth);
    fld_RptZus1 = add("Zusatz 1", Named("fld_RptZus1", new TZNTextEdit), EditWidth);
    fld_RptZus2 = add("Zusatz 2", Named("fld_RptZus2", new TZNTextEdit), EditWidth);
    for (TZNTextEdit* edit : {fld_WKBez, fld_RptZus1, fld_RptZus2}) edit->MaxLength = TextLength;
    fld_RptPrintExtraLine = Named("fld_RptPrintExtraLine", new TZNCheckbox);
    fld_RptPrintExtraLine->setText("Zusaetzliche Zeile in Berichten mit den Zusatzfeldern");
    fields->addRow(nullptr, fld_RptPrintExtraLine);
}

void TOLWKNeuBearbeitenBaseForm::TranslateForm() {
    fld_ChipSystem->addItems({MLText("cs_Daze"), MLText("cs_SPORTIdent")}); // by their numbers
}

void TOLWKNeuBearbeitenBaseForm::AfterShow() {
    TBaseDlgForm::AfterShow();
    fld_aktDatenVerz->ShowTextRight();
    fld_aktWKVerz->ShowTextRight();
    fld_WKBez->setFocus();
}

void TOLWKNeuBearbeitenBaseForm::ShowValues(const TQVWKDaten& wk) {
    fld_WKBez->setText(wk.Bez);
    fld_nzDatum->SetDate(wk.NzDatum.date());
    fld_Nullzeit->SetWert(wk.NullZeit);
    fld_ChipSystem->setCurrentIndex(wk.ChipSystem != 0 ? 1 : 0);
    fld_RptZus1->setText(wk.RptZus1);
    fld_RptZus2->setText(wk.RptZus2);
    fld_RptPrintExtraLine->setChecked(wk.RptPrintExtraLine);
}

void TOLWKNeuBearbeitenBaseForm::CheckValues() {
    CheckEingabe(fld_WKBez);
    CheckEingabe(fld_nzDatum);
    CheckEingabe(fld_Nullzeit);
    if (!fld_nzDatum->IsNull() && !fld_nzDatum->IsValid())
        SetFehler(fld_nzDatum, "Datum fehlerhaft");
    CheckFehler();
}

void TOLWKNeuBearbeitenBaseForm::TakeValues(TQVWKDaten& wk) const {
    wk.Bez = fld_WKBez->text();
    wk.NzDatum = fld_nzDatum->Date().startOfDay();
    wk.NullZeit = fld_Nullzeit->Wert();
    wk.ChipSystem = fld_ChipSystem->currentIndex();
    wk.RptZus1 = fld_RptZus1->text();
    wk.RptZus2 = fld_RptZus2->text();
    wk.RptPrintExtraLine = fld_RptPrintExtraLine->isChecked();
}

void TOLWKNeuBearbeitenBaseForm::AskForNetwork(const QString& wkVerz) {
    if (IsNetzwerkLaufwerk(wkVerz) &&
        !FrageNein(this, "Einstellungen auf dem Server",
                   "Sie sind dabei, Einstellungen zu aendern, die auf einem Netzwerk-Server "
                   "liegen.\\\\nWeiter?")) {
        Abort();
    }
}
