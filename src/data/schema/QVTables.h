// Tables of a relay competition beside those in OLTables.h, and a whole new competition.
#pragma once

#include "data/schema/OLTables.h"

constexpr int MaxLegs = 10;

void CreateWKCfgDB(const QString& wkVerz, const QString& tableName); // with its one record
QVariant GetWKCfgDefault(const QString& fieldName);                  // that a new competition has
void CreateTeilnDB(const QString& wkVerz, const QString& tableName);
void CreateTeilnStDB(const QString& wkVerz, const QString& tableName);
void CreateKatDB(const QString& wkVerz, const QString& tableName);
void CreateBahnenDB(const QString& wkVerz, const QString& tableName);
void CreateBahnTeilDB(const QString& wkVerz, const QString& tableName);
void CreateSpKatDB(const QString& wkVerz, const QString& tableName);
void CreateSpPunchDB(const QString& wkVerz, const QString& tableName);

void InitTeilnRec(TDataSet& table);
void InitTeilnStRec(TDataSet& table);
void InitKatRec(TDataSet& table);
void InitBahnenRec(TDataSet& table);
void InitBahnTeilRec(TDataSet& table);
void InitSpKatRec(TDataSet& table);
void InitSpPunchRec(TDataSet& table);

// All 17 tables in the folder, which is made when it is missing. A failure is told and ends in
// EAbort. The class types are filled by the caller: InitKatTypDB.
void CreateNeuenWK(const QString& wkVerz);
