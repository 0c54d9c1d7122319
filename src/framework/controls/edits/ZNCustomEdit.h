// The base class of all edits with one line, and the edits for texts and passwords.
//
// An edit refuses wrong keys with a beep. It checks the typed text when the user leaves the edit or
// runs a command. If the text is invalid, the edit keeps the focus and shows the reason. An
// unchanged value is never parsed from the shown text, because the value may be more precise.
#pragma once

#include "framework/controls/GraphicButton.h"
#include "framework/controls/edits/InputControl.h"
#include "framework/controls/forms/Event.h"
#include "framework/controls/forms/LeaveCheck.h"

// A button at the end of an edit, within its frame.
class TZNEditButton : public TZNGraphicButton {
public:
    explicit TZNEditButton(QWidget* edit);

    bool IsImageButton = false;               // shows only its picture, without a background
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

    // How many characters can be typed; 0 for any number. Qt's own limit would also cut texts that
    // the program sets.
    int MaxLength = 0;
    void setMaxLength(int) = delete;

    TEvent<> OnChange; // the text was changed by the user or by the program
    TEvent<> OnEnter;
    TEvent<> OnExit; // not called if the edit is empty
    // Called before the edit handles a key. If a handler sets the bool to true, the edit ignores
    // the key. Enter is reported only for valid texts.
    TEvent<QKeyEvent*, bool&> OnKeyDown;

    void setText(const QString& text); // OnChange may delete the edit

    // The first call creates the button:
    //     fld_Ordner->RightButton()->SetImage(&ImageModul().imlEditButtons, 1);
    //     fld_Ordner->RightButton()->OnClick = [this] { … };
    TZNEditButton* LeftButton() { return EnsureButton(left_, "LeftButton"); }
    TZNEditButton* RightButton() { return EnsureButton(right_, "RightButton"); }

    void ShowTextRight(); // shows the end of a long text instead of its beginning

    // --- The value ---
    virtual void ClearValue() {}
    virtual void ShowValue() {}
    bool IsNull() const override { return text().isEmpty(); }
    bool AcceptInput() override;
    // Checks a changed text and marks it if it can't be read, even if the program has set it.
    bool IsFormatFehler() override;

    QSize sizeHint() const override;
    QSize minimumSizeHint() const override;

protected:
    virtual QChar MapTypedChar(QChar c) const { return c; }
    // Whether the character may be typed at the caret.
    virtual bool CheckKey(QChar c) { return true; }
    virtual bool CheckText() { return true; }   // parses the text into the value
    virtual QString InvalidTextMessage() const; // why CheckText() has failed

    QString TextAfterTyping(QChar c) const;
    int InsertPosition() const;
    void ShowValueText(const QString& text);
    // Returns whether the text has changed since the value was shown.
    bool IsTextChanged() const { return text() != valueText_; }
    // The text that is shown without the focus, such as the value with its unit.
    virtual QString DisplayText() const { return text(); }
    virtual bool ShowsDisplayText() const { return !hasFocus(); }

    bool ReadOnly() const override { return isReadOnly(); }
    virtual void AlignButtons();
    void SetTextMargins(int leftButtonWidth, int rightButtonWidth);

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
    void RejectInput(const QString& reason);
    void RejectLength();
    void RejectText();

    // Delays OnChange until the end of the scope. Qt uses the edit after it has reported a change,
    // but handlers may delete the edit.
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
    bool isOldText_ = false; // nothing typed since the edit was entered or Enter pressed
};

class TZNTextEdit : public TZNCustomEdit {
public:
    using TZNCustomEdit::TZNCustomEdit;
};

// Its button shows the password while it is pressed.
class TZNPasswordEdit : public TZNCustomEdit {
public:
    explicit TZNPasswordEdit(QWidget* parent = nullptr);

    bool AcceptInput() override { return true; } // keeps blanks, which belong to the password
};
