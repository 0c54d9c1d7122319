#include "shell/QVRptWKReparieren.h"

#include "data/competition/DamagedData.h"
#include "data/competition/QVWKDaten.h"
#include "framework/basics/ZNML.h"

TQVRptWKReparierenForm::TQVRptWKReparierenForm(QWidget* owner)
    : TOLRptWKReparierenBaseForm(owner, "QVRptWKReparierenForm") {}

void TQVRptWKReparierenForm::OpenRepairWK() {
    WKDaten = std::make_unique<TRepairDaten<TQVWKDaten>>();
    WKDaten->Create(OpenOrDamagedWKVerz());
}

QString TQVRptWKReparierenForm::LostSettingsText() const {
    return MLText("Die Einstellungen des Wettkampfes waren beschaedigt.") + '\n' +
           MLText("Geben Sie bitte Name, Datum, Nullzeit und Chip-System neu ein.");
}

void TQVRptWKReparierenForm::AfterRepair() {
    if (!AktWK()) SendMsg(MainForm(), TWKRepairedMsg());
}
