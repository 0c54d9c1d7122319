// Remembers the lines of another program's list from its last import, so that the next one applies
// only what is new.
//
// A text file in the competition's folder has the lines of all import commands. Each begins with
// the command's window code and the number of its group, such as a team: "2010015;17;;5;45;…". If
// the file is missing or doesn't fit the competition, all lines are new. Write it only while an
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
