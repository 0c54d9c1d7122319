#include "chips/sportident/PostenDaten.h"

#include "chips/punches/OnlineStempel.h"
#include "framework/basics/ZNML.h"

#include <QComboBox>

int GetSIModeOpTyp(int mode) {
    static const QHash<int, int> opTyps{
        {SIMode::Start, OpTyp::Start},    {SIMode::BeaconStart, OpTyp::Start},
        {SIMode::Ziel, OpTyp::Finish},    {SIMode::BeaconZiel, OpTyp::Finish},
        {SIMode::Loeschen, OpTyp::Clear}, {SIMode::LoeschenAlt, OpTyp::Clear},
        {SIMode::Pruefen, OpTyp::Check},
    };
    return opTyps.value(mode, OpTyp::Control);
}

QString GetSIStationModeName(int mode) {
    static const QHash<int, const char*> names{
        {SIMode::Wartung, "SIAC-Wartung (AIR+)"},
        {SIMode::Start, "Start"},
        {SIMode::Ziel, "Ziel"},
        {SIMode::Lesen, "SI-Karten lesen"},
        {SIMode::LoeschenAlt, "op_Clear"},
        {SIMode::Loeschen, "op_Clear"},
        {SIMode::Pruefen, "Pruefen"},
        {SIMode::Drucker, "Thermo-Drucker"},
        {SIMode::StartZeitgeber, "Start mit Zeitgeber"},
        {SIMode::ZielZeitgeber, "Ziel mit Zeitgeber"},
        {14, "Time Master"},
        {SIMode::WartungAir, "SIAC-Wartung (AIR+)"},
        {SIMode::Dongle, "SRR Dongle"},
        {SIMode::BeaconPosten, "Beacon Posten"},
        {SIMode::BeaconStart, "Beacon Start"},
        {SIMode::BeaconZiel, "Beacon Ziel"},
    };
    return MLText(names.value(mode, "Posten"));
}

QString GetSIModusText(bool training) {
    return MLText(training ? "Basis-Modus" : "Wettkampf-Modus");
}

static constexpr int DirektIndex = 1;

void FillSIMSModeCombo(QComboBox& combo) {
    combo.clear();
    combo.addItems({MLText("Master"), MLText("Direkt")});
}

char GetSIMSModeChar(const QComboBox& combo) {
    return combo.currentIndex() == DirektIndex ? SIAccess::Direkt : SIAccess::Master;
}

void SetSIMasterDirectCombo(QComboBox& combo, char mode) {
    const bool isDirekt = mode == SIAccess::Direkt;
    combo.setCurrentIndex(isDirekt ? DirektIndex : 0);
    combo.setToolTip(MLText(isDirekt ? "Die angeschlossene Station wird direkt gelesen."
                                     : "Die angeschlossene Station dient als Master-Station."));
}
