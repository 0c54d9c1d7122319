// Zip archives: backups of competitions, and pages that are sent by e-mail.
//
//     TZipWriter zip;
//     zip.AddFilesOfFolder(wkVerz);
//     zip.AddFilesOfFolder(logVerz, "Logs");
//     zip.Save(fileName);
#pragma once

#include "platform/files/Files.h"

#include <QDateTime>
#include <QStringList>

struct zip;
struct zip_source;

// Collects files, packs them and replaces the archive in one step. Errors throw EFileError.
class TZipWriter {
public:
    TZipWriter();
    ~TZipWriter(); // doesn't save
    TZipWriter(const TZipWriter&) = delete;
    TZipWriter& operator=(const TZipWriter&) = delete;

    // Adds the file to a folder of the archive, by default the top one. Keep the file until Save().
    void AddFile(const QString& fileName, const QString& inFolder = {});
    // `name` may include a folder of the archive: "Logs/ChipLog.dat".
    void AddContent(const QString& name, const QByteArray& content);
    void AddFolderEntry(const QString& name);
    // Leaves out sub-folders.
    void AddFilesOfFolder(const QString& folder, const QString& inFolder = {},
                          const QStringList& without = {});
    void Save(const QString& fileName);

private:
    [[noreturn]] void ThrowZipError(const QString& fileName) const;

    zip_source* buffer_ = nullptr;
    zip* zip_ = nullptr;
    QByteArrayList contents_; // the library reads them when the archive is saved
};

bool IsZipFile(const QString& fileName);
bool ZipHasFile(const QString& fileName, const QString& name); // ignores the case of letters
// Returns the time of the newest file in the archive. Copying the archive doesn't change this time.
// Invalid if the archive can't be read.
QDateTime NewestZipEntryTime(const QString& fileName);

// Extracts all files with their folders, and replaces existing files. Throws EFileError, and
// extracts nothing if a file would be outside the target folder. With a pattern such as "WKCfg.*",
// extracts only matching files of the archive's top folder.
void ExtractZip(const QString& fileName, const QString& targetFolder, const QString& pattern = {});
