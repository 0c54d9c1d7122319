#include "data/competition/WKFolders.h"

#include "base/Abort.h"
#include "data/competition/LogVerzWKs.h"
#include "data/competition/WKMount.h"
#include "data/schema/FieldNames.h"
#include "data/schema/TableUpgrade.h"
#include "framework/basics/AllgemeinFiles.h"
#include "framework/config/QVAppCfg.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "framework/tabledb/DBErrors.h"
#include "framework/tabledb/DBTables.h"
#include "platform/files/Files.h"
#include "tables/engine/KarteiSession.h"
#include "tables/engine/SharedFiles.h"

#include <QDir>
#include <QScopeGuard>

void CreateWKFolder(const QString& wkVerz, std::span<const TNewWKTable> tables) {
    CheckMount(wkVerz);
    if (!QDir().mkpath(wkVerz)) ShowFehlerAbort(nullptr, "Ordner kann nicht erstellt werden");
    QString name;
    try {
        // Flushes the files only once at the end. After a power cut, a half-created competition is
        // no loss.
        TKarteiSession& session = GetDefaultSession();
        const bool isFlushed = session.ForceBufferFlush();
        const auto flushAgain = qScopeGuard([&] { session.SetForceBufferFlush(isFlushed); });
        session.SetForceBufferFlush(false);
        QStringList files;
        for (const TNewWKTable& table : tables) {
            name = table.Name;
            table.Create(wkVerz, name);
            files << TableFiles(wkVerz, name);
        }
        if (isFlushed) FlushFiles(files);
    } catch (const EDatabaseError& error) {
        ShowDatabaseError(nullptr, error, name);
        Abort();
    }
}

// --- What a folder holds ---

static TWKSummary wkGlob;

const TWKSummary& LastInspectedWK() {
    return wkGlob;
}

// Returns whether the folder has a settings table. If the table is missing after a crash during a
// repair, the engine first restores it from its journal.
static bool HasWKCfgTable(const QString& folder) {
    if (QFileInfo::exists(PathAsOnDisk(WithSlash(folder) + "WKCfg.Dat"))) return true;
    if (!QFileInfo::exists(PathAsOnDisk(WithSlash(folder) + "tessari.znlc.jnl"))) return false;
    try {
        return TKarteiTable(folder, "WKCfg").Exists();
    } catch (const EDatabaseError&) {
        return false;
    }
}

// Keeps lock files that another PC still uses.
static void DeleteStaleLockFiles(const QString& folder) {
    for (const char* name : {"tessari.znlc", "kartei.lck"}) {
        DeleteUnusedFile(WithSlash(folder) + name);
    }
}

// Undoes the copying or restoring of a competition if the program was killed meanwhile.
static void RestoreOrDeleteInterruptedCopy(const QString& wkVerz) {
    if (!TUpgradeLock::HasLeftovers(wkVerz)) return;
    for (const QString& verz : {wkVerz, GetLogVerzName(wkVerz)}) {
        TUpgradeLock::RestoreOrDeleteLeftovers(verz);
        QDir().rmdir(verz); // removes only an empty folder
    }
}

static TWKSummary ReadWKSummary(TDataSet& wkCfg, const QString& folder) {
    const QString app = wkCfg.FieldByName(WKCfg::WKApp).AsString();
    TWKSummary glob;
    glob.Bez = wkCfg.FieldByName(WKCfg::WKBez).AsString();
    glob.Verz = folder;
    const auto readZeit = [&](const char* field) {
        glob.Nullzeit.Init(wkCfg.FieldByName(field).AsInteger(), SSMM, 0, true);
    };
    if (app == "AM" || app == "QV") {
        glob.NzDatum = wkCfg.FieldByName(WKCfg::WKNzDatum).AsDateTime();
        if (app == "QV") readZeit("WKNullzeit");
    } else {
        glob.NzDatum = wkCfg.FieldByName("WKNzDatum1").AsDateTime();
        glob.EtappenAnz = wkCfg.FieldByName("WKIstEtappenAnz").AsInteger();
        readZeit("WKNullzeit1");
    }
    return glob;
}

bool HasTablesOfApp(const QString& wkVerz, const QString& wkApp) {
    const QString table = wkApp == "AM" ? ArTeiln::Table : TeilnSt::Table;
    return QFileInfo::exists(PathAsOnDisk(WithSlash(wkVerz) + table + ".dat"));
}

// Checks even the record's hash, since nobody would notice a damaged zero time.
bool AreSettingsSound(TKarteiTable& wkCfg) {
    static const QRegularExpression app("^[A-Z]{2}$"), dbVersion("^V\\d{3}[A-Z]");
    const TField* const fields[]{wkCfg.FindField(WKCfg::WKApp),
                                 wkCfg.FindField(WKCfg::WKDBVersion)};
    return !wkCfg.IsEmpty() && fields[0] && fields[1] && fields[0]->AsString().contains(app) &&
           fields[1]->AsString().contains(dbVersion) && wkCfg.IsRecordHashValid();
}

