// Reads text files of unknown encoding line by line (TextBlocks.h describes how the encoding is
// found). The file stays open, and only one block of it is in memory.
#pragma once

#include "framework/basics/TextBlocks.h"

#include <QStringList>

class TTextReader {
public:
    explicit TTextReader(const QString& fileName); // throws EFileError and EEncodingError

    bool AtEnd() const { return position_ >= text_.size(); }
    QString ReadLine();      // without the line end; empty at the end of the file
    QStringList ReadLines(); // all remaining lines

private:
    void AdvanceTo(qsizetype position); // loads the next block if `position` is behind this one

    TTextBlocks file_;
    QString text_;
    qsizetype position_ = 0;
};
