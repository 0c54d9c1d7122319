#include "data/schema/TableUpgrade.h"

#include "data/schema/FieldNames.h"
#include "engine/files/SysFiles.h"
#include "framework/tabledb/DBTables.h"
#include "platform/FileReplacement.h"
#include "platform/Files.h"
#include "tables/engine/KarteiSession.h"

#include <QDir>
#include <QScopeGuard>

// In the folder that is upgraded: the new tables until Commit, the old ones while it runs, and
// the same when all new ones have their places. Renaming OldTables to Done is what decides.
static const QString NewTables = "Temp.upgrade"; // "Temp" may hold the user's own files
static const QString OldTables = "Temp_alt";
static const QString Done = "Temp_weg";

static const QString NotSaved = "Datei konnte nicht gespeichert werden";

static QString SubFolder(const QString& folder, const QString& name) {
    return WithSlash(folder) + name;
}

static void RemoveSubFolder(const QString& folder, const QString& name) {
    QDir(SubFolder(folder, name)).removeRecursively();
}

static void MakeSubFolder(const QString& folder, const QString& name) {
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
            FindPath(WithSlash(folder) + tableName + QString::fromStdString(extension));
        if (QFileInfo::exists(path)) files << path;
    }
    return files;
}

static bool IsTablePart(const QString& fileName) {
    static const QStringList parts{"dat", "idx", "blb"};
    return parts.contains(QFileInfo(fileName).suffix(), Qt::CaseInsensitive);
}

// Somebody may have a table open, and its place may be written in another letter case. To look
// through the folder for each of thousands of photos would take a minute.
static void MoveInto(const QString& fileName, const QString& folder) {
    const QString place = WithSlash(folder) + QFileInfo(fileName).fileName();
    if (IsTablePart(fileName)) return RenameFreeFile(fileName, place);
    QFile file(fileName);
    if (!file.rename(place)) throw EFileError(NotSaved, fileName, file.errorString());
}

// Each old file replaces the new one of its name. It can be called again where it stopped.
static void BringBackOldTables(const QString& folder) {
    const QDir old(SubFolder(folder, OldTables));
    for (const QString& name : old.entryList(QDir::Files | QDir::Hidden)) {
        DeleteFreeFile(WithSlash(folder) + name);
        MoveInto(old.filePath(name), folder);
    }
    RemoveSubFolder(folder, OldTables);
}

// The moves take old files into OldTables and new ones into the folder. With a name for them the
// old ones stay.
static void SwapFiles(const QString& folder, const std::function<void()>& moves,
                      const QString& keptName = {}) {
    MakeSubFolder(folder, OldTables);
    try {
        moves();
        if (!QDir(folder).rename(OldTables, keptName.isEmpty() ? Done : keptName)) {
            throw EFileError(NotSaved, folder);
        }
    } catch (...) {
        try {
            BringBackOldTables(folder);
        } catch (...) {
            // The next TUpgradeLock goes on with it. The first failure is the one to tell.
        }
        throw;
    }
    RemoveSubFolder(folder, Done);
}

static void RemoveNewTables(const QString& folder) noexcept {
    try {
        GetDefaultSession().DropConnections();
    } catch (...) {
        TDataSet::HandleException();
    }
    RemoveSubFolder(folder, NewTables);
}

// --- One PC alone ---

TUpgradeLock::TUpgradeLock(const QString& folder) : lock_(WithSlash(folder) + "upgrade.lck") {
    BringBackOldTables(folder);
    RemoveSubFolder(folder, Done);
    RemoveSubFolder(folder, NewTables);
}

bool TUpgradeLock::IsInterrupted(const QString& folder) {
    return QFileInfo::exists(SubFolder(folder, OldTables)) ||
           QFileInfo::exists(SubFolder(folder, Done));
}

bool TUpgradeLock::HasLeftovers(const QString& folder) {
    return QFileInfo::exists(SubFolder(folder, NewTables));
}

void TUpgradeLock::RemoveLeftovers(const QString& folder) {
    if (!HasLeftovers(folder)) return;
    try {
        const TUpgradeLock lock(folder);
    } catch (const EDatabaseError&) {
        // Another PC is making them.
    }
}

bool TUpgradeLock::HasMovedSettings(const QString& folder) {
    const QString old = SubFolder(folder, OldTables);
    return QFileInfo::exists(old) && !TableFiles(old, "WKCfg").isEmpty();
}

// --- New files ---

TFileSwap::TFileSwap(const QString& folder) : folder_(FindPath(folder)), lock_(folder_) {
    MakeSubFolder(folder_, NewTables);
}

TFileSwap::~TFileSwap() {
    RemoveNewTables(folder_);
}

QString TFileSwap::NewVerz() const {
    return SubFolder(folder_, NewTables);
}

void TFileSwap::Add(const QString& fileName) {
    TFileReplacement copy(WithSlash(NewVerz()) + QFileInfo(fileName).fileName(), false,
                          "Datei konnte nicht kopiert werden", !IsTablePart(fileName));
    copy.WriteCopy(fileName);
    copy.Commit(false); // all are flushed in the end
}

