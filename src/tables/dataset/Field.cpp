/*
 * The getters and SetValue pass on to the dataset, which holds the values; the field itself keeps
 * only its definition and label. Typed getters fetch the value and convert it through ValueAs().
 */
#include "tables/dataset/Field.h"

#include "tables/dataset/Dataset.h"

const QString& TField::DisplayLabel() const {
    if (!label_.isEmpty()) return label_;
    return def_.DisplayLabel.isEmpty() ? def_.Name : def_.DisplayLabel;
}

QVariant TField::Value() const {
    return dataSet_.FieldValue(*this);
}

QVariant TField::OldValue() const {
    return dataSet_.OldFieldValue(*this);
}

void TField::SetValue(const QVariant& value) {
    dataSet_.SetFieldValue(*this, value);
}

bool TField::IsNull() const {
    return !Value().isValid();
}

QVariant TField::ValueAs(TFieldType type) const {
    const QVariant value = Value();
    // The temporary definition has Size 0, so no length limit applies here. Null stays an invalid
    // QVariant, which toInt() and the like read as 0.
    return type == def_.DataType ? value : ToFieldValue({def_.Name, type}, value);
}

QString TField::AsString() const {
    return ValueAsText(Value());
}

int TField::AsInteger() const {
    return ValueAs(ftInteger).toInt();
}

qint64 TField::AsLargeInt() const {
    return ValueAs(ftLargeint).toLongLong();
}

double TField::AsFloat() const {
    return ValueAs(ftFloat).toDouble();
}

bool TField::AsBoolean() const {
    return ValueAs(ftBoolean).toBool();
}

QDateTime TField::AsDateTime() const {
    return ValueAs(ftDateTime).toDateTime();
}
