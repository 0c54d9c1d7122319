// Reads text files of unknown origin line by line: UTF-8 or UTF-16 by their mark, else UTF-8 when
// the whole file is valid UTF-8, else 8-bit text.
#pragma once

#include <QString>

class TTextReader {
public:
    explicit TTextReader(const QString& fileName); // raises EFileError

    bool AtEnd() const { return position_ >= text_.size(); }
    QString ReadLine(); // without its line end; empty behind the end

private:
    QString text_;
    qsizetype position_ = 0;
};

// Whether the first 20 lines show UTF-8: at least 3 of them, or 2 of a shorter file, hold letters
// of more than one byte. A file that can't be read is none.
bool IsUTF8TextFile(const QString& fileName);
