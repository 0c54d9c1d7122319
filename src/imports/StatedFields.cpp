#include "imports/StatedFields.h"

template <class T>
static void SetOrClear(TField& field, const std::optional<T>& value) {
    field.SetValue(value ? QVariant(*value) : QVariant());
}

void TStatedFields::WriteText(const QString& name, int field) const {
    if (line_.IsStated(field)) table_.FieldByName(name).SetValue(line_.Text(field));
}

void TStatedFields::WriteNumber(const QString& name, int field) const {
    if (line_.IsNumberStated(field)) SetOrClear(table_.FieldByName(name), line_.WholeNumber(field));
}

void TStatedFields::WriteAmount(const QString& name, int field) const {
    if (line_.IsAmountStated(field)) SetOrClear(table_.FieldByName(name), line_.Amount(field));
}

void TStatedFields::WriteYesOrNo(const QString& name, int field) const {
    if (const auto isX = line_.YesOrNo(field)) table_.FieldByName(name).SetValue(*isX);
}

void TStatedFields::WriteMaennlich(const QString& name, int field) const {
    if (const auto isMale = line_.Maennlich(field)) table_.FieldByName(name).SetValue(*isMale);
}
