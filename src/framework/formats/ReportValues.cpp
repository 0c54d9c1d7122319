#include "framework/formats/ReportValues.h"

#include "framework/basics/ZNML.h"
#include "framework/controls/edits/ZNNumberEdit.h"
#include "platform/system/System.h"

#include <cmath>

namespace {

qint64 RoundToInt(const QVariant& value) {
    return value.typeId() == QMetaType::Double
               ? static_cast<qint64>(std::nearbyint(value.toDouble())) // rounds halves to even
               : value.toLongLong();
}

// Rounds to 15 digits first, so that 2.675 with two decimals becomes 2.68, although the nearest
// double is a little below 2.675.
double RoundTo(double value, int digits) {
    const double scale = std::pow(10.0, digits);
    const double rounded = std::round(QString::number(value * scale, 'g', 15).toDouble());
    return rounded == 0 ? 0 : rounded / scale; // never "-0"
}

QString AmountText(double value) {
    const UserLocale& formats = GetUserLocale();
    const QString number = FormatLocaleNumber(std::abs(value), formats.CurrencyDecimals, true);
    const QString blank = formats.CurrencyFormat >= 2 ? " " : "";
    const bool isSymbolLast = formats.CurrencyFormat % 2 != 0;
    return (value < 0 ? "-" : "") + (isSymbolLast ? number + blank + formats.CurrencyString
                                                  : formats.CurrencyString + blank + number);
}

} // namespace

QString VarToRptIntStr(const QVariant& value, bool allowZero, bool withPlus, bool allowNegative) {
    if (value.isNull()) return {};
    const qint64 number = RoundToInt(value);
    if (number <= 0 && !allowZero) return {};
    if (number < 0 && !allowNegative) return {};
    return (withPlus && number > 0 ? "+" : "") + QString::number(number);
}

QString IntFeldToRptStr(const QVariant& value, bool allowZero) {
    return VarToRptIntStr(value, allowZero, false, true);
}

QString IntFeldToRptStrNull(const QVariant& value) {
    return IntFeldToRptStr(value, true);
}

QString Int2FeldToRptStrEx(const QVariant& value, bool mod100) {
    if (value.isNull() || RoundToInt(value) < 0) return {};
    const qint64 number = RoundToInt(value);
    return QString::number(mod100 ? number % 100 : number).rightJustified(2, '0');
}

QString Int2FeldToRptStr(const QVariant& value) {
    return Int2FeldToRptStrEx(value, true);
}

QString ZahlFeldToRptStr(const QVariant& value, bool allowZero, bool asCurrency) {
    if (value.isNull() || (value.toDouble() == 0 && !allowZero)) return {};
    const int decimals = GetUserLocale().CurrencyDecimals;
    const double number = RoundTo(value.toDouble(), decimals);
    return asCurrency ? AmountText(number) : FormatLocaleNumber(number, decimals);
}

QString BetragFeldToRptStr(const QVariant& value) {
    return ZahlFeldToRptStr(value, true, true);
}

QString FloatFeldToRptStr(const QVariant& value, int digits) {
    return value.isNull() ? QString()
                          : FormatLocaleNumber(RoundTo(value.toDouble(), digits), digits);
}

QString GeschlechtFeldToRptStr(const QVariant& value) {
    return MLText(value.isNull() ? "X_Mixed" : value.toBool() ? "M_Male" : "W_Female");
}

QString GeschlechtFeldToKuerzel(const QVariant& value) {
    return value.isNull() ? "B" : value.toBool() ? "M" : "F";
}

QString BoolFeldToRptStr(const QVariant& value, bool translated) {
    if (value.isNull()) return {};
    if (translated) return MLText(value.toBool() ? "J_Yes" : "N_No");
    return value.toBool() ? "X" : "";
}

QString BoolFeldToX(const QVariant& value) {
    return BoolFeldToRptStr(value, false);
}

QString BoolFeldTo0X(const QVariant& value) {
    return value.toBool() ? "X" : "0";
}
