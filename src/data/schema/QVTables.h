// The tables that only relay competitions have (others: OLTables.h), and the creation of a new
// competition.
#pragma once

#include "data/schema/OLTables.h"

constexpr int MaxLegs = 10;

void CreateWKCfgDB(const QString& wkVerz, const QString& tableName); // with its single record
QVariant GetWKCfgDefault(const QString& fieldName); // the value in a new competition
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

// Creates all tables, and the folder if it is missing. If that fails, tells the user and throws
// EAbort. The caller must fill the class types with InitKatTypDB().
void CreateNeuenWK(const QString& wkVerz);
