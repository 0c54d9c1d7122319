// Checks the current course, control or class of a table before it is stored.
#pragma once

#include "courses/rules/BahnDefs.h"
#include "data/competition/WKDatenAllg.h"
#include "framework/work/EingabeCheck.h"
#include "tables/engine/KarteiTable.h"

// --- Courses and controls ---

// Also checks the fields of legs that a class doesn't have.
bool IsBahnUnused(int bahnNr, TDataSet& katDB);
// Returns whether no course uses the code. If the code is below 10, checks only the start stations
// of the courses, otherwise only their controls.
bool IsCodeNrUnused(int codeNr, TDataSet& bahnenDB, TDataSet& bahnTeilDB);

// In simple mode, also sets the number of parts to 1.
void CheckAndCompleteBahn(IEingabeCheck& check, TKarteiTable& bahnenDB, TDataSet& katDB);
// Asks for confirmation if the user's change of the course deletes control lists of parts or
// variants.
void ConfirmTeilLoss(IEingabeCheck& check, const TDataSet& bahnenDB, const TUrWKDaten& wk);
// Returns whether more than a name, length or climb has changed.
bool NeedsChipRecheck(const TDataSet& table);
void CheckDeleteBahn(IEingabeCheck& check, int bahnNr, TDataSet& katDB);
void CheckPosten(IEingabeCheck& check, TKarteiTable& posBesDB, TDataSet& bahnenDB,
                 TDataSet& bahnTeilDB);
void CheckDeletePosten(IEingabeCheck& check, int codeNr, TDataSet& bahnenDB, TDataSet& bahnTeilDB);

// --- The courses of a class ---

// Returns the courses of a class's legs after `chosen` was set for leg 1. If all legs had the same
// course, or `chosen` has as many variants as the class has legs, all legs get `chosen`. Otherwise,
// in simple mode, legs without a course get `chosen`.
QList<int> BahnNrsAfterFirstLegChange(QList<int> bahnNrs, const TBahnDef& chosen);
void CheckAndConfirmKatBahnen(IEingabeCheck& check, const TDataSet& katDB, const TBahnDefs& bahnen);

// --- Printed maps ---

// Asks before a leg's new course makes printed maps wrong.
void ConfirmWrongMaps(IEingabeCheck& check, const TDataSet& katDB, const TUrWKDaten& wk);
// Returns a question if the part being edited makes printed maps wrong, otherwise an empty text.
QString WrongMapsQuestion(const TDataSet& bahnTeilDB, const TUrWKDaten& wk);

// --- Replacement controls ---

// Checks the spare control being edited. If it is also an ordinary control, asks for confirmation.
// Returns false if another record has the same control or spare control: then show a warning.
bool ConfirmPosReservAndTestUnique(IEingabeCheck& check, TKarteiTable& posReservDB,
                                   TDataSet& posBesDB);
// Returns warnings about the current record of posReservDB, in German.
QStringList CurrentPosReservFindings(TKarteiTable& posReservDB, TDataSet& posBesDB);
