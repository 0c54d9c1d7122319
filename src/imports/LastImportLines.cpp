#include "imports/LastImportLines.h"

#include "data/competition/WKFolders.h"
#include "platform/files/Files.h"

#include <QFileInfo>

static QStringList ReadNonEmptyLines(const QString& fileName) {
    if (!QFileInfo::exists(fileName)) return {};
    return QString::fromUtf8(ReadWholeFile(fileName)).split('\n', Qt::SkipEmptyParts);
}

TLastImportLines::TLastImportLines(const QString& wkVerz, int command)
    : fileName_(PathAsOnDisk(WithSlash(wkVerz) + LastLinesFile)),
      command_(QString::number(command) + ';') {
    for (const QString& line : ReadNonEmptyLines(fileName_)) {
        const qsizetype end = line.indexOf(';', command_.size());
        if (!line.startsWith(command_) || end < 0) continue;
        lines_[line.mid(command_.size(), end - command_.size()).toInt()] += line.mid(end + 1);
    }
}

void TLastImportLines::WriteLines() const {
    QStringList lines = ReadNonEmptyLines(fileName_);
    lines.removeIf([this](const QString& line) { return line.startsWith(command_); });
    for (const auto& [number, numberLines] : lines_) {
        for (const QString& line : numberLines)
            lines += command_ + QString::number(number) + ';' + line;
    }
    if (lines.isEmpty() && !QFileInfo::exists(fileName_)) return;
    lines += QString();
    ReplaceFile(fileName_, lines.join('\n').toUtf8());
}
