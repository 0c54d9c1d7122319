// Folders of competitions and archives, made or looked at without opening them.
#pragma once

#include "framework/basics/WKZeit.h"
#include "tables/memory/MemTable.h"

#include <span>

class TKarteiTable;

struct TNewWKTable {
    const char* Name;
    void (*Create)(const QString& wkVerz, const QString& tableName);
};
// Makes the tables in the folder, and that too when it is missing. A failure is told and ends in
// EAbort.
void CreateWKFolder(const QString& wkVerz, std::span<const TNewWKTable> tables);

// The folder that IsWKOfApp last looked at. Only the windows where people choose a competition or
// an archive read it, since a cancelled choice changes it too.
struct TWKSummary {
    QString Bez;
    QDateTime NzDatum;
    TWKZeit Nullzeit;
    int EtappenAnz = -1; // -1: the kind of competition has no stages
    QString Verz;
};
const TWKSummary& LastInspectedWK();

// What the folder holds, for an application: "QV" relay competitions, "AM" archives. Where an
// upgrade stopped with the settings out of their place, it is taken back first.
enum TWKContent { wiNothing, wiThisApp, wiOtherApp, wiUnreadable };
// The folder has the tables of that application, whatever became of the settings.
bool HasTablesOfApp(const QString& wkVerz, const QString& wkApp);
// The record is as it was stored, and says that it is of a competition or an archive.
bool AreSettingsSound(TKarteiTable& wkCfg);
TWKContent InspectWKFolder(const QString& wkVerz, const QString& wkApp, bool keepQuiet);
// Whether it is one of the application's own.
bool IsWKOfApp(const QString& wkVerz, const QString& wkApp, bool keepQuiet);

// The competitions or archives in a data folder, one record each: WKOrdner (name of the folder),
// WKBez, WKNzDatum, WKNullzeit (text), WKIstEtappenAnz. Those whose settings can't be read are
// there too, under the name of their folder. The table has these fields and is open afterwards.
void ReadWKList(const QString& datenVerz, const QString& wkApp, TMemTable& memDB);

// Settings of a competition for all PCs, which lie in its folder beside the tables: the services
// that bring its radio punches, the columns of its intermediate results, and what imports
// remember of its teams (imports/LastImportLines.h). That goes with the teams. "Laeufer.txt" lies
// only in older ones.
constexpr auto WebPunchIni = "SpClientIP.ini";
constexpr auto LastLinesFile = "Importe.txt";
constexpr const char* WKIniFiles[]{WebPunchIni, "SpResult.ini", LastLinesFile, "Laeufer.txt"};

// Where the logs of a competition lie: on this PC, whatever disk the competition is on.
QString GetLogVerzName(const QString& wkVerz);
QString GetLogVerzName(const QString& wkVerz, bool isRemote);
// Removes empty log folders except that of the given competition.
void RemoveObsoleteLogVerz(const QString& nichtDasWKVerz);
