// Reads a text file of unknown origin piece by piece, so that its size doesn't matter.
//
// It is Unicode by its mark, or UTF-8 because most of what it has beyond ASCII is valid as that.
// Any other file is 8-bit text.
#pragma once

#include "base/Errors.h"

#include <QFile>
#include <QStringDecoder>

#include <functional>

// A file is UTF-8, but not all of it.
class EEncodingError : public EError {
public:
    EEncodingError() : EError("Die Datei enthaelt ungueltige Zeichen") {}
};

class TTextBlocks {
public:
    // Looks through the whole file. Raises EFileError and EEncodingError.
    explicit TTextBlocks(const QString& fileName);

    QByteArray FirstBytes; // its first bytes
    // For a file that is no Unicode; without it the program's code page counts.
    std::function<QString(const QByteArray& bytes)> Decode8Bit;

    bool AtEnd() const { return atEnd_; }
    QString Read();      // whole letters, but any part of a line; raises EFileError
    int PercentRead() const; // of the file that has been read
    void Rewind();

private:
    QByteArray ReadBytes();
    bool IsUtf8(bool isMarked);

    QFile file_;
    QStringDecoder unicode_; // invalid for 8-bit text
    QByteArray restBytes_;
    QString restText_; // the first half of a letter
    bool atEnd_ = false;
};
