// What has to be right before a course, a control, the courses of a class or a replacement control
// are stored. Each check is for the record that its first table edits; the others stay where they
// are.
#pragma once

#include "courses/rules/BahnDefs.h"
#include "data/competition/WKDatenAllg.h"
#include "framework/work/EingabeCheck.h"
#include "tables/engine/KarteiTable.h"

// --- Courses and controls ---

// No class has it, also not for a leg beyond its last one.
bool IsBahnUnused(int bahnNr, TDataSet& katDB);
// Codes below 10 are those of starts, the others those of control lists.
bool IsCodeNrUnused(int codeNr, TDataSet& bahnenDB, TDataSet& bahnTeilDB);

// A course in simple mode gets its one part.
void CheckBahn(IEingabeCheck& check, TKarteiTable& bahnenDB, TDataSet& katDB);
// When the course gets fewer variants or parts, or another mode, and loses control lists by it.
void ConfirmTeilLoss(IEingabeCheck& check, const TDataSet& bahnenDB, const TUrWKDaten& wk);
// Cards that are read already may be judged otherwise by what is changed in the course or its part:
// it is more than a name, a length or a climb.
bool NeedsChipRecheck(const TDataSet& table);
void CheckDeleteBahn(IEingabeCheck& check, int bahnNr, TDataSet& katDB);
void CheckPosten(IEingabeCheck& check, TKarteiTable& posBesDB, TDataSet& bahnenDB,
                 TDataSet& bahnTeilDB);
void CheckDeletePosten(IEingabeCheck& check, int codeNr, TDataSet& bahnenDB, TDataSet& bahnTeilDB);

// --- The courses of a class ---

// The courses of its legs after that one was chosen for the first. Where all had the same, perhaps
// because it was chosen like this, all get another one together.
QList<int> CopyFirstBahnToLegs(QList<int> bahnNrs, const TBahnDef& first);
void CheckKatBahnen(IEingabeCheck& check, const TDataSet& katDB, const TBahnDefs& bahnen);

// --- Printed maps ---

// When a leg gets another course, and printed maps are wrong because of it; the question names
// them.
void ConfirmWrongMaps(IEingabeCheck& check, const TDataSet& katDB, const TUrWKDaten& wk);
// The same question before the controls of a part are stored; empty without any.
QString WrongMapsQuestion(const TDataSet& bahnTeilDB, const TUrWKDaten& wk);

// --- Replacement controls ---

// False when one of the two codes is in another pair too, which is allowed.
bool CheckPosReserv(IEingabeCheck& check, TKarteiTable& posReservDB, TDataSet& posBesDB);
// What is doubtful about the pair that the table stands on; native texts.
QStringList GetPosReservFindings(TKarteiTable& posReservDB, TDataSet& posBesDB);
