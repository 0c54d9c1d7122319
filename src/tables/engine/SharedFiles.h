// Functions for files in data folders, which other PCs may have open. On every system, they refuse
// to delete or rename an open file.
#pragma once

#include <QString>

bool DeleteUnusedFile(const QString& fileName); // returns false if the file is in use or missing
// Never replaces an existing file. Throws EKarteiEngineError.
void RenameUnusedFile(const QString& fileName, const QString& newName);
void FlushFile(const QString& fileName); // writes it to the disk itself; throws EKarteiEngineError
// Flushes files of the same folder in parallel, and then the folder.
void FlushFiles(const QStringList& fileNames);

// A lock between PCs: a file that only one user at a time can create. It ends with the object or
// program.
class TFileLock {
public:
    // Throws EKarteiEngineError if the lock isn't free within longestWait milliseconds.
    explicit TFileLock(const QString& fileName, int longestWait = 0);
    ~TFileLock();
    TFileLock(const TFileLock&) = delete;

    void AllowReading(); // others may now open and copy the file, but not lock it

private:
    void Create(int longestWait);

    QString fileName_;
    qintptr file_;
};
