// Gets and sets values by name. For several names, separated by ";", the value is a QVariantList.
#pragma once

#include "base/Errors.h"

#include <QStringList>
#include <QVariant>

template <class TGet>
QVariant GetNamedValues(const QString& names, TGet get) {
    // A single name gives the bare value, not a list. A separator decides this, not the number of
    // names: "Name;" gives a list with one value.
    if (!names.contains(';')) return get(names);
    QVariantList values;
    for (const QString& name : names.split(';', Qt::SkipEmptyParts)) {
        values.append(get(name.trimmed()));
    }
    return values;
}

template <class TSet>
void SetNamedValues(const QString& names, const QVariant& value, TSet set) {
    if (!names.contains(';')) return set(names, value);
    const QStringList list = names.split(';', Qt::SkipEmptyParts);
    const QVariantList values = value.toList();
    // Checked before the first call of `set`, so that a list that is too short changes nothing.
    // Surplus values are ignored.
    if (values.size() < list.size()) {
        throw EDatabaseError(QString("Für '%1' fehlen Werte").arg(names).toStdString());
    }
    for (qsizetype i = 0; i < list.size(); ++i) set(list[i].trimmed(), values[i]);
}
