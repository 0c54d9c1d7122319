#include "data/schema/TableUpgrade.h"

#include "data/schema/FieldNames.h"
#include "engine/files/SysFiles.h"
#include "framework/tabledb/DBTables.h"
#include "platform/files/FileReplacement.h"
#include "platform/files/Files.h"
#include "tables/engine/KarteiSession.h"

#include <QDir>
#include <QScopeGuard>

// Subfolders for tables. None is named "Temp", which may be the user's own folder. Renaming
// OldTablesFolder to ReplacedTablesFolder completes the upgrade.
static const QString NewTablesFolder = "Temp.upgrade";  // new tables until Commit()
static const QString OldTablesFolder = "Temp_alt";      // old tables while Commit() runs
static const QString ReplacedTablesFolder = "Temp_weg"; // old tables once the new ones are in place

static const QString NotSaved = "Datei konnte nicht gespeichert werden";

static QString SubFolder(const QString& folder, const QString& name) {
    return WithSlash(folder) + name;
}

static void DeleteSubFolder(const QString& folder, const QString& name) {
    QDir(SubFolder(folder, name)).removeRecursively();
}

static void EnsureSubFolder(const QString& folder, const QString& name) {
    const QString path = SubFolder(folder, name);
    if (!QDir().mkpath(path)) throw EFileError("Ordner kann nicht erstellt werden", path);
}

// --- Moving files ---

QStringList TableFiles(const QString& folder, const QString& tableName) {
    const kartei::TKarteiEngineSettings& settings = GetDefaultEngine().Settings();
    QStringList files;
    for (const std::string& extension :
         {settings.DataExtension, settings.IndexExtension, settings.BlobExtension}) {
        const QString path =
            PathAsOnDisk(WithSlash(folder) + tableName + QString::fromStdString(extension));
        if (QFileInfo::exists(path)) files << path;
    }
    return files;
}

static bool IsTablePart(const QString& fileName) {
    static const QStringList parts{"dat", "idx", "blb"};
    return parts.contains(QFileInfo(fileName).suffix(), Qt::CaseInsensitive);
}

// RenameUnusedFile() fails if another program has the file open. Only table files need this check,
// which would take a minute for thousands of photos.
static void MoveInto(const QString& fileName, const QString& folder) {
    const QString place = WithSlash(folder) + QFileInfo(fileName).fileName();
    if (IsTablePart(fileName)) return RenameUnusedFile(fileName, place);
    QFile file(fileName);
    if (!file.rename(place)) throw EFileError(NotSaved, fileName, file.errorString());
}

// Moves the old files back, over new ones with the same name. Can be repeated after an
// interruption.
static void RestoreOldTables(const QString& folder) {
    const QDir old(SubFolder(folder, OldTablesFolder));
    for (const QString& name : old.entryList(QDir::Files | QDir::Hidden)) {
        DeleteUnusedFile(WithSlash(folder) + name);
        MoveInto(old.filePath(name), folder);
    }
    DeleteSubFolder(folder, OldTablesFolder);
}

// Calls `moves`, which must move old files to OldTablesFolder and new files to the folder. If that
// fails, brings the old files back. Otherwise deletes them, or keeps them in the subfolder
// keptName.
static void SwapFiles(const QString& folder, const std::function<void()>& moves,
                      const QString& keptName = {}) {
    EnsureSubFolder(folder, OldTablesFolder);
    try {
        moves();
        if (!QDir(folder).rename(OldTablesFolder,
                                 keptName.isEmpty() ? ReplacedTablesFolder : keptName)) {
            throw EFileError(NotSaved, folder);
        }
    } catch (...) {
        try {
            RestoreOldTables(folder);
        } catch (...) {
            // Ignores this error, since the next TUpgradeLock tries again to restore the old files.
        }
        throw;
    }
    DeleteSubFolder(folder, ReplacedTablesFolder);
}

static void DisconnectAndDeleteNewTables(const QString& folder) noexcept {
    try {
        GetDefaultSession().DropConnections();
    } catch (...) {
        TDataSet::HandleException();
    }
    DeleteSubFolder(folder, NewTablesFolder);
}

