#include "framework/controls/edits/ZNSpinEdit.h"

#include "framework/controls/edits/ZNNumberEdit.h"
#include "platform/system/System.h"

TZNSpinEdit::TZNSpinEdit(QWidget* parent) : TZNCustomEdit(parent) {
    const auto prepare = [this](TZNEditButton* button, int step, const TEvent<>& event) {
        button->setAutoRepeat(true);
        button->OnClick = [this, step, &event] {
            const QPointer<TZNSpinEdit> self = this;
            Step(step);
            if (self) event();
        };
    };
    prepare(LeftButton(), -1, OnLeftButtonClick);
    prepare(RightButton(), 1, OnRightButtonClick);
    SetButtonsStacked(false);
    SetValue(min_);
}

// --- The value ---

void TZNSpinEdit::SetRange(double min, double max, double increment) {
    min_ = min;
    max_ = std::max(min, max);
    increment_ = increment;
    if (!text().isEmpty()) SetValue(Value());
}

double TZNSpinEdit::Value() const {
    const double value = IsTextChanged() ? ParseLocaleNumber(text()).value_or(min_) : value_;
    return std::clamp(value, min_, max_);
}

void TZNSpinEdit::SetValue(double value) {
    value_ = std::clamp(value, min_, max_);
    ShowValue();
}

void TZNSpinEdit::Step(int count) {
    if (ReadOnly()) return;
    SetValue(Value() + count * increment_);
}

void TZNSpinEdit::ClearValue() {
    value_ = min_;
    ShowValueText({});
}

void TZNSpinEdit::ShowValue() {
    ShowValueText(FormatLocaleNumber(value_, IsFloat ? 2 : 0));
}

bool TZNSpinEdit::CheckText() {
    const auto value = ParseLocaleNumber(text());
    if (!value || !HasAtMostDecimals(text(), IsFloat ? 2 : 0)) return false;
    SetValue(*value);
    return true;
}

QString TZNSpinEdit::DisplayText() const {
    if (text().isEmpty()) return {};
    const QString number = FormatLocaleNumber(Value(), IsFloat ? 2 : 0, true);
    if (word_.isEmpty()) return number;
    return isWordBehind_ ? number + ' ' + word_ : word_ + ' ' + number;
}

// --- The look ---

void TZNSpinEdit::SetWordBesideNumber(const QString& word, bool behind) {
    word_ = word;
    isWordBehind_ = behind;
    update();
}

std::vector<IMLTexts::Text> TZNSpinEdit::MLTexts() {
    return {{"Prefix", [this] { return word_; },
             [this](const QString& text) { SetWordBesideNumber(text, isWordBehind_); }}};
}

void TZNSpinEdit::SetButtonsStacked(bool stacked) {
    upDown_ = stacked;
    LeftButton()->SetArrow(stacked ? adDown : adLeft);
    RightButton()->SetArrow(stacked ? adUp : adRight);
    AlignButtons();
}

void TZNSpinEdit::AlignButtons() {
    if (!upDown_) {
        TZNCustomEdit::AlignButtons();
        return;
    }
    const int room = height() - 2;
    const int upper = room / 2;
    const int side = upper * 3 / 2;
    RightButton()->setGeometry(width() - 1 - side, 1, side, upper);
    LeftButton()->setGeometry(width() - 1 - side, 1 + upper, side, room - upper);
    SetTextMargins(0, side);
}

// --- Keys ---

void TZNSpinEdit::SetStepOnly(bool stepOnly) {
    stepOnly_ = stepOnly;
    setReadOnly(stepOnly); // keeps Qt from changing the text in any way
}

QChar TZNSpinEdit::MapTypedChar(QChar c) const {
    return MapDecimalKey(c);
}

bool TZNSpinEdit::CheckKey(QChar c) {
    const bool separator = IsFloat && GetUserLocale().DecimalSeparator == c;
    if (c == '-' ? min_ >= 0 : !separator && (c < '0' || c > '9')) return false;
    const QString typed = TextAfterTyping(c);
    return typed.size() == 1 || ParseLocaleNumber(typed);
}

void TZNSpinEdit::KeyPressEvent(QKeyEvent* e) {
    if (e->key() == Qt::Key_Up) {
        Step(1);
    } else if (e->key() == Qt::Key_Down) {
        Step(-1);
    } else if (stepOnly_) {
        e->ignore();
    } else {
        TZNCustomEdit::KeyPressEvent(e);
    }
}
