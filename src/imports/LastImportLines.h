// What lists from elsewhere have said the last time. Such a list comes every day, and most of it is
// old: only what is new in it changes something, so that the desk's changes stay.
//
// Each import command has its own lines. All lie in one text file in the competition's folder, with
// the command's window code and a number in front: "2010015;17;;5;45;…". It may be missing, or of
// another state of the competition; then everything is new. Only who holds the locks of an import
// writes it.
#pragma once

#include <QStringList>

#include <map>

class TLastImportLines {
public:
    TLastImportLines(const QString& wkVerz, int command);

    // By what each command counts.
    using TLines = std::map<int, QStringList>;
    const TLines& AllLines() const { return lines_; }
    void SetLines(int number, const QStringList& lines) { lines_[number] = lines; }
    void Clear() { lines_.clear(); }
    void WriteLines() const; // a failure raises EError

private:
    const QString fileName_;
    const QString command_; // "2010015;"
    TLines lines_;
};
