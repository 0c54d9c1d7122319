#include "imports/ImportFile.h"

#include "framework/basics/ZNML.h"
#include "platform/Files.h"

QStringList ReadImportFile(const QString& fileName, const QString& label, QChar delimiter) {
    constexpr int ShownLength = 30;
    const auto fail = [](const QString& text) { throw EError(text.toStdString()); };
    QStringList lines;
    try {
        lines = TTextReader(FindPath(fileName)).ReadLines();
    } catch (const EFileError&) {
        fail(MLText("Datei konnte nicht geoeffnet werden:") + ' ' + ForPeople(fileName));
    }
    const QString first = lines.value(0);
    if (!label.isEmpty() && !first.startsWith(label + delimiter)) {
        fail(MLText("Falsches Format der Import-Datei") + ":\n" + first.left(ShownLength) + "...");
    }
    // What a crash or a broken copy leaves in a file.
    if (std::ranges::any_of(lines, [](const QString& line) { return line.contains(QChar()); })) {
        fail(MLText("Die Datei enthaelt ungueltige Zeichen"));
    }
    return lines;
}
