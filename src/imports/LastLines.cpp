#include "imports/LastLines.h"

#include "data/competition/WKFolders.h"
#include "platform/files/Files.h"
#include "tables/engine/KarteiEngine.h"

#include <QDeadlineTimer>
#include <QFileInfo>
#include <QThread>

static QStringList ReadLines(const QString& fileName) {
    if (!QFileInfo::exists(FindPath(fileName))) return {};
    return QString::fromUtf8(ReadWholeFile(fileName)).split('\n', Qt::SkipEmptyParts);
}

TLastLines::TLastLines(const QString& wkVerz, int command, int other)
    : fileName_(WithSlash(wkVerz) + LastLinesFile),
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
    SaveInto(ReadLines(fileName_));
}

void TLastLines::Change(const QString& wkVerz, int command,
                        const std::function<void(TLastLines& lines)>& change) {
    const TLastLinesTurn turn(wkVerz);
    TLastLines lines(wkVerz, command);
    const TTeams before = lines.All();
    change(lines);
    if (lines.All() != before) lines.SaveInto(lines.stored_);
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

TLastLinesTurn::TLastLinesTurn(const QString& wkVerz) {
    constexpr int longest = 1000, pause = 5; // milliseconds; most turns take some of them
    const QString fileName = FindPath(WithSlash(wkVerz) + "Importe.lck");
    for (const QDeadlineTimer end(longest); !lock_ && !end.hasExpired();) {
        try {
            lock_.emplace(fileName);
        } catch (const EKarteiEngineError&) {
            QThread::msleep(pause);
        }
    }
}
