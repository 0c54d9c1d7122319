#include "data/export/CSVWriter.h"

#include "framework/basics/ZNML.h"
#include "framework/config/QVAppCfg.h"

#include <QRegularExpression>

// Replaces line breaks by blanks, since files are read line by line.
static QString ReplaceLineBreaks(QString text) {
    static const QRegularExpression lineBreak("\\s*[\\r\\n]\\s*");
    if (text.contains('\n') || text.contains('\r')) text.replace(lineBreak, " ");
    return text;
}

// Adds a leading blank to a text that a spreadsheet would calculate. Imports remove it again.
// Amounts such as "-12,50" and telephone numbers such as "+41 41 870" stay as they are.
static QString EscapeFormula(const QString& text) {
    static const QRegularExpression formula(R"(^(?!-\d[\d.,]*$|\+[\d ]+$)[=+@-])");
    return formula.match(text).hasMatch() ? ' ' + text : text;
}

static QString FormatColumns(const QStringList& values, bool areTexts) {
    const QChar delimiter = GetCSVDelimiter();
    const QString chosen = GetCSVStringDelimiter();
    const QChar quote = chosen.isEmpty() ? QChar('"') : chosen[0];
    QString columns;
    for (const QString& value : values) {
        QString column =
            areTexts ? EscapeFormula(ReplaceLineBreaks(value)) : ReplaceLineBreaks(value);
        const bool isQuoted = (areTexts && !chosen.isEmpty()) || column.contains(delimiter) ||
                              column.startsWith(quote);
        if (isQuoted) column = quote + column.replace(quote, QString(2, quote)) + quote;
        columns += column + delimiter;
    }
    return columns;
}

QString CSVTextColumns(const QStringList& texts) {
    return FormatColumns(texts, true);
}

QString CSVValueColumns(const QStringList& values) {
    return FormatColumns(values, false);
}

QString CSVLabels(const QStringList& texts, const QString& suffix) {
    QStringList labels;
    for (const QString& text : texts) labels << MLText(text) + suffix;
    return CSVValueColumns(labels);
}

QString CSVEmptyColumns(int count) {
    return QString(count, GetCSVDelimiter());
}
