/*
 * Lets the user choose between a fixed type and the defined radio controls for low codes, and
 * tells callers which type follows from this choice.
 */
#include "online/client/RecModeGroup.h"

#include "chips/punches/OnlineStempel.h"

static constexpr int LastSpecialCode = 30; // higher ones are always controls

TRecModeGroup::TRecModeGroup(TBoundSettings& settings) : TZNGroupbox("Codenummern unter 31") {
    setObjectName("gb_RecMode");
    fld_RecModeFunkposten =
        AddRadioButton(this, "fld_RecModeFunkposten", "Als Funkposten definiert");
    fld_RecModeFunkposten->setToolTip("Die Spezial-Posten sind als Funkposten definiert");
    fld_RecModeFixed = AddRadioButton(this, "fld_RecModeFixed", "Feste Zuordnung als");
    fld_RecModeFixed->setToolTip("Die Spezial-Posten werden genau dieser Funktion zugeordnet");
    fld_RecModeOpTyp = AddControl<TZNCombobox>(this, "fld_RecModeOpTyp");
    for (const int opTyp :
         {OpTyp::Control, OpTyp::Start, OpTyp::Clear, OpTyp::Check, OpTyp::Finish}) {
        // The type is kept as the item's data, so finding and reading it depends neither on the
        // item's text nor on its place in the list.
        fld_RecModeOpTyp->addItem(GetOpTypName(opTyp), opTyp);
    }
    fld_RecModeOpTyp->setCurrentIndex(fld_RecModeOpTyp->findData(OpTyp::Finish));
    // "UseRadio" is 1 if the radio controls determine the type of a station.
    settings.Bind(TRadioButtons{fld_RecModeFixed, fld_RecModeFunkposten}, "UseRadio", 1,
                  "ReceiveMode");
}

// If the fixed type is Finish, code 30 gives Finish and code 31 gives Control. Without a fixed
// type the result is empty, and the caller has to look up the code itself.
std::optional<int> TRecModeGroup::OpTypFixedByUser(int codeNr) const {
    if (!fld_RecModeFixed->isChecked()) return {};
    return codeNr > LastSpecialCode ? OpTyp::Control : fld_RecModeOpTyp->currentData().toInt();
}
