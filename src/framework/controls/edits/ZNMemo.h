#pragma once

#include "framework/controls/edits/InputControl.h"

class TZNMemo : public TGuardedArea<QPlainTextEdit> {
public:
    explicit TZNMemo(QWidget* parent = nullptr);
};

// A multi-line input control that looks and behaves like the one-line edits.
class TZNMemoEdit : public TZNMemo, public TZNInputControl {
public:
    explicit TZNMemoEdit(QWidget* parent = nullptr);

    int MaxLength = 0; // how many characters can be typed; 0 for any number

    bool IsNull() const override { return toPlainText().isEmpty(); }
    QSize sizeHint() const override { return {150, 60}; }

protected:
    bool ReadOnly() const override { return isReadOnly(); }
    bool Event(QEvent* e) override;
    void KeyPressEvent(QKeyEvent* e) override;
    void FocusInEvent(QFocusEvent* e) override;
};
