/*
 * Joins field, operator and value to one condition; only numbers and Null stay without quotes.
 */
#include "tables/dataset/FilterText.h"

#include "tables/dataset/FieldDef.h"

QString FilterText(const QString& field, const QVariant& value, const QString& comparison) {
    QString text = ValueAsText(value);
    const int type = value.typeId();
    // QVariant can also convert texts to double, so they are excluded explicitly: the text "12"
    // stays quoted.
    const bool isNumber =
        type != QMetaType::QString && type != QMetaType::QByteArray && value.canConvert<double>();
    if (!value.isValid()) {
        text = "NULL";
    } else if (!isNumber) {
        text = "'" + text.replace("'", "''") + "'";
    }
    return field + comparison + text;
}
