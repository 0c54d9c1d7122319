// Reads text files of unknown origin line by line; TextBlocks.h says how their encoding is found.
// The file is open as long as its reader lives, and only a piece of it is in memory.
#pragma once

#include "framework/basics/TextBlocks.h"

#include <QStringList>

class TTextReader {
public:
    explicit TTextReader(const QString& fileName); // raises EFileError and EEncodingError

    bool AtEnd() const { return position_ >= text_.size(); }
    QString ReadLine();      // without its line end; empty behind the end
    QStringList ReadLines(); // all that are left

private:
    void AdvanceTo(qsizetype position); // behind the present piece it is the start of the next one

    TTextBlocks file_;
    QString text_;
    qsizetype position_ = 0;
};
