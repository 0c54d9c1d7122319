/*
 * Implements a panel at one edge of an area that closes to a strip with its header and is resized
 * by dragging its inner border. The table of placements translates the edge into layout direction,
 * grip side and arrows; other code mainly distinguishes panels at the side from those at the top
 * or bottom. During a drag, the grip passes the mouse position to DragEdgeTo(), SetOpenedSize()
 * clamps the new size, and UpdateSizeLimits() applies it. The size is remembered while the panel
 * is closed. ReadFromIni() and WriteToIni() use the object name as section, so it must be set
 * before and differ between panels that share a file.
 */
#include "framework/controls/ZNSlidePanel.h"

#include "platform/files/IniFile.h"

namespace {

constexpr int GripSize = 5;

struct TPlacement {
    Qt::Edge Edge;
    Qt::Edge Inner; // the edge with the grip
    QBoxLayout::Direction Inwards;
    TArrowDirection ToClose, ToOpen;
};
constexpr TPlacement Placements[] = {
    {Qt::LeftEdge, Qt::RightEdge, QBoxLayout::LeftToRight, adLeft, adRight},
    {Qt::RightEdge, Qt::LeftEdge, QBoxLayout::RightToLeft, adRight, adLeft},
    {Qt::TopEdge, Qt::BottomEdge, QBoxLayout::TopToBottom, adUp, adDown},
    {Qt::BottomEdge, Qt::TopEdge, QBoxLayout::BottomToTop, adDown, adUp},
};

// There is an entry for each of the four edges, so the search succeeds for any single edge.
const TPlacement& PlacementAt(Qt::Edge edge) {
    return *std::find_if(std::begin(Placements), std::end(Placements),
                         [&](const TPlacement& placement) { return placement.Edge == edge; });
}

} // namespace

// The inner border of the panel, which the user can drag.
class TZNSlidePanel::TGrip : public TGuarded<QWidget> {
public:
    explicit TGrip(TZNSlidePanel* panel) : TGuarded(panel), panel_(*panel) {
        if (panel->IsAtSide()) {
            setFixedWidth(GripSize);
            setCursor(Qt::SplitHCursor);
        } else {
            setFixedHeight(GripSize);
            setCursor(Qt::SplitVCursor);
        }
    }

protected:
    void MousePressEvent(QMouseEvent* e) override { SetDragging(e->button() == Qt::LeftButton); }
    void MouseMoveEvent(QMouseEvent* e) override {
        // Passes the global position, because the grip itself moves with the border during the
        // drag.
        if (dragging_) panel_.DragEdgeTo(e->globalPosition().toPoint());
    }
    void MouseReleaseEvent(QMouseEvent*) override {
        // Releasing another button without a drag must not report a finished resize.
        if (!dragging_) return;
        SetDragging(false);
        panel_.OnResizeFinished();
    }
    void PaintEvent(QPaintEvent*) override {
        if (dragging_) QPainter(this).fillRect(rect(), WithAlpha(Look::Frame, 128));
    }

private:
    void SetDragging(bool dragging) {
        dragging_ = dragging;
        update();
    }

    TZNSlidePanel& panel_;
    bool dragging_ = false;
};

TZNSlidePanel::TZNSlidePanel(Qt::Edge placement, QWidget* parent)
    : TZNFoldPanel(parent), placement_(placement), grip_(new TGrip(this)) {
    // Body is added first and the grip last, so this direction puts the grip at the inner edge. At
    // the right edge, RightToLeft places Body at the right and the grip to its left.
    auto* outerLayout = new QBoxLayout(PlacementAt(placement).Inwards, this);
    outerLayout->setContentsMargins(0, 0, 0, 0);
    outerLayout->setSpacing(0);
    outerLayout->addLayout(Body, 1);
    outerLayout->addWidget(grip_);

    QFont font = GetStdFont();
    font.setPixelSize(13);
    font.setBold(true);
    SetHeaderFont(font);
    // A click on the panel takes the focus from an edit, which then accepts its value.
    setFocusPolicy(Qt::ClickFocus);
    UpdateSizeLimits();
}

void TZNSlidePanel::SetOpenedSize(int size) {
    // clamp() needs a lower limit that isn't above the upper one. If they contradict each other,
    // such as 200 and 150, the minimum wins and the size is 200.
    size = std::clamp(size, minOpened_, std::max(minOpened_, maxOpened_));
    if (IsAtSide()) {
        opened_.setWidth(size);
    } else {
        opened_.setHeight(size);
    }
    UpdateSizeLimits();
}

