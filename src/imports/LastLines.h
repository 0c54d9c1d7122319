// What lists from elsewhere have said the last time. Such a list comes every day, and most of it is
// old: only what is new in it changes something, so that the desk's changes stay.
//
// Each import command has its own lines. All lie in one text file in the competition's folder, with
// the command's window code and a number in front: "2010015;17;;5;45;…". It may be missing, or of
// another state of the competition; then everything is new.
#pragma once

#include <QStringList>

#include <functional>
#include <map>

class TLastLines {
public:
    TLastLines(const QString& wkVerz, int command);

    // By what each command counts.
    using TLines = std::map<int, QStringList>;
    const TLines& All() const { return lines_; }
    void Keep(int number, const QStringList& lines) { lines_[number] = lines; }
    void Clear() { lines_.clear(); }

    // One desk at a time saves, and waits for the others: it would undo what they save meanwhile. A
    // failure raises EError.
    void Save() const;
    // For who changes a few of them: nothing from another desk comes in between, which would be
    // lost.
    static void Change(const QString& wkVerz, int command,
                       const std::function<void(TLastLines& lines)>& change);

    inline static int LongestTurn = 10000; // milliseconds. Tests are less patient

private:
    void SaveInto(QStringList stored) const;

    const QString fileName_;
    const QStringList stored_; // the lines of all commands, as they were read
    const QString command_;    // "2010015;"
    TLines lines_;
};
