#include "data/backup/VerzSwap.h"

#include "data/backup/DataFiles.h"
#include "data/competition/DatenVerz.h"
#include "data/competition/WKFolders.h"
#include "data/competition/WKMount.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "platform/Files.h"

static void MakeVerz(const QString& verz) {
    if (!QDir().mkpath(FindPath(verz))) throw EFileError("Ordner kann nicht erstellt werden", verz);
}

TVerzSwap::TVerzSwap(const QString& verz)
    : verz_(verz), isNew_(!QFileInfo::exists(FindPath(verz))) {
    CheckMount(verz_);
    MakeVerz(verz_);
    daten_.emplace(verz_);
}

TVerzSwap::~TVerzSwap() {
    daten_.reset();
    if (isNew_) QDir().rmdir(verz_); // only an empty one goes
}

void TVerzSwap::AddLogFiles(const QStringList& files) {
    MakeVerz(GetLogVerzName(verz_));
    logs_.emplace(GetLogVerzName(verz_));
    for (const QString& file : files) logs_->Add(file);
}

void TVerzSwap::TakeLastLines(const QString& sourceVerz) {
    const QString source = FindPath(WithSlash(sourceVerz) + LastLinesFile);
    const QString old = FindPath(WithSlash(verz_) + LastLinesFile);
    if (QFileInfo::exists(source)) {
        daten_->Add(source);
    } else if (QFileInfo::exists(old)) {
        daten_->Remove(old);
    }
}

void TVerzSwap::AddLogs(const QString& sourceVerz) {
    AddLogFiles(DataFiles(sourceVerz));
}

// The files of a table belong together: where one of them is there, none is added.
void TVerzSwap::AddMissingLogs(const QString& sourceVerz) {
    const QString logVerz = GetLogVerzName(verz_);
    QStringList files = DataFiles(sourceVerz);
    files.removeIf([&](const QString& file) {
        const QFileInfo info(file);
        return QFileInfo::exists(FindPath(logVerz + info.fileName())) ||
               !TableFiles(logVerz, info.completeBaseName()).isEmpty();
    });
    if (!files.isEmpty()) AddLogFiles(files);
}

void TVerzSwap::ReplaceLogs(const QString& sourceVerz) {
    AddLogs(sourceVerz);
    for (const QString& file : DataFiles(GetLogVerzName(verz_))) logs_->Remove(file);
}

// Trying the tables also settles the journals, which would else be applied to the new files.
void TVerzSwap::Commit(const std::function<void(const QString& oldVerz)>& check) {
    const auto isInUse = [this] {
        return HasOpenTables(verz_) || (logs_ && HasOpenTables(GetLogVerzName(verz_)));
    };
    // Not without need: while an archive is repaired, windows of the competition may be at work.
    if (isInUse()) {
        CloseAllTables();
        if (isInUse()) ShowFehlerAbort(nullptr, NeedsExclusiveText);
    }
    daten_->Commit(check);
    if (logs_) logs_->Commit();
}
