/*
 * Converts values to the type that a field stores, and back to text. ToFieldValue() sorts out Null
 * first and then picks a helper by the field's type; the helper returns a fitting value or throws.
 * ValueAsText() gives the helpers the text for text fields and for error messages, so both show a
 * value in the same form.
 */
#include "tables/dataset/FieldDef.h"

#include "base/Errors.h"

#include <QDateTime>

#include <cmath>
#include <limits>

namespace {

[[noreturn]] void RaiseNoValue(const TFieldDef& field, const QVariant& value) {
    throw EConvertError(QString("'%1' ist kein gültiger Wert für das Feld '%2'")
                            .arg(ValueAsText(value), field.Name)
                            .toStdString());
}

[[noreturn]] void RaiseTooLarge(const TFieldDef& field, const QVariant& value) {
    throw EDatabaseError(QString("Der Wert %1 ist zu groß für das Feld '%2'")
                             .arg(ValueAsText(value), field.Name)
                             .toStdString());
}

bool IsCombiningMark(QChar c) {
    return c >= QChar(0x300) && c <= QChar(0x36F);
}

// Joins each letter with the accent that follows it. Files from some systems store letters and
// accents separately.
QString ComposeLetters(const QString& text) {
    // Most texts have no separate accents and are returned without normalizing. Otherwise "e"
    // followed by U+0301 becomes the single letter "é", which then takes one place of the field's
    // size instead of two.
    return std::any_of(text.begin(), text.end(), IsCombiningMark)
               ? text.normalized(QString::NormalizationForm_C)
               : text;
}

// Counts a surrogate pair as one character, so that a cut never splits it. With a count of 2, "a",
// an emoji and "b" take 4 units: `end` goes to 1, then to 3, and only "b" is dropped.
QString LeftCharacters(const QString& text, int count) {
    if (text.size() <= count) return text;
    qsizetype end = 0;
    for (; count > 0 && end < text.size(); --count) {
        end += text.at(end).isHighSurrogate() && end + 1 < text.size() ? 2 : 1;
    }
    return text.left(end);
}

// The order matters: letters are composed before they are counted, and blanks are removed after
// the cut, because the cut may expose one. With size 5, "Anna Berg" becomes "Anna " and then
// "Anna". A memo is neither cut nor trimmed. A text of blanks only becomes Null, except in
// ftFixedChar and ftMemo.
QVariant ToFittingText(const TFieldDef& field, const QVariant& value) {
    QString text = ComposeLetters(ValueAsText(value));
    if (field.DataType != ftMemo) {
        if (field.Size > 0) text = LeftCharacters(text, field.Size);
        if (field.DataType != ftFixedChar) {
            while (text.endsWith(' ')) text.chop(1);
        }
    }
    return text.isEmpty() ? QVariant() : QVariant(text);
}

double ToDouble(const TFieldDef& field, const QVariant& value) {
    bool ok = false;
    const double number = value.toDouble(&ok);
    if (!ok || !std::isfinite(number)) RaiseNoValue(field, value);
    return number;
}

qint64 ToWholeNumber(const TFieldDef& field, const QVariant& value, qint64 min, qint64 max) {
    bool ok = false;
    qint64 number = 0;
    // Floating-point values are rounded, but texts must be whole numbers: 12.5 as a double becomes
    // 13, while the text "12.5" is refused.
    if (value.typeId() == QMetaType::Double || value.typeId() == QMetaType::Float) {
        const double exact = ToDouble(field, value);
        // Must come before qRound64(), whose result is undefined outside the range of qint64. The
        // limit lies just below 2^63, about 9.22e18.
        if (std::abs(exact) >= 9.2e18) RaiseTooLarge(field, value);
        number = qRound64(exact);
    } else {
        number = value.toLongLong(&ok);
        if (!ok) RaiseNoValue(field, value);
    }
    if (number < min || number > max) RaiseTooLarge(field, value);
    return number;
}

bool ToBoolean(const TFieldDef& field, const QVariant& value) {
    if (value.typeId() == QMetaType::Bool) return value.toBool();
    // Any number other than 0 is true. This holds only for numeric values: the text "1" is refused
    // below, since texts must be "true" or "false" in any case.
    if (value.typeId() != QMetaType::QString) return ToDouble(field, value) != 0;
    const QString text = value.toString().trimmed();
    if (text.compare("true", Qt::CaseInsensitive) == 0) return true;
    if (text.compare("false", Qt::CaseInsensitive) == 0) return false;
    RaiseNoValue(field, value);
}

// Returns local time, as tables store it.
QDateTime ToDateTime(const TFieldDef& field, const QVariant& value) {
    QDateTime result;
    switch (value.typeId()) {
    case QMetaType::QDateTime:
        result = value.toDateTime().toLocalTime();
        break;
    case QMetaType::QDate:
        result = value.toDate().startOfDay();
        break;
    case QMetaType::QString:
        result = QDateTime::fromString(value.toString().trimmed(), Qt::ISODateWithMs).toLocalTime();
        break;
    }
    // Also catches types that the switch doesn't handle, such as a number, because `result` is
    // then still invalid.
    if (!result.isValid()) RaiseNoValue(field, value);
    return result;
}

QTime ToTime(const TFieldDef& field, const QVariant& value) {
    if (value.typeId() == QMetaType::QTime) return value.toTime();
    if (value.typeId() == QMetaType::QString) {
        const QTime time = QTime::fromString(value.toString().trimmed(), Qt::ISODateWithMs);
        if (time.isValid()) return time;
    }
    // Takes the time from a full date and time, so "2024-02-29 19:05:09" gives 19:05:09. What
    // isn't a date either throws there.
    return ToDateTime(field, value).time();
}

// In Qt 6, QVariant::isNull() doesn't ask the contained object. Without these cases an empty text
// or a null date would count as a value.
bool IsNull(const QVariant& value) {
    switch (value.typeId()) {
    case QMetaType::QString:
        return value.toString().isEmpty();
    case QMetaType::QDate:
        return value.toDate().isNull();
    case QMetaType::QTime:
        return value.toTime().isNull();
    case QMetaType::QDateTime:
        return value.toDateTime().isNull();
    default:
        return value.isNull();
    }
}

QVariant ToBytes(const TFieldDef& field, const QVariant& value) {
    const QByteArray bytes = value.toByteArray();
    // Unlike text, binary content is never cut to size, but refused.
    if (field.Size > 0 && bytes.size() > field.Size) RaiseTooLarge(field, value);
    return bytes.isEmpty() ? QVariant() : QVariant(bytes);
}

} // namespace

