#include "framework/grid/ZNDXIntegerEdit.h"

#include <limits>

QString TZNIntegerEditProperties::DisplayText(const QVariant& value) const {
    if (value.isNull()) return nullable_ ? nullString_ : "0";
    return TGridEditProperties::DisplayText(value);
}

IGridEditor* TZNIntegerEditProperties::CreateEditor(QWidget* parent) {
    return new TZNDXIntegerEdit(parent, *this);
}

TZNDXIntegerEdit::TZNDXIntegerEdit(QWidget* parent, const TZNIntegerEditProperties& properties)
    : TGridEdit(parent), nullable_(properties.Nullable()), nullString_(properties.NullString()) {
    setAlignment(Qt::AlignRight);
    NegativErlaubt = properties.NegativErlaubt;
    MaxLength = properties.MaxLength;
    if (!properties.MinValue && !properties.MaxValue) return;
    MinValue = properties.MinValue.value_or(std::numeric_limits<int>::min());
    MaxValue = properties.MaxValue.value_or(std::numeric_limits<int>::max());
    if (MinValue > MaxValue) MinValue = MaxValue = 0;
}

// Shows the value even if it is outside of the limits, which only apply to typed numbers.
void TZNDXIntegerEdit::ShowEditValue(const QVariant& value) {
    const int min = std::exchange(MinValue, 0), max = std::exchange(MaxValue, 0);
    SetValue(value);
    MinValue = min;
    MaxValue = max;
}

QVariant TZNDXIntegerEdit::EditValue() const {
    const QVariant value = Value();
    return value.isNull() && !nullable_ ? QVariant(0) : value;
}

// The user can also type the text that stands for Null.
bool TZNDXIntegerEdit::CheckKey(QChar c) {
    return TGridEdit::CheckKey(c) ||
           (!nullString_.isEmpty() && nullString_.startsWith(TextAfterTyping(c)));
}

bool TZNDXIntegerEdit::AcceptInput() {
    if (!nullString_.isEmpty() && text().trimmed() == nullString_) SetEditValue({});
    return TGridEdit::AcceptInput();
}
