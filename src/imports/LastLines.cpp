#include "imports/LastLines.h"

#include "data/competition/WKFolders.h"
#include "platform/files/Files.h"
#include "tables/engine/SharedFiles.h"

#include <QFileInfo>

static QString FileOf(const QString& wkVerz) {
    return WithSlash(wkVerz) + LastLinesFile;
}

static QStringList ReadLines(const QString& fileName) {
    if (!QFileInfo::exists(FindPath(fileName))) return {};
    return QString::fromUtf8(ReadWholeFile(fileName)).split('\n', Qt::SkipEmptyParts);
}

TLastLines::TLastLines(const QString& wkVerz, int command, int other)
    : fileName_(FileOf(wkVerz)),
      stored_(ReadLines(fileName_)),
      command_(QString::number(command) + ';'),
      other_(QString::number(other) + ';') {
    for (const QString& its : {command_, other_}) {
        if (!lines_.empty()) return;
        for (const QString& line : stored_) {
            if (!line.startsWith(its)) continue;
            const qsizetype end = line.indexOf(';', its.size());
            const int team = line.mid(its.size(), end - its.size()).toInt();
            if (end > 0 && team != 0) lines_[{std::abs(team), team < 0}] += line.mid(end + 1);
        }
    }
}

void TLastLines::Save() const {
    const TFileLock turn(FindPath(fileName_ + ".lck"), LongestTurn);
    SaveInto(ReadLines(fileName_));
}

void TLastLines::Change(const QString& wkVerz, int command,
                        const std::function<void(TLastLines& lines)>& change) {
    const TFileLock turn(FindPath(FileOf(wkVerz) + ".lck"), LongestTurn);
    TLastLines lines(wkVerz, command);
    const TTeams before = lines.All();
    change(lines);
    if (lines.All() != before) lines.SaveInto(lines.stored_);
}

void TLastLines::LeavePlace(const QString& wkVerz, int team) {
    constexpr int none = 0;
    const TFileLock turn(FindPath(FileOf(wkVerz) + ".lck"), LongestTurn);
    TLastLines lines(wkVerz, none);
    lines.Renumber(team, -team);
    lines.SaveInto(lines.stored_);
}

void TLastLines::SaveInto(QStringList lines) const {
    lines.removeIf([this](const QString& line) {
        return line.startsWith(command_) || line.startsWith(other_);
    });
    for (const auto& [team, its] : lines_) {
        const QString number = QString::number(team.HasLeft ? -team.IdNr : team.IdNr);
        for (const QString& line : its) lines += command_ + number + ';' + line;
    }
    if (lines.isEmpty() && !QFileInfo::exists(FindPath(fileName_))) return;
    for (QString& line : lines) {
        const qsizetype number = line.indexOf(';') + 1, end = line.indexOf(';', number);
        const auto its = newNumbers_.find(line.mid(number, end - number).toInt());
        if (its != newNumbers_.end()) {
            line.replace(number, end - number, QString::number(its->second));
        }
    }
    lines += QString();
    ReplaceFile(FindPath(fileName_), lines.join('\n').toUtf8());
}
