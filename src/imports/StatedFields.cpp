#include "imports/StatedFields.h"

template <class T>
static void SetOrClear(TField& field, const std::optional<T>& value) {
    field.SetValue(value ? QVariant(*value) : QVariant());
}

void TStatedFields::WriteText(const QString& tableField, int lineField) const {
    if (line_.OverwritesField(lineField))
        table_.FieldByName(tableField).SetValue(line_.Text(lineField));
}

void TStatedFields::WriteNumber(const QString& tableField, int lineField) const {
    if (line_.IsNumberStated(lineField))
        SetOrClear(table_.FieldByName(tableField), line_.WholeNumber(lineField));
}

void TStatedFields::WriteAmount(const QString& tableField, int lineField) const {
    if (line_.IsAmountStated(lineField))
        SetOrClear(table_.FieldByName(tableField), line_.Amount(lineField));
}

void TStatedFields::WriteYesOrNo(const QString& tableField, int lineField) const {
    if (const auto isX = line_.YesOrNo(lineField)) table_.FieldByName(tableField).SetValue(*isX);
}

void TStatedFields::WriteMaennlich(const QString& tableField, int lineField) const {
    if (const auto isMale = line_.Maennlich(lineField))
        table_.FieldByName(tableField).SetValue(*isMale);
}
