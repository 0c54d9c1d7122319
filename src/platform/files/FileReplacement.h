// Writes a new version of a file piece by piece. Until Commit, the old file stays as it is. Errors
// throw EFileError.
#pragma once

#include <QFileDevice>

#include <memory>

class TFileReplacement {
public:
    // With ownerOnly, only the owner can read the new file. Error messages begin with `failure`.
    // Set isFound if fileName is already spelled as on the disk, which saves looking it up.
    explicit TFileReplacement(const QString& fileName, bool ownerOnly = false,
                              const char* failure = "Datei konnte nicht gespeichert werden",
                              bool isFound = false);

    void Write(QByteArrayView bytes);
    void SetTime(const QDateTime& time); // of its last modification
    void Commit(bool flush = true);      // see CommitFileAndGetError

    void WriteCopy(const QString& from); // copies content and time of the last modification

private:
    const QString fileName_;
    const char* const failure_;
    const std::unique_ptr<QFileDevice> file_;
};
