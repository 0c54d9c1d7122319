// Tables of the runner and club archive: layouts, creators and the defaults of new records, as
// OLTables.h has them, and a whole new archive.
#pragma once

#include "data/schema/OLTables.h"

// The data version of archives.
inline constexpr char ArchivDBVersion[] = "V120AC";

void CreateArWKCfgDB(const QString& wkVerz, const QString& tableName); // with its one record
void CreateArTeilnDB(const QString& wkVerz, const QString& tableName);
void CreateArKatDB(const QString& wkVerz, const QString& tableName);
void CreateArAdressDB(const QString& wkVerz, const QString& tableName);
void CreateArClubDB(const QString& wkVerz, const QString& tableName);
void CreateArKatTypDB(const QString& wkVerz, const QString& tableName);

void InitArTeilnRec(TDataSet& table);
void InitArKatRec(TDataSet& table);
inline void InitArClubRec(TDataSet&) {}

// All six tables in the folder, which is made when it is missing. A failure is told and ends in
// EAbort. The class types are filled by the caller: InitKatTypDB.
void CreateNeuesArchiv(const QString& wkVerz);
