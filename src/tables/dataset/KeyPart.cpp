/*
 * Reduces a value to a number or a text once, so that sorting needs no further conversions.
 * TKeyPart::Of() fills at most one of Number and Text and leaves the other at its default, which
 * lets Compare() check them in turn. Both parts must come from the same field type.
 */
#include "tables/dataset/KeyPart.h"

#include "base/Text.h"
#include "engine/support/text/LocaleText.h"

#include <QDateTime>

#include <bit>

namespace {

// Returns an integer that sorts like the number.
qint64 KeyNumberOf(double value) {
    const auto bits = std::bit_cast<qint64>(value == 0 ? 0.0 : value); // -0.0 equals 0.0
    // The bits of negative doubles grow with their magnitude, so -2.0 would sort above -1.0.
    // Subtracting from the minimum reverses them and keeps them below 0, the key of 0.0.
    return bits < 0 ? std::numeric_limits<qint64>::min() - bits : bits;
}

qint64 KeyNumberOf(QDate date, QTime time) {
    // A day has 86400000 milliseconds, so midnight is exactly 1 above 23:59:59.999 of the day
    // before.
    return date.toJulianDay() * 86400000 + time.msecsSinceStartOfDay();
}

std::string KeyTextOf(const QString& text) {
    std::string ansi = UnicodeToAnsi(text.toStdU16String());
    // If UnicodeToAnsi() has omitted letters that the code page lacks, uses UTF-8. So two Chinese
    // names differ, though their order has no meaning.
    return ansi.size() < static_cast<std::size_t>(text.size()) ? text.toStdString() : ansi;
}

int SignOfDifference(auto a, auto b) {
    return a < b ? -1 : a > b ? 1 : 0;
}

} // namespace

TKeyPart TKeyPart::Of(TFieldType type, const QVariant& value) {
    TKeyPart part;
    part.IsText = IsTextField(type);
    part.HasValue = value.isValid();
    if (!part.HasValue) return part;

    if (part.IsText) {
        part.Text = KeyTextOf(value.toString());
        return part;
    }
    switch (value.typeId()) {
    case QMetaType::Double:
        part.Number = KeyNumberOf(value.toDouble());
        break;
    case QMetaType::QDate:
        part.Number = value.toDate().toJulianDay();
        break;
    case QMetaType::QTime:
        part.Number = value.toTime().msecsSinceStartOfDay();
        break;
    case QMetaType::QDateTime:
        part.Number = KeyNumberOf(value.toDateTime().date(), value.toDateTime().time());
        break;
    case QMetaType::QByteArray:
        part.Text = value.toByteArray().toStdString();
        break;
    default:
        part.Number = value.toLongLong();
        break;
    }
    return part;
}

int Compare(const TKeyPart& a, const TKeyPart& b, const TTextOrder& order) {
    // false sorts before true, which puts Null first. Two Nulls are equal.
    if (!a.HasValue || !b.HasValue) return SignOfDifference(a.HasValue, b.HasValue);
    if (a.Number != b.Number) return SignOfDifference(a.Number, b.Number);
    // Decides for binary fields only. Equal numbers also get here, but their texts are empty and
    // give 0.
    if (!a.IsText) return SignOfDifference(a.Text.compare(b.Text), 0);
    return kartei::CompareStringsLocale(order.LocaleID, a.Text, b.Text, order.CaseInsensitive,
                                        static_cast<std::size_t>(order.Length));
}