// --- One PC alone ---

TUpgradeLock::TUpgradeLock(const QString& folder) : lock_(WithSlash(folder) + "upgrade.lck") {
    RestoreOldTables(folder);
    DeleteSubFolder(folder, ReplacedTablesFolder);
    DeleteSubFolder(folder, NewTablesFolder);
}

bool TUpgradeLock::IsInterrupted(const QString& folder) {
    return QFileInfo::exists(SubFolder(folder, OldTablesFolder)) ||
           QFileInfo::exists(SubFolder(folder, ReplacedTablesFolder));
}

bool TUpgradeLock::HasLeftovers(const QString& folder) {
    return QFileInfo::exists(SubFolder(folder, NewTablesFolder));
}

void TUpgradeLock::RestoreOrDeleteLeftovers(const QString& folder) {
    if (!HasLeftovers(folder)) return;
    try {
        const TUpgradeLock lock(folder);
    } catch (const EDatabaseError&) {
        // Deletes nothing, since another PC is upgrading the folder now and needs its new tables.
    }
}

bool TUpgradeLock::IsInterruptedAtSettings(const QString& folder) {
    const QString old = SubFolder(folder, OldTablesFolder);
    return QFileInfo::exists(old) && !TableFiles(old, "WKCfg").isEmpty();
}

// --- New files ---

TFileSwap::TFileSwap(const QString& folder) : folder_(PathAsOnDisk(folder)), lock_(folder_) {
    EnsureSubFolder(folder_, NewTablesFolder);
}

TFileSwap::~TFileSwap() {
    DisconnectAndDeleteNewTables(folder_);
}

QString TFileSwap::NewVerz() const {
    return SubFolder(folder_, NewTablesFolder);
}

void TFileSwap::Add(const QString& fileName) {
    TFileReplacement copy(WithSlash(NewVerz()) + QFileInfo(fileName).fileName(), false,
                          "Datei konnte nicht kopiert werden", !IsTablePart(fileName));
    copy.WriteCopy(fileName);
    copy.Commit(false); // all files are flushed at the end
}

void TFileSwap::Remove(const QString& fileName) {
    removed_ << PathAsOnDisk(fileName);
}

void TFileSwap::Commit(const std::function<void(const QString& oldVerz)>& check) {
    GetDefaultSession().DropConnections();
    QFileInfoList newFiles = QDir(NewVerz()).entryInfoList(QDir::Files | QDir::Hidden);
    // Doesn't move the lock file and the journal, since folder_ has its own.
    const QString lockFile = QString::fromStdString(GetDefaultEngine().Settings().LockFileName);
    newFiles.removeIf([&](const QFileInfo& file) { return file.fileName().startsWith(lockFile); });
    // Moves the settings table first, so that lists show the new competition even if the program is
    // killed before the other tables are moved.
    std::ranges::stable_partition(newFiles, [](const QFileInfo& file) {
        return file.completeBaseName().compare(WKCfg::Table, Qt::CaseInsensitive) == 0;
    });
    QStringList oldFiles = removed_;
    for (const QFileInfo& file : newFiles) {
        FlushFile(file.filePath());
        const QString old = PathAsOnDisk(WithSlash(folder_) + file.fileName());
        if (!QFileInfo(old).isFile()) continue;
        kartei::SysCopyMergedRights(file.filePath().toStdString(), {old.toStdString()}, true);
        oldFiles << old;
        if (file.suffix().compare("dat", Qt::CaseInsensitive) == 0) {
            oldFiles << TableFiles(folder_, file.completeBaseName());
        }
    }
    oldFiles.removeDuplicates();
    const QString oldVerz = SubFolder(folder_, OldTablesFolder);
    const auto moves = [&] {
        for (const QString& file : oldFiles) MoveInto(file, oldVerz);
        if (check) check(oldVerz);
        QStringList arrived;
        auto takeBack = qScopeGuard([&] {
            for (const QString& file : arrived) DeleteUnusedFile(file);
        });
        for (const QFileInfo& file : newFiles) {
            MoveInto(file.filePath(), folder_);
            arrived << WithSlash(folder_) + file.fileName();
        }
        takeBack.dismiss();
    };
    SwapFiles(folder_, moves, keptName_);
}

