// Stores clubs, addresses and class types that were edited in the panels of the entry window.
//
// All functions write within the caller's transaction. In an existing record, they write only texts
// that were changed in the panel. If another PC has changed the same text, they throw
// KARTEI_KEYORRECDELETED.
#pragma once

#include "data/rules/TableChanges.h"
#include "framework/work/EingabeCheck.h"
#include "framework/work/FeldTexte.h"

#include <array>

// --- Addresses ---

bool AreTextsEmpty(const TFeldTexte& texts);
bool AreTextsChanged(const TFeldTexte& texts);
// Stores the texts in the address with the number idNr. If idNr is Null, or another PC has deleted
// the address, creates a new one. If no text is left, deletes the address and returns Null.
// Otherwise returns the address's number.
QVariant SaveAdresse(TTableCursor& adressDB, const QVariant& idNr, const TFeldTexte& texts);
// Call this while the runner is being edited. If his name has changed, and his address had the
// former name, changes the name there too.
void RenameAdresse(TTableCursor& adressDB, const TDataSet& runner);
// Returns the fields with the address numbers of a runner or club.
std::vector<TField*> AdressLinks(const TDataSet& owner);
// Deletes the runner or club that is shownOwner's current record, and then its addresses. Throws
// KARTEI_KEYORRECDELETED if another PC has changed the record since shownOwner was read.
void DeleteWithAdressen(TTableCursor& ownerDB, TTableCursor& adressDB, TKarteiTable& shownOwner);

// --- Clubs ---

struct TClubDetails {
    QVariant ClubNr;
    bool IsNeu = false;
    TFeldTexte Club; // Abk, Ort, Nat, ClubOrt, Region
    std::array<TFeldTexte, 3> Adressen;
};
void CheckClub(IEingabeCheck& check, const TKarteiTable& clubDB, const TClubDetails& details);
void SaveClub(TTableCursor& clubDB, TTableCursor& adressDB, const TClubDetails& details);
// clubDB must be editing the club.
void SaveAndLinkAdressen(TDataSet& clubDB, TTableCursor& adressDB,
                         const std::array<TFeldTexte, 3>& adressen);

// --- Class types ---

// Creates a new class type if idNr is Null. Returns its number.
QVariant SaveKatTyp(TTableCursor& katTypDB, const QVariant& idNr, const QString& name);
