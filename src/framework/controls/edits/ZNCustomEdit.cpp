#include "framework/controls/edits/ZNCustomEdit.h"

#include "framework/basics/ZNML.h"
#include "framework/controls/EnterKey.h"
#include "platform/system/System.h"

namespace {

constexpr QSize DesignSize{120, 21};
constexpr int FrameWidth = 1;
constexpr int QtMargin = 2; // added by QLineEdit at both sides
constexpr int TextMargin = 5;

// Returns whether a control that loses the focus stays its window's focus widget.
bool RemainsFocusWidget(Qt::FocusReason reason) {
    return reason == Qt::ActiveWindowFocusReason || reason == Qt::PopupFocusReason ||
           reason == Qt::MenuBarFocusReason;
}

} // namespace

// --- The buttons ---

TZNEditButton::TZNEditButton(QWidget* edit) : TZNGraphicButton(edit) {
    setFocusPolicy(Qt::NoFocus);
    setCursor(Qt::ArrowCursor);
    CountsQuickClicks = true; // many edit buttons search for the next record
}

void TZNEditButton::SetArrow(TArrowDirection direction) {
    arrow_ = direction;
    update();
}

void TZNEditButton::DrawBackground(QPainter& canvas, TZNState state) {
    if (!IsImageButton) FillButtonState(canvas, rect(), state);
}

void TZNEditButton::DrawContent(QPainter& canvas, const QRect&, TZNState state) {
    if (arrow_) {
        DrawArrow(canvas, rect(), state != csDisabled, std::min(ChevronSize, height() - 2),
                  *arrow_);
    } else {
        TZNGraphicButton::DrawContent(canvas, rect(), state);
    }
}

TZNEditButton* TZNCustomEdit::EnsureButton(TZNEditButton*& button, const char* name) {
    if (!button) {
        button = Named(name, new TZNEditButton(this));
        button->show();
        AlignButtons();
    }
    return button;
}

void TZNCustomEdit::AlignButtons() {
    const int side = height() - 2 * FrameWidth;
    const auto width = [&](const TZNEditButton* b) { return b && !b->isHidden() ? side : 0; };
    if (left_) left_->setGeometry(FrameWidth, FrameWidth, side, side);
    if (right_) {
        right_->setGeometry(this->width() - FrameWidth - side, FrameWidth, side, side);
    }
    SetTextMargins(width(left_), width(right_));
}

void TZNCustomEdit::SetTextMargins(int leftButtonWidth, int rightButtonWidth) {
    const QMargins margins(leftButtonWidth + TextMargin - QtMargin, 0,
                           rightButtonWidth + TextMargin - QtMargin, 0);
    if (margins != textMargins()) setTextMargins(margins);
}

// --- The edit ---

TZNCustomEdit::TZNCustomEdit(QWidget* parent) : TGuarded(parent), TZNInputControl(this) {
    resize(DesignSize);
    setAcceptDrops(false); // dropped texts wouldn't be checked
    AlignButtons();
    // Replaces pasted tabs and line breaks by blanks, because each record has one line in lists and
    // files.
    Connect(this, &QLineEdit::textEdited, this, [this](const QString& edited) {
        static const QRegularExpression breaks("[\\t\\r\\n\\x{2028}\\x{2029}]+");
        if (!edited.contains(breaks)) return;
        const TDeferredChange hold(this);
        const qsizetype charsAfterCaret = edited.size() - cursorPosition();
        setText(text().replace(breaks, " "));
        setCursorPosition(static_cast<int>(text().size() - charsAfterCaret));
    });
    Connect(this, &QLineEdit::textChanged, this, [this] {
        // Shows the beginning of a long text.
        if (!hasFocus()) home(false);
        // The mark of an unreadable text stays until the text can be read.
        if (!ShowsFormatFehler()) HideFehler();
        changed_ = true;
        if (deferrals_ == 0) TDeferredChange(this);
    });
}

TZNCustomEdit::TDeferredChange::~TDeferredChange() {
    if (!edit_ || --edit_->deferrals_ > 0 || !std::exchange(edit_->changed_, false)) return;
    Guarded([this] { edit_->OnChange(); });
}

void TZNCustomEdit::setText(const QString& text) {
    const TDeferredChange hold(this);
    TGuarded::setText(text);
}

QSize TZNCustomEdit::sizeHint() const {
    return DesignSize;
}

QSize TZNCustomEdit::minimumSizeHint() const {
    return {2 * DesignSize.height(), DesignSize.height()};
}

void TZNCustomEdit::ShowTextRight() {
    end(false);
}

int TZNCustomEdit::InsertPosition() const {
    return hasSelectedText() ? selectionStart() : cursorPosition();
}

QString TZNCustomEdit::TextAfterTyping(QChar c) const {
    return text().replace(InsertPosition(), selectedText().size(), c);
}

void TZNCustomEdit::ShowValueText(const QString& text) {
    valueText_ = text;
    if (ShowsFormatFehler()) HideFehler();
    setText(text);
}

// --- Leaving ---

bool TZNCustomEdit::AcceptInput() {
    if (ReadOnly()) return true;
    const TDeferredChange hold(this);
    if (const QString trimmed = text().trimmed(); trimmed != text()) setText(trimmed);
    if (text().isEmpty()) {
        if (IsTextChanged()) ClearValue();
    } else {
        if (!IsTooLong() && IsTextChanged()) {
            if (!CheckText()) {
                RejectText();
                return false;
            }
            ShowValue();
        }
        if (IsTooLong()) {
            RejectLength();
            return false;
        }
    }
    if (ShowsFormatFehler()) HideFehler();
    return true;
}

