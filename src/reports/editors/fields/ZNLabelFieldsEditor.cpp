#include "reports/editors/fields/ZNLabelFieldsEditor.h"

#include "framework/controls/ZNControlsBase.h"
#include "reports/editors/LayoutZoom.h"
#include "reports/window/ReportCanvas.h"

namespace {

const QColor FieldGround{0xF8, 0xFA, 0xFC};
const QColor FieldFrame{0xC0, 0xC0, 0xC0};
const QColor MessageGround{0xFF, 0xDD, 0xDD};
const QColor Selected{0x00, 0xFF, 0x00};
const QColor MarginLine{0x80, 0x00, 0x80};
constexpr int TextInset = 3;
constexpr int Handle = 5;
constexpr int LeastNameSize = 50; // tenths of a point

// Reduces the font if the field's name doesn't fit: it is often longer than the values.
QFont ShrinkFontToFit(QFont font, const QString& text, double width) {
    const double needed = QFontMetricsF(font).horizontalAdvance(text);
    if (needed > width) {
        font.setPixelSize(std::max(LeastNameSize, int(font.pixelSize() * width / needed)));
    }
    return font;
}

bool HasToggleModifier(const QMouseEvent& e) {
    return e.modifiers() & (Qt::ControlModifier | Qt::ShiftModifier);
}

} // namespace

TZNLabelFieldsEditor::TZNLabelFieldsEditor() {
    setFocusPolicy(Qt::ClickFocus);
    setMouseTracking(true);
    Skaliere();
}

void TZNLabelFieldsEditor::Skaliere() {
    const QSize size = Fields.MMSize.expandedTo({1, 1});
    setFixedSize(MMToPix(size.width()) + 1, MMToPix(size.height()) + 1);
    update();
}

// --- Mouse ---

void TZNLabelFieldsEditor::MousePressEvent(QMouseEvent* e) {
    const bool isLeft = e->button() == Qt::LeftButton;
    if (e->buttons() != e->button() || (!isLeft && e->button() != Qt::RightButton)) return;
    pressPoint_ = e->pos();
    if (TZNLabelField* field = Fields.FieldAt(pressPoint_)) {
        HandleFieldPress(*field, *e);
    } else if (!HasToggleModifier(*e)) {
        Fields.ClearSelectedFields();
        if (isLeft) selectionBand_ = QRect(pressPoint_, QSize(0, 0));
    }
    update();
    OnUpdateMenu();
}

void TZNLabelFieldsEditor::HandleFieldPress(TZNLabelField& field, const QMouseEvent& e) {
    if (e.button() == Qt::LeftButton) {
        Fields.SelectField(field, HasToggleModifier(e));
        possibleDrag_ = Fields.DragStyleAt(field, pressPoint_);
        return;
    }
    if (!Fields.IsSelected(field)) Fields.SelectField(field, HasToggleModifier(e));
    Fields.CheckSelectedFieldsMenu(field);
    OnShowLayoutMenu(field);
}

void TZNLabelFieldsEditor::MouseMoveEvent(QMouseEvent* e) {
    if (selectionBand_) {
        selectionBand_ = QRect::span(pressPoint_, e->pos());
        update();
    } else if (possibleDrag_ != dsNone) {
        DragTo(e->pos());
    } else {
        UpdateCursorShape(e->pos());
    }
}

void TZNLabelFieldsEditor::DragTo(QPoint place) {
    if (drag_.Style == dsNone && place == pressPoint_) return;
    if (possibleDrag_ == dsMove && !rect().adjusted(0, 0, 1, 1).contains(place)) {
        setCursor(Qt::ForbiddenCursor);
        return;
    }
    setCursor(possibleDrag_ == dsMove ? Qt::ClosedHandCursor : Qt::SizeHorCursor);
    drag_ = {possibleDrag_, place - pressPoint_};
    update();
    OnGeaendert();
}

void TZNLabelFieldsEditor::UpdateCursorShape(QPoint place) {
    const TZNLabelField* field = Fields.FieldAt(place);
    const TDragStyle style = field ? Fields.DragStyleAt(*field, place) : dsNone;
    setCursor(style == dsSizeLeft || style == dsSizeRight ? Qt::SizeHorCursor : Qt::ArrowCursor);
}

void TZNLabelFieldsEditor::MouseReleaseEvent(QMouseEvent* e) {
    if (e->button() != Qt::LeftButton) return;
    if (drag_.Style != dsNone) Fields.ApplyDrag(drag_);
    if (selectionBand_) Fields.SelectFieldsWithin(*selectionBand_);
    selectionBand_.reset();
    drag_ = {};
    possibleDrag_ = dsNone;
    UpdateCursorShape(e->pos());
    update();
    OnUpdateMenu();
}

// --- Drawing ---

