// What the dialogs that read a device's memory have in common. They aren't modal: they stay above
// their owner, live as long as it does, and tell it what happens (StationMessages.h). The messages
// are sent, so the owner can ask the dialog about its device while it handles them.
#pragma once

#include "chips/driver/ChipTreiber.h"

class TBaseDlgForm;
class TKarteiTable;
class TZNProgressbar;

class IStationDialog {
public:
    virtual TBaseDlgForm& Form() = 0;
    virtual bool IsBusy() const = 0; // neither it nor its owner may close
    virtual const TBaseChipTreiber& Treiber() const = 0;

    // The device that was asked last, translated, for protocols: in one line, and in several of
    // which the first is a heading.
    virtual QString DeviceText() const = 0;
    virtual QStringList DeviceLines() const = 0;

    void ShowBesideOwner();

protected:
    ~IStationDialog() = default;
};

// --- For the dialogs ---

// Its second button closes it, and its owner gets the keyboard back.
void MakeModeless(TBaseDlgForm& dialog);
void AppendToCaption(TBaseDlgForm& dialog, QString& formCaption, const QString& word); // native

QString CountText(const QString& text, int count); // native; "Lese: 12"

// The cards of a memory go into the chip log and are on the disk afterwards; the owner hears of it,
// and the bar shows it. What is damaged or can't be written counts as faulty, as do the unusable
// entries that gave no card at all. The log needn't be open. Lets events through.
void StoreBackupCards(TBaseDlgForm& dialog, TZNProgressbar& bar, const TKarteiTable& chipLogDB,
                      const std::vector<TBaseControlCard>& cards, int unusable);
