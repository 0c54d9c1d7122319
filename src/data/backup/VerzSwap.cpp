#include "data/backup/VerzSwap.h"

#include "data/backup/DataFiles.h"
#include "data/backup/LogCopy.h"
#include "data/competition/DatenVerz.h"
#include "data/competition/LogVerzWKs.h"
#include "data/competition/WKFolders.h"
#include "data/competition/WKMount.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "platform/files/Files.h"

static void EnsureVerz(const QString& verz) {
    if (!QDir().mkpath(PathAsOnDisk(verz)))
        throw EFileError("Ordner kann nicht erstellt werden", verz);
}

TVerzSwap::TVerzSwap(const QString& verz)
    : verz_(verz), isNew_(!QFileInfo::exists(PathAsOnDisk(verz))) {
    CheckMount(verz_);
    EnsureVerz(verz_);
    daten_.emplace(verz_);
}

TVerzSwap::~TVerzSwap() {
    daten_.reset();
    if (isNew_) QDir().rmdir(verz_); // removes only an empty folder
}

void TVerzSwap::ReplaceImportHistory(const QString& sourceVerz) {
    for (const QString& file : ImportHistoryFiles(verz_)) daten_->Remove(file);
    if (sourceVerz.isEmpty()) return;
    for (const QString& file : ImportHistoryFiles(sourceVerz)) daten_->Add(file);
}

void TVerzSwap::MergeLogs(const QString& sourceVerz) {
    if (PermanentFiles(sourceVerz).isEmpty()) return;
    const QString logVerz = GetLogVerzName(verz_);
    EnsureVerz(logVerz);
    logs_.emplace(logVerz);
    MergeLogFolder(sourceVerz, logVerz, *logs_, HasLogVerzOtherWKs(verz_));
}

// Calls HasOpenTables() before replacing files, since HasOpenTables() makes the engine finish old
// journals. Otherwise, the engine would apply the journals to the new files.
void TVerzSwap::Commit(const std::function<void(const QString& oldVerz)>& check) {
    const auto isInUse = [this] {
        return HasOpenTables(verz_) || (logs_ && HasOpenTables(GetLogVerzName(verz_)));
    };
    // Closes tables only if necessary: while an archive is repaired, windows may be working with
    // the competition.
    if (isInUse()) {
        CloseAllTables();
        if (isInUse()) ShowFehlerAbort(nullptr, NeedsExclusiveText);
    }
    daten_->Commit(check);
    if (logs_) logs_->Commit();
}
