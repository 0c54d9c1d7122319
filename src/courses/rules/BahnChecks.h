// Checks before a course, a control, the courses of a class or a replacement control are stored.
// Each function checks the record that is being edited in its first table, and leaves the current
// records of the other tables as they are.
#pragma once

#include "courses/rules/BahnDefs.h"
#include "data/competition/WKDatenAllg.h"
#include "framework/work/EingabeCheck.h"
#include "tables/engine/KarteiTable.h"

// --- Courses and controls ---

// Returns whether no class has the course, not even for a leg beyond its last one.
bool IsBahnUnused(int bahnNr, TDataSet& katDB);
// Returns whether no course uses the code: codes below 10 as its start, the others in its control
// lists.
bool IsCodeNrUnused(int codeNr, TDataSet& bahnenDB, TDataSet& bahnTeilDB);

// Also sets the number of parts to 1 if the course is in simple mode.
void CheckBahn(IEingabeCheck& check, TKarteiTable& bahnenDB, TDataSet& katDB);
// Asks before control lists are deleted because the course gets fewer variants or parts, or another
// mode.
void ConfirmTeilLoss(IEingabeCheck& check, const TDataSet& bahnenDB, const TUrWKDaten& wk);
// Returns whether more than a name, length or climb has changed in the edited course or part. Cards
// that were already read must be checked again then.
bool NeedsChipRecheck(const TDataSet& table);
void CheckDeleteBahn(IEingabeCheck& check, int bahnNr, TDataSet& katDB);
void CheckPosten(IEingabeCheck& check, TKarteiTable& posBesDB, TDataSet& bahnenDB,
                 TDataSet& bahnTeilDB);
void CheckDeletePosten(IEingabeCheck& check, int codeNr, TDataSet& bahnenDB, TDataSet& bahnTeilDB);

// --- The courses of a class ---

// Returns the courses of a class's legs after `first` was chosen for leg 1. All legs get this
// course if they all had the same one before, or if it has a variant for each leg. A course in
// simple mode also goes to legs without a course.
QList<int> CopyFirstBahnToLegs(QList<int> bahnNrs, const TBahnDef& chosen);
void CheckKatBahnen(IEingabeCheck& check, const TDataSet& katDB, const TBahnDefs& bahnen);

// --- Printed maps ---

// If a leg gets another course, asks before runners' printed maps become wrong. The question names
// the runners.
void ConfirmWrongMaps(IEingabeCheck& check, const TDataSet& katDB, const TUrWKDaten& wk);
// Returns the same question for the part being edited in bahnTeilDB; empty if no map becomes wrong.
QString WrongMapsQuestion(const TDataSet& bahnTeilDB, const TUrWKDaten& wk);

// --- Replacement controls ---

// Returns false if one of the two codes is in another pair too. That is allowed.
bool CheckPosReserv(IEingabeCheck& check, TKarteiTable& posReservDB, TDataSet& posBesDB);
// Returns native warnings about the current pair of posReservDB.
QStringList GetPosReservFindings(TKarteiTable& posReservDB, TDataSet& posBesDB);
