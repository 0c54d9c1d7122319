// Creates and inspects folders of competitions and archives without opening them.
#pragma once

#include "framework/basics/WKZeit.h"
#include "tables/memory/MemTable.h"

#include <span>

class TKarteiTable;

struct TNewWKTable {
    const char* Name;
    void (*Create)(const QString& wkVerz, const QString& tableName);
};
// Creates the tables, and the folder if it is missing. If that fails, tells the user and throws
// EAbort.
void CreateWKFolder(const QString& wkVerz, std::span<const TNewWKTable> tables);

// Describes the folder that TidyAndTestWKOfApp() last inspected. Don't use it for the open
// competition, since the user may have looked at another folder.
struct TWKSummary {
    QString Bez;
    QDateTime NzDatum;
    TWKZeit Nullzeit;
    int EtappenAnz = -1; // -1: the kind of competition has no stages
    QString Verz;
};
const TWKSummary& LastInspectedWK();

// What a folder holds, as seen by an application: "QV" for relay competitions, "AM" for archives.
enum TWKContent { wiNothing, wiThisApp, wiOtherApp, wiUnreadable };
// Returns whether the folder has the application's tables, even if its settings are missing or
// damaged.
bool HasTablesOfApp(const QString& wkVerz, const QString& wkApp);
// Returns whether the settings record is undamaged and belongs to a competition or archive.
bool AreSettingsSound(TKarteiTable& wkCfg);
// Returns what the folder holds. First undoes an upgrade that was interrupted while it moved the
// settings table. With `keepQuiet` no message is shown.
TWKContent TidyAndInspectWKFolder(const QString& wkVerz, const QString& wkApp, bool keepQuiet);
bool TidyAndTestWKOfApp(const QString& wkVerz, const QString& wkApp, bool keepQuiet);

// Opens memDB, and fills it with the competitions or archives of a data folder. memDB must have the
// fields WKOrdner (folder), WKBez, WKNzDatum, WKNullzeit (text) and WKIstEtappenAnz. If the
// settings can't be read, WKBez is the folder's name.
void ReadWKList(const QString& datenVerz, const QString& wkApp, TMemTable& memDB);

// Text files beside the tables, with settings that all PCs share:
// - the services that deliver the radio punches
// - the columns of the intermediate results
// - what imports remember of the teams (imports/LastImportLines.h)
// - "Laeufer.txt", which only older competitions have
constexpr auto WebPunchIni = "SpClientIP.ini";
constexpr auto LastLinesFile = "Importe.txt";
constexpr const char* WKIniFiles[]{WebPunchIni, "SpResult.ini", LastLinesFile, "Laeufer.txt"};

// Returns the folder with the competition's logs. It is always on this PC.
QString GetLogVerzName(const QString& wkVerz);
QString GetLogVerzName(const QString& wkVerz, bool isRemote);
// Removes all empty log folders but that of the given competition.
void RemoveObsoleteLogVerz(const QString& nichtDasWKVerz);
