// A new form of a file, written piece by piece beside the old one. That stays as it is until Commit
// has succeeded. Failures raise EFileError.
#pragma once

#include <QFileDevice>

#include <memory>

class TFileReplacement {
public:
    // With ownerOnly nobody else can read the new file. The text tells what has failed. A path that
    // is known to stand so on the disk isn't looked for.
    explicit TFileReplacement(const QString& fileName, bool ownerOnly = false,
                              const char* failure = "Datei konnte nicht gespeichert werden",
                              bool isFound = false);

    void Write(QByteArrayView bytes);
    void SetTime(const QDateTime& time); // of its last change
    void Commit(bool flush = true);      // flushes and renames; see TakePlace

    void WriteCopy(const QString& from); // of another file, with the time of its last change

private:
    const QString fileName_;
    const char* const failure_;
    const std::unique_ptr<QFileDevice> file_;
};
