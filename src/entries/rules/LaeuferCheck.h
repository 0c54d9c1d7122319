// What is checked and asked before a changed runner is saved.
//
// The table stands on the runner who is being edited. Other runners count as all PCs have stored
// them.
#pragma once

#include "data/rules/TableChanges.h"
#include "entries/rules/FormerRunners.h"
#include "framework/work/EingabeCheck.h"

// Only what people see is checked.
struct TLaeuferSpalten {
    bool ChipNr = true;
    bool ChipNrBck = true;
};

// What the chip reader has put into the runner's record.
struct TChipReading {
    int LetzteChipNr = 0; // the last chip that was read
    QVariant OrgChipNr;   // the runner's number before that; Null when he had none
};

// What becomes of the runner's read card.
enum TChipRecordAction : quint8 {
    caKeep,
    caDelete,       // he has no chip any more, or it held no punches
    caUpdateChipNr, // it was only tried, and follows the new chip number
};

// "Hans Meier, 12  OLG Altdorf 1"; the table stands on him.
QString RunnerAndTeamText(const TKarteiTable& runners);
// Name, sex and year of birth; also of a runner in the archive.
void CheckPerson(IEingabeCheck& check, const TDataSet& teilnStDB);
// Marks, asks and refuses, but stores nothing. ApplyChipRecordAction does what follows from the
// answers. own: of whoever is typed over another one.
TChipRecordAction CheckLaeufer(IEingabeCheck& check, TKarteiTable& teilnStDB,
                               const TKarteiTable& chipDB, const TLaeuferSpalten& spalten = {},
                               const TChipReading& lesung = {},
                               const std::optional<TPersonalData>& own = {});
// Asks whether a chip that the archive knows as a rented one is so in the competition too.
void AskMietChip(IEingabeCheck& check, TDataSet& teilnStDB, const TKarteiTable& chipDB,
                 const std::function<bool(int chipNr)>& isLeihchip);
void ApplyChipRecordAction(TChipRecordAction folge, const TDataSet& teilnStDB,
                           TTableCursor& chipDB);
