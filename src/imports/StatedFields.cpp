#include "imports/StatedFields.h"

#include "framework/tabledb/DBFieldTexts.h"

void TStatedFields::Text(const QString& name, int field) const {
    if (line_.States(field)) table_.FieldByName(name).SetValue(line_.Text(field));
}

void TStatedFields::Int(const QString& name, int field) const {
    if (line_.States(field)) SetIntFeldFromStr(table_, name, line_.Text(field));
}

void TStatedFields::Betrag(const QString& name, int field) const {
    const QString text = line_.Text(field);
    if (line_.States(field)) SetCurrencyFieldFromText(table_, name, text, !text.isEmpty());
}

void TStatedFields::IsX(const QString& name, int field) const {
    if (!line_.Text(field).isEmpty()) table_.FieldByName(name).SetValue(line_.IsX(field));
}

void TStatedFields::Maennlich(const QString& name, int field) const {
    if (!line_.Text(field).isEmpty()) table_.FieldByName(name).SetValue(!line_.IsF(field));
}
