/*
 * Describes the columns in which a link stores its values. Each field combines a column's
 * definition with a function that returns the current value and, except for XMLVersionField(), one
 * that takes over a stored value. These functions hold references, so the variables must outlive
 * the fields.
 */
#include "services/link/LinkField.h"

#include "framework/basics/AllgemeinText.h"
#include "framework/basics/WKZeit.h"

TLinkField IdField(const QString& name, int& id) {
    return {{name, ftInteger},
            [&id] { return IntToVar(id); },
            [&id](const QVariant& value) { id = VarToInt(value); }};
}

TLinkField IntField(const QString& name, int& number, int ifNull, const QVariant& created) {
    return {{name, ftInteger, 0, created},
            [&number] { return number; },
            [&number, ifNull](const QVariant& value) {
                // `ifNull` matters only here: the number is written back as it is, so a NULL that
                // was read becomes `ifNull`.
                number = value.isNull() ? ifNull : value.toInt();
            }};
}

TLinkField TextField(const QString& name, int size, QString& text) {
    return {{name, ftString, size},
            [&text] { return text; },
            [&text](const QVariant& value) { text = value.toString(); }};
}

TLinkField DateField(const QString& name, QDate& date) {
    return {{name, ftDateTime},
            [&date] { return date.isValid() ? QVariant(date.startOfDay()) : QVariant(); },
            [&date](const QVariant& value) { date = value.toDate(); }};
}

TLinkField BoolField(const QString& name, bool& value) {
    return {{name, ftBoolean, 0, false},
            [&value] { return value; },
            [&value](const QVariant& stored) { value = stored.toBool(); }};
}

TLinkField NullzeitField(int& nullzeit) {
    // A stored NULL is read as 0, not as Zeit::Keine.
    return IntField("WKNullzeit", nullzeit, 0, Zeit::Keine);
}

TLinkField XMLVersionField() {
    constexpr int Version = 3;
    return {{"XMLVersion", ftInteger, 0, Version}, [] { return Version; }};
}

std::vector<TLinkField> WithRaceIdFields(std::vector<TLinkField> fields, TRaceIds& ids) {
    for (size_t i = 0; i < ids.size(); ++i) {
        // Column names count from 1, so ids[0] belongs to RaceIdNr1. The elements of `ids` must
        // stay in place while the fields are in use.
        fields.push_back(IntField("RaceIdNr" + QString::number(i + 1), ids[i], -1));
    }
    return fields;
}
