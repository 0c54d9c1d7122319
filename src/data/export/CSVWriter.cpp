#include "data/export/CSVWriter.h"

#include "framework/basics/ZNML.h"
#include "framework/config/QVAppCfg.h"

#include <QRegularExpression>

// Line breaks would end the line: files are read line by line.
static QString OnOneLine(QString text) {
    static const QRegularExpression lineBreak("\\s*[\\r\\n]\\s*");
    if (text.contains('\n') || text.contains('\r')) text.replace(lineBreak, " ");
    return text;
}

// Spreadsheets would calculate it. Imports trim what they read. "-12,50" stays an amount, and
// "+41 41 870" a telephone number.
static QString NoFormula(const QString& text) {
    static const QRegularExpression formula(R"(^(?!-\d[\d.,]*$|\+[\d ]+$)[=+@-])");
    return formula.match(text).hasMatch() ? ' ' + text : text;
}

static QString Columns(const QStringList& values, bool areTexts) {
    const QChar delimiter = GetCSVDelimiter();
    const QString chosen = GetCSVStringDelimiter();
    const QChar quote = chosen.isEmpty() ? QChar('"') : chosen[0];
    QString columns;
    for (const QString& value : values) {
        QString column = areTexts ? NoFormula(OnOneLine(value)) : OnOneLine(value);
        const bool isQuoted = (areTexts && !chosen.isEmpty()) || column.contains(delimiter) ||
                              column.startsWith(quote);
        if (isQuoted) column = quote + column.replace(quote, QString(2, quote)) + quote;
        columns += column + delimiter;
    }
    return columns;
}

QString CSVTexts(const QStringList& texts) {
    return Columns(texts, true);
}

QString CSVValues(const QStringList& values) {
    return Columns(values, false);
}

QString CSVLabels(const QStringList& texts, const QString& suffix) {
    QStringList labels;
    for (const QString& text : texts) labels << MLText(text) + suffix;
    return CSVValues(labels);
}

QString CSVEmpty(int count) {
    return QString(count, GetCSVDelimiter());
}