bool IsTextField(TFieldType type) {
    // This and IsNumberField() rely on the order of TFieldType. A new type inserted between the
    // limits belongs to the group automatically.
    return (type >= ftString && type <= ftGuid) || type == ftMemo;
}

bool IsNumberField(TFieldType type) {
    return type >= ftSmallint && type <= ftBCD;
}

bool IsBlobField(TFieldType type) {
    return type == ftMemo || type == ftBlob || type == ftGraphic;
}

QVariant ToFieldValue(const TFieldDef& field, const QVariant& value) {
    // The helpers can therefore expect a value. A text of blanks isn't Null yet: a number field
    // refuses it.
    if (IsNull(value)) return {};
    switch (field.DataType) {
    case ftString:
    case ftFixedChar:
    case ftWideString:
    case ftGuid:
    case ftMemo:
        return ToFittingText(field, value);
    case ftSmallint:
        // The range check makes the narrowing cast lossless; the cast gives the QVariant the type
        // int instead of qint64.
        return static_cast<int>(ToWholeNumber(field, value, -32768, 32767));
    case ftWord:
        return static_cast<int>(ToWholeNumber(field, value, 0, 65535));
    case ftInteger:
    case ftAutoInc:
        return static_cast<int>(ToWholeNumber(field, value, std::numeric_limits<int>::min(),
                                              std::numeric_limits<int>::max()));
    case ftLargeint:
        return ToWholeNumber(field, value, std::numeric_limits<qint64>::min(),
                             std::numeric_limits<qint64>::max());
    case ftFloat:
    case ftCurrency:
    case ftBCD:
        return ToDouble(field, value);
    case ftBoolean:
        return ToBoolean(field, value);
    case ftDate:
        return ToDateTime(field, value).date();
    case ftTime:
        return ToTime(field, value);
    case ftDateTime:
        return ToDateTime(field, value);
    case ftBytes:
    case ftVarBytes:
    case ftBlob:
    case ftGraphic:
        return ToBytes(field, value);
    case ftUnknown:
        break;
    }
    return value;
}

QString ValueAsText(const QVariant& value) {
    const auto timeFormat = [](QTime time) {
        return time.msec() == 0 ? QString("hh:mm:ss") : QString("hh:mm:ss.zzz");
    };
    switch (value.typeId()) {
    case QMetaType::Bool:
        return value.toBool() ? "True" : "False";
    case QMetaType::Double:
    case QMetaType::Float:
        // 15 digits hide binary rounding errors: 0.1 + 0.2 gives "0.3", not "0.30000000000000004".
        return QString::number(value.toDouble(), 'g', 15);
    case QMetaType::QDate:
        return value.toDate().toString("yyyy-MM-dd");
    case QMetaType::QTime:
        return value.toTime().toString(timeFormat(value.toTime()));
    case QMetaType::QDateTime: {
        const QDateTime time = value.toDateTime();
        return time.toString("yyyy-MM-dd " + timeFormat(time.time()));
    }
    default:
        return value.toString();
    }
}
