/*
 * Records where competitions and archives were last open, and tests, empties or deletes their
 * folders. The two TDataKind constants hold pointers to settings fields, so the same routines
 * serve both kinds. Deletion runs in a fixed order: decide whether the logs are shared, drop the
 * connections, leave the log folder's list, then delete the logs, the program's subfolders, its
 * files, and finally the folder if it is empty. CloseAllTables and the deletions act on the shared
 * default session, so they also affect tables opened elsewhere in the program.
 */
#include "data/competition/DatenVerz.h"

#include "base/Abort.h"
#include "base/FolderAnswer.h"
#include "data/backup/DataFiles.h"
#include "data/competition/LogVerzWKs.h"
#include "data/competition/WKFolders.h"
#include "data/schema/FieldNames.h"
#include "framework/basics/AllgemeinFiles.h"
#include "framework/config/QVAppCfg.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "framework/tabledb/DBEngine.h"
#include "platform/files/Files.h"
#include "tables/engine/KarteiSession.h"
#include "tables/engine/KarteiTable.h"

#include <QDir>
#include <QRegularExpression>

using enum kartei::TKarteiErrorCode;

const TDataKind WettkampfKind{
    "QV",
    {&TAppCfg::aktDatenVerz, &TAppCfg::LastWKVerz},
    {&TAppCfg::LastDatenVerzLokal, &TAppCfg::LastWKVerzLokal},
    {&TAppCfg::LastDatenVerzRemote, &TAppCfg::LastWKVerzRemote},
    "Kein Wettkampf gefunden",
    "Wettkampf konnte nicht ausgewaehlt werden",
    "Wettkampfordner existiert bereits.\\\\nUeberschreiben?",
};
const TDataKind ArchivKind{
    "AM",
    {&TAppCfg::aktArchivDatenVerz, &TAppCfg::LastArchivVerz},
    {&TAppCfg::LastArchivDatenVerzLokal, &TAppCfg::LastArchivVerzLokal},
    {&TAppCfg::LastArchivDatenVerzRemote, &TAppCfg::LastArchivVerzRemote},
    "Kein Archiv gefunden",
    "Archiv konnte nicht ausgewaehlt werden",
    "Archivordner existiert bereits.\\\\nUeberschreiben?",
};

bool TDataKind::IsArchiv() const {
    // Compares addresses, so a TDataKind must be passed by reference: a copy of ArchivKind would
    // count as a competition.
    return this == &ArchivKind;
}

void SaveLastVerz(const TDataKind& art, const QString& datenVerz, const QString& verz) {
    TAppCfg& cfg = AppCfg();
    // For a path on a server, Akt and Remote change while Lokal keeps its values; for a local
    // path, Akt and Lokal change.
    const TDataKind::TVerzSettings& place = IsNetzwerkLaufwerk(verz) ? art.Remote : art.Lokal;
    for (const TDataKind::TVerzSettings* fields : {&art.Akt, &place}) {
        cfg.*fields->DatenVerz = datenVerz;
        cfg.*fields->LastVerz = verz;
    }
    if (!art.IsArchiv()) cfg.PreservesStoredLastWK = false;
    cfg.WriteAppCfgWKVerz();
}

bool TidyAndTestForOtherKind(const TDataKind& art, const QString& verz) {
    const TWKContent inhalt = TidyAndInspectWKFolder(verz, art.WKApp, true);
    // The inspection decides if it recognises either kind. For any other result, the other kind's
    // table is the evidence: when `art` is the archive, an existing file of Teiln::Table makes
    // this return true.
    if (inhalt == wiThisApp || inhalt == wiOtherApp) return inhalt == wiOtherApp;
    const QString otherTable = art.IsArchiv() ? Teiln::Table : ArTeiln::Table;
    return QFileInfo::exists(PathAsOnDisk(WithSlash(verz) + otherTable + ".dat"));
}

void ConfirmChangeOnServer(QWidget* owner, const QString& verz) {
    if (IsNetzwerkLaufwerk(verz) &&
        !FrageNein(owner, "Einstellungen auf dem Server",
                   "Sie sind dabei, Einstellungen zu aendern, die auf einem Netzwerk-Server "
                   "liegen.\\\\nWeiter?")) {
        Abort();
    }
}

// --- Deleting ---

void CloseAllTables() {
    try {
        GetDefaultSession().Close();
    } catch (...) {
        // Ignores the error: the session closes its tables even if an event handler throws.
    }
    OpenDefaultSession();
}

static bool IsInUseError(const EKarteiEngineError& error) {
    static constexpr std::uint16_t codes[]{
        KARTEI_TABLEOPEN,    KARTEI_NEEDEXCLACCESS, KARTEI_LOCKED,
        KARTEI_LOCKREADLOCK, KARTEI_LOCKWRITELOCK,  KARTEI_READLOCK,
        KARTEI_WRITELOCK,    KARTEI_RECLOCKFAILED,  KARTEI_OSEACCES,
    };
    return std::find(std::begin(codes), std::end(codes), error.ErrorCode) != std::end(codes);
}

// Keeps each table open for exclusive use until all are tested, so that nobody opens the
// competition meanwhile.
bool HasOpenTables(const QString& verz) {
    std::vector<std::unique_ptr<TKarteiTable>> tables;
    for (const QString& name : QDir(PathAsOnDisk(verz)).entryList({"*.dat"}, QDir::Files)) {
        auto table = std::make_unique<TKarteiTable>(verz, name);
        table->SetExclusive(true);
        try {
            table->Open();
        } catch (const EKarteiEngineError& error) {
            if (IsInUseError(error)) return true;
        } catch (const EDatabaseError&) {
            // Ignores other errors, since a damaged table isn't in use.
        }
        tables.push_back(std::move(table));
    }
    return false;
}

