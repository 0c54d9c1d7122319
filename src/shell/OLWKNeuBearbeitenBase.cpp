#include "shell/OLWKNeuBearbeitenBase.h"

#include "framework/config/QVAppCfg.h"
#include "framework/controls/AddControls.h"

namespace {

constexpr int TextLength = 60; // size of the fields in the settings table
constexpr int ZeitLength = 10;
constexpr int EditWidth = 360;
constexpr int ShortWidth = 120;

} // namespace

TOLWKNeuBearbeitenBaseForm::TOLWKNeuBearbeitenBaseForm(QWidget* owner, const char* name)
    : TBaseDlgForm(owner, name) {
    QFormLayout* fields = AddFormRows();
    fld_aktDatenVerz = AddRow<TZNTextEdit>(fields, "fld_aktDatenVerz", "Stamm-Ordner", EditWidth);
    fld_aktDatenVerz->setReadOnly(true);
    fld_aktWKVerz = AddRow<TZNTextEdit>(fields, "fld_aktWKVerz", "Wettkampf-Ordner", EditWidth);
    fld_WKBez = AddRow<TZNTextEdit>(fields, "fld_WKBez", "Bezeichnung", EditWidth);
    fld_nzDatum = AddRow<TZNDateEdit>(fields, "fld_nzDatum", "Datum", ShortWidth);
    fld_Nullzeit = AddRow<TZNWKZeitEdit>(fields, "fld_Nullzeit", "NullzeitWK", ShortWidth);
    fld_Nullzeit->SetWKZeitAbs(true);
    fld_Nullzeit->SetWKNullzeit(0);
    fld_Nullzeit->MaxLength = ZeitLength;
    fld_ChipSystem = AddRow<TZNCombobox>(fields, "fld_ChipSystem", "Chip-System", ShortWidth);
    for (QWidget* control :
         std::initializer_list<QWidget*>{fld_nzDatum, fld_Nullzeit, fld_ChipSystem}) {
        control->setMaximumWidth(ShortWidth);
    }
    fld_RptZus1 = AddRow<TZNTextEdit>(fields, "fld_RptZus1", "Zusatz 1", EditWidth);
    fld_RptZus2 = AddRow<TZNTextEdit>(fields, "fld_RptZus2", "Zusatz 2", EditWidth);
    for (TZNTextEdit* edit : {fld_WKBez, fld_RptZus1, fld_RptZus2}) edit->MaxLength = TextLength;
    fld_RptPrintExtraLine = Named("fld_RptPrintExtraLine", new TZNCheckbox);
    fld_RptPrintExtraLine->setText("Zusaetzliche Zeile in Berichten mit den Zusatzfeldern");
    fields->addRow(nullptr, fld_RptPrintExtraLine);
}

void TOLWKNeuBearbeitenBaseForm::TranslateForm() {
    // The entries are in the order of TChipSystem.
    fld_ChipSystem->addItems({MLText("cs_Daze"), MLText("cs_SPORTIdent")});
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
    // If the date is missing, the zero time is unknown too.
    fld_Nullzeit->SetWert(wk.NzDatum.isValid() ? wk.NullZeit : Zeit::Keine);
    fld_ChipSystem->setCurrentIndex(int(wk.ChipSystem));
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

void TOLWKNeuBearbeitenBaseForm::ApplyValuesTo(TQVWKDaten& wk) const {
    wk.Bez = fld_WKBez->text();
    wk.NzDatum = fld_nzDatum->Date().startOfDay();
    wk.NullZeit = fld_Nullzeit->Wert();
    wk.ChipSystem = static_cast<TChipSystem>(fld_ChipSystem->currentIndex());
    wk.RptZus1 = fld_RptZus1->text();
    wk.RptZus2 = fld_RptZus2->text();
    wk.RptPrintExtraLine = fld_RptPrintExtraLine->isChecked();
}
