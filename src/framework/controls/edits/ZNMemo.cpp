#include "framework/controls/edits/ZNMemo.h"

#include "platform/system/System.h"

TZNMemo::TZNMemo(QWidget* parent) : TGuardedArea(parent) {
    setFont(GetStdFont());
}

TZNMemoEdit::TZNMemoEdit(QWidget* parent) : TZNMemo(parent), TZNInputControl(this) {
    resize(150, 60);
    setTabChangesFocus(true);
    document()->setDocumentMargin(4);
    Connect(this, &QPlainTextEdit::textChanged, this, [this] { HideFehler(); });
}

bool TZNMemoEdit::Event(QEvent* e) {
    HandleControlEvent(e);
    const bool handled = TZNMemo::Event(e);
    if (e->type() == QEvent::Paint) DrawStateFrame();
    return handled;
}

void TZNMemoEdit::KeyPressEvent(QKeyEvent* e) {
    if (e->key() == Qt::Key_Escape) {
        undo();
        QTextCursor caret = textCursor();
        caret.clearSelection();
        setTextCursor(caret);
    } else if (MaxLength > 0 && TypedChar(*e) &&
               toPlainText().size() - textCursor().selectedText().size() >= MaxLength) {
        SystemBeep();
    } else {
        TZNMemo::KeyPressEvent(e);
    }
}

void TZNMemoEdit::FocusInEvent(QFocusEvent* e) {
    TZNMemo::FocusInEvent(e);
    if (!ReturnFocusIfReadOnly()) BringToFront();
}
