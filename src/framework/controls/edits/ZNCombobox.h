// Combo boxes: the plain one and those for fonts.
//
// They are drop-down lists; setEditable(true) lets people type too. Entries are translated by who
// fills them.
#pragma once

#include "framework/controls/edits/InputControl.h"
#include "framework/controls/forms/Event.h"

class TZNItemDelegate;

class TZNCombobox : public TGuarded<QComboBox>, public TZNInputControl {
public:
    explicit TZNCombobox(QWidget* parent = nullptr);

    TEvent<> OnChange; // the user has chosen an entry or typed
    TEvent<> OnEnter;
    TEvent<> OnDropDown; // before the list opens; it can still be filled
    TEvent<> OnCloseUp;  // the choice is made

    bool IsNull() const override { return currentText().isEmpty() && currentIndex() < 0; }
    void AdjustHeight(const QWidget* control); // as high as the control

    // For layouts; less than the longest entry may need.
    void SetDesignWidth(int width);

    void showPopup() override;
    QSize sizeHint() const override;
    QSize minimumSizeHint() const override;

protected:
    bool Event(QEvent* e) override;
    bool EventFilter(QObject* watched, QEvent* e) override;
    void FocusInEvent(QFocusEvent* e) override;
    void WheelEvent(QWheelEvent* e) override { e->ignore(); } // scrolls what the combo box lies on

    TZNItemDelegate* delegate_;

private:
    int designWidth_ = 120;
};

// The fonts of the system.
class TZNFontCombobox : public TZNCombobox {
public:
    explicit TZNFontCombobox(QWidget* parent = nullptr);

    QString FontName() const { return currentText(); }
    void SetFontName(const QString& name); // also one that isn't installed here
};

// The sizes of a font in points; others can be typed.
class TZNFontSizeCombobox : public TZNCombobox {
public:
    explicit TZNFontSizeCombobox(QWidget* parent = nullptr);

    void SetFontName(const QString& name); // the size stays
    int Value() const;                     // 0 for what is no size
    void SetValue(int size);
};
