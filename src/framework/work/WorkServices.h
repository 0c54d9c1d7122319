// The interfaces through which work and report windows use the main window and the open
// competition. Higher layers and tests implement them.
#pragma once

#include "framework/basics/WKZeit.h"

class QWidget;
class TKarteiTable;

// The main window's list of open windows.
class IFensterListe {
public:
    enum TFensterArt { faWork, faReport };

    // These functions do nothing for a window that the main window doesn't list.
    virtual void ChangeFensterItemStatus(QWidget* form, TFensterArt art, bool minimized) = 0;
    virtual void ChangeFensterItemCaption(QWidget* form, TFensterArt art,
                                          const QString& caption) = 0;
    virtual void RemoveFensterFromItems(QWidget* form, TFensterArt art) = 0;

protected:
    ~IFensterListe() = default;
};

// The open competition.
class IWKDaten {
public:
    // Closes the table and links it to the competition's folder.
    virtual void LinkDB(TKarteiTable& table) = 0;
    virtual void ReadWKCfg() = 0; // reads the settings; throws EAbort after a message if that fails
    // Reads the settings, and returns a number that changes with the zero time, date, chip options
    // and precision of times.
    virtual int RefreshAndGetTimeBasisVersion() = 0;
    virtual int GetAktNullzeit(int etappe) const = 0;    // hundredths of a second since midnight
    virtual TWKZeitFormat GetCalcZeitFormat() const = 0; // the precision in which times are taken

protected:
    ~IWKDaten() = default;
};

IWKDaten* AktWKDaten(); // nullptr if none is open
// The competition calls this when it opens, and with nullptr before it closes.
void SetAktWKDaten(IWKDaten* daten);
