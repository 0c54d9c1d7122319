// Shows an error at a field: a light red panel just below the control, or above it if there is no
// room below. The panel is a child of the control's parent, or of the next enclosing widget with
// enough room.
#pragma once

#include "framework/controls/forms/GuardedWidget.h"

class TZNFehlerHintPanel : public TGuarded<QWidget> {
public:
    // The panel follows `control`. Without one, as for the cells of a grid, its position is set by
    // rectangles.
    explicit TZNFehlerHintPanel(QWidget* parent, QWidget* control = nullptr);

    bool IsFehler = false;       // an error is shown
    bool IsFormatFehler = false; // the control can't read the typed text
    QString LastFehlertext;

    void ShowFehlerText(const QString& text); // at the control; the text must be translated already
    void HideFehlerText();

    // `rect` is the rectangle of the control or cell in the parent's coordinates. If it is empty,
    // the panel is hidden.
    void ActivateHintFromRect(const QRect& rect, const QString& hint, bool onTop, bool autoOnTop);
    void MovePanel(const QRect& rect); // keeps the text

protected:
    void PaintEvent(QPaintEvent* e) override;
    // Hides the panel. In a grid, the click also goes to the cell below the panel.
    void MousePressEvent(QMouseEvent* e) override;
    bool EventFilter(QObject* watched, QEvent* e) override;

private:
    QPointer<QWidget> control_;
};