void TFileSwap::Remove(const QString& fileName) {
    removed_ << FindPath(fileName);
}

void TFileSwap::Commit(const std::function<void(const QString& oldVerz)>& check) {
    GetDefaultSession().DropConnections();
    QFileInfoList newFiles = QDir(NewVerz()).entryInfoList(QDir::Files | QDir::Hidden);
    // The folder keeps its own lock file and journal.
    const QString lockFile = QString::fromStdString(GetDefaultEngine().Settings().LockFileName);
    newFiles.removeIf([&](const QFileInfo& file) { return file.fileName().startsWith(lockFile); });
    // By its settings a list knows a new folder, also when the program is killed before the rest.
    std::ranges::stable_partition(newFiles, [](const QFileInfo& file) {
        return file.completeBaseName().compare(WKCfg::Table, Qt::CaseInsensitive) == 0;
    });
    QStringList oldFiles = removed_;
    for (const QFileInfo& file : newFiles) {
        FlushFile(file.filePath());
        const QString old = FindPath(WithSlash(folder_) + file.fileName());
        if (!QFileInfo(old).isFile()) continue;
        kartei::SysTakeRights(file.filePath().toStdString(), {old.toStdString()}, true);
        oldFiles << old;
        if (file.suffix().compare("dat", Qt::CaseInsensitive) == 0) {
            oldFiles << TableFiles(folder_, file.completeBaseName());
        }
    }
    oldFiles.removeDuplicates();
    const QString oldVerz = SubFolder(folder_, OldTables);
    const auto moves = [&] {
        for (const QString& file : oldFiles) MoveInto(file, oldVerz);
        if (check) check(oldVerz);
        QStringList arrived;
        auto takeBack = qScopeGuard([&] {
            for (const QString& file : arrived) DeleteFreeFile(file);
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
    RemoveSubFolder(folder_, NewTables);
    RemoveSubFolder(folder_, Done);
    MakeSubFolder(folder_, NewTables);
}

TTableUpgrade::~TTableUpgrade() {
    RemoveNewTables(folder_);
}

TKarteiTable* TTableUpgrade::OpenOld(const QString& tableName) {
    auto old = std::make_unique<TKarteiTable>(folder_, tableName);
    if (!old->Exists()) return nullptr;
    old->SetExclusive(true);
    old->Open();
    oldTables_.push_back(std::move(old));
    return oldTables_.back().get();
}

void TTableUpgrade::Create(const QString& tableName, const TCreateTable& create,
                           const TChange& change) {
    const QString folder = SubFolder(folder_, NewTables);
    create(folder, tableName);
    TKarteiTable table(folder, tableName);
    table.SetExclusive(true);
    table.Open();
    if (change) change(table);
    table.Close();
    newTables_ << tableName;
}

// The fields that both tables have.
static std::vector<std::pair<TField*, TField*>> SameFields(TDataSet& source, TDataSet& target) {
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
    const auto fields = SameFields(source, target);
    for (source.First(); !source.Eof(); source.Next()) {
        target.Append();
        initRec(target);
        for (const auto& [from, to] : fields) to->SetValue(from->Value());
        target.Post();
    }
}

bool TTableUpgrade::Rebuild(const QString& tableName, const TCreateTable& create,
                            const TInitRec& initRec, const TChange& change) {
    TKarteiTable* const old = OpenOld(tableName);
    if (!old) return false;
    Create(tableName, create, [&](TKarteiTable& table) {
        CopyRecords(*old, table, initRec);
        table.RaiseLastRecordID(old->LastRecordID());
        if (change) change(table);
    });
    return true;
}

void TTableUpgrade::Replace(const QString& tableName, const TCreateTable& create,
                            const TChange& change) {
    OpenOld(tableName);
    Create(tableName, create, change);
}

void TTableUpgrade::RebuildWKCfg(const TCreateTable& create, const QString& dbVersion,
                                 const TChange& change) {
    TKarteiTable* const old = OpenOld("WKCfg");
    Create("WKCfg", create, [&](TKarteiTable& table) {
        table.Edit();
        if (old) CopyRecordFields(*old, table);
        table.FieldByName(WKCfg::WKDBVersion).SetValue(dbVersion);
        if (change) change(table);
        table.Post();
    });
}

void TTableUpgrade::Commit() {
    const QString newFolder = SubFolder(folder_, NewTables);
    QStringList newFiles;
    for (const QString& name : newTables_) newFiles << TableFiles(newFolder, name);
    FlushFiles(newFiles);
    for (const auto& old : oldTables_) old->Close();
    SwapFiles(folder_, [&] {
        for (const QString& name : newTables_) {
            for (const QString& file : TableFiles(folder_, name)) {
                MoveInto(file, SubFolder(folder_, OldTables));
            }
            for (const QString& file : TableFiles(newFolder, name)) MoveInto(file, folder_);
        }
    });
    oldTables_.clear();
    newTables_.clear();
}
