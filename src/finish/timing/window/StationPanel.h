// Shows the settings of the SportIdent station that is connected.
#pragma once

#include "chips/sportident/PostenDaten.h"
#include "framework/controls/AddControls.h"

class TStationPanel : public TZNMenuPanel {
public:
    TStationPanel();

    TZNTextPanel *fld_IstCodeNr, *fld_IstMode, *fld_IstAuto;

    void Show(const TPostenPeriod& station);
    void ShowWarning(const QString& text); // translates it; replaces the settings
    void Clear();
};
