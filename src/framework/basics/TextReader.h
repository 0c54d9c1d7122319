// Reads text files of unknown origin line by line.
#pragma once

#include "framework/basics/TextBlocks.h"

#include <QStringList>

#include <optional>

// The text of a file that is Unicode: UTF-8 or UTF-16 by its mark, or UTF-8 because most of what it
// has beyond ASCII is valid as that. None for 8-bit text. Raises EEncodingError.
std::optional<QString> DecodeUnicodeFile(const QByteArray& bytes);

// What is no Unicode is read in the 8-bit code page.
class TTextReader {
public:
    explicit TTextReader(const QString& fileName); // raises EFileError and EEncodingError

    bool AtEnd() const { return position_ >= text_.size(); }
    QString ReadLine();      // without its line end; empty behind the end
    QStringList ReadLines(); // all that are left

private:
    QString text_;
    qsizetype position_ = 0;
};
