// Class types of a competition or archive, numbered from 1.
#pragma once

#include "data/schema/TableUpgrade.h"

// Returns the class types; type n is at index n - 1. Opens the table, and throws if it can't be
// read.
QStringList ReadKatTypList(TKarteiTable& katTypDB);

// Upgrades the class table `katName` of an older version, where types began at 0, not 1. If all
// types are 0, they weren't in use, and are cleared. Fills the table "<katName>Typ" with the
// default types.
void UpgradeKatAndKatTypen(TTableUpgrade& step, const QString& katName,
                           const TTableUpgrade::TCreateTable& createKat,
                           const TTableUpgrade::TInitRec& initKat);
