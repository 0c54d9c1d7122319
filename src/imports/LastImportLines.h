// Remembers the lines of the last import of another program's list, so that the next import applies
// only what has changed.
//
// A text file in the competition's folder contains the lines of all import commands. Each line
// begins with the command's window code and the number of the line's group, such as a team:
// "2010015;17;;5;45;…". If the file is missing, all lines are new. Write the file only while an
// import has locked its tables.
#pragma once

#include <QStringList>

#include <map>

class TLastImportLines {
public:
    TLastImportLines(const QString& wkVerz, int command);

    // The lines of each group, such as a team. The import command numbers the groups.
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
