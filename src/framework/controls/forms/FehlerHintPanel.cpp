#include "framework/controls/forms/FehlerHintPanel.h"

#include "framework/controls/ZNControlsBase.h"

namespace {
constexpr QMargins Around{2, 1, 4, 3}; // around the text
constexpr int EdgeDistance = 2;        // from the parent's right and lower edge
constexpr int MostCovered = 4; // pixels of the control that may be covered, all below its text
constexpr int ButtonRoom = 24; // for a button at the right end of an edit

// Returns whether the error text at `place` would hide another field, or a caption in the same row.
// Ignores fields as high as a list, which stay visible enough.
bool WouldHideOtherField(const QWidget& parent, const QRect& place, const QWidget& faultyField) {
    const QRect faultyRect(faultyField.mapTo(&parent, QPoint()), faultyField.size());
    const auto fields = parent.findChildren<QWidget*>();
    return std::any_of(fields.begin(), fields.end(), [&](const QWidget* field) {
        if (!field->isVisibleTo(&parent) || field == &faultyField ||
            field->isAncestorOf(&faultyField) || faultyField.isAncestorOf(field)) {
            return false;
        }
        const QRect fieldRect(field->mapTo(&parent, QPoint()), field->size());
        const auto* label = qobject_cast<const QLabel*>(field);
        const bool isCaption = label && !label->text().isEmpty() &&
                               fieldRect.top() <= faultyRect.center().y() &&
                               fieldRect.bottom() >= faultyRect.center().y();
        if (!isCaption && !(field->focusPolicy() & Qt::TabFocus)) return false;
        return fieldRect.height() < 3 * place.height() &&
               (fieldRect & place).height() > MostCovered;
    });
}

// Returns where the error text can be shown if it doesn't fit below the control: beside the
// control, inside the control after its text, or above the control.
std::vector<QPoint> AlternativePositions(const QWidget& control, const QRect& controlRect,
                                         QSize textSize) {
    const int middle = controlRect.center().y() - textSize.height() / 2;
    std::vector<QPoint> places{{controlRect.right() + EdgeDistance, middle}};
    const auto* edit = qobject_cast<const QLineEdit*>(&control);
    const int end = controlRect.width() - ButtonRoom - textSize.width();
    if (edit && edit->fontMetrics().horizontalAdvance(edit->text()) + ButtonRoom < end) {
        places.emplace_back(controlRect.left() + end, middle);
    }
    places.emplace_back(controlRect.left() + 1, controlRect.top() - textSize.height());
    return places;
}

} // namespace

TZNFehlerHintPanel::TZNFehlerHintPanel(QWidget* parent, QWidget* control)
    : TGuarded(parent), control_(control) {
    setObjectName("FehlerHintPanel");
    hide();
    if (control) control->installEventFilter(this);
}

void TZNFehlerHintPanel::ShowFehlerText(const QString& text) {
    if (!control_) return;
    QRect place = control_->geometry();
    // Shows the text in the innermost enclosing widget where it covers neither the faulty input nor
    // another field.
    for (QWidget* box = control_->parentWidget(); box; box = box->parentWidget()) {
        if (box != parentWidget()) setParent(box);
        ActivateHintFromRect(place, text, false, true);
        bool fits = (geometry() & place).height() <= MostCovered;
        if (fits && WouldHideOtherField(*box, geometry(), *control_)) {
            const auto places = AlternativePositions(*control_, place, size());
            const auto free = std::ranges::find_if(places, [&](QPoint corner) {
                const QRect candidate(corner, size());
                return box->rect().contains(candidate) &&
                       !WouldHideOtherField(*box, candidate, *control_);
            });
            fits = free != places.end();
            if (fits) move(*free);
        }
        if (box->isWindow() || fits) return;
        place.translate(box->pos());
    }
}

void TZNFehlerHintPanel::HideFehlerText() {
    IsFehler = false;
    IsFormatFehler = false;
    LastFehlertext.clear();
    hide();
}

void TZNFehlerHintPanel::MovePanel(const QRect& rect) {
    ActivateHintFromRect(rect, LastFehlertext, false, true);
}

void TZNFehlerHintPanel::ActivateHintFromRect(const QRect& rect, const QString& hint, bool onTop,
                                              bool onTopIfNoRoom) {
    LastFehlertext = hint;
    IsFehler = true;
    if (rect.isEmpty() || !parentWidget()) {
        hide();
        return;
    }
    setFont(GetStdFont());
    const QSize room = parentWidget()->size();
    // The text only wraps if the parent is too narrow for a single line.
    const QRect widest(0, 0, std::max(50, room.width() - Around.left() - Around.right()), 1000);
    const QSize size =
        fontMetrics().boundingRect(widest, Qt::TextWordWrap, hint).marginsAdded(Around).size();

    const int above = rect.top() - size.height();
    const int lowest = room.height() - size.height() - EdgeDistance;
    int top = onTop ? above : rect.top() + rect.height();
    if (top + size.height() > room.height()) {
        top = onTopIfNoRoom && above >= -(size.height() / 2) ? above : lowest;
    }
    int left = rect.left() + 1;
    // In a bar with a single line, the text stands beside the faulty input instead of over it.
    const bool isBar = onTopIfNoRoom && room.height() < 2 * size.height();
    if (isBar && rect.right() + size.width() + EdgeDistance < room.width()) {
        left = rect.right() + EdgeDistance;
        top = rect.center().y() - size.height() / 2;
    }
    if (left + size.width() > room.width()) left = room.width() - size.width() - EdgeDistance;

    setGeometry(QRect(QPoint(std::max(0, left), std::max(0, top)), size));
    show();
    raise();
    update();
}

void TZNFehlerHintPanel::PaintEvent(QPaintEvent*) {
    QPainter canvas(this);
    canvas.fillRect(rect(), Look::Error);
    canvas.setPen(Qt::black);
    canvas.drawText(rect().adjusted(Around.left(), Around.top(), 0, 0),
                    Qt::AlignLeft | Qt::AlignTop | Qt::TextWordWrap, LastFehlertext);
}

// In a grid, the panel covers another row, so the cell under the panel gets the click too.
void TZNFehlerHintPanel::MousePressEvent(QMouseEvent* e) {
    HideFehlerText();
    QWidget* const grid = parentWidget();
    QWidget* const clickTarget = control_ ? nullptr : grid->childAt(mapToParent(e->pos()));
    if (!clickTarget) return;
    grid->setFocus(Qt::MouseFocusReason);
    QMouseEvent press(e->type(), clickTarget->mapFrom(grid, mapToParent(e->position())),
                      e->globalPosition(), e->button(), e->buttons(), e->modifiers());
    QCoreApplication::sendEvent(clickTarget, &press);
}

bool TZNFehlerHintPanel::EventFilter(QObject* watched, QEvent* e) {
    if (watched == control_ && IsFehler) {
        switch (e->type()) {
        case QEvent::Move:
        case QEvent::Resize:
        case QEvent::ShowToParent:
        case QEvent::Show:
            ShowFehlerText(LastFehlertext);
            break;
        case QEvent::HideToParent:
        case QEvent::Hide: // the panel may be on an outer widget, which stays visible
            hide();
            break;
        default:
            break;
        }
    }
    return false;
}
