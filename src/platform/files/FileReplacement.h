// Writes a new version of a file piece by piece. The old file stays as it is until Commit has
// succeeded. Errors throw EFileError.
#pragma once

#include <QFileDevice>

#include <memory>

class TFileReplacement {
public:
    // With ownerOnly, only the owner can read the new file. `failure` is the text for errors. With
    // isFound, fileName must be spelled as on the disk, and FindPath isn't called.
    explicit TFileReplacement(const QString& fileName, bool ownerOnly = false,
                              const char* failure = "Datei konnte nicht gespeichert werden",
                              bool isFound = false);

    void Write(QByteArrayView bytes);
    void SetTime(const QDateTime& time); // of its last modification
    void Commit(bool flush = true);      // flushes and renames; see CommitNewFile

    void WriteCopy(const QString& from); // of another file, with the time of its last modification

private:
    const QString fileName_;
    const char* const failure_;
    const std::unique_ptr<QFileDevice> file_;
};
