// The interface of the dialogs that read a device's memory. They aren't modal: they stay above
// their owner, exist as long as it does, and send it messages (StationMessages.h). While the owner
// handles a message, it can query the dialog about its device.
#pragma once

#include "chips/driver/ChipTreiber.h"

class TBaseDlgForm;
class TKarteiTable;
class TZNProgressbar;

class IStationDialog {
public:
    virtual TBaseDlgForm& Form() = 0;
    virtual bool IsBusy() const = 0; // neither the dialog nor its owner may close then
    virtual const TBaseChipTreiber& Treiber() const = 0;

    // Describe the device that was queried last; translated. DeviceText() is a single line. The
    // first of the DeviceLines() is a heading.
    virtual QString DeviceText() const = 0;
    virtual QStringList DeviceLines() const = 0;

    void ShowBesideOwner();

protected:
    ~IStationDialog() = default;
};

// --- For the dialogs ---

// Makes the dialog's second button close it and return the keyboard focus to the owner.
void TurnCancelIntoClose(TBaseDlgForm& dialog);
// Translates `word`, and appends it to the dialog's caption.
void AppendToCaption(TBaseDlgForm& dialog, QString& formCaption, const QString& word);

QString CountText(const QString& text, int count); // "Lese: 12"; translates `text`

// Writes the cards of a device's memory to the chip log, and reports the result to the dialog's
// owner. `unusableCount` is the number of the memory's entries without a card. They count as
// faulty. `chipLogDB` may be closed. Processes events.
void StoreBackupCards(TBaseDlgForm& dialog, TZNProgressbar& bar, const TKarteiTable& chipLogDB,
                      const std::vector<TBaseControlCard>& cards, int unusableCount);
