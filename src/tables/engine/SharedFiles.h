// Files in data folders, which other PCs may have open. On every system such a file can be neither
// deleted nor renamed meanwhile.
#pragma once

#include <QString>

bool DeleteFreeFile(const QString& fileName); // false when it is in use or not there
// Never replaces a file. Raises EKarteiEngineError.
void RenameFreeFile(const QString& fileName, const QString& newName);
void FlushFile(const QString& fileName);       // onto the disk itself; raises EKarteiEngineError
void FlushFiles(const QStringList& fileNames); // of one folder side by side, and their names

// A file that only one user at a time can have: who has it may do what it stands for. It goes with
// its holder.
class TFileLock {
public:
    // Raises EKarteiEngineError when it is still taken after that many milliseconds.
    explicit TFileLock(const QString& fileName, int longestWait = 0);
    ~TFileLock();
    TFileLock(const TFileLock&) = delete;

    void LetRead(); // others may open and copy the file from now on, but not have it

private:
    QString fileName_;
    qintptr file_;
};
