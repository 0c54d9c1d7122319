// What it costs when teams get the legs of another class, or fewer legs in theirs.
#pragma once

#include "data/rules/Verluste.h"
#include "tables/engine/KarteiTable.h"

#include <set>

// The runners whom TStaffelTables::AdjustLaeufer would delete: katDB stands on the class, which may
// be being edited.
TVerluste KatLaeuferVerluste(const TUrWKDaten& wk, const TDataSet& katDB,
                             const std::function<bool(int team)>& teams);

QString KatStartText(const QVariant& katNr, const TKarteiTable& katDB); // "H21 10:00:00"
// Before teams with results get another class: how many they are, and both starts; translated.
// Empty without any.
QString ErgebnisseText(int staffeln, const QVariant& katNrVon, const QVariant& katNrNach,
                       const TKarteiTable& katDB);

// A class whose last team has left it plans no vacant places any more: the next draw would make
// them. Never raises.
void LeereKategorie(const TKarteiTable& katDB, const TKarteiTable& teilnDB, int katNr);

// All teams that have this class now.
std::set<int> IdNrsOf(const TKarteiTable& teilnDB, int katNr);
std::function<bool(int team)> StaffelnOf(const TKarteiTable& teilnDB, int katNr);
