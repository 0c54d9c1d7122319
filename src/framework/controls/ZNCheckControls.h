// Check boxes, radio buttons and switches.
#pragma once

#include "framework/controls/ZNControlsBase.h"
#include "framework/controls/forms/Event.h"
#include "framework/controls/forms/GuardedWidget.h"

// The base class of check boxes and radio buttons.
template <class QtButton>
class TZNMarkButton : public TGuarded<QtButton> {
public:
    TEvent<> OnClick; // called after the user has changed the mark

    TZNCheckBoxOptions Options; // call update() after changes

    QSize sizeHint() const override;

protected:
    explicit TZNMarkButton(QWidget* parent);

    virtual void DrawBoxAndMark(QPainter& canvas, const QRectF& box, TZNState state) = 0;
    void PaintEvent(QPaintEvent* e) override;
    bool hitButton(const QPoint& place) const override { return this->rect().contains(place); }
};

class TZNCheckbox : public TZNMarkButton<QCheckBox> {
public:
    explicit TZNCheckbox(QWidget* parent = nullptr);

    // Called for all keys except Space, which changes the mark. Read-only controls report keys too.
    TEvent<int, Qt::KeyboardModifiers> OnKeyDown;

    void SetReadOnly(bool readOnly);
    bool ReadOnly() const { return readOnly_; }

protected:
    void DrawBoxAndMark(QPainter& canvas, const QRectF& box, TZNState state) override;
    void KeyPressEvent(QKeyEvent* e) override;
    void nextCheckState() override;

private:
    bool readOnly_ = false;
};

class TZNRadioButton : public TZNMarkButton<QRadioButton> {
public:
    explicit TZNRadioButton(QWidget* parent = nullptr);

protected:
    void DrawBoxAndMark(QPainter& canvas, const QRectF& box, TZNState state) override;
};

// A switch: green with its thumb on the right when on, otherwise red.
class TZNSwitch : public TGuarded<QCheckBox> {
public:
    explicit TZNSwitch(QWidget* parent = nullptr);

    TEvent<> OnChangeState; // changed by the user or by the program

    void SwitchState() { click(); }

    QSize sizeHint() const override { return minimumSize(); }

protected:
    void PaintEvent(QPaintEvent* e) override;
    bool hitButton(const QPoint& place) const override { return rect().contains(place); }
};
