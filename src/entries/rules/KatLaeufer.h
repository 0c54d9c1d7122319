// What it costs when teams get the legs of another class, or fewer legs in theirs.
#pragma once

#include "data/rules/Verluste.h"
#include "tables/engine/KarteiTable.h"

// The runners whom TStaffelTables::AdjustLaeufer would delete: katDB stands on the class, which may
// be being edited.
TVerluste KatLaeuferVerluste(const TUrWKDaten& wk, const TDataSet& katDB,
                             const std::function<bool(int team)>& teams);

// All teams that have this class now.
std::function<bool(int team)> StaffelnOf(const TKarteiTable& teilnDB, int katNr);
