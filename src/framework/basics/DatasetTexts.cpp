#include "framework/basics/DatasetTexts.h"

#include "tables/dataset/Dataset.h"

QString GetNameStr(TDataSet& dataSet, int layout, const QString& suffix) {
    const QString name = dataSet.FieldByName("Name" + suffix).AsString().trimmed();
    const QString firstName = dataSet.FieldByName("Vorname" + suffix).AsString().trimmed();
    const auto join = [](const QString& first, const QString& second) {
        return first.isEmpty() ? second : first + " " + second;
    };
    switch (layout) {
    case nlNameFirst:
        return join(name, firstName);
    case nlNameComma: {
        const bool hasBoth = !name.isEmpty() && !firstName.isEmpty();
        return name + (hasBoth ? ", " : "") + firstName;
    }
    default:
        return join(firstName, name);
    }
}