void TZNLabelFieldsEditor::PaintEvent(QPaintEvent* e) {
    QPainter canvas(this);
    canvas.setRenderHint(QPainter::SmoothPixmapTransform);
    canvas.fillRect(e->rect(), Qt::white);
    DrawFrame(canvas, rect(), Look::Frame);
    for (const TZNLabelField* field : Fields.BackToFront()) {
        DrawField(canvas, *field, Fields.Bounds(*field, drag_));
    }
    for (const TZNLabelField* field : Fields.BackToFront()) {
        if (field->Grafik && field->Grafik->Image.isNull()) DrawMissingPictureText(canvas, *field);
    }
    if (MMMargins) DrawMargins(canvas, *MMMargins);
    if (Fields.Master()) DrawMasterGuides(canvas, *Fields.Master());
    if (selectionBand_ && !selectionBand_->isEmpty()) {
        canvas.setPen(QPen(Qt::black, 1, Qt::DotLine));
        canvas.drawRect(selectionBand_->adjusted(0, 0, -1, -1));
    }
}

QColor TZNLabelFieldsEditor::MasterColor() const {
    return Fields.SelectedFields().size() > 1 ? QColor(Qt::blue) : Selected;
}

void TZNLabelFieldsEditor::DrawField(QPainter& canvas, const TZNLabelField& field,
                                     const QRect& bounds) const {
    const bool isSelected = Fields.IsSelected(field);
    const bool isDragged = isSelected && drag_.Style != dsNone;
    if (!field.Grafik && field.FeldId == lfLinie && !isSelected) {
        canvas.fillRect(bounds.left(), bounds.bottom() - 1, bounds.width(), 2, Qt::black);
        return;
    }
    canvas.fillRect(bounds, FieldGround);
    if (field.Grafik && !isDragged) canvas.drawImage(bounds, field.Grafik->Image);
    const QColor frame = &field == Fields.Master() ? MasterColor()
                         : isSelected              ? Selected
                                                   : FieldFrame;
    DrawFrame(canvas, bounds, frame, isSelected && !isDragged ? 2 : 1);
    if (!field.Grafik) DrawText(canvas, field, bounds);
}

void TZNLabelFieldsEditor::DrawText(QPainter& canvas, const TZNLabelField& field,
                                    const QRect& bounds) const {
    const int inset = std::min(TextInset, PixPerMM() - 1); // less than a millimetre
    const QRect room = bounds.adjusted(inset, 0, -inset, 0);
    const TZNFont& font = Fields.FontOf(field);
    const double scale = PixPerMM() / EnlargedPixPerMM;
    const double width = room.width() / scale;
    const QFont fieldFont = GetEnlargedFont(font);
    canvas.save();
    canvas.scale(scale, scale);
    TReportCanvas::DrawText(
        canvas, {room.left() / scale, width}, room.bottom() / scale, field.ShownText(),
        field.FeldId == lfText ? fieldFont : ShrinkFontToFit(fieldFont, field.ShownText(), width),
        font.Color, field.Format);
    canvas.restore();
}

// Call it after drawing the texts, which would cover the message.
void TZNLabelFieldsEditor::DrawMissingPictureText(QPainter& canvas,
                                                  const TZNLabelField& field) const {
    constexpr int flags = Qt::AlignVCenter | int(Qt::TextWrapAnywhere);
    const QRect room = (Fields.Bounds(field, drag_) & rect()).adjusted(TextInset, 0, -TextInset, 0);
    canvas.fillRect(canvas.boundingRect(room, flags, field.ShownText()) & room, MessageGround);
    canvas.setPen(Qt::black);
    canvas.drawText(room, flags, field.ShownText());
}

// Draws two lines for aligning other fields: at the field's lower edge, and at the edge or centre
// of its text. If no other field is selected, also draws the handles for resizing.
void TZNLabelFieldsEditor::DrawMasterGuides(QPainter& canvas, const TZNLabelField& master) const {
    const QRect bounds = Fields.Bounds(master, drag_);
    const int guide = master.Format == 2   ? bounds.right()
                      : master.Format == 1 ? bounds.left() + bounds.width() / 2
                                           : bounds.left();
    canvas.fillRect(0, bounds.bottom(), width(), 1, MasterColor());
    canvas.fillRect(guide, 0, 1, height(), MasterColor());

    if (Fields.SelectedFields().size() > 1 || drag_.Style != dsNone) return;
    const int spare = bounds.height() - Handle;
    for (const int x : {bounds.left(), bounds.right() + 1 - Handle}) {
        for (const int y : {0, spare / 2, spare}) {
            canvas.fillRect(x, bounds.top() + y, Handle, Handle, Qt::black);
        }
    }
}

void TZNLabelFieldsEditor::DrawMargins(QPainter& canvas, const QMargins& margins) const {
    const QSize page = Fields.MMSize;
    for (const int y : {margins.top(), page.height() - margins.bottom()}) {
        canvas.fillRect(0, MMToPix(y), width(), 1, MarginLine);
    }
    for (const int x : {margins.left(), page.width() - margins.right()}) {
        canvas.fillRect(MMToPix(x), 0, 1, height(), MarginLine);
    }
}
