// The class types of a competition or an archive, which are numbered from 1. InitKatTypDB in
// OLTables.h makes those of a new one.
#pragma once

#include "data/schema/TableUpgrade.h"

// Their names, type n at place n - 1. Opens the table, and raises where that can't be read.
QStringList ReadKatTypList(TKarteiTable& katTypDB);

// Gives the classes of an older version the present layout and the present types, which are in the
// table "<katName>Typ". There they counted from 0, and where nobody used them there are none now.
void UpgradeKatTypen(TTableUpgrade& step, const QString& katName,
                     const TTableUpgrade::TCreateTable& createKat,
                     const TTableUpgrade::TInitRec& initKat);
