#include "framework/basics/DatasetTexts.h"

#include "tables/dataset/Dataset.h"

// Joins the names in the order of the layout. If the second one is empty, the text ends with a
// blank, except with nlNameComma.
QString FormatName(const QString& name, const QString& vorname, int layout) {
    const QString last = name.trimmed(), first = vorname.trimmed();
    const auto join = [](const QString& front, const QString& back) {
        return front.isEmpty() ? back : front + " " + back;
    };
    switch (layout) {
    case nlNameFirst:
        return join(last, first);
    case nlNameComma:
        return last + (!last.isEmpty() && !first.isEmpty() ? ", " : "") + first;
    default:
        return join(first, last);
    }
}

QString GetNameStr(TDataSet& dataSet, int layout, const QString& suffix) {
    return FormatName(dataSet.FieldByName("Name" + suffix).AsString(),
                      dataSet.FieldByName("Vorname" + suffix).AsString(), layout);
}
