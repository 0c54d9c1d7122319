// The rules by which teams, classes and clubs are saved and deleted.
//
// The table stands on the record that is being edited or is to be deleted. Other records count as
// all PCs have stored them.
//
// Two kinds of teams are special. Those of club 0 are vacant places and pay nothing. A team of the
// club and class of additional chips (IsZusatzTeam) belongs to the team with the same start number:
// nobody may change it, and that team keeps its number and can't be deleted.
#pragma once

#include "data/competition/QVWKDaten.h"
#include "data/schema/OLTables.h"
#include "data/schema/QVTables.h"
#include "entries/rules/Startgeld.h"
#include "framework/work/EingabeCheck.h"
#include "tables/engine/KarteiTable.h"

// A number of the record before it was edited: -1 in a new one, and for what was empty.
int FormerNr(const TDataSet& table, const QString& field);

// --- Teams ---

bool IsZusatzTeam(const TDataSet& teilnDB);

// Nobody changes an additional-chip team, or the start number that it shares.
void RejectZusatzTeamChange(IEingabeCheck& check, TKarteiTable& teilnDB);
// When the team's number was taken out; a new one has been proposed one.
void ConfirmMissingStartNr(IEingabeCheck& check, const TDataSet& teilnDB);
// Everything else. withStartNr: people see start numbers. A new club is stored with the team, so it
// needn't exist yet.
void CheckTeilnFelder(IEingabeCheck& check, TKarteiTable& teilnDB, const TKarteiTable& katDB,
                      const TKarteiTable& clubDB, bool withStartNr, bool isClubNeu);
// For the number that a new team was proposed: another PC may have taken it since.
void ReplaceTakenStartNr(TKarteiTable& teilnDB);
void CheckClubExists(IEingabeCheck& check, const TDataSet& teilnDB, const TKarteiTable& clubDB);
// When the team gets another class, and loses runners by it, has results already or runs another
// course there. edited stands on the runner who is saved with it, if any.
void ConfirmKatChange(IEingabeCheck& check, const TKarteiTable& teilnDB, const TKarteiTable& katDB,
                      const TQVWKDaten& wk, const TDataSet* edited);
// When a team gets another club and has runners or payments: mostly the row beside it was meant.
void ConfirmClubChange(IEingabeCheck& check, const QString& its);
// When another team of its class has the name that it gets: in the results nobody could tell the
// two apart. Clubs that give their teams no names do without.
void ConfirmDuplicateTeamName(IEingabeCheck& check, const TKarteiTable& teilnDB);
// When a team with forks gets another number: maps are printed for the former one.
void ConfirmStartNrChange(IEingabeCheck& check, const TDataSet& teilnDB, const TQVWKDaten& wk);
void CheckDeleteTeiln(IEingabeCheck& check, TKarteiTable& teilnDB);

// --- Classes ---

// Also for the archive, whose classes have no legs.
void CheckKatFelder(IEingabeCheck& check, TKarteiTable& katDB, const TKarteiTable& teilnDB);
// Also clears the extra runners of legs that the class doesn't have.
void CheckKatStartgeldXtra(IEingabeCheck& check, TDataSet& katDB);
// True when the runners of its teams have to follow, and the user agrees.
bool ConfirmKatLegChange(IEingabeCheck& check, const TDataSet& katDB, const TKarteiTable& teilnDB,
                         const TUrWKDaten& wk);
// When it gets another fee: the new ones of its teams, if people want them. Who has paid keeps his.
TNewStartgelder AskNewStartgelder(IEingabeCheck& check, const TDataSet& katDB,
                                  const TKarteiTable& teilnDB, const TZuschlag& zuschlag);
void CheckDeleteKat(IEingabeCheck& check, const TDataSet& katDB, const TKarteiTable& teilnDB);

// --- Clubs ---

void CheckClubFelder(IEingabeCheck& check, TKarteiTable& clubDB, const TKarteiTable& teilnDB);
void CheckDeleteClub(IEingabeCheck& check, const TDataSet& clubDB, const TKarteiTable& teilnDB);
// What of these two holds for the archive too, which needs no club for vacant places.
void CheckClubNrAndName(IEingabeCheck& check, TKarteiTable& clubDB, const TKarteiTable& teilnDB);
void CheckClubUnused(IEingabeCheck& check, const TDataSet& clubDB, const TKarteiTable& teilnDB);
