#include "platform/files/Zip.h"

#include "platform/files/FileReplacement.h"

#include <QDir>
#include <QDirIterator>
#include <QFileInfo>
#include <QStorageInfo>
#include <zip.h>

#include <memory>

namespace {

const char NotOpened[] = "Datei konnte nicht geoeffnet werden";
const char NotSaved[] = "Datei konnte nicht gespeichert werden";
const char IsDamaged[] = "Die Archiv-Datei ist beschaedigt";
const char NoRoom[] = "Der Platz auf dem Laufwerk reicht fuer den Inhalt der Archiv-Datei nicht";
const char LeadsOutside[] = "Die Archiv-Datei enthaelt Dateien fuer fremde Ordner";

constexpr int QuickLevel = 3; // of 9, which would take many times as long for large tables

struct TDiscard {
    void operator()(zip* archive) const { zip_discard(archive); }
    void operator()(zip_file* file) const { zip_fclose(file); }
};
using TZipPtr = std::unique_ptr<zip, TDiscard>;

TZipPtr Open(const QString& fileName, int* error) {
    return TZipPtr(zip_open(PathAsOnDisk(fileName).toUtf8().constData(), ZIP_RDONLY, error));
}

QString Reason(int error) {
    zip_error_t text;
    zip_error_init_with_code(&text, error);
    const QString reason = QString::fromUtf8(zip_error_strerror(&text));
    zip_error_fini(&text);
    return reason;
}

QString NameOf(zip* archive, zip_uint64_t index) {
    const char* name = zip_get_name(archive, index, ZIP_FL_ENC_GUESS);
    return ToForwardSlashes(QString::fromUtf8(name));
}

// Rejects absolute paths, paths on other drives, and paths that lead upwards.
bool IsSafeEntryName(const QString& name) {
    return !name.isEmpty() && !name.startsWith('/') && !name.contains(':') &&
           !name.split('/').contains("..");
}

qint64 SizeOf(zip* archive, zip_uint64_t index) {
    zip_stat_t stat;
    const bool isKnown =
        zip_stat_index(archive, index, 0, &stat) == 0 && (stat.valid & ZIP_STAT_SIZE);
    return isKnown && stat.size < LLONG_MAX ? static_cast<qint64>(stat.size) : -1;
}

// Extracts no more than the size stated in the archive, which was compared with the free space.
void Extract(zip* archive, zip_uint64_t index, const QString& fileName, const QString& path) {
    const std::unique_ptr<zip_file, TDiscard> file(zip_fopen_index(archive, index, 0));
    TFileReplacement target(path, false, NotSaved, true);
    QByteArray part(1 << 16, Qt::Uninitialized);
    qint64 remaining = SizeOf(archive, index);
    zip_int64_t count = -1;
    while (file && (count = zip_fread(file.get(), part.data(), part.size())) > 0) {
        if ((remaining -= count) < 0) break;
        target.Write(QByteArrayView(part).first(count));
    }
    if (count < 0 || remaining != 0) throw EFileError(IsDamaged, fileName);
    target.Commit(false); // the caller flushes files that it keeps
}

// Finds paths in any letter case. Lists the folder only once, since searching the disk for each of
// thousands of files would take a minute.
class TPaths {
public:
    explicit TPaths(const QString& folder) {
        QDirIterator entry(folder, QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot,
                           QDirIterator::Subdirectories);
        while (entry.hasNext()) Find(entry.next());
    }
    QString Find(const QString& path) { // a path that doesn't exist yet stays as it is
        QString& found = paths_[path.toCaseFolded()];
        if (found.isEmpty()) found = path;
        return found;
    }

private:
    QHash<QString, QString> paths_;
};

} // namespace

// --- TZipWriter ---

TZipWriter::TZipWriter()
    : buffer_(zip_source_buffer_create(nullptr, 0, 0, nullptr)),
      zip_(buffer_ ? zip_open_from_source(buffer_, ZIP_TRUNCATE, nullptr) : nullptr) {
    if (!zip_) throw std::bad_alloc();
    zip_source_keep(buffer_); // its content is read when the archive is closed
}

TZipWriter::~TZipWriter() {
    if (zip_) zip_discard(zip_);
    zip_source_free(buffer_);
}

void TZipWriter::ThrowZipError(const QString& fileName) const {
    throw EFileError(NotSaved, fileName, QString::fromUtf8(zip_strerror(zip_)));
}

void TZipWriter::AddFile(const QString& fileName, const QString& inFolder) {
    const QString found = PathAsOnDisk(fileName);
    if (!QFileInfo(found).isReadable()) throw EFileError(NotOpened, found);
    const QString name = WithSlash(inFolder) + QFileInfo(found).fileName();
    zip_source* file = zip_source_file(zip_, found.toUtf8().constData(), 0, -1);
    if (file && zip_file_add(zip_, name.toUtf8().constData(), file,
                             ZIP_FL_OVERWRITE | ZIP_FL_ENC_UTF_8) >= 0) {
        return;
    }
    zip_source_free(file);
    ThrowZipError(found);
}