bool TZNCustomEdit::IsFormatFehler() {
    if (ShowsFormatFehler()) return true;
    if (text().isEmpty() || !IsTextChanged() || CheckText()) return false;
    RejectText();
    return true;
}

QString TZNCustomEdit::InvalidTextMessage() const {
    return MLText("Ungueltige Eingabe");
}

void TZNCustomEdit::RejectText() {
    RejectInput(InvalidTextMessage());
}

void TZNCustomEdit::RejectLength() {
    RejectInput(MLText("Maximale Laenge der Eingabe") + ": " + QString::number(MaxLength));
}

void TZNCustomEdit::RejectInput(const QString& reason) {
    const int caret = InsertPosition();
    setFocus();
    setCursorPosition(caret);
    SystemBeep();
    ShowFehler(reason);
    HintPanel().IsFormatFehler = true;
}

void TZNCustomEdit::FocusInEvent(QFocusEvent* e) {
    TGuarded::FocusInEvent(e);
    if (ReturnFocusIfReadOnly()) return;
    BringToFront();
    if (std::exchange(entered_, true)) return;
    isOldText_ = true;
    OnEnter();
}

// Checks the text, because the program may have moved the focus without calling AcceptInput().
void TZNCustomEdit::FocusOutEvent(QFocusEvent* e) {
    TGuarded::FocusOutEvent(e);
    if (!entered_ || RemainsFocusWidget(e->reason())) return;
    const bool isUsable = isVisible() && isEnabled();
    const QPointer<TZNCustomEdit> self = this;
    if ((isUsable && !AcceptInput()) || !self) return;
    entered_ = false;
    if (isUsable && !text().isEmpty()) OnExit();
}

// --- Events ---

bool TZNCustomEdit::Event(QEvent* e) {
    // The first click into a number, time or date selects all of it, as Tab does. Otherwise, digits
    // typed behind the old ones would give a wrong value.
    const auto markOldText = [this] {
        if (std::exchange(isOldText_, false) && RejectsLetters() && !hasSelectedText()) selectAll();
    };
    HandleControlEvent(e);
    switch (e->type()) {
    case QEvent::Resize:
    case QEvent::Show:
    case QEvent::LayoutRequest: // a button was hidden or shown
        AlignButtons();
        break;
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonDblClick:
    case QEvent::MouseMove:
        if (!ReadOnly()) break;
        e->ignore(); // a read-only edit behaves like a label
        return false;
    case QEvent::ContextMenu: // the menu can paste, and may open before the button is released
        markOldText();
        break;
    case QEvent::MouseButtonRelease: {
        const QPointer<TZNCustomEdit> self = this;
        const bool isDone = TGuarded::Event(e);
        if (self) markOldText();
        return isDone;
    }
    default:
        break;
    }
    return TGuarded::Event(e);
}

void TZNCustomEdit::KeyPressEvent(QKeyEvent* e) {
    const QPointer<TZNCustomEdit> self = this;
    isOldText_ = IsEnter(*e);
    bool handled = false;
    OnKeyDown(e, handled);
    if (handled || !self) return;
    const TDeferredChange hold(this);
    if (e->key() == Qt::Key_Escape) {
        undo();
        RejectsLetters() ? selectAll() : deselect();
        return;
    }
    if (const auto key = TypedChar(*e)) {
        const QChar c = MapTypedChar(*key);
        const bool full = MaxLength > 0 && TextAfterTyping(c).size() > MaxLength;
        if (full || !CheckKey(c)) return SystemBeep();
        if (c != *key) return insert(c);
    }
    TGuarded::KeyPressEvent(e);
}

// --- Drawing ---

void TZNCustomEdit::initStyleOption(QStyleOptionFrame* option) const {
    TGuarded::initStyleOption(option);
    // Omits background and frame, which DrawBackground() has drawn.
    option->lineWidth = 0;
    option->palette.setColor(QPalette::Base, Qt::transparent);
}

void TZNCustomEdit::PaintEvent(QPaintEvent* e) {
    const bool ownText = ShowsDisplayText() && DisplayText() != text();
    {
        QPainter canvas(this);
        DrawBackground(canvas);
        if (ownText) {
            const QRect room =
                rect().marginsRemoved(textMargins()).adjusted(QtMargin, 0, -QtMargin, 0);
            canvas.setPen(palette().color(QPalette::Text));
            const auto side = QStyle::visualAlignment(layoutDirection(), alignment());
            canvas.drawText(room, (side & Qt::AlignHorizontal_Mask) | Qt::AlignVCenter,
                            DisplayText());
        }
    }
    if (!ownText) TGuarded::PaintEvent(e);
}

// --- Passwords ---

TZNPasswordEdit::TZNPasswordEdit(QWidget* parent) : TZNCustomEdit(parent) {
    constexpr int eye = 4;
    setEchoMode(Password);
    RightButton()->SetImage(&ImageModul().imlEditButtons, eye);
    Connect(RightButton(), &QAbstractButton::pressed, this, [this] { setEchoMode(Normal); });
    Connect(RightButton(), &QAbstractButton::released, this, [this] { setEchoMode(Password); });
}
