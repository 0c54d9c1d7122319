/*
 * Maps the mode numbers of a station to punch kinds and to names for the user, and translates
 * between a combo box with two entries and the characters of SIAccess. Both lookups have a
 * default, so an unknown number still gives a usable result.
 */
#include "chips/sportident/PostenDaten.h"

#include "chips/punches/OnlineStempel.h"
#include "framework/basics/ZNML.h"

#include <QComboBox>

int GetSIModeOpTyp(int mode) {
    static const QHash<int, int> opTyps{
        {SIMode::Start, OpTyp::Start}, {SIMode::BeaconStart, OpTyp::Start},
        {SIMode::Ziel, OpTyp::Finish}, {SIMode::BeaconZiel, OpTyp::Finish},
        {SIMode::Clear, OpTyp::Clear}, {SIMode::ClearOld, OpTyp::Clear},
        {SIMode::Check, OpTyp::Check},
    };
    // Modes that are not in the table count as controls.
    return opTyps.value(mode, OpTyp::Control);
}

QString GetSIStationModeName(int mode) {
    // The table is built once and keeps untranslated texts; MLText translates at each call.
    // SIMode::Posten has no entry, since the default already gives its name.
    static const QHash<int, const char*> names{
        {SIMode::Maintenance, "SIAC-Wartung (AIR+)"},
        {SIMode::Start, "Start"},
        {SIMode::Ziel, "Ziel"},
        {SIMode::Readout, "SI-Karten lesen"},
        {SIMode::ClearOld, "op_Clear"},
        {SIMode::Clear, "op_Clear"},
        {SIMode::Check, "Pruefen"},
        {SIMode::Drucker, "Thermo-Drucker"},
        {SIMode::TimedStart, "Start mit Zeitgeber"},
        {SIMode::TimedFinish, "Ziel mit Zeitgeber"},
        {14, "Time Master"},
        {SIMode::AirMaintenance, "SIAC-Wartung (AIR+)"},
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

// Must match the order of the items in FillSIMSModeCombo.
static constexpr int DirektIndex = 1;

void FillSIMSModeCombo(QComboBox& combo) {
    combo.clear();
    combo.addItems({MLText("Master"), MLText("Direkt")});
}

char GetSIMSModeChar(const QComboBox& combo) {
    // A combo box without a selection has index -1 and therefore yields Master.
    return combo.currentIndex() == DirektIndex ? SIAccess::Direct : SIAccess::Master;
}

void SetSIMasterDirectCombo(QComboBox& combo, char mode) {
    const bool isDirekt = mode == SIAccess::Direct;
    combo.setCurrentIndex(isDirekt ? DirektIndex : 0);
    combo.setToolTip(MLText(isDirekt ? "Die angeschlossene Station wird direkt gelesen."
                                     : "Die angeschlossene Station dient als Master-Station."));
}