int TZNSlidePanel::OpenedSize() const {
    return IsAtSide() ? opened_.width() : opened_.height();
}

void TZNSlidePanel::SetOpenedLimits(int min, int max) {
    minOpened_ = min;
    maxOpened_ = max;
    // Applies the new limits to the present size at once.
    SetOpenedSize(OpenedSize());
}

void TZNSlidePanel::SetShowSlideButton(bool show) {
    SetCanFold(show);
}

void TZNSlidePanel::ReadFromIni(const QString& iniFileName) {
    const IniFile ini(iniFileName);
    const QString section = objectName();
    // Both dimensions are read, but only the one in which the panel opens is clamped and used. A
    // missing entry gives 200.
    opened_ = QSize(ini.ReadInteger(section, "OW", 200), ini.ReadInteger(section, "OH", 200));
    SetOpenedSize(OpenedSize());
    SetIsOpen(ini.ReadBool(section, "Opened", true));
}

void TZNSlidePanel::WriteToIni(const QString& iniFileName) const {
    IniFile ini(iniFileName);
    const QString section = objectName();
    ini.WriteInteger(section, "OH", opened_.height());
    ini.WriteInteger(section, "OW", opened_.width());
    ini.WriteBool(section, "Opened", IsOpen());
    ini.Save();
}

void TZNSlidePanel::UpdateSizeLimits() {
    grip_->setVisible(IsOpen());
    // A closed panel at the side is as wide as its header is high, because the caption is rotated
    // there.
    const int size = IsOpen() ? OpenedSize() : HeaderHeight();
    if (IsAtSide()) {
        setFixedWidth(size);
    } else {
        setFixedHeight(size);
    }
}

void TZNSlidePanel::DragEdgeTo(QPoint global) {
    const QPoint place = mapFromGlobal(global);
    int newSize = IsAtSide() ? place.x() : place.y();
    // The position counts from the upper left corner, which is the outer side for panels at the
    // left and top. For the others it is subtracted: in a panel 250 wide at the right edge, the
    // mouse at x = 30 gives 220.
    if (placement_ == Qt::RightEdge) newSize = width() - newSize;
    if (placement_ == Qt::BottomEdge) newSize = height() - newSize;
    // A larger panel would push away the work area or the window's border.
    const QSize room = parentWidget()->size() * 3 / 4;
    // In a parent 800 pixels wide, a drag ends at 600. The minimum of SetOpenedSize() has priority
    // over this: with a minimum of 200, a parent of 240 gives 200 and not 180.
    SetOpenedSize(std::min(newSize, IsAtSide() ? room.width() : room.height()));
}

TArrowDirection TZNSlidePanel::ArrowDirection() const {
    const TPlacement& placement = PlacementAt(placement_);
    return IsOpen() ? placement.ToClose : placement.ToOpen;
}

// Only a closed panel at the side is too narrow for a horizontal caption. It reads upwards at the
// left edge and downwards at the right one.
int TZNSlidePanel::CaptionAngle() const {
    if (IsOpen() || !IsAtSide()) return 0;
    return placement_ == Qt::LeftEdge ? -90 : 90;
}

void TZNSlidePanel::PaintEvent(QPaintEvent*) {
    QPainter canvas(this);
    canvas.fillRect(rect(), Look::Track);
    // Extends the header over the upper end of the grip.
    if (IsOpen() && IsAtSide()) {
        FillButtonState(canvas, QRect(0, 0, width(), HeaderHeight()),
                        isEnabled() ? csNormal : csDisabled);
    }
    DrawFrame(canvas, rect(), Look::Frame, 1, PlacementAt(placement_).Inner);
}

TZNSlidePanel* CreateSettingsPanel(const char* name, QWidget* parent) {
    constexpr int width = 230;
    constexpr int leastWidth = 200; // shows all options; also the width when the layout is restored
    auto* panel = Named(name, new TZNSlidePanel(Qt::LeftEdge, parent));
    panel->SetCaption("Einstellungen");
    panel->SetHeaderHeight(SlideHeaderHeight);
    // Set before the size, so that the width is checked against these limits and not the earlier
    // ones. The maximum is open here, but dragging still stops at three quarters of the parent.
    panel->SetOpenedLimits(leastWidth, QWIDGETSIZE_MAX);
    panel->SetOpenedSize(width);
    return panel;
}
