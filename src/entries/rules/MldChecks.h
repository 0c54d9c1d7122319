// The checks before teams, classes and clubs are saved or deleted.
//
// The table's current record is the one that is being edited or is to be deleted. Other records are
// read as all PCs have stored them.
//
// Two kinds of teams are special. Teams of club 0 are vacant places and pay nothing. A team for
// additional cards (IsZusatzTeam) has a club and class of its own, and belongs to the team with the
// same start number. Users can't change it. The team to which it belongs keeps its start number and
// can't be deleted.
#pragma once

#include "data/competition/QVWKDaten.h"
#include "data/schema/OLTables.h"
#include "data/schema/QVTables.h"
#include "entries/rules/Startgeld.h"
#include "framework/work/EingabeCheck.h"
#include "tables/engine/KarteiTable.h"

// Returns a number as it was before the record was edited. -1 if the record is new or the field was
// empty.
int FormerNr(const TDataSet& table, const QString& field);

// --- Teams ---

bool IsZusatzTeam(const TDataSet& teilnDB);

// Rejects changes to a team for additional cards, and to the start number that it shares with
// another team.
void RejectZusatzTeamChange(IEingabeCheck& check, TKarteiTable& teilnDB);
// If the user has deleted the start number, asks whether to save the team without it.
void ConfirmMissingStartNr(IEingabeCheck& check, const TDataSet& teilnDB);
// Checks all other fields. withStartNr: start numbers are visible. isClubNeu: the club is new and
// is stored together with the team, so it doesn't exist yet.
void CheckTeilnFelder(IEingabeCheck& check, TKarteiTable& teilnDB, const TKarteiTable& katDB,
                      const TKarteiTable& clubDB, bool withStartNr, bool isClubNeu);
// If another PC has taken the start number that was proposed for a new team, assigns the next free
// one.
void ReplaceTakenStartNr(TKarteiTable& teilnDB);
void CheckClubExists(IEingabeCheck& check, const TDataSet& teilnDB, const TKarteiTable& clubDB);
// If the team gets another class, asks for confirmation if the team loses runners by it, has
// results already, or runs another course there. `edited` is the dataset of a runner who is saved
// together with the team, if any.
void ConfirmKatChange(IEingabeCheck& check, const TKarteiTable& teilnDB, const TKarteiTable& katDB,
                      const TQVWKDaten& wk, const TDataSet* edited);
// If a team with runners or payments gets another club, asks for confirmation: usually the user has
// changed the wrong row. teamData describes the runners and payments.
void ConfirmClubChange(IEingabeCheck& check, const QString& teamData);
// If another team of the class has the same name, asks for confirmation, because the results
// couldn't tell the two apart. Teams without a designation aren't checked.
void ConfirmDuplicateTeamName(IEingabeCheck& check, const TKarteiTable& teilnDB);
// If a team with forkings gets another start number, asks for confirmation, because its maps are
// printed for the former number.
void ConfirmStartNrChange(IEingabeCheck& check, const TDataSet& teilnDB, const TQVWKDaten& wk);
void CheckDeleteTeiln(IEingabeCheck& check, TKarteiTable& teilnDB);

// --- Classes ---

// Also used for the archive, whose classes have no legs.
void CheckKatFelder(IEingabeCheck& check, TKarteiTable& katDB, const TKarteiTable& teilnDB);
// Checks the fee of extra runners. Also removes the mark for extra runners from legs that the class
// doesn't have.
void CheckKatStartgeldXtra(IEingabeCheck& check, TDataSet& katDB);
// Returns true if the runners of the class's teams must be adjusted and the user agrees.
bool ConfirmKatLegChange(IEingabeCheck& check, const TDataSet& katDB, const TKarteiTable& teilnDB,
                         const TUrWKDaten& wk);
// If the class gets other fees, asks whether its existing teams have to pay them too. Returns the
// new fees of these teams. Teams that have paid keep their fee.
TNewStartgelder AskNewStartgelder(IEingabeCheck& check, const TDataSet& katDB,
                                  const TKarteiTable& teilnDB, const TZuschlag& zuschlag);
void CheckDeleteKat(IEingabeCheck& check, const TDataSet& katDB, const TKarteiTable& teilnDB);

// --- Clubs ---

void CheckClubFelder(IEingabeCheck& check, TKarteiTable& clubDB, const TKarteiTable& teilnDB);
void CheckDeleteClub(IEingabeCheck& check, const TDataSet& clubDB, const TKarteiTable& teilnDB);
// These two are also used for the archive, which needs no club for vacant places.
void CheckClubNrAndName(IEingabeCheck& check, TKarteiTable& clubDB, const TKarteiTable& teilnDB);
void CheckClubUnused(IEingabeCheck& check, const TDataSet& clubDB, const TKarteiTable& teilnDB);