void TZipWriter::AddContent(const QString& name, const QByteArray& content) {
    contents_ << content;
    zip_source* data = zip_source_buffer(zip_, contents_.last().constData(), content.size(), 0);
    const zip_int64_t index =
        data ? zip_file_add(zip_, name.toUtf8().constData(), data, ZIP_FL_ENC_UTF_8) : -1;
    if (index < 0) {
        zip_source_free(data);
        ThrowZipError(name);
    }
    zip_set_file_compression(zip_, index, ZIP_CM_DEFLATE, QuickLevel);
}

void TZipWriter::AddFolderEntry(const QString& name) {
    if (zip_dir_add(zip_, name.toUtf8().constData(), ZIP_FL_ENC_UTF_8) < 0) ThrowZipError(name);
}

void TZipWriter::AddFilesOfFolder(const QString& folder, const QString& inFolder,
                                  const QStringList& without) {
    const QDir files(PathAsOnDisk(folder));
    for (const QString& name : files.entryList(QDir::Files | QDir::Hidden, QDir::Name)) {
        if (!without.contains(name, Qt::CaseInsensitive)) AddFile(files.filePath(name), inFolder);
    }
}

void TZipWriter::Save(const QString& fileName) {
    if (zip_close(zip_) != 0) ThrowZipError(fileName);
    zip_ = nullptr;
    zip_stat_t stat;
    if (zip_source_stat(buffer_, &stat) != 0 || !(stat.valid & ZIP_STAT_SIZE)) stat.size = 0;
    QByteArray content(static_cast<qsizetype>(stat.size), Qt::Uninitialized);
    const bool read = zip_source_open(buffer_) == 0 &&
                      zip_source_read(buffer_, content.data(), stat.size) == content.size();
    zip_source_close(buffer_);
    if (!read) throw EFileError(NotSaved, fileName);
    ReplaceFile(fileName, content);
}

// --- Reading ---

bool IsZipFile(const QString& fileName) {
    return Open(fileName, nullptr) != nullptr;
}

bool ZipHasFile(const QString& fileName, const QString& name) {
    const TZipPtr archive = Open(fileName, nullptr);
    return archive && zip_name_locate(archive.get(), qUtf8Printable(name), ZIP_FL_NOCASE) >= 0;
}

QDateTime NewestZipEntryTime(const QString& fileName) {
    const TZipPtr archive = Open(fileName, nullptr);
    const zip_int64_t count = archive ? zip_get_num_entries(archive.get(), 0) : 0;
    QDateTime youngest;
    for (zip_int64_t i = 0; i < count; ++i) {
        zip_stat_t stat;
        if (zip_stat_index(archive.get(), i, 0, &stat) != 0 || !(stat.valid & ZIP_STAT_MTIME)) {
            continue;
        }
        const QDateTime moment = QDateTime::fromSecsSinceEpoch(stat.mtime);
        if (!youngest.isValid() || moment > youngest) youngest = moment;
    }
    return youngest;
}

void ExtractZip(const QString& fileName, const QString& targetFolder, const QString& pattern) {
    int error = 0;
    const TZipPtr archive = Open(fileName, &error);
    if (!archive) throw EFileError(NotOpened, fileName, Reason(error));

    const auto count = static_cast<zip_uint64_t>(zip_get_num_entries(archive.get(), 0));
    for (zip_uint64_t i = 0; i < count; ++i) {
        if (!IsSafeEntryName(NameOf(archive.get(), i))) throw EFileError(LeadsOutside, fileName);
    }
    const QString target = WithSlash(targetFolder);
    if (!QDir().mkpath(target)) throw EFileError(NotSaved, target);
    const auto isWanted = [&](zip_uint64_t i) {
        return pattern.isEmpty() || QDir::match(pattern, NameOf(archive.get(), i));
    };
    const QStorageInfo disk(target);
    qint64 room = disk.isValid() ? disk.bytesAvailable() : LLONG_MAX;
    for (zip_uint64_t i = 0; i < count; ++i) {
        if (!isWanted(i)) continue;
        const qint64 size = SizeOf(archive.get(), i);
        if (size < 0) throw EFileError(IsDamaged, fileName);
        if ((room -= size) < 0) throw EFileError(NoRoom, target);
    }
    TPaths paths(target);
    for (zip_uint64_t i = 0; i < count; ++i) {
        if (!isWanted(i)) continue;
        const QString path = paths.Find(target + NameOf(archive.get(), i));
        const QString folder = path.left(path.lastIndexOf('/'));
        if (!QDir().mkpath(folder)) throw EFileError(NotSaved, folder);
        if (!path.endsWith('/')) Extract(archive.get(), i, fileName, path);
    }
}
