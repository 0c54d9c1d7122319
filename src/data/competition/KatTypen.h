// The class types of a competition or archive, numbered from 1.
#pragma once

#include "data/schema/TableUpgrade.h"

// Returns the class types; type n is at index n - 1. Opens the table, and throws if it can't be
// read.
QStringList ReadKatTypList(TKarteiTable& katTypDB);

// Converts the class table `katName` of an older version and its class types in "<katName>Typ",
// whose numbers began with 0. If no class used these types, the classes have no type afterwards.
void UpgradeKatAndKatTypen(TTableUpgrade& step, const QString& katName,
                           const TTableUpgrade::TCreateTable& createKat,
                           const TTableUpgrade::TInitRec& initKat);
