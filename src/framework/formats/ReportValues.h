// Field values as lists, labels and exports write them, so that empty values, zeros, flags and
// amounts look the same everywhere. Null is QVariant() and gives an empty text unless it says
// otherwise. Separators and currency are those of the user's system.
#pragma once

#include <QString>
#include <QVariant>

// Without AllowZero only values above 0 show.
QString VarToRptIntStr(const QVariant& value, bool allowZero, bool withPlus, bool allowNegative);
QString IntFeldToRptStr(const QVariant& value, bool allowZero = false);
QString IntFeldToRptStrNull(const QVariant& value); // every number shows

// At least two digits: "07". Nothing for what is below 0.
QString Int2FeldToRptStrEx(const QVariant& value, bool mod100);
QString Int2FeldToRptStr(const QVariant& value); // the last two: 1985 is "85"

// With the decimals that money has.
QString ZahlFeldToRptStr(const QVariant& value, bool allowZero, bool asCurrency);
QString BetragFeldToRptStr(const QVariant& value); // "0,00 €" for 0
QString FloatFeldToRptStr(const QVariant& value, int digits);

// True is male, Null mixed.
QString GeschlechtFeldToRptStr(const QVariant& value);  // translated
QString GeschlechtFeldToKuerzel(const QVariant& value); // "M", "F", "B"

QString BoolFeldToRptStr(const QVariant& value, bool translated); // yes and no, or "X" and nothing
QString BoolFeldToX(const QVariant& value);
QString BoolFeldTo0X(const QVariant& value); // "X", else "0"
