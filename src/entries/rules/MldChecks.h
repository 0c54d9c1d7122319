// The checks before teams, classes and clubs are saved or deleted. They check the table's current
// record. Other records are read as all PCs have stored them.
//
// Two kinds of teams are special. Teams of club 0 are vacant places and pay nothing. A team for
// additional cards (IsZusatzChipTeam) has a club and class of its own, and the start number of the
// team whose cards it holds. Users can't change a team for additional cards, delete the team whose
// cards it holds, or change their start number.
#pragma once

#include "data/competition/QVWKDaten.h"
#include "data/schema/OLTables.h"
#include "data/schema/QVTables.h"
#include "entries/rules/Startgeld.h"
#include "framework/work/EingabeCheck.h"
#include "tables/engine/KarteiTable.h"

// Returns the number in the field before the edit, or -1 if the record is new or the field was
// empty.
int FormerNr(const TDataSet& table, const QString& field);

// --- Teams ---

bool IsZusatzChipTeam(const TDataSet& teilnDB);

// Rejects changes to a team for additional cards, and to the start number of the team whose cards
// it holds.
void RejectZusatzChipTeamChange(IEingabeCheck& check, TKarteiTable& teilnDB);
// If the user has deleted the start number, asks whether to save the team without it.
void ConfirmMissingStartNr(IEingabeCheck& check, const TDataSet& teilnDB);
// Checks the team's fields, except those that have their own function here. Set checksStartNr if
// start numbers are visible, and isClubNeu if a new club is stored together with the team.
void CheckTeilnAndClearVakantFee(IEingabeCheck& check, TKarteiTable& teilnDB,
                                 const TKarteiTable& katDB, const TKarteiTable& clubDB,
                                 bool checksStartNr, bool isClubNeu);
// If another PC has taken the start number proposed for a new team, assigns the next free one.
void ReplaceTakenStartNr(TKarteiTable& teilnDB);
void CheckClubExists(IEingabeCheck& check, const TDataSet& teilnDB, const TKarteiTable& clubDB);
// Asks for confirmation if a team that gets another class loses runners, has results, or runs
// another course there. `edited` is the runner saved with the team, if any.
void ConfirmKatChange(IEingabeCheck& check, const TKarteiTable& teilnDB, const TKarteiTable& katDB,
                      const TQVWKDaten& wk, const TDataSet* edited);
// Asks for confirmation if a team gets another club although it has runners or payments
// (`teamData`): usually the user has changed the wrong row.
void ConfirmClubChange(IEingabeCheck& check, const QString& teamData);
// Asks for confirmation if another team of the class has the same name, since results couldn't tell
// them apart.
void ConfirmDuplicateTeamName(IEingabeCheck& check, const TKarteiTable& teilnDB);
// Asks for confirmation if a team with forkings gets another start number, since its maps have the
// former one.
void ConfirmStartNrChange(IEingabeCheck& check, const TDataSet& teilnDB, const TQVWKDaten& wk);
void CheckDeleteTeiln(IEingabeCheck& check, TKarteiTable& teilnDB);

// --- Classes ---

// Checks the fields of a class, also in the archive, whose classes have no legs.
void CheckKatFelder(IEingabeCheck& check, TKarteiTable& katDB, const TKarteiTable& teilnDB);
// Checks the fee of extra runners. Deletes the setting for extra runners on legs that the class
// doesn't have.
void CheckAndCompleteXtraFelder(IEingabeCheck& check, TDataSet& katDB);
// Call this before saving a class. If its number of legs or its legs with extra runners have
// changed, asks whether to add and delete runners in its teams. Returns false if no team has to be
// adjusted, and aborts if the user refuses.
bool ConfirmAdjustingTeams(IEingabeCheck& check, const TDataSet& katDB, const TKarteiTable& teilnDB,
                           const TUrWKDaten& wk);
// If the class gets other fees, asks whether its teams have to pay them too, and returns their new
// fees. Teams that have paid keep theirs.
TNewStartgelder NewStartgelderIfConfirmed(IEingabeCheck& check, const TDataSet& katDB,
                                          const TKarteiTable& teilnDB, const TZuschlag& zuschlag);
void CheckDeleteKat(IEingabeCheck& check, const TDataSet& katDB, const TKarteiTable& teilnDB);

// --- Clubs ---

void CheckClubFelder(IEingabeCheck& check, TKarteiTable& clubDB, const TKarteiTable& teilnDB);
void CheckDeleteClub(IEingabeCheck& check, const TDataSet& clubDB, const TKarteiTable& teilnDB);
// These two functions also check clubs of the archive, which needs no club for vacant places.
void CheckClubNrAndName(IEingabeCheck& check, TKarteiTable& clubDB, const TKarteiTable& teilnDB);
void CheckClubUnused(IEingabeCheck& check, const TDataSet& clubDB, const TKarteiTable& teilnDB);
