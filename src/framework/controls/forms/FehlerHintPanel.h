// The error beside a field: a light red panel just below the control, or above it where there is no
// room. It lies in the control's parent, or in the next one around it that has the room.
#pragma once

#include "framework/controls/forms/GuardedWidget.h"

class TZNFehlerHintPanel : public TGuarded<QWidget> {
public:
    // Follows its control; without one, as for cells of a grid, it is placed by rectangles.
    explicit TZNFehlerHintPanel(QWidget* parent, QWidget* control = nullptr);

    bool IsFehler = false;       // an error is shown
    bool IsFormatFehler = false; // the control itself can't read what was typed
    QString LastFehlertext;

    void ShowFehlerText(const QString& text); // as it is to be read; at the control
    void HideFehlerText();

    // Rectangles are the control's in the parent's coordinates; an empty one hides the panel.
    void ActivateHintFromRect(const QRect& rect, const QString& hint, bool onTop, bool autoOnTop);
    void MovePanel(const QRect& rect); // with the same text

protected:
    void PaintEvent(QPaintEvent* e) override;
    void MousePressEvent(QMouseEvent* e) override; // hides it, and reaches what it covers in a grid
    bool EventFilter(QObject* watched, QEvent* e) override;

private:
    QPointer<QWidget> control_;
};