bool CloseAllTablesAndTestInUse(const QString& verz) {
    // Must come first: otherwise HasOpenTables would also find the program's own tables and report
    // them as in use.
    CloseAllTables();
    return HasOpenTables(verz);
}

QString UnusedRepairVerz(const QString& verz) {
    // The time has a dot, since Windows allows no colon in file names.
    const QString stem =
        WithSlash(verz) + "Reparatur " + QDateTime::currentDateTime().toString("yyyy-MM-dd HH.mm");
    QString path = stem;
    // Tries "... 14.05", then "... 14.05 (2)" and "... 14.05 (3)" if several repairs fall in the
    // same minute. IsFolderMadeByProgram must recognise this pattern, or DeleteWKVerz would leave
    // the folder behind.
    for (int i = 2; QFileInfo::exists(path); ++i) path = stem + " (" + QString::number(i) + ')';
    return path;
}

// Finds tables by their index files, since a damaged table can't be opened.
void DeleteTablesAndIniFiles(const QString& verz) {
    GetDefaultSession().DropConnections();
    for (const QString& index : QDir(PathAsOnDisk(verz)).entryList({"*.idx"}, QDir::Files)) {
        const QString name = QFileInfo(index).completeBaseName();
        for (const char* extension : {".dat", ".blb", ".idx"}) DeleteFiles(verz, name + extension);
    }
    for (const char* name : WKIniFiles) DeleteFiles(verz, name);
}

// Former versions didn't write the list that HasLogVerzOtherWKs() reads. So also searches all known
// root folders for competitions with the same log folder.
static bool SharesLogVerzWithOtherWKs(const QString& verz) {
    if (HasLogVerzOtherWKs(verz)) return true;
    const TAppCfg& cfg = AppCfg();
    const QStringList roots{
        cfg.aktDatenVerz,       cfg.LastDatenVerzLokal,       cfg.LastDatenVerzRemote,
        cfg.aktArchivDatenVerz, cfg.LastArchivDatenVerzLokal, cfg.LastArchivDatenVerzRemote};
    // Looks in each root for a folder of the same name, since log folders are named after the
    // competition's folder. A folder that doesn't answer counts as a user of the logs, so in doubt
    // the logs stay.
    const QString name = QFileInfo(verz).fileName();
    return std::any_of(roots.begin(), roots.end(), [&](const QString& root) {
        const QString other = WithSlash(root) + name;
        return !root.isEmpty() && other != verz && GetLogVerzName(other) == GetLogVerzName(verz) &&
               (!DoesFolderAnswer(other.toStdString() + '/') ||
                QFileInfo::exists(PathAsOnDisk(other + "/WKCfg.Dat")));
    });
}

// Returns whether a repair or an interrupted upgrade has created the folder. Users' own folders,
// such as "Reparatur 2026", lack the date and time.
static bool IsFolderMadeByProgram(const QString& name) {
    static const QStringList own{"Temp.upgrade", "Temp_alt", "Temp_weg"};
    static const QRegularExpression repair(R"(^Reparatur \d{4}-\d\d-\d\d \d\d\.\d\d( \(\d+\))?$)");
    return own.contains(name) || repair.match(name).hasMatch();
}

TDeletionResult DeleteWKVerz(const TDataKind& art, const QString& verz) {
    const QString logVerz = GetLogVerzName(verz);
    // A table in an archive's log folder is taken as a sign that a competition uses the folder
    // too, so these logs must survive the archive.
    const bool hasRaceLogs =
        art.IsArchiv() && !QDir(PathAsOnDisk(logVerz)).entryList({"*.dat"}, QDir::Files).isEmpty();
    // Decided before anything is deleted, while the list of users and the folders are still in
    // place.
    const bool areLogsShared = hasRaceLogs || SharesLogVerzWithOtherWKs(verz);
    GetDefaultSession().DropConnections(); // otherwise the folder would count as in use
    TDeletionResult rest;
    RemoveFromWKsOfLogVerz(verz);
    if (!areLogsShared && !DeleteVerz(logVerz)) rest.NotDeleted += logVerz;

    const QDir folder(PathAsOnDisk(verz));
    // Removes only subfolders with names that the program gives. Others stay, and keep rmdir()
    // below from removing the folder.
    for (const QString& name : folder.entryList(QDir::Dirs | QDir::Hidden | QDir::NoDotAndDotDot)) {
        if (IsFolderMadeByProgram(name)) QDir(folder.filePath(name)).removeRecursively();
    }
    for (const QString& file : FilesMadeByProgram(verz)) {
        // One file that can't be deleted doesn't stop the rest: the error is logged, and the
        // second call of FilesMadeByProgram below finds what is left.
        try {
            DeleteFiles(verz, QFileInfo(file).fileName());
        } catch (const EFileError& error) {
            qWarning().noquote() << error.what();
        }
    }
    // QDir::rmdir removes only an empty folder. So if it fails after the program's files are gone,
    // whatever remains is listed as the user's own.
    if (!FilesMadeByProgram(verz).isEmpty()) {
        rest.NotDeleted += verz;
    } else if (!QDir().rmdir(folder.path())) {
        rest.UserFiles = folder.entryList(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot);
    }
    return rest;
}
