// The tables that all orienteering programs share. Create…DB creates them, and Init…Rec sets
// default values of new records (TableLayout.h).
#pragma once

#include "data/schema/TableLayout.h"

constexpr int BckClubNr = 1000000;  // the club of additional chips; ordinary clubs stay below
constexpr int VakantClubNr = 0;     // the club of vacant start places
constexpr int ReserveKatNr = 11000; // the class of reserve and additional-chip teams

// --- Competition and archive alike ---

void CreateKatTypTable(const QString& folder, const QString& tableName);
void CreateAdressTable(const QString& folder, const QString& tableName);
void CreateClubTable(const QString& folder, const QString& tableName, bool isArchiv);
void InitClubSGFelder(TDataSet& clubDB, bool isArchiv);

// Fills a new class-type table with the translated types.
void InitKatTypDB(TKarteiTable& table);

// --- Competition ---

void CreateKatTypDB(const QString& wkVerz, const QString& tableName);
void CreateAdressDB(const QString& wkVerz, const QString& tableName);
void CreateClubDB(const QString& wkVerz, const QString& tableName);
void CreateChipDB(const QString& wkVerz, const QString& tableName, bool isLogDB);
void CreateRealChipDB(const QString& wkVerz, const QString& tableName); // read cards of runners
void CreateChipLogDB(const QString& wkVerz, const QString& tableName);
void CreateSIStationDB(const QString& wkVerz, const QString& tableName);
void CreateSIPunchDB(const QString& wkVerz, const QString& tableName);
void CreatePunchLogDB(const QString& wkVerz, const QString& tableName);
void CreatePosbesDB(const QString& wkVerz, const QString& tableName);
void CreatePosReservDB(const QString& wkVerz, const QString& tableName);
void CreateFinishLogDB(const QString& wkVerz, const QString& tableName);

inline void InitKatTypRec(TDataSet&) {}
inline void InitAdressRec(TDataSet&) {}
inline void InitChipRec(TDataSet&) {}
inline void InitPosReservRec(TDataSet&) {}
void InitClubRec(TDataSet& table);
void InitSIStationRec(TDataSet& table);
void InitSIPunchRec(TDataSet& table);
void InitPunchLogRec(TDataSet& table);
void InitPosbesRec(TDataSet& table);
void InitFinishLogRec(TDataSet& table);
