#include "imports/StatedFields.h"

template <class T>
static void Set(TField& field, const std::optional<T>& value) {
    field.SetValue(value ? QVariant(*value) : QVariant());
}

void TStatedFields::Text(const QString& name, int field) const {
    if (line_.States(field)) table_.FieldByName(name).SetValue(line_.Text(field));
}

void TStatedFields::Int(const QString& name, int field) const {
    if (line_.StatesWhole(field)) Set(table_.FieldByName(name), line_.Whole(field));
}

void TStatedFields::Betrag(const QString& name, int field) const {
    if (line_.StatesAmount(field)) Set(table_.FieldByName(name), line_.Amount(field));
}

void TStatedFields::IsX(const QString& name, int field) const {
    if (const auto isX = line_.Mark(field)) table_.FieldByName(name).SetValue(*isX);
}

void TStatedFields::Maennlich(const QString& name, int field) const {
    if (const auto isMale = line_.Maennlich(field)) table_.FieldByName(name).SetValue(*isMale);
}
