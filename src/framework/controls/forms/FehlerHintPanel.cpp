#include "framework/controls/forms/FehlerHintPanel.h"

#include "framework/controls/ZNControlsBase.h"

namespace {
constexpr QMargins Around{2, 1, 4, 3}; // the text
constexpr int EdgeDistance = 2;        // from the parent's right and lower edge
constexpr int MostCovered = 4;         // of the control: its frame and the room below the text
constexpr int ButtonRoom = 24;         // at the right end of an edit

// People go on to another field while the text is still there, and it would seem to belong to the
// one whose caption it hides in the same row. A list shows enough beside it.
bool WouldHideField(const QWidget& box, const QRect& place, const QWidget& own) {
    const QRect ownPlace(own.mapTo(&box, QPoint()), own.size());
    const auto fields = box.findChildren<QWidget*>();
    return std::any_of(fields.begin(), fields.end(), [&](const QWidget* field) {
        if (!field->isVisibleTo(&box) || field == &own || field->isAncestorOf(&own) ||
            own.isAncestorOf(field)) {
            return false;
        }
        const QRect there(field->mapTo(&box, QPoint()), field->size());
        const auto* label = qobject_cast<const QLabel*>(field);
        const bool isCaption = label && !label->text().isEmpty() &&
                               there.top() <= ownPlace.center().y() &&
                               there.bottom() >= ownPlace.center().y();
        if (!isCaption && !(field->focusPolicy() & Qt::TabFocus)) return false;
        return there.height() < 3 * place.height() && (there & place).height() > MostCovered;
    });
}

// Beside the control, in its empty end, or above it.
std::vector<QPoint> AlternativePositions(const QWidget& control, const QRect& place, QSize text) {
    const int middle = place.center().y() - text.height() / 2;
    std::vector<QPoint> places{{place.right() + EdgeDistance, middle}};
    const auto* edit = qobject_cast<const QLineEdit*>(&control);
    const int end = place.width() - ButtonRoom - text.width();
    if (edit && edit->fontMetrics().horizontalAdvance(edit->text()) + ButtonRoom < end) {
        places.emplace_back(place.left() + end, middle);
    }
    places.emplace_back(place.left() + 1, place.top() - text.height());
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
    // In a box that is hardly higher than the control the text would cover what is to be put right,
    // and in a full one another field; it then goes into the one around that.
    for (QWidget* box = control_->parentWidget(); box; box = box->parentWidget()) {
        if (box != parentWidget()) setParent(box);
        ActivateHintFromRect(place, text, false, true);
        bool fits = (geometry() & place).height() <= MostCovered;
        if (fits && WouldHideField(*box, geometry(), *control_)) {
            const auto places = AlternativePositions(*control_, place, size());
            const auto free = std::ranges::find_if(places, [&](QPoint corner) {
                const QRect there(corner, size());
                return box->rect().contains(there) && !WouldHideField(*box, there, *control_);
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
                                              bool autoOnTop) {
    LastFehlertext = hint;
    IsFehler = true;
    if (rect.isEmpty() || !parentWidget()) {
        hide();
        return;
    }
    setFont(GetStdFont());
    const QSize room = parentWidget()->size();
    // Wrapped only where the parent is too narrow for a single line.
    const QRect widest(0, 0, std::max(50, room.width() - Around.left() - Around.right()), 1000);
    const QSize size =
        fontMetrics().boundingRect(widest, Qt::TextWordWrap, hint).marginsAdded(Around).size();

    const int above = rect.top() - size.height();
    const int lowest = room.height() - size.height() - EdgeDistance;
    int top = onTop ? above : rect.top() + rect.height();
    if (top + size.height() > room.height()) {
        top = autoOnTop && above >= -(size.height() / 2) ? above : lowest;
    }
    int left = rect.left() + 1;
    // In a bar of one line it would hide the very input that is to be put right.
    const bool isBar = autoOnTop && room.height() < 2 * size.height();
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

// In a grid it lies over another row, and people type on where they have clicked.
void TZNFehlerHintPanel::MousePressEvent(QMouseEvent* e) {
    HideFehlerText();
    QWidget* const grid = parentWidget();
    QWidget* const below = control_ ? nullptr : grid->childAt(mapToParent(e->pos()));
    if (!below) return;
    grid->setFocus(Qt::MouseFocusReason);
    QMouseEvent press(e->type(), below->mapFrom(grid, mapToParent(e->position())),
                      e->globalPosition(), e->button(), e->buttons(), e->modifiers());
    QCoreApplication::sendEvent(below, &press);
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
        case QEvent::Hide: // with a page that the text may have left
            hide();
            break;
        default:
            break;
        }
    }
    return false;
}
