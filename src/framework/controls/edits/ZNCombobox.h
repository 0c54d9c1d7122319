// A plain combo box, and those for fonts. Translate entries before adding them.
#pragma once

#include "framework/controls/edits/InputControl.h"
#include "framework/controls/forms/Event.h"

class TZNItemDelegate;

class TZNCombobox : public TGuarded<QComboBox>, public TZNInputControl {
public:
    explicit TZNCombobox(QWidget* parent = nullptr);

    TEvent<> OnChange; // the user has chosen an entry or typed
    TEvent<> OnEnter;
    TEvent<> OnDropDown; // called before the list opens; may still fill it
    TEvent<> OnCloseUp;  // the choice has taken effect

    bool IsNull() const override { return currentText().isEmpty() && currentIndex() < 0; }
    void AdjustHeight(const QWidget* control); // makes the combo box as high as the control

    // Sets the width in layouts, unless the longest entry needs more.
    void SetDesignWidth(int width);

    void showPopup() override;
    QSize sizeHint() const override;
    QSize minimumSizeHint() const override;

protected:
    bool Event(QEvent* e) override;
    bool EventFilter(QObject* watched, QEvent* e) override;
    void FocusInEvent(QFocusEvent* e) override;
    void WheelEvent(QWheelEvent* e) override { e->ignore(); } // scrolls the panel instead

    TZNItemDelegate* delegate_;

private:
    int designWidth_ = 120;
};

class TZNFontCombobox : public TZNCombobox {
public:
    explicit TZNFontCombobox(QWidget* parent = nullptr);

    QString FontName() const { return currentText(); }
    void SetFontName(const QString& name); // the font needn't be installed here
};

// The sizes of a font in points. Other sizes can be typed.
class TZNFontSizeCombobox : public TZNCombobox {
public:
    explicit TZNFontSizeCombobox(QWidget* parent = nullptr);

    void SetFontName(const QString& name); // keeps the selected size
    int Value() const;                     // 0 if the text is no size
    void SetValue(int size);
};
