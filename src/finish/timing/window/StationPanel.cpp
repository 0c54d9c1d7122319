#include "finish/timing/window/StationPanel.h"

#include "finish/timing/window/ZeitnahmeColors.h"
#include "framework/basics/ZNML.h"

static constexpr int Spacing = 6;

TStationPanel::TStationPanel() : TZNMenuPanel(Qt::Horizontal) {
    setObjectName("SIPanel");
    Items->setContentsMargins({});
    Items->setSpacing(Spacing);
    const auto add = [this](const char* name, const QString& caption, int width) {
        auto* const value = AddLabeled<TZNTextPanel>(this, name, caption, caption);
        value->setMinimumWidth(width);
        value->SetFill(Qt::white);
        return value;
    };
    fld_IstCodeNr = add("fld_IstCodeNr", "Code-Nr.", 40);
    fld_IstMode = add("fld_IstMode", "Funktion", 200);
    fld_IstAuto = add("fld_IstAuto", "Status Autosend", 40);
}

void TStationPanel::Show(const TPostenPeriod& station) {
    Clear();
    if (station.CodeNr > 0) fld_IstCodeNr->SetCaption(QString::number(station.CodeNr));
    fld_IstMode->SetCaption(GetSIStationModeName(station.ModeId));
    fld_IstAuto->SetCaption(MLText(station.CPCAutoSend ? "AS_On" : "AS_Off"));
}

void TStationPanel::ShowWarning(const QString& text) {
    Clear();
    fld_IstMode->SetCaption(MLText(text));
    fld_IstMode->SetFill(ZeitnahmeColor::Warning);
}

void TStationPanel::Clear() {
    for (TZNTextPanel* value : {fld_IstCodeNr, fld_IstMode, fld_IstAuto}) value->SetCaption({});
    fld_IstMode->SetFill(Qt::white);
}
