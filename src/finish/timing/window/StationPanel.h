// A row that shows what the SportIdent station on the cable is set to.
#pragma once

#include "chips/sportident/PostenDaten.h"
#include "framework/controls/AddControls.h"

class TStationPanel : public TZNMenuPanel {
public:
    TStationPanel();

    TZNTextPanel *fld_IstCodeNr, *fld_IstMode, *fld_IstAuto;

    void Show(const TPostenPeriod& station);
    void ShowWarning(const QString& text); // native; in place of a station
    void Clear();
};
