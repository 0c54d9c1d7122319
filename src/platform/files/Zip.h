// Zip archives: backups of competitions, and pages that are sent by e-mail.
//
//     TZipWriter zip;
//     zip.AddFolder(wkVerz);
//     zip.AddFolder(logVerz, "Logs");
//     zip.Save(fileName);
#pragma once

#include "platform/files/Files.h"

#include <QDateTime>
#include <QStringList>

struct zip;
struct zip_source;

// Collects files, packs them and replaces the archive in one step. Failures raise EFileError.
class TZipWriter {
public:
    TZipWriter();
    ~TZipWriter(); // doesn't save
    TZipWriter(const TZipWriter&) = delete;
    TZipWriter& operator=(const TZipWriter&) = delete;

    // Under its bare name, or below a folder in the archive. It is read when the archive is saved.
    void AddFile(const QString& fileName, const QString& inFolder = {});
    // The name may lie below a folder in the archive: "Logs/ChipLog.dat".
    void AddContent(const QString& name, const QByteArray& content);
    void AddFolderEntry(const QString& name);
    // All files of a folder, but not of its sub-folders.
    void AddFolder(const QString& folder, const QString& inFolder = {},
                   const QStringList& without = {});
    void Save(const QString& fileName);

private:
    [[noreturn]] void Fail(const QString& fileName) const;

    zip_source* buffer_ = nullptr;
    zip* zip_ = nullptr;
    QByteArrayList contents_; // the library reads them when the archive is saved
};

bool IsZipFile(const QString& fileName);
bool ZipHasFile(const QString& fileName, const QString& name); // whatever its letter case
// When it was made, whatever has become of the archive since: its youngest file. Invalid when it
// can't be read.
QDateTime ZipMoment(const QString& fileName);

// Extracts all files with their folders and replaces those that are there. An archive with a file
// that would lie outside the target folder is refused as a whole. Failures raise EFileError.
// With a pattern like "WKCfg.*" only the files of the uppermost folder that fit it.
void ExtractZip(const QString& fileName, const QString& targetFolder, const QString& only = {});
