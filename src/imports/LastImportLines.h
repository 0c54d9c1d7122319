// Remembers the lines of the last import of another program's list. Such a list is often imported
// every day, and most of its lines are unchanged. Only lines and fields that are new in it are
// applied, so that changes made by hand since then stay.
//
// Each import command has its own lines. All lines are stored in one text file in the competition's
// folder, after the command's window code and a number: "2010015;17;;5;45;…". If the file is
// missing or doesn't fit the competition, everything counts as new. Write it only while an import
// has locked its tables.
#pragma once

#include <QStringList>

#include <map>

class TLastImportLines {
public:
    TLastImportLines(const QString& wkVerz, int command);

    // Lines by a number that the import command chooses.
    using TLines = std::map<int, QStringList>;
    const TLines& AllLines() const { return lines_; }
    void SetLines(int number, const QStringList& lines) { lines_[number] = lines; }
    void Clear() { lines_.clear(); }
    void WriteLines() const; // throws EError if it fails

private:
    const QString fileName_;
    const QString command_; // "2010015;"
    TLines lines_;
};
