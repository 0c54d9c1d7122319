// Reads text files of unknown encoding (see TextBlocks.h) line by line. The file stays open.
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
    // Loads the next block if `positionInBlock` is past the end of the current block.
    void AdvanceTo(qsizetype positionInBlock);

    TTextBlocks file_;
    QString text_;
    qsizetype position_ = 0;
};
