#include "data/backup/DataFiles.h"

#include "base/Abort.h"
#include "engine/files/PathNames.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "framework/tabledb/DBErrors.h"
#include "framework/tabledb/EditNotes.h"
#include "platform/Files.h"
#include "tables/engine/SharedFiles.h"

static QFileInfoList FilesOf(const QString& verz) {
    return QDir(FindPath(verz)).entryInfoList(QDir::Files | QDir::Hidden, QDir::Name);
}

static bool IsLock(const QFileInfo& file) {
    const QString name = file.fileName().toLower();
    return name.endsWith(".lck") || name == "tessari.znlc" || name == "tessari.znlc.jnl" ||
           IsEditNote(name);
}

// "Teiln~4711.dat", "Teiln.dat~4711"; a "Karte~1.pdf" is the user's.
static bool IsLeftover(const QFileInfo& file) {
    static const QStringList tableParts{"dat", "idx", "blb", "dbk", "ibk",
                                        "bbk", "dup", "iup", "bup"};
    const QString suffix = file.suffix().toLower();
    return suffix == "srt" || (tableParts.contains(suffix.section('~', 0, 0)) &&
                               (kartei::IsStandInName(suffix.toStdString()) ||
                                kartei::IsStandInName(file.completeBaseName().toStdString())));
}

QStringList DataFiles(const QString& verz) {
    QStringList files;
    for (const QFileInfo& file : FilesOf(verz)) {
        if (!IsLock(file) && !IsLeftover(file)) files << file.filePath();
    }
    return files;
}

QStringList Leftovers(const QString& verz) {
    QStringList files;
    for (const QFileInfo& file : FilesOf(verz)) {
        if (IsLeftover(file)) files << file.filePath();
    }
    return files;
}

void ShowDataFailure(QWidget* owner) {
    try {
        throw;
    } catch (const EAbort&) {
        // It has been told.
    } catch (const EDatabaseError& error) {
        ShowDatabaseError(owner, error, {});
    } catch (const EFileError& error) {
        const QString what = QString::fromUtf8(error.what());
        ShowFehler(owner, error.Text.isEmpty() ? what
                                               : MLText(error.Text) + ":\n" +
                                                     what.mid(error.Text.size() + 1).trimmed());
    } catch (const std::exception& error) {
        ShowFehler(owner, QString::fromUtf8(error.what()));
    }
}
