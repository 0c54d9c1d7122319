#include "framework/grid/GridEditors.h"

#include "framework/basics/ZNML.h"
#include "framework/controls/edits/ZNDateEdit.h"
#include "framework/controls/edits/ZNMemo.h"
#include "framework/controls/edits/ZNNumberEdit.h"
#include "framework/grid/GridTyping.h"
#include "framework/grid/ZNDXIntegerEdit.h"
#include "platform/system/System.h"

std::unique_ptr<TGridEditProperties> DefaultProperties(TFieldType type, int size) {
    switch (type) {
    case ftSmallint:
    case ftInteger:
    case ftWord:
    case ftAutoInc: {
        auto number = std::make_unique<TZNIntegerEditProperties>();
        number->NegativErlaubt = type != ftWord;
        return number;
    }
    case ftLargeint:
    case ftFloat:
    case ftCurrency:
    case ftBCD: {
        auto number = std::make_unique<TGridCurrencyProperties>();
        number->NegativErlaubt = true;
        if (type == ftLargeint) number->Decimals = 0;
        return number;
    }
    case ftBoolean:
        return std::make_unique<TGridCheckProperties>();
    case ftDate:
    case ftDateTime:
        return std::make_unique<TGridDateProperties>();
    case ftMemo:
        return std::make_unique<TGridMemoProperties>();
    case ftTime:
    case ftBytes:
    case ftVarBytes:
    case ftBlob:
    case ftGraphic:
        return std::make_unique<TGridEditProperties>(); // can't be edited
    default:
        auto text = std::make_unique<TGridTextProperties>();
        text->MaxLength = size;
        return text;
    }
}

// --- Texts ---

namespace {

class TGridTextEdit : public TGridEdit<TZNTextEdit> {
public:
    using TGridEdit::TGridEdit;
    QVariant EditValue() const override { return UpperCase ? text().toUpper() : text(); }

    bool UpperCase = false;
    QStringList Placeholders;

protected:
    QChar MapTypedChar(QChar c) const override { return UpperCase ? c.toUpper() : c; }
    void MouseReleaseEvent(QMouseEvent* e) override {
        TGridEdit::MouseReleaseEvent(e);
        if (Placeholders.contains(text())) selectAll();
    }
    // If the whole text is selected, a double click only places the caret, to correct a letter.
    void MouseDoubleClickEvent(QMouseEvent* e) override {
        IsAllMarked() ? TZNTextEdit::MousePressEvent(e) : TGridEdit::MouseDoubleClickEvent(e);
    }
    void ShowEditValue(const QVariant& value) override { ShowValueText(ValueAsText(value)); }
};

} // namespace

IGridEditor* TGridTextProperties::CreateEditor(QWidget* parent) {
    auto* edit = new TGridTextEdit(parent);
    edit->UpperCase = UpperCase;
    edit->Placeholders = Placeholders;
    edit->MaxLength = MaxLength;
    return edit;
}

// --- Texts of several lines ---

namespace {

class TGridMemoEdit : public TZNMemoEdit, public TGridTyping {
public:
    explicit TGridMemoEdit(QWidget* parent) : TZNMemoEdit(parent) {
        setMinimumHeight(80);
        Connect(this, &QPlainTextEdit::textChanged, this, [this] { HandleTextChange(); });
    }

    QWidget* Widget() override { return this; }
    QVariant EditValue() const override { return Text(); }
    bool Validate() override { return true; }
    void SelectAll() override { selectAll(); }
    bool WantsKey(const QKeyEvent& key) const override {
        switch (key.key()) {
        case Qt::Key_Return:
        case Qt::Key_Enter:
            return key.modifiers() & (Qt::ControlModifier | Qt::ShiftModifier);
        case Qt::Key_Tab:
        case Qt::Key_Backtab:
        case Qt::Key_Escape:
            return false;
        default:
            return true;
        }
    }

protected:
    QString Text() const override { return toPlainText(); }
    void SetText(const QString& text) override { setPlainText(text); }
    void ShowEditValue(const QVariant& value) override { SetText(value.toString()); }

    // Keeps the editor above the lower end of the grid.
    void MoveEvent(QMoveEvent* e) override {
        TZNMemoEdit::MoveEvent(e);
        const int lowest = std::max(0, parentWidget()->height() - height());
        if (y() > lowest) move(x(), lowest);
    }
    void KeyPressEvent(QKeyEvent* e) override {
        const bool isLine = e->key() == Qt::Key_Return || e->key() == Qt::Key_Enter;
        if (isLine) {
            RunUserChangeIfAllowed([this] { insertPlainText("\n"); });
        } else if (TypedChar(*e) || EditsTextWithoutTypedChar(*e)) {
            RunUserChangeIfAllowed([&] { TZNMemoEdit::KeyPressEvent(e); });
        } else {
            TZNMemoEdit::KeyPressEvent(e);
        }
    }
};

} // namespace

