// The class types of a competition or archive, numbered from 1.
#pragma once

#include "data/schema/TableUpgrade.h"

// Returns the class types; type n is at index n - 1. Opens the table, and throws if it can't be
// read.
QStringList ReadKatTypList(TKarteiTable& katTypDB);

// Converts the class table `katName` of an older version, and its class types in "<katName>Typ",
// which were numbered from 0. If no class used them, the classes have no type afterwards.
void UpgradeKatTypen(TTableUpgrade& step, const QString& katName,
                     const TTableUpgrade::TCreateTable& createKat,
                     const TTableUpgrade::TInitRec& initKat);
