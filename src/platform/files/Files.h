// Replaces files completely or not at all, and finds them even if the case of letters differs.
// Paths use "/" on every system; "\" is also accepted.
#pragma once

#include "base/Errors.h"

#include <QByteArray>
#include <QString>

class EFileError : public EError {
public:
    using EError::EError;
    // what() is "<text>: <file> (<reason>)".
    EFileError(const QString& text, const QString& fileName, const QString& reason = {});

    QString Text; // in German, for MLText; empty if only what() has a text
    QString FileName;
    QString Reason; // the system's reason; may be empty
};

QString ToForwardSlashes(const QString& path);
// Returns the path with one "/" at its end. An empty path stays empty.
QString WithSlash(const QString& path);
// Returns the path with the system's slashes, for users.
QString ToSystemPath(const QString& path);
// Returns the path as it is spelled on the disk, where the case of letters may differ. Missing
// parts stay as they are. If a folder doesn't answer, throws ESilentFolder instead of hanging.
QString PathAsOnDisk(const QString& path);

// The following functions find their files with PathAsOnDisk.

QByteArray ReadWholeFile(const QString& fileName);
// Writes a new file beside the old one, flushes it and renames it. If this fails, throws EFileError
// and keeps the old file. With ownerOnly, only the owner can read the new file.
void ReplaceFile(const QString& fileName, const QByteArray& content, bool ownerOnly = false);
// Copies a file with the time of its last modification. Like ReplaceFile(), keeps an old file `to`
// if this fails.
void CopyFileSafely(const QString& from, const QString& to);
