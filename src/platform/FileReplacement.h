// A new form of a file, written piece by piece beside the old one. That stays as it is until Commit
// has succeeded. Failures raise EFileError.
#pragma once

#include <QSaveFile>

class TFileReplacement {
public:
    // With ownerOnly nobody else can read the new file.
    explicit TFileReplacement(const QString& fileName, bool ownerOnly = false);

    void Write(QByteArrayView bytes);
    void Commit(); // flushes and renames

private:
    QSaveFile file_;
};
