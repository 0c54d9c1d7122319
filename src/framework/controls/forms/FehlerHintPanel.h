// Shows an error in a light red panel just below a field, or above it if there is no room below.
#pragma once

#include "framework/controls/forms/GuardedWidget.h"

class TZNFehlerHintPanel : public TGuarded<QWidget> {
public:
    // The panel follows `control`. If that is null, as for the cells of a grid, the caller places
    // the panel.
    explicit TZNFehlerHintPanel(QWidget* parent, QWidget* control = nullptr);

    bool IsFehler = false;
    bool IsFormatFehler = false; // the control can't read the typed text
    QString LastFehlertext;

    void ShowFehlerText(const QString& text); // at the control; the text must be translated already
    void HideFehlerText();

    // `rect` is the control or cell in the parent's coordinates. If it is empty, the panel is
    // hidden.
    void ActivateHintFromRect(const QRect& rect, const QString& hint, bool onTop,
                              bool onTopIfNoRoom);
    void MovePanel(const QRect& rect); // keeps the text

protected:
    void PaintEvent(QPaintEvent* e) override;
    void MousePressEvent(QMouseEvent* e) override;
    bool EventFilter(QObject* watched, QEvent* e) override;

private:
    QPointer<QWidget> control_;
};
