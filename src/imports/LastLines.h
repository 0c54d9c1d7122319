// What lists from elsewhere have last said of each team. Such a list comes every day, and most of
// it is old: only what is new in it changes something, so that the desk's changes stay.
//
// Each import command has its own lines, and the downloads of XML lists those of the command that
// reads the same from a file. All lie in one text file in the competition's folder, a
// line with the command's window code and the team's IdNr in front: "2010015;17;;5;45;…", or -17
// when that team has left. It may be missing, or of another state of the competition; then
// everything is new.
#pragma once

#include <QStringList>

#include <functional>
#include <map>

struct TLastTeam {
    TLastTeam(int idNr, bool hasLeft = false) : IdNr(idNr), HasLeft(hasLeft) {}
    int IdNr;
    // Its place was given up, or it was deleted with all others: another one may have that number.
    bool HasLeft;
    auto operator<=>(const TLastTeam&) const = default;
};

class TLastLines {
public:
    // While there are none of that command, those of the other one count and become its own.
    TLastLines(const QString& wkVerz, int command, int other = 0);

    // Also of teams that the desk has deleted since.
    using TTeams = std::map<TLastTeam, QStringList>;
    const TTeams& All() const { return lines_; }
    void Keep(TLastTeam team, const QStringList& lines) { lines_[team] = lines; }
    void Forget(TLastTeam team) { lines_.erase(team); }
    // It was deleted and entered anew. When this is saved, the lines of all commands go along.
    void Renumber(int idNr, int newIdNr) { newNumbers_[idNr] = newIdNr; }
    void Clear() { lines_.clear(); }

    // One desk at a time saves, and waits for the others: it would undo what they save meanwhile. A
    // failure raises EError.
    void Save() const;
    // For who changes a few of them: nothing from another desk comes in between, which would be
    // lost.
    static void Change(const QString& wkVerz, int command,
                       const std::function<void(TLastLines& lines)>& change);
    // The desk has given up the team's place: whoever gets it is another one, also of the same
    // club. For the lines of all import commands.
    static void LeavePlace(const QString& wkVerz, int team);

    inline static int LongestTurn = 10000; // milliseconds. Tests are less patient

private:
    void SaveInto(QStringList stored) const;

    const QString fileName_;
    const QStringList stored_; // the lines of all commands, as they were read
    QString command_, other_;  // "2010015;"
    TTeams lines_;
    std::map<int, int> newNumbers_;
};
