// The base of all one-line edits, and those for texts and passwords.
//
// An edit refuses wrong keys with a beep. What was typed is checked when the user leaves the edit
// or runs a command; wrong input keeps the focus and shows the reason. A value that the user hasn't
// changed is never read back from its text: it may be more precise than what is shown.
#pragma once

#include "framework/controls/GraphicButton.h"
#include "framework/controls/edits/InputControl.h"
#include "framework/controls/forms/Event.h"
#include "framework/controls/forms/LeaveCheck.h"

// A button at the end of an edit, within its frame.
class TZNEditButton : public TZNGraphicButton {
public:
    explicit TZNEditButton(QWidget* edit);

    bool IsImageButton = false;               // only its picture, without a ground
    void SetArrow(TArrowDirection direction); // instead of a picture

protected:
    void DrawBackground(QPainter& canvas, TZNState state) override;
    void DrawContent(QPainter& canvas, const QRect& rect, TZNState state) override;

private:
    std::optional<TArrowDirection> arrow_;
};

class TZNCustomEdit : public TGuarded<QLineEdit>, public TZNInputControl, public ILeaveCheck {
public:
    explicit TZNCustomEdit(QWidget* parent = nullptr);

    // How many characters can be typed, 0 for any number. Qt's own limit would cut what is set.
    int MaxLength = 0;
    void setMaxLength(int) = delete;

    TEvent<> OnChange; // the text is another one, whoever changed it
    TEvent<> OnEnter;
    TEvent<> OnExit; // not when it is left empty
    // Before the edit sees the key; with true it doesn't see it. Enter comes only when what was
    // typed is right.
    TEvent<QKeyEvent*, bool&> OnKeyDown;

    void setText(const QString& text); // OnChange may have deleted the edit afterwards

    // The first call makes the button:
    //     fld_Ordner->RightButton()->SetImage(&ImageModul().imlEditButtons, 1);
    //     fld_Ordner->RightButton()->OnClick = [this] { … };
    TZNEditButton* LeftButton() { return EnsureButton(left_, "LeftButton"); }
    TZNEditButton* RightButton() { return EnsureButton(right_, "RightButton"); }

    void ShowTextRight(); // the end of a long text instead of its beginning

    // --- The value ---
    virtual void ClearValue() {}
    virtual void ShowValue() {} // as text
    bool IsNull() const override { return text().isEmpty(); }
    bool AcceptInput() override;
    // Finds and marks also wrong texts that the program has set or left the edit with.
    bool IsFormatFehler() override;

    QSize sizeHint() const override;
    QSize minimumSizeHint() const override;

protected:
    virtual QChar MapTypedChar(QChar c) const { return c; } // what the key types in this edit
    virtual bool CheckKey(QChar c) { return true; }    // may it be typed here?
    virtual bool CheckText() { return true; }          // reads the text into the value
    virtual QString TextError() const;                 // why it can't

    // The text with the character typed at the caret, in place of the selection.
    QString TextAfterTyping(QChar c) const;
    int CaretPosition() const; // where a typed character would go
    // Shows the present value as this text.
    void ShowValueText(const QString& text);
    // The user or the program has changed the text since the value was shown.
    bool IsTextChanged() const { return text() != valueText_; }
    // What is seen while nobody types, such as the value with its unit.
    virtual QString DisplayText() const { return text(); }
    virtual bool ShowsDisplayText() const { return !hasFocus(); }

    bool ReadOnly() const override { return isReadOnly(); }
    virtual void AlignButtons();
    void SetTextMargins(int left, int right); // the room that buttons take

    void initStyleOption(QStyleOptionFrame* option) const override;
    bool Event(QEvent* e) override;
    void PaintEvent(QPaintEvent* e) override;
    void KeyPressEvent(QKeyEvent* e) override;
    void FocusInEvent(QFocusEvent* e) override;
    void FocusOutEvent(QFocusEvent* e) override;

private:
    TZNEditButton* EnsureButton(TZNEditButton*& button, const char* name);
    bool RejectsLetters() { return !CheckKey('a'); }
    bool IsTooLong() const { return MaxLength > 0 && text().size() > MaxLength; }
    bool RejectInput(const QString& reason); // false
    bool RejectLength();
    bool RejectText();

    // OnChange waits until the end of the scope: Qt goes on with the edit when it has told of a
    // change, and handlers may delete it.
    class TDeferredChange {
    public:
        explicit TDeferredChange(TZNCustomEdit* edit) : edit_(edit) { edit->deferrals_++; }
        ~TDeferredChange();

    private:
        QPointer<TZNCustomEdit> edit_;
    };
    int deferrals_ = 0;
    bool changed_ = false;

    TZNEditButton* left_ = nullptr;
    TZNEditButton* right_ = nullptr;
    QString valueText_;
    bool entered_ = false;
    bool isOldText_ = false; // entered or finished with Enter, and nothing typed since
};

class TZNTextEdit : public TZNCustomEdit {
public:
    using TZNCustomEdit::TZNCustomEdit;
};

// Shows what was typed as long as its button is held.
class TZNPasswordEdit : public TZNCustomEdit {
public:
    explicit TZNPasswordEdit(QWidget* parent = nullptr);

    bool AcceptInput() override { return true; } // blanks belong to the password
};
