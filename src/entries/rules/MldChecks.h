// Checks the current team, class or club of a table before it is saved or deleted.
//
// Teams of club 0 are vacant places, and pay nothing.
//
// A team for additional cards (IsZusatzChipTeam) holds the second cards of a normal team, and has
// the same bib number. Users can't change a team for additional cards. As long as it exists, they
// can't delete the normal team or change its bib number.
#pragma once

#include "data/competition/QVWKDaten.h"
#include "data/schema/OLTables.h"
#include "data/schema/QVTables.h"
#include "entries/rules/Startgeld.h"
#include "framework/work/EingabeCheck.h"
#include "tables/engine/KarteiTable.h"

// Returns the field's number before the edit, or -1 if the record is new or the field was empty.
int FormerNr(const TDataSet& table, const QString& field);

// --- Teams ---

bool IsZusatzChipTeam(const TDataSet& teilnDB);

// Rejects any change to a team that only holds another team's additional cards. If the current team
// has additional cards itself, rejects a new bib number.
void RejectEditOfZusatzChipTeam(IEingabeCheck& check, TKarteiTable& teilnDB);
// If the user has deleted the bib number, asks whether to save the team without it.
void CheckAndConfirmMissingStartNr(IEingabeCheck& check, const TDataSet& teilnDB);
// Checks class, club, fee and bib number, and clears the fee of a vacant place. Set checksStartNr
// if bib numbers are visible, and isClubNeu if a new club is stored with the team.
void CheckTeilnAndClearVakantFee(IEingabeCheck& check, TKarteiTable& teilnDB,
                                 const TKarteiTable& katDB, const TKarteiTable& clubDB,
                                 bool checksStartNr, bool isClubNeu);
// If another PC has taken the bib number proposed for a new team, assigns the next free one.
void ReplaceTakenStartNr(TKarteiTable& teilnDB);
void CheckClubExists(IEingabeCheck& check, const TDataSet& teilnDB, const TKarteiTable& clubDB);
// Asks for confirmation of a new class if the team has results, loses runners, or runs another
// course there. `edited` is the runner saved with the team, if any.
void ConfirmKatChange(IEingabeCheck& check, const TKarteiTable& teilnDB, const TKarteiTable& katDB,
                      const TQVWKDaten& wk, const TDataSet* edited);
// Asks for confirmation if a team with runners or payments (`teamData`) gets another club, since
// the user may have changed the wrong row.
void ConfirmClubChange(IEingabeCheck& check, const QString& teamData);
// Asks for confirmation if another team of the class has the same name, since results would show
// both alike.
void ConfirmDuplicateTeamName(IEingabeCheck& check, const TKarteiTable& teilnDB);
// Asks for confirmation if a team with forkings gets another bib number, since its printed maps
// have the former one.
void ConfirmStartNrChange(IEingabeCheck& check, const TDataSet& teilnDB, const TQVWKDaten& wk);
void CheckDeleteTeiln(IEingabeCheck& check, TKarteiTable& teilnDB);

// --- Classes ---

// Checks the fields of a class, also in the archive, whose classes have no legs.
void CheckKatFelder(IEingabeCheck& check, TKarteiTable& katDB, const TKarteiTable& teilnDB);
// Checks the fee of extra runners. Deletes the setting for extra runners on legs that the class
// doesn't have.
void CheckConfirmAndCompleteXtra(IEingabeCheck& check, TDataSet& katDB);
// Returns whether the class gets more or fewer legs or extra runners, and has teams.
bool MustAdjustTeams(const TDataSet& katDB, const TKarteiTable& teilnDB);
// Asks whether to add and delete runners in the teams of the class, since its legs have changed.
void ConfirmAdjustTeams(IEingabeCheck& check, const TDataSet& katDB, const TKarteiTable& teilnDB,
                        const TUrWKDaten& wk);
// If the class gets other fees, asks whether its teams have to pay them too, and returns the teams'
// new fees. Teams that have paid keep theirs.
TNewStartgelder NewStartgelderIfConfirmed(IEingabeCheck& check, const TDataSet& katDB,
                                          const TKarteiTable& teilnDB, const TZuschlag& zuschlag);
void CheckDeleteKat(IEingabeCheck& check, const TDataSet& katDB, const TKarteiTable& teilnDB);

// --- Clubs ---

void CheckAndConfirmClub(IEingabeCheck& check, TKarteiTable& clubDB, const TKarteiTable& teilnDB);
void CheckDeleteClub(IEingabeCheck& check, const TDataSet& clubDB, const TKarteiTable& teilnDB);
// These two functions also check clubs of the archive.
void CheckClubNrAndName(IEingabeCheck& check, TKarteiTable& clubDB, const TKarteiTable& teilnDB);
void CheckClubUnused(IEingabeCheck& check, const TDataSet& clubDB, const TKarteiTable& teilnDB);
