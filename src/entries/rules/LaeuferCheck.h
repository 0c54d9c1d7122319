// Checks a changed runner before he is saved, and asks the user where necessary. The table's
// current record is the runner being edited. All others are read as stored, with the changes of
// other PCs.
#pragma once

#include "data/rules/TableChanges.h"
#include "entries/rules/FormerRunners.h"
#include "framework/work/EingabeCheck.h"

// The visible columns. Hidden ones aren't checked.
struct TLaeuferSpalten {
    bool ChipNr = true;
    bool ChipNrBck = true;
};

// What the card reader has entered in the runner's record.
struct TChipReading {
    int LetzteChipNr = 0; // the last card that was read
    QVariant OrgChipNr;   // the runner's number that this card replaces, or Null
};

// What happens to the record of the runner's read card.
enum TChipRecordAction : quint8 {
    caKeep,
    caDelete,       // the runner has no card any more, or it has no punches
    caUpdateChipNr, // the former card was only tried out; its record gets the new card's number
};

// "Hans Meier, 12  OLG Altdorf 1"
QString RunnerAndTeamText(const TKarteiTable& runners);
// Checks name, sex and year of birth. Also works for a runner in the archive.
void CheckPerson(IEingabeCheck& check, const TDataSet& teilnStDB);
// Marks errors, asks the user and may abort, but stores nothing. Pass the result to
// ApplyChipRecordAction(). personalData is the result of TFormerRunners::Find().
TChipRecordAction CheckAndConfirmLaeufer(IEingabeCheck& check, TKarteiTable& teilnStDB,
                                         const TKarteiTable& chipDB,
                                         const TLaeuferSpalten& spalten = {},
                                         const TChipReading& lesung = {},
                                         const std::optional<TPersonalData>& personalData = {});
// If the runner's card is a rented one in the archive, asks whether it is rented in the competition
// too.
void SetMietChipIfConfirmed(IEingabeCheck& check, TDataSet& teilnStDB, const TKarteiTable& chipDB,
                            const std::function<bool(int chipNr)>& isLeihchip);
void ApplyChipRecordAction(TChipRecordAction action, const TDataSet& teilnStDB,
                           TTableCursor& chipDB);
