// Stores clubs, addresses and class types that were edited in the panels of the entry window.
//
// Texts are identified by field names. All functions write within the caller's transaction. In an
// existing record they write only the texts that were changed in the panel, since another PC may
// have changed the others. If another PC has changed the same text, they throw
// KARTEI_KEYORRECDELETED.
#pragma once

#include "data/rules/TableChanges.h"
#include "framework/work/EingabeCheck.h"
#include "framework/work/FeldTexte.h"

#include <array>

// --- Addresses ---

bool AreTextsEmpty(const TFeldTexte& texts);
bool AreTextsChanged(const TFeldTexte& texts);
// Stores the texts in the address with this number, or in a new one if it is Null. Returns the
// number of the address. If no text is left, deletes the address and returns Null. If another PC
// has deleted the address, creates it again.
QVariant SaveAdresse(TTableCursor& adressDB, const QVariant& idNr, const TFeldTexte& texts);
// Call it while the runner is being edited. If his name was changed, his address gets the new name
// too. An address with another name, such as his parents', keeps that.
void RenameAdresse(TTableCursor& adressDB, const TDataSet& runner);
// Returns the fields in which a runner or club has the numbers of its addresses.
std::vector<TField*> AdressLinks(const TDataSet& owner);
// Deletes the current runner or club of `seen`, and then its addresses. Throws
// KARTEI_KEYORRECDELETED if another PC has changed the record since `seen` was read.
void DeleteWithAdressen(TTableCursor& ownerDB, TTableCursor& adressDB, TKarteiTable& seen);

// --- Clubs ---

struct TClubDetails {
    QVariant ClubNr;
    bool IsNeu = false;
    TFeldTexte Club; // Abk, Ort, Nat, ClubOrt, Region
    std::array<TFeldTexte, 3> Adressen;
};
void CheckClub(IEingabeCheck& check, const TKarteiTable& clubDB, const TClubDetails& details);
void SaveClub(TTableCursor& clubDB, TTableCursor& adressDB, const TClubDetails& details);
// Stores the addresses of the club that is being edited.
void SaveClubAdressen(TDataSet& clubDB, TTableCursor& adressDB,
                      const std::array<TFeldTexte, 3>& adressen);

// --- Class types ---

// Creates a new class type if idNr is Null. Returns the number of the type.
QVariant SaveKatTypName(TTableCursor& katTypDB, const QVariant& idNr, const QString& name);
