// What editors of cells share in which texts are typed, and the framework's edits as such editors.
//
// A change that a key makes is asked for before the edit sees the key. One from the menu, the mouse
// or the calendar has happened already: it is taken back and made again when the grid agrees.
#pragma once

#include "framework/controls/edits/ZNCustomEdit.h"
#include "framework/grid/GridEditor.h"

class TGridTyping : public IGridEditor {
public:
    void SetEditValue(const QVariant& value) final;

protected:
    virtual QString Text() const = 0;
    virtual void SetText(const QString& text) = 0;
    virtual void ShowEditValue(const QVariant& value) = 0;

    void HandleTextChanged(); // to be called after every change of the text
    // For changes by the program, such as another way to write the same value.
    void ChangeByProgram(const std::function<void()>& change);
    // Asks before a change by the user. False: the grid doesn't agree, or the editor is gone.
    bool AskMayChange();
    // Makes the change when it may; the editor may be gone afterwards.
    void ChangeByUser(const std::function<void()>& change);

    bool EditsText(const QKeyEvent& key) const; // without typing a character

private:
    enum TChangedBy { ByOthers, ByProgram, ByUser };
    void RunChangeAs(TChangedBy who, const std::function<void()>& change);

    TChangedBy changedBy_ = ByOthers;
    QString text_; // before the change
};

template <class Edit>
class TGridEdit : public Edit, public TGridTyping {
public:
    explicit TGridEdit(QWidget* parent) : Edit(parent) {
        this->Options.FrameWidth = 0;
        this->OnChange = [this] { HandleTextChanged(); };
    }

    QWidget* Widget() override { return this; }
    bool Validate() override { return AcceptInput(); }
    void SelectAll() override { this->selectAll(); }

    // Left and Right go to the next cell from the ends of the text, and when all of it is marked.
    bool WantsKey(const QKeyEvent& key) const override {
        const bool isAll = IsAllMarked();
        const bool marks = key.modifiers() & Qt::ShiftModifier;
        switch (key.key()) {
        case Qt::Key_Left:
        case Qt::Key_Home:
            return marks || (!isAll && (this->hasSelectedText() || this->cursorPosition() > 0));
        case Qt::Key_Right:
        case Qt::Key_End:
            return marks || (!isAll && (this->hasSelectedText() ||
                                        this->cursorPosition() < this->text().size()));
        default:
            return key.modifiers() & Qt::AltModifier; // opens lists and calendars
        }
    }

    bool AcceptInput() override {
        bool isRight = false;
        ChangeByProgram([&] { isRight = Edit::AcceptInput(); });
        return isRight;
    }
    bool IsFormatFehler() override {
        bool isWrong = false;
        ChangeByProgram([&] { isWrong = Edit::IsFormatFehler(); });
        return isWrong;
    }

protected:
    QString Text() const override { return this->text(); }
    void SetText(const QString& text) override { this->setText(text); }

    // The text stands where the cell shows it.
    void AlignButtons() override {
        Edit::AlignButtons();
        this->setTextMargins(this->textMargins() - QMargins(1, 0, 3, 0));
    }

    bool Event(QEvent* e) override {
        const auto* typed =
            e->type() == QEvent::InputMethod ? static_cast<QInputMethodEvent*>(e) : nullptr;
        if (!typed || (typed->commitString() + typed->preeditString()).isEmpty())
            return Edit::Event(e);
        ChangeByUser([&] { Edit::Event(e); });
        return true;
    }
    void KeyPressEvent(QKeyEvent* e) override {
        const auto typed = TypedChar(*e);
        const bool changes = typed ? this->CheckKey(this->MapTypedChar(*typed)) : EditsText(*e);
        if (!changes) return Edit::KeyPressEvent(e);
        ChangeByUser([&] { Edit::KeyPressEvent(e); });
    }

    // A click leaves the text marked, as in a spreadsheet: what is typed replaces it. Whoever wants
    // only a part of it draws over that.
    void MousePressEvent(QMouseEvent* e) override {
        keepsMark_ = e->button() == Qt::LeftButton && IsAllMarked();
        Edit::MousePressEvent(e);
    }
    void MouseReleaseEvent(QMouseEvent* e) override {
        Edit::MouseReleaseEvent(e);
        if (std::exchange(keepsMark_, false) && !this->hasSelectedText()) this->selectAll();
    }
    bool IsAllMarked() const { return this->selectedText() == this->text(); }

private:
    bool keepsMark_ = false;
};
