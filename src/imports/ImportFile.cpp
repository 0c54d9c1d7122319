#include "imports/ImportFile.h"

#include "framework/basics/ZNML.h"
#include "platform/files/Files.h"

#include <QFile>
#include <QRegularExpression>

// If the file begins with `label`, only the delimiter is wrong. Otherwise it is the wrong file, or
// its first caption was renamed.
static QString WrongFormatAdvice(const QString& firstLine, const QString& label) {
    if (firstLine.startsWith(label) || firstLine.startsWith('"' + label + '"')) {
        return MLText("Waehlen Sie oben das Trennzeichen, das die Datei hat!");
    }
    static const QHash<QString, const char*> lists{{"QV0001_V12", "Meldungen - Staffeln einzeln"},
                                                   {"QV0003_V12", "Kategorien"},
                                                   {"QV0004", "Vereine"},
                                                   {"QV0015", "Bahnen"},
                                                   {"QV0018_V12", "Meldungen - Staffeln einzeln"},
                                                   {"QV0020", "Bahnverteilung"},
                                                   {"QV0022", "Bahnverteilung"},
                                                   {"AM0009a", "Archiv - Teilnehmer einzeln"},
                                                   {"AM0010", "Archiv - Vereine"},
                                                   {"AM0011_V12", "Archiv - Kategorien"}};
    if (const char* const list = lists.value(label)) {
        return MLText("Gebraucht wird der CSV-Export der Liste \"%1\", der so beginnt: %2")
            .arg(MLText(list), label);
    }
    return MLText("Die erste Ueberschrift der Datei muss bleiben, wie sie exportiert wird:") + ' ' +
           label;
}

// Joins lines only if they then form a valid record, so a stray quote affects no other line.
static QStringList JoinMultilineCells(const QStringList& lines, const TCSVFormat& format) {
    const QString quote = QRegularExpression::escape(format.Quote);
    const QString delimiter = QRegularExpression::escape(format.Delimiter);
    const QString cell = QString("(?:%1(?:[^%1]++|%1%1)*+%1|[^%1%2]*+)").arg(quote, delimiter);
    const QRegularExpression record(QString("\\A%1(?:%2%1)*+\\z").arg(cell, delimiter));
    const auto isOpen = [&](const QString& line) { return line.count(format.Quote) % 2 == 1; };
    QStringList joined;
    for (auto line = lines.begin(); line != lines.end(); ++line) {
        joined += *line;
        if (!isOpen(*line)) continue;
        const auto end = std::find_if(line + 1, lines.end(), isOpen);
        if (end == lines.end()) continue;
        const QString whole = QStringList(line, end + 1).join(' ');
        if (!record.match(whole).hasMatch()) continue;
        joined.last() = whole;
        line = end;
    }
    return joined;
}

QStringList ReadImportFile(const QString& fileName, const QString& requiredLabel,
                           const TCSVFormat& format) {
    constexpr int ShownLength = 30;
    const auto fail = [](const QString& text) { throw EError(text.toStdString()); };
    QStringList lines;
    try {
        lines = JoinMultilineCells(TTextReader(PathAsOnDisk(fileName)).ReadLines(), format);
    } catch (const EFileError&) {
        fail(MLText("Datei konnte nicht geoeffnet werden:") + ' ' + ToSystemPath(fileName));
    }
    const QString first = lines.value(0);
    // A spreadsheet may have put the label in quotes.
    if (!requiredLabel.isEmpty() && !first.startsWith(requiredLabel + format.Delimiter) &&
        !first.startsWith('"' + requiredLabel + '"' + format.Delimiter)) {
        fail(MLText("Falsches Format der Import-Datei") + ":\n" + first.left(ShownLength) +
             "...\n" + WrongFormatAdvice(first, requiredLabel));
    }
    // A crash or an incomplete copy can leave null characters in the file.
    if (std::ranges::any_of(lines, [](const QString& line) { return line.contains(QChar()); })) {
        fail(MLText("Die Datei enthaelt ungueltige Zeichen"));
    }
    return lines;
}

static bool EndsWithLineEnd(const QString& fileName) {
    constexpr int WidestCharacter = 2; // in UTF-16
    QFile file(PathAsOnDisk(fileName));
    if (!file.open(QIODevice::ReadOnly) || !file.seek(file.size() - WidestCharacter)) return false;
    const QByteArray end = file.readAll().replace('\0', "");
    return end.endsWith('\n') || end.endsWith('\r');
}

bool IsFileTruncated(const QString& fileName, const QStringList& lines, const TCSVFormat& format,
                     int columnsPerGroup) {
    const qsizetype last = lines.size() - 1;
    if (last < 1 || lines[last].trimmed().isEmpty() || EndsWithLineEnd(fileName)) return false;
    const auto columns = [&](qsizetype line) { return TImportLine(lines[line], format).Count(); };
    const int missing = columns(0) - columns(last);
    if (columnsPerGroup > 0 && missing % columnsPerGroup == 0) return false;
    return missing > 0 && columns(last) < columns(last - 1);
}

bool HasMovedColumns(const QString& head, const QString& columns, const TCSVFormat& format) {
    const TImportLine fileHead(head, format), ownHead(format.Delimiter + columns, format);
    const QStringList captions = ownHead.Texts(1, ownHead.Count());
    for (int field = 2; field <= fileHead.Count(); ++field) {
        const QString caption = fileHead.Text(field);
        if (caption.isEmpty() || caption == ownHead.Text(field)) continue;
        if (captions.contains(caption)) return true;
    }
    return false;
}
