// Check boxes, radio buttons and switches.
//
// OnClick and OnChangeState tell of changes; isChecked and setChecked are Qt's.
#pragma once

#include "framework/controls/ZNControlsBase.h"
#include "framework/controls/forms/Event.h"
#include "framework/controls/forms/GuardedWidget.h"

// What check boxes and radio buttons share: a mark and a caption beside it.
template <class QtButton>
class TZNMarkButton : public TGuarded<QtButton> {
public:
    TEvent<> OnClick; // by the user, with the new mark

    TZNCheckBoxOptions Options; // update() shows changes

    QSize sizeHint() const override;

protected:
    explicit TZNMarkButton(QWidget* parent);

    virtual void DrawMark(QPainter& canvas, const QRectF& box, TZNState state) = 0;
    void PaintEvent(QPaintEvent* e) override;
    bool hitButton(const QPoint& place) const override { return this->rect().contains(place); }
};

class TZNCheckbox : public TZNMarkButton<QCheckBox> {
public:
    explicit TZNCheckbox(QWidget* parent = nullptr);

    // Space alone sets the mark; all other keys come here, also while it is read-only.
    TEvent<int, Qt::KeyboardModifiers> OnKeyDown;

    void SetReadOnly(bool readOnly);
    bool ReadOnly() const { return readOnly_; }

protected:
    void DrawMark(QPainter& canvas, const QRectF& box, TZNState state) override;
    void KeyPressEvent(QKeyEvent* e) override;
    void nextCheckState() override;

private:
    bool readOnly_ = false;
};

class TZNRadioButton : public TZNMarkButton<QRadioButton> {
public:
    explicit TZNRadioButton(QWidget* parent = nullptr);

protected:
    void DrawMark(QPainter& canvas, const QRectF& box, TZNState state) override;
};

// Green on the right is on, red on the left is off.
class TZNSwitch : public TGuarded<QCheckBox> {
public:
    explicit TZNSwitch(QWidget* parent = nullptr);

    TEvent<> OnChangeState; // whoever changed it

    void SwitchState() { click(); }

    QSize sizeHint() const override { return minimumSize(); }

protected:
    void PaintEvent(QPaintEvent* e) override;
    bool hitButton(const QPoint& place) const override { return rect().contains(place); }
};
