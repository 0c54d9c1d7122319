// What work and report windows ask of the main window and of the open competition. The real ones
// stand above the framework; tests put simple ones in their place.
#pragma once

#include "framework/basics/WKZeit.h"

class QWidget;
class TKarteiTable;

// The main window's list of open windows. Windows find it as their owner; one without such an owner
// stands alone. Closing open sub-menus goes by TCloseSubMenusMsg to MainForm().
class IFensterListe {
public:
    enum TFensterArt { faWork, faReport };

    // All of them do nothing for a window that isn't in the list.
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
    virtual void LinkDB(TKarteiTable& table) = 0; // to the competition's folder; closes it
    virtual void ReadWKCfg() = 0;                 // its settings anew; a failure is told and aborts
    // Reads them too. Another number than before as soon as zero time, date, chip options or the
    // exactness of times are others: see TQVWKDaten::ReadTimeBasisVersion.
    virtual int ReadTimeBasisVersion() = 0;
    virtual int GetAktNullzeit(int etappe) const = 0; // hundredths of a second since midnight
    virtual TWKZeitFormat GetCalcZeitFormat() const = 0; // as exact as times are taken

protected:
    ~IWKDaten() = default;
};

IWKDaten* AktWKDaten(); // null while none is open
// By the competition when it opens, and with null before it ends.
void SetAktWKDaten(IWKDaten* daten);
