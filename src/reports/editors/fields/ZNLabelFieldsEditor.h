// The canvas of a label or page: it shows the fields in their size times the zoom, and lets the
// mouse select, move and resize them.
//
// Texts stand on the lower edge of their field and are as wide as they are printed.
#pragma once

#include "framework/controls/forms/Event.h"
#include "framework/controls/forms/GuardedWidget.h"
#include "reports/editors/fields/LabelFields.h"

class TZNLabelFieldsEditor : public TGuarded<QWidget> {
public:
    TZNLabelFieldsEditor();

    TLabelFields Fields;
    std::optional<QMargins> MMMargins; // of a page; shown as lines
    void Skaliere();                   // shows a change of these, or of the zoom

    TEvent<> OnGeaendert;  // by the mouse
    TEvent<> OnUpdateMenu; // the selection may be another one
    TEvent<TZNLabelField&> OnShowLayoutMenu;

protected:
    void PaintEvent(QPaintEvent* e) override;
    void MousePressEvent(QMouseEvent* e) override;
    void MouseMoveEvent(QMouseEvent* e) override;
    void MouseReleaseEvent(QMouseEvent* e) override;

private:
    void HandleFieldPress(TZNLabelField& field, const QMouseEvent& e);
    void DragTo(QPoint place);
    void UpdateCursorShape(QPoint place);

    void DrawField(QPainter& canvas, const TZNLabelField& field, const QRect& bounds) const;
    void DrawText(QPainter& canvas, const TZNLabelField& field, const QRect& bounds) const;
    void DrawMissingPictureText(QPainter& canvas, const TZNLabelField& field) const;
    void DrawMasterGuides(QPainter& canvas, const TZNLabelField& master) const;
    void DrawMargins(QPainter& canvas, const QMargins& margins) const;
    QColor MasterColor() const;

    QPoint pressPoint_;
    TDragStyle possibleDrag_ = dsNone; // what a move of the mouse would do
    TFieldDrag drag_;             // what it has done so far
    std::optional<QRect> selectionBand_;
};
