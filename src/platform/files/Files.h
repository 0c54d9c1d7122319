// Files as the program wants them: replaced whole or not at all, found whatever their letter case.
// Paths use "/" on every system; both slashes are read.
#pragma once

#include "base/Errors.h"

#include <QByteArray>
#include <QString>

// A file can't be read, written, copied or deleted; the text names it.
class EFileError : public EError {
public:
    using EError::EError;
    // what() is "<text>: <file> (<reason>)".
    EFileError(const QString& text, const QString& fileName, const QString& reason = {});

    QString Text; // in the native language, for MLText; empty when only what() says it
    QString FileName;
    QString Reason; // of the system; may be empty
};

// Both slashes become "/"; the text is otherwise as it was.
QString NormalizePath(const QString& path);
// With one "/" at its end; an empty path stays empty.
QString WithSlash(const QString& path);
// As people of this system write it.
QString ForPeople(const QString& path);
// The path as it stands on disk when files or folders in it differ only in letter case. What isn't
// there stays as it is written. One that doesn't answer raises ESilentFolder instead of hanging.
QString FindPath(const QString& path);

// These find their files with FindPath.

QByteArray ReadWholeFile(const QString& fileName);
// Writes beside the old file, checks, flushes and renames. A failure raises EFileError and leaves
// the old file as it was. With ownerOnly nobody else can read the new one.
void ReplaceFile(const QString& fileName, const QByteArray& content, bool ownerOnly = false);
// The same for a copy, which keeps the time of its last change.
void CopyFileSafely(const QString& from, const QString& to);
