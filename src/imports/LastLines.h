// What lists from elsewhere have last said of each team. Such a list comes every day, and most of
// it is old: only what is new in it changes something, so that the desk's changes stay.
//
// Each import command has its own lines, and the downloads of XML lists those of the command that
// reads the same from a file. All lie in one text file in the competition's folder, a
// line with the command's window code and the team's IdNr in front: "2010015;17;;5;45;…". It may be
// missing, or of another state of the competition; then everything is new.
#pragma once

#include <QStringList>

#include <map>

class TLastLines {
public:
    // While there are none of that command, those of the other one count and become its own.
    TLastLines(const QString& wkVerz, int command, int other = 0);

    // By the team's IdNr, also of teams that have been deleted since. Below 0 is one that has
    // withdrawn from that team's place.
    const std::map<int, QStringList>& All() const { return lines_; }
    void Keep(int team, const QStringList& lines) { lines_[team] = lines; }
    void Forget(int team) { lines_.erase(team); }
    void Withdraw(int team); // another one has its place by now
    void Clear() { lines_.clear(); }

    void Save() const; // a failure raises EFileError

private:
    const QString fileName_;
    QString command_, other_; // "2010015;"
    std::map<int, QStringList> lines_;
};
