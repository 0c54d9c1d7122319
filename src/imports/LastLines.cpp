#include "imports/LastLines.h"

#include "data/competition/WKFolders.h"
#include "platform/Files.h"

#include <QFileInfo>

static QStringList ReadLines(const QString& fileName) {
    if (!QFileInfo::exists(FindPath(fileName))) return {};
    return QString::fromUtf8(ReadWholeFile(fileName)).split('\n', Qt::SkipEmptyParts);
}

TLastLines::TLastLines(const QString& wkVerz, int command)
    : fileName_(WithSlash(wkVerz) + LastLinesFile), command_(QString::number(command) + ';') {
    for (const QString& line : ReadLines(fileName_)) {
        if (!line.startsWith(command_)) continue;
        const qsizetype end = line.indexOf(';', command_.size());
        const int team = line.mid(command_.size(), end - command_.size()).toInt();
        if (end > 0 && team != 0) lines_[team] += line.mid(end + 1);
    }
}

void TLastLines::Save() const {
    QStringList lines = ReadLines(fileName_);
    lines.removeIf([this](const QString& line) { return line.startsWith(command_); });
    for (const auto& [team, its] : lines_) {
        for (const QString& line : its) lines += command_ + QString::number(team) + ';' + line;
    }
    if (lines.isEmpty() && !QFileInfo::exists(FindPath(fileName_))) return;
    lines += QString();
    ReplaceFile(FindPath(fileName_), lines.join('\n').toUtf8());
}
