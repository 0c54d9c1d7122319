// Clubs, addresses and class types as the panels of the entry window edit them.
//
// Texts travel by the names of their fields. What is stored is stored in the caller's transaction.
// Of a record that exists only those are stored that were changed in the panel: another PC may have
// changed the others. When it has changed the same one, KARTEI_KEYORRECDELETED is raised.
#pragma once

#include "data/rules/TableChanges.h"
#include "framework/work/EingabeCheck.h"
#include "framework/work/FeldTexte.h"

#include <array>

// --- Addresses ---

bool AreTextsEmpty(const TFeldTexte& texts);
bool AreTextsChanged(const TFeldTexte& texts);
// Stores the texts in the address with that number, in a new one when it is Null. Returns the
// number; without any text the address goes and it is Null. One that is gone is made anew.
QVariant SaveAdresse(TTableCursor& adressDB, const QVariant& idNr, const TFeldTexte& texts);
// The runner is being edited, and maybe spelt otherwise now or married: his address follows. One
// that bears another name, as his parents', keeps it.
void RenameAdresse(TTableCursor& adressDB, const TDataSet& runner);
// The fields of a runner or club that have the numbers of its addresses.
std::vector<TField*> AdressLinks(const TDataSet& owner);
// Deletes the runner or club that `seen` stands on, and then its addresses. KARTEI_KEYORRECDELETED
// is raised when another PC has changed it since.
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
// Of the club that is being edited.
void SaveClubAdressen(TDataSet& clubDB, TTableCursor& adressDB,
                      const std::array<TFeldTexte, 3>& adressen);

// --- Class types ---

// A Null number makes a new one. Returns its number.
QVariant SaveKatTypName(TTableCursor& katTypDB, const QVariant& idNr, const QString& name);
