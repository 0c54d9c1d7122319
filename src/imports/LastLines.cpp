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

TLastLines::TLastLines(const QString& wkVerz, int command)
    : fileName_(FileOf(wkVerz)),
      stored_(ReadLines(fileName_)),
      command_(QString::number(command) + ';') {
    for (const QString& line : stored_) {
        const qsizetype end = line.indexOf(';', command_.size());
        if (!line.startsWith(command_) || end < 0) continue;
        lines_[line.mid(command_.size(), end - command_.size()).toInt()] += line.mid(end + 1);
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
    const TLines before = lines.All();
    change(lines);
    if (lines.All() != before) lines.SaveInto(lines.stored_);
}

void TLastLines::SaveInto(QStringList lines) const {
    lines.removeIf([this](const QString& line) { return line.startsWith(command_); });
    for (const auto& [number, its] : lines_) {
        for (const QString& line : its) lines += command_ + QString::number(number) + ';' + line;
    }
    if (lines.isEmpty() && !QFileInfo::exists(FindPath(fileName_))) return;
    lines += QString();
    ReplaceFile(FindPath(fileName_), lines.join('\n').toUtf8());
}