QString TGridMemoProperties::DisplayText(const QVariant& value) const {
    return value.toString().simplified();
}

IGridEditor* TGridMemoProperties::CreateEditor(QWidget* parent) {
    auto* edit = new TGridMemoEdit(parent);
    edit->MaxLength = MaxLength;
    return edit;
}

// --- Amounts ---

namespace {

class TGridCurrencyEdit : public TGridEdit<TZNCurrencyEdit> {
public:
    using TGridEdit::TGridEdit;
    QVariant EditValue() const override { return Value(); }

protected:
    void ShowEditValue(const QVariant& value) override { SetValue(value); }
};

} // namespace

QString TGridCurrencyProperties::DisplayText(const QVariant& value) const {
    bool isNumber = false;
    const double number = value.toDouble(&isNumber);
    return isNumber ? FormatLocaleNumber(number, Decimals, true) : ValueAsText(value);
}

IGridEditor* TGridCurrencyProperties::CreateEditor(QWidget* parent) {
    auto* edit = new TGridCurrencyEdit(parent);
    edit->setAlignment(Qt::AlignRight);
    edit->Decimal = Decimals;
    edit->MaxLength = MaxLength;
    edit->NegativErlaubt = NegativErlaubt;
    return edit;
}

// --- Dates ---

namespace {

class TGridDateEdit : public TGridEdit<TZNDateEdit> {
public:
    using TGridEdit::TGridEdit;
    QVariant EditValue() const override {
        if (!Date().isValid()) return {};
        return time_.isValid() ? QVariant(QDateTime(Date(), time_)) : QVariant(Date());
    }

protected:
    void ShowEditValue(const QVariant& value) override {
        time_ = value.typeId() == QMetaType::QDateTime ? value.toDateTime().time() : QTime();
        SetDate(value.toDate());
    }

private:
    QTime time_;
};

} // namespace

QString TGridDateProperties::DisplayText(const QVariant& value) const {
    const UserLocale& formats = GetUserLocale();
    const QDateTime dateTime = value.toDateTime();
    const QString date = dateTime.date().toString(formats.ShortDateFormat);
    const bool hasTime = dateTime.isValid() && dateTime.time() != QTime(0, 0);
    return hasTime ? date + ' ' + dateTime.time().toString(formats.ShortTimeFormat) : date;
}

IGridEditor* TGridDateProperties::CreateEditor(QWidget* parent) {
    return new TGridDateEdit(parent);
}

// --- Check boxes ---

namespace {

constexpr int BoxSize = 13;

QRect CheckBoxRect(const QRect& cell) {
    QRect box(0, 0, BoxSize, BoxSize);
    box.moveCenter(cell.center());
    return box;
}

} // namespace

QString TGridCheckProperties::DisplayText(const QVariant& value) const {
    return value.toBool() ? MLText("Ja") : MLText("Nein");
}

bool TGridCheckProperties::DrawCell(QPainter& canvas, const QRect& cell, const QVariant& value,
                                    const TGridCellState& state) const {
    DrawCheckBox(canvas, CheckBoxRect(cell), value.toBool(),
                 state.Hot && state.Enabled ? csHot : csNormal);
    return true;
}

int TGridCheckProperties::ExtraWidth() const {
    return BoxSize;
}

std::optional<QVariant> TGridCheckProperties::HandleClickOrSpace(const QVariant& value,
                                                                 const QRect& cell,
                                                                 const QPoint* place) const {
    if (place && !CheckBoxRect(cell).adjusted(-2, -2, 2, 2).contains(*place)) return {};
    return !value.toBool();
}

// --- Buttons ---

QRect TGridButtonProperties::ButtonRect(const QRect& cell) const {
    const QRect room = cell.adjusted(0, 0, -1, -1); // without the grid's lines
    return ButtonWidth > 0 ? room.adjusted(room.width() - ButtonWidth, 0, 0, 0) : room;
}

bool TGridButtonProperties::DrawCell(QPainter& canvas, const QRect& cell, const QVariant& value,
                                     const TGridCellState& state) const {
    const QRect button = ButtonRect(cell);
    FillButtonState(canvas, button, state.Hot ? csHot : csNormal);
    canvas.setPen(state.TextColor);
    canvas.drawText(button, Qt::AlignCenter | Qt::TextSingleLine, Caption);
    return ButtonWidth == 0;
}

QRect TGridButtonProperties::TextRect(const QRect& cell) const {
    return cell.adjusted(0, 0, -ButtonWidth, 0);
}

// Calls OnClick after the grid has handled the click, because OnClick may change or close the grid.
std::optional<QVariant> TGridButtonProperties::HandleClickOrSpace(const QVariant&,
                                                                  const QRect& cell,
                                                                  const QPoint* place) const {
    if (!place || ButtonRect(cell).contains(*place)) PostCall(&life_, [this] { OnClick(); });
    return {};
}
