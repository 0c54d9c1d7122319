#include "framework/controls/edits/ZNNumberEdit.h"

#include "framework/basics/AllgemeinText.h"
#include "platform/system/System.h"

std::optional<double> ParseLocaleNumber(const QString& text) {
    static const QRegularExpression number(R"(^\s*[+-]?(\d+\.?\d*|\.\d+)\s*$)");
    const QString separator = GetUserLocale().DecimalSeparator;
    if (separator != "." && text.contains('.')) return {};
    const QString plain = QString(text).replace(separator, ".");
    if (!number.match(plain).hasMatch()) return {};
    return plain.toDouble();
}

bool HasAtMostDecimals(const QString& text, int maxDecimals) {
    const QString plain = text.trimmed();
    const qsizetype separator = plain.indexOf(GetUserLocale().DecimalSeparator);
    return separator < 0 || plain.size() - separator - 1 <= maxDecimals;
}

QString FormatLocaleNumber(double value, int decimals, bool grouped) {
    const UserLocale& formats = GetUserLocale();
    QString text = QString::number(value, 'f', decimals);
    const qsizetype point = decimals > 0 ? text.size() - decimals - 1 : text.size();
    if (decimals > 0) text.replace(point, 1, formats.DecimalSeparator);
    if (!grouped) return text;
    const qsizetype first = text.startsWith('-') ? 1 : 0;
    for (qsizetype i = point - 3; i > first; i -= 3) text.insert(i, formats.ThousandSeparator);
    return text;
}

QChar MapDecimalKey(QChar typed) {
    const QString separator = GetUserLocale().DecimalSeparator;
    return (typed == '.' || typed == ',') && !separator.isEmpty() ? separator[0] : typed;
}

// --- What both share ---

QVariant TZNNumberEdit::Value() const {
    return IsTextChanged() ? Parse(text()) : value_;
}

void TZNNumberEdit::SetValue(const QVariant& value) {
    value_ = Clamp(value);
    ShowValueText(value_.isNull() ? QString() : Format(value_));
}

void TZNNumberEdit::ShowValue() {
    SetValue(Value());
}

bool TZNNumberEdit::CheckText() {
    const QVariant value = Parse(text());
    if (value.isNull() || (value.toDouble() < 0 && !NegativErlaubt)) return false;
    SetValue(Parse(Format(Clamp(value)))); // rounds the value to the digits that are shown
    return true;
}

bool TZNNumberEdit::CanTypeSign(QChar sign) const {
    return InsertPosition() == 0 && (sign != '-' || NegativErlaubt);
}

void TZNNumberEdit::MouseDoubleClickEvent(QMouseEvent* e) {
    TZNCustomEdit::MouseDoubleClickEvent(e);
    selectAll();
}

namespace {

bool IsSign(QChar c) {
    return c == '+' || c == '-';
}

bool IsDigit(QChar c) {
    return c >= '0' && c <= '9';
}

template <class Number>
Number ClampIfLimited(Number value, Number min, Number max) {
    return min == max ? value : value < min ? min : std::min(value, max);
}

} // namespace

// --- Whole numbers ---

bool TZNIntegerEdit::CheckKey(QChar c) {
    if (IsSign(c) ? !CanTypeSign(c) : !IsDigit(c)) return false;
    const QString typed = TextAfterTyping(c);
    return typed.size() == 1 || !Parse(typed).isNull(); // a single character may be a sign
}

QVariant TZNIntegerEdit::Parse(const QString& text) const {
    bool isNumber = false;
    const int value = text.toInt(&isNumber);
    return isNumber ? QVariant(value) : QVariant();
}

QVariant TZNIntegerEdit::Clamp(const QVariant& value) const {
    bool isNumber = false;
    const int number = value.toInt(&isNumber);
    return isNumber ? QVariant(ClampIfLimited(number, MinValue, MaxValue)) : QVariant();
}

QString TZNIntegerEdit::Format(const QVariant& value) const {
    return QString::number(value.toInt());
}

bool TZNIntegerEdit::CheckBereich(int min, int max) const {
    const QVariant value = Value();
    return !value.isNull() && IsInRange(value.toInt(), min, max);
}

// --- Amounts ---

bool TZNCurrencyEdit::CheckKey(QChar c) {
    const bool separator = GetUserLocale().DecimalSeparator == c;
    if (IsSign(c) ? !CanTypeSign(c) : !IsDigit(c) && !separator) return false;
    const QString typed = TextAfterTyping(c);
    return typed.size() == 1 || !Parse(typed).isNull();
}

// Refuses too many decimals instead of rounding: typing "1.234,50" gives "1,23450", since the point
// key types a comma, and a second comma is ignored.
bool TZNCurrencyEdit::CheckText() {
    return HasAtMostDecimals(text(), Decimal) && TZNNumberEdit::CheckText();
}

QVariant TZNCurrencyEdit::Parse(const QString& text) const {
    const auto value = ParseLocaleNumber(text);
    return value ? QVariant(*value) : QVariant();
}

QVariant TZNCurrencyEdit::Clamp(const QVariant& value) const {
    bool isNumber = false;
    const double number = value.toDouble(&isNumber);
    return isNumber ? QVariant(ClampIfLimited(number, MinValue, MaxValue)) : QVariant();
}

QString TZNCurrencyEdit::Format(const QVariant& value) const {
    const double number = value.toDouble();
    return (ShowPlus && number > 0 ? "+" : "") + FormatLocaleNumber(number, Decimal);
}

bool TZNCurrencyEdit::CheckBereich(double min, double max) const {
    const QVariant value = Value();
    return !value.isNull() && IsInRange(value.toDouble(), min, max);
}

QString TZNCurrencyEdit::DisplayText() const {
    const QVariant value = Value();
    if (!ShowCurrency || value.isNull()) return text();
    const UserLocale& formats = GetUserLocale();
    const QString number = FormatLocaleNumber(std::abs(value.toDouble()), Decimal, true);
    const QString blank = formats.CurrencyFormat >= 2 ? " " : "";
    const bool isSymbolLast = formats.CurrencyFormat % 2 != 0;
    const QString amount = isSymbolLast ? number + blank + formats.CurrencyString
                                        : formats.CurrencyString + blank + number;
    return value.toDouble() < 0 ? '-' + amount : amount;
}