TWKContent TidyAndInspectWKFolder(const QString& wkVerz, const QString& wkApp, bool keepQuiet) try {
    if (wkVerz.isEmpty()) wkGlob = {};
    if (!IsFolder(wkVerz)) return wiNothing;
    if (HasLocalLocksOnly(wkVerz)) return wiUnreadable;
    if (TUpgradeLock::IsInterruptedAtSettings(wkVerz)) {
        const TUpgradeLock bringsBackOldTables(wkVerz);
    }
    const bool holdsTables = HasTablesOfApp(wkVerz, "QV") || HasTablesOfApp(wkVerz, "AM");
    if (!HasWKCfgTable(wkVerz)) {
        if (holdsTables) return wiUnreadable;
        DeleteStaleLockFiles(wkVerz);
        RestoreOrDeleteInterruptedCopy(wkVerz);
        return wiNothing;
    }
    TKarteiTable table(wkVerz, "WKCfg");
    if (keepQuiet) {
        table.Open();
    } else {
        OpenTable(table);
    }
    if (holdsTables && !AreSettingsSound(table)) return wiUnreadable;
    wkGlob = ReadWKSummary(table, wkVerz);
    return table.FieldByName(WKCfg::WKApp).AsString() == wkApp ? wiThisApp : wiOtherApp;
} catch (...) {
    return wiUnreadable;
}

bool TidyAndTestWKOfApp(const QString& wkVerz, const QString& wkApp, bool keepQuiet) {
    return TidyAndInspectWKFolder(wkVerz, wkApp, keepQuiet) == wiThisApp;
}

void ReadWKList(const QString& datenVerz, const QString& wkApp, TMemTable& memDB) {
    memDB.Close();
    memDB.EmptyTable();
    memDB.Open();
    if (!IsFolder(datenVerz)) return;
    if (HasLocalLocksOnly(datenVerz)) CheckMount(datenVerz);
    GetDefaultSession().DropConnections(); // an outage may have broken the connections
    DeleteStaleLockFiles(datenVerz);
    const QDir folder(PathAsOnDisk(datenVerz));
    for (const QString& name :
         folder.entryList(QDir::Dirs | QDir::NoDotAndDotDot, QDir::Unsorted)) {
        const QString wkVerz = folder.filePath(name);
        const TWKContent inhalt = TidyAndInspectWKFolder(wkVerz, wkApp, true);
        const bool isUnreadable = inhalt == wiUnreadable && HasTablesOfApp(wkVerz, wkApp);
        if (isUnreadable) {
            wkGlob = {};
            wkGlob.Bez = name.left(50) + " (" + MLText("nicht lesbar") + ')';
        } else if (inhalt != wiThisApp) {
            continue;
        }
        memDB.Append();
        memDB.FieldByName("WKOrdner").SetValue(name);
        memDB.FieldByName("WKBez").SetValue(wkGlob.Bez);
        memDB.FieldByName("WKNzDatum").SetValue(wkGlob.NzDatum);
        memDB.FieldByName("WKNullzeit").SetValue(wkGlob.Nullzeit.RptText().rightJustified(8));
        memDB.FieldByName("WKIstEtappenAnz").SetValue(wkGlob.EtappenAnz);
        memDB.Post();
    }
    // Releases the inspected folders, which would otherwise count as in use.
    GetDefaultSession().DropConnections();
}

// --- Logs ---

static QString FolderNameOf(const QString& path) {
    return QDir(ToForwardSlashes(path)).dirName();
}

QString GetLogVerzName(const QString& wkVerz) {
    return GetLogVerzName(wkVerz, IsNetzwerkLaufwerk(wkVerz));
}

QString GetLogVerzName(const QString& wkVerz, bool isRemote) {
    const QString name = FolderNameOf(wkVerz) + (isRemote ? "_R" : "");
    return WithSlash(AppCfg().GetAppSettingsSubVerz("Logs")) + name + "/";
}

void RemoveObsoleteLogVerz(const QString& nichtDasWKVerz) {
    const QString keep = nichtDasWKVerz.isEmpty() ? QString() : FolderNameOf(nichtDasWKVerz);
    if (keep.isEmpty()) return;
    const QDir logs(AppCfg().GetAppSettingsSubVerz("Logs"));
    for (const QString& name : logs.entryList(QDir::Dirs | QDir::NoDotAndDotDot)) {
        if (name.contains(keep)) continue;
        const QDir folder(logs.filePath(name));
        const auto all = QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot;
        if (folder.entryList(all) == QStringList(LogVerzWKsFile))
            QFile::remove(folder.filePath(LogVerzWKsFile));
        logs.rmdir(name); // removes only an empty folder
    }
}
