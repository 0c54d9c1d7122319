// The tables of the runner and club archive: layouts, functions that create them, and default
// values of new records.
#pragma once

#include "data/schema/OLTables.h"

inline constexpr char ArchivDBVersion[] = "V120AC";

void CreateArWKCfgDB(const QString& wkVerz, const QString& tableName); // with its single record
void CreateArTeilnDB(const QString& wkVerz, const QString& tableName);
void CreateArKatDB(const QString& wkVerz, const QString& tableName);
void CreateArAdressDB(const QString& wkVerz, const QString& tableName);
void CreateArClubDB(const QString& wkVerz, const QString& tableName);
void CreateArKatTypDB(const QString& wkVerz, const QString& tableName);

void InitArTeilnRec(TDataSet& table);
void InitArKatRec(TDataSet& table);
inline void InitArClubRec(TDataSet&) {}

// Creates all six tables, and the folder if it is missing. If that fails, tells the user and throws
// EAbort. The caller must fill the class types with InitKatTypDB().
void CreateNeuesArchiv(const QString& wkVerz);
