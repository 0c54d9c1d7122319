/*
 * Takes stored texts apart from front to back. Each read removes what it has consumed from rest_,
 * so parts must be read in the order in which they were written.
 */
#include "reports/model/StoredParts.h"

#include "framework/basics/AllgemeinText.h"

QString TStoredParts::ReadQuoted() {
    if (!rest_.startsWith('"')) return {};
    for (qsizetype i = 1; i + 1 < rest_.size(); ++i) {
        if (rest_[i] != '"') continue;
        if (rest_[i + 1] == ',') {
            const QString text = DequoteStr(rest_.left(i + 1), '"');
            rest_.remove(0, i + 2);
            return text;
        }
        // Skips the second mark of a pair, which could otherwise end the text if a comma follows
        // it.
        if (rest_[i + 1] == '"') ++i;
    }
    return {};
}

void TStoredParts::ReadNumber(int& value) {
    if (rest_.isEmpty()) return;
    int end = 0;
    bool isNumber;
    const int number = ReadToDelim(rest_, end, ",;").trimmed().toInt(&isNumber);
    rest_.remove(0, end);
    if (isNumber) {
        value = number;
    } else {
        ok_ = false;
    }
}

QString QuoteText(QString text) {
    return '"' + text.replace('"', "\"\"") + '"';
}

std::vector<int> ParseSerienFeldIds(const QString& serienSpalten) {
    QStringList parts = serienSpalten.split(',');
    // The comma at the end yields an empty last part: "23,40," splits into three.
    parts.removeLast();
    std::vector<int> ids;
    for (const QString& part : parts) {
        bool isNumber;
        const int id = part.trimmed().toInt(&isNumber);
        if (!isNumber) break;
        ids.push_back(id);
    }
    return ids;
}
