// The canvas of a label or page. The user selects, moves and resizes the fields with the mouse.
// Texts are shown on the lower edge of their field, as wide as they are printed.
#pragma once

#include "framework/controls/forms/Event.h"
#include "framework/controls/forms/GuardedWidget.h"
#include "reports/editors/fields/LabelFields.h"

class TZNLabelFieldsEditor : public TGuarded<QWidget> {
public:
    TZNLabelFieldsEditor();

    TLabelFields Fields;
    std::optional<QMargins> MMMargins; // margins of a page, shown as lines
    void Skaliere();                   // call it after a change of Fields, MMMargins or zoom

    TEvent<> OnGeaendert;  // the mouse has changed a field
    TEvent<> OnUpdateMenu; // the selection may have changed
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
    TDragStyle possibleDrag_ = dsNone; // what dragging from the mouse's position would do
    TFieldDrag drag_;
    std::optional<QRect> selectionBand_;
};