// --- New tables ---

TTableUpgrade::TTableUpgrade(const QString& folder) : folder_(folder) {
    DeleteSubFolder(folder_, NewTablesFolder);
    DeleteSubFolder(folder_, ReplacedTablesFolder);
    EnsureSubFolder(folder_, NewTablesFolder);
}

TTableUpgrade::~TTableUpgrade() {
    DisconnectAndDeleteNewTables(folder_);
}

TKarteiTable* TTableUpgrade::OpenOldExclusively(const QString& tableName) {
    auto old = std::make_unique<TKarteiTable>(folder_, tableName);
    if (!old->Exists()) return nullptr;
    old->SetExclusive(true);
    old->Open();
    oldTables_.push_back(std::move(old));
    return oldTables_.back().get();
}

void TTableUpgrade::Create(const QString& tableName, const TCreateTable& create,
                           const TChange& change) {
    const QString folder = SubFolder(folder_, NewTablesFolder);
    create(folder, tableName);
    TKarteiTable table(folder, tableName);
    table.SetExclusive(true);
    table.Open();
    if (change) change(table);
    table.Close();
    newTables_ << tableName;
}

static std::vector<std::pair<TField*, TField*>> CommonFields(TDataSet& source, TDataSet& target) {
    std::vector<std::pair<TField*, TField*>> fields;
    for (int i = 0; i < source.FieldCount(); ++i) {
        if (TField* const field = target.FindField(source.Fields(i).FieldName())) {
            fields.emplace_back(&source.Fields(i), field);
        }
    }
    return fields;
}

void CopyRecords(TDataSet& source, TDataSet& target,
                 const std::function<void(TDataSet& table)>& initRec) {
    const auto fields = CommonFields(source, target);
    for (source.First(); !source.Eof(); source.Next()) {
        target.Append();
        initRec(target);
        for (const auto& [from, to] : fields) to->SetValue(from->Value());
        target.Post();
    }
}

bool TTableUpgrade::RebuildIfPresent(const QString& tableName, const TCreateTable& create,
                                     const TInitRec& initRec, const TChange& change) {
    TKarteiTable* const old = OpenOldExclusively(tableName);
    if (!old) return false;
    Create(tableName, create, [&](TKarteiTable& table) {
        CopyRecords(*old, table, initRec);
        table.IncreaseLastRecordIDTo(old->LastRecordID());
        if (change) change(table);
    });
    return true;
}

void TTableUpgrade::ReplaceWithoutRecords(const QString& tableName, const TCreateTable& create,
                                          const TChange& change) {
    OpenOldExclusively(tableName);
    Create(tableName, create, change);
}

void TTableUpgrade::RebuildWKCfg(const TCreateTable& create, const QString& dbVersion,
                                 const TChange& change) {
    TKarteiTable* const old = OpenOldExclusively("WKCfg");
    Create("WKCfg", create, [&](TKarteiTable& table) {
        table.Edit();
        if (old) CopyRecordFields(*old, table);
        table.FieldByName(WKCfg::WKDBVersion).SetValue(dbVersion);
        if (change) change(table);
        table.Post();
    });
}

void TTableUpgrade::Commit() {
    const QString newFolder = SubFolder(folder_, NewTablesFolder);
    QStringList newFiles;
    for (const QString& name : newTables_) newFiles << TableFiles(newFolder, name);
    FlushFiles(newFiles);
    for (const auto& old : oldTables_) old->Close();
    SwapFiles(folder_, [&] {
        for (const QString& name : newTables_) {
            for (const QString& file : TableFiles(folder_, name)) {
                MoveInto(file, SubFolder(folder_, OldTablesFolder));
            }
            for (const QString& file : TableFiles(newFolder, name)) MoveInto(file, folder_);
        }
    });
    oldTables_.clear();
    newTables_.clear();
}
