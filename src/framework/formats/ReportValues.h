// Formats field values for lists, labels and exports, with the separators and the currency of the
// user's system. Null is QVariant() and gives an empty text unless a comment says otherwise.
#pragma once

#include <QString>
#include <QVariant>

// Returns an empty text for 0 without `allowZero`, and for negative numbers unless both `allowZero`
// and `allowNegative` are set.
QString VarToRptIntStr(const QVariant& value, bool allowZero, bool withPlus, bool allowNegative);
QString IntFeldToRptStr(const QVariant& value, bool allowZero = false);
QString IntFeldToRptStrNull(const QVariant& value); // also shows 0 and negative numbers

// Returns at least two digits, such as "07", and with `mod100` only the last two. Negative numbers
// give an empty text.
QString Int2FeldToRptStrEx(const QVariant& value, bool mod100);
QString Int2FeldToRptStr(const QVariant& value); // the last two digits: "85" for 1985

// Always rounds to the decimals of the currency. `asCurrency` adds the currency symbol.
QString ZahlFeldToRptStr(const QVariant& value, bool allowZero, bool asCurrency);
QString BetragFeldToRptStr(const QVariant& value); // "0,00 €" for 0
QString FloatFeldToRptStr(const QVariant& value, int digits);

// The sex of a person or class: true is male, Null mixed.
QString GeschlechtFeldToRptStr(const QVariant& value);  // translated
QString GeschlechtFeldToKuerzel(const QVariant& value); // "M", "F", "B"

// Returns a translated yes or no or, if `translated` is false, "X" or an empty text.
QString BoolFeldToRptStr(const QVariant& value, bool translated);
QString BoolFeldToX(const QVariant& value);
QString BoolFeldTo0X(const QVariant& value); // "X" or "0"
