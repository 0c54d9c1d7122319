#include "data/backup/DataFiles.h"

#include "base/Abort.h"
#include "data/backup/BackupFile.h"
#include "data/backup/RepairSchema.h"
#include "data/competition/LogVerzWKs.h"
#include "data/competition/WKFolders.h"
#include "engine/files/PathNames.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "framework/tabledb/DBErrors.h"
#include "framework/tabledb/EditNotes.h"
#include "platform/files/Files.h"
#include "tables/engine/SharedFiles.h"

static QFileInfoList FilesOf(const QString& verz) {
    return QDir(PathAsOnDisk(verz)).entryInfoList(QDir::Files | QDir::Hidden, QDir::Name);
}

static bool IsLock(const QFileInfo& file) {
    const QString name = file.fileName().toLower();
    return name.endsWith(".lck") || name == "tessari.znlc" || name == "tessari.znlc.jnl" ||
           IsEditNote(name);
}

static const QStringList TableParts{"dat", "idx", "blb", "dbk", "ibk", "bbk", "dup", "iup", "bup"};

// Returns whether a killed program has left the file behind, such as "Teiln~4711.dat",
// "Teiln.dat~4711" or one of CreateReplacementFile(). "Karte~1.pdf" is the user's.
static bool IsLeftover(const QFileInfo& file) {
    static const QRegularExpression newFile("~[0-9a-f]{12}$");
    const QString suffix = file.suffix().toLower();
    return suffix == "srt" || file.fileName().contains(newFile) ||
           (TableParts.contains(suffix.section('~', 0, 0)) &&
            (kartei::IsTemporaryTableName(suffix.toStdString()) ||
             kartei::IsTemporaryTableName(file.completeBaseName().toStdString())));
}

QStringList PermanentFiles(const QString& verz) {
    QStringList files;
    for (const QFileInfo& file : FilesOf(verz)) {
        const bool isData = !IsLock(file) && !IsLeftover(file) && file.fileName() != LogVerzWKsFile;
        if (isData) files << file.filePath();
    }
    return files;
}

QStringList PermanentFilesExceptBackups(const QString& verz) {
    QStringList files = PermanentFiles(verz);
    files.removeIf(
        [](const QString& file) { return file.endsWith(BackupExt, Qt::CaseInsensitive); });
    return files;
}

QStringList ImportHistoryFiles(const QString& verz) {
    QStringList files;
    const QString file = PathAsOnDisk(WithSlash(verz) + LastLinesFile);
    if (QFileInfo::exists(file)) files += file;
    return files;
}

// Checks the file's name, and whether an index file exists beside it. Doesn't open the table, since
// it may be damaged.
static bool IsTablePart(const QFileInfo& file) {
    static const QStringList names = RepairSchemaOfWK().Tables + RepairSchemaOfArchiv().Tables;
    const QString name = file.completeBaseName();
    return TableParts.contains(file.suffix(), Qt::CaseInsensitive) &&
           (names.contains(name, Qt::CaseInsensitive) ||
            QFileInfo::exists(PathAsOnDisk(WithSlash(file.path()) + name + ".idx")));
}

QStringList ConflictCopies(const QString& verz) {
    const QString names = RepairSchemaOfWK().Tables.join('|');
    const QRegularExpression copy("^(" + names + ")[^[:alnum:]].*\\.dat$",
                                  QRegularExpression::CaseInsensitiveOption);
    QStringList files;
    for (const QFileInfo& file : FilesOf(verz)) {
        const QString name = file.fileName();
        if (!IsLeftover(file) && name.contains(copy)) files += name;
    }
    return files;
}

QStringList FilesMadeByProgram(const QString& verz) {
    QStringList files;
    for (const QFileInfo& file : FilesOf(verz)) {
        const auto isSame = [&](const char* name) {
            return file.fileName().compare(QLatin1String(name), Qt::CaseInsensitive) == 0;
        };
        if (IsLock(file) || IsLeftover(file) || IsTablePart(file) ||
            std::ranges::any_of(WKIniFiles, isSame)) {
            files << file.filePath();
        }
    }
    return files;
}

QStringList ExcludeExistingUserFiles(const QStringList& files, const QString& verz) {
    if (files.isEmpty()) return files;
    const auto key = [](const QString& file) { return QFileInfo(file).fileName().toCaseFolded(); };
    QSet<QString> kept;
    for (const QFileInfo& file : FilesOf(verz)) kept += key(file.fileName());
    for (const QString& file : FilesMadeByProgram(QFileInfo(files.first()).path()))
        kept -= key(file);
    QStringList brought = files;
    brought.removeIf([&](const QString& file) { return kept.contains(key(file)); });
    return brought;
}

QStringList LeftoverFiles(const QString& verz) {
    QStringList files;
    for (const QFileInfo& file : FilesOf(verz)) {
        if (IsLeftover(file)) files << file.filePath();
    }
    return files;
}

void ShowCurrentException(QWidget* owner) {
    try {
        throw;
    } catch (const EAbort&) {
        // Shows nothing, since the user was already told.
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
