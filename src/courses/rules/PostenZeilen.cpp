#include "courses/rules/PostenZeilen.h"

#include "framework/basics/ZNML.h"

QStringList GetPostenTexts(const QList<int>& posten, bool withStart, bool withZiel) {
    QStringList texts;
    if (withStart) texts += MLText("S_Startcourse");
    for (const int codeNr : posten) texts += QString::number(codeNr);
    if (withZiel) texts += MLText("Z_Finishcourse");
    return texts;
}

QList<QStringList> WrapPosten(const QStringList& entries, int columns, int indent) {
    QList<QStringList> lines;
    for (qsizetype next = 0; columns > 0 && next < entries.size();) {
        const int empty = lines.isEmpty() ? 0 : std::min(indent, columns - 1);
        int count = columns - empty;
        if (count > 1 && entries.size() - next == count + 1) --count;
        lines += QStringList(empty, QString()) + entries.mid(next, count);
        next += count;
    }
    return lines;
}
