// The two groups in the dialog for SportIdent stations.
#pragma once

#include "chips/sportident/PostenDaten.h"
#include "framework/controls/AddControls.h"

class TStationGroup : public TZNGroupbox {
public:
    TStationGroup();

    TZNTextPanel *fld_SerNr, *fld_ProdDatum, *fld_Hardware, *fld_Software, *fld_Speicher;
    TZNTextPanel *fld_Funktion, *fld_Mode, *fld_CodeNr, *fld_Betrieb;
    TZNCheckbox *fld_ExtProtocol, *fld_Autosend, *fld_ExtTimer, *fld_192, *fld_RTClock;

    void Show(const TPostenDaten& station, char msMode);
    // Describe the displayed station as text: see IStationDialog.
    QString DeviceText() const;
    QStringList DeviceLines() const;
};

// Shows the clocks of the station and of the PC.
class TClockGroup : public TZNGroupbox {
public:
    TClockGroup();

    TZNTextPanel *fld_PCZeit, *fld_StationZeit;
    TZNButton *btn_CheckTime, *btn_SetTime;

    void Clear();
    void Show(const QDateTime& stationZeit, const QDateTime& pcZeit);
};

bool IsClockRight(const QDateTime& stationZeit, const QDateTime& pcZeit); // to the second
