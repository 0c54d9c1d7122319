// Reads a text file of unknown encoding in blocks, so that its size doesn't matter.
//
// A file with a byte order mark is Unicode. Others are UTF-8 if most of their non-ASCII characters
// are valid UTF-8, otherwise 8-bit text.
#pragma once

#include "base/Errors.h"

#include <QFile>
#include <QStringDecoder>

#include <functional>

// Thrown if a UTF-8 file contains invalid bytes.
class EEncodingError : public EError {
public:
    EEncodingError() : EError("Die Datei enthaelt ungueltige Zeichen") {}
};

class TTextBlocks {
public:
    // Reads the whole file to find its encoding. Throws EFileError and EEncodingError.
    explicit TTextBlocks(const QString& fileName);

    QByteArray FirstBytes; // up to 200 bytes
    // Decodes 8-bit text. If it isn't set, the program's code page is used.
    std::function<QString(const QByteArray& bytes)> Decode8Bit;

    bool AtEnd() const { return atEnd_; }
    QString Read(); // the next block; may end within a line. Throws EFileError
    int PercentRead() const;
    void Rewind();

private:
    QByteArray ReadWholeChars();
    bool DetectUtf8OrThrow(bool hasUtf8Mark);

    QFile file_;
    QStringDecoder unicode_; // invalid for 8-bit text
    QByteArray restBytes_;
    QString restText_; // first half of a surrogate pair
    bool atEnd_ = false;
};
