// Base classes for cell editors that the user types in. TGridEdit turns an edit control into a cell
// editor.
//
// The editor asks the grid before each change by the user, and the grid can refuse the change.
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

    void HandleTextChange(); // call it after every change of the text
    // Runs a change by the program, such as another format. It doesn't need the grid's consent.
    void RunProgramChange(const std::function<void()>& change);
    // Asks the grid before a change by the user. Returns false if it refuses or the editor is gone.
    bool TryBeginChange();
    // Runs a change by the user if the grid agrees. The editor may be gone afterwards.
    void RunUserChangeIfAllowed(const std::function<void()>& change);

    // Returns whether a key changes the text without typing a character.
    bool EditsTextWithoutTypedChar(const QKeyEvent& key) const;

private:
    enum TChangedBy { ByOthers, ByProgram, ByUser };
    void RunChangeAs(TChangedBy who, const std::function<void()>& change);

    TChangedBy changedBy_ = ByOthers;
    QString text_; // as last set by the program or with the grid's consent
};

template <class Edit>
class TGridEdit : public Edit, public TGridTyping {
public:
    explicit TGridEdit(QWidget* parent) : Edit(parent) {
        this->Options.FrameWidth = 0;
        this->OnChange = [this] { HandleTextChange(); };
    }

    QWidget* Widget() override { return this; }
    bool Validate() override { return AcceptInput(); }
    void SelectAll() override { this->selectAll(); }

    // The Left key at the start of the text and the Right key at its end leave the cell. If all
    // text is selected, both keys leave the cell.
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
        bool isValid = false;
        RunProgramChange([&] { isValid = Edit::AcceptInput(); });
        return isValid;
    }
    bool IsFormatFehler() override {
        bool isWrong = false;
        RunProgramChange([&] { isWrong = Edit::IsFormatFehler(); });
        return isWrong;
    }

protected:
    QString Text() const override { return this->text(); }
    void SetText(const QString& text) override { this->setText(text); }

    // Puts the text where the cell shows it without an editor.
    void AlignButtons() override {
        Edit::AlignButtons();
        this->setTextMargins(this->textMargins() - QMargins(1, 0, 3, 0));
    }

    bool Event(QEvent* e) override {
        const auto* typed =
            e->type() == QEvent::InputMethod ? static_cast<QInputMethodEvent*>(e) : nullptr;
        if (!typed || (typed->commitString() + typed->preeditString()).isEmpty())
            return Edit::Event(e);
        RunUserChangeIfAllowed([&] { Edit::Event(e); });
        return true;
    }
    void KeyPressEvent(QKeyEvent* e) override {
        const auto typed = TypedChar(*e);
        const bool changes =
            typed ? this->CheckKey(this->MapTypedChar(*typed)) : EditsTextWithoutTypedChar(*e);
        if (!changes) return Edit::KeyPressEvent(e);
        RunUserChangeIfAllowed([&] { Edit::KeyPressEvent(e); });
    }

    // After a click, the whole text stays selected, so that typing replaces it.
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
